#pragma once

// Internal to the document library.

#include "platform/document/KIVIDocId.h"

KIV_DECLARE(KIVDocId)
KIV_DECLARE(KIVDocument)

/// Names a document, open or not. The session has one identifier for each full path that was ever
/// named, and one for each document without such a path. A document keeps its identifier when it is
/// renamed. If the new path had an identifier already, that one is displaced: callers may still
/// hold it, and it then names whatever document has that path.
class KIVDocId final : public KIVIDocId {
  KIV_CLASS(KIVDocId)

 public:
  /// The identifier for a path, for "#" and a number, or for the bare name of an open document.
  static KIVDocId& ForName(const KIVUnicodeString& name, const KIVString& type);
  /// The session's own identifier for the document that `id` names now. Null for null.
  static KIVDocId* Of(const KIVIDocId* id);
  /// A new identifier, for a document that has no name yet.
  static KIVDocId& MakeUnnamed(const KIVString& type);
  /// Ends the identifier of a closed document that never got a path, if only the caller has a
  /// handle on it.
  static void EndUnnamed(const KIVDocId_var& id);

  /// Makes the path absolute, without "." and "..", and without symbolic links among its folders.
  static KIVUnicodeString FullPath(const KIVUnicodeString& path);
  /// The full path at which the file itself lies: that of the target for a symbolic link.
  static KIVUnicodeString FileBehind(const KIVUnicodeString& fullPath);
  /// Whether the name has no folder, as "Pump.KIVPart". True for the empty name, too.
  static bool IsBareName(const KIVUnicodeString& name);
  static KIVUnicodeString FileOf(const KIVUnicodeString& path);
  static KIVUnicodeString FolderOf(const KIVUnicodeString& path);

  KIVIDocEnvironment* GetDocEnvironment() const override;
  KIVUnicodeString GetIdentifier() const override;
  KIVUnicodeString GetType() const override { return m_type; }
  KIVUnicodeString GetDisplayName() const override;

  /// A full path, a bare name, or empty.
  const KIVUnicodeString& Name() const { return m_name; }
  /// The name of the document in a link: the full path, or else "#" and the number, which still
  /// finds the document after it got a name.
  KIVUnicodeString LinkName() const;
  void Rename(const KIVUnicodeString& name);

  /// The document that this identifier names; null while it is not open.
  KIVDocument* Document() const { return m_document; }
  void SetDocument(KIVDocument* document);
  /// The latest document that was made for this identifier, perhaps closed by now. For
  /// KIVDocumentTable.
  KIVDocument*& Latest() { return m_latest; }

 private:
  KIVUnicodeString NumberName() const;

  KIVUnicodeString m_name;
  KIVUnicodeString m_type;
  KIVDocument* m_document = nullptr;
  KIVDocument* m_latest = nullptr;
  int m_number = 0;
  bool m_isDisplaced = false;
};
