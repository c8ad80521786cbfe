#pragma once

// What the sources of this folder share.

#include "platform/system/KIVUnicodeString.h"

inline const KIVUnicodeString& PrdLinkPathAttribute() {
  static const KIVUnicodeString name = "_TechnoPath";
  return name;
}
