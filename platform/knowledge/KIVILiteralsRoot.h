#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVIParmPublisher)

/// Tells a parameter editor where the parameters of an object begin.
KIV_INTERFACE(KIVILiteralsRoot, "")
class KIVILiteralsRoot : public virtual KIVBaseUnknown {
 public:
  virtual KIVIParmPublisher_var GetRoot() = 0;
  /// Name of the interface that objects must answer to be selected in the editor.
  virtual KIVString InterfaceToSelect() = 0;
};

/// Tells the properties dialog which editors an object needs.
KIV_INTERFACE(KIVIRootProperties, "")
class KIVIRootProperties : public virtual KIVBaseUnknown {
 public:
  virtual KIVListValKIVString GetListOfEditors() = 0;
  virtual void GetAssociatedObject() = 0;
};
