#pragma once

#include "platform/feature/KIVISpecObject.h"

/// The attributes of one feature.
///
/// A value is the feature's own, else that of its reference, else the catalog's default. Through an
/// instance an owned attribute shows a *copy* of each element of the reference, then the elements
/// of its own. A pointer at the reference, or at something below it, is *re-aimed*: read through
/// the instance, it leads to the instance, or to its copy of that.
///
/// Positions count from 1. Position 0 is the single value; on a list it reads nothing and writes at
/// the end. On a single value every position means the value.
///
/// Every write is undoable, stamps the feature and marks its document as changed. A refused one (no
/// such attribute, wrong kind, position out of range, null feature) answers E_FAIL and changes
/// nothing. A null key is a missing attribute. Nothing here throws.
KIV_INTERFACE(KIVISpecAttrAccess, "")
class KIVISpecAttrAccess : public virtual KIVBaseUnknown {
 public:
  /// The key of that name; null when the feature lacks the attribute. A start-up also gives its
  /// optional ones.
  virtual KIVISpecAttrKey* GetAttrKey(const KIVUnicodeString& name) = 0;
  /// The attribute of that name; empty when the feature lacks it.
  virtual KIVISpecAttribute_var GetAttribute(const KIVUnicodeString& name) = 0;
  /// Whether the start-up declares the attribute, or it was added to the feature or to one that
  /// this was made from.
  virtual int HasAttribute(KIVISpecAttrKey* key) = 0;
  /// Whether there is a value: own, inherited or default. A list needs an entry. A pointer at a
  /// removed feature is no value, one at an unloaded feature is.
  virtual int HasValue(KIVISpecAttrKey* key) = 0;
  /// Takes the value away, and hides the inherited one. Owned features are deleted.
  virtual HRESULT Unset(KIVISpecAttrKey* key) = 0;
  /// The number of entries, null ones included; 1 for a single attribute with a value. Makes no
  /// copy.
  virtual int GetListSize(KIVISpecAttrKey* key) = 0;

  // Objects

