#pragma once

#include "platform/feature/KIVIConnector.h"

class KIVMathTransformation;
KIV_DECLARE(KIVIConnectable)
KIV_DECLARE(KIVILinkableObject)

KIV_DECLARE(KIVLightConnector)

/// A connector that keeps only its geometry and its product, in the attributes
/// "_ConnectorToGeometry" and "_ConnectorToProduct" of the feature that it extends.
class KIVLightConnector : public KIVIConnector {
  KIV_CLASS(KIVLightConnector)

 public:
  // KIVIConnector
  KIVIConnectable_var GiveAssociatedConnectable() override;
  void SetConnectorElement(const KIVILinkableObject_var& element) override;
  KIVUnicodeString GiveConnectorType() override;
  KIVListValKIVBaseUnknown_var* ListConnections() override;
  KIVListValKIVUnicodeString* ListFamilies() override;
  KIVMathTransformation* GiveContext() override;
  KIVListValKIVBaseUnknown_var Evaluate(const char* interfaceName,
                                        KIVMathTransformation* context) override;
  KIVILinkableObject_var GiveReferenceObject() override;
};
