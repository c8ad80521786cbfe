#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// One product as commands and scripts see it. Every product answers it.
KIV_INTERFACE(KIVIAProduct, "")
class KIVIAProduct : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetReferenceProduct(KIVIAProduct*& reference) = 0;

  /// Inserts the document as a component.
  virtual HRESULT AddFile(const KIVUnicodeString& storageName) = 0;

  /// Instance name and instance description: the two texts that a replace carries over, so that
  /// paths through the component stay good.
  virtual HRESULT GetName(KIVUnicodeString& text) = 0;

  /// Renames the component in its father's reference, and what leads through it follows.
  virtual HRESULT SetName(const KIVUnicodeString& text) = 0;
  virtual HRESULT GetDescriptionInst(KIVUnicodeString& text) = 0;
  virtual HRESULT SetDescriptionInst(const KIVUnicodeString& text) = 0;

  /// Shows or hides the shape named "Default".
  virtual HRESULT ActivateDefaultShape() = 0;
  virtual HRESULT DeactivateDefaultShape() = 0;
};
