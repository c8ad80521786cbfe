#pragma once

#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVRepMode.h"

/// The position of a product. `relativeTo` is the product in whose axes the position is given;
/// empty means the father. Each bag of a product has a position. `mode` and `flag` choose the bag;
/// the defaults mean the main one.
KIV_INTERFACE(KIVIMovable, "")
class KIVIMovable : public virtual KIVBaseUnknown {
 public:
  /// The position; the identity for a product that was never placed.
  virtual KIVMathTransformation GetPosition(const KIVIMovable_var& relativeTo,
                                            const KIVRepMode& mode = KIVRep3D,
                                            unsigned char flag = 1) = 0;

  /// The position in the axes of the root product.
  virtual HRESULT GetAbsPosition(KIVMathTransformation& position) = 0;

  /// Gives this very product a position of its own. Undoable. A matrix that is no isometry is
  /// replaced by the nearest one.
  virtual HRESULT SetPosition(const KIVMathTransformation& position,
                              const KIVIMovable_var& relativeTo, const KIVRepMode& mode = KIVRep3D,
                              unsigned char flag = 1) = 0;

  /// Sets the position in the axes of the root product. Below a rigid father this moves the
  /// component of the father's reference, and so each occurrence of that component.
  virtual HRESULT SetAbsPosition(const KIVMathTransformation& position) = 0;

  /// Sets `transformation * position`.
  virtual HRESULT ApplyTransformation(const KIVMathTransformation& transformation,
                                      const KIVIMovable_var& relativeTo,
                                      const KIVRepMode& mode = KIVRep3D,
                                      unsigned char flag = 1) = 0;
};
