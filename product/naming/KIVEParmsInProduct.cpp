#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIUserId.h"
#include "platform/feature/KIVIExtension.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/knowledge/KIVCkeInstanceAdapter.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVITypeDictionary.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/PrdModificationLog.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIPrdCachedValues.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdProviderFunctorBase.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdUpgrade.h"
#include "product/naming/KIVPrdNlsTypeLibrary.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/PrdParmProviders.h"

/// Hands objects on to another visitor and descends, once, into each publisher among them.
class KIVPrdRecursiveVisitor final : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecursiveVisitor)

 public:
  explicit KIVPrdRecursiveVisitor(KIVIVisitor* visitor) : m_visitor(visitor) {}

  /// Passes the object to `m_visitor` and, when the object is a publisher, visits its children.
  /// After a failure of `m_visitor`, visits nothing more and answers that failure.
  HRESULT Visit(const KIVBaseUnknown_var& object) override {
    if (SUCCEEDED(m_status)) m_status = m_visitor->Visit(object);
    if (FAILED(m_status)) return m_status;

    const KIVIParmPublisher_var publisher(object);
    if (publisher && SUCCEEDED(VisitPublisherForRecursion(publisher)) &&
        m_entered.insert(object).second) {
      publisher->VisitChildren(this, 0);
    }
    return m_status;
  }

  HRESULT VisitPublisherForRecursion(const KIVIParmPublisher_var& publisher) override {
    return m_visitor->VisitPublisherForRecursion(publisher);
  }

 private:
  const KIVIVisitor_var m_visitor;
  HRESULT m_status = S_OK;
  std::unordered_set<KIVBaseUnknown_var> m_entered;
};

KIV_DEFINE_CLASS(KIVPrdRecursiveVisitor, KIVVisitorAdapter, KIVImplementation)

namespace {

/// Visits the objects in order until a visit answers anything but S_OK, and answers that.
HRESULT VisitEach(KIVIVisitor& visitor, const KIVListValKIVBaseUnknown_var& objects) {
  for (const KIVBaseUnknown_var& object : objects) {
    if (const HRESULT result = visitor.Visit(object); result != S_OK) return result;
  }
  return S_OK;
}

/// Visits the parameters that a KIVIParmProvider has for the object.
class KIVPrdProviderParmsFunctor final : public KIVPrdProviderFunctorBase {
 public:
  KIVPrdProviderParmsFunctor(KIVBaseUnknown* object, KIVIVisitor& visitor)
      : KIVPrdProviderFunctorBase(IID_KIVIParmProvider), m_object(object), m_visitor(visitor) {}

  HRESULT operator()(KIVBaseUnknown* provider) override {
    if (!provider) {
      KIVSysLogAbend("MyFunction called with a NULL argument");
      return E_INVALIDARG;
    }
    const KIVIParmProvider_var source(provider);
    KIVListValKIVBaseUnknown_var parameters;
    if (!source || FAILED(source->GetDirectChildren("KIVBaseUnknown", &parameters, m_object))) {
      return S_OK;
    }
    return VisitEach(m_visitor, parameters);
  }

 private:
  KIVBaseUnknown* const m_object;
  KIVIVisitor& m_visitor;
};

/// Appends the types that a KIVIPrdTypeProvider gives to the object.
class KIVPrdProviderTypesFunctor final : public KIVPrdProviderFunctorBase {
 public:
  KIVPrdProviderTypesFunctor(KIVBaseUnknown* object, KIVListValKIVIType_var& types)
      : KIVPrdProviderFunctorBase(IID_KIVIPrdTypeProvider), m_object(object), m_types(types) {}

  /// Always S_OK: a provider that fails adds nothing.
  HRESULT operator()(KIVBaseUnknown* provider) override {
    const KIVIPrdTypeProvider_var source(provider);
    KIVListValKIVIType_var added;
    if (source && SUCCEEDED(source->ListTypes(m_object, added))) m_types.Append(added);
    return S_OK;
  }

