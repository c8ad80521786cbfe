#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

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

  /// Puts a representation back among the active ones without any check, as undo does.
  virtual void RestoreActiveRep(KIVIPrdRepresentation* representation) = 0;

  /// Puts back what KIVIPrdActivation::GetShapeActivated has answered.
  virtual void RestoreShapeActivation(int state) = 0;

  /// Once a shape is loaded: shows what the setting "no default shapes on open" has put off, unless
  /// somebody has chosen meanwhile what the product shows.
  virtual void ShowPutOffShapes() = 0;

  virtual unsigned char ForceCompoundVisualization() = 0;
  virtual void ForceCompoundVisualization(unsigned char force) = 0;
};
