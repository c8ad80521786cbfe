#pragma once

#include "platform/knowledge/KIVIValue.h"

KIV_DECLARE(KIVICkeType)
KIV_DECLARE(KIVIParmPublisher)

/// A named, typed value. It is *bound* (a view of a feature's attribute, `KIVCke::GetParm`),
/// *stored* (a feature of its own in a container) or *volatile* (in memory only). Every parameter
/// also answers `KIVIParmEvents`, `KIVISpecObject` (name, father, container, an update stamp that
/// follows the value) and `KIVILinkableObject`.
KIV_INTERFACE(KIVICkeParm, "", KIVIValue)
class KIVICkeParm : public virtual KIVIValue {
 public:
  /// Of a bound parameter: the name of its attribute.
  virtual KIVUnicodeString Name() = 0;
  /// The names from below the publisher down to the parameter, joined by "\". A part with more
  /// than letters, digits, "_" and "." stands in back quotes: Set\`Unit cost`.
  virtual KIVUnicodeString RelativeName(const KIVIParmPublisher_var& publisher) = 0;
  virtual KIVICkeType_var Type() = 0;
  /// The parameter itself, or empty while it is unset.
  virtual KIVIValue_var Value() = 0;

  /// These four write the value (undoably, unless the parameter is volatile) and then raise the
  /// value event. E_FAIL and no change when the type cannot hold it. A number or Boolean takes
  /// a text in the form that `AsString` gives.
  virtual HRESULT Valuate(const KIVUnicodeString& text) = 0;
  virtual HRESULT Valuate(int value) = 0;
  virtual HRESULT Valuate(double value) = 0;
  virtual HRESULT Valuate(const KIVIValue_var& value) = 0;
  /// Announces a new value. Parameters here need no preparation.
  virtual void PrepareValuation() = 0;

  /// A hint for editors, kept with this object: 3 a property of a reference, 1 an instance name.
  virtual void SetAccessMode(int mode) = 0;
  virtual int GetAccessMode() = 0;
  /// The feature that drives the value (a relation), or empty. Callers leave a driven parameter
  /// alone.
  virtual KIVBaseUnknown_var Driver() = 0;
  /// Empty: nothing drives it. Stored and undoable like the value. E_FAIL for what is no feature.
  virtual HRESULT SetDriver(const KIVBaseUnknown_var& driver) = 0;
};
