/*
 * Wraps a connector together with a proxy object, and can be used wherever a KIVIConnector is
 * expected. Most calls go straight to the wrapped connector. Evaluate, IsUpToDate and Update also
 * involve the proxy, which they check and, in Evaluate and Update, may synchronize.
 * CreateProxyConnector builds the pair from two non-null parts, and PrdUnwrapped goes the other
 * way, from a possible wrapper back to the connector inside.
 */
#include "product/pointing/KIVPrdProxyConnector.h"

#include <typeinfo>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "product/interfaces/KIVIPrdProxified.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdQueries.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVPrdProxyConnector, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIConnector, KIVPrdProxyConnector)
KIV_TIE(KIVIBuildPath, KIVPrdProxyConnector)
KIV_TIE(KIVIMove, KIVPrdProxyConnector)
KIV_TIE(KIVIProperty, KIVPrdProxyConnector)
KIV_TIE(KIVISpecUpdate, KIVPrdProxyConnector)

namespace {

// The handle is null when the connector does not offer KIVIPrdProxified; such a connector is
// skipped silently.
void MarkProxified(const KIVIPrdProxified_var& connector) {
  if (connector) connector->SetProxified();
}

/// Calls `ask` with the feature of a real connector, or with the KIVISpecUpdate of a virtual one. 0
/// when the connector has neither.
template <class Ask>
int AskUpdatable(const KIVIConnector_var& connector, const Ask& ask) {
  // The two branches pass handles of different types, so `ask` must accept both. The callers use
  // generic lambdas for this.
  if (connector->Answers<KIVIVirtualConnector>()) {
    const KIVISpecUpdate_var update(connector);
    return update ? ask(update) : 0;
  }
  const KIVISpecObject_var feature(connector);
  return feature ? ask(feature) : 0;
}

}  // namespace

// The properties handle stays null when the connector does not offer KIVIProperty. Each property
// method below tests it before use.
KIVPrdProxyConnector::KIVPrdProxyConnector(KIVIConnector* connector, KIVIProxyObject* proxy)
    : m_connector(connector), m_proxy(proxy), m_properties(connector) {}

HRESULT KIVPrdProxyConnector::CreateProxyConnector(KIVIConnector* connector, KIVIProxyObject* proxy,
                                                   KIVPrdProxyConnector*& result) {
  // The methods below call both parts without a null check and rely on this test. On E_POINTER the
  // result is left untouched.
  if (!connector || !proxy) return E_POINTER;
  // Marks a real connector and its reference object as proxified, but only while the new callbacks
  // for mode changes are off. Virtual connectors are not marked in either case.
  if (!KIVPrdDevelFlags::ActivateNewCBForModeChange() &&
      !connector->Answers<KIVIVirtualConnector>()) {
    MarkProxified(connector);
    MarkProxified(KIVIConnector_var(PrdReferenceObjectOf(connector->GetImpl())));
  }
  result = new KIVPrdProxyConnector(connector, proxy);
  return S_OK;
}

HRESULT KIVPrdProxyConnector::GetConnector(KIVIConnector*& connector) {
  // The temporary handle takes a reference of its own and Detach passes it to the caller, who must
  // release it. The wrapper keeps its own reference.
  connector = KIVIConnector_var(m_connector).Detach();
  return S_OK;
}

HRESULT KIVPrdProxyConnector::GetProxyObject(KIVIProxyObject*& proxy) {
  proxy = KIVIProxyObject_var(m_proxy).Detach();
  return S_OK;
}

// Questions that the proxy answers too

KIVListValKIVBaseUnknown_var KIVPrdProxyConnector::Evaluate(const char* interfaceName,
                                                            KIVMathTransformation* context) {
  KIVListValKIVBaseUnknown_var objects = m_connector->Evaluate(interfaceName, context);
  // The order matters: BringProxyInStep comes first, so the proxy is synchronized where possible
  // even when the connector has already found objects. The proxy is asked for objects only when it
  // is in step, the connector found none and the proxy stands in for the product.
  if (!BringProxyInStep() || !objects.IsEmpty() || !StandsInForProduct()) return objects;
  const KIVIConnector_var standIn(m_proxy);
  return standIn ? standIn->Evaluate(interfaceName, context) : objects;
}

