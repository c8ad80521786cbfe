#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

/// The shape stays hidden until a shape is loaded, by the setting "no default shapes on open".
/// KIVIPrdActivation::GetShapeActivated answers -1.
inline constexpr int kPrdShapePutOff = -2;

/// What a product shows of its own shapes.
struct PrdShownShapes {
  KIVListValKIVBaseUnknown_var representations;  ///< The active ones.
  int activation = 0;             ///< As KIVIPrdActivation::GetShapeActivated, or kPrdShapePutOff.
  bool isHiddenByChoice = false;  ///< Activated, though nothing need be active.
  /// Somebody wants it for this session. Otherwise the product follows what an open would show.
  bool isChosen = false;
  bool isOfScene = false;  ///< A scene has chosen it, and not the product itself.

  /// Otherwise a copy, too, shows what an open would.
  bool IsForSession() const { return isChosen || isOfScene; }

  bool operator==(const PrdShownShapes&) const = default;
};

/// What a product offers to the rest of the module beyond its public interfaces.
KIV_INTERFACE(KIVProductExtCalls, "")
class KIVProductExtCalls : public virtual KIVBaseUnknown {
 public:
  /// Makes an instance that has no father yet a component of this product's reference, under a free
  /// instance name.
  virtual HRESULT PlugInstance(const KIVISpecObject_var& instance) = 0;

  /// A KIVPrdReferenceFlag, as far as it is known; computes nothing.
  virtual int GetReferenceFlag() = 0;

  /// The next question finds out again whether the product is a reference.
  virtual void ResetReferenceFlag() = 0;

  /// Marks a product that has been synchronized with its reference.
  virtual unsigned char GetStatus() = 0;
  virtual void SetStatus(unsigned char handled) = 0;

  virtual KIVPrdVersionInfo GetPrdVersion() = 0;

  /// The component has got a bag of its own while its reference is away, or a choice in it.
  virtual void RecordOwnBag() = 0;

  virtual PrdShownShapes GetShownShapes() = 0;

  /// Puts that back without any check, as undo does. The views are told by whoever calls it. Only
  /// with `isOfScene` does it change what an open scene has chosen.
  virtual void RestoreShownShapes(const PrdShownShapes& shapes, bool isOfScene) = 0;

  /// Shows what an open would, unless somebody has chosen otherwise for this session. For whoever
  /// changes what an open would show; leaves no record.
  virtual void ShowAsOnOpen() = 0;

  /// Shows what has been put off, unless somebody has chosen meanwhile what the product shows.
  /// Waits until a shape is loaded, but not with `atOnce`, for whoever is about to load them.
  virtual void ShowPutOffShapes(unsigned char atOnce) = 0;

  virtual unsigned char ForceCompoundVisualization() = 0;
  virtual void ForceCompoundVisualization(unsigned char force) = 0;
};
