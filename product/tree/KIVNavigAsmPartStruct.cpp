// A product in the tree: its text, its children, and its part in the path of a selection.

#include "platform/tree/KIVINavigateObjectModify.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIContainerOfBroken.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdNavigateInterfaces.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/tree/PrdChildrenCollector.h"
#include "product/tree/PrdNavigateProviders.h"
#include "product/tree/PrdNodeText.h"
#include "product/tree/PrdNodes.h"

class KIVNavigAsmPartStruct : public KIVIAsmNavigateStruct {
  KIV_CLASS(KIVNavigAsmPartStruct)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    const KIVIProduct_var product(this);
    return product ? new KIVListValKIVUnicodeString{PrdNodeText(product)} : nullptr;
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    if (const KIVIPrdGhost_var ghost = this; ghost && !ghost->IsActive()) return nullptr;
    PrdChildrenCollector collector(GetImpl());
    if (KIVPrdDevelFlags::OrderingTree()) {
      collector.AskRegistry(PrdChildrenCollector::kAsRegistered);
    } else {
      AskBuiltInProviders(collector);
      collector.AskRegistry(PrdChildrenCollector::kReversed);
    }
    return collector.TakeChildren();
  }

 private:
  /// Asks the module's own providers. Documents register these only while the user can order the
  /// tree (KIVPrdDevelFlags::OrderingTree), and this function is for the other case.
  static void AskBuiltInProviders(PrdChildrenCollector& collect) {
    (void)(KIVPrdSettings::ProductsNode() ? collect(KIVNew<KIVProductsNodeProvider>())
                                          : collect(KIVNew<KIVProductChildrenProvider>()));
    KIV_var<KIVPrdRepsNavigProvider> representations;
    (void)KIVPrdRepsNavigProvider::SharedProvider(representations.Out());
    (void)collect(representations);
    (void)collect(KIVNew<KIVPrdMaterialProvider>());
    (void)collect(KIVNew<KIVPrdParametersProvider>());
    (void)collect(KIVNew<KIVPrdRelationsProvider>());
  }
};

KIV_DEFINE_CLASS(KIVNavigAsmPartStruct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIAsmNavigateStruct, KIVNavigAsmPartStruct)

/// A product from a database shows only the components that are active in this session.
class KIVEPrdDBNavigate final : public KIVNavigAsmPartStruct {
  KIV_CLASS(KIVEPrdDBNavigate)

 public:
  KIVListValKIVBaseUnknown_var* GetChildren() override {
    KIVListValKIVBaseUnknown_var shown;
    for (KIVBaseUnknown_var& child : TakeList(KIVNavigAsmPartStruct::GetChildren())) {
      const KIVIPrdActivation_var activation(child);
      if (!activation || activation->IsActive()) shown.Append(std::move(child));
    }
    return NewListOrNull(std::move(shown));
  }
};

KIV_DEFINE_CLASS(KIVEPrdDBNavigate, KIVNavigAsmPartStruct, KIVCodeExtension, "DATABASEPRODUCT")
KIV_TIE(KIVIAsmNavigateStruct, KIVEPrdDBNavigate)

/// Adds the product to the path of a selection, unless a publication below it has added it.
class PrdASMProduct final : public KIVINavigateObjectModify {
  KIV_CLASS(PrdASMProduct)

 public:
  KIVPathElement* GetPath(int& done) override {
    if (!done) done = 1;
    if (const KIVINavigateObjectModifyBGO_var background = GetImpl()) {
      return background->GetPath(done);
    }
    const KIVPathElement* const below = KIVPoolPathElement::GetPathElementPtr();
    if (!below || (below->FindElement("KIVIPrdPublication") && below->FindElement(GetImpl()))) {
      return nullptr;
    }
    return new KIVPathElement(GetImpl());
  }
};

KIV_DEFINE_CLASS(PrdASMProduct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVINavigateObjectModify, PrdASMProduct)

class KIVContOfBrokenExt final : public KIVIContainerOfBroken {
  KIV_CLASS(KIVContOfBrokenExt)

 public:
  const char* GetIconName() override { return kPrdBrokenProductIcon; }
};

KIV_DEFINE_CLASS(KIVContOfBrokenExt, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIContainerOfBroken, KIVContOfBrokenExt)
