/*
 * Manages the target of a publication, which is a connector, a path or a techno target; setting
 * one kind clears the other two. The setters share one frame: a first TargetChange takes the
 * publication off its old target, the attributes are written, and a second one joins it to the new
 * target. Only then is the publication updated and are its users told. SetObject and UnsetObject
 * write on the publication they are called on, SetPath and SetTechnoPath on its reference.
 */
#include "product/publications/KIVPrdPublicationExt.h"

#include <functional>
#include <unordered_set>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdWalks.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationPaths.h"

KIV_DEFINE_CLASS(KIVPrdPublicationExt, KIVBaseUnknown, KIVDataExtension, "PUBLISHING")
KIV_TIE(KIVIPrdPublication, KIVPrdPublicationExt)
KIV_TIE(KIVIPrdInverseLink, KIVPrdPublicationExt)
KIV_TIE(KIVIPublicationImpacts, KIVPrdPublicationExt)
KIV_TIE(KIVPathKeeperCalls, KIVPrdPublicationExt)

namespace {

// Proxies are made and removed for originals only, so for a copy this does nothing.
void ReleaseProxy(const KIVISpecObject_var& publication) {
  if (!PrdIsOriginal(publication)) return;
  (void)KIVPrdProxyServices::RemoveProxy(KIVISpecAttrAccess_var(publication), 0);
}

void MakeProxy(const KIVISpecObject_var& publication, const KIVIConnector_var& connector) {
  if (!connector || !PrdIsOriginal(publication)) return;
  const KIVILinkableObject_var pointed = connector->GiveReferenceObject();
  const KIVIProduct_var product = publication->GetFather();
  if (!pointed || !product) return;
  // A publication also works without a proxy, so a failure does no harm.
  (void)KIVPrdProxyServices::AddProxyToFeature(pointed, product, nullptr, publication, nullptr, 0);
}

void UnsetTechnoTarget(const KIVISpecAttrAccess_var& publication) {
  // Without a techno target the stamps stay as they are.
  if (!PrdValuedKey(publication, kPrdTechnoTarget)) return;
  PrdUnsetIfValued(publication, kPrdTechnoTarget);
  PrdSeenStamps::RemoveFrom(publication);
}

void UnsetPathAndConnector(const KIVISpecAttrAccess_var& publication) {
  (void)publication->Unset(kPrdKeys.PUBLISHING_Etiquette);
  (void)publication->Unset(kPrdKeys.PUBLISHING_Pointage);
}

/// Removes the target that this copy of a publication has of its own, so that it shows the target
/// of its reference again.
void ShowReference(const KIVISpecObject_var& copy) {
  (void)KIVSpecReset(copy, kPrdKeys.PUBLISHING_Pointage);
  (void)KIVSpecReset(copy, kPrdKeys.PUBLISHING_Etiquette);
}

// isSet is 1 after the connector was written and 0 after it was removed. A publication without a
// father is left alone.
void SynchronizeConnector(const KIVISpecObject_var& publication, int isSet) {
  const KIVISpecObject_var father = publication->GetFather();
  if (!father) return;
  const KIVListValKIVISpecAttribute_var pointers{publication->GetAttribute("_Pointage")};
  (void)KIVSpecSmartSynchroAllInstances(publication, nullptr, 1, &pointers, father, nullptr, isSet,
                                        1);
}

/// The publication has a new target, or none any more. Most objects that depend on it notice this
/// by its update stamp, which changes here. Connections do not store that stamp, so they are told,
/// also those that use the publication through publications further up.
void UpdateForNewTarget(const KIVISpecObject_var& publication) {
  // Marked as out of date first, so that Update has something to do and the stamp changes.
  publication->SetUpToDate(0);
  publication->Update();
  KIVPrdRelayUserUpdate::LetCopiesWatchAgain(publication);

  // Shared by the whole recursion, so each user is told once and cycles come to an end. If a
  // connection uses the publication directly and also through one further up, the second encounter
  // is skipped.
  std::unordered_set<KIVBaseUnknown_var> told;
  const std::function<void(const KIVBaseUnknown_var&)> tellUsers = [&](const auto& copy) {
    for (const KIVBaseUnknown_var& object : PrdListPointing(copy)) {
      if (!told.insert(object).second) continue;
      // Users get neither a connector nor a notification on this way, so an implementation must
      // not rely on them.
      if (const KIVICstChanged_var user = object) user->OnGeometryChanged(nullptr, nullptr);
      if (object->Answers<KIVIPrdPublication>()) PrdForEachInstance(object, tellUsers);
    }
  };
  PrdForEachInstance(publication, tellUsers);
}

}  // namespace

