#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The kinds of values. The numbers are stored in files.
enum TCKind {
  tk_double = 7,
  tk_boolean = 8,
  tk_string = 18,
  tk_component = 23,   ///< A feature that is pointed at, of any document.
  tk_external = 24,    ///< Any linkable object, kept as a link that is readable without loading.
  tk_list = 25,        ///< A list of one of the other kinds.
  tk_specobject = 26,  ///< A feature that is owned: it has the holder as father and goes with it.
  tk_integer = 28,
  tk_techno = 29  ///< The text of a techno path.
};

/// The quality of an attribute tells programs whether it takes part in updates. The feature store
/// keeps it, and does not act on it.
enum KIVAttrInOut {
  KIVAttrIn = 0,  ///< The attribute takes no part in updates.
  KIVAttrOut = 1  ///< It takes part in them.
};

/// Names one attribute of a start-up, for its sub-types and all their features in every document.
/// Keys are borrowed, live until the process ends and are compared by address. Equal names in
/// unrelated start-ups are different keys.
KIV_INTERFACE(KIVISpecAttrKey, "")
class KIVISpecAttrKey : public virtual KIVBaseUnknown {
 public:
  virtual const char* GetName() = 0;
  /// A TCKind.
  virtual int GetType() = 0;
  /// The TCKind of the elements; 0 when the attribute is no list.
  virtual int GetListType() = 0;
};
