#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnection)
KIV_DECLARE(KIVISpecObject)

/// A named set of connections of a product.
KIV_INTERFACE(KIVIPrdDiscipline, "")
class KIVIPrdDiscipline : public virtual KIVBaseUnknown {
 public:
  /// Makes a connection. `shape` is the feature that the connection serves, such as a constraint.
  /// When something happens to an end of the connection, `shape` is told through KIVICstChanged.
  /// `shape` and `model` may be empty. An empty handle on failure.
  virtual KIVIConnection_var CreateConnection(const KIVUnicodeString& name,
                                              const KIVISpecObject_var& shape,
                                              const KIVISpecObject_var& model) = 0;

  virtual void RemoveConnection(const KIVBaseUnknown_var& connection) = 0;

  /// Does nothing.
  virtual void Reserved() = 0;

  virtual void ForEachInstance(const KIVBaseUnknown_var& object,
                               void (*function)(KIVISpecObject_var&)) = 0;

  /// A new list of the connections that answer the interface; null stands for "KIVIPrdConnection".
  virtual HRESULT ListConnections(KIVListValKIVBaseUnknown_var*& connections,
                                  const char* interfaceName) = 0;

  /// Makes a connection as an instance of the feature `model`. When `model` is empty,
  /// `productConnection` decides: 1 makes a connection that holds links and other connections by
  /// role, 0 a plain one. An empty handle on failure.
  virtual KIVIPrdConnection_var CreatePrdConnection(const KIVUnicodeString& name,
                                                    const KIVISpecObject_var& model,
                                                    unsigned char productConnection) = 0;

  /// Removes a connection. 1 when it was in the discipline, else 0.
  virtual int RemovePrdConnection(const KIVIPrdConnection_var& connection) = 0;
};
