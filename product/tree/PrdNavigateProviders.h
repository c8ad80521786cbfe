#pragma once

// The providers that give a product's node its children, and their registration. One that fails
// adds nothing. A product whose reference is out of reach gets nothing, except its material.

#include "platform/tree/KIVINavigateProvider.h"

class KIVDocument;
class KIVIProviders;

/// The components that the scene and the tree filter let through, inactive ones too; or, where the
/// settings ask for it, one node "Products" that groups them all.
class KIVProductsNodeProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductsNodeProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// All components, unfiltered. Serves only while the tree is not ordered by the user.
class KIVProductChildrenProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVProductChildrenProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The material.
class KIVPrdMaterialProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdMaterialProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The parameter sets of the reference, where the settings show them.
class KIVPrdParametersProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdParametersProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Its relation sets, where the settings show them.
class KIVPrdRelationsProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRelationsProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// Its sets of user features.
class KIVPrdTemplatesProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdTemplatesProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The clusters plugged into it.
class KIVPrdNavClusterProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdNavClusterProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The node of its publications, when it has some.
class KIVPrdPublicProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdPublicProvider)

 public:
  // KIVINavigateProvider
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override;
};

/// The shapes of the active representations; under development flags, the representations.
class KIVPrdRepsNavigProvider : public KIVINavigateProvider {
  KIV_CLASS(KIVPrdRepsNavigProvider)

 public:
  /// The one provider, with a reference. It lives as long as somebody holds it.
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
  /// E_FAIL for a null registry.
  static HRESULT AddPublicationProvider(KIVIProviders* registry);

  /// Adds the KIVProductsNodeProvider to a document, or removes it when `mode` is below 0.
  static void ManageNavigateProviders(KIVDocument* document, int mode);
};
