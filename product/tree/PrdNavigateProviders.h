#pragma once

// The providers that add children to the node of a product, and their registration. A provider that
// fails adds nothing. While the reference of a product is not loaded, only its material is shown.

#include "platform/tree/KIVINavigateProvider.h"

class KIVDocument;
class KIVIProviders;

/// Adds the components that the scene and the tree filter allow, also inactive ones. With a
/// setting, adds one node "Products" that groups them.
class KIVProductsNodeProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductsNodeProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds all components, also those that the tree filter hides. It is used only while the user
/// cannot order the tree.
class KIVProductChildrenProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductChildrenProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the material of the product.
class KIVPrdMaterialProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdMaterialProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the parameter sets of the reference, if the settings show them.
class KIVPrdParametersProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdParametersProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the relation sets of the product, if the settings show them.
class KIVPrdRelationsProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRelationsProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the sets of user features (KIVIUdfFeatureSet) that the reference of the product has.
class KIVPrdTemplatesProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdTemplatesProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the clusters of the product: groups that another application has added to its reference.
class KIVPrdNavClusterProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdNavClusterProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds one node for all publications of the product, when it has some.
class KIVPrdPublicProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdPublicProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Adds the shapes of the active representations or, under development flags, the representations.
class KIVPrdRepsNavigProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRepsNavigProvider)

 public:
  /// The provider that all documents share. The caller releases it. It is deleted when nobody holds
  /// it any more.
  static HRESULT SharedProvider(KIVPrdRepsNavigProvider*& provider);

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;

 protected:
  KIVPrdRepsNavigProvider() = default;
  ~KIVPrdRepsNavigProvider() override;
};

/// Registers providers of the tree.
class KIVNavigServices {
 public:
  /// Registers the KIVPrdPublicProvider. E_FAIL for a null registry.
  static HRESULT AddPublicationProvider(KIVIProviders* registry);

  /// Adds the KIVProductsNodeProvider to a document, or removes it when `mode` is below 0.
  static void ManageNavigateProviders(KIVDocument* document, int mode);
};
