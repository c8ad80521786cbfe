#pragma once

#include "platform/document/clipboard/ObjectCCP_SPEC.h"
#include "product/clipboard/PrdCCPFormats.h"

/// Copy, paste and deletion of one product. Paste is in ObjectCCP_ASMPaste.cpp.
class ObjectCCP_ASM final : public ObjectCCP_SPEC {
  KIV_CLASS(ObjectCCP_ASM)

 public:
  int BoundaryExtract(PrdObjects& boundary, const PrdObjects* selection,
                      const KIVFormat* format) const override;
  /// Copies this product. A linked copy is an instance of the same reference. A copy as new
  /// reference is a clone. But for a root product it is an instance: its document is duplicated
  /// only at the paste.
  int Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) override;
  /// Call it on the target. The copies without a father become components of its reference. When
  /// they are pasted as new references, they are not returned, but put at the front of `objects`.
  PrdObjects Paste(PrdObjects& objects, PrdObjects* targets, const KIVFormat* format) override;
  /// Call it on a copy. When the copy may not stay below the target, deletes all products of the
  /// paste and throws.
  int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
             PrdObjects* targets) override;

  int BoundaryRemove(PrdObjects& boundary, const PrdObjects* selection,
                     const KIVFormat* format) const override;
  /// Removes the component from its father's reference. Returns 0 for a reference.
  int Remove(PrdObjects& objects, const KIVFormat* format) override;

 private:
  int CreateLinked(KIVBaseUnknown_Associations& associations);
  int CreateAsNew(KIVBaseUnknown_Associations& associations, const KIVFormat* format);
};
