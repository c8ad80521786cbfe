#pragma once

#include "platform/knowledge/KIVIValue.h"

KIV_DECLARE(KIVICkeType)
KIV_DECLARE(KIVIParmPublisher)

/// A named value of some type. It is *bound* (its value is an attribute of a feature, see
/// `KIVCke::GetParm`), *stored* (a feature of its own in a container) or *volatile* (in memory
/// only). Every parameter also answers `KIVIParmEvents`, `KIVILinkableObject` and `KIVISpecObject`:
/// the last gives name, father and container, and an update stamp that grows when the value
/// changes.
KIV_INTERFACE(KIVICkeParm, "", KIVIValue)
class KIVICkeParm : public virtual KIVIValue {
 public:
  /// The name. That of a bound parameter is the name of its attribute.
  virtual KIVUnicodeString Name() = 0;
  /// The path of names from `publisher` down to the parameter, without the publisher's own name,
  /// joined by "\". A name with other characters than letters, digits, "_" and "." is put in back
  /// quotes: Set\`Unit cost`.
  virtual KIVUnicodeString RelativeName(const KIVIParmPublisher_var& publisher) = 0;
  virtual KIVICkeType_var Type() = 0;
  /// The parameter itself; empty while it has no value.
  virtual KIVIValue_var Value() = 0;

  /// Each Valuate writes the value and then raises the value event. Undoable, unless the parameter
  /// is volatile. E_FAIL, and no change, when the type cannot hold the value. A number or Boolean
  /// accepts a text in the form that `AsString` gives.
  virtual HRESULT Valuate(const KIVUnicodeString& text) = 0;
  virtual HRESULT Valuate(int value) = 0;
  virtual HRESULT Valuate(double value) = 0;
  virtual HRESULT Valuate(const KIVIValue_var& value) = 0;
  /// Call this before a new value is given. The parameters of this library need no such call.
  virtual void PrepareValuation() = 0;

  /// A hint for editors, kept in this object and not stored: 3 for a property of a reference, 1 for
  /// an instance name.
  virtual void SetAccessMode(int mode) = 0;
  virtual int GetAccessMode() = 0;
  /// The feature that computes the value, such as a relation; empty when there is none. Callers
  /// don't change the value of a parameter with a driver.
  virtual KIVBaseUnknown_var Driver() = 0;
  /// Sets the driver; an empty handle takes it away. Stored and undoable, as the value is. E_FAIL
  /// when `driver` is no feature.
  virtual HRESULT SetDriver(const KIVBaseUnknown_var& driver) = 0;
};
