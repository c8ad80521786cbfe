#pragma once

// A document turned into the rows of its file, and back.

#include <map>

#include "platform/document/file/KIVFileDatabase.h"

struct KIVDocumentState;
class KIVPointedDocument;

/// The numbers by which the blocks of one file name other documents. They stay the same until the
/// file is written whole, since a save leaves blocks with these numbers as they are. Several
/// numbers may name one document.
using KIVPointedNumbers = std::map<std::uint32_t, KIVPointedDocument*>;

/// Fills an empty document from the rows, and empties `blocks`. Throws a KIVFileFailure for rows
/// that make no document.
KIVPointedNumbers KIVLoadRows(const KIVFileHead& head, KIVBlockQueue& blocks,
                              KIVDocumentState& document);

/// The rows for a file at `path`. Documents that have no number yet are added to `numbers`.
/// Throws a KIVFileFailure rather than finish rows that KIVLoadRows would refuse.
KIVFileHead KIVMakeRows(KIVDocumentState& document, const std::string& path, KIVBlockChoice choice,
                        KIVPointedNumbers& numbers, const KIVBlockSink& putBlock);

/// Call this when the rows from KIVMakeRows are in the file: the next save writes only what has
/// changed since.
void KIVMarkRowsSaved(KIVDocumentState& document);
