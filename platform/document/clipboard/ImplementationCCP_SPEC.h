#pragma once

#include "platform/document/clipboard/KIVICutAndPastable.h"

KIV_DECLARE(KIVIContainer)

/// Copy, paste and deletion for a feature container: hands each step on to the features concerned.
/// Every container has it, unless an extension derived from this class takes its place. The four
/// format lists hold the format named after the container's type.
class ImplementationCCP_SPEC : public KIVICutAndPastable {
  KIV_CLASS(ImplementationCCP_SPEC)

 public:
  KIVListPtrKIVFormat ListExtractFormats() override;
  /// Appends the selected features and all that must be copied with them. Returns the size of the
  /// boundary.
  int BoundaryExtract(KIVListValKIVBaseUnknown_var& boundary,
                      const KIVListValKIVBaseUnknown_var* selection,
                      const KIVFormat* format) const override;
  KIVBaseUnknown_var Extract(KIVListValKIVBaseUnknown_var& objects,
                             const KIVFormat* format) override;

  KIVListPtrKIVFormat ListPasteFormats() override;
  /// Calls this container's Create, then Paste of each target feature with the copies, then this
  /// container's Update. Without a target the copies stay without a father. Copies that no target
  /// takes are deleted again.
  KIVListValKIVBaseUnknown_var Paste(KIVListValKIVBaseUnknown_var& objects,
                                     KIVListValKIVBaseUnknown_var* targets,
                                     const KIVFormat* format) override;
  /// Calls Create of each source feature that has no copy yet. Enters this container in
  /// `associations` as the copy of each source container that has none.
  int Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) override;
  /// Calls Update of each copy that is stored.
  int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
             KIVListValKIVBaseUnknown_var* targets) override;

  KIVListPtrKIVFormat ListLinkFormats() override;
  int Link(KIVListValKIVBaseUnknown_var& objects, KIVListValKIVBaseUnknown_var* targets,
           const KIVFormat* format) override;

  KIVListPtrKIVFormat ListRemoveFormats() override;
  int BoundaryRemove(KIVListValKIVBaseUnknown_var& boundary,
                     const KIVListValKIVBaseUnknown_var* selection,
                     const KIVFormat* format) const override;
  /// Calls Remove of each object that is still there, and answers how many were removed.
  int Remove(KIVListValKIVBaseUnknown_var& objects, const KIVFormat* format) override;

  /// The selected features alone, without what they own.
  int BoundaryExtractLight(KIVListValKIVBaseUnknown_var& boundary,
                           const KIVListValKIVBaseUnknown_var* selection,
                           const KIVFormat* format) const;
  /// Pastes without calling Paste of the targets.
  KIVListValKIVBaseUnknown_var PasteLight(KIVListValKIVBaseUnknown_var& objects,
                                          KIVListValKIVBaseUnknown_var* targets,
                                          const KIVFormat* format);

  /// The late type of the container, which is also the name of its format.
  const char* GetType() const;
  /// The targets of the paste under way, known before Create runs; else null. Borrowed.
  KIVListValKIVBaseUnknown_var* GetPasteTargets() const;
  /// The features behind a selection of paths and objects, each once, in order. A clipboard
  /// container gives all that it holds for an empty selection.
  static KIVListValKIVBaseUnknown_var SpecBoundaryConvert(
      const KIVListValKIVBaseUnknown_var& selection, KIVIContainer* container, const char* format);
};
