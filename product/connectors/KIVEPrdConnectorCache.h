#pragma once

#include "product/connectors/KIVEPrdConnector.h"

KIV_DECLARE(KIVEPrdConnectorCache)

/// A connector that remembers its target. It takes the place of its base class for every
/// interface.
class KIVEPrdConnectorCache : public KIVEPrdConnector {
  KIV_CLASS(KIVEPrdConnectorCache)

 public:
  KIVILinkableObject_var GiveReferenceObject() override;

  /// The names from the topmost father down to the connector, with "/" between them. Empty when
  /// the connector's name holds no ".".
  KIVUnicodeString ConnectorSpecPath();

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  /// What an answer depends on. The stamps, and the part that stands there, catch the changes that
  /// nobody announces: undo and redo.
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

  KIVILinkableObject_var m_target;
  KIVIProduct_var m_place;  // Of the part that has it, when that lies below the component.
  Version m_targetVersion;
};
