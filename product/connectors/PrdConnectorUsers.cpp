#include "product/connectors/PrdConnectorUsers.h"

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/interfaces/KIVConnectionExtCalls.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/services/PrdConnectorEdits.h"
#include "product/services/PrdLists.h"

PrdConnectorUsers::PrdConnectorUsers(const KIVIProduct_var& product) {
  for (const KIVIConnector_var connector : TakeList(GetConnectorsFromProduct(product))) {
    const KIVISpecAttrAccess_var attributes(connector);
    std::vector<Entry> entries;
    for (const KIVISpecObject_var feature : TakeList(
             attributes->ListPointingObjects(nullptr, kPrdKeys.CONNECTORSFAMILY_ToConnectors))) {
      const PrdConnectorFamily family(feature);
      entries.push_back({feature, family.PositionOf(connector), family.HasParallelProxies()});
    }
    const KIVListValKIVBaseUnknown_var inputs = TakeList(
        attributes->ListPointingObjects("KIVIPrdContextInput", kPrdKeys.PRDCTXINPUT_CntrPtr));
    if (entries.empty() && inputs.IsEmpty()) continue;
    m_connectors.push_back({PrdConnectorTarget(connector), std::move(entries),
                            std::vector<KIVIPrdContextInput_var>(inputs.begin(), inputs.end())});
  }
}

void PrdConnectorUsers::MoveTo(const KIVIProduct_var& successor) const {
  for (const auto& [target, entries, inputs] : m_connectors) {
    KIVIConnector_var heir;
    const auto connect = [&] { return heir || (heir = target.ConnectTo(successor)); };
    for (const auto& [feature, position, hasProxy] : entries) {
      const PrdConnectorFamily family(feature->IsNull() ? nullptr : feature);
      if (!family || !family.IsGap(position) || !connect()) continue;
      KIVConnectionExtCalls_var(feature->GetFather())->FillGap(feature, position, heir, hasProxy);
    }
    for (const KIVIPrdContextInput_var& input : inputs) {
      KIVBaseUnknown_var present;
      if (input->IsNull() || SUCCEEDED(input->GetObject(present.Out())) || !connect()) continue;
      (void)input->SetObject(heir);
    }
  }
}
