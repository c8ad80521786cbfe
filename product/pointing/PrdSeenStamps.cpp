#include "product/pointing/PrdSeenStamps.h"

#include <algorithm>
#include <numeric>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVIProduct.h"

namespace {

// The attributes are found by name: each type of feature has its own keys for them.
const KIVUnicodeString kTimes = "_ModifiersTS", kWhose = "_ModifiersOf";
const KIVUnicodeString kExchange = "_ExchangeTime";

/// "_ModifiersOf" ends with this number of the times to which it belongs.
int SumOf(const KIVRawCollint& times) {
  return int(std::accumulate(times.begin(), times.end(), 0U));
}

/// Features of older catalogs lack the attributes. They are then added to the single feature.
HRESULT Store(const KIVISpecObject_var& feature, const KIVUnicodeString& name,
              const KIVRawCollint& numbers) {
  const KIVISpecAttrAccess_var values(feature);
  if (!values->GetAttrKey(name)) feature->AddAttribute(name, tk_list, tk_integer, KIVAttrIn);
  return values->SetIntegerList(values->GetAttrKey(name), &numbers);
}

unsigned ExchangeOf(const KIVBaseUnknown* feature) {
  KIVRawCollint times;
  (void)KIVSpecStructure::ReadIntegers(feature, kExchange, times);
  return times.IsEmpty() ? 0 : times[1];
}

}  // namespace

PrdStamp PrdStamp::OfUpdate(const KIVISpecObject_var& feature) {
  return {feature->GetUpdateStamp(), NumberOf(feature)};
}

int PrdStamp::NumberOf(const KIVBaseUnknown* feature) { return int(1 + ExchangeOf(feature)); }

unsigned PrdStamp::ExchangesBetween(KIVIProduct_var product, const KIVIProduct_var& top) {
  unsigned sum = 0;
  for (; product && product != top; product = product->GetFatherProduct()) {
    sum += ExchangeOf(product);
  }
  return sum;
}

HRESULT PrdStamp::NoteExchange(const KIVISpecObject_var& successor) {
  const KIVISpecAttrAccess_var values(successor);
  return values->SetInteger(values->GetAttrKey(kExchange), int(KIVTime().GetTimeInSeconds()));
}

PrdSeenStamps PrdSeenStamps::Of(const KIVBaseUnknown* feature) {
  KIVRawCollint times, whose;
  (void)KIVSpecStructure::ReadIntegers(feature, kTimes, times);
  (void)KIVSpecStructure::ReadIntegers(feature, kWhose, whose);
  const bool isKnown = whose.Size() == times.Size() + 1 && whose[whose.Size()] == SumOf(times);
  PrdSeenStamps stamps;
  for (int i = 1; i <= times.Size(); ++i) stamps.Append({times[i], isKnown ? whose[i] : 0});
  return stamps;
}

HRESULT PrdSeenStamps::StoreIn(const KIVISpecObject_var& feature) const {
  const KIVRawCollint times = Times();
  KIVRawCollint whose;
  for (const PrdStamp& stamp : *this) whose.Append(stamp.whose);
  whose.Append(SumOf(times));
  const HRESULT result = Store(feature, kTimes, times);
  return SUCCEEDED(result) ? Store(feature, kWhose, whose) : result;
}

void PrdSeenStamps::RemoveFrom(const KIVISpecObject_var& feature) {
  const KIVISpecAttrAccess_var values(feature);
  for (const KIVUnicodeString& name : {kTimes, kWhose}) {
    KIVISpecAttrKey* const key = values->GetAttrKey(name);
    if (key && values->HasValue(key)) (void)values->Unset(key);
  }
}

KIVRawCollint PrdSeenStamps::Times() const {
  KIVRawCollint times;
  for (const PrdStamp& stamp : *this) times.Append(stamp.time);
  return times;
}

bool PrdSeenStamps::TellWhose() const {
  return std::ranges::any_of(*this, [](PrdStamp stamp) { return stamp.whose != 0; });
}

bool PrdSeenStamps::Fit(const PrdSeenStamps& others) const {
  return std::ranges::equal(*this, others, &PrdStamp::Fits);
}
