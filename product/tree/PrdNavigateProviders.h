#pragma once

// The providers that give a product's node its children, and their registration.

#include "platform/tree/KIVINavigateProvider.h"

class KIVDocument;
class KIVIProviders;

/// The node that groups a product's components.
class KIVProductsNodeProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductsNodeProvider)

 public:
  KIVProductsNodeProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The components themselves.
class KIVProductChildrenProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductChildrenProvider)

 public:
  KIVProductChildrenProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The material.
class KIVPrdMaterialProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdMaterialProvider)

 public:
  KIVPrdMaterialProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The parameter sets of the reference, where the settings show them.
class KIVPrdParametersProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdParametersProvider)

 public:
  KIVPrdParametersProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Its relation sets, where the settings show them.
class KIVPrdRelationsProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRelationsProvider)

 public:
  KIVPrdRelationsProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Its sets of user features.
class KIVPrdTemplatesProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdTemplatesProvider)

 public:
  KIVPrdTemplatesProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The clusters plugged into it.
class KIVPrdNavClusterProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdNavClusterProvider)

 public:
  KIVPrdNavClusterProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The node of its publications, when it has some.
class KIVPrdPublicProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdPublicProvider)

 public:
  KIVPrdPublicProvider();

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The representations.
class KIVPrdRepsNavigProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRepsNavigProvider)

 public:
  /// The one provider, with a reference. It lives as long as somebody holds it.
  static HRESULT SharedProvider(KIVPrdRepsNavigProvider*& provider);

  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Registers providers of the tree.
class KIVNavigServices {
 public:
  /// E_FAIL for a null registry.
  static HRESULT AddPublicationProvider(KIVIProviders* registry);

  /// Adds the KIVProductsNodeProvider to a document, or removes it when `mode` is below 0.
  static void ManageNavigateProviders(KIVDocument* document, int mode);
};
