#pragma once

#include "platform/feature/KIVISpecObject.h"

/// KIVISpecObject as every feature answers it, and the base of classes that answer it otherwise for
/// their late type. When one operation needs another, as Update needs IsUpToDate and Build, it
/// calls that of the class that answers for the feature.
///
/// The late type of every feature is a kind of "KIVSpecObject".
class KIVSpecObjectExt : public KIVISpecObject {
  KIV_CLASS(KIVSpecObjectExt)

 public:
  KIVUnicodeString GetName() override;
  HRESULT SetName(const KIVUnicodeString& name) override;
  KIVUnicodeString GetDisplayName() override;
  void SetDisplayName(const KIVUnicodeString& name) override;
  KIVUnicodeString GetType() override;
  KIVUnicodeString GetSuperType() override;
  int IsSubTypeOf(const KIVUnicodeString& startUp) override;
  KIVISpecObject_var GetReference() override;
  KIVISpecObject_var GetStartUp() override;
  KIVISpecObject_var GetFather() override;
  KIVISpecObject_var GetRootFather() override;
  KIVIContainer_var GetFeatContainer() override;
  int CanGetReference() override;
  HRESULT GetSequenceReference(_SEQUENCE_octet& link) override;
  HRESULT SetSequenceReference(const _SEQUENCE_octet& link, int = 0) override;
  int SymbolIsExternal(int = 0) override;
  int GetNumberOfInstances() override;
  KIVISpecObject_var Instanciate(const KIVUnicodeString& name, const KIVIContainer_var& container,
                                 int = 0) override;
  KIVISpecAttribute_var AddAttribute(const KIVUnicodeString& name, int kind, int quality) override;
  KIVISpecAttribute_var AddAttribute(const KIVUnicodeString& name, int list, int elementKind,
                                     int quality) override;
  KIVISpecAttribute_var GetAttribute(const KIVUnicodeString& name) override;
  void RemoveAttribute(KIVISpecAttribute* attribute) override;
  HRESULT ChangeFather(const char* role, KIVISpecObject* newFather, const char* newRole) override;
  HRESULT RemoveComponent(KIVISpecObject* owned, int mode = 0) override;
  void remove(int mode) override;
  KIVListValKIVBaseUnknown_var* ListComponents(const char* interfaceName) override;
  KIVListValKIVBaseUnknown_var* ListComponentsTree(const char* interfaceName) override;
  void Reset() override;
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;
  void SetUpToDate(unsigned char upToDate) override;
  int Build() override;
  int GetUpdateStamp() override;
  int GetTimeStamp() override;
  int GetObjectTimeStamp() override;
  void AddINObject(KIVISpecObject* input) override;
  void RemoveINObject(KIVISpecObject* input) override;
  void SetActiveUpdate(unsigned char active) override;
  unsigned char IsActiveUpdate() override;
  HRESULT Synchronize(KIVListValKIVISpecAttribute_var* attributes) override;
  HRESULT SynchronizeAllInstances(KIVListValKIVISpecAttribute_var* attributes,
                                  KIVListValKIVISpecObject_var* instances = nullptr) override;
  int IsSynchronized() override;
  int GetBindParameter() override;
  HRESULT SetBindParameter(int flavor) override;
};
