/*
 * Places slave coordinate systems on masters of the same name by constraining three published
 * planes of each pair. On a root product, Update first collects the masters and the waiting
 * slaves, then makes one constraint per plane through the virtual CreateConstraint. The constraint
 * status of a slave carries the progress from one update to the next: PrdCSToConstrain once it is
 * collected, PrdCSConstrained after all its planes have succeeded. A session flag is up while a
 * constraint is being made, and connections read it to learn whether they belong to a coordinate
 * system.
 */
#include "product/connectors/KIVPrdCoordSystem.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVICSConnection.h"
#include "product/interfaces/KIVICSConstraintStatus.h"
#include "product/interfaces/KIVICSProduct.h"
#include "product/interfaces/KIVIPSCoordinateSystem.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/publications/PrdPublisher.h"

namespace {

// Master and slave must each publish all three names, otherwise CreateConstraints makes no
// constraint at all.
constexpr const char* kPlaneTags[] = {"Plan1", "Plan2", "Plan3"};

// Kept per session, not per object, because the static IsCSConnection has no object to ask.
// CreateOffset raises the flag around CreateConstraint.
struct ConstraintCreation {
  bool isUnderWay = false;
};

/// The coordinate systems among the components of the product, from the last to the first.
KIVListValKIVBaseUnknown_var SystemsBelow(const KIVIProduct_var& product) {
  // Callers pass objects that may not be products; for those the empty list simply ends their
  // loop.
  if (!product) return {};
  KIVListValKIVBaseUnknown_var children = TakeList(product->GetChildren("KIVIPSCoordinateSystem"));
  // The order decides between equal names: Pairing keeps the first master that it meets, so the
  // last component of a name wins.
  std::ranges::reverse(children);
  return children;
}

// A kind that cannot be read counts as 0, so callers need no error path.
int KindOf(const KIVIPSCoordinateSystem_var& system) {
  int kind = 0;
  return SUCCEEDED(system->GetKind(kind)) ? kind : 0;
}

// The key by which Update pairs a slave with its master. The derived name is used only when no
// name is set.
KIVUnicodeString NameOf(const KIVIPSCoordinateSystem_var& system) {
  KIVUnicodeString name;
  (void)system->GetName(name);
  if (name.IsEmpty()) (void)system->DeriveName(name);
  return name;
}

/// Whether the coordinate system is flagged as a slave, and still needs its constraints. It needs
/// them with any status but PrdCSConstrained, and the status then becomes PrdCSToConstrain.
bool WaitsForConstraints(const KIVIPSCoordinateSystem_var& slave) {
  const KIVICSConstraintStatus_var constraints(slave);
  unsigned char isFlagged = false;
  int status = 0;
  if (FAILED(slave->GetSlaveFlag(isFlagged)) || !isFlagged) return false;
  if (FAILED(constraints->GetStatus(status)) || status == PrdCSConstrained) return false;
  // The test also writes: a slave whose status cannot be set is not reported as waiting, and so
  // gets no constraints in this update.
  return SUCCEEDED(constraints->SetStatus(PrdCSToConstrain));
}

/// Undo record for the constraints that place a coordinate system, the slave, on another one. An
/// undo removes the constraints, and the next update makes them again.
class SlaveConstrained final : public KIVPrdSmallRecord {
 public:
  explicit SlaveConstrained(KIVICSConstraintStatus_var slave) : m_slave(std::move(slave)) {}

  void Redo() override { Set(PrdCSConstrained); }
  void Refuse() override { Set(PrdCSToConstrain); }

 private:
  // The record can outlast the coordinate system, so a slave that reports IsNull is left alone.
  void Set(PrdCSConstraintState state) const {
    if (!m_slave->IsNull()) (void)m_slave->SetStatus(state);
  }

