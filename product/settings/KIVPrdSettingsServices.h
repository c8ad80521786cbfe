#pragma once

#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

enum PrdFormatItemKind {
  PrdFormatText = 0,        ///< shown as it is
  PrdFormatProperty = 1,    ///< the name of a property
  PrdFormatAlternative = 2  ///< a property too; when it has a value, the next one is left out
};

/// The customized node texts of the tree, parsed into items and their PrdFormatItemKind.
///
/// In a format such as "#PN# (#IN#) #@Mass@#", a code between "#" signs stands for a standard
/// property, and "#@name@#" for a user's. With the variable "PS_Node_Customization" set, the first
/// "#@name@/" becomes a PrdFormatAlternative. Malformed codes stay text; an empty format gives the
/// standard one. Each format is parsed once: after the user changed one, call its Initialize
/// operation.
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
