#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// Operations on the properties of products that other folders of the module call.
struct KIVEPrdBasePropertiesCalls {
  /// Adds a property editor to those that products offer, unless it is there already.
  static void AddEditorToList(const KIVString& editorName);

  /// Logs the change of an attribute for each instance shown, when the product's document lives in
  /// the data-management system. S_OK when it does not.
  static HRESULT CheckAndLogAttModifForTorvelQ9(const KIVIProduct_var& product,
                                                const KIVUnicodeString& attribute,
                                                KIVPDMModType type);

  /// Whether the last call of CheckPartNumber was for a reference that is not the root of its
  /// document.
  static unsigned char IsActiveObjectComponent();
  static void Unset_IsComponent();
};
