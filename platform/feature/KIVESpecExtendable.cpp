// An extension feature is an element of a hidden owned list of its base. So it is stored, removed,
// brought back and shown on instances like any other element.

#include "platform/feature/KIVESpecExtendable.h"

#include "platform/feature/KIVIExtension.h"
#include "platform/feature/KIVISpecInstanceContext.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

// Splits "type@catalog" at the first '@' and drops all backticks: "`Hole@Shop`" gives the name
// "Hole" and the catalog "Shop". Without '@' the catalog stays empty, and null gives two empty
// strings.
struct StartUpName {
  explicit StartUpName(const char* text) : name(text ? text : "") {
    std::erase(name, '`');
    const std::size_t at = name.find('@');
    if (at == name.npos) return;
    // Must come before the resize, which cuts the catalog off `name`.
    catalog = name.substr(at + 1);
    name.resize(at);
  }

  std::string name;
  std::string catalog;
};

FeatureList ExtensionsOf(Feature& base) {
  return base.IsAlive() ? ShownElements(base, ExtensionsKey(), IN_SESSION) : FeatureList();
}

/// The container by which callers name an extension feature. A copy lies in the container of its
/// father, but counts as lying in that of the extension that it is a copy of.
const Container& HomeOf(const Feature& extension) {
  // Walks a chain of copies to its end: for a copy of a copy of X, the container of X.
  const Feature* origin = &extension;
  while (origin->isCopy && origin->reference) origin = origin->reference;
  return *origin->container;
}

// Gives the first match in list order. An empty container name matches any container, and the
// catalog is not compared. Inactive extensions are found too, so that they can be activated again.
Feature* FindExtension(Feature& base, std::string_view type, const KIVUnicodeString& container) {
  for (Feature* extension : ExtensionsOf(base)) {
    if (extension->type->name != type) continue;
    if (container.IsEmpty() || NameOf(HomeOf(*extension)) == container) return extension;
  }
  return nullptr;
}

bool IsActive(Feature& extension) {
  // The key marks the inactive state, so an extension without a value counts as active.
  const auto inactive = ReadPlain<std::int32_t>(extension, InactiveKey());
  return inactive.empty() || !inactive.front();
}

void SetActive(Feature& extension, bool isActive) {
  // Each write marks the document as changed, so a call that changes nothing must not get that
  // far.
  if (IsActive(extension) == isActive) return;
  WritePlain<std::int32_t>(extension, InactiveKey(), {{!isActive}});
}

// Makes the extension in the named container of the base's store or, without a name, beside the
// base. Being put in the hidden list is what makes ExtensionsOf find it. Null when the base is not
// writable or no instance could be made.
Feature* Extend(Feature& base, const StartUp& type, const KIVUnicodeString& containerName) {
  if (!base.IsWritable()) return nullptr;
  Container* const container = containerName.IsEmpty()
                                   ? base.container
                                   : ApplicativeContainer(*StoreOf(base), containerName);
  Feature* const extension = Instantiate(*type.feature, container, "");
  if (extension) PutIn(*extension, base, ExtensionsKey(), INT32_MAX);
  return extension;
}

// Condition of the ties at the end. It compares the address of the role, so ExtensionsKey has to
// give the same object at each call.
int Extends(KIVBaseUnknown* component) { return FeatureOf(component).role == &ExtensionsKey(); }

}  // namespace

KIV_DEFINE_CLASS(KIVESpecExtendable, KIVBaseUnknown, KIVCodeExtension, kSoundFeature)
KIV_TIE(KIVIExtendable, KIVESpecExtendable)

HRESULT KIVESpecExtendable::ActivateExtension(const KIVUnicodeString& startUp,
                                              const KIVUnicodeString& containerName, int create) {
  const StartUpName named(startUp.ConvertToChar());
  // An extension that is there already is switched on whatever `create` says. Only when none is
  // found does `create` decide between making one and E_FAIL.
  if (Feature* const extension = FindExtension(FeatureOf(this), named.name, containerName)) {
    SetActive(*extension, true);
    return S_OK;
  }
  const StartUp* const type = create ? FindStartUp(named.name, named.catalog) : nullptr;
  return type && Extend(FeatureOf(this), *type, containerName) ? S_OK : E_FAIL;
}

