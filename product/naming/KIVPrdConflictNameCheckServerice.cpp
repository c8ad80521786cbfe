/*
 * Holds a switch and an environment string in session state, which the static methods read and
 * write through one shared reference. The combined call turns both on around a single insertion.
 */
#include "product/naming/KIVPrdConflictNameCheckServerice.h"

#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIAProducts.h"

namespace {

struct ConflictCheck {
  unsigned char isOn = 0;
  KIVUnicodeString environment;
};

ConflictCheck& Check() { return KIVSessionState<ConflictCheck>(); }

}  // namespace

unsigned char KIVPrdConflictNameCheckServerice::IsNewConflictPartNumberCheckActivated() {
  return Check().isOn;
}

HRESULT KIVPrdConflictNameCheckServerice::SetNewConflictPartNumberCheckActivation(
    unsigned char on) {
  // Changes the switch alone; the environment keeps its value.
  Check().isOn = on;
  return S_OK;
}

KIVUnicodeString KIVPrdConflictNameCheckServerice::getConflictPartdocEnv() {
  return Check().environment;
}

HRESULT KIVPrdConflictNameCheckServerice::AddNewComponentWithConflictPartNumberCheck(
    KIVIAProducts* products, const KIVUnicodeString& type, const KIVUnicodeString& partNumber,
    KIVIAProduct*& component, KIVUnicodeString environment) {
  // Returns before the state is touched, so a switch that was on stays on.
  if (!products) return E_INVALIDARG;
  Check() = {};  // the check is always off afterwards
  // Restores the cleared state from the line above, on return from AddNewComponent.
  const KIVScopedValue on(Check(), ConflictCheck{1, std::move(environment)});
  return products->AddNewComponent(type, partNumber, component);
}
