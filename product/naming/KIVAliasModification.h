#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIAlias)
class KIVBasicNameServer;

/// Undo record of an object's move from one name to another in a name server. An empty old name
/// stands for an addition, an empty new one for a removal.
class KIVAliasModification : public KIVSpecModification {
  KIV_CLASS(KIVAliasModification)

 public:
  KIVAliasModification(KIVBasicNameServer* server, const KIVUnicodeString& oldName,
                       const KIVUnicodeString& newName, KIVIAlias* object);
  HRESULT GetModifiedObject(KIVIAlias*& object);
};
