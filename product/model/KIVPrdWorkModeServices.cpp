/*
 * Works out the work mode of single products and of whole structures, and keeps the mode of a
 * change that is under way. CurrentWorkMode asks the document of the reference first and otherwise
 * derives the mode from the load states of the representations. ModeWalk puts that question to a
 * structure, and MinimalWorkMode and IsMinimalWorkModeStrictlyGreaterThan give it a lambda that
 * can end the walk early. Both lambdas rely on MinimumWorkMode for the order of the modes.
 * ChangingMode writes a session state that AreWeChangingMode reads, so a caller has to set
 * "NoMode" when its change is over.
 */
#include "product/model/KIVPrdWorkModeServices.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

struct ChangeUnderWay {
  // Starts as "NoMode", so that no change is reported before the first call of ChangingMode.
  KIVUnicodeString target = kPrdNoMode;
};

/// The mode of a product. It is "VisuMode" as soon as one of its documents is not loaded.
HRESULT ModeOfRepresentations(KIVUnicodeString& mode, const KIVIProduct_var& product) {
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (!bag || FAILED(bag->GetListOfRep(list))) return E_FAIL;

  // Stays E_FAIL, with `mode` untouched, when there is no shape or no shape gives a usable state.
  HRESULT result = E_FAIL;
  for (const KIVIPrdRepresentation_var representation : TakeList(list)) {
    const KIVIPrsRep_var shapes(representation);
    for (int shape = 1; shapes && shape <= shapes->GetCount(); ++shape) {
      const HRESULT state = representation->GetLoadState(shape);
      // A loaded shape does not end the search, because a later one that is not loaded still
      // decides. The states S_OK, E_FAIL first give "EditMode" and then "VisuMode". Failures other
      // than the two tested below are passed over.
      if (SUCCEEDED(state)) {
        mode = kPrdEditMode;
        result = S_OK;
      } else if (state == E_FAIL || (state == E_PENDING && KIVPrdDevelFlags::SwitchToDesign())) {
        mode = kPrdVisuMode;
        return S_OK;
      }
    }
  }
  return result;
}

/// Calls `visit` with the mode of each product in a structure, components before their father,
/// until it returns false. All instances of a reference have the same mode, so only the first is
/// asked.
template <class Visit>
class ModeWalk {
 public:
  explicit ModeWalk(Visit visit) : m_visit(visit) {}

  /// Walks through the product and all below it. E_FAIL when none of them has a mode.
  HRESULT From(const KIVIProduct_var& product) {
    GoesOnAfter(product);
    return m_result;
  }

 private:
  // Returns false to stop the whole walk, which each caller up the recursion passes on. The handle
  // is taken by value because CurrentWorkMode needs one that is not const.
  bool GoesOnAfter(KIVIProduct_var product) {
    const KIVIProduct_var reference = product->GetReferenceProduct();
    // From the second instance of a reference on, insert reports a duplicate and the subtree is
    // skipped, while true lets the siblings go on. The set is not emptied between walks, so a
    // ModeWalk serves for one call of From.
    if (reference && !m_references.insert(reference).second) return true;
    for (const KIVIProduct_var& component : PrdListChildren(product)) {
      if (!GoesOnAfter(component)) return false;
    }
    KIVUnicodeString mode;
    // A product without a mode neither reaches `visit` nor ends the walk. If this holds for all of
    // them, the result stays E_FAIL.
    if (FAILED(KIVPrdWorkModeServices::CurrentWorkMode(mode, product))) return true;
    m_result = S_OK;
    return m_visit(mode);
  }

  Visit m_visit;
  std::unordered_set<KIVIProduct_var> m_references;
  HRESULT m_result = E_FAIL;
};

// With the cache off, the callers answer "EditMode" without walking through the structure.
bool IsAllInDesignMode() { return KIVPrdSettings::IsCacheOn() == 0; }

}  // namespace

