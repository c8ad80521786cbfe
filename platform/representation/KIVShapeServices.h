#pragma once

#include <span>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecObject)

/// Makes the geometry that products show. A shape is a feature of late type "SHAPE" without a
/// father; it owns named elements, features of late type "SHAPEELEMENT" that hold triangles. All of
/// it is saved and undoable.
class KIVShapeServices {
 public:
  /// A shape without elements.
  static HRESULT MakeShape(KIVIContainer* container, const KIVUnicodeString& name,
                           KIVISpecObject_var& shape);
  /// Adds an element to a shape. `corners` holds nine numbers for each triangle. E_INVALIDARG for
  /// other data and for a name that is empty, taken or holds a "!".
  static HRESULT AddElement(KIVISpecObject* shape, const KIVUnicodeString& name,
                            std::span<const double> corners, KIVISpecObject_var& element);
  /// Changes the triangles of an element, raises the update stamps of the element and of its shape,
  /// and sends their listeners a KIVResultCompletedNotification. S_FALSE when the element has these
  /// triangles already.
  static HRESULT SetTriangles(KIVISpecObject* element, std::span<const double> corners);
  /// The element of that name; empty when the shape has none.
  static KIVISpecObject_var FindElement(KIVISpecObject* shape, const KIVUnicodeString& name);
  /// The shapes of a document, in the order in which they were made; given a shape, that one alone.
  static KIVListValKIVBaseUnknown_var ListShapes(KIVBaseUnknown* shapeOrDocument);
  /// The elements of the shapes that ListShapes gives. Each answers KIVGeometry.
  static KIVListValKIVBaseUnknown_var ListElements(KIVBaseUnknown* shapeOrDocument);

  /// A box from the origin to `size`, with the elements "Face.1" to "Face.6": the low and the high
  /// side along x, then along y and z. E_INVALIDARG unless all sizes are above 0.
  static HRESULT MakeBox(KIVIContainer* container, const KIVUnicodeString& name,
                         const double size[3], KIVISpecObject_var& shape);
  /// Changes the triangles of those faces that move or stretch, and of no others.
  static HRESULT ResizeBox(KIVISpecObject* box, const double size[3]);
};
