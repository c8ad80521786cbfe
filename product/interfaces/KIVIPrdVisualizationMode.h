#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVILinkToVisu)

/// Provides the cache files from which documents are shown without being loaded.
KIV_INTERFACE(KIVIPrdVisualizationMode, "{30013962-5110-11D6-BE90-000347C7F85F}")
class KIVIPrdVisualizationMode : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Activate(const KIVListValKIVBaseUnknown_var& docIds) = 0;

  /// Makes the missing visualization files. The user can stop this in the progress bar.
  virtual HRESULT FillCache(const KIVListValKIVBaseUnknown_var& docIds) = 0;

  /// The path of the document's visualization file, which is made when missing. The caller frees
  /// `path`.
  virtual HRESULT SeekCacheFile(KIVIDocId_var docId, char*& path) = 0;

  /// A link that draws the document from its visualization file.
  virtual HRESULT GetVisuLink(KIVIDocId_var docId, KIVILinkToVisu_var& link) = 0;
};
