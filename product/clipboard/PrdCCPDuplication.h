#pragma once

#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "product/interfaces/KIVIProduct.h"

/// The file names of all open documents, and of the documents at which they point. A new duplicate
/// must not get the file name of an earlier one that is closed. Make one for each command.
class PrdFileNamesInUse {
 public:
  /// Adds the names of documents that were opened since the last call, and returns all names.
  const std::unordered_set<KIVUnicodeString>& Collect();

  /// The number of the latest copy of this file; 0 before the first. All numbers up to this one are
  /// taken.
  int& LatestNumberOf(const KIVUnicodeString& fileName) { return m_latestNumbers[fileName]; }

 private:
  std::unordered_set<KIVUnicodeString> m_names;  // In upper case.
  std::unordered_map<KIVUnicodeString, int> m_latestNumbers;
  int m_asked = 0;  // How many of the session's documents Collect has read.
};

/// Opens a copy of the reference's document with all unsaved changes, and gives its root the first
/// part number "Copy (n) of …" that is free in the container's document. The copy has no file, and
/// uses the same sub-assemblies as the original. The original stays as it is. Several copies share
/// `fileNames`.
HRESULT DuplicateProductDocumentThroughFile(const KIVIProduct_var& reference,
                                            KIVIProduct_var& newRoot,
                                            const KIVIContainer_var& container,
                                            PrdFileNamesInUse& fileNames);
