/*
 * Measures memory at the steps of a work-mode change and stops the change when the limit is
 * passed. InitWorkModeMemoryControl stores the user's threshold and the filter in one session-wide
 * MemoryControl, which the later calls share. Each check updates its Tracker, and a stop leaves a
 * message key there. EndWorkModeMemoryControl turns that key into the pending error and clears the
 * state, so the status must be asked for before it.
 */
#include "product/loading/PrdMemoryControl.h"

#include <cstdio>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVMemoryUse.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"

namespace {

/// The measurements of one change of work mode.
struct Tracker {
  int threshold = 0;
  int referencesCounted = 0;
  int referencesProcessed = 0;
  int instancesRevisualized = 0;
  double useAfterUnvisualization = 0;
  double freedByUnvisualization = 0;
  double lastUse = 0;

  /// How much memory may be in use, in percent, while loaded products are drawn. This is more than
  /// the user's threshold, so that he can see what was loaded.
  int RevisualizationLimit() const { return threshold >= 80 ? threshold / 2 + 45 : threshold + 5; }

  /// The expected memory use: the present one, the same growth again, and what the remaining
  /// references need when they are drawn again.
  double ProjectedUse() const {
    constexpr double kMargin = 1;
    const double share = referencesCounted ? freedByUnvisualization / referencesCounted : 0;
    // The current reference is already counted as processed, hence the + 1. With 10 references, 5
    // percent freed, 50 in use after that and 52 at the last step, the first reference gives 52 +
    // 2 + 10 * 0.5 + 1 = 60.
    const int remaining = referencesCounted - referencesProcessed + 1;
    return lastUse + (lastUse - useAfterUnvisualization) + remaining * share + kMargin;
  }
};

struct MemoryControl {
  bool isEnabled = false;
  KIVPrdProductFilter filter = nullptr;
  Tracker tracker;
  const char* reason = nullptr;  ///< The message key, once the change has been stopped.
};

MemoryControl& Control() { return KIVSessionState<MemoryControl>(); }

void TraceWorkModeMemoryStep(Tracker& tracker, PrdMemoryStep step, double& projected, int& limit) {
  float use = -1;
  KIVCheckAvailableMemory(3, nullptr, nullptr, &use);
  projected = use;
  limit = tracker.threshold;
  int index = 0;
  switch (step) {
    case PrdStepStart:
      break;
    case PrdStepLoad:
      index = ++tracker.referencesCounted;
      break;
    case PrdStepUnvisualized:
      // lastUse still holds the previous step's figure here, so the difference is what leaving the
      // viewers has freed.
      tracker.freedByUnvisualization = tracker.lastUse - use;
      tracker.useAfterUnvisualization = use;
      break;
    case PrdStepRecord:
      index = ++tracker.referencesProcessed;
      projected = tracker.ProjectedUse();
      break;
    case PrdStepRevisualize:
      index = ++tracker.instancesRevisualized;
      // A threshold of 70 gives a limit of 75, and 80 gives 85.
      limit = tracker.RevisualizationLimit();
      break;
  }
  // Set after the switch, because the cases above compare with the previous step.
  tracker.lastUse = use;

  if (!KIVIsEnvSetOnce("PS_MemoryControlDump")) return;
  std::printf(
      " Step : %d //  Index :%d // MemoryUse : %g //  MemoryProjected :%g //  MemorySetByUser :%d"
      " // \n",
      step, index, tracker.lastUse, projected, limit);
  std::fflush(stdout);
}

HRESULT CheckWorkModeMemory(PrdMemoryStep step) {
  MemoryControl& control = Control();
  double projected = 0;
  int limit = 0;
  TraceWorkModeMemoryStep(control.tracker, step, projected, limit);
  const bool isOver = projected > limit;
  // This step is measured for the later projection, but does not stop the change.
  if (step == PrdStepUnvisualized) return S_OK;
  // A record step is judged by its projection alone; the other steps also stop when the system
  // reports low memory.
  if (!isOver && (step == PrdStepRecord || !KIVLowMemoryDetection())) return S_OK;

  if (step != PrdStepRevisualize) {
    control.reason = "ProductERR_2221";
  } else {
    // A change that was stopped while loading can run short again when its products are shown, and
    // then gets a different message.
    control.reason = control.reason ? "ProductERR_2223" : "ProductERR_2222";
  }
  return E_OUTOFMEMORY;
}

}  // namespace

HRESULT InitWorkModeMemoryControl(KIVPrdProductFilter filter) {
  const auto warning =
      KIVInstantiate<KIVISysMemoryWarningSettingAtt>("KIVSysMemoryWarningSettingCtrl");
  if (!warning) return E_FAIL;
  // Counters and reason are not reset here; that is left to EndWorkModeMemoryControl, so the two
  // calls must be paired.
  MemoryControl& control = Control();
  unsigned char isActive = 0;
  control.isEnabled = SUCCEEDED(warning->GetMemoryWarningActivation(isActive)) && isActive &&
                      SUCCEEDED(warning->GetMemoryWarningThreshold(control.tracker.threshold));
  control.filter = filter;
  return S_OK;
}

HRESULT CheckWorkModeMemoryForProduct(PrdMemoryStep step, const KIVIProduct_var& product) {
  const MemoryControl& control = Control();
  // The filter works even when memory is not measured. It comes first, so a refused product does
  // not raise referencesCounted and distort the share per reference.
  if (product && control.filter && !control.filter(product)) return S_FALSE;
  return control.isEnabled ? CheckWorkModeMemory(step) : S_OK;
}

HRESULT EndWorkModeMemoryControl() {
  if (const char* const reason = std::exchange(Control(), {}).reason) {
    const auto error = PrdNewError(reason, {reason});
    error->SetInformationOnErrorType(KIVErrorTypeSevere);
    (void)KIVError::KIVSetLastError(error, nullptr, E_OUTOFMEMORY);
  }
  return S_OK;
}

HRESULT GetWorkModeMemoryStatus() { return Control().reason ? E_OUTOFMEMORY : S_OK; }
