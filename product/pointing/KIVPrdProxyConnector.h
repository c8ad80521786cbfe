#pragma once

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIMove.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/system/KIVIProperty.h"
#include "platform/visualization/KIVIBuildPath.h"

KIV_DECLARE(KIVPrdProxyConnector)

/// A connector together with the proxy of its target. While the target is not loaded, a proxy that
/// answers KIVIConnector stands in for it. All other questions go to the connector. Made when
/// somebody asks for the connector, and never stored. The caller releases the objects that it hands
/// out.
class KIVPrdProxyConnector final : public KIVIConnector,
                                   public KIVIBuildPath,
                                   public KIVIMove,
                                   public KIVIProperty,
                                   public KIVISpecUpdate {
  KIV_CLASS(KIVPrdProxyConnector)

 public:
  /// Makes a proxy connector. Marks a real connector, and its reference, as having a proxy.
  /// E_POINTER when the connector or the proxy is null.
  static HRESULT CreateProxyConnector(KIVIConnector* connector, KIVIProxyObject* proxy,
                                      KIVPrdProxyConnector*& result);

  HRESULT GetConnector(KIVIConnector*& connector);
  HRESULT GetProxyObject(KIVIProxyObject*& proxy);

  // KIVIConnector
  /// Asks the connector. When that gives nothing, the proxy answers, provided that it is up to date
  /// with its target.
  KIVListValKIVBaseUnknown_var Evaluate(const char* interfaceName,
                                        KIVMathTransformation* context) override;
  KIVIConnectable_var GiveAssociatedConnectable() override;
  void SetConnectorElement(const KIVILinkableObject_var& element) override;
  KIVUnicodeString GiveConnectorType() override;
  KIVListValKIVBaseUnknown_var* ListConnections() override;
  KIVListValKIVUnicodeString* ListFamilies() override;
  KIVMathTransformation* GiveContext() override;
  KIVILinkableObject_var GiveReferenceObject() override;

  // KIVISpecUpdate. A proxy connector is also out of date while its proxy cannot reach the target.
  int Update(const KIVBaseUnknown_var& domain) override;
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain) override;
  void SetUpToDate(unsigned char) override {}
  int GetUpdateStamp() override;
  int IsInactive() override { return 0; }

  // KIVIBuildPath, KIVIMove and KIVIProperty. These calls go to the connector. When it lacks the
  // interface, they answer E_FAIL, 0 or nothing.
  HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) override;
  void Move(const KIVMathTransformation& transformation) override;
  KIVListValKIVBaseUnknown_var GetMovable() override;
  void define_property(const char* name, const CORBAAny& value) override;
  void define_properties(const _SEQUENCE_Property& properties) override;
  int get_number_of_properties() override;
  HRESULT get_all_property_names(_SEQUENCE_string& names) override;
  _SEQUENCE_string get_all_property_names() override;
  HRESULT get_property_value(const char* name, CORBAAny& value) override;
  CORBAAny get_property_value(const char* name) override;
  HRESULT get_properties(const _SEQUENCE_string& names, _SEQUENCE_Property& properties) override;
  _SEQUENCE_Property get_properties(const _SEQUENCE_string& names) override;
  HRESULT get_all_properties(_SEQUENCE_Property& properties) override;
  _SEQUENCE_Property get_all_properties() override;
  void delete_property(const char* name) override;
  void delete_properties(const _SEQUENCE_string& names) override;
  int delete_all_properties() override;
  int is_property_defined(const char* name) override;

 private:
  KIVPrdProxyConnector(KIVIConnector* connector, KIVIProxyObject* proxy);

  /// Updates the proxy when its target has changed, unless the proxy's document may not be written.
  bool BringProxyInStep();
  /// Whether the proxy was made for the connector's product, and this product is not loaded for
  /// design.
  bool StandsInForProduct();

  const KIVIConnector_var m_connector;
  const KIVIProxyObject_var m_proxy;
  const KIVIProperty_var m_properties;  ///< The connector's; may be empty.
};

/// The connector inside a KIVPrdProxyConnector. Any other connector is answered itself.
KIVIConnector_var PrdUnwrapped(KIVIConnector* connector);
