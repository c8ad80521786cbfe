#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIInstanceListener)

/// A type of the dictionary. It also answers `KIVICkeType`, `KIVIAttributesDescription` (inherited
/// attributes first) and `KIVIListenedType`.
KIV_INTERFACE(KIVIType, "")
class KIVIType : public virtual KIVBaseUnknown {
 public:
  /// The internal name: "Part".
  virtual KIVUnicodeString Name() = 0;
  /// The name shown to the user.
  virtual KIVUnicodeString NLSName() = 0;
  /// The super type, borrowed; null when there is none.
  virtual KIVIType* SuperType() = 0;
};

struct KIVCkeContext {
  /// `DimensionType`: the type has a unit and answers `KIVICkeMagnitude`.
  enum Kind { DimensionType };
};

/// The type of a parameter. A type holds the same kind of values as its super type; one without a
/// super type holds objects.
KIV_INTERFACE(KIVICkeType, "", KIVIType)
class KIVICkeType : public virtual KIVIType {
 public:
  virtual int IsKindOf(KIVCkeContext::Kind kind) = 0;
};

/// Answered by the types below "Enumere", whose parameters hold one text out of a list.
KIV_INTERFACE(KIVIEnumereType, "")
class KIVIEnumereType : public virtual KIVBaseUnknown {
 public:
  virtual void SetValues(const KIVListValKIVUnicodeString& values) = 0;
  virtual KIVListValKIVUnicodeString GetValues() = 0;
  /// The message catalog that the texts come from.
  virtual void SetCatalogName(const KIVUnicodeString& catalog) = 0;
  virtual KIVUnicodeString GetCatalogName() = 0;
};

KIV_INTERFACE(KIVIListenedType, "")
class KIVIListenedType : public virtual KIVBaseUnknown {
 public:
  /// Adds a listener that hears every instance of this type and of the types below it. The type
  /// holds a reference on it. E_POINTER for null.
  virtual HRESULT AddInstanceListener(KIVIInstanceListener* listener) = 0;
};
