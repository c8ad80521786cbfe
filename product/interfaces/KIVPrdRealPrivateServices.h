#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIV3DBagRep)
KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVIConnectable)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVPrdVirtualRepAssociation)
KIV_DECLARE(KIVRep)

/// Services for the inside of the module alone. Each heading names the source file, which also
/// holds the free functions of its theme.
class KIVPrdRealPrivateServices {
 public:
  // PrdSoftAssemblies.cpp

  /// Tells the connectors below `assembly` that `product` has become flexible. S_FALSE when there
  /// are no connectors.
  static HRESULT RecursivelyWarnAllConstraintsThatAssemblyHasBeenMadeSoft(
      const KIVIProduct_var& product, const KIVIProduct_var& assembly);

  // PrdCycles.cpp

  /// Returns 1 when the reference of `top`, or of a product below it, is in this list.
  static unsigned char CyclicityBetweenProducts(KIVListValKIVBaseUnknown_var* references,
                                                const KIVIProduct_var& top);

  /// 1 when the shape's document links to a structure that contains the product or one of its
  /// fathers.
  static unsigned char CyclicityTestForShapeActivation(
      const KIVIProduct_var& product, const KIVIPrdRepresentation_var& representation);

  // PrdPresence.cpp

  /// Whether the views may show the product. `through` receives the feature whose instances are all
  /// updated together with the product, normally its reference.
  static unsigned char ConnectAndVisualizeAutorized(const KIVIProductInSession_var& product);
  static unsigned char ConnectAndVisualizeAutorized(const KIVIProductInSession_var& product,
                                                    KIVIProduct_var& through);

  // PrdVisualization.cpp and PrdVirtualReps.cpp

  /// Removes a graphic representation from a bag. When no other bag has it, also disconnects its
  /// object from the father.
  static HRESULT DisconnectVisu(KIVBaseUnknown* father, KIV3DBagRep* bag, KIVRep* rep,
                                const KIVI3DGeoVisu_var& visu);

  /// Builds the views of the product and of its instances afresh.
  static HRESULT RefreshVisu(const KIVIProductInSession_var& product);

  /// Redraws the tree nodes of the feature and of its instances.
  static HRESULT RedrawMyInstances(const KIVISpecObject_var& feature);

  /// The editor of the product's document (borrowed), or null.
  static KIVFrmEditor* GetAssociatedEditor(const KIVIProduct_var& product);

  /// The virtual representations of all products in session. The table points at records that the
  /// next call of this function deletes.
  static KIVHashTabKIVPrdVirtualRepAssociation GetVirtualRepHTab();

  /// Removes the product's virtual representation, which stands for the shapes of a part that is
  /// not loaded. With `restore`, activates the representation "Default" again. E_FAIL when the
  /// product has no virtual representation.
  static HRESULT CleanPrdVirtualRepAssociation(const KIVIProduct_var& product,
                                               unsigned char restore);

  /// The name of the active representation as it is stored, in the property "InSceneActivated".
  static KIVUnicodeString GetShapeNamePersistActivation(const KIVISpecAttrAccess_var& product);
  static HRESULT SetShapeNamePersistActivation(const KIVISpecAttrAccess_var& product,
                                               const KIVUnicodeString& name);
  static void ForgetShapeNamePersistActivation(const KIVISpecAttrAccess_var& product);
  static unsigned char IsActivationStatePersistent(const KIVBaseUnknown* product);

  // PrdConnectorEdits.cpp

  /// The connector at which a contextual input points, as the assembly `context` shows it. The
  /// caller releases it.
  static HRESULT FindRightConnectorForContext(const KIVIPrdContextInput_var& input,
                                              const KIVIProduct_var& context,
                                              KIVBaseUnknown*& connector);

  /// For an input that points at a virtual connector: the product of that connector, as the
  /// assembly `context` shows it, and its target.
  static HRESULT FindRightVirtualConnectorForContext(const KIVIPrdContextInput_var& input,
                                                     const KIVIProduct_var& context,
                                                     KIVIConnectable*& connectable,
                                                     KIVILinkableObject*& object);

  /// Makes the published connectors below the product watch their geometry. Does nothing unless the
  /// environment variable "PS_REFRESH_CONNECTOR_REPLACE" is set.
  static void RefreshPrdCnx(const KIVIProductInSession_var& product);

  // PrdRemoval.cpp

  /// Removes a reference that has no instance left, then each reference below it that has none left
  /// either. Never removes the root of a document.
  static void DeleteLocalRef(const KIVIProduct_var& reference, unsigned char force);

  // PrdWalks.cpp

  /// The storage name that the document would get with this file name.
  static KIVUnicodeString ComputePossiblePath(KIVDocument* document,
                                              const KIVUnicodeString& fileName);

  /// Renames the feature. E_INVALIDARG for an empty handle.
  static HRESULT SetSpecName(const KIVISpecObject_var& feature, const KIVUnicodeString& name);

  // PrdSwitches.cpp

  /// What happens when a document opens without a usable root product. While this is on, features
  /// that have lost their start-up get that of their type from "ProductModel.feat" again; otherwise
  /// they are only reported. Off by default.
  static unsigned char MustConvertBroken();
  static void SetConvertBroken(unsigned char on);
};
