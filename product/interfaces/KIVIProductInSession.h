#pragma once

#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVIProduct.h"

KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVNotification)

/// A product as the views of this session show it: its active shape, and its connection to viewers
/// and tree. In all operations `redraw` sends the change to the views, and `allInstances` repeats
/// it for the other instances shown.
KIV_INTERFACE(KIVIProductInSession, "", KIVIProduct)
class KIVIProductInSession : public KIVIProduct {
 public:
  /// Activates the default representation, whatever the index.
  virtual void SetActiveShapeRep(int index, unsigned char redraw, unsigned char allInstances) = 0;

  /// Activates the representation named; an empty name hides the shape. With `persist`, or when a
  /// choice is stored already, this one is stored in the document. Otherwise it ends with the last
  /// window that shows the product. Undoable. E_FAIL for an unknown name; a refusal leaves an error
  /// pending. With `allInstances`, S_FALSE when some instances could not activate it too.
  virtual HRESULT SetActiveShapeRep(const KIVUnicodeString& name, unsigned char redraw,
                                    unsigned char allInstances, const KIVRepMode& mode,
                                    unsigned char variant, unsigned char persist) = 0;

  /// Hides the shape when `shape` is empty; E_FAIL for any other.
  virtual HRESULT SetActiveShapeRep(const KIVILinkableObject_var& shape, unsigned char redraw,
                                    unsigned char allInstances, const KIVRepMode& mode,
                                    unsigned char variant, const KIVUnicodeString& name) = 0;

  /// The shape shown; empty, or E_FAIL, when there is none.
  virtual KIVILinkableObject_var GetActiveShapeRep() = 0;
  virtual HRESULT GetActiveShapeRep(KIVILinkableObject_var& shape,
                                    const KIVRepMode& mode = KIVRep3D,
                                    unsigned char variant = 1) = 0;

  /// Always 0.
  virtual int GetActiveShapeIndex() = 0;

  /// Updates the views after the change that the notification tells. Null connects the product and
  /// everything below it to the views, unless this was done already.
  virtual void ConnectAndVisualize(KIVNotification* notification, unsigned char redraw,
                                   unsigned char allInstances) = 0;

  /// Name of the active representation of the main bag, whatever mode and variant.
  virtual HRESULT GetActiveShapeName(KIVUnicodeString& name, const KIVRepMode& mode = KIVRep3D,
                                     unsigned char variant = 1) = 0;

  /// Loads the structure of a product that is only visualized. `flag` has no effect.
  virtual HRESULT LoadInsideVisuMode(unsigned char flag) = 0;
};
