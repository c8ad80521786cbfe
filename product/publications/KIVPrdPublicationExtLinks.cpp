// Both ends of a publication: the objects that point at it, and its registration with the
// publication at which it points itself.

#include <unordered_map>

#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/paths/PrdPathSteps.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/KIVPrdPublicationExt.h"
#include "product/publications/KIVPrdPublicationUpdate.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// Callers also use an empty answer as a test: ChangePubName and Reconnect take it to mean that no
// path to a lower publication is stored, and stop early.
KIVUnicodeString PathOf(const KIVISpecAttrAccess_var& publication) {
  return publication->GetString(kPrdKeys.PUBLISHING_Etiquette);
}

/// The target of the publication has a new name: writes the path with that name. Answers the
/// feature that holds the path. This is always the original, since a copy with a path of its own
/// would no longer show the path of its reference.
KIVISpecObject_var RespellPath(const KIVISpecObject_var& publication,
                               const KIVUnicodeString& path) {
  const KIVISpecAttrAccess_var written = PrdReferencePublication(publication);
  // Null also means that nothing had to be written. Copies share the path of their reference, so
  // when several of them are told of the same new name, the first call writes it and the later
  // ones end here. The callers therefore log a change only when the stored path really changed.
  if (!written || PathOf(written) == path || PrdTechnoPathOf(written) == path) return nullptr;
  KIVISpecAttrKey* const toParameter = PrdValuedKey(written, kPrdTechnoTarget);
  const HRESULT result = toParameter ? KIVISpecAttrTechno_var(written)->SetPath(toParameter, path)
                                     : written->SetString(kPrdKeys.PUBLISHING_Etiquette, path);
  return SUCCEEDED(result) ? written : nullptr;
}

/// The names of the components on the way to a lower publication or a parameter, then one name for
/// the target.
KIVUnicodeString WayOf(const KIVISpecAttrAccess_var& publication) {
  // A publication that points at a connector has no path to wait along, so JoinPath registers it
  // at no place.
  if (publication->HasValue(kPrdKeys.PUBLISHING_Pointage)) return {};
  const KIVUnicodeString toParameter = PrdTechnoPathOf(publication);
  if (toParameter.IsEmpty()) return PathOf(publication);
  // A parameter without component names before it gives an empty way: there is no component that
  // could be missing.
  const KIVUnicodeString names = PrdInstanceSteps(toParameter).names;
  return names.IsEmpty() ? names : names + "target";
}

// Takes back the wait that KIVPrdPublicationRemove sets up at the product for each publication
// that pointed at a removed one.
void StopWaiting(const KIVBaseUnknown_var& object, const KIVBaseUnknown* product) {
  if (const auto waiting = KIVIPrdTempoInverseLink_var::Existing(product)) {
    (void)waiting->RemoveTempoInverseLink(object);
  }
}

}  // namespace

// KIVIPrdInverseLink

void KIVPrdPublicationExt::AddInverseLink(KIVBaseUnknown* pointing, int depth) {
  // A repeated registration ends here, before it reaches the lower publications again. The object
  // is appended before JoinPath runs, so a call that came back for the same object would find it
  // in the list.
  if (!pointing || m_pointing.Find(pointing)) return;
  KIVSpecCopies::Note(KIVISpecObject_var(this));
  m_pointing.Append(pointing, depth);
  if (const KIVPrdPublicationExt_var upper = Of(pointing)) upper->m_lower = this;
  JoinPath();  // registers this publication with the lower one at which it points
}

void KIVPrdPublicationExt::RemoveInverseLink(KIVBaseUnknown* pointing) {
  // Keeps a reference to the object while its entry is dropped and its instances are searched.
  const KIVBaseUnknown_var held(pointing);
  if (m_pointing.Remove(held)) RemoveFromInstances(held);
}

