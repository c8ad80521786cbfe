#pragma once

// Small services for other modules, in plain types.

#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVPrsContextualLinkServices {
 public:
  /// Appends the direct components whose first context cannot be found.
  static HRESULT GetBrokenContextualLinks(const KIVIProduct_var& product,
                                          KIVListValKIVBaseUnknown_var& links);
};

/// Questions about a contextual input; E_FAIL for any other object.
class KIVPrsInputServices {
 public:
  /// What the input depends on, in a new list: see KIVIPrsLateDependencies.
  static HRESULT GetInputModifiers(KIVBaseUnknown* input, KIVListValKIVBaseUnknown_var*& modifiers,
                                   KIVBaseUnknown_var& relay, int& index);

  /// S_OK or S_FALSE.
  static HRESULT IsInputUpToDate(KIVBaseUnknown* input);
};

/// The work mode of a product as a number. E_FAIL for an empty handle.
class KIVPrsWorkModeServices {
 public:
  enum WorkMode : int { VisuMode = 0, ProdMode = 1, BRepMode = 2, EditMode = 3 };
  static HRESULT GetWorkMode(const KIVIProduct_var& product, WorkMode& mode);
  static HRESULT SetWorkMode(const KIVIProduct_var& product, WorkMode mode);
};

/// Places a product without counting that as a move of the user's.
class KIVSetPositionForOpen {
 public:
  /// KIVIMovable::SetPosition, with no initial position recorded.
  static HRESULT SetPositionForOpen(const KIVIMovable_var& movable,
                                    const KIVMathTransformation& position,
                                    const KIVIMovable_var& context,
                                    const KIVRepMode& mode = KIVRep3D, unsigned char flag = 1);

  /// Raised during that call.
  static unsigned char GetPositionForOpenFlag();
  static int SetPositionForOpenFlag(unsigned char on);
};
