// Implements the features made from the start-ups "ParameterSet", "RelationSet" and "Relation".

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/knowledge/KIVCkeLiterals.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVKweServices.h"
#include "platform/system/KIVDownCast.h"

class KIVCkeSet final : public KIVCkeBasicAdapter {
  KIV_CLASS(KIVCkeSet)

 public:
  KIVISpecAttrKey_var CompAttrKey() override {
    return KIVISpecAttrAccess_var(this)->GetAttrKey("Members");
  }
};

KIV_DEFINE_CLASS(KIVCkeSet, KIVCkeBasicAdapter, KIVCodeExtension, "ParameterSet", "RelationSet")
KIV_TIE(KIVIParmPublisher, KIVCkeSet)

class KIVCkeParameterSet final : public KIVICkeParameterSet {
  KIV_CLASS(KIVCkeParameterSet)
};

KIV_DEFINE_CLASS(KIVCkeParameterSet, KIVBaseUnknown, KIVCodeExtension, "ParameterSet")
KIV_TIE(KIVICkeParameterSet, KIVCkeParameterSet)

/// A set. When it is renamed, the parameters in it are told, since its name is part of theirs.
class KIVCkeSetFeature final : public KIVSpecObjectExt {
  KIV_CLASS(KIVCkeSetFeature)

 public:
  HRESULT SetName(const KIVUnicodeString& name) override {
    const bool isNew = name != GetName();
    const HRESULT result = KIVSpecObjectExt::SetName(name);
    if (FAILED(result) || !isNew) return result;
    KIVListValKIVISpecObject_var parameters;
    KIVIParmPublisher_var(this)->GetAllChildren("KIVICkeParm", parameters);
    for (const KIVISpecObject_var& each : parameters) {
      const KIVCkeParm_var parameter = KIVCkeParm::Of(each);
      if (parameter) parameter->Raise(parameter->GetRenameEvent());
    }
    return result;
  }
};

KIV_DEFINE_CLASS(KIVCkeSetFeature, KIVSpecObjectExt, KIVCodeExtension, "ParameterSet",
                 "RelationSet")
KIV_TIE(KIVISpecObject, KIVCkeSetFeature)

class KIVCkeRelationSet final : public KIVICkeRelationSet {
  KIV_CLASS(KIVCkeRelationSet)
};

KIV_DEFINE_CLASS(KIVCkeRelationSet, KIVBaseUnknown, KIVCodeExtension, "RelationSet")
KIV_TIE(KIVICkeRelationSet, KIVCkeRelationSet)

/// A relation. It uses the feature at position i of "Operands" through the attribute that position
/// i of "Attributes" names.
class KIVCkeRelation final : public KIVICkeRelation,
                             public KIVICkeRelationExp,
                             public KIVIParmRestore {
  KIV_CLASS(KIVCkeRelation)

 public:
  static constexpr int kNoValue = -2;

  /// Connects the relation with its operands after a load: the feature store keeps such inputs in
  /// memory only.
  void Restore() override { (void)ConnectOperands(); }

  /// Connects the relation with its operands, so that it goes out of date when one of them changes.
  /// Returns the stamps of their values: 0 for an operand that is not loaded, -1 for one that no
  /// longer exists, and kNoValue for one that has no value.
  KIVRawCollint ConnectOperands() const {
    const KIVISpecAttrAccess_var relation(this);
    KIVISpecAttrKey* const operands = relation->GetAttrKey("Operands");
    KIVISpecAttrKey* const attributes = relation->GetAttrKey("Attributes");
    KIVRawCollint stamps;
    for (int i = 1; i <= relation->GetListSize(operands); ++i) {
      const KIVISpecAttrAccess_var holder(relation->GetSpecObject(operands, i));
      KIVISpecAttrKey* const key =
          holder ? holder->GetAttrKey(relation->GetString(attributes, i)) : nullptr;
      if (key) {
        (void)KIVSpecAddINAttribute(KIVISpecObject_var(relation), KIVISpecObject_var(holder), key);
        const int stamp = holder->GetAttrTimeStamp(key);
        stamps.Append(stamp != 0 ? stamp : kNoValue);
      } else {
        const bool hasGone = holder || KIVSpecLeadsNowhere(relation, operands, i);
        stamps.Append(hasGone ? -1 : 0);
      }
    }
    return stamps;
  }
};

