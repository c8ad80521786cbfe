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

  /// Whether the provider collects data of copied products now: after OpenCollect, and until
  /// CloseCollect was called as often.
  virtual unsigned char IsCollectOpen(const KIVFormat* format) = 0;

  /// Begins to collect data for a copy. Calls can nest; the outermost one drops the data of the
  /// copy before. `counter` receives the number of calls that are not closed yet, and may be null.
  virtual HRESULT OpenCollect(const KIVFormat* format, int* counter) = 0;

  /// Ends the collecting, and keeps the data. `mode` 0 closes one call of OpenCollect, and -1 all
  /// of them. -2 closes all calls for the two formats in which products are copied, with and
  /// without their links.
  virtual HRESULT CloseCollect(const KIVFormat* format, int mode) = 0;

  /// Stores the data of one product that is copied.
  virtual HRESULT ExtractApplicativeData(const KIVFormat* format, const KIVBaseUnknown* object,
                                         int unused) = 0;

  /// Notes that at the stage `step` of the copy, `clone` stands for `source`.
  virtual HRESULT SetClone(const KIVFormat* format, const KIVBaseUnknown* source,
                           const KIVBaseUnknown* clone, StepEnum step) = 0;

  /// Gives a pasted product the data that ExtractApplicativeData has stored of its original. When
  /// this fails, the paste goes on.
  virtual HRESULT PasteApplicativeData(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                       const KIVBaseUnknown* target) = 0;

  /// S_OK when data was stored for the copy in which `object` takes part at the stage `step`;
  /// otherwise S_FALSE.
  virtual HRESULT IsThereARecordForMe(const KIVFormat* format, KIVBaseUnknown* object,
                                      StepEnum step) = 0;
};
