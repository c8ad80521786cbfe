#pragma once

#include <optional>
#include <vector>

#include "platform/system/KIVTime.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

class KIVDocument;
class KIVIDocId;

/// What is shown of a part or a document of shapes while it is not loaded, in a file beside it. A
/// part's file holds its default representation, any other one all shapes. The further
/// representations of a part follow in files of their own.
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
  /// Another document whose shapes the file holds, in the state that the document had at the time
  /// `stamp`. 0: the file lacks these shapes, since the document had no file, or had edits.
  struct Source {
    KIVUnicodeString path;
    KIVTime stamp;
  };
  struct Head {
    std::vector<Source> sources;  ///< Also of the further representations.
    /// The names of these, in the order of their files: the present one, then former ones.
    std::vector<KIVListValKIVUnicodeString> others;
    KIVUnicodeString partNumber;
    KIVVisPropertiesValues look;  ///< What the root sets itself.
    bool isMissing = false;       ///< In a file of an earlier version.
  };

  /// E_FAIL while the session holds another state of one of the sources than their files do.
  /// KIVCacheRefused: the file cannot be written, and the path is as it was.
  static HRESULT Write(KIVDocument& document, const KIVUnicodeString& path);
  /// The triangles; nothing for a file that is missing or damaged.
  static std::optional<std::vector<float>> Read(const KIVUnicodeString& path);
  /// The head of the file; nothing when the file is missing or its head is damaged.
  static std::optional<Head> ReadHead(const KIVUnicodeString& path);
  /// The file of the n-th further representation, which lies beside `path`. 0: `path` itself.
  static KIVUnicodeString PathOfOther(const KIVUnicodeString& path, std::size_t number);

  /// Whether the file of an open document shows what this representation does: of the
  /// representations that a part has, only the default one is there.
  static bool Holds(const KIVDocument* document, const KIVBaseUnknown* representation);

  // These two answer null when there is no file that is up to date: made from the stored states of
  // the document and of all sources.

  /// The file as an open document, if it is one.
  static KIVDocument* GetInSession(KIVIDocId* document);
  /// The same, but opens the file when it exists. When the part has a further representation of
  /// that name, this opens the file of that one.
  static KIVDocument* Open(KIVIDocId* document, const KIVUnicodeString& representation = "");

  /// What the file said when it was last looked for. Borrowed until the next look; null for none.
  static const Head* GetHead(KIVIDocId* document);
  /// The paths of the parts that have this part number, by what their files said then.
  static std::vector<KIVUnicodeString> FindParts(const KIVUnicodeString& partNumber);

  /// Whether an open document is in the state of that time. One with unsaved changes is not; nor is
  /// one that somebody else has saved since it was read.
  static bool IsAsStored(const KIVDocument& document, const KIVTime& stored);
  /// The time of the state that a document's file holds; 0 without a file.
  static KIVTime StoredTimeOf(const KIVUnicodeString& document);
};