bool KIVPrdProxyConnector::BringProxyInStep() {
  const HRESULT state = m_proxy->IsSynchronized();
  // S_OK means in step, and a failure ends the attempt at once. Only S_FALSE goes on to
  // Synchronize, and then only if the proxy has a document that is ready for it.
  if (state != S_FALSE) return state == S_OK;
  const KIVILinkableObject_var feature(m_proxy);
  const KIVDocument* const document = feature ? feature->GetDocument() : nullptr;
  return document && document->IsReadyForSynchronize() && SUCCEEDED(m_proxy->Synchronize());
}

bool KIVPrdProxyConnector::StandsInForProduct() {
  const KIVIProduct_var product = m_connector->GiveAssociatedConnectable();
  if (!product) return false;
  const KIVIProductContext_var loading = product->GetReferenceProduct();
  // A reference product in design mode rules the proxy out. Without a product context the check
  // goes on to the link.
  if (loading && loading->GetWorkMode() == WM_DESIGN) return false;

  const KIVISpecObject_var instance = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  _SEQUENCE_octet link;
  // Compares with S_OK rather than using SUCCEEDED, because S_FALSE would pass as a success too.
  // The proxy must point at the very link of the product's first instance.
  return instance && SUCCEEDED(instance->GetSequenceReference(link)) &&
         IsPointingAt(m_proxy, link) == S_OK;
}

unsigned char KIVPrdProxyConnector::IsUpToDate(const KIVBaseUnknown_var& domain) {
  // Both parts must agree, and the proxy is not asked when the connector is out of date. For the
  // proxy any success code is enough: with S_FALSE from IsSynchronized the answer can still be
  // true, although Evaluate would try to synchronize in that state. A connector without an update
  // interface counts as out of date.
  return AskUpdatable(m_connector, [&](const auto& own) { return own->IsUpToDate(domain); }) &&
         SUCCEEDED(m_proxy->IsSynchronized());
}

int KIVPrdProxyConnector::Update(const KIVBaseUnknown_var& domain) {
  // A connector that is up to date is not updated again and gives 0, the same value as a connector
  // without an update interface.
  const int result = AskUpdatable(m_connector, [&](const auto& own) {
    return own->IsUpToDate(domain) ? 0 : own->Update(domain);
  });
  // The proxy is synchronized only when its state is a failure, and after the connector was
  // updated. The outcome is dropped, so the result tells about the connector alone.
  if (FAILED(m_proxy->IsSynchronized())) (void)m_proxy->Synchronize();
  return result;
}

// Questions that only the connector answers

int KIVPrdProxyConnector::GetUpdateStamp() {
  // Unlike Update, this asks for KIVISpecUpdate on real and virtual connectors alike; 0 stands for
  // a connector without it.
  const KIVISpecUpdate_var update(m_connector);
  return update ? update->GetUpdateStamp() : 0;
}

KIVIConnectable_var KIVPrdProxyConnector::GiveAssociatedConnectable() {
  return m_connector->GiveAssociatedConnectable();
}

void KIVPrdProxyConnector::SetConnectorElement(const KIVILinkableObject_var& element) {
  m_connector->SetConnectorElement(element);
}

KIVUnicodeString KIVPrdProxyConnector::GiveConnectorType() {
  return m_connector->GiveConnectorType();
}

KIVListValKIVBaseUnknown_var* KIVPrdProxyConnector::ListConnections() {
  return m_connector->ListConnections();
}

KIVListValKIVUnicodeString* KIVPrdProxyConnector::ListFamilies() {
  return m_connector->ListFamilies();
}

KIVMathTransformation* KIVPrdProxyConnector::GiveContext() { return m_connector->GiveContext(); }

KIVILinkableObject_var KIVPrdProxyConnector::GiveReferenceObject() {
  return m_connector->GiveReferenceObject();
}

