/*
 * Reads and writes the path text of a connection's virtual links. Reading starts from a connector,
 * whose position among the connection's connectors selects the link at the same position in a
 * second list. Writing starts from the family name. No state is kept between calls.
 */
#include "product/documents/KIVPLMLinksServices.h"

#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/pointing/KIVPrdProxyServices.h"

namespace {

/// The position of the connector in the connection, from 1; 0 when it has none there. A
/// KIVPrdProxyConnector counts as the connector inside it.
int PositionOf(KIVIConnector* connector, KIVIConnection* connection) {
  const KIVListValKIVBaseUnknown_var connectors = TakeList(connection->ListConnectors(nullptr));
  for (int i = 1; i <= connectors.Size(); ++i) {
    const KIVIConnector_var listed = connectors[i];
    // An empty entry still uses up its position: in a list of an empty entry and A, A is at 2.
    if (!listed) continue;
    KIVIConnector_var real;
    (void)KIVPrdProxyServices::GetCtorFromProxyCtor(listed, real.Out());
    if ((real ? real : listed) == connector) return i;
  }
  return 0;
}

}  // namespace

HRESULT KIVPLMLinksServices::GetVirtualLinkString(KIVIConnection* connection,
                                                  KIVIConnector* connector,
                                                  KIVUnicodeString& text) {
  if (!connection || !connector || !connector->Answers<KIVIVirtualConnector>()) return E_INVALIDARG;
  const KIVISpecAttrAccess_var values(connection);
  // Position 0 means not found and ends in E_FAIL without a look at the attribute. The families
  // are indexed by connector position, so both lists must keep the same order.
  const int position = values ? PositionOf(connector, connection) : 0;
  const KIVIPLMVirtualLink_var family =
      position ? values->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, position) : nullptr;
  return family ? family->GetFullPath(text) : E_FAIL;
}

HRESULT KIVPLMLinksServices::SetVirtualLinkString(KIVIConnection* connection,
                                                  KIVUnicodeString familyName,
                                                  KIVUnicodeString text) {
  // An empty text is refused, so a link cannot be cleared this way.
  if (!connection || familyName.IsEmpty() || text.IsEmpty()) return E_INVALIDARG;
  const KIVIPrdLinks_var families(connection);
  KIVIPrdLink_var family;
  if (!families || FAILED(families->GetPrdLink(familyName, family.Out()))) return E_FAIL;
  const KIVIPLMVirtualLink_var link(family);
  // The name of the link that was found is compared with the requested one again, so that a link
  // of another name is not overwritten.
  const bool isIts = link && KIVISpecObject_var(family)->GetName() == familyName;
  return isIts ? link->SetFullPath(text) : E_FAIL;
}
