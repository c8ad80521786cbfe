#pragma once

#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// The customized node texts of the tree, such as "#PN# (#IN#)", parsed into items with their
/// kinds: 0 literal text, 1 a property, 2 a property with the alternative marker. Each format is
/// parsed once; after the user changed one, call its Initialize operation.
class KIVPrdSettingsServices {
 public:
  static HRESULT GetListsDisplayFormatForPrdRef(KIVListValKIVUnicodeString& items,
                                                KIVRawCollint& kinds);
  static HRESULT InitializeListsDisplayFormatForPrdRef();
  static HRESULT GetListsDisplayFormatForInstRefLoad(KIVListValKIVUnicodeString& items,
                                                     KIVRawCollint& kinds);
  static HRESULT InitializeListsDisplayFormatForInstRefLoad();
  static HRESULT GetListsDisplayFormatForInstRefUnload(KIVListValKIVUnicodeString& items,
                                                       KIVRawCollint& kinds);
  static HRESULT InitializeListsDisplayFormatForInstRefUnload();
};
