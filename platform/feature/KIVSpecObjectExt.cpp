/*
 * Answers the general questions about a feature and changes it: names, type, neighbours,
 * attributes, update and synchronization. Methods fetch the feature behind the extension, often
 * through Live or Writable, whose null ends the call early, and leave the storing to functions of
 * the store. Updating adds some state: a chain of the running Builds, shared by all features,
 * keeps Update from starting a feature again within its own Build. A Build that returns 0 is
 * completed by FinishUpdate; other results skip that step.
 */
#include "platform/feature/KIVSpecObjectExt.h"

#include <utility>

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/store/Attribute.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Update.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

KIV_DEFINE_CLASS(KIVSpecObjectExt, KIVBaseUnknown, KIVCodeExtension, kAnyFeature)
KIV_TIE(KIVISpecObject, KIVSpecObjectExt)
KIV_DEFINE_CLASS(KIVSpecLifeCycleObjectExt, KIVBaseUnknown, KIVCodeExtension, kAnyFeature)
KIV_TIE(LifeCycleObject, KIVSpecLifeCycleObjectExt)

namespace {

Feature* Live(const KIVSpecObjectExt* extension) {
  Feature& feature = FeatureOf(extension);
  return feature.IsAlive() ? &feature : nullptr;
}

// The gate for methods that change the feature. A few that only read use it as well, such as
// GetSequenceReference, and so fail for a feature that cannot be written.
Feature* Writable(const KIVSpecObjectExt* extension) {
  Feature& feature = FeatureOf(extension);
  return feature.IsWritable() ? &feature : nullptr;
}

KIVISpecAttribute_var Add(Feature* feature, const KIVUnicodeString& name, int kind, bool isList,
                          int quality) {
  if (!feature || name.IsEmpty() || !IsValueKind(kind)) return nullptr;
  const auto fits = [&](const Key& key) { return key.kind == kind && key.isList == isList; };
  // Adding the same attribute twice gives the one that exists and ignores the second quality. If
  // it exists with another kind, or as a list where a single value is asked for, the answer is
  // empty and nothing changes.
  if (const Key* const existing = FindAttribute(*feature, name)) {
    return fits(*existing) ? AttributeNamed(*feature, name) : nullptr;
  }
  const Key* const optional = feature->type->FindKey(name);
  // A key that the start-up knows under this name goes before a loose one, so a request that
  // contradicts it fails in the next test.
  const Key& key = optional ? *optional : LooseKey(name.ConvertToChar(), kind, isList);
  if (!fits(key) || !key.IsPublic() || feature->slotCount == Feature::kMostSlots) return nullptr;
  WriteState(*feature, key, Slot::kAdded | Slot::kHasQuality | (quality ? Slot::kIsWatched : 0));
  return AttributeNamed(*feature, name);
}

/// The features whose Build is running, the innermost first.
class RunningBuild {
 public:
  // Hooks itself in as the innermost entry and remembers the one before, which the destructor puts
  // back. Entries must therefore end in the reverse order of their making, as local variables do;
  // a copied entry would unhook the chain twice.
  explicit RunningBuild(const Feature* feature)
      : m_feature(feature), m_outer(std::exchange(s_innermost, this)) {}
  ~RunningBuild() { s_innermost = m_outer; }
  RunningBuild(const RunningBuild&) = delete;
  RunningBuild& operator=(const RunningBuild&) = delete;

  // Looks through the outer Builds, too. If the Build of a updates b, and the Build of b asks for
  // an update of a, a is found although b is innermost.
  static bool IsOf(const Feature* feature) {
    const RunningBuild* build = s_innermost;
    while (build && build->m_feature != feature) build = build->m_outer;
    return build != nullptr;
  }

 private:
  static inline const RunningBuild* s_innermost = nullptr;

  const Feature* const m_feature;
  const RunningBuild* const m_outer;
};

// The entry lives until the return, so an update of this feature that FinishUpdate might set off
// is ignored as well. Build is called through the interface, so that the implementation that
// answers for the feature runs.
int BuildAndStamp(Feature& feature, KIVISpecObject& answering) {
  const RunningBuild running(&feature);
  const int result = answering.Build();
  if (result == 0) FinishUpdate(feature);
  return result;
}

}  // namespace

void KIVSpecLifeCycleObjectExt::remove(int mode) {
  if (mode == 0) Delete(FeatureOf(this));
}

// Names and type

KIVUnicodeString KIVSpecObjectExt::GetName() { return FeatureOf(this).Name(); }

