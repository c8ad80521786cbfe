#pragma once

#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVICamera.h"

KIV_DECLARE(KIVFrm3DCamera)

/// A camera that looks at a target along a line of sight.
class KIVFrm3DCamera : public KIVICamera {
  KIV_CLASS(KIVFrm3DCamera)

 public:
  KIVFrm3DCamera(const KIVString& name, const KIVMathVector& target, const KIVMathVector& sight,
                 const KIVMathVector& up)
      : name_(name), origin_(target - sight), target_(target), up_(up) {}

  const KIVString& GetName() const override { return name_; }
  void SetOrigin(const KIVMathVector& origin) { origin_ = origin; }
  const KIVMathVector& GetOrigin() const { return origin_; }
  void SetTarget(const KIVMathVector& target) { target_ = target; }
  const KIVMathVector& GetTarget() const { return target_; }
  const KIVMathVector& GetUp() const { return up_; }
  void SetType(int type) { type_ = type; }
  int GetType() const { return type_; }

 private:
  KIVString name_;
  KIVMathVector origin_, target_, up_;
  int type_ = 0;
};
