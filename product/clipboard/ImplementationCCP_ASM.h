#pragma once

#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "product/clipboard/PrdCCPFormats.h"

/// Copy, paste and deletion for a product container, in a document or in the clipboard. The sources
/// ImplementationCCP_ASMBoundary, …Create and …Remove hold the steps so named.
class ImplementationCCP_ASM final : public ImplementationCCP_SPEC {
  KIV_CLASS(ImplementationCCP_ASM)

 public:
  KIVListPtrKIVFormat ListExtractFormats() override;
  KIVListPtrKIVFormat ListPasteFormats() override;

  /// Lists the features that have to be copied with the selected ones, and has the copy-data
  /// providers record every product at and below the selection. 0 when the copy is not allowed in
  /// this format; throws when a reference cannot be loaded.
  int BoundaryExtract(PrdObjects& boundary, const PrdObjects* selection,
                      const KIVFormat* format) const override;
  /// Adds the copies to the targets, and returns them. Of products that are pasted as new
  /// references, it returns only the last one. Throws when the products may not go below the
  /// targets.
  PrdObjects Paste(PrdObjects& objects, PrdObjects* targets, const KIVFormat* format) override;
  /// Makes the copies in the container of the target's reference, which may be another container
  /// than this one.
  int Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) override;
  int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
             PrdObjects* targets) override;

  /// Lists the objects that have to be removed. For a selected part of a connection, lists the
  /// whole connection.
  int BoundaryRemove(PrdObjects& boundary, const PrdObjects* selection,
                     const KIVFormat* format) const override;
  /// Deletes each object through its owner. Returns how many were deleted.
  int Remove(PrdObjects& objects, const KIVFormat* format) override;

 private:
  bool IsClipboard() const;
  PrdObjects ListCopyableFeatures(const PrdObjects* selection) const;
  PrdObjects PasteWithoutSupport(PrdObjects& objects, PrdObjects* targets, const KIVFormat* format);
  /// The container in which the copies are made. Empty when the target cannot take components.
  KIVIContainer_var ReceivingContainer() const;
  int RemoveOne(const KIVBaseUnknown_var& object, PrdObjects& all, const KIVFormat* format);
};