  const KIVICSConstraintStatus_var m_slave;
};

/// The coordinate systems for KIVPrdCoordSystem::Update: the masters at the first two levels below
/// a root, and the slaves at the second level that are not yet constrained to a master.
struct Pairing {
  // Entries are added with emplace, which does not overwrite. With masters "A" at positions 2 and
  // 5 of the root, the reversed list meets 5 first, and the one at 2 is ignored.
  explicit Pairing(const KIVIProduct_var& root) {
    for (const KIVIPSCoordinateSystem_var child : SystemsBelow(root)) {
      if (KindOf(child) == PrdCSMaster) masters.emplace(NameOf(child), child);
      // Only components that are neither master nor slave are searched further. Systems below a
      // master or a slave are not seen, and a slave directly below the root is not collected.
      if (KindOf(child) != PrdCSNeither) continue;
      for (const KIVIPSCoordinateSystem_var inner : SystemsBelow(child)) {
        if (KindOf(inner) == PrdCSMaster) masters.emplace(NameOf(inner), inner);
        if (KindOf(inner) == PrdCSSlave && WaitsForConstraints(inner)) slaves.push_back(inner);
      }
    }
  }

  std::unordered_map<KIVUnicodeString, KIVIProduct_var> masters;
  std::vector<KIVIPSCoordinateSystem_var> slaves;
};

}  // namespace

