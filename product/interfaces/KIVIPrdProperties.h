#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIParmPublisher)

/// The properties of a product. An instance reads those of its reference, but only the reference
/// can set them: on an instance these setters fail. All changes are undoable.
KIV_INTERFACE(KIVIPrdProperties, "")
class KIVIPrdProperties : public virtual KIVBaseUnknown {
 public:
  // Of the reference

  /// The part number. E_FAIL when it is empty.
  virtual HRESULT GetPartNumber(KIVUnicodeString& text) = 0;

  /// Changes the part number. E_FAIL for an empty text or one with "!" or ":", and for a number
  /// that is taken.
  virtual HRESULT SetPartNumber(const KIVUnicodeString& text) = 0;

  /// S_OK when the product may take this part number.
  virtual HRESULT CheckPartNumber(const KIVUnicodeString& text) = 0;

  virtual HRESULT GetRevision(KIVUnicodeString& text) = 0;
  virtual HRESULT SetRevision(const KIVUnicodeString& text) = 0;

  /// Whether the product is made or bought. E_FAIL, and "unknown", when this was never set.
  virtual HRESULT GetSource(KivProductSource& source) = 0;
  virtual HRESULT SetSource(KivProductSource source) = 0;

  virtual HRESULT GetDefinition(KIVUnicodeString& text) = 0;
  virtual HRESULT SetDefinition(const KIVUnicodeString& text) = 0;
  virtual HRESULT GetNomenclature(KIVUnicodeString& text) = 0;
  virtual HRESULT SetNomenclature(const KIVUnicodeString& text) = 0;
  virtual HRESULT GetDescriptionRef(KIVUnicodeString& text) = 0;
  virtual HRESULT SetDescriptionRef(const KIVUnicodeString& text) = 0;

  // Of the instance

  /// The instance name; on a reference, the part number.
  virtual HRESULT GetInstanceName(KIVUnicodeString& text) = 0;

  /// Renames a direct component of a reference. Refuses an empty name, "!" and ":", but not a name
  /// that is taken: call CheckInstanceName first. Paths through the component keep its former name,
  /// by which they find it only if the assembly was saved before. KIVIAProduct::SetName gives them
  /// the new name.
  virtual HRESULT SetInstanceName(const KIVUnicodeString& text) = 0;

  /// S_OK when no other component of the father has the name. On a reference, does the same as
  /// CheckPartNumber.
  virtual HRESULT CheckInstanceName(const KIVUnicodeString& text) = 0;

  virtual HRESULT GetDescriptionInst(KIVUnicodeString& text) = 0;
  virtual HRESULT SetDescriptionInst(const KIVUnicodeString& text) = 0;

  // Others

  /// The set of the user's own properties; the caller releases it. E_FAIL when there is none; with
  /// `create` the reference makes one. A new property comes from the KIVICkeParmFactory of the
  /// set's container and is appended to the set.
  virtual HRESULT GetUserProperties(KIVIParmPublisher*& publisher, unsigned char create) = 0;

  /// The parameters of the properties with these display names. With `userOnly`, only properties
  /// that the user has added.
  virtual HRESULT FilterPropertiesByName(const KIVListValKIVUnicodeString& names,
                                         KIVListValKIVBaseUnknown_var& properties,
                                         unsigned char userOnly) = 0;

  /// Whether an instance counts in the bill of materials.
  virtual HRESULT GetActivateBOM(unsigned char& flag) = 0;
  virtual HRESULT SetActivateBOM(unsigned char flag) = 0;
};
