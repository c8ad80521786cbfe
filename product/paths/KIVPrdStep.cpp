/*
 * Gives the steps a common way to refuse a null output pointer with a fatal error and to hand out
 * names as new copies.
 */
#include "product/paths/KIVPrdStep.h"

KIV_DEFINE_CLASS(KIVPrdStep, KIVTechnoRootExt, KIVCodeExtension)

HRESULT KIVPrdStep::GetProtocol(KIVWChar** protocol) {
  RequireOut(protocol, "AssertionFailed:oProtocol != NULL");
  return KIVTechnoRootExt::GetProtocol(protocol);
}

HRESULT KIVPrdStep::HandOutName(std::u16string_view name, KIVWChar** out) {
  *out = KIVNewWideText(name);
  return S_OK;
}

void KIVPrdStep::RequireOut(KIVWChar** out, const char* text) {
  if (!out) KIVFatalError(text, __FILE__, __LINE__);
}
