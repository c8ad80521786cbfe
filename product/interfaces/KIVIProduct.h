#pragma once

#include "platform/exchange/KIVOtherApplications.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVNamingReference)

/// A node of an assembly. A *reference* is designed once and owns part number, components and
/// shapes; an *instance* places a reference in another product and shows its own copies of the
/// reference's components. A change of structure made through an instance goes to the reference,
/// and so to all its instances.
///
/// These operations change the model and nothing else. KIVIAProducts adds what a command needs: the
/// checks, the notification and the views.
///
/// A list pointer is new, and null when there is nothing to list; the caller deletes it.
KIV_INTERFACE(KIVIProduct, "")
class KIVIProduct : public virtual KIVBaseUnknown {
 public:
  // Structure

  /// The reference of an instance; a reference answers itself. Empty when the reference is not
  /// loaded or cannot be found.
  virtual KIVIProduct_var GetReferenceProduct() = 0;

  /// The product of which this one is a component. Empty for a reference.
  virtual KIVIProduct_var GetFatherProduct() = 0;

  /// Counts the direct components that are active, which means not switched off (KIVIPrdGhost).
  virtual int GetChildrenCount() = 0;

  /// The active components that answer the interface, in order.
  virtual KIVListValKIVBaseUnknown_var* GetChildren(const char* interfaceName) = 0;

  /// The active components at every level that answer the interface.
  virtual KIVListValKIVBaseUnknown_var* GetAllChildren(const char* interfaceName) = 0;

  /// The components that GetChildren lists, as features.
  virtual KIVListValKIVISpecObject_var* GetChild(const char* interfaceName) = 0;

  /// Removes the component. Also removes the references that have no instance left after that,
  /// except the root of a document. Undoable. Does nothing for a product that is not below this
  /// one.
  virtual void RemoveProduct(const KIVIProduct_var& child) = 0;

  /// Makes a new reference in `container` and adds an instance of it. Empty on failure.
  virtual KIVIProduct_var AddProduct(const KIVUnicodeString& partNumber,
                                     const KIVIContainer_var& container) = 0;

  /// Adds an instance of the reference under a free instance name and links the two documents. An
  /// empty container means that of this product's reference. Undoable. Answers the component as
  /// this product shows it; empty on failure. Raises "ProductERR_35" rather than put a product
  /// inside itself.
  virtual KIVIProduct_var AddProduct(const KIVIProduct_var& reference,
                                     const KIVIContainer_var& container) = 0;

  /// Adds one instance of each product's reference. Raises as AddProduct does, before it adds any.
  /// Links no documents. An empty `container` receives the one that was used. `created` lists the
  /// components as this product shows them; it is null after a failure, and untouched for an empty
  /// list.
  virtual HRESULT AddProducts(const KIVListValKIVBaseUnknown_var& products,
                              KIVIContainer_var& container,
                              KIVListValKIVBaseUnknown_var*& created) = 0;

  /// Puts an instance of `newReference` in the place of a component, with the same rank and
  /// position. 1 when done, 0 when refused. Raises as AddProduct does, before any change.
  virtual int ReplaceProduct(const KIVIProduct_var& oldInstance,
                             const KIVIProduct_var& newReference, KIVIProduct_var& newInstance) = 0;

  /// This product as it appears below `ancestor`, at any depth: the copy of a component, or an
  /// instance of a reference. The first one when there are several; empty when there is none.
  virtual KIVIProduct_var FindInstance(const KIVIProduct_var& ancestor) = 0;

  /// Tells references from instances: S_OK for a reference, E_FAIL for an instance, and
  /// E_INVALIDARG for a start-up, the feature of a catalog from which products are made.
  virtual HRESULT IsReference() = 0;

  // Representations. A product keeps them in bags, one for each `mode` and `variant`. The defaults
  // mean the main bag, in 3D.

  /// Adds a representation to the reference, with a file as its shape: `s1` is the document type
  /// (when empty, the suffix tells it) and `s2` the path. 1 when done.
  virtual int AddShapeRepresentation(const KIVUnicodeString& s1, const KIVUnicodeString& s2,
                                     const KIVUnicodeString& name,
                                     const KIVRepMode& mode = KIVRep3D,
                                     unsigned char variant = 1) = 0;

  /// Adds a representation with a shape that is loaded.
  virtual int AddShapeRepresentation(const KIVILinkableObject_var& shape,
                                     const KIVUnicodeString& name,
                                     const KIVRepMode& mode = KIVRep3D,
                                     unsigned char variant = 1) = 0;

  /// Makes the representation of this name the default one. E_FAIL for the product of a part
  /// document.
  virtual HRESULT SetDefaultRep(const KIVUnicodeString& name, const KIVRepMode& mode = KIVRep3D,
                                unsigned char variant = 1) = 0;

  virtual HRESULT GetDefaultRepName(KIVUnicodeString& name, const KIVRepMode& mode = KIVRep3D,
                                    unsigned char variant = 1) = 0;

