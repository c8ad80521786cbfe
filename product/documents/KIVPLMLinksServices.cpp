#include "product/documents/KIVPLMLinksServices.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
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
    if (!listed) continue;
    KIVIConnector_var real;
    (void)KIVPrdProxyServices::GetCtorFromProxyCtor(listed, real.Out());
    if ((real ? real : listed) == connector) return i;
  }
  return 0;
}

KIVISpecObject_var AddFamily(const KIVISpecObject_var& connection, const KIVUnicodeString& name) {
  const KIVIAsmPiecesFactory_var factory(connection->GetFeatContainer());
  const KIVISpecObject_var family = factory ? factory->CreateConnectorsFamily(name) : nullptr;
  if (!family) return nullptr;
  if (SUCCEEDED(KIVISpecAttrAccess_var(connection)
                    ->AppendSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, family)))
    return family;
  family->remove(0);
  return nullptr;
}

}  // namespace

HRESULT KIVPLMLinksServices::GetVirtualLinkString(KIVIConnection* connection,
                                                  KIVIConnector* connector,
                                                  KIVUnicodeString& text) {
  if (!connection || !connector || !connector->Answers<KIVIVirtualConnector>()) return E_INVALIDARG;
  const KIVISpecAttrAccess_var values(connection);
  const int position = values ? PositionOf(connector, connection) : 0;
  const KIVIPLMVirtualLink_var family =
      position ? values->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, position) : nullptr;
  return family ? family->GetFullPath(text) : E_FAIL;
}

HRESULT KIVPLMLinksServices::SetVirtualLinkString(KIVIConnection* connection,
                                                  KIVUnicodeString familyName,
                                                  KIVUnicodeString text) {
  if (!connection || familyName.IsEmpty() || text.IsEmpty()) return E_INVALIDARG;
  const KIVISpecAttrAccess_var values(connection);
  const KIVISpecObject_var feature(connection);
  if (!values || !feature) return E_FAIL;

  const int position = TakeList(connection->ListFamilies()).Locate(familyName);
  const KIVISpecObject_var family =
      position ? values->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, position)
               : AddFamily(feature, familyName);
  const KIVIPLMVirtualLink_var link(family);
  return link && family->GetName() == familyName ? link->SetFullPath(text) : E_FAIL;
}
