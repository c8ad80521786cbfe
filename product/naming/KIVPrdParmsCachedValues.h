#pragma once

#include <vector>

#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIValue)
KIV_DECLARE(KIVPrdParmsCachedValues)

/// Stores the values of a product's KIVIPrdCachedValues, whose header describes the operations.
/// Also publishes them to visitors of parameters.
class KIVPrdParmsCachedValues : public KIVCkeBasicAdapter {
  KIV_CLASS(KIVPrdParmsCachedValues)

 public:
  HRESULT Add(const KIVUnicodeString& name, KIVIValue* value, int flag);
  HRESULT GetCount(int& count);
  HRESULT GetItem(const KIVUnicodeString& name, KIVIValue_var& value, int* flag);
  HRESULT GetItemByIndex(long index, KIVUnicodeString& name, KIVIValue_var& value, int* flag);
  HRESULT Remove(const KIVUnicodeString& name) override;
  HRESULT RemoveAll(long flag);

  /// Visits every value, in the order of adding, whatever the visitor answers.
  void VisitChildren(KIVIVisitor* visitor, int recursive) override;

 private:
  struct Item {
    KIVUnicodeString name;
    KIVIValue_var value;
    int flag;
  };

  /// The position of a value, from 1; 0 when there is none. A product has few values, so a list is
  /// enough.
  long IndexOf(const KIVUnicodeString& name) const;

  std::vector<Item> m_items;
};