HRESULT KIVPrdWorkModeServices::CurrentWorkMode(KIVUnicodeString& mode, KIVIProduct_var& product) {
  if (!product) return E_FAIL;
  if (const KIVILinkableObject_var reference = product->GetReferenceProduct()) {
    KIVDocument* const document = reference->GetDocument();
    if (!document) return E_FAIL;
    // A document that answers KIVILoadMode has the last word, even when its answer is a failure.
    // For other documents the representations are examined below.
    if (const KIVILoadMode_var stored = document) return stored->GetLoadMode(mode);
  } else if (KIVPrdIsABrokenProduct(product)) {
    return E_FAIL;
  } else if (PrdIsOnlyVisualized(product, KIVISpecObject_var(product))) {
    mode = kPrdVisuMode;  // without the reference, its representations are not loaded
    return S_OK;
  }
  return ModeOfRepresentations(mode, product);
}

HRESULT KIVPrdWorkModeServices::MinimalWorkMode(KIVUnicodeString& mode,
                                                const KIVIProduct_var& product) {
  if (!product) return E_FAIL;
  if (IsAllInDesignMode()) {
    mode = kPrdEditMode;
    return S_OK;
  }
  // Starting from an empty text, the first mode found is taken over, since the empty text counts
  // as the highest. "VisuMode" ends the walk, because nothing can be lower.
  const auto lower = [&](const KIVUnicodeString& current) {
    mode = MinimumWorkMode(mode, current);
    return mode != kPrdVisuMode;
  };
  return ModeWalk(lower).From(product);
}

KIVUnicodeString KIVPrdWorkModeServices::MinimumWorkMode(KIVUnicodeString first,
                                                         KIVUnicodeString second) {
  // Tries the modes from the lowest up, and the first one that either argument has is the answer.
  // For "EditMode" and "ProdMode", the second round finds "ProdMode" in `second` and leaves the
  // loop. "EditMode" needs no round of its own, as it is what remains.
  for (const char* const mode : {kPrdVisuMode, kPrdProdMode, kPrdBRepMode}) {
    if (first == mode) return first;
    if (second == mode) break;
  }
  return second;
}

HRESULT KIVPrdWorkModeServices::IsMinimalWorkModeStrictlyGreaterThan(const KIVIProduct_var& product,
                                                                     const KIVUnicodeString& mode,
                                                                     unsigned char& flag) {
  // Set before the checks, so the flag is also 1 when the result is E_FAIL.
  flag = 1;
  if (!product) return E_FAIL;
  const auto compare = [&](const KIVUnicodeString& current) {
    // Equal modes give 0, since MinimumWorkMode then returns a text equal to `current`. With
    // `mode` "ProdMode", a product in "EditMode" gives 1 and one in "VisuMode" gives 0. The first
    // 0 settles the answer and ends the walk.
    flag = MinimumWorkMode(current, mode) != current;
    return flag != 0;
  };
  if (!IsAllInDesignMode()) return ModeWalk(compare).From(product);
  compare(kPrdEditMode);
  return S_OK;
}

unsigned char KIVPrdWorkModeServices::AreWeChangingMode() { return AreWeChangingMode(nullptr); }

unsigned char KIVPrdWorkModeServices::AreWeChangingMode(KIVUnicodeString* mode) {
  const KIVUnicodeString& target = KIVSessionState<ChangeUnderWay>().target;
  // Receives "NoMode" when no change is under way, so the caller's text is overwritten in either
  // case.
  if (mode) *mode = target;
  return target != kPrdNoMode;
}

void KIVPrdWorkModeServices::ChangingMode(const KIVUnicodeString& mode) {
  KIVSessionState<ChangeUnderWay>().target = mode;
}

unsigned char KIVPrdNewWorkModeServices::IsMemoryControlEnabled() {
  return KIVIsEnvSetOnce("PS_MemoryControlInChangeWorkMode");
}

void PrdTryWorkMode(const KIVUnicodeString& mode, const KIVIProduct_var& product,
                    KIVBaseUnknown* about) {
  using Controlled = KIVPrdNewWorkModeServices;
  if (!Controlled::IsMemoryControlEnabled()) {
    (void)KIVPrdWorkModeServices::ChangeWorkMode(mode, product);  // reports failures itself
    return;
  }
  // This way of changing the mode leaves an error object to be reported here, with `about` as the
  // object concerned. The result is not passed on to the caller.
  const HRESULT result = Controlled::ChangeWorkModeWithMemoryControl(mode, product);
  if (const KIVError_var error = KIVError::KIVGetLastError(result)) {
    (void)KIVPrdPrivateServices::ReportError(about, error);
  }
}
