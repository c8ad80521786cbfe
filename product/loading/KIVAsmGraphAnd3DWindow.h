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
  /// Gives back one registration of the root: whoever makes a window owes it one.
  void DeleteWindow() override;
  int IsLowlightModeOn() override;

  /// Counts the root of the editor's document as visualized once more (KIVPrdServicesUI).
  void RegisterRoot();

  /// Takes a reference. Null, and a controller that is there already, are ignored.
  void AddController(KIVPrdVirtualController* controller);
  void RemoveController(KIVPrdVirtualController* controller);

  /// Tells each before it is released, the last one first.
  void RemoveAllControllers();

  /// A new list with one reference for each controller; null when there are none.
  KIVRawCollPV* ListControllers();

  /// Gives the other window a duplicate of each controller.
  void DuplicateListOfControllers(KIVAsmGraphAnd3DWindow* window);

 private:
  KIVListVal<KIVPrdVirtualController_var> m_controllers;
  bool m_isDeleted = false;
};
