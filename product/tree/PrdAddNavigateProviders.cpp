/*
 * Registers providers of tree children with a document, in the order of the calls below. The
 * public provider is added in either mode, the others only while the user can order the tree.
 */
#include "platform/feature/KIVIProviders.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/tree/PrdNavigateProviders.h"

void PrdAddNavigateProviders(const KIVIProviders_var& providers) {
  const auto add = [&](const KIVBaseUnknown_var& provider) {
    (void)providers->AddProvider(IID_KIVINavigateProvider, provider);  // it may have one already
  };
  add(KIVNew<KIVPrdPublicProvider>());
  // Otherwise KIVNavigAsmPartStruct asks several of these itself before the registry; registering
  // them too would ask them twice.
  if (!KIVPrdDevelFlags::OrderingTree()) return;

  add(KIVNew<KIVProductsNodeProvider>());
  KIV_var<KIVPrdRepsNavigProvider> representations;
  if (SUCCEEDED(KIVPrdRepsNavigProvider::SharedProvider(representations.Out()))) {
    add(representations);
  }
  add(KIVNew<KIVPrdMaterialProvider>());
  add(KIVNew<KIVPrdParametersProvider>());
  add(KIVNew<KIVPrdRelationsProvider>());
  add(KIVNew<KIVPrdTemplatesProvider>());
  add(KIVNew<KIVPrdNavClusterProvider>());
}
