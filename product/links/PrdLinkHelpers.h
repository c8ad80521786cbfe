#pragma once

// What the sources of this folder share.

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"

/// The pointing properties of a PLM link.
enum PrdPointingProperty : unsigned {
  PrdPointingHolderMask = 6,
  PrdPointingHeldByFather = 4,  ///< Under the mask: the father decides on the update.
  PrdPointingLeaveTarget = 64   ///< The update of the link does not update its target.
};

inline const KIVUnicodeString& PrdLinkPathAttribute() {
  static const KIVUnicodeString name = "_TechnoPath";
  return name;
}

inline KIVIPrdObjectPublisher_var PrdPublisherOf(KIVIPrdPublication* publication) {
  KIVIPrdObjectPublisher_var publisher;
  publication->GetPublisher(publisher);
  return publisher;
}
