// Publishers list their children as features. Bound and volatile parameters are no features, so
// they answer KIVISpecObject and KIVILinkableObject here: with a name, a father and a stamp, and
// otherwise like a feature that has no attributes and cannot be changed.

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVLinkableAdapter.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCkeParm.h"

// Holds no data of its own: each answer is fetched from the parameter at the time of the call, or
// is a constant.
class KIVCkeParmAsFeature final : public KIVISpecObject {
  KIV_CLASS(KIVCkeParmAsFeature)

 public:
  KIVUnicodeString GetName() override { return Parameter()->Name(); }
  KIVUnicodeString GetDisplayName() override { return GetName(); }
  KIVUnicodeString GetType() override { return GetImpl()->IsA(); }
  // Only the exact class name matches; the name of a base class does not.
  int IsSubTypeOf(const KIVUnicodeString& startUp) override { return startUp == GetType(); }
  KIVISpecObject_var GetFather() override { return Parameter()->GetFather(); }

  KIVISpecObject_var GetRootFather() override {
    const KIVISpecObject_var father = GetFather();
    // A parameter without a father counts as its own root, so the result is never empty for that
    // reason.
    return father ? father->GetRootFather() : this;
  }

  KIVIContainer_var GetFeatContainer() override {
    const KIVISpecObject_var father = GetFather();
    return father ? father->GetFeatContainer() : nullptr;
  }

  // All three stamps are the stamp of the value, so a caller that compares any of them notices a
  // newly written value.
  int GetUpdateStamp() override { return Parameter()->GetValueStamp(); }
  int GetTimeStamp() override { return GetUpdateStamp(); }
  int GetObjectTimeStamp() override { return GetUpdateStamp(); }

  // A bound or volatile parameter was made from no feature, and has no instances.
  KIVUnicodeString GetSuperType() override { return {}; }
  KIVISpecObject_var GetReference() override { return {}; }
  // Unlike GetReference, this does not give an empty result. A loop that follows start-ups until
  // none is left would not end here.
  KIVISpecObject_var GetStartUp() override { return this; }
  int CanGetReference() override { return 1; }
  HRESULT GetSequenceReference(_SEQUENCE_octet&) override { return E_FAIL; }
  int SymbolIsExternal(int) override { return 0; }
  int GetNumberOfInstances() override { return 0; }
  KIVISpecAttribute_var GetAttribute(const KIVUnicodeString&) override { return {}; }
  // The result is a null pointer and not an empty list, so callers must test it before asking for
  // a size.
  KIVListValKIVBaseUnknown_var* ListComponents(const char*) override { return nullptr; }
  KIVListValKIVBaseUnknown_var* ListComponentsTree(const char*) override { return nullptr; }
  int GetBindParameter() override { return DEFAULT_PRIORITY; }

  // Changes are refused.
  HRESULT SetName(const KIVUnicodeString&) override { return E_FAIL; }
  // Methods without a result cannot report a refusal, so they silently do nothing. Those with an
  // HRESULT return E_FAIL, and those that would make something return it empty.
  void SetDisplayName(const KIVUnicodeString&) override {}
  HRESULT SetSequenceReference(const _SEQUENCE_octet&, int) override { return E_FAIL; }
  KIVISpecObject_var Instanciate(const KIVUnicodeString&, const KIVIContainer_var&, int) override {
    return {};
  }
  KIVISpecAttribute_var AddAttribute(const KIVUnicodeString&, int, int) override { return {}; }
  KIVISpecAttribute_var AddAttribute(const KIVUnicodeString&, int, int, int) override { return {}; }
  void RemoveAttribute(KIVISpecAttribute*) override {}
  HRESULT ChangeFather(const char*, KIVISpecObject*, const char*) override { return E_FAIL; }
  HRESULT RemoveComponent(KIVISpecObject*, int) override { return E_FAIL; }
  void remove(int) override {}
  void Reset() override {}
  HRESULT SetBindParameter(int) override { return E_FAIL; }

  // A bound or volatile parameter is always up to date.
  int Update(const KIVBaseUnknown_var&) override { return 0; }
  unsigned char IsUpToDate(const KIVBaseUnknown_var&) override { return 1; }
  // Marking the parameter as out of date has no effect: IsUpToDate goes on answering 1.
  void SetUpToDate(unsigned char) override {}
  int Build() override { return 0; }
  void AddINObject(KIVISpecObject*) override {}
  void RemoveINObject(KIVISpecObject*) override {}
  void SetActiveUpdate(unsigned char) override {}
  // This stays 1 even after SetActiveUpdate(0), which is ignored.
  unsigned char IsActiveUpdate() override { return 1; }
  // Having nothing to synchronize counts as success, unlike the refused changes above, so a caller
  // that works through a list of features is not stopped by a parameter.
  HRESULT Synchronize(KIVListValKIVISpecAttribute_var*) override { return S_OK; }
  HRESULT SynchronizeAllInstances(KIVListValKIVISpecAttribute_var*,
                                  KIVListValKIVISpecObject_var*) override {
    return S_OK;
  }
  int IsSynchronized() override { return 1; }

 private:
  // The methods above use the result without testing it. So each class named in the registration
  // below must derive from KIVCkeParm, or Of would return nothing.
  KIVCkeParm_var Parameter() const { return KIVCkeParm::Of(this); }
};

KIV_DEFINE_CLASS(KIVCkeParmAsFeature, KIVBaseUnknown, KIVCodeExtension, "KIVCkeBoundParm",
                 "KIVCkeVolatileParm")
KIV_TIE(KIVISpecObject, KIVCkeParmAsFeature)

/// Lets bound and volatile parameters answer KIVILinkableObject. No stored link can lead to them,
/// but a techno path can, with the step "Parameters".
class KIVCkeParmAsLinkable final : public KIVLinkableAdapter {
  KIV_CLASS(KIVCkeParmAsLinkable)

 public:
  // The argument is ignored; the name is the same for each value of it.
  KIVUnicodeString GetName(int) override { return KIVICkeParm_var(this)->Name(); }
  _SEQUENCE_octet GetName_B(int) override { return {}; }
  // Without an identifier there is nothing by which a link could be stored, so the request fails.
  HRESULT GetIdentifier(_SEQUENCE_octet&, unsigned char&) override { return E_FAIL; }

  KIVDocument* GetDocument() override {
    // The parameter belongs to the document of the feature that is its father. Without a father it
    // has no document.
    const KIVILinkableObject_var holder = Holder();
    return holder ? holder->GetDocument() : nullptr;
  }

  _SEQUENCE_octet GetLastModificationId() override {
    // The identifier is that of the father, so it cannot tell which of the father's parameters was
    // changed.
    const KIVILinkableObject_var holder = Holder();
    return holder ? holder->GetLastModificationId() : _SEQUENCE_octet();
  }

 private:
  // Empty when there is no father or when the father is not linkable; both callers test for that.
  // As in KIVCkeParmAsFeature, the parameter itself must be a KIVCkeParm.
  KIVILinkableObject_var Holder() const { return KIVCkeParm::Of(this)->GetFather(); }
};

// This names the same classes as the registration of KIVCkeParmAsFeature. A new kind of parameter
// that is no feature needs to be in both lists, to be listed as a feature and reached as a
// linkable object.
KIV_DEFINE_CLASS(KIVCkeParmAsLinkable, KIVLinkableAdapter, KIVCodeExtension, "KIVCkeBoundParm",
                 "KIVCkeVolatileParm")
KIV_TIE(KIVILinkableObject, KIVCkeParmAsLinkable)