 private:
  KIVBaseUnknown* const m_object;
  KIVListValKIVIType_var& m_types;
};

/// The text that the log of data management gets for a changed value. When the value belongs to an
/// extension that another application has added, the text names the container and the type of that
/// extension. Otherwise it is empty.
KIVUnicodeString LogTextFor(const KIVIExtension_var& value) {
  const KIVISpecObject_var base = value ? value->GetExtendedFeature() : nullptr;
  const KIVISpecObject_var father = base ? base->GetFather() : nullptr;
  if (!father || !father->Answers<KIVIExtension>()) return {};
  const KIVIUserId_var container = father->GetFeatContainer();
  return container ? container->GetUserId() + "." + father->GetImpl()->IsA() : "";
}

void LogAttributeChange(const KIVISpecObject_var& feature, const KIVIValue_var& value) {
  if (feature) KIVPrdLogModifAllInstances(feature, PdmProperty, LogTextFor(value));
}

void ApplyToProviders(KIVBaseUnknown* product, KIVPrdProviderFunctorBase&& functor) {
  KIVIProviders_var registry;
  if (FAILED(KIVProvidersServices::GetProvidersFromFeature(product, registry.Out()))) return;
  (void)KIVProvidersServices::ForEachProvider(registry, functor);
}

struct ProductTypes {
  KIVIType_var assembly, part;
};

/// The knowledge type of assemblies or parts. Empty until the library of types is loaded.
KIVIType_var ProductType(bool isAssembly) {
  using Library = KIVPrdNlsTypeLibrary;
  ProductTypes& known = KIVSessionState<ProductTypes>();
  KIVIType_var& type = isAssembly ? known.assembly : known.part;
  if (!type) {
    (void)KIVGlobalFunctions::GetTypeDictionary()->FindType(
        isAssembly ? Library::AssemblyTypeName : Library::PartTypeName, Library::PrdPackageName,
        type.Out());
  }
  return type;
}

/// The set of properties that the user has added; empty when there is none.
KIVIParmPublisher_var UserPropertiesOf(const KIVIPrdProperties_var& product) {
  KIVIParmPublisher_var publisher;
  if (product) (void)product->GetUserProperties(publisher.Out(), 0);
  return publisher;
}

/// The parameters that a product publishes itself, without those of the providers of its document.
KIVListValKIVBaseUnknown_var ListOwnChildren(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var children;
  const bool isReference = SUCCEEDED(product->IsReference());

  if (!isReference) {
    const KIVISpecObject_var madeFrom = KIVISpecObject_var(product)->GetReference();
    if (madeFrom) children.Append(madeFrom);
  }
  children.Append(PrdAllComponentsOf(product, "KIVIProduct"));
  if (isReference) {
    children.Append(TakeList(product->ListDisciplines()));
    children.Append(
        TakeList(KIVISpecAttrAccess_var(product)->ListValues(kPrdKeys.ASMPRODUCT_AttrForLiterals)));
  }
  if (isReference || KIVIsEnvSet("PS_PARMPUBLISHER_GETDIRECTCHILDREN_BYPASS")) {
    (void)KIVPrdMultiRepParmProvider().GetDirectChildren("KIVBaseUnknown", &children, product);
    if (const KIVIParmPublisher_var set = UserPropertiesOf(product)) children.Append(set);
  }
  return children;
}

}  // namespace

/// A product as the knowledge engine sees it: a publisher of parameters, and an instance of the
/// type "Part" or "Assembly" whose attributes are its properties.
class KIVEParmsInProduct final : public KIVCkeInstanceAdapter {
  KIV_CLASS(KIVEParmsInProduct)

 public:
  // KIVIParmPublisher. Only a reference has parameters of its own.

