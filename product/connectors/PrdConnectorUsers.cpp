/*
 * Remembers who uses the connectors of a product, and later leads these users to the connectors of
 * its successor. The constructor has to run while the links still exist, and MoveTo after they are
 * lost, since it leaves alone each user that still has a target. In between, users are held by
 * lasting handles that are resolved again in MoveTo. Positions and sizes recorded at the start
 * show whether a place is still waiting for its connector.
 */
#include "product/connectors/PrdConnectorUsers.h"

#include <algorithm>
#include <optional>

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/interfaces/KIVConnectionExtCalls.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"

namespace {

/// The publisher of the publication when the publication has lost its target; otherwise empty.
KIVIPrdObjectPublisher_var PublisherOfLost(const KIVIPrdPublication_var& publication) {
  const KIVIPrdObjectPublisher_var publisher = PrdPublisherOf(publication);
  KIVBaseUnknown_var target;
  KIVUnicodeString lowerName;
  // A result of 0 means that the publication has no target. The publisher is tested first, so the
  // publication is asked for its name only when a publisher was found.
  const bool isLost = publisher && publisher->GetPublicationTarget(publication->GetName(),
                                                                   target.Out(), lowerName) == 0;
  return isLost ? publisher : nullptr;
}

}  // namespace

std::vector<PrdConnectorUsers::Pointer> PrdConnectorUsers::ListPointers(
    const KIVISpecObject_var& connector) {
  std::vector<Pointer> pointers;
  KIVDocument* const document = KIVILinkableObject_var(connector)->GetDocument();
  KIVSpecStructure::ForEachPointerAt(connector, [&](auto* holder, auto* key, int position) {
    // The constructor records these three kinds of users in lists of their own, with their own
    // ways to reconnect. Listing them here too would handle them twice.
    const bool isOurs = key == kPrdKeys.PUBLISHING_Pointage ||
                        key == kPrdKeys.CONNECTORSFAMILY_ToConnectors ||
                        key == kPrdKeys.PRDCTXINPUT_CntrPtr;
    if (isOurs || KIVILinkableObject_var(holder)->GetDocument() != document) return;
    // Stores the name of the attribute instead of its key; MoveTo asks the holder for the key
    // again.
    pointers.push_back({PrdLasting(KIVISpecObject_var(holder)), key->GetName(), position,
                        KIVISpecAttrAccess_var(holder)->GetListSize(key)});
  });
  return pointers;
}

PrdConnectorUsers::PrdConnectorUsers(const KIVIProduct_var& product) {
  // Ask only the copies of connectors that were made: nothing can point at the others.
  for (const KIVIConnector_var connector :
       KIVSpecCopies::ListPresent(product, kPrdKeys.ASMPRODUCT_Connectors)) {
    const auto listUsers = [&](KIVISpecAttrKey* through) {
      return TakeList(KIVISpecAttrAccess_var(connector)->ListPointingObjects(nullptr, through));
    };
    const auto publications = listUsers(kPrdKeys.PUBLISHING_Pointage);
    const auto families = listUsers(kPrdKeys.CONNECTORSFAMILY_ToConnectors);
    const auto inputs = listUsers(kPrdKeys.PRDCTXINPUT_CntrPtr);
    const KIVSpecIdentity identity{KIVISpecObject_var(connector)};
    std::vector<Pointer> pointers = ListPointers(connector);
    const bool isUsed =
        !publications.IsEmpty() || !families.IsEmpty() || !inputs.IsEmpty() || !pointers.empty();
    // An unused connector is still kept when its identity is known, because objects in closed
    // documents may look for it. With neither users nor identity there is nothing to pass on.
    if (!isUsed && !identity.IsKnown()) continue;

    Connector users{PrdConnectorTarget(connector), identity, {}, {}, {}, std::move(pointers)};
    for (const KIVBaseUnknown_var& each : publications) {
      users.publications.emplace_back(KIVIPrdPublication_var(each));
    }
    for (const KIVISpecObject_var feature : families) {
      const PrdConnectorFamily family(feature);
      // Position and size are taken before the loss, as afterwards the family can no longer tell
      // where the connector was.
      users.entries.push_back({PrdLasting(feature), family.PositionOf(connector), family.Size(),
                               family.HasParallelProxies()});
    }
    for (const KIVBaseUnknown_var& each : inputs) {
      users.inputs.emplace_back(KIVIPrdContextInput_var(each));
    }
    m_connectors.push_back(std::move(users));
  }
}

