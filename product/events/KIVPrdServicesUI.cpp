/*
 * Counts, per session, how often each product was registered as a view root, and uses the counts
 * to decide whether listing a feature's instances is worthwhile. A product has an entry only while
 * its count is above zero, so an empty map means that no root is registered. PrdIsAnythingOnView
 * relies on this rule.
 */
#include "product/events/KIVPrdServicesUI.h"

#include <unordered_map>

#include "platform/tree/KIVRedrawObject.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdIterators.h"

namespace {

struct VisualizedRoots {
  std::unordered_map<KIVBaseUnknown_var, int> showings;
};

auto& Showings() { return KIVSessionState<VisualizedRoots>().showings; }

}  // namespace

HRESULT KIVPrdServicesUI::AddRootVisualizedProduct(KIVIProduct* product) {
  if (!product) return E_FAIL;
  ++Showings()[product];
  return S_OK;
}

HRESULT KIVPrdServicesUI::RemoveRootVisualizedProduct(KIVIProduct* product) {
  if (!product) return E_FAIL;
  // Taken before the entry is erased, because the key in the map is a handle too and may be the
  // last one.
  const KIVIProductInSession_var shown(product);
  const auto entry = Showings().find(product);
  // Removing an unknown product is no error. With a count of 2, the first removal leaves 1 and
  // returns here; the second reaches 0 and goes on.
  if (entry == Showings().end() || --entry->second > 0) return S_OK;

  Showings().erase(entry);
  const KIVPrdDispatchOff quiet;
  if (shown) shown->ConnectAndVisualize(KIVNew<KIVPrdResetVisuNotification>(), 0, 0);
  return S_OK;
}

HRESULT KIVPrdServicesUI::GetRootVisualizedProductRefCount(KIVIProduct* product, int& count) {
  if (!product) return E_FAIL;
  const auto entry = Showings().find(product);
  // Looks up with find, since operator[] would insert a zero entry and make PrdIsAnythingOnView
  // true.
  count = entry == Showings().end() ? 0 : entry->second;
  return S_OK;
}

HRESULT KIVPrdServicesUI::GetAllVisualizableInstances(KIVISpecObject* feature,
                                                      KIVSpecIterator*& instances) {
  instances = nullptr;
  if (!feature) return E_FAIL;
  // With nothing on view the inner iterator is null, so the instances are not even listed; the
  // caller still gets an iterator and S_OK.
  instances = new KIVPrdVisualizableInstanceIterator(
      PrdIsAnythingOnView()
          ? new KIVPrdAllInstancesIterator(feature, KIVSpecListAllInstances(feature))
          : nullptr);
  return S_OK;
}

bool PrdIsAnythingOnView() { return !Showings().empty() || KIVRedrawObject::AnyTree(); }
