/*
 * Builds paths through a product structure, composes the positions along them and finds a product
 * that two paths share. MakePath gives a path that ComputeTransfo and
 * PrdComputeClosestCommonFather can take, but these also accept paths that end in objects other
 * than products. PrdNormalizeMatrix stands apart and cleans the axes of a single transformation.
 */
#include "product/model/PrdGeometry.h"

#include <cmath>

#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

/// The products at the beginning of the path.
KIVListValKIVBaseUnknown_var LeadingProducts(const KIVPathElement& path) {
  KIVListValKIVBaseUnknown_var products;
  for (const KIVBaseUnknown_var& object : path) {
    // Products that come after another kind of object are left out too: product, product, shape,
    // product gives two.
    if (!object->Answers<KIVIProduct>()) break;
    products.Append(object);
  }
  return products;
}

/// The vector with length 1. For the null vector, the x axis.
KIVMathVector Normalized(const KIVMathVector& vector) {
  const double square = vector * vector;
  // A vector that has length 1 already is returned unchanged, without new rounding.
  if (square == 1.0) return vector;
  if (square == 0.0) return {1, 0, 0};
  return vector * (1 / std::sqrt(square));
}

}  // namespace

KIVPathElement* MakePath(const KIVIProduct_var& product) {
  if (!product) return nullptr;
  auto path = KIVNew<KIVPathElement>();
  for (const KIVBaseUnknown_var& ancestor : PrdGetAncestors(product)) {
    path->AddChildElement(ancestor);
  }
  path->AddChildElement(product);
  // The caller takes over the reference and must release it.
  return path.Detach();
}

KIVMathTransformation ComputeTransfo(KIVPathElement* path) {
  KIVMathTransformation composed;
  if (!path) return composed;
  for (const KIVIMovable_var movable : *path) {
    // The child's position stands on the right because it is relative to what lies above it; the
    // order matters once a position contains a rotation. Objects that cannot be moved add nothing.
    if (movable) composed = composed * movable->GetPosition(nullptr);
  }
  return composed;
}

KIVIProduct_var PrdComputeClosestCommonFather(KIVPathElement* firstPath, KIVPathElement* secondPath,
                                              KIVMathTransformation* first,
                                              KIVMathTransformation* second) {
  // The two transformations are left as they were when an argument is null.
  if (!firstPath || !secondPath || !first || !second) return nullptr;
  *first = ComputeTransfo(firstPath);
  *second = ComputeTransfo(secondPath);
  return PrdFindCommonAncestor(LeadingProducts(*firstPath), LeadingProducts(*secondPath));
}

KIVMathTransformation PrdNormalizeMatrix(const KIVMathTransformation& transformation) {
  KIVMath3x3Matrix matrix;
  KIVMathVector x, y, z, translation;
  transformation.GetMatrix(matrix);
  transformation.GetVector(translation);
  matrix.GetColumns(x, y, z);
  // The second axis is rebuilt from z and u, and the third from the first two. With x = (2, 0, 0)
  // and z = (0.1, 0, 1), u is (1, 0, 0), v is (0, 1, 0) and the third axis is (0, 0, 1). Scale and
  // skew are lost, the old y is not used, and the translation stays.
  const KIVMathVector u = Normalized(x);
  const KIVMathVector v = Normalized(z ^ u);
  return {{u, v, Normalized(u ^ v)}, translation};
}
