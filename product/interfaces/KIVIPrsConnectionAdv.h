#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)

/// Operations of a connection beyond KIVIConnection.
KIV_INTERFACE(KIVIPrsConnectionAdv, "{D36AD0B1-EFC4-4DBD-8A5E-BCDE7AC78B85}")
class KIVIPrsConnectionAdv : public virtual KIVBaseUnknown {
 public:
  /// Adds a connector to those that the connection holds under the name `family`. With `withProxy`,
  /// a proxy, which stands for the target while that is not loaded, is made in `container`.
  virtual void AddConnector(const KIVIConnector_var& connector, const KIVUnicodeString& family,
                            unsigned char withProxy, const KIVIContainer_var& container) = 0;

  /// Makes the connection look up again, at the next use, the publications that its paths name.
  virtual void RemoveAllPublishers() = 0;
};
