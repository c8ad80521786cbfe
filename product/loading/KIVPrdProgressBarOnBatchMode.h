#pragma once

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVIManageProgressBar.h"

KIV_DECLARE(KIVPrdProgressBarOnBatchMode)

/// A progress bar for batch programs. It shows nothing and is never aborted. Finish announces its
/// products as added.
class KIVPrdProgressBarOnBatchMode : public KIVIManageProgressBar {
  KIV_CLASS(KIVPrdProgressBarOnBatchMode)

 public:
  explicit KIVPrdProgressBarOnBatchMode(const KIVListValKIVBaseUnknown_var& products);

  // KIVIManageProgressBar
  HRESULT AddStep() override { return S_OK; }
  HRESULT Finish() override;
  HRESULT BuildListOfRepsToVisualize(int) override { return S_OK; }
  HRESULT SetListOfRepsToCreate(const KIVListValKIVBaseUnknown_var&) override { return S_OK; }
  unsigned char GetAbortBtnStatus() override { return 0; }

 private:
  const KIVListValKIVBaseUnknown_var m_products;
};
