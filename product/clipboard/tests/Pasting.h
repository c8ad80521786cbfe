/*
 * Gives clipboard tests two format names and a paste that returns just the HRESULT and drops the
 * pasted objects.
 */
#pragma once

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "product/interfaces/KIVIProduct.h"

inline constexpr const char* kLinked = "KIVProdCont";
inline constexpr const char* kAsNew = "KIVSpecBreakLink";

inline HRESULT TryPaste(const KIVIProduct_var& target, const char* format = nullptr) {
  KIVListValKIVBaseUnknown_var pasted;
  return KIVSpecClipboard::Paste(target, format, pasted);
}
