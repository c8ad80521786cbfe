#include "platform/exchange/KIVIAccessReferenceObject.h"

#include "platform/math/KIVMathTransformation.h"

class KIVGeometryInstance final : public KIVIAccessReferenceObject {
  KIV_CLASS(KIVGeometryInstance)

 public:
  KIVGeometryInstance(KIVBaseUnknown* geometry, const KIVMathTransformation& transformation)
      : geometry_(geometry), transformation_(transformation) {}

  int IsNull() const override { return geometry_->IsNull(); }

  HRESULT GetReferenceObject(KIVBaseUnknown_var& object) override {
    object = IsNull() ? nullptr : geometry_;
    return object ? S_OK : E_FAIL;
  }

  KIVMathTransformation GetTransformation() override { return transformation_; }

 private:
  const KIVBaseUnknown_var geometry_;
  const KIVMathTransformation transformation_;
};

KIV_DEFINE_CLASS(KIVGeometryInstance, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAccessReferenceObject, KIVGeometryInstance)

KIVBaseUnknown_var GetInstance(KIVBaseUnknown* geometry,
                               const KIVMathTransformation& transformation) {
  if (!geometry || !geometry->IsAKindOf("KIVGeometry")) return {};
  return KIVNew<KIVGeometryInstance>(geometry, transformation);
}
