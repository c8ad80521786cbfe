#pragma once

#include "platform/tree/KIVINavigElement.h"
#include "platform/tree/KIVINavigModify.h"
#include "platform/tree/KIVINavigNodeCtrl.h"
#include "platform/tree/KIVNavigInstance.h"

/// Base of node classes. The node of an object of late type T is a component of late type
/// "T_node"; the data extension registered there, or for a super type of T, serves it for as long
/// as the node lives. Without one, this class does.
class KIVNodeExtension : public KIVINavigModify, public KIVINavigElement, public KIVINavigNodeCtrl {
  KIV_CLASS(KIVNodeExtension)

 public:
  /// Sets the icon "I_" followed by the object's type.
  void UpdateElem(KIVNavigInstance* instance) override;
  /// Leaves the text.
  HRESULT ModifyShortHelp(KIVUnicodeString& text) override;
  void Select(int selected) override;
  int IsSelected() override;

  void ProcessAfterAction() override {}
  void ProcessAfterExpand() override {}
  KIVNavigContainer* GetFatherContainer() override;
  KIVNavigInstance* GetAssociatedInstance() override;

  /// ByChildren.
  HRESULT GetExpansionMode(ExpansionMode& mode) override;
};
