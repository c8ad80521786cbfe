#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVFormat;

/// Carries data of an application along when products are copied and pasted. Registered in a
/// document's KIVIProviders.
KIV_INTERFACE(KIVIPrdCCPProvider, "{2F165640-FC0F-11D4-A3B2-00D0B7668DB6}")
class KIVIPrdCCPProvider : public virtual KIVBaseUnknown {
 public:
  /// The stages through which a copied product passes: the product itself (source), the stored
  /// component of which it is a copy (boundary), the clone in the clipboard, and the pasted
  /// product.
  enum StepEnum {
    StepAny = 0,
    StepSource = 1,
    StepBoundary = 2,
    StepClipboard = 3,
    StepPasted = 4
  };

  /// Data is collected between OpenCollect and CloseCollect, which nest.
  virtual unsigned char IsCollectOpen(const KIVFormat* format) = 0;

  /// The outermost call removes the records of the last copy. `counter` receives the number of open
  /// levels, and may be null.
  virtual HRESULT OpenCollect(const KIVFormat* format, int* counter) = 0;

  /// `mode` 0 closes one level, and -1 all levels. -2 closes all levels of the two formats in which
  /// products are copied, with and without their links. The records stay.
  virtual HRESULT CloseCollect(const KIVFormat* format, int mode) = 0;

  /// Makes the record of one copied product.
  virtual HRESULT ExtractApplicativeData(const KIVFormat* format, const KIVBaseUnknown* object,
                                         int unused) = 0;

  /// Notes that `clone` stands for `source` at this stage.
  virtual HRESULT SetClone(const KIVFormat* format, const KIVBaseUnknown* source,
                           const KIVBaseUnknown* clone, StepEnum step) = 0;

  /// Applies the stored data to a pasted product. When this fails, the paste goes on.
  virtual HRESULT PasteApplicativeData(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                       const KIVBaseUnknown* target) = 0;

  /// S_OK when there is stored data for the object at this stage; otherwise S_FALSE.
  virtual HRESULT IsThereARecordForMe(const KIVFormat* format, KIVBaseUnknown* object,
                                      StepEnum step) = 0;
};