HRESULT KIVESpecExtendable::DeactivateExtension(const char* startUp,
                                                const KIVUnicodeString& containerName, int remove) {
  Feature* const extension =
      FindExtension(FeatureOf(this), StartUpName(startUp).name, containerName);
  if (!extension) return E_FAIL;
  // Without `remove` the extension stays in the list, and ActivateExtension finds it again instead
  // of making a new one.
  if (remove) return Remove(*extension) ? S_OK : E_FAIL;
  SetActive(*extension, false);
  return S_OK;
}

unsigned char KIVESpecExtendable::IsExtensionActive(const char* startUp,
                                                    const char* containerName) {
  Feature* const extension =
      FindExtension(FeatureOf(this), StartUpName(startUp).name, containerName);
  return extension && IsActive(*extension);
}

HRESULT KIVESpecExtendable::QueryTopExtension(const IID& iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  const FeatureList extensions = ExtensionsOf(FeatureOf(this));
  // Goes from the end of the list, so that of two active extensions answering `iid` the later one
  // wins. One that fails to answer is passed over.
  for (auto each = extensions.rbegin(); each != extensions.rend(); ++each) {
    if (IsActive(**each) && SUCCEEDED((*each)->QueryInterface(iid, out))) return S_OK;
  }
  return E_FAIL;
}

HRESULT KIVESpecExtendable::QueryAllExtensions(const IID& iid, KIVListPtrKIVBaseUnknown*& out) {
  out = nullptr;
  for (Feature* extension : ExtensionsOf(FeatureOf(this))) {
    if (!IsActive(*extension) || !extension->Answers(iid)) continue;
    // The list is made at the first match, so `out` stays null when nothing matches. The caller
    // gets the list and one reference for each entry.
    if (!out) out = new KIVListPtrKIVBaseUnknown;
    out->Append(extension);
    extension->AddRef();
  }
  return out ? S_OK : E_FAIL;
}

// The same relation seen from the extension: its base is simply the father of the feature.
class KIVSpecExtension final : public KIVIExtension, public KIVISpecInstanceContext {
  KIV_CLASS(KIVSpecExtension)

 public:
  HRESULT GetBaseObject(const IID& iid, void** out) override {
    if (Base()) return Base()->QueryInterface(iid, out);
    if (out) *out = nullptr;
    return E_FAIL;
  }

  KIVISpecObject_var GetExtensionFeature() override { return AsLiveFeature(GetImpl()); }
  KIVISpecObject_var GetExtendedFeature() override { return Base(); }

  KIVBaseUnknown_var CreateExtensionIn(KIVBaseUnknown* container) override {
    if (!Base()) return nullptr;
    const Feature& extension = FeatureOf(this);
    Feature* const base = AsLiveFeature(container);
    // The argument may be a feature to extend or a container. With a container, the new feature is
    // a plain instance there and has no base.
    if (!base) return Instantiate(*extension.type->feature, AsContainer(container), "");
    // A copy lies in its father's container, so its own container would be the wrong name to look
    // up on the new base. HomeOf gives the one that the original was made in.
    const KIVUnicodeString home = NameOf(HomeOf(extension));
    Feature* const existing = FindExtension(*base, extension.type->name, home);
    // An extension that the new base already has is returned as it is, even when inactive. A
    // broken extension is not used as a pattern: the result is then null unless one exists.
    return existing || extension.IsBroken() ? existing : Extend(*base, *extension.type, home);
  }

 private:
  Feature* Base() const { return IsNull() ? nullptr : FeatureOf(this).father; }
};

// Registered for any feature, but the conditional ties make only elements of the hidden list
// answer the two interfaces.
KIV_DEFINE_CLASS(KIVSpecExtension, KIVBaseUnknown, KIVCodeExtension, kAnyFeature)
KIV_TIE_IF(KIVIExtension, KIVSpecExtension, Extends)
KIV_TIE_IF(KIVISpecInstanceContext, KIVSpecExtension, Extends)
