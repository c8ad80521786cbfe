#pragma once

// The walks of a work-mode change.

#include <deque>
#include <unordered_set>
#include <vector>

#include "platform/feature/KIVSpecIterator.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/model/PrdHash.h"

class KIVDocument;
KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVISpecObject)

KIV_DECLARE(KIVPrdAccForRef)

/// Collects the references that have to change for a new work mode. For a design mode, also loads
/// their documents.
class KIVPrdAccForRef : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdAccForRef)

 public:
  explicit KIVPrdAccForRef(const KIVUnicodeString& targetMode) : m_target(targetMode) {}

  /// The references that were collected, each once. The visitor owns the table, which keeps its
  /// entries valid even after their documents are closed.
  KIVSysSimpleHashTable* GetReferenceTable() { return &m_table; }
  /// The same references as in GetReferenceTable, as a list of products.
  const std::vector<KIVIProduct_var>& GetReferences() const { return m_references; }

  /// Components that were unloaded earlier and that the cache does not draw. The walk has not
  /// loaded them.
  KIVListValKIVBaseUnknown_var& GetAbsent() { return m_absent; }

  /// Collects the reference of the product when it has to change. Answers S_OK, or what
  /// CheckWorkModeMemoryForProduct answers.
  HRESULT Visit(const KIVBaseUnknown_var& object) override;

  /// Adds the reference of the product, whatever its mode. False when there is none, or when it was
  /// added before.
  bool Collect(const KIVIProduct_var& product);

 private:
  HRESULT CollectAbsent(const KIVIProduct_var& product);
  void CollectForDesign(const KIVIProduct_var& product);
  void PrepareReferenceDocumentsForLoad(const KIVIProduct_var& product);
  KIVDocument* LoadShapeDocument(const KIVIProduct_var& product,
                                 const KIVIPrdRepresentation_var& representation, int shape);

  const KIVUnicodeString m_target;
  KIVSysSimpleHashTable m_table;
  std::vector<KIVIProduct_var> m_references;
  KIVListValKIVBaseUnknown_var m_absent;  ///< One product for each document.
  std::unordered_set<KIVUnicodeString> m_absentPaths;
  std::unordered_set<KIVUnicodeString> m_unreadable;  ///< Documents that failed; tried once.
};

/// Base of the walks that treat each reference of a structure once, through the first instance met.
class KIVPrdRecVisitorForRef : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecVisitorForRef)

 public:
  /// The collector may be null.
  explicit KIVPrdRecVisitorForRef(KIVPrdAccForRef* collector) : m_collector(collector) {}

  /// One record for each visited reference, with its mode before the change. The visitor keeps the
  /// table.
  KIVHashTabKIVPrdRefProductForModeChange* GetModeChangeRecords() { return &m_table; }

 protected:
  /// The work mode of a product; empty when it cannot be read.
  static KIVUnicodeString ModeOf(KIVIProduct_var product);
  bool HasMet(const KIVIProduct_var& reference) const { return m_met.contains(reference); }
  void Record(const KIVIProduct_var& reference, const KIVUnicodeString& modeBefore);
  HRESULT Collect(const KIVIProduct_var& product);
  void VisitChildrenOf(const KIVIProduct_var& product);
  /// Calls Record, Collect and VisitChildrenOf for a loaded product, unless its reference was
  /// visited before.
  void Enter(const KIVIProduct_var& product, const KIVIProduct_var& reference);

 private:
  const KIVPrdAccForRef_var m_collector;
  std::unordered_set<KIVIProduct_var> m_met;
  std::deque<KIVPrdRefProductForModeChange> m_records;
  KIVHashTabKIVPrdRefProductForModeChange m_table{KIVPrdHashRefProdForModeChange,
                                                  KIVPrdCompareRefProdForModeChange};
};

/// The walk of a change to a design mode.
class KIVPrdRecVisitorLoadForRef : public KIVPrdRecVisitorForRef {
  KIV_CLASS(KIVPrdRecVisitorLoadForRef)

 public:
  using KIVPrdRecVisitorForRef::KIVPrdRecVisitorForRef;

  /// Collects and loads the reference of the product, and goes on to its components. E_FAIL for an
  /// object that is no product; E_OUTOFMEMORY when memory ran short.
  HRESULT Visit(const KIVBaseUnknown_var& object) override;

  /// Products whose reference could not be loaded.
  const std::vector<KIVIProduct_var>& GetUnresolved() const { return m_unresolved; }

 private:
  std::vector<KIVIProduct_var> m_unresolved;
};

/// The walk of a change to "VisuMode". It passes over products without reference.
class KIVPrdRecVisitorUnloadForRef : public KIVPrdRecVisitorForRef {
  KIV_CLASS(KIVPrdRecVisitorUnloadForRef)

 public:
  using KIVPrdRecVisitorForRef::KIVPrdRecVisitorForRef;

  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Disconnects the active representations of the products visited. E_FAIL for an object that is no
/// product or shows none.
class KIVPrdUnvisualizeVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdUnvisualizeVisitor)

 public:
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Shows the products again, and redraws their tree nodes. Make a new object for each pass.
class KIVPrdReVisualizeVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdReVisualizeVisitor)

 public:
  /// `tableSize` is the number of products that will be visited.
  explicit KIVPrdReVisualizeVisitor(unsigned int tableSize) : m_seen(nullptr, nullptr, tableSize) {}

  HRESULT Visit(const KIVBaseUnknown_var& object) override;

 private:
  bool NeedsActivation(const KIVIProduct_var& product, const KIVBaseUnknown_var& representation);

  // The representations that were visited. They are compared by address and never used.
  KIVSysSimpleHashTable m_seen;
  KIVSysSimpleHashTable m_connectedAgain;
};

/// Appends each visited feature that answers the interface to the list. Both arguments are
/// borrowed.
class KIVPrdAccumulator : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdAccumulator)

 public:
  KIVPrdAccumulator(const IID* iid, KIVListValKIVISpecObject_var* list)
      : m_iid(iid), m_list(list) {}

  HRESULT Visit(const KIVBaseUnknown_var& object) override;

 private:
  const IID* const m_iid;
  KIVListValKIVISpecObject_var* const m_list;
};

/// Yields the products of a list, which must outlive the iterator. Null objects are left out.
class KIVPrdProductListIterator : public KIVSpecIterator {
 public:
  explicit KIVPrdProductListIterator(const KIVListValKIVBaseUnknown_var* borrowed)
      : m_list(borrowed) {}

  HRESULT Next(KIVBaseUnknown_var& object) override;

 private:
  const KIVListValKIVBaseUnknown_var* const m_list;
  int m_next = 1;
};
