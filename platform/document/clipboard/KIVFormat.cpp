/*
 * Keeps the session's formats in a map by name, and makes the support object that an application
 * has registered for a format.
 */
#include "platform/document/clipboard/KIVFormat.h"

#include "platform/document/clipboard/KIVCCPFormatSupport.h"
#include "platform/system/KIVNameMap.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct Formats {
  KIVNameMap<KIVFormat> byName = {{"KIVLink", {"KIVLink", "Link"}},
                                  {"KIVIA_SPEC", {"KIVIA_SPEC", "Document"}}};
};

}  // namespace

KIVFormat* KIVFormat::GetRegisteredFormat(const char* name) {
  KIVNameMap<KIVFormat>& formats = KIVSessionState<Formats>().byName;
  const auto found = name ? formats.find(std::string_view(name)) : formats.end();
  return found == formats.end() ? nullptr : &found->second;
}

void SpecBindNativeFormat(const char* format, const KIVUnicodeString& displayName) {
  if (!format || !*format) return;
  // An existing entry is left in place, so a format found earlier stays the same object and shows
  // the new display name.
  const auto entry = KIVSessionState<Formats>().byName.try_emplace(format, format, "").first;
  entry->second.m_displayName = displayName;
}

HRESULT KIVCreateCCPFormatSupport(const KIVFormat* format, KIVBaseUnknown*,
                                  KIVCCPFormatSupport*& support) {
  support = nullptr;
  if (!format) return E_FAIL;
  const KIVString lateType = format->GetName() + KIVString("_CCPSupport");
  // The format "KIVLink" leads to the late type "KIVLink_CCPSupport". Detach leaves the reference
  // to the caller, who gives it back through KIVDeleteCCPFormatSupport.
  support = KIVInstantiate<KIVCCPFormatSupport>(lateType.c_str()).Detach();
  return support ? S_OK : E_FAIL;
}

void KIVDeleteCCPFormatSupport(KIVCCPFormatSupport* support) {
  if (support) support->Release();
}
