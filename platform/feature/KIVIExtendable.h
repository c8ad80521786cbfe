#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by every feature. An *extension feature* adds attributes and interfaces to its base. It
/// lies in an applicative container of the base's document and goes with the base; instances show
/// copies of it. Attributes that it lacks are those of the base.
///
/// A start-up is written "`PRDCXMANAGER`@`ProductModel.feat`"; the back quotes may be left out, and
/// so may the catalog, except to create.
KIV_INTERFACE(KIVIExtendable, "")
class KIVIExtendable : public virtual KIVBaseUnknown {
 public:
  /// Activates the extension of that start-up. With `create`, it is made when missing, and so is
  /// its container. E_FAIL for an unknown start-up, and for a missing extension without `create`.
  virtual HRESULT ActivateExtension(const KIVUnicodeString& startUp,
                                    const KIVUnicodeString& containerName, int create) = 0;
  /// Deactivates the extension; with `remove`, deletes its data, too.
  virtual HRESULT DeactivateExtension(const char* startUp, const KIVUnicodeString& containerName,
                                      int remove) = 0;
  /// Whether the feature has an active extension of that start-up in the container; null or an
  /// empty name stands for any container.
  virtual unsigned char IsExtensionActive(const char* startUp, const char* containerName) = 0;
  /// The interface, with a reference, of the latest active extension that answers it; else E_FAIL.
  virtual HRESULT QueryTopExtension(const IID& iid, void** out) = 0;
  /// A new list of all that answer it, with a reference each; else E_FAIL and null.
  virtual HRESULT QueryAllExtensions(const IID& iid, KIVListPtrKIVBaseUnknown*& out) = 0;
};
