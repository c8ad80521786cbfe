#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIPrdObjectPublisher)
KIV_DECLARE(KIVISpecObject)

/// What the module's services ask of a connection.
KIV_INTERFACE(KIVConnectionExtCalls, "")
class KIVConnectionExtCalls : public virtual KIVBaseUnknown {
 public:
  /// Adds the path of a publication, which need not exist yet, to the connector family of that
  /// name.
  virtual void AddPublicPath(const KIVUnicodeString& family,
                             const KIVIPrdObjectPublisher_var& publisher,
                             const KIVUnicodeString& publicName) = 0;

  /// Puts a connector at the position where the connector family has lost one.
  virtual void FillGap(const KIVISpecObject_var& family, int position,
                       const KIVIConnector_var& connector, bool withProxy) = 0;
};
