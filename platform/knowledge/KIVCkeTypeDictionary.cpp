#include "platform/knowledge/KIVITypeDictionary.h"

#include <numbers>
#include <unordered_map>

#include "platform/knowledge/KIVCkeType.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/system/KIVSessionState.h"

class KIVCkeTypeDictionary final : public KIVITypeDictionary {
  KIV_CLASS(KIVCkeTypeDictionary)

 public:
  KIVCkeTypeDictionary() {
    const std::pair<const char*, KIVCkeType::Content> basics[] = {
        {"String", KIVCkeType::Text},     {"Boolean", KIVCkeType::Boolean},
        {"Integer", KIVCkeType::Integer}, {"Real", KIVCkeType::Real},
        {"Object", KIVCkeType::Object},
    };
    for (const auto& [name, content] : basics) m_basic[content] = AddBuiltIn(name, content);

    KIVCkeType::Definition enumeration;
    enumeration.isEnumeration = true;
    AddBuiltIn("Enumere", KIVCkeType::Text, enumeration);

    AddDimension("Length", "mm", 1);
    AddDimension("Angle", "deg", std::numbers::pi / 180);
    AddDimension("Mass", "kg", 1);
  }

  KIVListValKIVUnicodeString* ListPackages() override {
    return new KIVListValKIVUnicodeString(m_packageNames);
  }

  void DeclarePackage(const KIVUnicodeString& name,
                      const KIVListValKIVUnicodeString& needed) override {
    for (const KIVUnicodeString& other : needed) Package(other);
    Package(name);
  }

  KIVICkeType_var CreateType(const KIVUnicodeString& name, const KIVUnicodeString& nlsName,
                             const KIVIType_var& superType,
                             const KIVListValKIVAttributeInfos* attributes) override {
    if (name.IsEmpty() || m_types.contains(name)) return {};
    KIVCkeType::Definition definition;
    definition.name = name;
    definition.nlsName = nlsName;
    if (attributes) definition.attributes = *attributes;
    const KIVCkeType_var above(superType);
    return m_types[name] = above ? above->Derive(definition) : KIVNew<KIVCkeType>(definition);
  }

  HRESULT FindType(const KIVUnicodeString& name, const KIVUnicodeString& package,
                   KIVIType*& type) override {
    type = nullptr;
    KIVIType_var found(Find(name));
    if (!found || !(package.IsEmpty() || IsMember(found, package))) return E_FAIL;
    type = found.Detach();
    return S_OK;
  }

  KIVICkeSignature_var FindSignature(const KIVUnicodeString& name,
                                     const KIVUnicodeString& package) override {
    for (int position = m_signatures.Size(); position >= 1; --position) {
      const Signature& known = m_signatures[position];
      if (known.name == name && known.package == package) return known.signature;
    }
    return {};
  }

  HRESULT AddTypeToPackage(const KIVIType_var& type, const KIVUnicodeString& package) override {
    return AddMember(type, package);
  }

  HRESULT AddSignatureToPackage(const KIVICkeSignature_var& signature,
                                const KIVUnicodeString& package) override {
    if (signature && !IsMember(signature, package)) {
      m_signatures.Append({signature->Name(), package, signature});
    }
    return AddMember(signature, package);
  }

  KIVListValKIVBaseUnknown_var* ListPackageMembers(const KIVUnicodeString& package) override {
    const auto found = m_packages.find(package);
    return found == m_packages.end() ? nullptr : new KIVListValKIVBaseUnknown_var(found->second);
  }

  KIVCkeType& Basic(KIVCkeType::Content content) const { return *m_basic[content]; }

  KIVCkeType* Find(const KIVUnicodeString& name) const {
    const auto found = m_types.find(name);
    return found == m_types.end() ? nullptr : found->second.Get();
  }

 private:
  struct Signature {
    KIVUnicodeString name, package;
    KIVICkeSignature_var signature;
  };

  KIVCkeType* AddBuiltIn(const char* name, KIVCkeType::Content content,
                         KIVCkeType::Definition definition = {}) {
    definition.name = definition.nlsName = name;
    definition.content = content;
    const KIVCkeType_var type = m_types[name] = KIVNew<KIVCkeType>(definition);
    Package("Basic").Append(type);
    return type;
  }

  void AddDimension(const char* name, const char* symbol, double size) {
    KIVCkeType::Definition dimension;
    dimension.superType = m_basic[KIVCkeType::Real];
    dimension.unit = KIVNew<KIVCkeUnit>(symbol, size);
    AddBuiltIn(name, KIVCkeType::Real, dimension);
  }

  KIVListValKIVBaseUnknown_var& Package(const KIVUnicodeString& name) {
    const auto [package, isNew] = m_packages.try_emplace(name);
    if (isNew) m_packageNames.Append(name);
    return package->second;
  }

  bool IsMember(const KIVBaseUnknown_var& member, const KIVUnicodeString& package) const {
    const auto found = m_packages.find(package);
    return found != m_packages.end() && found->second.Locate(member) != 0;
  }

  HRESULT AddMember(const KIVBaseUnknown_var& member, const KIVUnicodeString& package) {
    if (!member) return E_INVALIDARG;
    if (!IsMember(member, package)) Package(package).Append(member);
    return S_OK;
  }

  std::unordered_map<KIVUnicodeString, KIVCkeType_var> m_types;
  KIVCkeType* m_basic[KIVCkeType::Object + 1] = {};
  std::unordered_map<KIVUnicodeString, KIVListValKIVBaseUnknown_var> m_packages;
  KIVListValKIVUnicodeString m_packageNames;
  KIVListVal<Signature> m_signatures;
};

KIV_DEFINE_CLASS(KIVCkeTypeDictionary, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVITypeDictionary, KIVCkeTypeDictionary)

namespace {

/// The dictionary is held by a handle, since another session state may hold it longer than this
/// one.
struct Session {
  const KIV_var<KIVCkeTypeDictionary> dictionary = KIVNew<KIVCkeTypeDictionary>();
  const KIVITypeDictionary_var interface = dictionary;
};

KIVCkeTypeDictionary* Dictionary() { return KIVSessionState<Session>().dictionary; }

}  // namespace

KIVITypeDictionary_var KIVGlobalFunctions::GetTypeDictionary() {
  return KIVSessionState<Session>().interface;
}

KIVCkeType& KIVCkeType::Basic(Content content) { return Dictionary()->Basic(content); }

KIVCkeType* KIVCkeType::Find(const KIVUnicodeString& name) { return Dictionary()->Find(name); }
