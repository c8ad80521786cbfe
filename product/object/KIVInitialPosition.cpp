// Where the objects of a document stood before their first move, so that the moves of a session
// can be taken back. Nothing of this is saved, and undo does not touch it.

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <optional>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "product/interfaces/KIVIInitialPosition.h"
#include "product/interfaces/KIVIInitialPositionManager.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVInitialPositionManagerCalls.h"
#include "product/services/PrdRoots.h"

namespace {

using Coefficients = std::array<double, KIVMathTransformation::kCoefficients>;

Coefficients PositionOf(const KIVIMovable_var& movable) {
  Coefficients coefficients;
  movable->GetPosition(nullptr).GetCoef(coefficients.data());
  return coefficients;
}

bool AreClose(const Coefficients& a, const Coefficients& b) {
  constexpr double kTolerance = 1e-6;
  return std::equal(a.begin(), a.end(), b.begin(),
                    [](double x, double y) { return std::abs(x - y) < kTolerance; });
}

bool HasMoved(KIVIInitialPosition* initial) {
  int moved = 0;
  return SUCCEEDED(initial->HasMoved(moved)) && moved;
}

HRESULT StorePresentPosition(const KIVIInitialPosition_var& initial) {
  const KIVIMovable_var movable(initial);
  return movable ? initial->Store(PositionOf(movable).data()) : E_NOINTERFACE;
}

/// S_OK also when there is nothing to take back. Unless `always`, an object that is as good as
/// there stays where it is.
HRESULT MoveBack(KIVBaseUnknown* object, bool always) {
  const KIVIInitialPosition_var initial(object);
  if (!initial) return E_NOINTERFACE;
  if (!HasMoved(initial)) return S_OK;
  Coefficients stored;
  if (const HRESULT result = initial->Retrieve(stored.data()); FAILED(result)) return result;
  const KIVIMovable_var movable(object);
  if (!movable) return E_NOINTERFACE;
  if (!always && AreClose(PositionOf(movable), stored)) return S_OK;
  return movable->SetPosition(KIVMathTransformation(stored.data()), nullptr);
}

void Log(KIVBaseUnknown* object) {
  if (const KIVIPDMLog_var log{PrdDocumentOf(object)}) (void)log->LogObject(object);
}

}  // namespace

class KIVInitialPosition final : public KIVIInitialPosition {
  KIV_CLASS(KIVInitialPosition)

 public:
  HRESULT Store(double* coefficients) override {
    if (m_position || !coefficients) return E_FAIL;
    m_position.emplace();
    std::copy_n(coefficients, m_position->size(), m_position->begin());
    return S_OK;
  }

  HRESULT Retrieve(double* coefficients) override {
    if (!m_position || !coefficients) return E_FAIL;
    std::copy(m_position->begin(), m_position->end(), coefficients);
    return S_OK;
  }

  HRESULT HasMoved(int& moved) override {
    moved = m_position.has_value();
    return S_OK;
  }

  HRESULT Delete() override {
    if (!m_position) return E_FAIL;
    m_position.reset();
    return S_OK;
  }

  HRESULT Reserved4() override { return E_FAIL; }
  HRESULT Reserved5() override { return E_FAIL; }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) m_position.reset();
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  std::optional<Coefficients> m_position;
};

KIV_DEFINE_CLASS(KIVInitialPosition, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIInitialPosition, KIVInitialPosition)

class KIVInitialPositionManager final : public KIVIInitialPositionManager,
                                        public KIVInitialPositionManagerCalls {
  KIV_CLASS(KIVInitialPositionManager)

 public:
  HRESULT RecordInitialPosition(KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    const KIVIInitialPosition_var initial(object);
    if (initial && !HasMoved(initial) && FAILED(KIVIsOpenStarted())) {
      (void)StorePresentPosition(initial);  // what cannot move is listed all the same
    }
    KIVBaseUnknown* const component = object->GetImpl();
    if (!m_isRecorded.insert(component).second) return S_OK;
    if (component->IsAKindOf("SHUTTLE")) {
      m_recorded.emplace_front(component);
    } else {
      m_recorded.emplace_back(component);
    }
    return S_OK;
  }

  HRESULT RestoreInitialPosition(KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    const HRESULT result = MoveBack(object, /*always=*/false);
    Log(object);
    return result;
  }

  HRESULT RestoreAllInitialPositions() override {
    if (m_recorded.empty()) return E_FAIL;
    while (!m_recorded.empty()) {
      const KIVBaseUnknown_var object = std::move(m_recorded.back());
      m_recorded.pop_back();
      (void)MoveBack(object, /*always=*/true);  // one that was removed holds up none of the others
      if (const KIVIInitialPosition_var initial{object}) (void)initial->Delete();
      m_isRecorded.erase(object->GetImpl());  // only now, since moving back records it again
      Log(object);
    }
    return S_OK;
  }

  HRESULT GetRecordedObjects(KIVListValKIVBaseUnknown_var& objects) override {
    objects.RemoveAll();
    for (const KIVBaseUnknown_var& object : m_recorded) objects.Append(object);
    return S_OK;
  }

  HRESULT StoreCurrentPosition(KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    const KIVIInitialPosition_var initial(object);
    if (!initial) return E_NOINTERFACE;
    (void)initial->Delete();  // there may be none yet
    return StorePresentPosition(initial);
  }

  void Clear() override {
    m_isRecorded.clear();
    m_recorded.clear();
  }

 private:
  /// Restored from the back. Shuttles stand in front: they follow what they carry.
  std::deque<KIVBaseUnknown_var> m_recorded;
  std::unordered_set<const KIVBaseUnknown*> m_isRecorded;
};

KIV_DEFINE_CLASS(KIVInitialPositionManager, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVIInitialPositionManager, KIVInitialPositionManager)
KIV_TIE(KIVInitialPositionManagerCalls, KIVInitialPositionManager)
