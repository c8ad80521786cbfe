#include "platform/knowledge/KIVParmDictionary.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVCkeLiterals.h"
#include "platform/knowledge/KIVICkeSheet.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"

/// Makes stored parameters when it extends a container, else volatile ones.
class KIVCkeParmFactory : public KIVICkeParmFactory {
  KIV_CLASS(KIVCkeParmFactory)

 public:
  void Initialize() override {}

  KIVICkeParm_var CreateInteger(const KIVUnicodeString& name, int value) override {
    return CreateWith(KIVCkeType::Integer, name, value);
  }

  KIVICkeParm_var CreateString(const KIVUnicodeString& name,
                               const KIVUnicodeString& value) override {
    return CreateWith(KIVCkeType::Text, name, value);
  }

  KIVICkeParm_var Create(const KIVICkeType_var& type, const KIVUnicodeString& name) override {
    const KIVCkeType_var known(type);
    return known ? CreateUnset(*known.Get(), name) : nullptr;
  }

  KIVICkeParm_var CreateObject(const KIVUnicodeString& name,
                               const KIVBaseUnknown_var& object) override {
    if (!object) return CreateUnset(KIVCkeType::Basic(KIVCkeType::Object), name);
    return CreateWith(KIVCkeType::Object, name, object);
  }

  KIVICkeSheet_var CreateSheet(const KIVUnicodeString&, int) override { return KIVCkeNewSheet(); }

  KIVISpecObject_var CreateParameterSet(const KIVUnicodeString& name) override {
    return KIVCkeNewFeature("ParameterSet", name, KIVIContainer_var(this));
  }

  KIVISpecObject_var CreateRelationSet(const KIVUnicodeString& name) override {
    return KIVCkeNewFeature("RelationSet", name, KIVIContainer_var(this));
  }

  KIVISpecObject_var CreateRelation(const KIVUnicodeString& name,
                                    const KIVListValKIVICkeParm_var& operands) override {
    return KIVCkeNewRelation(name, operands, KIVIContainer_var(this));
  }

 private:
  KIVCkeParm_var CreateUnset(KIVCkeType& type, const KIVUnicodeString& name) {
    const KIVIContainer_var container(this);
    return container ? KIVCkeNewStoredParm(type, name, container)
                     : KIVCkeNewVolatileParm(type, name);
  }

  KIVICkeParm_var CreateWith(KIVCkeType::Content content, const KIVUnicodeString& name,
                             const KIVCkeDatum& value) {
    const KIVCkeParm_var parameter = CreateUnset(KIVCkeType::Basic(content), name);
    if (!parameter || SUCCEEDED(parameter->Assign(value))) return parameter;
    KIVISpecObject_var(parameter)->remove(0);
    return {};
  }
};

KIV_DEFINE_CLASS(KIVCkeParmFactory, KIVBaseUnknown, KIVCodeExtension, "KIVFeatCont",
                 "KIVCatalogCont", "KIVCkeVolatileFactory")
KIV_TIE(KIVICkeParmFactory, KIVCkeParmFactory)

namespace {

struct VolatileFactory {
  const KIVICkeParmFactory_var factory = KIVNew<KIVObject>("KIVCkeVolatileFactory");
};

}  // namespace

KIVICkeParmFactory_var KIVParmDictionary::GetVolatileFactory() {
  return KIVSessionState<VolatileFactory>().factory;
}

KIVISpecObject_var KIVCkeNewFeature(const char* startUp, const KIVUnicodeString& name,
                                    KIVIContainer* container) {
  if (!container) return {};
  return KIVOsmSUHandler(startUp, "", "Literals.feat").Instanciate(name, container);
}