  /// Appends a parameter to the list of the product. The last parameter in the list stays the last.
  void Append(const KIVISpecObject_var& parameter) override {
    if (!parameter || FAILED(Product()->IsReference())) return;
    if (!parameter->GetFather()) {
      const KIVISpecAttrAccess_var values(this);
      KIVISpecAttrKey* const key = GetLiteralsAttr();
      const int count = values->GetListSize(key);
      if (SUCCEEDED(values->AppendSpecObject(key, parameter)) && count > 1) {
        (void)values->InsertSpecObject(key, parameter, count);
      }
      DeclareChangeOfLiterals();
    }
    KIVIProductInSession_var(this)->ConnectAndVisualize(
        KIVNew<KIVPrdRevisualizeNotification>(Product()), 1, 1);
  }

  void RemoveChild(const KIVISpecObject_var& parameter) override {
    if (!parameter || FAILED(Product()->IsReference())) return;
    (void)KIVISpecAttrAccess_var(this)->RemoveSpecObject(GetLiteralsAttr(), parameter);
    DeclareChangeOfLiterals();
  }

  void GetAllChildren(const char* interfaceName, KIVListValKIVISpecObject_var& children) override {
    children.RemoveAll();
    KIVCkeInstanceAdapter::GetAllChildren(interfaceName, children);
    children.RemoveDuplicates();
  }

  unsigned char AllowUserAppend() const override { return 0; }

  /// Visits the product's own parameters, then those of each provider. An answer other than S_OK
  /// ends the visit. Among the parameters of a provider, it only ends the visit of these.
  void VisitChildren(KIVIVisitor* visitor, int recursive) override {
    if (!visitor) return;
    if (recursive) return VisitChildren(KIVNew<KIVPrdRecursiveVisitor>(visitor), 0);
    if (VisitEach(*visitor, ListOwnChildren(Product())) != S_OK) return;
    ApplyToProviders(GetImpl(), KIVPrdProviderParmsFunctor(GetImpl(), *visitor));
  }

  // KIVIInstance

  /// The type "Assembly" when the product has components, also inactive ones; otherwise "Part".
  /// This is asked at every insertion, so the components are not listed. While the document is
  /// closed, its file type decides.
  KIVIType_var Type() const override {
    const bool isAssembly = KIVSpecStructure::SizeOf(this, kPrdKeys.ASMPRODUCT_Component) > 0 ||
                            PrdTypeOfAbsentDocument(Product()) == "KIVProduct";
    return ProductType(isAssembly);
  }

  HRESULT ListSupportedTypes(KIVListValKIVIType_var& types) override {
    const HRESULT result = KIVCkeInstanceAdapter::ListSupportedTypes(types);
    if (SUCCEEDED(result))
      ApplyToProviders(GetImpl(), KIVPrdProviderTypesFunctor(GetImpl(), types));
    return result;
  }

  KIVIValue_var GetValue(const KIVUnicodeString& name) override {
    const KIVIValue_var cached = Product()->GetReferenceProduct() ? nullptr : CachedValue(name);
    return cached ? cached : GetValueInternal(name);
  }

