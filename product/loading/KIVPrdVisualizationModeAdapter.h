#pragma once

#include "product/interfaces/KIVIPrdVisualizationMode.h"

KIV_DECLARE(KIVPrdVisualizationModeAdapter)

/// Base of the classes that answer KIVIPrdVisualizationMode.
class KIVPrdVisualizationModeAdapter : public KIVIPrdVisualizationMode {
  KIV_CLASS(KIVPrdVisualizationModeAdapter)

 public:
  /// Calls FillCache with the documents whose file is missing.
  HRESULT Activate(const KIVListValKIVBaseUnknown_var& docIds) override;

 protected:
  /// Asks the cache for the document's file, as KIVPrdRepServices::SeekInCache does.
  virtual HRESULT LookUp(KIVIDocId* docId, char*& path, bool produce);

 private:
  /// The documents of this list that could have a visualization file and have none.
  KIVListValKIVBaseUnknown_var Filter(const KIVListValKIVBaseUnknown_var& docIds);
};
