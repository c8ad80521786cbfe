#pragma once

// Helpers of the notifications' UpdateNotification; for this folder only.

#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIProduct.h"

/// The product that a notification of one of the three kinds is about.
inline KIVIProduct_var PrdProductOf(const KIVPrdCreate& notification) {
  return notification.GetFather();
}
inline KIVIProduct_var PrdProductOf(const KIVPrdModify& notification) {
  return notification.GetObject();
}
inline KIVIProduct_var PrdProductOf(const KIVPrdDelete& notification) {
  return KIVIProduct_var::Adopt(notification.GetModifiedProduct());
}

/// Whether they are one product, or have one reference. Two references out of reach are not one.
inline bool PrdShareReference(const KIVIProduct_var& a, const KIVIProduct_var& b) {
  if (!a || !b) return false;
  if (a == b) return true;
  const KIVIProduct_var reference = a->GetReferenceProduct();
  return reference && reference == b->GetReferenceProduct();
}
