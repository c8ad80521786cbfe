#pragma once

// Helpers of the notifications' UpdateNotification; for this folder only.

#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProduct.h"

/// The product to which a creation, modification or deletion belongs.
inline KIVIProduct_var PrdProductOf(const KIVPrdCreate& notification) {
  return notification.GetFather();
}
inline KIVIProduct_var PrdProductOf(const KIVPrdModify& notification) {
  return notification.GetObject();
}
inline KIVIProduct_var PrdProductOf(const KIVPrdDelete& notification) {
  return KIVIProduct_var::Adopt(notification.GetModifiedProduct());
}

/// Whether both are the same product or have the same reference. False while their references are
/// not loaded.
inline bool PrdShareReference(const KIVIProduct_var& a, const KIVIProduct_var& b) {
  if (!a || !b) return false;
  if (a == b) return true;
  const KIVIProduct_var reference = a->GetReferenceProduct();
  return reference && reference == b->GetReferenceProduct();
}
