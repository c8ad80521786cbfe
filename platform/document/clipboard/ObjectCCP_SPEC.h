#pragma once

#include "platform/document/clipboard/KIVICutAndPastable.h"

/// Copy, paste and deletion of one feature. Every feature has it, unless an extension derived from
/// this class takes its place. The four format lists are those of its container's type.
class ObjectCCP_SPEC : public KIVICutAndPastable {
  KIV_CLASS(ObjectCCP_SPEC)

 public:
  KIVListPtrKIVFormat ListExtractFormats() override;
  /// Appends to `boundary` the feature and the stored features that it owns, fathers first, but
  /// none that `boundary` lists already.
  int BoundaryExtract(KIVListValKIVBaseUnknown_var& boundary,
                      const KIVListValKIVBaseUnknown_var* selection,
                      const KIVFormat* format) const override;
  KIVBaseUnknown_var Extract(KIVListValKIVBaseUnknown_var& objects,
                             const KIVFormat* format) override;

  KIVListPtrKIVFormat ListPasteFormats() override;
  /// Called on the target of a paste. A plain feature takes no copies: they stay without a father.
  KIVListValKIVBaseUnknown_var Paste(KIVListValKIVBaseUnknown_var& objects,
                                     KIVListValKIVBaseUnknown_var* targets,
                                     const KIVFormat* format) override;
  /// Copies the feature, with its own values, into the container that `associations` names for its
  /// own, and below the copy of its father when there is one. 1 also when it had a copy already.
  int Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) override;
  /// Called on a copy. Where the targets of its own pointers were copied too, makes the pointers
  /// lead to these copies.
  int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
             KIVListValKIVBaseUnknown_var* targets) override;

  KIVListPtrKIVFormat ListLinkFormats() override;
  int Link(KIVListValKIVBaseUnknown_var& objects, KIVListValKIVBaseUnknown_var* targets,
           const KIVFormat* format) override;

  KIVListPtrKIVFormat ListRemoveFormats() override;
  /// Appends the feature to `boundary`, unless that lists it or one of its fathers already.
  int BoundaryRemove(KIVListValKIVBaseUnknown_var& boundary,
                     const KIVListValKIVBaseUnknown_var* selection,
                     const KIVFormat* format) const override;
  /// Deletes the feature through its LifeCycleObject.
  int Remove(KIVListValKIVBaseUnknown_var& objects, const KIVFormat* format) override;
};
