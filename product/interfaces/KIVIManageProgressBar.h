#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Shows the progress while many components are added.
KIV_INTERFACE(KIVIManageProgressBar, "{30013963-5110-11D6-BE90-000347C7F85F}")
class KIVIManageProgressBar : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT AddStep() = 0;

  /// Ends the operation and announces the products added.
  virtual HRESULT Finish() = 0;

  virtual HRESULT BuildListOfRepsToVisualize(int flag) = 0;

  /// Receives the objects for which visualization files are to be made.
  virtual HRESULT SetListOfRepsToCreate(const KIVListValKIVBaseUnknown_var& objects) = 0;

  /// True once the user wants to stop.
  virtual unsigned char GetAbortBtnStatus() = 0;
};
