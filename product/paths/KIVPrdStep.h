#pragma once

#include <string_view>

#include "platform/techno/KIVTechnoRootExt.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"

/// Base of the steps of this folder.
class KIVPrdStep : public KIVTechnoRootExt {
  KIV_CLASS(KIVPrdStep)

 public:
  HRESULT GetProtocol(KIVWChar** protocol) override;

 protected:
  /// Whether the path that is being followed has reached this product from its father. Otherwise it
  /// starts here, and contains the names that the reference uses.
  static bool ComesFromAbove() { return ComesFrom(IID_KIVITechnoLinkableComponents); }

  /// Ends a `GetName`: hands out a copy of the name, and answers S_OK.
  static HRESULT HandOutName(std::u16string_view name, KIVWChar** out);
  /// Raises a fatal error with this text when `out` is null, which is a fault of the caller.
  static void RequireOut(KIVWChar** out, const char* text = "AssertionFailed:oName != NULL");
};

/// The name in paths of the product at which a path starts.
inline constexpr KIVWChar kPrdProductName[] = u"Product";
/// The name of a representation's only shape.
inline constexpr KIVWChar kPrdShapeName[] = u"Shape";
/// The name of the virtual connector whose target is the product itself.
inline constexpr KIVWChar kPrdProductConnectorName[] = u"__";
