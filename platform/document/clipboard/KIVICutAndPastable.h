#pragma once

#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// What the clipboard engine (KIVSpecClipboard) asks of containers, and they of their features. A
/// boundary is a selection completed by all that must go with it. The int results are 0 when
/// nothing was done; an operation refuses by throwing.
KIV_INTERFACE(KIVICutAndPastable, "")
class KIVICutAndPastable : public virtual KIVBaseUnknown {
 public:
  /// The formats in which a copy is kept.
  virtual KIVListPtrKIVFormat ListExtractFormats() = 0;
  /// Appends the selection and all that a copy must take along. Without a selection, appends all
  /// that a clipboard container holds.
  virtual int BoundaryExtract(KIVListValKIVBaseUnknown_var& boundary,
                              const KIVListValKIVBaseUnknown_var* selection,
                              const KIVFormat* format) const = 0;
  /// Copies `objects`, which BoundaryExtract has listed, into the clipboard. Gives the container
  /// that holds the copies.
  virtual KIVBaseUnknown_var Extract(KIVListValKIVBaseUnknown_var& objects,
                                     const KIVFormat* format) = 0;

  /// The formats that can be pasted here, the preferred one first.
  virtual KIVListPtrKIVFormat ListPasteFormats() = 0;
  /// Asked of a container, copies `objects` out of the clipboard and calls Paste of each target
  /// feature. Asked of a target feature, `objects` are those new copies, and it takes the ones that
  /// it can hold. Both return the pasted copies.
  virtual KIVListValKIVBaseUnknown_var Paste(KIVListValKIVBaseUnknown_var& objects,
                                             KIVListValKIVBaseUnknown_var* targets,
                                             const KIVFormat* format) = 0;
  /// Makes the copies and enters them in the associations.
  virtual int Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) = 0;
  /// Completes the copies once all of them exist. Without `targets`, the copies lie in the
  /// clipboard.
  virtual int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
                     KIVListValKIVBaseUnknown_var* targets) = 0;

  virtual KIVListPtrKIVFormat ListLinkFormats() = 0;
  virtual int Link(KIVListValKIVBaseUnknown_var& objects, KIVListValKIVBaseUnknown_var* targets,
                   const KIVFormat* format) = 0;

  virtual KIVListPtrKIVFormat ListRemoveFormats() = 0;
  /// Appends what a deletion takes away.
  virtual int BoundaryRemove(KIVListValKIVBaseUnknown_var& boundary,
                             const KIVListValKIVBaseUnknown_var* selection,
                             const KIVFormat* format) const = 0;
  virtual int Remove(KIVListValKIVBaseUnknown_var& objects, const KIVFormat* format) = 0;
};
