#pragma once

#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVILinkableObject)

/// A bag of representations. The name "Default" stands for the default one. Lists are new.
///
/// A product answers every operation, for its main bag. A bag feature answers GetVersion and what
/// can be done with its stored data alone (look-ups, SetDefaultRep, RemoveShape), asks its product
/// what is active, and refuses the rest with E_FAIL.
KIV_INTERFACE(KIVIProductRep, "")
class KIVIProductRep : public virtual KIVBaseUnknown {
 public:
  /// The version of the bag: 3, or 2 for older data that must be converted before it is changed.
  virtual int GetVersion() = 0;
  /// Adds a stored link to the representation of that name, which is made when missing.
  virtual HRESULT AddShape(const _SEQUENCE_octet& link, const KIVUnicodeString& name) = 0;
  /// Adds an object or a file to the representation of that name, which is made when missing; see
  /// KIVIPrsRep::AddShape. Without `force`, fails when the representation exists.
  virtual HRESULT AddShape(KIVILinkableObject_var& shape, const KIVUnicodeString& type,
                           const KIVUnicodeString& path, const KIVUnicodeString& name,
                           unsigned char force) = 0;
  /// Removes the whole representation; the first remaining one replaces a removed default.
  virtual HRESULT RemoveShape(const KIVUnicodeString& name) = 0;
  /// The position of the representation with that name, from 1; 0 when there is none. With
  /// `fallback`, the first representation may stand in when none has that name: for an empty name,
  /// or when it is the only one and has no name itself.
  virtual int GetRep(const KIVUnicodeString& name, KIVIPrdRepresentation_var& representation,
                     unsigned char fallback) = 0;
  virtual HRESULT GetDefaultRep(KIVIPrdRepresentation_var& representation) = 0;
  virtual KIVUnicodeString GetDefaultName() = 0;
  /// Makes the representation of that name the default one; E_FAIL when there is none.
  virtual HRESULT SetDefaultRep(const KIVUnicodeString& name) = 0;
  /// The names, in stored order.
  virtual KIVListValKIVUnicodeString* ListShapeRep() = 0;
  /// Lists the representations; E_FAIL and null when there are none.
  virtual HRESULT GetListOfRep(KIVListValKIVBaseUnknown_var*& representations) = 0;
  /// Makes a representation the one that is shown, for this session. With an empty name, none is.
  virtual HRESULT SetActiveRep(const KIVUnicodeString& name) = 0;
  /// The first shape of the active representation.
  virtual KIVILinkableObject_var GetActiveShapeRep() = 0;
  virtual HRESULT GetActiveRep(KIVIPrdRepresentation_var& representation) = 0;
  virtual KIVUnicodeString GetActiveName() = 0;
  virtual HRESULT Rename(const KIVUnicodeString& oldName, const KIVUnicodeString& newName) = 0;
  /// S_OK when the representation of that name is active, else E_FAIL.
  virtual HRESULT IsActive(const KIVUnicodeString& name) = 0;
  /// S_OK when the product has a representation of that name, else E_FAIL.
  virtual HRESULT IsAssociated(const KIVUnicodeString& name) = 0;
  virtual int GetSize() = 0;
  /// Draws all representations of the product in the given `mode`, a repMode, from now on. `in`,
  /// `out` and `flag` have no effect.
  virtual HRESULT SwapActiveShapeRep(KIVListValKIVBaseUnknown_var*& in,
                                     KIVListValKIVBaseUnknown_var*& out, int mode,
                                     unsigned char flag) = 0;
  virtual HRESULT SwapActiveShapeRep(int mode) = 0;
};
