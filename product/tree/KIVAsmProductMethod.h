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
  /// The text of the document's one KIVIPrdNodeShortHelpProvider; else the attributes of the
  /// reference's document that the variable "ENABLE_ATTRIBUTE_SHOW" names, separated by ";".
  HRESULT ModifyShortHelp(KIVUnicodeString& text) override;

  // KIVINavigElement
  /// Brings a product of which only the picture is loaded to "ProdMode".
  void ProcessAfterExpand() override;

  // KIVINavigNodeCtrl
  /// A product with a shape or a picture can always be expanded: that may load it.
  HRESULT GetExpansionMode(ExpansionMode& mode) override;

  virtual const char* GetProductIconName() { return "I_PRDProduct"; }
  virtual const char* GetComponentIconName() { return "I_PRDComponent"; }
  virtual const char* GetBrokenProductIconName() { return kPrdBrokenProductIcon; }

  /// Sets the icon and adds the masks for the state of the product, then those of applications.
  void UpdateIconAndMask(KIVNavigInstance* instance);

  /// S_OK when the document has exactly one provider of short help, which was asked.
  HRESULT GetShortHelpFromPDM(KIVUnicodeString& text);

 private:
  /// Empty once the node has left its tree.
  KIVIProduct_var Product();
  void FollowAutomaticExpand();
};