  /// 1 when the product has a representation. `index` must be -1, 0 or 1, and has no other meaning.
  virtual int IsAssociatedToShape(int index) = 0;

  /// S_OK when the product has a shape of this name. "Any" and "Default" stand for any shape.
  virtual HRESULT IsAssociatedToShape(const KIVUnicodeString& name,
                                      const KIVRepMode& mode = KIVRep3D,
                                      unsigned char variant = 1) = 0;

  /// Removes the default representation, whatever the index.
  virtual void RemoveShapeRep(int index) = 0;

  /// Removes the shape of this name from the reference. Instances that show it stop doing so.
  virtual HRESULT RemoveShapeRep(const KIVUnicodeString& name, const KIVRepMode& mode = KIVRep3D,
                                 unsigned char variant = 1) = 0;

  /// The default shape, whatever the index. Loads nothing: the handle is empty while the shape is
  /// not loaded.
  virtual KIVILinkableObject_var GetShapeRep(int index) = 0;

  /// The shape of the representation with this name. With `load`, first changes the product to
  /// "EditMode", since a shape that is not loaded is not found.
  virtual HRESULT GetShapeRep(KIVILinkableObject_var& shape, const KIVUnicodeString& name,
                              const KIVRepMode& mode, unsigned char variant,
                              unsigned char load) = 0;

  /// The names of the representations, in a new list.
  virtual HRESULT ListShapeRep(KIVListValKIVUnicodeString*& names,
                               const KIVRepMode& mode = KIVRep3D, unsigned char variant = 1) = 0;

  /// The representation of this name. E_FAIL when there is none.
  virtual HRESULT GetRepresentation(KIVUnicodeString& name,
                                    KIVIPrdRepresentation_var& representation,
                                    const KIVRepMode& mode = KIVRep3D,
                                    unsigned char variant = 1) = 0;

  /// The names that ListShapeRep finds in the main bag.
  virtual KIVListValKIVUnicodeString* ListAlternateShapeRep() = 0;

  // Disciplines and connectors

  /// The discipline (a set of connections, see KIVIPrdDiscipline) of this feature type, such as
  /// "ASMGEOMETRY". With `create` 1 a missing one is made on the reference, if it is "ASMGEOMETRY"
  /// or "ASMDISCIPLINE": AddDiscipline makes the others.
  virtual KIVIPrdDiscipline_var GetDiscipline(const KIVUnicodeString& typeName,
                                              unsigned char create) = 0;

  /// Adds a discipline made from `startUp`, unless the product has a discipline of that type.
  virtual HRESULT AddDiscipline(const KIVUnicodeString& typeName, const KIVISpecObject_var& startUp,
                                KIVIPrdDiscipline_var& discipline) = 0;

  virtual KIVListValKIVBaseUnknown_var* ListDisciplines() = 0;

  /// The product's connector to `target`; made when there is none, from `model` if one is given.
  virtual KIVIConnector_var AddConnector(const KIVILinkableObject_var& target,
                                         const KIVIConnector_var& model) = 0;

  /// The product's connector to `target`. Empty when there is none, and while the product is
  /// switched off.
  virtual KIVIConnector_var GetConnector(const KIVILinkableObject_var& target) = 0;

  // Names

  /// The instance name. For a reference, this is the part number.
  virtual HRESULT GetPrdInstanceName(KIVUnicodeString& name) = 0;

  /// Renames the component as KIVIPrdProperties::SetInstanceName does, but fails when another
  /// component of the father has the name.
  virtual HRESULT SetPrdInstanceName(const KIVUnicodeString& name) = 0;

  /// The part number of the reference. Empty while that is not loaded, as most parts are not with
  /// the visualization cache on.
  virtual KIVUnicodeString GetPartNumber() = 0;

  /// Renames the reference, also when called on an instance. An empty text changes nothing.
  virtual void SetPartNumber(const KIVUnicodeString& partNumber) = 0;

  /// The path of instance names from the root; new.
  virtual KIVNamingReference* GetNamingReference() const = 0;

  /// Has no effect.
  virtual void SetScanId(FilterMode mode, const GUID& id) = 0;

  /// Always IID_KIVIProduct.
  virtual GUID GetScanId(FilterMode mode) = 0;

  // Design contexts, counted from 1: see KIVIPrdOldContextualProduct.

  virtual int GetContextCount() = 0;
  virtual HRESULT GetContext(int index, KIVIProduct*& context) = 0;
  virtual HRESULT AddContext(KIVIProduct* context, int& index) = 0;
  virtual HRESULT RemoveContext(int index) = 0;
  virtual HRESULT AddObjectToContext(int index, KIVBaseUnknown* object) = 0;
  virtual HRESULT RemoveObjectFromContext(int index, KIVBaseUnknown* object) = 0;
  virtual HRESULT GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) = 0;
};