KIV_DEFINE_CLASS(KIVPrdCoordSystem, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdCoordSystem::AddInternalMaster(KIVIPSCoordinateSystem* master) {
  return NameComponent(master, kPrdMasterTag);
}

HRESULT KIVPrdCoordSystem::SetInternalSlave(KIVIPSCoordinateSystem* slave) {
  KIVIPSCoordinateSystem_var present;
  // The present slave is recognized by its instance name, as GetInternalSlave does it. The local
  // variable releases the reference that comes back.
  return SUCCEEDED(GetInternalSlave(present.Out())) ? E_FAIL : NameComponent(slave, kPrdSlaveTag);
}

HRESULT KIVPrdCoordSystem::NameComponent(KIVIPSCoordinateSystem* system,
                                         const KIVUnicodeString& tag) {
  const KIVIProduct_var component(system);
  // Only a direct component of this product may be named here; one from deeper in the structure is
  // refused.
  if (!component || component->GetFatherProduct() != GetImpl()) return E_FAIL;
  unsigned char hasName = false;
  if (const HRESULT result = system->IsNameSet(hasName); FAILED(result)) return result;
  if (!hasName) return E_FAIL;
  const KIVIProduct_var instance = KIVPrdPrivateServices::PrdGiveFirstInstance(component);
  // Without an instance there is no name to set, and that counts as success.
  if (!instance) return S_OK;

  // Of the names "x.1" to "x.n+1" at least one is free when there are n components. Inactive ones
  // count.
  const int count = KIVISpecAttrAccess_var(GetImpl())->GetListSize(kPrdKeys.ASMPRODUCT_Component);
  HRESULT result = E_FAIL;
  // Tries the numbers until a name is accepted. With 3 components and "x.1" and "x.2" taken, the
  // loop ends at n = 3, within its limit of 4.
  for (int n = 1; n <= count + 1 && FAILED(result); ++n) {
    KIVUnicodeString number;
    number.BuildFromNum(n);
    result = instance->SetPrdInstanceName(tag + "." + number);
  }
  // Other success codes are reduced to S_OK.
  return FAILED(result) ? result : S_OK;
}

// Goes by the instance name, not by the kind: the first child whose name contains kPrdSlaveTag is
// the slave.
HRESULT KIVPrdCoordSystem::GetInternalSlave(KIVIPSCoordinateSystem*& slave) {
  slave = nullptr;
  const KIVIProduct_var product(GetImpl());
  if (!product) return E_FAIL;
  for (const KIVIProduct_var& child : PrdListChildren(product)) {
    KIVUnicodeString name;
    if (FAILED(child->GetPrdInstanceName(name)) || name.SearchSubString(kPrdSlaveTag) < 0) continue;
    // Detach hands the reference over to the caller. A child with the right name but without the
    // interface ends the search with E_NOINTERFACE; later children are not tried.
    slave = KIVIPSCoordinateSystem_var(child).Detach();
    return slave ? S_OK : E_NOINTERFACE;
  }
  return E_FAIL;
}

// Goes by the kind, so a master that never got its name from AddInternalMaster is listed too. The
// order is from the last component to the first.
HRESULT KIVPrdCoordSystem::ListInternalMasters(KIVListValKIVBaseUnknown_var*& masters) {
  for (const KIVBaseUnknown_var& child : SystemsBelow(GetImpl())) {
    if (KindOf(child) != PrdCSMaster) continue;
    PrdListAt(masters).Append(child);
  }
  return S_OK;
}

HRESULT KIVPrdCoordSystem::Update() {
  const KIVIProduct_var root(GetImpl());
  // A product that is not a root is no error: there is just nothing to do.
  if (!root || !KIVPrdIsItARootProduct(root)) return S_OK;

  const Pairing pairing(root);
  for (const KIVIPSCoordinateSystem_var& slave : pairing.slaves) {
    if (!WaitsForConstraints(slave)) continue;  // An update from within CreateConstraint did it.
    const auto master = pairing.masters.find(NameOf(slave));
    // A slave without a master, or with a failed constraint, keeps PrdCSToConstrain, and so the
    // next update collects it again.
    if (master != pairing.masters.end() &&
        SUCCEEDED(CreateConstraints(master->second, KIVIProduct_var(slave)))) {
      const KIVICSConstraintStatus_var constraints(slave);
      (void)constraints->SetStatus(PrdCSConstrained);
      // Recorded after the status is set; an undo puts it back to PrdCSToConstrain, which
      // WaitsForConstraints accepts.
      PrdRecordForUndo<SlaveConstrained>(root, constraints);
    }
  }
  return S_OK;
}

HRESULT KIVPrdCoordSystem::CreateConstraints(KIVIProduct* master, KIVIProduct* slave) {
  // Some planes are missing. The slave waits for them, and gets no constraints yet: each update
  // would add the same ones again.
  const bool isComplete = std::ranges::all_of(kPlaneTags, [&](const char* plane) {
    return PrdLoadedPublishedObject(master, plane) && PrdLoadedPublishedObject(slave, plane);
  });
  // Starting with E_FAIL keeps the loop below from making even the first constraint. In the same
  // way, the first plane that fails skips those after it.
  HRESULT result = isComplete ? S_OK : E_FAIL;
  for (const char* const plane : kPlaneTags) {
    if (SUCCEEDED(result)) result = CreateOffset(master, plane, slave);
  }
  // Runs after a failure as well as after a success.
  if (const KIVICSProduct_var own{slave}) (void)own->SetStatus(1);
  return result;
}

HRESULT KIVPrdCoordSystem::CreateOffset(KIVIProduct* master, const KIVUnicodeString& plane,
                                        KIVIProduct* slave) {
  KIVListValKIVBaseUnknown_var planes{PrdLoadedPublishedObject(master, plane),
                                      PrdLoadedPublishedObject(slave, plane)};
  // The list counts from 1: the master's plane is first and the slave's second, the order that
  // CreateConstraint expects.
  if (!planes[1] || !planes[2]) return E_FAIL;
  // Scoped, so that the flag is up only for the call below, however that call ends.
  const KIVScopedValue creating(KIVSessionState<ConstraintCreation>().isUnderWay, true);
  return CreateConstraint(planes, KIVIProduct_var(GetImpl()));
}

// This number belongs to the extension itself. Update does not read it; it works with the
// KIVICSConstraintStatus of each slave.
HRESULT KIVPrdCoordSystem::GetStatus(int& status) {
  status = m_status;
  return S_OK;
}

HRESULT KIVPrdCoordSystem::SetStatus(int status) {
  m_status = status;
  return S_OK;
}

HRESULT KIVPrdCoordSystem::IsCSConnection() {
  return KIVSessionState<ConstraintCreation>().isUnderWay ? S_OK : E_FAIL;
}

// Remembers for a connection whether it was made for a coordinate system. The first question
// copies the session flag and the answer then stays, so a connection first asked after
// CreateConstraint has ended answers no, unless SetCSConnection was called.
class KIVPrdCSConnection final : public KIVICSConnection {
  KIV_CLASS(KIVPrdCSConnection)

 public:
  unsigned char IsCSConnection() override {
    if (!m_answer) m_answer = SUCCEEDED(KIVPrdCoordSystem::IsCSConnection());
    return *m_answer;
  }

  HRESULT SetCSConnection() override {
    m_answer = true;
    return S_OK;
  }

 private:
  // Empty until the first question or SetCSConnection. It is a separate state from false, which is
  // already an answer.
  std::optional<bool> m_answer;
};

KIV_DEFINE_CLASS(KIVPrdCSConnection, KIVBaseUnknown, KIVDataExtension, "CONNECTION")
KIV_TIE(KIVICSConnection, KIVPrdCSConnection)
