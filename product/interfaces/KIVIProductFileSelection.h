#pragma once

#include "product/interfaces/KIVIProductSelection.h"

/// An extractor: takes, out of a choice of files, those that it can turn into products.
KIV_INTERFACE(KIVIProductFileSelection, "", KIVIProductSelection)
class KIVIProductFileSelection : public KIVIProductSelection {
 public:
  /// Appends the file extensions that it knows.
  virtual HRESULT GetRecognizedPathExtensions(KIVListValKIVUnicodeString*& extensions) = 0;

  /// Appends the paths kept; E_UNEXPECTED when there are none.
  virtual HRESULT GetCurrentFiles(KIVListValKIVUnicodeString*& paths) = 0;

  /// Keeps the files that it knows. The two lists are parallel; E_FAIL when one is null or their
  /// sizes differ. What is kept leaves them; when nothing is left, both are deleted and null.
  virtual HRESULT KeepRecognizedFiles(KIVListValKIVUnicodeString*& paths,
                                      KIVListValKIVUnicodeString*& extensions) = 0;

  /// Forgets the files kept.
  virtual HRESULT UnkeepAll() = 0;
};