/// `pointing` no longer uses this publication. So each instance of the publication also removes one
/// instance of `pointing` from its inverse links. When it has several, it removes the one that
/// PrdForEachInstance visits first.
void KIVPrdPublicationExt::RemoveFromInstances(KIVBaseUnknown* pointing) {
  // Each instance gets its place in the visiting order, starting at 0. The object itself is left
  // out because the caller has already removed it.
  std::unordered_map<KIVBaseUnknown_var, std::size_t> rankOf;
  PrdForEachInstance(pointing, [&](const KIVBaseUnknown_var& instance) {
    if (instance != pointing) rankOf.emplace(instance, rankOf.size());
  });
  if (rankOf.empty()) return;

  PrdForEachInstance(this, [&](const KIVBaseUnknown_var& instance) {
    const KIVPrdPublicationExt_var shown = KIVIPrdPublication_var::Existing(instance);
    if (!shown || shown == this) return;
    // Looks for the lowest rank among the objects in this instance's list. With a, b and c ranked
    // 0, 1 and 2 and a list of c and b, first goes to c, then to b, and only b is removed. The
    // removal works on m_pointing directly, so it does not start another round over the instances.
    auto first = rankOf.end();
    for (const KIVBaseUnknown_var& object : PrdListPointing(shown)) {
      const auto found = rankOf.find(object);
      if (found == rankOf.end()) continue;
      if (first == rankOf.end() || found->second < first->second) first = found;
    }
    if (first != rankOf.end()) shown->m_pointing.Remove(first->first);
  });
}

