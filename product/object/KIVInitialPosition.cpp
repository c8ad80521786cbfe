// Where the objects of a document stood before their first move, so that the moves of a session
// can be taken back. Nothing of this is saved, and undo does not touch it.

#include "product/object/KIVInitialPosition.h"

#include <algorithm>
#include <cmath>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVPin.h"
#include "platform/system/KIVSlabDeque.h"
#include "product/interfaces/KIVIInitialPositionManager.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVInitialPositionManagerCalls.h"
#include "product/model/PrdRoots.h"

namespace {

using Coefficients = KIVInitialPosition::Coefficients;

constexpr Coefficients kIdentity = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0};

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

/// Moves one object back. S_OK also when it has not moved. Unless `always` is set, an object that
/// has moved by less than the tolerance stays where it is.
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

HRESULT KIVInitialPosition::Store(double* coefficients) {
  if (m_isStored || !coefficients) return E_FAIL;
  m_isStored = true;
  if (!std::equal(kIdentity.begin(), kIdentity.end(), coefficients)) {
    m_position = std::make_unique<Coefficients>();
    std::copy_n(coefficients, m_position->size(), m_position->begin());
  }
  return S_OK;
}

HRESULT KIVInitialPosition::Retrieve(double* coefficients) {
  if (!m_isStored || !coefficients) return E_FAIL;
  const Coefficients& position = m_position ? *m_position : kIdentity;
  std::copy(position.begin(), position.end(), coefficients);
  return S_OK;
}

HRESULT KIVInitialPosition::HasMoved(int& moved) {
  moved = m_isStored;
  return S_OK;
}

HRESULT KIVInitialPosition::Delete() {
  m_position.reset();
  return std::exchange(m_isStored, false) ? S_OK : E_FAIL;
}

HRESULT KIVInitialPosition::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) (void)Delete();
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

KIV_DEFINE_CLASS(KIVInitialPosition, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIInitialPosition, KIVInitialPosition)

/// A set of objects, each with its initial position when it has one. Nearly every product is in one
/// set only. So its KIVInitialPosition stores the number of that set, which saves a table.
class KIVRecordedObjects {
 public:
  /// Adds the object. False when it is in the set already.
  bool Insert(KIVBaseUnknown* component, KIVIInitialPosition* initial) {
    auto* const own = KIVDownCast<KIVInitialPosition>(initial);
    if ((own && own->m_recordedIn == m_number) || m_others.Locate(component)) return false;
    if (!own || own->m_recordedIn != 0) return m_others.Insert(component);
    own->m_recordedIn = m_number;
    return true;
  }

  void Remove(KIVBaseUnknown* component, KIVIInitialPosition* initial) {
    auto* const own = KIVDownCast<KIVInitialPosition>(initial);
    if (own && own->m_recordedIn == m_number) own->m_recordedIn = 0;
    m_others.Remove(component);
  }

 private:
  static inline std::uint32_t s_lastNumber = 0;
  std::uint32_t m_number = ++s_lastNumber;
  KIVHashTable<KIVBaseUnknown> m_others;
};

class KIVInitialPositionManager final : public KIVIInitialPositionManager,
                                        public KIVInitialPositionManagerCalls {
  KIV_CLASS(KIVInitialPositionManager)

 public:
  HRESULT RecordInitialPosition(KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    const KIVIInitialPosition_var initial(object);
    if (initial && !HasMoved(initial) && FAILED(KIVIsOpenStarted())) {
      (void)StorePresentPosition(initial);  // an object that cannot move is listed too
    }
    KIVBaseUnknown* const component = object->GetImpl();
    if (!m_isRecorded.Insert(component, initial)) return S_OK;
    if (m_recorded.size() >= m_nextCheck) ForgetGone();
    static const KIVMetaClass* const kShuttle = KIVMetaClass::DeclareLateType("SHUTTLE", nullptr);
    if (component->IsAKindOf(kShuttle)) {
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

  /// Moves all objects back. An object that may not be moved stays recorded, and its error is the
  /// result. A deleted object does not stop the others.
  HRESULT RestoreAllInitialPositions() override {
    if (m_recorded.empty()) return E_FAIL;
    HRESULT result = S_OK;
    std::size_t refused = 0;  // objects that may not be moved go to the front, in their order
    while (m_recorded.size() > refused) {
      const KIVBaseUnknown_var object = m_recorded.back().Get();
      m_recorded.pop_back();
      const HRESULT moved = MoveBack(object, /*always=*/true);
      if (FAILED(moved) && moved != E_NOINTERFACE && !object->IsNull()) {
        result = moved;
        m_recorded.emplace_front(object);
        ++refused;
        continue;
      }
      const KIVIInitialPosition_var initial(object);
      if (initial) (void)initial->Delete();
      m_isRecorded.Remove(object, initial);  // last, since moving an object back records it again
      Log(object);
    }
    return result;
  }

  HRESULT GetRecordedObjects(KIVListValKIVBaseUnknown_var& objects) override {
    objects.RemoveAll();
    for (KIVBaseUnknown* const object : m_recorded) objects.Append(object);
    return S_OK;
  }

  HRESULT StoreCurrentPosition(KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    const KIVIInitialPosition_var initial(object);
    if (!initial) return E_NOINTERFACE;
    (void)initial->Delete();  // fails when nothing was stored yet
    return StorePresentPosition(initial);
  }

  void Clear() override {
    m_isRecorded = {};
    m_recorded.clear();
  }

 private:
  /// Drops the objects that no undo brings back. A program may run for weeks.
  void ForgetGone() {
    std::erase_if(m_recorded, [&](KIVBaseUnknown* object) {
      const auto initial = KIVIInitialPosition_var::Existing(object);
      const bool isGone = object->IsNull() && !(initial && HasMoved(initial));
      if (isGone) m_isRecorded.Remove(object, initial);
      return isGone;
    });
    m_nextCheck = 2 * m_recorded.size() + 100;
  }

  /// The objects in the order of their first move. They are moved back from the last to the first.
  /// An object of the type "SHUTTLE" stands at the front, and so is moved back after the objects
  /// that it carries.
  KIVSlabDeque<KIVPin<KIVBaseUnknown>> m_recorded;
  KIVRecordedObjects m_isRecorded;
  std::size_t m_nextCheck = 100;  ///< So many objects are recorded when ForgetGone is due.
};

KIV_DEFINE_CLASS(KIVInitialPositionManager, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVIInitialPositionManager, KIVInitialPositionManager)
KIV_TIE(KIVInitialPositionManagerCalls, KIVInitialPositionManager)
