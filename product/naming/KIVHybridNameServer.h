#pragma once

#include <functional>

#include "product/interfaces/KIVPrdForward.h"
#include "product/naming/KIVBasicNameServer.h"

KIV_DECLARE(KIVHybridNameServer)
KIV_DECLARE(KIVIAlias)

/// The name server of a document's part numbers. It also holds those of the documents that it
/// includes (its subsets), and answers to the servers of the documents that include it (its super
/// sets). A name is counted once for each subset that has it, and the super sets hear only of the
/// first to bring it and of the last to take it away.
class KIVHybridNameServer : public KIVBasicNameServer {
  KIV_CLASS(KIVHybridNameServer)

 public:
  /// Free here and in every super set.
  HRESULT IsFree(const KIVUnicodeString& name) override;

  /// E_UNEXPECTED when the server is one already.
  HRESULT AddSuperSet(KIVINameServer* server);

  /// Asked of the included document's server, with that of the including one.
  HRESULT RemoveSuperSet(KIVINameServer* server);
  bool HasSuperSet(KIVINameServer* server) const { return m_superSets.Locate(server) != 0; }

  /// Whether the server is a super set of this one, at any height.
  bool AnswersTo(KIVINameServer* server);

  HRESULT InitWithList(KIVListPtrKIVIAlias& objects);

  /// Enters the objects, also in the super sets, or counts one more way for those that are here.
  /// E_FAIL when one is in conflict. `flag` has no effect.
  HRESULT AppendList(KIVListPtrKIVIAlias& objects, unsigned char flag);

  /// Enters the objects of its own document again, each under the name that it has now.
  void Refresh(const KIVListPtrKIVIAlias& objects);

  /// As CreateName, but for a name that is free in every super set too, and that suits the caller.
  KIVUnicodeString CreateFreeName(const KIVUnicodeString& prefix,
                                  const std::function<bool(const KIVUnicodeString&)>& suits);

  /// Who else has the name that the object is to have as a root: here, or in a super set. Empty for
  /// nobody, and for a part that is only shown. `server` receives the one that has it.
  KIVIAlias_var FindRival(const KIVUnicodeString& name, KIVIAlias* object,
                          KIVINameServer_var* server = nullptr);
  /// Whether anybody has. `part` is the path of the object's document, if that is only shown.
  bool HasRival(const KIVUnicodeString& name, KIVIAlias* object, const KIVUnicodeString& part = "");

  /// Its document has closed: it holds no name any more, and takes none.
  void Close();

  HRESULT AddObject(const KIVUnicodeString& name, KIVIAlias* object) override;
  HRESULT AddSubset(KIVICollectionAlias* collection) override;
  HRESULT Remove(const KIVUnicodeString& name, KIVIAlias* object) override;
  /// With the cache on, the parts that are only shown have their numbers too.
  HRESULT IsFree(const KIVUnicodeString& name, unsigned char flag) override;

 private:
  /// AppendList for one object. Also fails for a conflict in a super set.
  HRESULT Join(const KIVUnicodeString& name, KIVIAlias* object);
  /// The super sets and theirs, to any height; each once.
  std::vector<KIVINameServer_var> AllSuperSets();
  void BreakRing(KIVINameServer* superSet);
  /// A copy, for the calls on them may change the list.
  KIVListVal<KIVINameServer_var> SuperSets();

  KIVListVal<KIVINameServer_var> m_superSets;
  bool m_isClosed = false;
};
