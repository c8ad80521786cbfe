#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

/// A value of PrdShownShapes::activation: by the setting "no default shapes on open", the product
/// shows nothing until a shape is loaded. KIVIPrdActivation::GetShapeActivated answers -1.
inline constexpr int kPrdShapePutOff = -2;

/// The shapes that a product shows.
struct PrdShownShapes {
  KIVListValKIVBaseUnknown_var representations;  ///< The active ones.
  int activation = 0;  ///< As KIVIPrdActivation::GetShapeActivated, or kPrdShapePutOff.
  /// The user has hidden some of the shapes. An activated product may then show nothing.
  bool isHiddenByChoice = false;
  /// The user or a program has chosen the shapes for this session. Otherwise the product shows what
  /// it would show after an open.
  bool isChosen = false;
  bool isOfScene = false;  ///< A scene has chosen the shapes, and not the product itself.

  /// Whether the shapes were chosen for this session alone. If not, a copy of the product shows
  /// what the product would show after an open.
  bool IsForSession() const { return isChosen || isOfScene; }

  bool operator==(const PrdShownShapes&) const = default;
};

/// Operations of a product for the rest of the module, which are not part of its public interfaces.
KIV_INTERFACE(KIVProductExtCalls, "")
class KIVProductExtCalls : public virtual KIVBaseUnknown {
 public:
  /// Makes an instance without a father a component of this product's reference, under a free
  /// instance name.
  virtual HRESULT PlugInstance(const KIVISpecObject_var& instance) = 0;

  /// Whether the product is a reference or an instance, as a KIVPrdReferenceFlag. Computes nothing:
  /// PrdFlagNotComputed when this is not known yet.
  virtual int GetReferenceFlag() = 0;

  /// Makes KIVIProduct::IsReference find out again whether the product is a reference.
  virtual void ResetReferenceFlag() = 0;

  /// Whether the product has been synchronized with its reference (KIVSpecSynchronization.h).
  virtual unsigned char GetStatus() = 0;
  virtual void SetStatus(unsigned char handled) = 0;

  virtual KIVPrdVersionInfo GetPrdVersion() = 0;

  /// Makes an undo record that draws the component anew after each undo or redo. Call it when the
  /// component gets a bag of its own while its reference is not loaded, and when other shapes are
  /// chosen in that bag.
  virtual void RecordOwnBag() = 0;

  virtual PrdShownShapes GetShownShapes() = 0;

  /// Finds out which representations are active, unless that is known already.
  virtual void SettleShapes() = 0;

  /// Restores the shapes that the product has shown, as for an undo. Checks nothing; the caller
  /// tells the views. With `isOfScene`, the choice of the open scene is restored.
  virtual void RestoreShownShapes(const PrdShownShapes& shapes, bool isOfScene) = 0;

  /// Shows what the product would show after an open, unless something else was chosen for this
  /// session. Call it after a change of the representations or of the stored choice. Makes no undo
  /// record.
  virtual void ShowAsOnOpen() = 0;

  /// Activates the representation that the document stores as the choice, or else the default one.
  /// An open scene that has chosen nothing shows it too. Empty when there is none.
  virtual KIVIPrdRepresentation_var ActivateChosenRep() = 0;

  /// The settings can delay shapes until the user wants to see them. Shows the delayed shapes,
  /// unless something else was chosen meanwhile. Does nothing while no shape of the product is
  /// loaded, except with `atOnce`: pass that when you are about to load them.
  virtual void ShowPutOffShapes(unsigned char atOnce) = 0;

  /// The virtual representation of the product (PrdVirtualReps.h). Empty when the product has none.
  virtual KIVBaseUnknown_var GetVirtualRep() = 0;
  /// Removes the virtual representation. False when the product had none.
  virtual bool ForgetVirtualRep() = 0;
  /// Whether the product shows its virtual representation. False when a scene has chosen what it
  /// shows, even if that is the same.
  virtual bool ShowsVirtualRep() = 0;

  virtual unsigned char ForceCompoundVisualization() = 0;
  virtual void ForceCompoundVisualization(unsigned char force) = 0;
};
