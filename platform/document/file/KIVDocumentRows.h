#pragma once

// A document turned into the rows of its file, and back.

#include <map>

#include "platform/document/file/KIVFileDatabase.h"

struct KIVDocumentState;
class KIVPointedDocument;

/// The numbers by which the blocks of one file name other documents. They last as long as the file
/// is only changed, for the blocks that a save leaves alone go on using them. Several may
/// name one document.
using KIVPointedNumbers = std::map<std::uint32_t, KIVPointedDocument*>;

/// Fills an empty document, and uses the blocks up. Throws a KIVFileFailure for rows that make no
/// document.
KIVPointedNumbers KIVLoadRows(const KIVFileHead& head, KIVBlockQueue& blocks,
                              KIVDocumentState& document);

/// The rows for a file at `path`. Documents that have no number yet are added to `numbers`.
/// Throws a KIVFileFailure rather than finish rows that KIVLoadRows would refuse.
KIVFileHead KIVMakeRows(KIVDocumentState& document, const std::string& path, KIVBlockChoice choice,
                        KIVPointedNumbers& numbers, const KIVBlockSink& putBlock);

/// Tells the document that what KIVMakeRows gave is in its file now.
void KIVMarkRowsSaved(KIVDocumentState& document);
