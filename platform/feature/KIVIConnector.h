#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

class KIVMathTransformation;
KIV_DECLARE(KIVIConnectable)
KIV_DECLARE(KIVILinkableObject)

/// The end of a connection: it belongs to a product and points at geometry, at a publication or at
/// the product itself. Answered by "CONNECTOR" features, by light connectors (KIVLightConnector),
/// by virtual ones and by proxies of connectors. A list returned by pointer is new and may be null.
KIV_INTERFACE(KIVIConnector, "")
class KIVIConnector : public virtual KIVBaseUnknown {
 public:
  /// The product that holds the connector. Empty while its component is switched off.
  virtual KIVIConnectable_var GiveAssociatedConnectable() = 0;
  /// Aims the connector at `element`; an empty handle clears it.
  virtual void SetConnectorElement(const KIVILinkableObject_var& element) = 0;
  virtual KIVUnicodeString GiveConnectorType() = 0;
  /// The connections that use this connector.
  virtual KIVListValKIVBaseUnknown_var* ListConnections() = 0;
  virtual KIVListValKIVUnicodeString* ListFamilies() = 0;
  /// Where the object pointed at is placed. New, or null.
  virtual KIVMathTransformation* GiveContext() = 0;
  /// The objects behind the connector that answer the interface. May throw.
  virtual KIVListValKIVBaseUnknown_var Evaluate(const char* interfaceName,
                                                KIVMathTransformation* context) = 0;
  /// The object pointed at. Loads no document. Empty while the component is switched off.
  virtual KIVILinkableObject_var GiveReferenceObject() = 0;
};
