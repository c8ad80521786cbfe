#pragma once

#include "platform/tree/KIVIGraphNode.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/model/KIVPrdProviderFunctorBase.h"

/// Sets the icon and masks that providers have for the object of a node.
class PrdIconCollector final : public KIVPrdProviderFunctorBase {
 public:
  /// `hasIcon` becomes 1 when a provider gives an icon.
  PrdIconCollector(KIVBaseUnknown* object, const KIVIGraphNode_var& node, int* hasIcon);

  HRESULT operator()(KIVBaseUnknown* provider) override;

 private:
  void AddIcon(KIVIIconProvider& icons);
  void AddMasks(KIVIIconProvider& icons);

  KIVBaseUnknown* const m_object;
  const KIVIGraphNode_var m_node;
  int* const m_hasIcon;
};
