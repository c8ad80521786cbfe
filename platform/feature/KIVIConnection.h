#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIConnector)

/// Joins connectors, which it keeps in named families. Answered by "CONNECTION" features. A list
/// returned is new and may be null.
KIV_INTERFACE(KIVIConnection, "")
class KIVIConnection : public virtual KIVBaseUnknown {
 public:
  /// The names of the families, in the order in which the connection holds them.
  virtual KIVListValKIVUnicodeString* ListFamilies() = 0;
  /// The connectors of these families; of all families for null.
  virtual KIVListValKIVBaseUnknown_var* ListConnectors(KIVListValKIVUnicodeString* families) = 0;
  virtual KIVListValKIVUnicodeString* GiveMatchingConnectorsType() = 0;
  virtual KIVUnicodeString GiveConnectionType() = 0;
  virtual void AddConnector(const KIVIConnector_var& connector, const KIVUnicodeString& family) = 0;
  /// Takes the connector out of the family. An empty handle removes the whole family.
  virtual void RemoveConnector(const KIVIConnector_var& connector,
                               const KIVUnicodeString& family) = 0;
};
