#pragma once

#include <memory>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/system/KIVUuid.h"

KIV_DECLARE(KIVDocument)

/// What a file tells about its document without being read whole.
struct KIVDocumentFileHeader {
  KIVString type;
  long long modified = 0;             ///< last change of the content, in seconds since 1970
  KIVUuid uuid;                       ///< of the root container
  std::vector<KIVUuid> pointed = {};  ///< of the documents that its links name
};

/// The file of one document (docs/file-format.md). Each document has one of these, which remembers
/// the file last read or written, so that the next save writes only what has changed.
///
/// Paths are full paths. A failed Read or Save answers E_FAIL and leaves a KIVSaveLoadError of the
/// catalog "KIVFMSaveLoadError" as the last error.
class KIVDocumentFile {
 public:
  /// What a save does when the document has never read or written the file at this path, or
  /// somebody else has written it since.
  enum class OtherFile { Refuse, Replace };

  KIVDocumentFile();
  ~KIVDocumentFile();

  /// Reads only what tells which document a file holds. Repeated calls are cheap: a file that has
  /// not changed is read once. E_FAIL, and no last error, when there is no readable document at
  /// this path.
  static HRESULT ReadHeader(const KIVUnicodeString& path, KIVDocumentFileHeader& header);

  /// Call this before ReadHeader is called for many files: several threads read their headers.
  static void ReadHeaders(const std::vector<KIVUnicodeString>& paths);

  /// A file that was read whole when it was found, so that its opening need not read it again.
  class ReadAhead {
   public:
    ReadAhead();
    ~ReadAhead();
    /// Does what KIVDocumentFile::ReadHeader does, and keeps the content of the last sound file.
    HRESULT ReadHeader(const KIVUnicodeString& path, KIVDocumentFileHeader& header);

   private:
    friend class KIVDocumentFile;
    struct Content;
    std::unique_ptr<Content> m_content;
  };

  /// Checks the file, gives an empty document its containers, pointed documents, features and time
  /// stamp, and closes the file. Runs no start-up and follows no link. After a failure the caller
  /// discards the document. If the file was read `ahead` and has not changed since, it is not read
  /// again.
  ///   "ERR_2002" no file, or no right to read it    "ERR_2004" written by a newer release
  ///   "ERR_2003" no document, or of another type    "ERR_2005" damaged
  ///   "ERR_2012" somebody else has been saving it for ten seconds
  HRESULT Read(const KIVUnicodeString& path, KIVDocument& document, ReadAhead* ahead = nullptr);

  /// Writes the document: its changes when `path` is the file last read or written, else a whole
  /// new file. Whatever happens meanwhile, the path holds the old content or the new. Name and
  /// flags of the document are the caller's to set afterwards; a failure changes nothing.
  ///   "ERR_2006" with Refuse: another file lies there
  ///   "ERR_2027" with Refuse: somebody else has saved it since it was last read or written
  ///   "ERR_2007" it cannot be written, or could not be opened again    "ERR_2014" no such folder
  ///   "ERR_2012" locked by somebody else    "ERR_2013" a file there is replaced only under a lock
  HRESULT Save(KIVDocument& document, const KIVUnicodeString& path, OtherFile otherFile);

  /// Whether somebody else has written the file at this path since it was last read or written.
  bool IsChangedByOther(const KIVUnicodeString& path) const;

  /// Writes a whole file, in place of whatever is there. This is no save of the document: the next
  /// Save does not know of that file.
  static HRESULT SaveCopy(KIVDocument& document, const KIVUnicodeString& path);

  /// Forgets the file that was read. Call this for a document that was made from a template, since
  /// it has no file of its own yet.
  void Forget();

 private:
  struct State;
  std::unique_ptr<State> m_state;
};
