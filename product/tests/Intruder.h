#pragma once

// Another application, which joins in for one step of the random user and is broken.

#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "product/KIVProductStructure.h"

KIV_DECLARE(Intruder)

/// A provider of documents and a subscriber to what happens in them.
class Intruder final : public KIVEventSubscriber,
                       public KIVIIconProvider,
                       public KIVINavigateProvider,
                       public KIVIPrdDeleteProvider,
                       public KIVIPrdPartNumberProvider {
  KIV_CLASS(Intruder)

 public:
  /// Its n-th function to be called throws.
  explicit Intruder(int callsUntilItThrows) : m_calls(callsUntilItThrows) {}

  void Join(KIVListPtrKIVDocument documents);
  void Leave();
  bool HasThrown() const { return m_calls <= 0; }

  HRESULT GetMasks(KIVBaseUnknown*, KIVListValKIVUnicodeString&, int**&) override {
    return Answer();
  }
  HRESULT GetIcon(KIVBaseUnknown*, KIVUnicodeString&) override { return Answer(); }
  HRESULT GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) override { return Answer(); }
  HRESULT MayRemove(KIVBaseUnknown*, unsigned char&) override { return Answer(); }
  void CanChangePartNumber(KIVBaseUnknown*, unsigned char&) override { (void)Answer(); }

 private:
  HRESULT Answer();

  int m_calls;
  KIVListPtrKIVDocument m_documents;
};