void PrdConnectorUsers::MoveTo(const KIVIProduct_var& successor) const {
  using Kind = PrdConnectorsOf::Kind;
  PrdConnectorsOf own(successor, Kind::Own);
  std::optional<PrdConnectorsOf> all;  // made only when the document of a target is missing
  for (const Connector& lost : m_connectors) {
    // The successor may already have a connector with this identity. It then serves all users
    // below, and nothing has to be passed on.
    KIVIConnector_var heir = lost.identity.FindBelow(KIVISpecObject_var(successor));
    // Objects in closed documents may look for the identity of the lost connector. The identity can
    // pass only to a connector that the successor has itself, not to a copy.
    if (!heir && lost.identity.IsKnown()) {
      heir = own.Take(lost.target);
      lost.identity.PassTo(KIVISpecObject_var(heir));
    }
    // Looks for an heir only when a user really waits for one, so that no connector is made on the
    // successor needlessly. The first success is kept in `heir` and shared by the later users of
    // the same connector.
    const auto connect = [&] {
      if (heir) return true;
      const bool isMissing = lost.target.IsMissing();
      if (isMissing && !all) all.emplace(successor, Kind::Any);
      // A missing target cannot be connected anew, so the choice is limited to connectors that the
      // successor already shows. Otherwise ConnectTo provides one.
      heir = isMissing ? all->Take(lost.target) : lost.target.ConnectTo(successor);
      return heir != nullptr;
    };
    for (const auto& each : lost.publications) {
      const KIVIPrdPublication_var publication = each.Present();
      const KIVIPrdObjectPublisher_var publisher = PublisherOfLost(publication);
      // connect() comes last in this test and in those below, because it can change the successor
      // and must not run for a user that needs nothing.
      if (!publisher || !connect()) continue;
      // When the publisher refuses the new target, the publication stays without one.
      (void)publisher->SetPublishedObject(publication->GetName(), heir);
    }
    for (const auto& [each, position, size, hasProxy] : lost.entries) {
      const KIVISpecObject_var feature = each.Present();
      const PrdConnectorFamily family(feature);
      // Gaps count in Size(). A family of 3 that lost its connector at position 2 still has size 3
      // and is waiting. If another connector was appended meanwhile, the size is 4, and the gap
      // stays.
      const bool isWaiting = family && family.IsGap(position) && family.Size() == size;
      if (!isWaiting || !connect()) continue;
      // The connection, which is the father of the family, fills the gap. It also learns whether
      // the family had parallel proxies before the loss.
      KIVConnectionExtCalls_var(feature->GetFather())->FillGap(feature, position, heir, hasProxy);
    }
    for (const auto& each : lost.inputs) {
      const KIVIPrdContextInput_var input = each.Present();
      KIVBaseUnknown_var present;
      // An input that still gives an object keeps it, whether that is the old target or a newer
      // one.
      if (!input || SUCCEEDED(input->GetObject(present.Out())) || !connect()) continue;
      (void)input->SetObject(heir);  // when refused, the input stays without a target
    }
    for (const auto& [each, attribute, position, size] : lost.pointers) {
      const KIVISpecAttrAccess_var values(each.Present());
      KIVISpecAttrKey* const key = values ? values->GetAttrKey(attribute) : nullptr;
      // A size of 0 counts as 1, so an attribute that is no list, recorded with size 1, still
      // matches when it is empty. A list that has grown or shrunk since then is left alone.
      const bool isWaiting = key && KIVSpecLeadsNowhere(values, key, position) &&
                             std::max(values->GetListSize(key), 1) == size;
      if (!isWaiting || !connect()) continue;
      (void)values->SetSpecObject(key, heir, position);  // when refused, it stays empty
    }
  }
}