HRESULT KIVSpecObjectExt::SetName(const KIVUnicodeString& name) {
  Feature* const feature = Writable(this);
  if (!feature) return E_FAIL;
  // An equal name counts as success without a write, which spares a record for undo.
  if (name != feature->Name()) WriteName(*feature, name);
  return S_OK;
}

KIVUnicodeString KIVSpecObjectExt::GetDisplayName() {
  // Climbs only while the level is a copy. A copy of a copy thus shows the display name given to
  // the original element, whereas an ordinary instance does not take over that of its reference
  // and falls back to its own name.
  for (const Feature* level = &FeatureOf(this); level;) {
    if (const Slot* const slot = OwnValue(*level, DisplayNameKey())) {
      return slot->Plain<KIVUnicodeString>().front();
    }
    level = level->isCopy ? level->reference : nullptr;
  }
  return GetName();
}

void KIVSpecObjectExt::SetDisplayName(const KIVUnicodeString& name) {
  if (Feature* const feature = Writable(this)) {
    WritePlain<KIVUnicodeString>(*feature, DisplayNameKey(), {&name, 1});
  }
}

KIVUnicodeString KIVSpecObjectExt::GetType() { return FeatureOf(this).type->displayName; }

KIVUnicodeString KIVSpecObjectExt::GetSuperType() {
  const StartUp* const super = FeatureOf(this).type->super;
  return super ? super->displayName : KIVUnicodeString();
}

int KIVSpecObjectExt::IsSubTypeOf(const KIVUnicodeString& startUp) {
  for (const StartUp* type = FeatureOf(this).type; type; type = type->super) {
    if (type->displayName == startUp) return 1;
  }
  return 0;
}

// Neighbours

KIVISpecObject_var KIVSpecObjectExt::GetReference() { return KIVSpecStructure::ReferenceOf(this); }

KIVISpecObject_var KIVSpecObjectExt::GetStartUp() { return KIVSpecStructure::StartUpOf(this); }

KIVISpecObject_var KIVSpecObjectExt::GetFather() { return KIVSpecStructure::FatherOf(this); }

KIVISpecObject_var KIVSpecObjectExt::GetRootFather() {
  Feature* top = Live(this);
  while (top && top->father) top = top->father;
  return top;
}

KIVIContainer_var KIVSpecObjectExt::GetFeatContainer() {
  const Feature* const feature = Writable(this);
  return feature ? feature->container->component : nullptr;
}

int KIVSpecObjectExt::CanGetReference() {
  Feature* const feature = Live(this);
  int flavor = IN_SESSION;
  if (!feature) return 0;
  if (Reference(*feature, flavor)) return 1;
  const Feature* const reference = feature->reference;
  // With no reference there is nothing to fetch, which is fine for an ordinary feature but not for
  // a copy.
  if (!reference) return !feature->isCopy;
  // A reference that is present but was not given above can still come if it is merely dormant; a
  // broken one cannot.
  if (!reference->IsStandIn()) return reference->life == Life::Dormant && !reference->IsBroken();
  KIVPointedDocument* const entry = StandInOf(*reference).link.document;
  KIVFeatureHost& host = *StoreOf(*feature)->host;
  // Answers yes only if the document is not in session and the host can get it. If it is there
  // already and the reference was still not found, loading would bring nothing new.
  return entry && !host.Follow(entry, IN_SESSION) && host.CanFollow(entry);
}

HRESULT KIVSpecObjectExt::GetSequenceReference(_SEQUENCE_octet& link) {
  const Feature* const feature = Writable(this);
  if (!feature || !feature->reference) return E_FAIL;
  link = LinkBytes(*StoreOf(*feature), *feature->reference);
  return link.empty() ? E_FAIL : S_OK;
}

HRESULT KIVSpecObjectExt::SetSequenceReference(const _SEQUENCE_octet& link, int) {
  Feature* const feature = Writable(this);
  Feature* const target =
      feature && !feature->isCopy ? TargetOf(*StoreOf(*feature), link) : nullptr;
  // Refuses the feature itself and what was made from it, as the chain of references would close
  // into a ring and walks along it would not end.
  if (!target || IsOrDerivesFrom(*target, feature)) return E_FAIL;
  if (target != feature->reference) WriteReference(*feature, target);
  return S_OK;
}

int KIVSpecObjectExt::SymbolIsExternal(int) {
  const Feature* const feature = Writable(this);
  if (!feature || !feature->reference) return 0;
  const Feature& reference = *feature->reference;
  if (reference.IsStandIn()) return StandInOf(reference).link.document != nullptr;
  return StoreOf(reference) != StoreOf(*feature);
}

