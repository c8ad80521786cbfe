#pragma once

#include "platform/knowledge/KIVIValue.h"

/// Reads and writes an attribute of instances. `KIVAttributeInfos::Access` names a late type; one
/// object of it is made, through KIVICreateInstance, and used for all instances in the session. So
/// it must not keep data of an instance. When there is no such late type, the attribute reads as
/// empty and cannot be written.
KIV_INTERFACE(KIVIAttributeAccess, "")
class KIVIAttributeAccess : public virtual KIVBaseUnknown {
 public:
  /// The value; empty when there is none.
  virtual KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& object,
                                          const KIVUnicodeString& name) = 0;
  virtual HRESULT SetAttributeValue(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                                    const KIVIValue_var& value) = 0;
};
