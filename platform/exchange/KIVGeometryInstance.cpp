/*
 * Pairs a geometry element with a transformation, both fixed at construction. GetInstance checks
 * the element before it builds the pair, and the methods rely on that check.
 */
#include "platform/exchange/KIVIAccessReferenceObject.h"

#include "platform/math/KIVMathTransformation.h"

class KIVGeometryInstance final : public KIVIAccessReferenceObject {
  KIV_CLASS(KIVGeometryInstance)

 public:
  KIVGeometryInstance(KIVBaseUnknown* geometry, const KIVMathTransformation& transformation)
      : m_geometry(geometry), m_transformation(transformation) {}

  // Follows the element: once that reports null, so does this object, and GetReferenceObject then
  // fails.
  int IsNull() const override { return m_geometry->IsNull(); }

  HRESULT GetReferenceObject(KIVBaseUnknown_var& object) override {
    object = IsNull() ? nullptr : m_geometry;
    return object ? S_OK : E_FAIL;
  }

  KIVMathTransformation GetTransformation() override { return m_transformation; }

 private:
  const KIVBaseUnknown_var m_geometry;
  const KIVMathTransformation m_transformation;
};

KIV_DEFINE_CLASS(KIVGeometryInstance, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAccessReferenceObject, KIVGeometryInstance)

KIVBaseUnknown_var GetInstance(KIVBaseUnknown* geometry,
                               const KIVMathTransformation& transformation) {
  // The null test comes first because IsAKindOf is called through the pointer. It also lets IsNull
  // use m_geometry without a test.
  if (!geometry || !geometry->IsAKindOf("KIVGeometry")) return {};
  return KIVNew<KIVGeometryInstance>(geometry, transformation);
}