int KIVSpecObjectExt::GetNumberOfInstances() {
  const Feature* const feature = Live(this);
  return feature && feature->instances ? feature->instances->alive.Size() : 0;
}

// Making and changing

KIVISpecObject_var KIVSpecObjectExt::Instanciate(const KIVUnicodeString& name,
                                                 const KIVIContainer_var& container, int) {
  Feature& feature = FeatureOf(this);
  return Instantiate(feature, container ? AsContainer(container) : feature.container, name);
}

KIVISpecAttribute_var KIVSpecObjectExt::AddAttribute(const KIVUnicodeString& name, int kind,
                                                     int quality) {
  return Add(Writable(this), name, kind, false, quality);
}

KIVISpecAttribute_var KIVSpecObjectExt::AddAttribute(const KIVUnicodeString& name, int list,
                                                     int elementKind, int quality) {
  return list == tk_list ? Add(Writable(this), name, elementKind, true, quality) : nullptr;
}

KIVISpecAttribute_var KIVSpecObjectExt::GetAttribute(const KIVUnicodeString& name) {
  return AttributeNamed(FeatureOf(this), name);
}

void KIVSpecObjectExt::RemoveAttribute(KIVISpecAttribute* attribute) {
  Feature* const feature = Writable(this);
  const Key* const key = attribute ? AsKey(attribute->GetKey()) : nullptr;
  // Only attributes that were added can go; those that the type declares stay.
  if (!feature || !key || feature->type->Declares(*key) || !feature->FindSlot(*key)) return;
  // Deleting the elements comes first and may fail or take this feature along, so its life is
  // checked again before the slot is written.
  if (!RemoveElements(OwnElementsOf(*feature, *key)) || !feature->IsAlive()) return;
  WriteSlot(*feature, Slot(*key));
}

HRESULT KIVSpecObjectExt::ChangeFather(const char* role, KIVISpecObject* newFather,
                                       const char* newRole) {
  Feature* const feature = Writable(this);
  Feature* const given = AsLiveFeature(newFather);
  if (!feature || feature->isCopy || !given) return E_FAIL;
  // The role must name the attribute in which the feature stands now. A feature without a father
  // has none, and its role is not looked at.
  if (feature->father && (!role || feature->role->name != role)) return E_FAIL;
  const auto [father, key] = HolderOf(*given, KIVUnicodeString(newRole));
  if (!father || !father->IsWritable() || !key->Owns()) return E_FAIL;
  // Instances show the shared elements of their reference, so they cannot be given their own.
  if (key->isShared && father->IsInstance()) return E_FAIL;
  return SetElement(*father, *key, feature, 0);
}

HRESULT KIVSpecObjectExt::RemoveComponent(KIVISpecObject* owned, int mode) {
  const Feature* const feature = Writable(this);
  Feature* const element = AsLiveFeature(owned);
  if (!feature || !element) return E_FAIL;
  // An extension stands among the extensions of its base, so both have one father. This lets it
  // remove a sibling that the base owns.
  const bool ownsThroughBase =
      feature->role == &ExtensionsKey() && element->father == feature->father;
  if (element->father != feature && !ownsThroughBase) return E_FAIL;
  // A nonzero mode removes nothing and still gives S_OK once ownership has been checked.
  return mode != 0 || Remove(*element) ? S_OK : E_FAIL;
}

void KIVSpecObjectExt::remove(int mode) {
  if (mode == 0) Delete(FeatureOf(this));
}

KIVListValKIVBaseUnknown_var* KIVSpecObjectExt::ListComponents(const char* interfaceName) {
  Feature* const feature = Live(this);
  return feature ? NewListOf(ShownElements(*feature), InterfaceFilter(interfaceName)) : nullptr;
}

KIVListValKIVBaseUnknown_var* KIVSpecObjectExt::ListComponentsTree(const char* interfaceName) {
  Feature* const feature = Live(this);
  return feature ? NewListOf(ShownTree(*feature), InterfaceFilter(interfaceName)) : nullptr;
}

void KIVSpecObjectExt::Reset() {
  if (Feature* const feature = Writable(this)) ResetAll(*feature);
}

// Update

int KIVSpecObjectExt::Update(const KIVBaseUnknown_var& domain) {
  Feature* const feature = Writable(this);
  // A write during Build may ask for an update of the feature that is being built, as each face of
  // a shape does.
  if (!feature || RunningBuild::IsOf(feature)) return 0;
  // The questions go to the interface of the feature and not to this object, so an implementation
  // that overrides them is heard.
  const KIVISpecObject_var answering(feature);
  if (!answering->IsActiveUpdate() || answering->IsUpToDate(domain)) return 0;
  return BuildAndStamp(*feature, *answering.Get());
}

