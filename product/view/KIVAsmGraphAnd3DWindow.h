#pragma once

#include "platform/frame/KIVFrmGraphAnd3DWindow.h"

class KIVFrmEditor;

KIV_DECLARE(KIVPrdVirtualController)
KIV_DECLARE(KIVAsmGraphAnd3DWindow)

/// The window of a product document: its tree, its 3D view and the controllers of applications.
class KIVAsmGraphAnd3DWindow : public KIVFrmGraphAnd3DWindow {
  KIV_CLASS(KIVAsmGraphAnd3DWindow)

 public:
  /// The title is the resource "<name>Title", else the name.
  KIVAsmGraphAnd3DWindow(const KIVString& name, KIVBaseUnknown_var model, KIVFrmEditor* editor);
  ~KIVAsmGraphAnd3DWindow() override;

  /// The copy has duplicates of the controllers, and has registered the root.
  KIVFrmWindow* DuplicateWindow() override;
  /// Closes the window, and releases one registration of the root product. Code that makes a window
  /// has to register the root.
  void DeleteWindow() override;
  int IsLowlightModeOn() override;

  /// Counts the root of the editor's document as visualized once more (KIVPrdServicesUI). Call it
  /// before the window is made: that may open the document of a shape, which is then drawn.
  static void RegisterRootOf(KIVFrmEditor* editor);

  /// Adds a controller, and keeps a reference on it. Ignores null and controllers that are there
  /// already.
  void AddController(KIVPrdVirtualController* controller);
  void RemoveController(KIVPrdVirtualController* controller);

  /// Tells each controller that it is removed, then releases it. The last one is removed first.
  void RemoveAllControllers();

  /// A new list of the controllers, with a reference on each. Null when there are none.
  KIVRawCollPV* ListControllers();

  /// Gives a copy of each controller to the other window.
  void DuplicateListOfControllers(KIVAsmGraphAnd3DWindow* window);

 private:
  KIVListVal<KIVPrdVirtualController_var> m_controllers;
  bool m_isDeleted = false;
};
