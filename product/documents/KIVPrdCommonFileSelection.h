#pragma once

#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

KIV_DECLARE(KIVPrdCommonFileSelection)

/// Base of the extractors. Its catalog names the file extensions that it accepts. It makes a new
/// reference for each file, with the file as its shape.
///
/// An extractor is a data extension of a late type of its own. Its resource catalog has the name of
/// that late type; see KIVPrdSelectionServices.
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
  explicit KIVPrdCommonFileSelection(const char* catalog);

  /// Whether KeepRecognizedFiles takes this file.
  virtual bool Recognizes(const KIVUnicodeString& path, const KIVUnicodeString& extension) const;

  /// The file extension in the letter case that the catalogs use. Unchanged when no catalog has it.
  static KIVUnicodeString DeclaredSpelling(const KIVUnicodeString& extension);

  const KIVListValKIVUnicodeString& CurrentFiles() const { return m_currentFiles; }
  const KIVListValKIVUnicodeString& RecognizedExtensions() const { return m_recognizedExtensions; }

 private:
  KIVListValKIVUnicodeString m_currentFiles;
  KIVListValKIVUnicodeString m_recognizedExtensions;
};
