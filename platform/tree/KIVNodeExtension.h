#pragma once

#include "platform/tree/KIVINavigElement.h"
#include "platform/tree/KIVINavigModify.h"
#include "platform/tree/KIVINavigNodeCtrl.h"
#include "platform/tree/KIVNavigInstance.h"

/// Base of node classes: data extensions that decide how nodes look and behave. The node of an
/// object of late type T is a component of late type "T_node", so the class that extends this late
/// type serves it. When there is none, the class for a super type of T does, or at last this class.
class KIVNodeExtension : public KIVINavigModify, public KIVINavigElement, public KIVINavigNodeCtrl {
  KIV_CLASS(KIVNodeExtension)

 public:
  /// Sets the icon "I_" followed by the object's type.
  void UpdateElem(KIVNavigInstance* instance) override;
  /// Leaves the text as it is.
  HRESULT ModifyShortHelp(KIVUnicodeString& text) override;
  void Select(int selected) override;
  int IsSelected() override;

  void ProcessAfterAction() override {}
  void ProcessAfterExpand() override {}
  KIVNavigContainer* GetFatherContainer() override;
  KIVNavigInstance* GetAssociatedInstance() override;

  /// Gives the mode ByChildren.
  HRESULT GetExpansionMode(ExpansionMode& mode) override;
};
