#pragma once

#include "platform/document/clipboard/KIVFormat.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Lets an application run code before and after a paste in its own format. The application
/// registers its class on the late type "<format>_CCPSupport"; none is supplied.
KIV_INTERFACE(KIVCCPFormatSupport, "")
class KIVCCPFormatSupport : public virtual KIVBaseUnknown {
 public:
  /// Called before the paste. After 0, the ordinary paste runs; after any other answer, it does
  /// not. Then Complete is called in both cases.
  virtual int Prepare(KIVListValKIVBaseUnknown_var& objects, KIVListValKIVBaseUnknown_var* targets,
                      KIVListValKIVBaseUnknown_var& result) = 0;
  virtual int Complete(KIVListValKIVBaseUnknown_var& objects, KIVListValKIVBaseUnknown_var* targets,
                       KIVListValKIVBaseUnknown_var& result) = 0;
};

/// Makes the KIVCCPFormatSupport of a format. E_FAIL and null when no application has registered
/// one, which is usual.
HRESULT KIVCreateCCPFormatSupport(const KIVFormat* format, KIVBaseUnknown* receiver,
                                  KIVCCPFormatSupport*& support);
void KIVDeleteCCPFormatSupport(KIVCCPFormatSupport* support);
