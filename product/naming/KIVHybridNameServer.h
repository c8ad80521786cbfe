#pragma once

#include <functional>

#include "product/interfaces/KIVPrdForward.h"
#include "product/naming/KIVBasicNameServer.h"

KIV_DECLARE(KIVHybridNameServer)
KIV_DECLARE(KIVIAlias)

/// The name server of a document's part numbers. A document *includes* those whose root products it
/// uses. The server also holds the part numbers of the documents that its own includes (its
/// subsets), and answers to the servers of the documents that include its own (its super sets). A
/// name is counted once for each subset that has it. It is entered in the super sets with the first
/// of these subsets, and removed there with the last.
class KIVHybridNameServer : public KIVBasicNameServer {
  KIV_CLASS(KIVHybridNameServer)

 public:
  /// S_OK when the name is free in this server and in those of all documents that include this one.
  HRESULT IsFree(const KIVUnicodeString& name) override;

  /// Adds the server of a document that includes this one. E_UNEXPECTED when it was added already,
  /// E_NOINTERFACE when it is no KIVHybridNameServer.
  HRESULT AddSuperSet(KIVINameServer* server);

  /// Removes the server of a document that no longer includes this one. E_FAIL when no document
  /// includes this one.
  HRESULT RemoveSuperSet(KIVINameServer* server);
  bool HasSuperSet(const KIVHybridNameServer_var& server) const {
    return m_superSets.Locate(server) != 0;
  }

  /// Whether `server` belongs to a document that includes this one, directly or through others.
  bool AnswersTo(const KIVHybridNameServer_var& server);

  /// This server, and those of all documents that include this one, directly or through others.
  /// Documents above that are out of use (IsOutOfUse) are left out.
  std::vector<KIVHybridNameServer_var> ListUpward();

  HRESULT InitWithList(KIVListPtrKIVIAlias& objects);

  /// Enters the objects here and in all including documents. An object that is entered already is
  /// counted once more. E_FAIL when one is in conflict. `flag` has no effect.
  HRESULT AppendList(KIVListPtrKIVIAlias& objects, unsigned char flag);

  /// Enters the objects of this document again, each under its present name.
  void Refresh(const KIVListPtrKIVIAlias& objects);

  /// Like CreateName, for a name that is also free in all including documents and for which `suits`
  /// is true.
  KIVUnicodeString CreateFreeName(const KIVUnicodeString& prefix,
                                  const std::function<bool(const KIVUnicodeString&)>& suits);

  /// Another product that has a name.
  struct Rival {
    KIVIAlias_var product;      ///< Empty for a part that is only shown.
    KIVUnicodeString file;      ///< The path of its document; without one, the display name.
    KIVINameServer_var server;  ///< Has the name: this server, or that of an including document.
    explicit operator bool() const { return !!server; }
  };
  /// Who has this name already, when `object` is to have it as the root of a document. Searches
  /// here and in all including documents.
  Rival FindRival(const KIVUnicodeString& name, KIVIAlias* object);
  /// Like FindRival, for callers that ask for many names: they call ListUpward only once. For a
  /// part that is only shown, `object` is null and `part` the path of its document.
  static Rival FindRivalIn(const std::vector<KIVHybridNameServer_var>& servers,
                           const KIVUnicodeString& name, KIVIAlias* object,
                           const KIVUnicodeString& part);
  /// Like FindRivalIn, but searches only here.
  Rival FindRivalHere(const KIVUnicodeString& name, KIVIAlias* object,
                      const KIVUnicodeString& part);

  /// Call it with true when the making of the document is undone, with false when it is redone.
  void SetUndone(bool isUndone) { m_isUndone = isUndone; }
  /// Whether the making of the document was undone, and no document includes it now. It stays open
  /// for a redo and still includes others, but its part numbers are not compared with theirs.
  bool IsOutOfUse() { return m_isUndone && SuperSets().IsEmpty(); }

  /// Call it when the document is closed. The server then removes all names, and accepts none.
  void Close();

  HRESULT AddObject(const KIVUnicodeString& name, KIVIAlias* object) override;
  HRESULT AddSubset(KIVICollectionAlias* collection) override;
  HRESULT Remove(const KIVUnicodeString& name, KIVIAlias* object) override;
  /// S_OK when this server itself does not have the name. With the cache on, the part numbers of
  /// parts that are only shown count as taken too.
  HRESULT IsFree(const KIVUnicodeString& name, unsigned char flag) override;

 private:
  /// Enters one object here and in all including documents. E_FAIL when another object has the name
  /// in one of them.
  HRESULT Join(const KIVUnicodeString& name, KIVIAlias* object);
  void BreakRing(const KIVHybridNameServer_var& superSet);
  void DropClosedSuperSets();
  /// A copy of m_superSets, since calls to the super sets may change that list.
  KIVListVal<KIVHybridNameServer_var> SuperSets();

  KIVListVal<KIVHybridNameServer_var> m_superSets;
  bool m_isClosed = false;
  bool m_isUndone = false;
};
