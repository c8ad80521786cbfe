#pragma once

// The walks of a work-mode change.

#include "platform/feature/KIVSpecIterator.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// A reference product with its work mode before and after a change.
struct KIVPrdRefProductForModeChange {
  KIVIProduct_var product;
  KIVUnicodeString before;
  KIVUnicodeString after;
};
using KIVHashTabKIVPrdRefProductForModeChange = KIVHashTable<KIVPrdRefProductForModeChange>;

KIV_DECLARE(KIVPrdAccForRef)

/// Collects the references that have to change in order to reach a work mode.
class KIVPrdAccForRef : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdAccForRef)

 public:
  explicit KIVPrdAccForRef(const KIVUnicodeString& targetMode);

  /// Their implementations, each once. The table stays the collector's.
  KIVSysSimpleHashTable* GetReferenceTable();

  /// S_OK, or what the memory control answers.
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Walks a structure, each reference once, and loads what the collector chooses.
class KIVPrdRecVisitorLoadForRef : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecVisitorLoadForRef)

 public:
  explicit KIVPrdRecVisitorLoadForRef(KIVPrdAccForRef* collector);

  /// The table stays the visitor's.
  KIVHashTabKIVPrdRefProductForModeChange* GetModeChangeRecords();

  /// E_FAIL for an object that is no product; E_OUTOFMEMORY when memory ran short.
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// The same walk for a change to "VisuMode".
class KIVPrdRecVisitorUnloadForRef : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdRecVisitorUnloadForRef)

 public:
  explicit KIVPrdRecVisitorUnloadForRef(KIVPrdAccForRef* collector);
  KIVHashTabKIVPrdRefProductForModeChange* GetModeChangeRecords();
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Takes the products visited out of the viewers.
class KIVPrdUnvisualizeVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdUnvisualizeVisitor)

 public:
  KIVPrdUnvisualizeVisitor();
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Puts the products visited back into the viewers.
class KIVPrdReVisualizeVisitor : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdReVisualizeVisitor)

 public:
  explicit KIVPrdReVisualizeVisitor(unsigned int tableSize);
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Appends the features visited that answer an interface to a list. Both arguments are borrowed.
class KIVPrdAccumulator : public KIVVisitorAdapter {
  KIV_CLASS(KIVPrdAccumulator)

 public:
  KIVPrdAccumulator(const IID* iid, KIVListValKIVISpecObject_var* list);
  HRESULT Visit(const KIVBaseUnknown_var& object) override;
};

/// Yields the products of a list, which must outlive the iterator.
class KIVPrdProductListIterator : public KIVSpecIterator {
 public:
  explicit KIVPrdProductListIterator(const KIVListValKIVBaseUnknown_var* borrowed);
  HRESULT Next(KIVBaseUnknown_var& object) override;
};
