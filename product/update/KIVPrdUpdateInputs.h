#pragma once

#include <optional>

#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdUpdateInputs)

/// The features that a product has registered as inputs of its update. This is an extension of its
/// own, so most products of a large assembly do without: a product gets it when it is updated, when
/// it is asked whether it is up to date, or when it gets an update link (KIVPrdUpdateServices).
class KIVPrdUpdateInputs final : public KIVAsmPartUpdtCalls {
  KIV_CLASS(KIVPrdUpdateInputs)

 public:
  /// The inputs of the product. Finds and registers those that are loaded.
  static KIVPrdUpdateInputs_var Of(const KIVIProduct_var& product);

  void SetFollowingItsRef(bool follow) override;
  void GetFollowingItsRef(bool& follows) override { follows = m_isFollowing; }
  void FollowItsRef(bool isReferenceUpToDate) override;
  bool NeedToFollowItsRef(std::optional<bool> isFatherSoft = {}) override;
  void ReinitModelForIsUpToDate() override;
  void ReinitAtNextTest() override { m_isComplete = false; }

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
  template <class Condition>
  bool DropShapesIf(Condition isStale);
  bool FindsReference();
  void StrongAddINObject(const KIVISpecObject_var& input, bool isUpToDate);

  KIVISpecObject_var m_reference;
  /// The update stamp that the reference had when this product stopped going out of date with it.
  std::optional<int> m_lastSeenStamp;
  KIVListValKIVISpecObject_var m_shapes;
  bool m_isComplete = false;
  bool m_isFollowing = false;
};
