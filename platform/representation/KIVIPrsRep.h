#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVILinkableObject)

/// The stored side of a representation: its name and its links to shapes. The shape, the link and
/// the document of one number belong together; numbers count from 1. Lists are new; changes are
/// undoable.
KIV_INTERFACE(KIVIPrsRep, "")
class KIVIPrsRep : public virtual KIVBaseUnknown {
 public:
  virtual int GetCount() = 0;
  /// One entry for each shape. A shape that is not loaded is loaded now, if the load rule
  /// (KIVIPrdRepresentation) allows it; else its entry is empty.
  virtual KIVListValKIVBaseUnknown_var* ListShapes() = 0;
  /// One KIVIDocId for each shape, empty where the link names no document. Loads nothing.
  virtual KIVListValKIVBaseUnknown_var* ListDocIds() = 0;
  /// Storage name and document type of each shape. Loads nothing.
  virtual HRESULT ListPaths(KIVListValKIVUnicodeString*& paths,
                            KIVListValKIVUnicodeString*& types) = 0;
  /// The stored link to a shape; empty when there is no such shape. Loads nothing.
  virtual _SEQUENCE_octet GetLink(int shape) = 0;
  virtual HRESULT AddLink(const _SEQUENCE_octet& link) = 0;
  /// Adds the object or, with an empty handle, the file at `path`, without loading it. An empty
  /// `type` is told by the file's suffix.
  virtual HRESULT AddShape(const KIVILinkableObject_var& shape, const KIVUnicodeString& type,
                           const KIVUnicodeString& path) = 0;
  virtual HRESULT RemoveShape(int shape) = 0;
  virtual void SetName(const KIVUnicodeString& name) = 0;
  /// Counts one more place where the representation is shown, as KIVIPrdRepresentation::Connect
  /// does, but connects no model events and draws nothing. Call KIVIPrdRepresentation::Disconnect
  /// when it is no longer shown there.
  virtual void ConnectShared() = 0;
};
