#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)

/// Makes, opens, saves and closes documents. Documents are borrowed from the session: no pointer
/// handed out here carries a reference.
///
/// A document stays in session by its own New or Open, a lock, an editor, unsaved changes, or an
/// open document that points at it. One that was opened by following a link leaves with the last
/// document that points at it, unless one of these holds it then.
///
/// Sources: KIVDocumentOpen.cpp, KIVDocumentSave.cpp, KIVDocumentClose.cpp.
class KIVDocumentServices {
 public:
  /// Makes a document and starts it up. It has no file yet. "Product" and "Part" stand for
  /// "KIVProduct" and "KIVPart". The name becomes the storage name, from which a root product takes
  /// its part number. Fails for an unknown type and for a full path that an open document has, and
  /// leaves the reason as last error. A command that fails, or is undone, leaves its new documents
  /// open: close them before you make them again.
  static HRESULT New(const char* type, KIVDocument*& document, const KIVUnicodeString& name = "");
  /// A new, unnamed document with the content and the identifiers of a template file.
  static HRESULT NewFrom(const KIVUnicodeString& path, KIVDocument*& document);

  /// Opens the document. S_OK: opened by this call. S_FALSE: it was open already, and may close as
  /// if this call had not been made; a KIVDocumentLock keeps it open. A failure leaves the reason
  /// as last error. Without a type, the suffix of the path tells it.
  static HRESULT Open(const KIVUnicodeString& path, KIVDocument*& document, const char* type = "",
                      int readOnly = 0);
  static HRESULT Open(KIVIDocId* id, KIVDocument*& document);

  /// The open document of that name, or null; never loads. One whose name differs in letter case
  /// only is taken when neither an open document nor a file has the exact name.
  static KIVDocument* GetDocumentInSession(const KIVUnicodeString& storageName);
  static KIVDocument* GetDocumentInSession(const KIVIDocId* id);

  /// Writes the document to its file. A bare name goes beside a document that uses this one, or has
  /// used it, and has a file; else to the working folder. Fails for a document without a name.
  /// Pointed documents that have no file yet are saved first, beside this one. Never replaces a
  /// file that the document was not read from or saved to. A failure leaves the old file whole.
  ///
  /// No thread of the program may read the file meanwhile. That would end the lock which keeps
  /// other programs away, and a save of theirs could then damage the file. Copies of the file are
  /// whole when they are made before or after the save.
  ///
  /// Pointed documents that have a file are not saved with it. An edit that is made through an
  /// assembly may lie in one of them: see SaveAll.
  static HRESULT Save(KIVDocument* document);
  /// Saves all documents that have changed, each after those that it uses. When one is refused,
  /// what uses it is not saved either: that file would count on changes that are nowhere. Only a
  /// read-only document, whose changes may last as long as the session, holds up no other. The
  /// result is the first refusal, with its reason as last error; KIVISaveLoadError lists them all.
  static HRESULT SaveAll();
  /// The document moves to the new file, replacing what is there, and keeps its identifiers. The
  /// path has the ending of its type, or none. With a format ("txt", "wrl" ...) an export is
  /// written and the document stays what it was; an export never replaces the file of an open
  /// document.
  static HRESULT SaveAs(KIVDocument* document, const KIVUnicodeString& path,
                        const char* format = "");
  /// Writes a copy, replacing what is there. The document stays what it was, and no other one is
  /// saved: links of the copy to documents without a file hold for this session only.
  static HRESULT SaveCopy(KIVDocument* document, const KIVUnicodeString& path);

  /// Unloads the documents for the user: calls KIVIUnload::Unload on each, between two
  /// KIVSession::UNLOAD events. E_FAIL when at least one could not be unloaded.
  static HRESULT Unload(const KIVListPtrKIVDocument& documents);
  /// Closes the document through its LifeCycleObject; unsaved changes are lost. Without `force`, a
  /// document that is locked, or at which another open one points, is not closed: E_FAIL. It then
  /// closes with the last document that points at it.
  static HRESULT Remove(KIVDocument* document, int force = 0);
};

/// All documents that are opened between KIVStartOpen and the matching KIVEndOpen belong to one
/// open: START_OPEN is sent before the first, and END_OPEN after the last. The calls nest.
void KIVStartOpen();
void KIVEndOpen();
/// S_OK while an open is under way, else E_FAIL.
HRESULT KIVIsOpenStarted();
