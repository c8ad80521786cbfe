// Implements stored parameters: the features made from the start-up "Literal".

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/feature/KIVSpecProxyFactory.h"
#include "platform/knowledge/KIVCkeLiterals.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct LiteralKeys {
  LiteralKeys() {
    const KIVISpecAttrAccess_var startUp =
        KIVOsmSUHandler("Literal", "", "Literals.feat").RetrieveSU();
    type = startUp->GetAttrKey("Type");
    value[KIVCkeType::Text] = startUp->GetAttrKey("Text");
    value[KIVCkeType::Boolean] = value[KIVCkeType::Integer] = startUp->GetAttrKey("Integer");
    value[KIVCkeType::Real] = startUp->GetAttrKey("Real");
    value[KIVCkeType::Object] = startUp->GetAttrKey("Object");
  }

  KIVISpecAttrKey* type;
  KIVISpecAttrKey* value[KIVCkeType::Object + 1];
};

const LiteralKeys& Keys() { return KIVSessionState<LiteralKeys>(); }

}  // namespace

class KIVCkeStoredParm final : public KIVCkeParm {
  KIV_CLASS(KIVCkeStoredParm)

 public:
  static KIV_var<KIVCkeStoredParm> Of(const KIVBaseUnknown* literal) {
    return KIVCkeParm::Of(literal);
  }

  KIVUnicodeString Name() override { return KIVISpecObject_var(this)->GetName(); }
  KIVISpecObject_var GetFather() override { return KIVISpecObject_var(this)->GetFather(); }
  Place GetPlace() override { return {this, Keys().value[GetType().Holds()]}; }

  /// Raises the remove event, but only once, even when a subscriber removes the parameter itself.
  void AnnounceRemoval(int mode) {
    if (mode != 0 || IsNull() || m_isAnnouncing) return;
    const KIVScopedValue announcing(m_isAnnouncing, true);
    Raise(GetRemoveEvent());
  }

 private:
  KIVCkeType& GetType() override {
    const KIVISpecAttrAccess_var literal(this);
    if (KIVCkeType* const type = KIVCkeType::Find(literal->GetString(Keys().type))) return *type;
    // The library that declares the type is not loaded: the value can still be read, as one of a
    // basic type.
    for (const auto content : {KIVCkeType::Integer, KIVCkeType::Real, KIVCkeType::Object}) {
      if (literal->HasValue(Keys().value[content])) return KIVCkeType::Basic(content);
    }
    return KIVCkeType::Basic(KIVCkeType::Text);
  }

  bool m_isAnnouncing = false;
};

KIV_DEFINE_CLASS(KIVCkeStoredParm, KIVCkeParm, KIVDataExtension, "Literal")
KIV_TIE(KIVICkeParm, KIVCkeStoredParm)
KIV_TIE(KIVIParmEvents, KIVCkeStoredParm)

class KIVCkeLiteralFeature final : public KIVSpecObjectExt {
  KIV_CLASS(KIVCkeLiteralFeature)

 public:
  HRESULT SetName(const KIVUnicodeString& name) override {
    const bool isNew = name != GetName();
    const HRESULT result = KIVSpecObjectExt::SetName(name);
    if (SUCCEEDED(result) && isNew) {
      const KIVCkeParm_var parameter = KIVCkeParm::Of(this);
      parameter->Raise(parameter->GetRenameEvent());
    }
    return result;
  }

  int GetUpdateStamp() override { return KIVCkeParm::Of(this)->GetValueStamp(); }

  void remove(int mode) override {
    if (HasCallbacks()) KIVCkeStoredParm::Of(this)->AnnounceRemoval(mode);
    KIVSpecObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(KIVCkeLiteralFeature, KIVSpecObjectExt, KIVCodeExtension, "Literal")
KIV_TIE(KIVISpecObject, KIVCkeLiteralFeature)

class KIVCkeLiteralLifeCycle final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVCkeLiteralLifeCycle)

 public:
  void remove(int mode) override {
    if (HasCallbacks()) KIVCkeStoredParm::Of(this)->AnnounceRemoval(mode);
    KIVSpecLifeCycleObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(KIVCkeLiteralLifeCycle, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "Literal")
KIV_TIE(LifeCycleObject, KIVCkeLiteralLifeCycle)

class KIVCkeLiteralProxyFactory final : public KIVSpecProxyFactory {
  KIV_CLASS(KIVCkeLiteralProxyFactory)

  const char* ProxyName() const override { return "ParameterProxy"; }
};

KIV_DEFINE_CLASS(KIVCkeLiteralProxyFactory, KIVBaseUnknown, KIVCodeExtension, "Literal")
KIV_TIE(KIVIProxyFactory, KIVCkeLiteralProxyFactory)

KIVCkeParm_var KIVCkeNewStoredParm(KIVCkeType& type, const KIVUnicodeString& name,
                                   KIVIContainer* container) {
  const KIVISpecAttrAccess_var literal = KIVCkeNewFeature("Literal", name, container);
  if (!literal || FAILED(literal->SetString(Keys().type, type.Name()))) return {};
  return KIVCkeParm::Of(literal);
}
