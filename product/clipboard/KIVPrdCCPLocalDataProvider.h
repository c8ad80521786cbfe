#pragma once

#include "product/interfaces/KIVIPrdCCPProvider.h"

class KIVFormat;

KIV_DECLARE(KIVPrdCCPLocalDataProvider)

/// Carries what belongs to an instance, such as its position and its graphic properties, through
/// copy and paste.
class KIVPrdCCPLocalDataProvider : public KIVIPrdCCPProvider {
  KIV_CLASS(KIVPrdCCPLocalDataProvider)

 public:
  /// The one provider, with a reference. It lives as long as somebody holds it.
  static HRESULT SharedProvider(KIVPrdCCPLocalDataProvider*& provider);

  /// Applies the recorded position alone.
  HRESULT PastePosition(const KIVFormat* format, const KIVBaseUnknown* pasted,
                        const KIVBaseUnknown* target);

  // KIVIPrdCCPProvider
  unsigned char IsCollectOpen(const KIVFormat* format) override;
  HRESULT OpenCollect(const KIVFormat* format, int* counter) override;
  HRESULT CloseCollect(const KIVFormat* format, int mode) override;
  HRESULT ExtractApplicativeData(const KIVFormat* format, const KIVBaseUnknown* object,
                                 int unused) override;
  HRESULT SetClone(const KIVFormat* format, const KIVBaseUnknown* source,
                   const KIVBaseUnknown* clone, StepEnum step) override;
  HRESULT PasteApplicativeData(const KIVFormat* format, const KIVBaseUnknown* pasted,
                               const KIVBaseUnknown* target) override;
  HRESULT IsThereARecordForMe(const KIVFormat* format, KIVBaseUnknown* object,
                              StepEnum step) override;
};
