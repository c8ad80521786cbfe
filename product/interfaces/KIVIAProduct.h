#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// One product as commands and scripts see it. Every product answers it.
KIV_INTERFACE(KIVIAProduct, "")
class KIVIAProduct : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetReferenceProduct(KIVIAProduct*& reference) = 0;

  /// Inserts the document as a component.
  virtual HRESULT AddFile(const KIVUnicodeString& storageName) = 0;

  /// The name and the description of the instance. A replacement keeps both, so that paths through
  /// the component still lead there.
  virtual HRESULT GetName(KIVUnicodeString& text) = 0;

  /// Renames the component in its father's reference. Paths that lead through it get the new name.
  virtual HRESULT SetName(const KIVUnicodeString& text) = 0;
  virtual HRESULT GetDescriptionInst(KIVUnicodeString& text) = 0;
  virtual HRESULT SetDescriptionInst(const KIVUnicodeString& text) = 0;

  /// Shows or hides the shape named "Default".
  virtual HRESULT ActivateDefaultShape() = 0;
  virtual HRESULT DeactivateDefaultShape() = 0;
};
