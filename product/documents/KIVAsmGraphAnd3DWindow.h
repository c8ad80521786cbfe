#pragma once

#include "platform/frame/KIVFrmGraphAnd3DWindow.h"

class KIVFrmEditor;
class KIVPrdVirtualController;

KIV_DECLARE(KIVAsmGraphAnd3DWindow)

/// The window of a product document: its tree, its 3D view and the controllers of applications.
class KIVAsmGraphAnd3DWindow : public KIVFrmGraphAnd3DWindow {
  KIV_CLASS(KIVAsmGraphAnd3DWindow)

 public:
  KIVAsmGraphAnd3DWindow(const KIVString& name, KIVBaseUnknown_var model, KIVFrmEditor* editor);

  /// Takes a reference. Null, and a controller that is there already, are ignored.
  void AddController(KIVPrdVirtualController* controller);
  void RemoveController(KIVPrdVirtualController* controller);

  void RemoveAllControllers();

  /// A new list with one reference for each controller; null when there are none.
  KIVRawCollPV* ListControllers();

  /// Gives the other window a duplicate of each controller.
  void DuplicateListOfControllers(KIVAsmGraphAnd3DWindow* window);
};
