/*
 * Copies a text for report section 32; an empty text stays distinct from a null one.
 */
#include "product/errors/KIVProductAbendInfo.h"

namespace {

constexpr int kProductSection = 32;

}  // namespace

KIVProductAbendInfo::KIVProductAbendInfo(const char* text) : KIVAbendInfo(kProductSection) {
  if (text) m_text = text;
}

const char* KIVProductAbendInfo::Dump() { return m_text ? m_text->c_str() : nullptr; }
