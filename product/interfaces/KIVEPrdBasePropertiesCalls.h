#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// What the properties of products offer to the rest of the module.
struct KIVEPrdBasePropertiesCalls {
  /// Adds a property editor, once, to those that products offer.
  static void AddEditorToList(const KIVString& editorName);

  /// Logs the change of an attribute for each instance shown, when the product's document lives in
  /// the data-management system. S_OK when it does not.
  static HRESULT CheckAndLogAttModifForTorvelQ9(const KIVIProduct_var& product,
                                                const KIVUnicodeString& attribute,
                                                KIVPDMModType type);

  /// Whether the last CheckPartNumber was about a reference that is not the root of its document.
  static unsigned char IsActiveObjectComponent();
  static void Unset_IsComponent();
};
