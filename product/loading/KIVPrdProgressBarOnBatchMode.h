#pragma once

#include "product/interfaces/KIVIManageProgressBar.h"

KIV_DECLARE(KIVPrdProgressBarOnBatchMode)

/// A progress bar that shows nothing and is never aborted; Finish announces its products as added.
class KIVPrdProgressBarOnBatchMode : public KIVIManageProgressBar {
  KIV_CLASS(KIVPrdProgressBarOnBatchMode)

 public:
  explicit KIVPrdProgressBarOnBatchMode(const KIVListValKIVBaseUnknown_var& products);

  // KIVIManageProgressBar
  HRESULT AddStep() override;
  HRESULT Finish() override;
  HRESULT BuildListOfRepsToVisualize(int flag) override;
  HRESULT SetListOfRepsToCreate(const KIVListValKIVBaseUnknown_var& objects) override;
  unsigned char GetAbortBtnStatus() override;
};