  HRESULT SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) override {
    const HRESULT result = KIVCkeInstanceAdapter::SetValue(name, value);
    if (SUCCEEDED(result) || Product()->GetReferenceProduct()) return result;
    // Only the reference knows the user's properties.
    return PrdLoadedReferenceOf(Product()) ? KIVCkeInstanceAdapter::SetValue(name, value) : result;
  }

  HRESULT AdviseAttributeChanged(const KIVUnicodeString& name,
                                 const KIVIValue_var& value) override {
    LogAttributeChange(this, value);
    return KIVCkeInstanceAdapter::AdviseAttributeChanged(name, value);
  }

  // KIVIAttributesDescription

  /// Lists the attributes of the product's types, then the properties that the user has added.
  HRESULT List(KIVListValKIVAttributeInfos* attributes, unsigned char inherited) const override {
    if (!attributes) return E_POINTER;
    KIVListValKIVIType_var types;
    (void)KIVIInstance_var(GetImpl())->ListSupportedTypes(types);
    for (const KIVIAttributesDescription_var type : types) {
      if (type) (void)type->List(attributes, inherited);
    }

    const KIVIParmPublisher_var set = UserPropertiesOf(Product()->GetReferenceProduct());
    KIVListValKIVISpecObject_var properties;
    if (set) set->GetDirectChildren("KIVICkeParm", properties);
    for (const KIVICkeParm_var property : properties) {
      const KIVUnicodeString name = PrdParmName(property, set);
      attributes->Append(
          KIVAttributeInfos(property->Type(), name, name, 1, 0, 1, "KIVPrdUserPropAccess"));
    }
    return S_OK;
  }

  /// Finds an attribute by the name that the user sees. Back quotes in the attribute's name do not
  /// count.
  HRESULT FindByNLSName(const KIVUnicodeString& name, KIVAttributeInfos*& copy) const override {
    copy = nullptr;
    KIVListValKIVAttributeInfos attributes;
    (void)List(&attributes, 1);
    for (const KIVAttributeInfos& attribute : attributes) {
      KIVUnicodeString shown = attribute.NLSName();
      KIVCkeValueServices::SuppressBackQuote(shown);
      if (shown != name) continue;
      copy = new KIVAttributeInfos(attribute);
      return S_OK;
    }
    return E_FAIL;
  }

 private:
  KIVIProduct_var Product() const { return this; }

  /// The key of the attribute that lists a reference's own parameters.
  KIVISpecAttrKey* GetLiteralsAttr() {
    if (!KIVISpecAttrAccess_var(this)->HasAttribute(kPrdKeys.ASMPRODUCT_AttrForLiterals)) {
      // The reference lacks the attribute: adds it. When this fails, the next write fails too.
      (void)KIVPrdUpdateStructureFromLocalR1(Product());
    }
    return kPrdKeys.ASMPRODUCT_AttrForLiterals;
  }

  /// Call it when the list of a reference's own parameters has changed. Updates the lists of its
  /// instances, and draws their tree nodes again.
  void DeclareChangeOfLiterals() {
    PrdDeclareListChange(this, kPrdKeys.ASMPRODUCT_AttrForLiterals);
    PrdRedrawInstances(Product());
  }

  /// The value that KIVIPrdCachedValues has for the product or for one of its references.
  KIVIValue_var CachedValue(const KIVUnicodeString& name) const {
    KIVIValue_var value;
    for (KIVISpecObject_var product(this); product; product = product->GetReference()) {
      const auto cache = KIVIPrdCachedValues_var::Existing(product);
      if (cache && cache->GetItem(name, value, nullptr) == S_OK) return value;
    }
    return nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEParmsInProduct, KIVCkeInstanceAdapter, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIParmPublisher, KIVEParmsInProduct)
KIV_TIE(KIVIInstance, KIVEParmsInProduct)
KIV_TIE(KIVIInstanceAttributes, KIVEParmsInProduct)
KIV_TIE(KIVIAttributesDescription, KIVEParmsInProduct)
KIV_TIE(KIVIDynamicAttributes, KIVEParmsInProduct)
KIV_TIE(KIVIAllowUserInfo, KIVEParmsInProduct)

/// Connectors and connections log the changes of their attributes as products do.
class KIVEParmsCtrCnx final : public KIVCkeInstanceAdapter {
  KIV_CLASS(KIVEParmsCtrCnx)

 public:
  HRESULT AdviseAttributeChanged(const KIVUnicodeString& name,
                                 const KIVIValue_var& value) override {
    LogAttributeChange(this, value);
    return KIVCkeInstanceAdapter::AdviseAttributeChanged(name, value);
  }
};

KIV_DEFINE_CLASS(KIVEParmsCtrCnx, KIVCkeInstanceAdapter, KIVDataExtension, "CONNECTOR",
                 "CONNECTION")
KIV_TIE(KIVIInstance, KIVEParmsCtrCnx)
