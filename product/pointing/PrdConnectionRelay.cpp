#include "product/pointing/PrdConnectionRelay.h"

#include "platform/feature/KIVIExtendable.h"
#include "product/model/PrdLists.h"

void PrdConnectorEvent::SendTo(const KIVICstChanged_var& user) const {
  if (!user || user->IsNull()) return;
  switch (kind) {
    case PrdWarnGeometryChanged:
      return user->OnGeometryChanged(connector, notification);
    case PrdWarnConnectorRemoved:
      return user->OnConnectorRemoved(connector);
    case PrdWarnSoft:
      return user->OnSoftState(connector, product);
    case PrdWarnRigid:
      return user->OnRigidState(connector, product);
    case PrdWarnInit:
      return user->OnInit(connector);
  }
}

KIVListValKIVBaseUnknown_var PrdListExtensions(const KIVBaseUnknown* feature, const IID& iid) {
  KIVListPtrKIVBaseUnknown* found = nullptr;
  if (const KIVIExtendable_var extendable{feature})
    (void)extendable->QueryAllExtensions(iid, found);
  KIVListValKIVBaseUnknown_var extensions;
  for (KIVBaseUnknown* const extension : TakeList(found)) {
    extensions.Append(KIVBaseUnknown_var::Adopt(extension));
  }
  return extensions;
}
