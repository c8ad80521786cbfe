#pragma once

#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVISpecAttrKey)

/// Base of publishers: publishes the features that one list attribute of its feature owns.
/// GetDirectChildren and GetAllChildren call `VisitChildren`, so a class that overrides
/// VisitChildren changes all three.
class KIVCkeBasicAdapter : public KIVIParmPublisher {
  KIV_CLASS(KIVCkeBasicAdapter)

 public:
  void Append(const KIVISpecObject_var& child) override;
  void RemoveChild(const KIVISpecObject_var& child) override;
  void GetDirectChildren(const char* interfaceName,
                         KIVListValKIVISpecObject_var& children) override;
  void GetAllChildren(const char* interfaceName, KIVListValKIVISpecObject_var& children) override;
  unsigned char AllowUserAppend() const override;
  KIVIContainer_var GetContainer() override;
  /// Visits the children in the order of the attribute, until a visit fails.
  void VisitChildren(KIVIVisitor* visitor, int recursive) override;

  /// The list attribute. The base class has none, and so no children.
  virtual KIVISpecAttrKey_var CompAttrKey();
  /// Removes a dynamic attribute. The base class returns E_NOTIMPL.
  virtual HRESULT Remove(const KIVUnicodeString& name);
};