  /// The feature at that position. Empty past the end, for a null entry, and for what cannot be
  /// loaded. Read mode 2 (IN_SESSION) loads nothing.
  virtual KIVISpecObject_var GetSpecObject(KIVISpecAttrKey* key, int position = 0,
                                           int readMode = 0) = 0;
  /// As GetSpecObject, for objects that need not be features.
  virtual KIVBaseUnknown_var GetObject(KIVISpecAttrKey* key, int position = 0,
                                       int readMode = 0) = 0;
  /// Writes the object at the position: 0 sets the single value or appends, 1 to n replaces, n + 1
  /// appends. A null object gives no value, or a null entry in a list that points. An owned
  /// attribute takes a feature of its own document away from the former owner, and deletes the one
  /// that it replaces.
  virtual HRESULT SetSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object, int position = 0,
                                int = 0, int = 0) = 0;
  /// Puts the object at the end of the list. But if this feature is an instance, and the object was
  /// made from an element of the same list of its reference, the object becomes the copy of that
  /// element.
  virtual HRESULT AppendSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object) = 0;
  /// Inserts the feature, which then has this position, 1 to n. One that is in the list already
  /// moves there. The copies that an instance shows keep the order of the reference, before its own
  /// elements.
  virtual HRESULT InsertSpecObject(KIVISpecAttrKey* key, KIVISpecObject* object, int position) = 0;
  /// The position of the object; 0 when absent. Does not search the list.
  virtual int GetPosition(KIVISpecAttrKey* key, KIVBaseUnknown* object) = 0;
  /// Removes the entry at the position; later ones move up. An owned feature is deleted. Does
  /// nothing beyond the end.
  virtual HRESULT RemoveElement(KIVISpecAttrKey* key, int position) = 0;
  /// Removes the first entry that is this object; does nothing when there is none.
  virtual HRESULT RemoveSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object) = 0;
  virtual HRESULT RemoveAll(KIVISpecAttrKey* key) = 0;
  /// Takes null entries and broken features out of the list, and answers how many.
  virtual int RemoveDeadValues(KIVISpecAttrKey* key) = 0;
  /// Forgets that the entry's document was looked for in vain: the next read tries again.
  virtual HRESULT UnbindValue(KIVISpecAttrKey* key, KIVISpecObject* value) = 0;
  /// The entries that answer the interface, in order: a new list, or null when there are none.
  virtual KIVListValKIVBaseUnknown_var* ListValues(KIVISpecAttrKey* key,
                                                   const char* interfaceName = nullptr) = 0;
  /// The features of all documents that point at this one and answer the interface: a new list in
  /// the order of their pointing, or null. With `through`, only those that point through that
  /// attribute. Includes the copies that inherit a pointer which, in their place, leads to this
  /// feature. With a key of plain values: the features that have this attribute as input
  /// (KIVSpecAddINAttribute).
  virtual KIVListValKIVBaseUnknown_var* ListPointingObjects(const char* interfaceName,
                                                            KIVISpecAttrKey* through = nullptr,
                                                            int = 0) = 0;

  // Plain values. Without a value: the empty text, 0 or null.

  /// The text at that position, also that of a techno path.
  virtual KIVUnicodeString GetString(KIVISpecAttrKey* key, int position = 0) = 0;
  virtual HRESULT SetString(KIVISpecAttrKey* key, const KIVUnicodeString& value,
                            int position = 0) = 0;
  HRESULT AppendString(KIVISpecAttrKey* key, const KIVUnicodeString& value) {
    return SetString(key, value, 0);
  }
  virtual int GetInteger(KIVISpecAttrKey* key, int position = 0) = 0;
  virtual HRESULT SetInteger(KIVISpecAttrKey* key, int value, int position = 0) = 0;
  virtual unsigned char GetBoolean(KIVISpecAttrKey* key) = 0;
  virtual HRESULT SetBoolean(KIVISpecAttrKey* key, unsigned char value) = 0;
  virtual double GetDouble(KIVISpecAttrKey* key, int position = 0) = 0;
  virtual HRESULT SetDouble(KIVISpecAttrKey* key, double value, int position = 0) = 0;
  /// Fills at most `size` values and answers how many there are. Allocates nothing.
  virtual int GetDoubles(KIVISpecAttrKey* key, double* values, int size) = 0;
  /// A new list.
  virtual KIVRawColldouble* GetDoubleList(KIVISpecAttrKey* key) = 0;
  virtual HRESULT SetDoubleList(KIVISpecAttrKey* key, const double* values, int count) = 0;
  HRESULT SetDoubleList(KIVISpecAttrKey* key, const KIVRawColldouble* values) {
    return values ? SetDoubleList(key, values->begin(), values->Size()) : E_FAIL;
  }
  /// A new list.
  virtual KIVRawCollint* GetIntegerList(KIVISpecAttrKey* key) = 0;
  virtual HRESULT SetIntegerList(KIVISpecAttrKey* key, const KIVRawCollint* values) = 0;
  /// The stored link of an entry that points. GetLink and SetLink load nothing.
  virtual _SEQUENCE_octet GetLink(KIVISpecAttrKey* key, int position = 0) = 0;
  virtual HRESULT SetLink(KIVISpecAttrKey* key, const _SEQUENCE_octet& link, int position = 0) = 0;

  // The attributes themselves

  /// New lists, never null for a live feature: in the order of the catalog, super types first,
  /// then the added ones.
  virtual KIVListValKIVISpecAttrKey_var* ListAttrKeys() = 0;
  virtual KIVListValKIVUnicodeString* ListAttrNames() = 0;
  /// A KIVAttrInOut.
  virtual int GetQuality(KIVISpecAttrKey* key) = 0;
  virtual HRESULT SetQuality(KIVISpecAttrKey* key, int quality) = 0;
  /// See KIVISpecAttribute::GetStamp.
  virtual int GetAttrTimeStamp(KIVISpecAttrKey* key) = 0;

  // Announcements: harmless at any time

  /// Does nothing: every write announces itself.
  virtual HRESULT NotifyChange(KIVISpecAttrKey* key, int = 0) = 0;
  /// Synchronizes these attributes (null: all) of the instances that got this feature as their new
  /// reference, and that still show the elements of the former one (see
  /// KIVSpecObjServices::PlugInstanceToReference).
  virtual HRESULT NotifyListChange(const KIVListValKIVISpecAttrKey_var* keys, int = 0) = 0;
  /// Changes nothing, since what a feature shows in an owned attribute is its own already. S_OK
  /// when the feature has that owned attribute.
  virtual HRESULT InstanciateLocally(KIVISpecAttrKey* key) = 0;
  /// Brings these attributes (null: all) of this feature and of its instances in step with their
  /// references. A copy that was removed from an instance comes back if the reference still has its
  /// element. Mostly there is nothing to do; see KIVSpecSynchronization.h.
  virtual HRESULT SynchronizeKeys(const KIVListValKIVISpecAttrKey_var* keys) = 0;
};