/// Undo record for giving a publication another target. One stands before the change and one behind
/// it. At the first, the publication and its copies unregister from the old target; at the second,
/// they register with the new one. An undo passes the records in the other order, so it does the
/// same the other way round.
class KIVPrdPublicationExt::TargetChange final : public KIVPrdSmallRecord {
 public:
  static void Begin(KIVPrdPublicationExt* publication) { Run(publication, false); }
  static void End(KIVPrdPublicationExt* publication) { Run(publication, true); }

  TargetChange(KIVPrdPublicationExt* publication, bool isEnd)
      : m_publication(publication), m_isEnd(isEnd) {}

  // Begin holds false and End true. Going forward, that means leave, then join. On undo, Refuse of
  // End leaves the new target first, and Refuse of Begin joins the old one once its value is back.
  void Redo() override { SetJoined(m_isEnd); }
  void Refuse() override { SetJoined(!m_isEnd); }

 private:
  static void Run(KIVPrdPublicationExt* publication, bool isEnd) {
    const auto record = KIVNew<TargetChange>(publication, isEnd);
    record->Redo();
    PrdRecordForUndo(publication, record);
  }

  void SetJoined(bool joined) {
    // The record can outlast the publication, which then has nothing to join or leave.
    if (m_publication->IsNull()) return;
    if (joined) {
      KIVSpecGetUndoRedoMode() ? PrdFollowPathWhenReplayed(m_publication)
                               : m_publication->FollowPath();
      return PrdRedrawPublication(m_publication);
    }
    PrdForEachInstance(m_publication, [](const KIVBaseUnknown_var& instance) {
      const KIVPrdPublicationExt_var shown = KIVIPrdPublication_var::Existing(instance);
      if (shown) shown->LeaveTarget();
    });
  }

  KIVPrdPublicationExt_var m_publication;
  bool m_isEnd;
};

KIVPrdPublicationExt_var KIVPrdPublicationExt::Of(const KIVBaseUnknown* publication) {
  return KIVIPrdPublication_var(publication);
}

void KIVPrdPublicationExt::GetPublisher(KIVIPrdObjectPublisher_var& publisher) {
  publisher = KIVISpecObject_var(this)->GetFather();
}

KIVUnicodeString KIVPrdPublicationExt::GetName() { return PrdPublicNameOf(this); }

// The stored connector comes first. Without one, the publisher looks the object up by the public
// name. The caller owns the returned pointer, which is null when there is no publisher to ask.
KIVBaseUnknown* KIVPrdPublicationExt::GetObject() {
  KIVBaseUnknown_var connector =
      KIVISpecAttrAccess_var(this)->GetObject(kPrdKeys.PUBLISHING_Pointage);
  if (connector) return connector.Detach();
  const KIVIPrdObjectPublisher_var publisher = KIVISpecObject_var(this)->GetFather();
  return publisher ? publisher->GetPublishedObject(GetName()) : nullptr;
}

HRESULT KIVPrdPublicationExt::SetObject(const KIVBaseUnknown_var& object) {
  if (IsNull() || !object || object->IsNull() || !object->IsAKindOf("CONNECTOR")) return E_FAIL;
  // The switch decides who brings the copies in line: the write itself, or SynchronizeConnector
  // below. It is one or the other.
  const bool writeSynchronizes = KIVIsEnvSetOnce("SYNCHRO_ON_RELATIVE");
  const KIVISpecObject_var feature(this);
  const KIVISpecAttrAccess_var attributes(this);

  // Has to stand before the write, while the old target can still be read.
  TargetChange::Begin(this);
  const HRESULT result =
      attributes->SetSpecObject(kPrdKeys.PUBLISHING_Pointage, object, 0, 0, writeSynchronizes);
  // A failed write leaves the other kinds of target untouched. End still runs, so that the
  // publication joins its former target again.
  if (SUCCEEDED(result)) {
    UnsetTechnoTarget(attributes);
    ReleaseProxy(feature);
    MakeProxy(feature, object);
    if (!writeSynchronizes) SynchronizeConnector(feature, 1);
    (void)attributes->Unset(kPrdKeys.PUBLISHING_Etiquette);
  }
  TargetChange::End(this);
  if (SUCCEEDED(result)) FinishTargetChange(this);
  return result;
}

