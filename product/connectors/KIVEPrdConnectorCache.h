#pragma once

#include "product/connectors/KIVEPrdConnector.h"

KIV_DECLARE(KIVEPrdConnectorCache)

/// A connector that remembers its target. Connector features use this class; KIVEPrdConnector is
/// only its base.
class KIVEPrdConnectorCache : public KIVEPrdConnector {
  KIV_CLASS(KIVEPrdConnectorCache)

 public:
  KIVILinkableObject_var GiveReferenceObject() override;

  /// The names from the topmost father down to the connector, with "/" between them. Empty when
  /// the connector's name holds no ".".
  KIVUnicodeString ConnectorSpecPath();

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  /// The state of the connector and its part when m_target was looked up. GiveReferenceObject
  /// compares it with the present state at each call, since an undo or a redo sends no
  /// notification.
  struct Version {
    KIVBaseUnknown_var part;
    unsigned resets = 0;
    unsigned referenceResets = 0;
    int stamp = 0;
    int referenceStamp = 0;

    bool operator==(const Version&) const = default;
  };

  Version GetVersion();
  bool MayKeep(const KIVILinkableObject_var& target);
  bool IsPlaceThere();

  /// The component that has the target, and its reference at that time. Empty when that is the
  /// connector's own component.
  struct Place {
    KIVIProduct_var component, part;
  };

  KIVILinkableObject_var m_target;
  Place m_place;
  Version m_targetVersion;
};