HRESULT KIVPrdPublicationExt::ChangeComponentState(int from, int to, const void* context) {
  // The session-only links are dropped when the object goes. In the other states the object stays,
  // so its registrations are brought in line with its path instead.
  if (to == KIVComponentGone) {
    m_pointing.Clear();
    m_lower = nullptr;
    m_places.Leave(GetImpl());
  } else {
    PrdFollowPathsAtReplayed(this);
    if (to == KIVComponentLive) PrdFollowPathWhenReplayed(this);
  }
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

// The publication as an object with a path of its own

void KIVPrdPublicationExt::FollowPath() {
  PrdForEachInstance(this, [&](const KIVBaseUnknown_var& each) {
    const KIVPrdPublicationExt_var shown = KIVIPrdPublication_var::Existing(each);
    // This publication joins its target even when nothing points at it. Its copies join only when
    // they have pointing objects.
    if (shown && (shown == this || shown->m_pointing.Size() > 0)) shown->JoinTarget();
  });
}

void KIVPrdPublicationExt::JoinTarget() {
  const KIVISpecAttrAccess_var attributes(this);
  if (attributes->HasValue(kPrdKeys.PUBLISHING_Etiquette)) return JoinPath();
  // With neither a path nor a connector, the target can only be a parameter. JoinPath covers the
  // components on the way to it, and FollowParameter subscribes to the parameter itself.
  if (!attributes->HasValue(kPrdKeys.PUBLISHING_Pointage)) {
    JoinPath();
    return KIVPrdPublicationUpdate::Of(this)->FollowParameter();
  }
  const KIVIPrdInverseLink_var connector = attributes->GetObject(kPrdKeys.PUBLISHING_Pointage);
  // The connector is asked first, so joining twice leaves a single entry.
  if (connector && !connector->FindInverseLink(this)) connector->AddInverseLink(GetImpl(), 0);
}

void KIVPrdPublicationExt::JoinPath() {
  // Leaving first makes the call repeatable: the place that belonged to a former path is given up
  // before the present path is read.
  m_places.Leave(GetImpl());
  const PrdPathWalk walk(this);
  if (const PrdPublicName lower = PrdLowerNameOf(this)) {
    lower.publisher->AddPointingObject(GetImpl(), lower.name, lower.depth);
  } else if (const KIVUnicodeString way = WayOf(this); !way.IsEmpty()) {
    // No lower name was found, so the publication is remembered where its path breaks off.
    m_places.Register(GetImpl(), PrdPathReach::Of(KIVISpecObject_var(this)->GetFather(), way));
  }
}

void KIVPrdPublicationExt::LeaveTarget() {
  // Ends the parameter subscriptions and redraws the pointing objects. The steps below undo the
  // other kinds of registration, whichever of them exist.
  KIVPrdPublicationUpdate::Of(this)->ForgetTarget();
  m_places.Leave(GetImpl());
  // The copies of this publication unregister by themselves.
  if (const auto lower = std::exchange(m_lower, nullptr)) lower->m_pointing.Remove(this);
  // The wait is looked up through the present path, which may lead elsewhere than m_lower did.
  if (const PrdPublicName lower = PrdLowerNameOf(this)) StopWaiting(this, lower.publisher);
  const KIVBaseUnknown_var connector =
      KIVISpecAttrAccess_var(this)->GetObject(kPrdKeys.PUBLISHING_Pointage);
  if (const auto links = KIVIPrdInverseLink_var::Existing(connector)) {
    links->RemoveInverseLink(GetImpl());
  }
}

// KIVIPublicationImpacts

void KIVPrdPublicationExt::WarnOrDelete(KIVBaseUnknown*) {
  if (m_isPassingOn) return;
  const KIVScopedValue passingOn(m_isPassingOn, true);
  // The loop runs over a list of its own, so a user that unregisters while it is warned does not
  // disturb it. Users that are publications pass the warning on upwards in the same way.
  const std::vector<KIVBaseUnknown_var> objects = PrdListPointing(this);
  if (objects.empty()) {
    KIVGetConnectorEventDispatcher()->AddConnection(GetImpl(), PrdReconnectOrGo, nullptr);
  }
  for (const KIVBaseUnknown_var& object : objects) {
    if (const KIVIPublicationImpacts_var user = object) user->WarnOrDelete(GetImpl());
  }
}

void KIVPrdPublicationExt::ChangePath(const KIVBaseUnknown_var& product, int level) {
  const KIVUnicodeString name = PrdNameInPaths(KIVIProduct_var(product));
  const KIVUnicodeString toParameter = PrdTechnoPathOf(this);
  // The level counts steps in whichever path is stored, to a lower publication or to a parameter.
  // An empty result leaves the stored path untouched.
  const KIVUnicodeString newPath = toParameter.IsEmpty()
                                       ? PrdWithInstanceName(PathOf(this), level, name)
                                       : PrdWithInstanceStep(toParameter, level, name);
  if (newPath.IsEmpty()) return;
  if (const KIVISpecObject_var written = RespellPath(this, newPath)) {
    written->Update();
    PrdLogChange(written, this, PdmPosition);
  }
}

void KIVPrdPublicationExt::ChangePubName(const KIVUnicodeString& newName,
                                         const KIVBaseUnknown_var& product,
                                         const KIVUnicodeString&) {
  KIVUnicodeString path = PathOf(this), newPath;
  // Publications of connectors and parameters leave here, as their targets are not addressed by a
  // publication name.
  if (!PrdIsPublicName(newName) || path.IsEmpty() || !product) return;
  KIVUnicodeString name = PrdNameInPaths(product, PrdNamed::Publication, newName);
  ChangePubNameInOldPath(path, name, newPath, 0);
  if (const KIVISpecObject_var written = RespellPath(this, newPath)) {
    PrdLogChange(written, this, PdmName);
  }
}

void KIVPrdPublicationExt::Reconnect() {
  if (m_isPassingOn) return;
  const KIVScopedValue passingOn(m_isPassingOn, true);
  const KIVISpecObject_var feature(this);
  if (PathOf(feature).IsEmpty()) {
    // Reading the pointer loads its target, if that is allowed.
    KIVISpecAttrAccess_var(this)->GetObject(kPrdKeys.PUBLISHING_Pointage);
    return;
  }

  if (const PrdPublicName lower = PrdLowerNameOf(feature)) {
    // Registers even when no publication of that name exists yet. The steps inside the next
    // condition need an existing one.
    lower.publisher->AddPointingObject(GetImpl(), lower.name, lower.depth);
    if (const KIVIPublicationImpacts_var target = PrdFindPublication(lower.publisher, lower.name)) {
      PrdEndWait(feature, lower.publisher);
      KIVPrdPublicationUpdate::Of(feature)->RenewWatch();  // the name may be another publication's
      if (KIVPrdDevelFlags::PS_PubtoPubUpdate()) feature->SetUpToDate(0);
      // Goes down the chain, opposite to WarnOrDelete, so the lower publications are reconnected
      // before this one is redrawn.
      target->Reconnect();
    }
  }
  PrdRedrawNodes(feature);
  PrdRecordRedraw(feature);
}

void KIVPrdPublicationExt::GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                                          KIVUnicodeString& path) {
  type = KIVMsgCatalog::BuildMessage(
      "KIVWarningCatalog", "KIVWarningCatalog.Information.Publication.Type", nullptr, 0, type);
  name = GetName();
  // The path leads to the father, not to the publication, whose own name is given separately.
  path = PrdPathFromRoot(KIVISpecObject_var(this)->GetFather());
}