HRESULT KIVPrdProxyConnector::ExtractPathElement(const KIVPathElement* context,
                                                 KIVPathElement** path) {
  // Without KIVIBuildPath the call fails and leaves the path argument as it was.
  const KIVIBuildPath_var builder(m_connector);
  return builder ? builder->ExtractPathElement(context, path) : E_FAIL;
}

void KIVPrdProxyConnector::Move(const KIVMathTransformation& transformation) {
  // Moves the wrapped connector and not the proxy. A connector without KIVIMove ignores the call.
  if (const KIVIMove_var moved{m_connector}) moved->Move(transformation);
}

KIVListValKIVBaseUnknown_var KIVPrdProxyConnector::GetMovable() {
  const KIVIMove_var moved(m_connector);
  return moved ? moved->GetMovable() : KIVListValKIVBaseUnknown_var();
}

void KIVPrdProxyConnector::define_property(const char* name, const CORBAAny& value) {
  // Without a properties handle the value is dropped, and the caller gets no sign of it.
  if (m_properties) m_properties->define_property(name, value);
}

void KIVPrdProxyConnector::define_properties(const _SEQUENCE_Property& properties) {
  if (m_properties) m_properties->define_properties(properties);
}

int KIVPrdProxyConnector::get_number_of_properties() {
  return m_properties ? m_properties->get_number_of_properties() : 0;
}

HRESULT KIVPrdProxyConnector::get_all_property_names(_SEQUENCE_string& names) {
  // The overloads with an HRESULT report a missing properties handle as E_FAIL. Those that return
  // a value answer an empty one, which looks the same as a connector without properties.
  return m_properties ? m_properties->get_all_property_names(names) : E_FAIL;
}

_SEQUENCE_string KIVPrdProxyConnector::get_all_property_names() {
  return m_properties ? m_properties->get_all_property_names() : _SEQUENCE_string();
}

HRESULT KIVPrdProxyConnector::get_property_value(const char* name, CORBAAny& value) {
  return m_properties ? m_properties->get_property_value(name, value) : E_FAIL;
}

CORBAAny KIVPrdProxyConnector::get_property_value(const char* name) {
  return m_properties ? m_properties->get_property_value(name) : CORBAAny();
}

HRESULT KIVPrdProxyConnector::get_properties(const _SEQUENCE_string& names,
                                             _SEQUENCE_Property& properties) {
  return m_properties ? m_properties->get_properties(names, properties) : E_FAIL;
}

_SEQUENCE_Property KIVPrdProxyConnector::get_properties(const _SEQUENCE_string& names) {
  return m_properties ? m_properties->get_properties(names) : _SEQUENCE_Property();
}

HRESULT KIVPrdProxyConnector::get_all_properties(_SEQUENCE_Property& properties) {
  return m_properties ? m_properties->get_all_properties(properties) : E_FAIL;
}

_SEQUENCE_Property KIVPrdProxyConnector::get_all_properties() {
  return m_properties ? m_properties->get_all_properties() : _SEQUENCE_Property();
}

void KIVPrdProxyConnector::delete_property(const char* name) {
  if (m_properties) m_properties->delete_property(name);
}

void KIVPrdProxyConnector::delete_properties(const _SEQUENCE_string& names) {
  if (m_properties) m_properties->delete_properties(names);
}

int KIVPrdProxyConnector::delete_all_properties() {
  return m_properties ? m_properties->delete_all_properties() : 0;
}

int KIVPrdProxyConnector::is_property_defined(const char* name) {
  return m_properties ? m_properties->is_property_defined(name) : 0;
}

KIVIConnector_var PrdUnwrapped(KIVIConnector* connector) {
  const KIVBaseUnknown* const component = connector ? connector->GetImpl() : nullptr;
  // Searches call this for thousands of connectors. A handle to KIVPrdProxyConnector would try
  // every extension of each one, so the type is compared first.
  if (!component || typeid(*component) != typeid(KIVPrdProxyConnector)) return connector;
  const KIVPrdProxyConnector_var proxy(connector);
  KIVIConnector_var wrapped;
  // Takes off one layer only: if the connector inside is a wrapper too, that wrapper is the
  // result.
  return SUCCEEDED(proxy->GetConnector(wrapped.Out())) ? wrapped : nullptr;
}
