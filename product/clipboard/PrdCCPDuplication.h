#pragma once

#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "product/interfaces/KIVIProduct.h"

/// The names of the files that the open documents have, and of those that they point at: an earlier
/// duplicate that is not loaded must not have its file written over. For one command.
class PrdFileNamesInUse {
 public:
  /// Asks only the documents that have come since the last time.
  const std::unordered_set<KIVUnicodeString>& Collect();

  /// Of the latest copy of the file; 0 before the first. Up to there all numbers are taken.
  int& LatestNumberOf(const KIVUnicodeString& fileName) { return m_latestNumbers[fileName]; }

 private:
  std::unordered_set<KIVUnicodeString> m_names;  // In upper case.
  std::unordered_map<KIVUnicodeString, int> m_latestNumbers;
  int m_asked = 0;  // That many of the session's documents.
};

/// Opens a copy of the reference's document as it is in memory, and gives its root the first part
/// number "Copy (n) of …" that is free in the container's document. The copy has no file, and
/// shares the documents that the original points at. The original stays as it is.
///
/// Several copies share `fileNames`.
HRESULT DuplicateProductDocumentThroughFile(const KIVIProduct_var& reference,
                                            KIVIProduct_var& newRoot,
                                            const KIVIContainer_var& container,
                                            PrdFileNamesInUse& fileNames);
