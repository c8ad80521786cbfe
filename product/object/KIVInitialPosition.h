#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVIInitialPosition.h"

/// The position of a product before its first move. All products that can move have one. So the
/// extension that moves a product derives from this class, which saves an object for each. For this
/// folder alone.
class KIVInitialPosition : public KIVIInitialPosition {
  KIV_CLASS(KIVInitialPosition)

 public:
  using Coefficients = std::array<double, KIVMathTransformation::kCoefficients>;

  HRESULT Store(double* coefficients) override;
  HRESULT Retrieve(double* coefficients) override;
  HRESULT HasMoved(int& moved) override;
  HRESULT Delete() override;
  HRESULT Reserved4() override { return E_FAIL; }
  HRESULT Reserved5() override { return E_FAIL; }

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  friend class KIVRecordedObjects;

  std::unique_ptr<Coefficients> m_position;  ///< Null for the identity, where new components start.
  std::uint32_t m_recordedIn = 0;  ///< The number of a KIVRecordedObjects that holds the product.
  bool m_isStored = false;
};
