#pragma once

// Questions that other modules ask about design in context, in plain types.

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
  /// Answers the modifiers of the input, in a new list, and its relay. What these are is told at
  /// KIVIPrsLateDependencies.
  static HRESULT GetInputModifiers(KIVBaseUnknown* input, KIVListValKIVBaseUnknown_var*& modifiers,
                                   KIVBaseUnknown_var& relay, int& index);

  /// S_OK when the input is known to be up to date, otherwise S_FALSE.
  static HRESULT IsInputUpToDate(KIVBaseUnknown* input);
};
