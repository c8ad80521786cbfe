#pragma once

#include "platform/feature/KIVIExtendable.h"

/// KIVIExtendable as every feature answers it, and the base of classes that answer it otherwise.
class KIVESpecExtendable : public KIVIExtendable {
  KIV_CLASS(KIVESpecExtendable)

 public:
  HRESULT ActivateExtension(const KIVUnicodeString& startUp, const KIVUnicodeString& containerName,
                            int create) override;
  HRESULT DeactivateExtension(const char* startUp, const KIVUnicodeString& containerName,
                              int remove) override;
  unsigned char IsExtensionActive(const char* startUp, const char* containerName) override;
  HRESULT QueryTopExtension(const IID& iid, void** out) override;
  HRESULT QueryAllExtensions(const IID& iid, KIVListPtrKIVBaseUnknown*& out) override;
};
