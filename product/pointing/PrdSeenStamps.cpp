#include "product/pointing/PrdSeenStamps.h"

#include <algorithm>
#include <numeric>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVUuid.h"
#include "product/interfaces/KIVIProduct.h"

namespace {

// The attributes are found by name: each type of feature has its own keys for them.
const KIVUnicodeString kTimes = "_ModifiersTS", kOwners = "_ModifiersOf";
const KIVUnicodeString kNumber = "_Whose";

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

void SetNumber(const KIVISpecObject_var& feature, int number) {
  const KIVISpecAttrAccess_var values(feature);
  (void)values->SetInteger(values->GetAttrKey(kNumber), number);
}

}  // namespace

PrdStamp PrdStamp::OfUpdate(const KIVISpecObject_var& feature) {
  return {feature->GetUpdateStamp(), NumberOf(feature)};
}

int PrdStamp::NumberOf(const KIVBaseUnknown* feature) {
  KIVRawCollint number;
  const bool hasNumber = KIVSpecStructure::ReadIntegers(feature, kNumber, number) &&
                         KIVSpecStructure::FatherOf(feature);
  if (!hasNumber) return 1;
  return number.IsEmpty() ? int(KIVSpecObjServices::GetBirth(feature)) : number[1];
}

unsigned PrdStamp::NumberBetween(KIVIProduct_var product, const KIVIProduct_var& top) {
  unsigned sum = 0;
  for (; product && product != top; product = product->GetFatherProduct()) {
    sum += unsigned(NumberOf(product));
  }
  return sum;
}

void PrdStamp::NoteCopy(const KIVISpecObject_var& source, const KIVISpecObject_var& copy) {
  // What an assembly shows of one below has the number that it has there, also after an exchange.
  // A component that is pasted itself is another one beside its source.
  if (KIVSpecCopies::IsCopy(copy) || !copy->GetFather()) return;
  const int number = NumberOf(source);
  if (number != 1) SetNumber(copy, number);
}

void PrdStamp::NoteExchange(const KIVISpecObject_var& successor) {
  SetNumber(successor, int(KIVUuid().Hash()));
}

PrdSeenStamps PrdSeenStamps::Of(const KIVBaseUnknown* feature) {
  KIVRawCollint times, whose;
  (void)KIVSpecStructure::ReadIntegers(feature, kTimes, times);
  (void)KIVSpecStructure::ReadIntegers(feature, kOwners, whose);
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
  return SUCCEEDED(result) ? Store(feature, kOwners, whose) : result;
}

void PrdSeenStamps::RemoveFrom(const KIVISpecObject_var& feature) {
  const KIVISpecAttrAccess_var values(feature);
  for (const KIVUnicodeString& name : {kTimes, kOwners}) {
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
