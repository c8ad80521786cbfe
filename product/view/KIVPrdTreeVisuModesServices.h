#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// The filter that hides broken or unopened products in the tree.
class KIVPrdTreeVisuModesServices {
 public:
  /// Whether the filter is offered; while it is not, everything is shown.
  static unsigned char GetCommandHeaderVisibility();
  static void SetCommandHeaderVisibility(unsigned char on);

  /// The criterion by which the tree hides products: a PrdTreeFilter.
  static int GetPrefSettingForTreeVisuModes();

  /// Stores the criterion, given by its name; an unknown name shows everything.
  static void SetPrefSettingForTreeVisuModes(const char* text);

  /// True when the criterion that was set last was in force already.
  static unsigned char IsRepeating();

  /// True when the criterion hides broken products.
  static unsigned char HideBrokenLinksPanel();

  /// True when the tree shows the product.
  static unsigned char GetVisuStatus(KIVIProduct_var product);

  static unsigned char IsBroken(KIVIProduct_var product);
};

/// KIVPrdTreeVisuModesServices::GetCommandHeaderVisibility as a free function.
unsigned char EnableTreeVisuModesCommands_PS();

/// Collects, below a reference product, the broken components and those without a reference.
void PrdCollectBrokenChildren(KIVIProduct_var product, KIVListValKIVBaseUnknown_var& broken,
                              KIVListValKIVBaseUnknown_var& withoutReference,
                              KIVListValKIVBaseUnknown_var& referencesMet);
