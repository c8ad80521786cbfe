#pragma once

#include <optional>
#include <vector>

#include "platform/system/KIVTime.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVDocument;
class KIVIDocId;

/// The file beside a part or a document of shapes that holds what is drawn while that document is
/// not loaded. The file of a part holds its default representation, that of a document of shapes
/// all shapes. Each further representation of a part has a file of its own.
/// KIVPrdRepServices::SeekInCache finds and makes these files.
///
/// Such a file begins with the eight bytes "KIVcgr3\n" and two sums, that of the head and that of
/// the triangles. The head follows, after its length: a row of names and values, texts that each
/// end with a zero; a reader skips names that it does not know. Then come the number of triangles,
/// and nine single-precision numbers for each; four bytes a number, little-endian. A file that
/// begins with "KIVcgr2\n" has no sums. One that begins with "KIVcgr1\n" has no head either, and
/// counts as out of date wherever another one can take its place.
///
/// A file can be made again, so its writer does not wait until it is on the disk. When a power cut
/// has damaged the head or the triangles, their sum is wrong, and the file counts as missing as
/// soon as the damaged half is read.
class KIVVisualizationFile {
 public:
  /// Another document whose shapes the file holds, in the state that has the time stamp `stamp`. 0:
  /// the file lacks these shapes, since the document had no file, or had edits.
  struct Source {
    KIVUnicodeString path;
    KIVTime stamp;
  };
  struct Head {
    std::vector<Source> sources;  ///< Of all representations.
    /// The names of each representation but the default one, in the order of their files: the
    /// present name, then former ones.
    std::vector<KIVListValKIVUnicodeString> others;
    KIVUnicodeString partNumber;
    KIVVisPropertiesValues look;  ///< The graphic properties that the part itself sets.
    bool isMissing = false;       ///< The file is of a version without a head.
  };

  /// Writes the visualization file of an open document. E_FAIL while a document whose shapes it
  /// would hold has edits, or differs from its file. KIVCacheRefused: the file cannot be written,
  /// and what was at `path` is unchanged.
  static HRESULT Write(KIVDocument& document, const KIVUnicodeString& path);
  /// The triangles in the file; nothing for a file that is missing or damaged.
  static std::optional<std::vector<float>> Read(const KIVUnicodeString& path);
  /// The head of the file; nothing when the file is missing or its head is damaged.
  static std::optional<Head> ReadHead(const KIVUnicodeString& path);
  /// The path of a file for a representation that is not the part's default one. `path` is the file
  /// of the default one, and `number` counts the others from 1; for 0, gives `path` itself.
  static KIVUnicodeString PathOfOther(const KIVUnicodeString& path, std::size_t number);

  /// Whether the visualization file of an open document shows what `representation` does. Of the
  /// representations of a part, only the default one is in that file.
  static bool Holds(const KIVDocument* document, const KIVBaseUnknown* representation);

  // GetInSession and Open take the document that the file belongs to. They return null when no file
  // is up to date, which means: made from the last saved states of that document and of the others
  // whose shapes the file holds.

  /// The visualization file as an open document; null when it is not open.
  static KIVDocument* GetInSession(KIVIDocId* document);
  /// Whether a former state of the document has had a visualization file in this session, from
  /// which something may still be drawn. Until NoteFormerUnused.
  static bool WasReplaced(KIVIDocId* document);
  static void NoteFormerUnused(KIVIDocId* document);
  /// Opens the visualization file when it isn't open. Makes it again when it was up to date before
  /// in this session; that opens the document in passing, at most once in a KIVDrawing. When the
  /// part has a further representation of that name, the file of that representation is opened.
  static KIVDocument* Open(KIVIDocId* document, const KIVUnicodeString& representation = "");

  /// The head of the document's visualization file, as it was when that file was last looked for.
  /// Borrowed until somebody looks for it again; null when there was no file.
  static const Head* GetHead(KIVIDocId* document);
  /// The paths of the parts that have this part number, by the heads of the visualization files
  /// that this session has read.
  static std::vector<KIVUnicodeString> FindParts(const KIVUnicodeString& partNumber);

  /// Whether an open document is in the saved state that has the time stamp `stored`. One with
  /// unsaved changes is not; nor is one whose file somebody else has saved since it was read.
  static bool IsAsStored(const KIVDocument& document, const KIVTime& stored);
  /// The time stamp in a document's file; 0 without a file.
  static KIVTime StoredTimeOf(const KIVUnicodeString& document);
};
