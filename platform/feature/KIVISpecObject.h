#pragma once

#include "platform/feature/KIVISpecAttribute.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVIContainer)

/// A feature: a typed record in a container. It is made from a start-up or from another feature,
/// its *reference*, whose values it shows until it has its own (KIVISpecAttrAccess).
///
/// Every change is undoable unless it says "for the session". A feature that is removed or unloaded
/// answers IsNull; it keeps its name and type, and everything else answers 0, null or E_FAIL.
/// Lists that are returned are new, and null when they would be empty.
KIV_INTERFACE(KIVISpecObject, "")
class KIVISpecObject : public virtual KIVBaseUnknown {
 public:
  // Names and type

  /// The name of the feature, which may be empty. A copy has the name of its element until it is
  /// renamed.
  virtual KIVUnicodeString GetName() = 0;
  virtual HRESULT SetName(const KIVUnicodeString& name) = 0;
  /// The name of the feature, until a display name is set.
  virtual KIVUnicodeString GetDisplayName() = 0;
  virtual void SetDisplayName(const KIVUnicodeString& name) = 0;
  /// The name of the catalog's start-up, which is also the late type: "CONNECTOR".
  virtual KIVUnicodeString GetType() = 0;
  /// The name of the start-up from which the feature's type derives; empty for none.
  virtual KIVUnicodeString GetSuperType() = 0;
  /// Whether `startUp` is the type of the feature, or one from which that type derives.
  virtual int IsSubTypeOf(const KIVUnicodeString& startUp) = 0;

  // Neighbours

  /// What it was made from; of a copy, its element. Empty for a start-up, for a reference product,
  /// and while the reference cannot be loaded. Loads its document when the KIVFlavorParam of this
  /// feature allows that.
  virtual KIVISpecObject_var GetReference() = 0;
  /// The end of the chain of references: a start-up or a reference product, possibly itself. Empty
  /// when the chain breaks off before.
  virtual KIVISpecObject_var GetStartUp() = 0;
  /// The feature that owns it.
  virtual KIVISpecObject_var GetFather() = 0;
  /// The top of the chain of fathers; itself when it has none.
  virtual KIVISpecObject_var GetRootFather() = 0;
  virtual KIVIContainer_var GetFeatContainer() = 0;
  /// Whether its reference is in session or its document can be found. Loads nothing.
  virtual int CanGetReference() = 0;
  /// The stored link to the reference, loaded or not. E_FAIL when there is none.
  virtual HRESULT GetSequenceReference(_SEQUENCE_octet& link) = 0;
  /// Makes the feature an instance of what the link names, without loading that. The type stays.
  virtual HRESULT SetSequenceReference(const _SEQUENCE_octet& link, int = 0) = 0;
  /// Whether its reference lies in another document.
  virtual int SymbolIsExternal(int = 0) = 0;
  /// How many KIVSpecListInstances would give, in constant time.
  virtual int GetNumberOfInstances() = 0;

  // Making and changing

  /// A new feature made from this one, in the container or, without one, in this feature's. It has
  /// no father until an owned attribute takes it. Empty on failure.
  virtual KIVISpecObject_var Instanciate(const KIVUnicodeString& name,
                                         const KIVIContainer_var& container, int = 0) = 0;
  /// Adds an attribute without value, which only this feature and its instances have. If it exists
  /// with the same TCKind, it is returned as it is; the answer is empty if it exists with another.
  /// Names that begin with "$" or "#" are reserved.
  virtual KIVISpecAttribute_var AddAttribute(const KIVUnicodeString& name, int kind,
                                             int quality) = 0;
  /// As the other AddAttribute, but for a list of elements of that TCKind; `list` is tk_list.
  virtual KIVISpecAttribute_var AddAttribute(const KIVUnicodeString& name, int list,
                                             int elementKind, int quality) = 0;
  /// The attribute of that name; empty when the feature lacks it.
  virtual KIVISpecAttribute_var GetAttribute(const KIVUnicodeString& name) = 0;
  /// Takes an added attribute away. Features that it owns go with it, those it points at stay.
  virtual void RemoveAttribute(KIVISpecAttribute* attribute) = 0;

  /// Moves the feature from the attribute `role` of its father to the end of `newRole` of another
  /// feature of the same document. Its identity, its values and the pointers at it stay. Copies do
  /// not move.
  virtual HRESULT ChangeFather(const char* role, KIVISpecObject* newFather,
                               const char* newRole) = 0;
  /// Deletes a feature that this one owns, in whichever attribute; E_FAIL for any other.
  virtual HRESULT RemoveComponent(KIVISpecObject* owned, int mode = 0) = 0;
  /// Mode 0 deletes the feature, with what it owns and its copies. Lists that point at it keep a
  /// null entry; its instances stay, with a reference out of reach. Other modes change nothing.
  virtual void remove(int mode) = 0;
  /// The features that it owns and that answer the interface (null: all).
  virtual KIVListValKIVBaseUnknown_var* ListComponents(const char* interfaceName) = 0;
  /// The features at every level below this one that answer the interface, fathers first.
  virtual KIVListValKIVBaseUnknown_var* ListComponentsTree(const char* interfaceName) = 0;
  /// Calls KIVSpecReset for every attribute.
  virtual void Reset() = 0;

  // Update

  /// Brings the feature up to date: runs Build, and answers its result. After a success the feature
  /// has a new update stamp and sends KIVSpecNewEvents::UpdateStampEvent. Does nothing and answers
  /// 0 when it is up to date or inactive.
  virtual int Update(const KIVBaseUnknown_var& domain = nullptr) = 0;
  /// Whether the feature is not marked as out of date, and no input of it was updated since its own
  /// last update.
  virtual unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) = 0;
  /// 0 marks the feature, and all that have it as an input, as out of date; 1 clears the feature's
  /// own mark. The mark is stored.
  virtual void SetUpToDate(unsigned char upToDate) = 0;
  /// Computes the feature, through KIVIBuild where that is answered. 0: done.
  virtual int Build() = 0;
  /// The stamp of the last update or, before the first, of the creation.
  virtual int GetUpdateStamp() = 0;
  /// The stamp of the last write of any kind.
  virtual int GetTimeStamp() = 0;
  /// The same as GetTimeStamp.
  virtual int GetObjectTimeStamp() = 0;
  /// Makes `input`, a feature of any document, an input of this feature, which then goes out of
  /// date with it. For the session: what has become of the input before does not count. Ask whether
  /// it is up to date, and compare the update stamps (KIVSpecIsLater).
  virtual void AddINObject(KIVISpecObject* input) = 0;
  virtual void RemoveINObject(KIVISpecObject* input) = 0;
  /// Whether Update does anything on this feature. For the session.
  virtual void SetActiveUpdate(unsigned char active) = 0;
  virtual unsigned char IsActiveUpdate() = 0;
  void ActiveUpdate() { SetActiveUpdate(1); }

  // Synchronization; see KIVSpecSynchronization.h. A null list means all attributes.

  virtual HRESULT Synchronize(KIVListValKIVISpecAttribute_var* attributes) = 0;
  /// Synchronizes the instances of this feature or, with `instances`, only these.
  virtual HRESULT SynchronizeAllInstances(KIVListValKIVISpecAttribute_var* attributes,
                                          KIVListValKIVISpecObject_var* instances = nullptr) = 0;
  virtual int IsSynchronized() = 0;

  // Binding

  /// The KIVFlavorParam with which its reference and its pointers are followed. For the session.
  virtual int GetBindParameter() = 0;
  virtual HRESULT SetBindParameter(int flavor) = 0;
};