/// Tells whether a relation is up to date. Its operands may lie in documents that are opened later,
/// and may have changed while its own document was closed. So the relation stores the stamps of the
/// values from which it was last updated, and compares them each time that it is asked.
class KIVCkeRelationFeature final : public KIVSpecObjectExt {
  KIV_CLASS(KIVCkeRelationFeature)

 public:
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override {
    if (HasMissedAValue(PresentStamps()) || !KIVSpecObjectExt::IsUpToDate(domain)) return 0;
    const KIVIOperandPlaces_var places(this);
    return !places || !places->HaveSuccessors();
  }

  int Update(const KIVBaseUnknown_var& domain) override {
    if (const KIVIOperandPlaces_var places{this}) places->Follow();
    const int result = KIVSpecObjectExt::Update(domain);
    const KIVISpecAttrAccess_var relation(this);
    KIVISpecAttrKey* const stamps = relation->GetAttrKey("Stamps");
    const KIVRawCollint present = PresentStamps();
    if (result == 0 &&
        (relation->GetListSize(stamps) != present.Size() || HasMissedAValue(present))) {
      (void)relation->SetIntegerList(stamps, &present);
    }
    return result;
  }

 private:
  KIVRawCollint PresentStamps() const {
    return KIVDownCast<KIVCkeRelation>(KIVIParmRestore_var(this).Get())->ConnectOperands();
  }

  bool HasMissedAValue(const KIVRawCollint& present) const {
    const KIVISpecAttrAccess_var relation(this);
    KIVISpecAttrKey* const key = relation->GetAttrKey("Stamps");
    for (int i = 1; i <= std::min(relation->GetListSize(key), present.Size()); ++i) {
      const int stored = relation->GetInteger(key, i);
      // Earlier releases have stored 0 for an operand without a value, too.
      if (present[i] == KIVCkeRelation::kNoValue && stored == 0) continue;
      if (present[i] != 0 && present[i] != stored) return true;
    }
    return false;
  }
};

KIV_DEFINE_CLASS(KIVCkeRelationFeature, KIVSpecObjectExt, KIVCodeExtension, "Relation")
KIV_TIE(KIVISpecObject, KIVCkeRelationFeature)

KIV_DEFINE_CLASS(KIVCkeRelation, KIVBaseUnknown, KIVCodeExtension, "Relation")
KIV_TIE(KIVICkeRelation, KIVCkeRelation)
KIV_TIE(KIVICkeRelationExp, KIVCkeRelation)
KIV_TIE(KIVIParmRestore, KIVCkeRelation)

namespace {

HRESULT AddOperand(KIVISpecAttrAccess& relation, const KIVICkeParm_var& operand) {
  const KIVCkeParm_var parameter = KIVCkeParm::Of(operand);
  if (!parameter) return E_INVALIDARG;
  const auto [holder, key] = parameter->GetPlace();
  if (!key) return E_INVALIDARG;
  const HRESULT result = relation.AppendSpecObject(relation.GetAttrKey("Operands"), holder);
  if (FAILED(result)) return result;
  return relation.AppendString(relation.GetAttrKey("Attributes"), key->GetName());
}

}  // namespace

KIVISpecObject_var KIVCkeNewRelation(const KIVUnicodeString& name,
                                     const KIVListValKIVICkeParm_var& operands,
                                     KIVIContainer* container) {
  const KIVISpecObject_var relation = KIVCkeNewFeature("Relation", name, container);
  if (!relation) return {};
  const KIVISpecAttrAccess_var attributes(relation);
  for (const KIVICkeParm_var& operand : operands) {
    if (FAILED(AddOperand(*attributes.Get(), operand))) {
      relation->remove(0);
      return {};
    }
  }
  relation->Update();  // so it is up to date with the present values
  return relation;
}
