#pragma once

#include <array>
#include <memory>

#include "product/clipboard/KIVPrdCCPRecord.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVFormat;

KIV_DECLARE(KIVPrdCCPLocalDataProvider)

/// Copies what belongs to an instance and is no feature, such as its position and colours. It keeps
/// one record for each copied product and format, until the next copy. Formats other than
/// "KIVProdCont", "KIVSpecBreakLink" and "KIVSPPPPRCont" have no records: S_FALSE.
class KIVPrdCCPLocalDataProvider : public KIVIPrdCCPProvider {
  KIV_CLASS(KIVPrdCCPLocalDataProvider)

 public:
  /// The provider that all documents share. The caller releases it. It is deleted when nobody holds
  /// it any more.
  static HRESULT SharedProvider(KIVPrdCCPLocalDataProvider*& provider);

  /// Places the pasted component, which lies in the target's reference, where its source stood when
  /// the user copied it.
  HRESULT PastePosition(const KIVFormat* format, const KIVBaseUnknown* pasted,
                        const KIVBaseUnknown* target);

  /// Keeps the design contexts of the selected products in their records, as
  /// KIVPrdCCPRecord::KeepContexts describes. Call it once the products have records.
  void KeepContextsOf(const KIVListValKIVBaseUnknown_var& sources,
                      const PrdContextsAt::Designs& designs, const KIVFormat* format);

  /// Gives the pasted products the design contexts that their records keep. Call it after all
  /// objects of a copy or cut are pasted: one of them may be designed in the context of another.
  void MoveContextsTo(const KIVFormat* format, const KIVListValKIVBaseUnknown_var& pasted,
                      const KIVIProduct_var& target);

  /// What was recorded for the object; an empty record when there is none.
  const KIVPrdCCPRecord& RecordOf(const KIVFormat* format, const KIVBaseUnknown* pasted);

  /// Restores the records of the former copy, when a new copy has failed while its data was being
  /// collected. The clipboard still holds the objects to which they belong.
  void TakeBackCollect(const KIVFormat* format);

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

 private:
  struct Entry;
  class Collect;

  KIVPrdCCPLocalDataProvider();
  ~KIVPrdCCPLocalDataProvider() override;

  /// The records of the products that were copied in this format; null for a format without
  /// records.
  Collect* CollectOf(const KIVFormat* format);
  /// Finds the record of a product. `object` is the copied product, its clone in the clipboard or
  /// the pasted product. Null when there is no record.
  Entry* EntryOf(const KIVFormat* format, const KIVBaseUnknown* object, StepEnum step = StepAny);

  std::array<std::unique_ptr<Collect>, 3> m_collects;
};
