#pragma once

#include <set>
#include <unordered_map>
#include <vector>

#include "platform/document/KIVIAlias.h"
#include "platform/system/KIVPin.h"
#include "platform/system/KIVSlabDeque.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVBasicNameServer)

/// A name server for one list of names, such as the instance names below a product. Each name has
/// one holder. Another object that asks for the name is recorded as a conflict, and gets the name
/// when the holder gives it up. A deleted holder is removed when its name is looked up next. Except
/// for lists, no operation is slower with more names.
class KIVBasicNameServer : public KIVINameServer {
  KIV_CLASS(KIVBasicNameServer)

 public:
  /// Enters the object under the name. When another object holds the name, this one is recorded as
  /// a conflict.
  virtual HRESULT AddObject(const KIVUnicodeString& name, KIVIAlias* object);

  /// Always E_FAIL: only a KIVHybridNameServer takes subsets.
  virtual HRESULT AddSubset(KIVICollectionAlias* collection);

  /// S_OK when this server itself does not have the name; asks no other server. `flag` has no
  /// effect.
  virtual HRESULT IsFree(const KIVUnicodeString& name, unsigned char flag);

  /// Removes the object under its present name.
  virtual HRESULT RemoveObject(KIVIAlias* object);

  /// Removes the object under this name. An object that was in conflict for the name becomes its
  /// holder.
  virtual HRESULT Remove(const KIVUnicodeString& name, KIVIAlias* object);

  /// Whether another object waits for this name.
  bool IsContested(const KIVUnicodeString& name);

  /// Removes all names, then enters each object under its present name.
  HRESULT InitWithList(KIVListPtrKIVIAlias& objects);

  HRESULT IsFree(const KIVUnicodeString& name) override;
  HRESULT GetItem(const KIVUnicodeString& name, KIVIAlias*& object) override;
  HRESULT CreateName(const KIVUnicodeString& prefix, KIVUnicodeString& name) override;
  HRESULT Dump(KIVListPtrKIVIAlias& objects) override;
  HRESULT GetConflict(KIVListPtrKIVIAlias*& objects) override;
  HRESULT GetObjectName(KIVIAlias* object, KIVUnicodeString& name) override;
  HRESULT SetCurrentObject(const KIVIProduct_var& product) override;

  /// The number of holders and conflicts.
  int Size() const { return m_index.Size() + m_conflictCount; }

 protected:
  struct Claim {
    Claim(KIVIAlias* claimant, unsigned arrival) : object(claimant), serial(arrival) {}
    bool IsOf(const KIVIAlias* other) const { return object->IsEqual(other); }

    KIVPin<KIVIAlias> object;
    unsigned serial;  ///< Lists are in the order in which the objects were entered.
    /// How many documents have entered the object. It stays until each of them has removed it.
    int count = 1;
  };

  /// The entry of the object that holds the name; null for a free name. A deleted holder loses the
  /// name first.
  Claim* FindLive(const KIVUnicodeString& name);
  /// The entry of this object for the name, whether it holds the name or waits for it. Null without
  /// one.
  Claim* FindClaim(const KIVUnicodeString& name, KIVIAlias* object);
  void ReleaseAll();

  KIVIProduct_var m_currentObject;

 private:
  struct Holder {
    KIVUnicodeString name;
    Claim claim;
  };

  /// Where the search for a free number goes on: all below `next` are held, but for `freed`.
  struct Numbering {
    int next = 1;
    std::set<int> freed;
  };

  /// The entry of the object that holds the name, also when that object was deleted. The pointer is
  /// valid until a name is taken or freed.
  Claim* FindHeld(const KIVUnicodeString& name);
  int IndexOf(const KIVUnicodeString& name) const;
  void DropSpentConflicts(const KIVUnicodeString& name);
  /// Gives the name to the object that has waited for it the shortest time, if any.
  void Free(const KIVUnicodeString& name);
  void NoteFreeNumber(const KIVUnicodeString& name);
  void AppendConflicts(KIVListPtrKIVIAlias& objects) const;

  /// The names with their holders, in no order. With 100,000 names, a std::unordered_map would miss
  /// the cache of the processor at each step.
  KIVSlabDeque<Holder> m_holders;
  KIVHashIndex m_index;  ///< Of m_holders, by name.
  std::unordered_map<KIVUnicodeString, std::vector<Claim>> m_conflicts;
  std::unordered_map<KIVUnicodeString, Numbering> m_numberings;  ///< By prefix.
  /// The latest answer of CreateName, when that came from m_latestNumbering. Mostly it is the next
  /// name to be entered. Emptied together with the numberings.
  KIVUnicodeString m_latestName;
  Numbering* m_latestNumbering = nullptr;
  KIVListPtrKIVIAlias m_conflictList;  ///< Lent out by GetConflict.
  int m_conflictCount = 0;
  unsigned m_lastSerial = 0;
};
