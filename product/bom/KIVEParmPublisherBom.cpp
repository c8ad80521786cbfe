#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeInstanceAdapter.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVMetaClass.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"

/// The set of a reference's user properties. It holds parameters only, and has no deeper level.
class KIVEParmPublisherBom final : public KIVCkeInstanceAdapter,
                                   public KIVICkeLocalSet,
                                   public KIVIAlias {
  KIV_CLASS(KIVEParmPublisherBom)

 public:
  void Append(const KIVISpecObject_var& child) override {
    if (!child || child->GetFather()) return;
    const KIVIParmPublisher_var product = KIVISpecObject_var(this)->GetFather();
    if (child->Answers<KIVICkeParm>()) {
      KIVCkeInstanceAdapter::Append(child);
      PrdRedrawInstances(product);
    } else if (product) {
      product->Append(child);
    }
  }

  void RemoveChild(const KIVISpecObject_var& child) override {
    KIVCkeInstanceAdapter::RemoveChild(child);
    PrdRedrawInstances(KIVISpecObject_var(this)->GetFather());
  }

  void GetDirectChildren(const char* interfaceName,
                         KIVListValKIVISpecObject_var& children) override {
    const bool isKnown = KIVMetaClass::Find(interfaceName) != nullptr;
    for (const KIVBaseUnknown_var& child : TakeList(KIVISpecAttrAccess_var(this)->ListValues(
             CompAttrKey(), isKnown ? interfaceName : "KIVISpecObject"))) {
      children.Append(child);
    }
  }

  void GetAllChildren(const char* interfaceName, KIVListValKIVISpecObject_var& children) override {
    GetDirectChildren(interfaceName, children);
  }

  KIVISpecAttrKey_var CompAttrKey() override {
    return KIVISpecAttrAccess_var(this)->GetAttrKey("Components");
  }

  void SetAlias(const KIVUnicodeString&) override {}
  KIVUnicodeString GetAlias() override { return PrdGetSearchMsg("BOM_PROPERTIES_ALIAS"); }
};

KIV_DEFINE_CLASS(KIVEParmPublisherBom, KIVCkeInstanceAdapter, KIVDataExtension, "BOMManager")
KIV_TIE(KIVIParmPublisher, KIVEParmPublisherBom)
KIV_TIE(KIVICkeLocalSet, KIVEParmPublisherBom)
KIV_TIE(KIVIAlias, KIVEParmPublisherBom)