void KIVSpecUpdateAnew(KIVISpecObject* object) {
  Feature* const feature = AsFeature(object);
  if (!feature || !feature->IsWritable()) return;
  const bool canUpdate = !RunningBuild::IsOf(feature) && object->IsActiveUpdate();
  if (canUpdate) MarkObserversOf(*feature);
  // Reached also when updating is switched off or the feature is in its own Build: the feature is
  // then marked out of date instead of being built.
  if (!canUpdate || BuildAndStamp(*feature, *object) != 0) object->SetUpToDate(0);
}

unsigned char KIVSpecObjectExt::IsUpToDate(const KIVBaseUnknown_var&) {
  const Feature* const feature = Live(this);
  return feature && !IsMarked(*feature) && !HasChangedInput(*feature);
}

void KIVSpecObjectExt::SetUpToDate(unsigned char upToDate) {
  upToDate ? ClearMark(FeatureOf(this)) : MarkOutOfDate(FeatureOf(this));
}

int KIVSpecObjectExt::Build() {
  const KIVIBuild_var build(Live(this));
  // A feature without KIVIBuild answers 0, which BuildAndStamp takes for success, so it is
  // finished like one that was built.
  return build ? build->Build() : 0;
}

int KIVSpecObjectExt::GetUpdateStamp() {
  const Feature* const feature = Live(this);
  return feature ? UpdateStampOf(*feature) : 0;
}

int KIVSpecObjectExt::GetTimeStamp() {
  const Feature* const feature = Live(this);
  return feature ? TimeStampOf(*feature) : 0;
}

int KIVSpecObjectExt::GetObjectTimeStamp() { return GetTimeStamp(); }

void KIVSpecObjectExt::AddINObject(KIVISpecObject* input) {
  Feature* const feature = Writable(this);
  Feature* const other = AsLiveFeature(input);
  if (feature && other && other != feature) AddDependency(*feature, *other, nullptr);
}

void KIVSpecObjectExt::RemoveINObject(KIVISpecObject* input) {
  // Unlike adding, this does not ask for a live input, so a dependency on a deleted one can still
  // be taken away.
  if (Feature* const other = AsFeature(input)) RemoveDependency(FeatureOf(this), *other, nullptr);
}

void KIVSpecObjectExt::SetActiveUpdate(unsigned char active) {
  Feature* const feature = Writable(this);
  // A missing rare part means active. Switching on a feature without one therefore does nothing,
  // instead of making the part just to hold false.
  if (feature && (feature->rare || !active)) feature->MakeRare().skipsUpdate = !active;
}

unsigned char KIVSpecObjectExt::IsActiveUpdate() {
  const Feature* const feature = Live(this);
  return feature && !(feature->rare && feature->rare->skipsUpdate);
}

// Synchronization

HRESULT KIVSpecObjectExt::Synchronize(KIVListValKIVISpecAttribute_var* attributes) {
  Feature* const feature = Live(this);
  if (!feature) return E_FAIL;
  // Kept in a variable because KeySet receives its address. A null list is passed on as null,
  // which stays distinct from a list without entries.
  const KIVListValKIVISpecAttrKey_var keys = KeysOf(attributes);
  kiv_feature::Synchronize(*feature, KeySet(attributes ? &keys : nullptr));
  return S_OK;
}

HRESULT KIVSpecObjectExt::SynchronizeAllInstances(KIVListValKIVISpecAttribute_var* attributes,
                                                  KIVListValKIVISpecObject_var* instances) {
  Feature* const feature = Live(this);
  if (!feature) return E_FAIL;
  const KIVListValKIVISpecAttrKey_var keys = KeysOf(attributes);
  SynchronizeSome(*feature, KeySet(attributes ? &keys : nullptr), instances);
  return S_OK;
}

int KIVSpecObjectExt::IsSynchronized() {
  const Feature* const feature = Live(this);
  return feature && IsInStep(*feature);
}

// Binding

int KIVSpecObjectExt::GetBindParameter() { return FeatureOf(this).Flavor(); }

HRESULT KIVSpecObjectExt::SetBindParameter(int flavor) {
  Feature& feature = FeatureOf(this);
  // DONT_SOLVE is tested by itself because the range from ANYWHERE to DONT_BIND is not relied on
  // to contain it.
  const bool isFlavor = (flavor >= ANYWHERE && flavor <= DONT_BIND) || flavor == DONT_SOLVE;
  if (!feature.container || !isFlavor) return E_FAIL;
  SetFlavor(feature, flavor);
  return S_OK;
}
