#pragma once

#include "platform/knowledge/KIVCkeBasicAdapter.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIValue)
KIV_DECLARE(KIVPrdParmsCachedValues)

/// The values behind a product's KIVIPrdCachedValues, which describes these operations; publishes
/// them to visitors of parameters.
class KIVPrdParmsCachedValues : public KIVCkeBasicAdapter {
  KIV_CLASS(KIVPrdParmsCachedValues)

 public:
  HRESULT Add(const KIVUnicodeString& name, KIVIValue* value, int flag);
  HRESULT GetCount(int& count);
  HRESULT GetItem(const KIVUnicodeString& name, KIVIValue_var& value, int* flag);
  HRESULT GetItemByIndex(long index, KIVUnicodeString& name, KIVIValue_var& value, int* flag);
  HRESULT Remove(const KIVUnicodeString& name);
  HRESULT RemoveAll(long flag);
};