HRESULT KIVPrdPublicationExt::SetPath(const KIVUnicodeString& path) {
  if (path.IsEmpty()) return E_FAIL;
  // When called on a copy, the path is written on its reference. ShowReference then removes the
  // copy's own target, which would hide the new one.
  const KIVISpecObject_var addressed(this), feature = PrdReferencePublication(addressed);
  if (!feature) return E_FAIL;
  const KIVPrdPublicationExt_var written = Of(feature);
  const KIVISpecAttrAccess_var attributes(feature);

  const KIVUnicodeString meant = PrdPathMeantToday(feature->GetFather(), path);

  TargetChange::Begin(written);
  UnsetTechnoTarget(attributes);
  const HRESULT result = attributes->SetString(kPrdKeys.PUBLISHING_Etiquette, meant);
  (void)attributes->Unset(kPrdKeys.PUBLISHING_Pointage);
  ReleaseProxy(feature);
  if (addressed != feature) ShowReference(addressed);
  TargetChange::End(written);
  // The log gets the publication that was addressed as well as the one that was written.
  if (SUCCEEDED(result)) written->FinishTargetChange(this);
  return result;
}

// Must run after End, so that users who ask for the target find the publication already joined to
// the new one.
void KIVPrdPublicationExt::FinishTargetChange(KIVBaseUnknown* addressed) {
  const KIVISpecObject_var feature(this);
  PrdWakeWaiting(feature->GetFather());
  UpdateForNewTarget(feature);
  PrdLogChange(this, addressed, PdmPosition);
}

HRESULT KIVPrdPublicationExt::SetTechnoPath(const KIVUnicodeString& path) {
  if (path.IsEmpty()) return E_FAIL;
  const KIVISpecObject_var addressed(this), feature = PrdReferencePublication(addressed);
  if (!feature) return E_FAIL;
  const KIVPrdPublicationExt_var written = Of(feature);
  const KIVISpecAttrAccess_var attributes(feature);
  // A publication need not have this attribute yet, so it is added on demand. The key is fetched
  // again below, and if it is still missing, the call fails before the target is touched.
  if (!attributes->GetAttrKey(kPrdTechnoTarget)) {
    feature->AddAttribute(kPrdTechnoTarget, tk_techno, KIVAttrIn);
  }
  KIVISpecAttrKey* const key = attributes->GetAttrKey(kPrdTechnoTarget);
  if (!key) return E_FAIL;
  const KIVUnicodeString meant = PrdStepsMeantToday(feature->GetFather(), path);

  TargetChange::Begin(written);
  UnsetPathAndConnector(attributes);
  PrdSeenStamps::RemoveFrom(feature);  // the stamps are those of the former target
  ReleaseProxy(feature);
  const HRESULT result = KIVISpecAttrTechno_var(feature)->SetPath(key, meant);
  // The new path is resolved at once, and if it leads to a parameter, that is kept too. A path
  // that leads to none is still stored.
  const KIVICkeParm_var parameter = PrdTechnoTargetOf(feature);
  if (parameter) PrdKeepParameter(feature, parameter);
  if (addressed != feature) ShowReference(addressed);
  TargetChange::End(written);
  PrdWakeWaiting(feature->GetFather());
  UpdateForNewTarget(feature);
  return result;
}

// Clears all three kinds of target on this publication itself. GetObject then depends on the
// publisher alone.
HRESULT KIVPrdPublicationExt::UnsetObject() {
  if (IsNull()) return E_FAIL;
  const KIVISpecObject_var feature(this);
  TargetChange::Begin(this);
  UnsetPathAndConnector(feature);
  UnsetTechnoTarget(feature);
  ReleaseProxy(feature);
  // Synchronizes whatever the switch in SetObject says, with 0 because no connector is left.
  SynchronizeConnector(feature, 0);
  TargetChange::End(this);
  UpdateForNewTarget(feature);
  PrdLogChange(this, this, PdmPosition);
  return S_OK;
}
