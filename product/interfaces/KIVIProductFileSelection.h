#pragma once

#include "product/interfaces/KIVIProductSelection.h"

/// An extractor. From a selection of files, it takes those that it can turn into products.
KIV_INTERFACE(KIVIProductFileSelection, "", KIVIProductSelection)
class KIVIProductFileSelection : public KIVIProductSelection {
 public:
  /// Appends the file extensions that this extractor accepts.
  virtual HRESULT GetRecognizedPathExtensions(KIVListValKIVUnicodeString*& extensions) = 0;

  /// Appends the paths kept; E_UNEXPECTED when there are none.
  virtual HRESULT GetCurrentFiles(KIVListValKIVUnicodeString*& paths) = 0;

  /// Takes the files that this extractor accepts, and removes them from the lists. The two lists
  /// are parallel; E_FAIL when one is null or their sizes differ. When no file is left, both lists
  /// are deleted and set to null.
  virtual HRESULT KeepRecognizedFiles(KIVListValKIVUnicodeString*& paths,
                                      KIVListValKIVUnicodeString*& extensions) = 0;

  /// Forgets the files kept.
  virtual HRESULT UnkeepAll() = 0;
};
