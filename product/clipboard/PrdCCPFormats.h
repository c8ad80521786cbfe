#pragma once

// The clipboard formats of product documents, and the list in which the clipboard passes objects.

#include "platform/document/clipboard/KIVFormat.h"
#include "platform/system/KIVBaseUnknown.h"

using PrdObjects = KIVListValKIVBaseUnknown_var;

/// For pasting new instances of the same references.
inline constexpr const char* kPrdLinkedFormat = "KIVProdCont";
/// For pasting instances of new references.
inline constexpr const char* kPrdBreakLinkFormat = "KIVSpecBreakLink";
/// The selected features alone, for work breakdowns.
inline constexpr const char* kPrdLightCopyFormat = "PrdLightCopyFormat";
inline constexpr const char* kPrdBreakdownFormat = "KIVPCOCont";
inline constexpr const char* kPrdMaterialFormat = "AsMaterialLink";
/// For pasting documents, which become components.
inline constexpr const char* kPrdFileFormat = "KIVIA_SPEC";

inline bool IsBreakLink(const KIVFormat* format) {
  return format && format->IsNamed(kPrdBreakLinkFormat);
}
