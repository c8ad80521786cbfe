#pragma once

#include <optional>

#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdUpdateInputs)

/// What a product has registered as inputs of its update. Kept apart from KIVAsmPartUpdt, so that
/// only products that somebody has tested or updated pay for it.
class KIVPrdUpdateInputs final : public KIVAsmPartUpdtCalls {
  KIV_CLASS(KIVPrdUpdateInputs)

 public:
  /// Those of the product, found as far as they are within reach.
  static KIVPrdUpdateInputs_var Of(const KIVIProduct_var& product);

  void SetFollowingItsRef(bool follow) override;
  void GetFollowingItsRef(bool& follows) override { follows = m_isFollowing; }
  void FollowItsRef(bool isReferenceUpToDate) override;
  bool NeedToFollowItsRef(std::optional<bool> isFatherSoft = {}) override;
  void ReinitModelForIsUpToDate() override;
  void ReinitAtNextTest() override { m_isComplete = false; }
  void CleanUp() override;

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  bool IsComplete() const override { return m_isComplete; }

  const KIVISpecObject_var& Reference() const override { return m_reference; }
  bool IsFollowing() const { return m_isFollowing; }

  const KIVListValKIVISpecObject_var& Shapes() const override { return m_shapes; }

 private:
  void InitiateModelForIsUpToDate();
  bool InitiateInstanceForIsUpToDate(const KIVIProduct_var& instance);
  bool InitiateReferenceForIsUpToDate(const KIVIProduct_var& reference);
  void ForgetUnloadedInputs();
  void DropInputs();
  template <class Condition>
  bool DropShapesIf(Condition isStale);
  bool FindsReference();
  void StrongAddINObject(const KIVISpecObject_var& input, bool isUpToDate);

  KIVISpecObject_var m_reference;
  std::optional<int> m_lastSeenStamp;  ///< That of the reference, when this ceased to follow it.
  KIVListValKIVISpecObject_var m_shapes;
  bool m_isComplete = false;
  bool m_isFollowing = false;
};
