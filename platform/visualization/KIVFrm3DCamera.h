/*
 * Holds a named point of view as origin, target and up vector. Only the constructor knows a line
 * of sight; afterwards origin and target are set separately, and moving one leaves the other in
 * place.
 */
#pragma once

#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVICamera.h"

KIV_DECLARE(KIVFrm3DCamera)

/// A camera that looks at a target along a line of sight.
class KIVFrm3DCamera : public KIVICamera {
  KIV_CLASS(KIVFrm3DCamera)

 public:
  // The origin lies one sight vector before the target: target (10,0,0) and sight (4,0,0) give
  // (6,0,0).
  KIVFrm3DCamera(const KIVString& name, const KIVMathVector& target, const KIVMathVector& sight,
                 const KIVMathVector& up)
      : m_name(name), m_origin(target - sight), m_target(target), m_up(up) {}

  const KIVString& GetName() const override { return m_name; }
  void SetOrigin(const KIVMathVector& origin) { m_origin = origin; }
  const KIVMathVector& GetOrigin() const { return m_origin; }
  void SetTarget(const KIVMathVector& target) { m_target = target; }
  const KIVMathVector& GetTarget() const { return m_target; }
  const KIVMathVector& GetUp() const { return m_up; }
  void SetType(int type) { m_type = type; }
  int GetType() const { return m_type; }

 private:
  KIVString m_name;
  KIVMathVector m_origin, m_target, m_up;
  int m_type = 0;
};
