#pragma once

#include "platform/knowledge/KIVIValue.h"

/// Reads and writes attributes of instances. It is made through `KIVICreateInstance` of the late
/// type that `KIVAttributeInfos::Access` names, once for the session, and so must keep no state.
/// An attribute whose access nobody supplies reads as empty and cannot be written.
KIV_INTERFACE(KIVIAttributeAccess, "")
class KIVIAttributeAccess : public virtual KIVBaseUnknown {
 public:
  /// Empty when there is none.
  virtual KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& object,
                                          const KIVUnicodeString& name) = 0;
  virtual HRESULT SetAttributeValue(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                                    const KIVIValue_var& value) = 0;
};
