#pragma once

// The texts and widths of bills and reports, read from the catalogs once in a session.

#include "platform/system/KIVBaseUnknown.h"

struct PrdBomTexts {
  static const PrdBomTexts& Get();
  PrdBomTexts();

  /// The width of a column in framed text.
  int WidthOf(const KIVUnicodeString& column) const;

  // What frames are drawn with
  KIVUnicodeString blank, vertical, horizontal, crossing, border;
  // What stands before a value
  KIVUnicodeString generated, searchOrder, none, title, recap, differentParts, totalParts, notFound;
  // Names of columns
  KIVUnicodeString quantity, type, partNumber, nomenclature, revision, source, description,
      definition, number;
  /// The names of the sources of a product, in the order of KivProductSource.
  KIVUnicodeString sources[3];
  bool isCompact = true;

 private:
  void ReadWidths(bool builtInOnly);

  std::vector<std::pair<KIVUnicodeString, int>> m_widths;
  int m_otherWidth = 25;
};

/// A message of the catalog "KIVAsmBom", or `fallback`.
KIVUnicodeString PrdBomMessage(const char* name, const char* fallback);
