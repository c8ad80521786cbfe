#pragma once

#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The documents that the stored links of a document name, loaded or not. Answered by documents.
KIV_INTERFACE(KIVIPointedSymbols, "")
class KIVIPointedSymbols : public virtual KIVBaseUnknown {
 public:
  /// Appends a KIVIDocId for each document that a link names, in the order of the first links.
  /// `kind` has no effect.
  virtual HRESULT ListPointedDocuments(int kind, KIVListValKIVBaseUnknown_var& ids) = 0;
  /// How many references and pointers lead into that document.
  virtual int GetLinkCount(KIVIDocId* id) = 0;
  /// Makes all links to one document name the same objects in another. Not undoable. E_FAIL when no
  /// link names the old one.
  virtual HRESULT ReplacePointedDocument(KIVIDocId* oldId, KIVIDocId* newId) = 0;
};
