#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by objects that store a path (connection, connector family, product link, input,
/// publication). They are told here when something on this path has changed.
KIV_INTERFACE(KIVIPublicationImpacts, "")
class KIVIPublicationImpacts : public virtual KIVBaseUnknown {
 public:
  /// The target is being removed, or has changed. At the end of the transaction, the object looks
  /// for its target again. The argument is not read.
  virtual void WarnOrDelete(KIVBaseUnknown* target) = 0;

  /// A component on the path was renamed. Replaces the name at `level` of the path (from 1, ".."
  /// not counted) by the present instance name of `product`.
  virtual void ChangePath(const KIVBaseUnknown_var& product, int level) = 0;

  /// Looks the target up again.
  virtual void Reconnect() = 0;

  /// The texts that describe the object in a list of impacts.
  virtual void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                              KIVUnicodeString& path) = 0;

  /// A publication of `product` was renamed. The new name comes first.
  virtual void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                             const KIVUnicodeString& oldName) = 0;

  /// The publication at which an input points, which the caller releases. Null on connections,
  /// families, product links and publications.
  virtual KIVBaseUnknown* GetPublication() = 0;
};
