#pragma once

#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVInstanceListeners.h"

/// Base of knowledge instances. A derived class says what its `Type` is, and registers for those of
/// the interfaces below that it wants to answer. It is a data extension, because it holds the
/// listeners of the instance.
class KIVCkeInstanceAdapter : public KIVCkeBasicAdapter,
                              public KIVIInstance,
                              public KIVIInstanceAttributes,
                              public KIVIAttributesDescription,
                              public KIVIDynamicAttributes,
                              public KIVIAllowUserInfo {
  KIV_CLASS(KIVCkeInstanceAdapter)

 public:
  /// The type of the instance. The base class has none.
  KIVIType_var Type() const override;
  HRESULT ListSupportedTypes(KIVListValKIVIType_var& types) override;
  HRESULT AddInstanceListener(KIVIInstanceListener* listener) override;
  HRESULT RemoveInstanceListener(KIVIInstanceListener* listener) override;
  HRESULT AdviseAttributeChanged(const KIVUnicodeString& name, const KIVIValue_var& value) override;
  HRESULT SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) override;
  KIVIValue_var GetValue(const KIVUnicodeString& name) override;
  KIVBaseUnknown_var GetOwner() override;
  HRESULT AdviseSpecificEvent(const KIVICkeSignature_var& event,
                              const KIVListValKIVBaseUnknown_var& arguments) override;

  /// Lists the attributes of `Type`, unless a derived class lists others.
  HRESULT List(KIVListValKIVAttributeInfos* attributes, unsigned char inherited = 1) const override;

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// Reads an attribute through its KIVIAttributeAccess, which `FindByName` tells. `sources` has no
  /// effect, since values come from nowhere else.
  KIVIValue_var GetValueInternal(const KIVUnicodeString& name, int sources = 15);
  /// Writes an attribute through its KIVIAttributeAccess, and then calls `AdviseAttributeChanged`.
  /// E_FAIL for an unknown attribute.
  HRESULT SetValueThroughAccess(const KIVUnicodeString& name, const KIVIValue_var& value);

 private:
  KIVListValKIVIInstanceListener_var ListListeners();

  KIVInstanceListeners m_listeners;
};
