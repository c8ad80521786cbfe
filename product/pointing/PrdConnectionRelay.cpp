/*
 * Sends connector events to their users, puts connections out of date, lists extensions and sorts
 * model events by what they can mean for geometry. The kind of an event picks the function that
 * SendTo calls and which other fields go with it. The two tests of notifications both depend on
 * KIVPrdDevelFlags::DynamicAsmCst.
 */
#include "product/pointing/PrdConnectionRelay.h"

#include <algorithm>
#include <string_view>

#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVCallbacks.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"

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

void PrdPutOutOfDate(const KIVISpecObject_var& connection) {
  PrdForEachInstanceInUse(connection, [](const KIVISpecObject_var& each) { each->SetUpToDate(0); });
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

bool PrdConcernsGeometry(const KIVNotification* notification) {
  if (!notification) return true;
  const auto is = [&](const char* kind) { return notification->IsAKindOf(kind) != 0; };
  // With the flag on, only these two kinds count. With it off, everything counts except what is
  // ruled out below.
  if (KIVPrdDevelFlags::DynamicAsmCst()) {
    return is("KIVResultNotification") || is("KIVDeleteNotification");
  }
  constexpr const char* kHarmless[] = {
      "KIVSketchUIActivate",    "KIVModifySetOfObject",   "KIVBeginTransactionOn",
      "KIVEndTransactionOn",    "KIVSketchUIDesactivate", "KIVAppendToolConstraint",
      "KIVModifyShowAttribut",  "KIVShowNotif",           "KIVMuiModifySolid",
      "KIVMuiRemoveConstraint", "KIVModifyVisProperties"};
  // IsA names the exact class, while IsAKindOf also accepts derived ones. So a plain KIVModify is
  // harmless, but a class derived from it counts unless it is of a kind in the list.
  return std::string_view(notification->IsA()) != "KIVModify" &&
         std::ranges::none_of(kHarmless, is);
}

bool PrdHasNewResult(const KIVNotification* notification) {
  // With the flag off, every event counts as a new result, even a null one. With it on, null gives
  // false here, though PrdConcernsGeometry still answers true for it.
  if (!KIVPrdDevelFlags::DynamicAsmCst()) return true;
  return notification && !notification->IsAKindOf("KIVResultInvalidatedNotification");
}
