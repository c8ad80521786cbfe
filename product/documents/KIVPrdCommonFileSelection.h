#pragma once

#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

KIV_DECLARE(KIVPrdCommonFileSelection)

/// Base of the extractors: keeps the files whose extension the derived class knows.
class KIVPrdCommonFileSelection : public KIVIProductFileSelection {
  KIV_CLASS(KIVPrdCommonFileSelection)

 public:
  // KIVIProductSelection
  HRESULT ExtractProducts(KIVIContainer* container, KIVIProduct* father,
                          KIVListValKIVBaseUnknown_var*& products) override;
  HRESULT GetSelectionCount(int& count) override;

  // KIVIProductFileSelection
  HRESULT GetRecognizedPathExtensions(KIVListValKIVUnicodeString*& extensions) override;
  HRESULT GetCurrentFiles(KIVListValKIVUnicodeString*& paths) override;
  HRESULT KeepRecognizedFiles(KIVListValKIVUnicodeString*& paths,
                              KIVListValKIVUnicodeString*& extensions) override;
  HRESULT UnkeepAll() override;

 protected:
  /// The paths kept; null before the first choice.
  KIVListValKIVUnicodeString* currentFiles = nullptr;

  KIVListValKIVUnicodeString* recognizedExtensions = nullptr;
};
