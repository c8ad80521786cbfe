#pragma once

#include "product/interfaces/KIVPrdForward.h"
#include "product/tree/PrdNodes.h"

/// The node of a product: its look, its short help, and what its expansion loads. The node class of
/// a derived product type may give other icons.
///
/// KIVAsmProductMethodLook.cpp has the icon and the masks.
class KIVAsmProductMethod : public KIVNodeExtension {
  KIV_CLASS(KIVAsmProductMethod)

 public:
  // KIVINavigModify
  void UpdateElem(KIVNavigInstance* instance) override;
  /// The short help of the node. It comes from the document's KIVIPrdNodeShortHelpProvider. Without
  /// one, it lists the attributes that the variable "ENABLE_ATTRIBUTE_SHOW" names, separated by
  /// ";".
  HRESULT ModifyShortHelp(KIVUnicodeString& text) override;

  // KIVINavigElement
  /// Loads the structure ("ProdMode") of a product of which only the picture is loaded.
  void ProcessAfterExpand() override;

  // KIVINavigNodeCtrl. A product with a shape or a visualization file can always be expanded, which
  // may load it.
  HRESULT GetExpansionMode(ExpansionMode& mode) override;

  virtual const char* GetProductIconName() { return "I_PRDProduct"; }
  virtual const char* GetComponentIconName() { return "I_PRDComponent"; }
  virtual const char* GetBrokenProductIconName() { return kPrdBrokenProductIcon; }

  /// Sets the icon, and adds the masks for the state of the product. Then adds those of
  /// applications.
  void UpdateIconAndMask(KIVNavigInstance* instance);

  /// Asks the document's KIVIPrdNodeShortHelpProvider for the text. S_OK when exactly one is
  /// registered.
  HRESULT GetShortHelpFromPDM(KIVUnicodeString& text);

 private:
  /// The product of the node; empty after the node was removed from its tree.
  KIVIProduct_var Product();
  void FollowAutomaticExpand();
};
