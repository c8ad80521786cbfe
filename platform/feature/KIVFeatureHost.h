#pragma once

#include "platform/feature/KIVFeatureLink.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVSequence.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)

/// What a KIVFeatureStore needs of the document around it.
class KIVFeatureHost {
 public:
  virtual KIVDocument* GetDocument() = 0;
  /// Marks the document as dirty, with the present time as time of its last change. Called at each
  /// write, and by undo and redo.
  virtual void MarkChanged() = 0;

  // Links. A KIVPointedDocument, here called entry, stands for one document that links of this one
  // name. It lives as long as the host.

  /// The KIVPointedDocument for a document in session, which may be the host's own; made when
  /// missing.
  virtual KIVPointedDocument* GetEntry(KIVDocument* target) = 0;
  virtual KIVIDocId* GetId(KIVPointedDocument* entry) = 0;
  /// Called when the number of references and pointers that lead from the store to the document
  /// behind `entry` has changed by `change`.
  virtual void CountLinks(KIVPointedDocument* entry, int change) = 0;
  /// The document behind `entry`, loaded as far as the KIVFlavorParam and KIVNoLoadScope allow, or
  /// null. Called at each read of a pointer whose target is not loaded: a repeated failure must be
  /// cheap.
  virtual KIVDocument* Follow(KIVPointedDocument* entry, int flavor) = 0;
  /// Whether the document behind `entry` is in session, or its file can be found. Loads nothing.
  virtual bool CanFollow(KIVPointedDocument* entry) = 0;
  /// Makes the next Follow look for the file again.
  virtual void ForgetFailure(KIVPointedDocument* entry) = 0;
  /// Reports to the user that the document behind `entry` is there, but lacks a feature that a link
  /// names. Called once for each link.
  virtual void ReportLostObject(KIVPointedDocument* entry) = 0;

  virtual _SEQUENCE_octet Encode(const KIVFeatureLink& link) = 0;
  /// Reads a link from what Encode has made of it; false for damaged bytes.
  virtual bool Decode(const _SEQUENCE_octet& bytes, KIVFeatureLink& link) = 0;

  /// Has the document saved again, though nobody has edited it: after a load, an undo or a redo, or
  /// when its pointers have followed a change elsewhere. Does nothing while it has neither a file
  /// nor changes: a command has made it that the user has undone.
  virtual void MarkOutdatedByLoad() = 0;

 protected:
  ~KIVFeatureHost() = default;
};
