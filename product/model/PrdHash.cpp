/*
 * Gives hash tables an identity for products, representations, connectors and the records about
 * them. A hash comes from the implementation object behind an interface, and a comparison from
 * IsEqual. Records and associations pass the question on to the product or connector that they
 * hold, so two records that differ only in their work modes are the same element. The public
 * functions hand their own name down for the log. ResizeDico is separate: it rebuilds a product
 * dictionary that has outgrown its capacity.
 */
#include "product/model/PrdHash.h"

#include <cstdint>
#include <string>

#include "platform/feature/KIVIConnector.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/system/KIVLog.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdPartInstanceTSAssociation.h"
#include "product/model/KIVPrdVirtualRepAssociation.h"

namespace {

/// Logs a bad argument and gives the answer for one.
int Refuse(const char* function, const char* fault = "NULL") {
  KIVSysLogAbend((std::string(function) + " called with a " + fault + " argument").c_str());
  return 0;
}

// Elements that compare equal must hash equal, so this takes the address of the implementation and
// not that of the interface. Where addresses are wider than unsigned the upper bits are cut off;
// two objects may then share a hash, and the comparison tells them apart.
unsigned Hash(const KIVBaseUnknown* object, const char* function, const char* fault = "NULL") {
  if (!object) return Refuse(function, fault);
  return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(object->GetImpl()));
}

int Compare(const KIVBaseUnknown* a, const KIVBaseUnknown* b, const char* function,
            const char* fault = "NULL") {
  // IsEqual is negated because 0 means equal here. A null on either side also gives 0, and so
  // counts as equal to whatever it is compared with.
  return a && b ? !a->IsEqual(b) : Refuse(function, fault);
}

template <class Association>
unsigned HashAssociation(Association* association, const char* function) {
  // The log tells two cases apart: NULL for a missing association, WRONG for one that has no
  // product.
  return association ? Hash(association->GetProduct(), function, "WRONG") : Refuse(function);
}

template <class Association>
int CompareAssociations(Association* a, Association* b, const char* function) {
  return a && b ? Compare(a->GetProduct(), b->GetProduct(), function, "WRONG") : Refuse(function);
}

}  // namespace

unsigned KIVPrdHashProduct(KIVIProduct* product) { return Hash(product, __func__); }
int KIVPrdCompareProduct(KIVIProduct* a, KIVIProduct* b) { return Compare(a, b, __func__); }

unsigned KIVPrdRepHash(KIVIPrdRepresentation* representation) {
  // The log shows this text, which differs from the function's name.
  return Hash(representation, "KIVPrdHashPrdRepresentation");
}
int KIVPrdRepCompare(KIVIPrdRepresentation* a, KIVIPrdRepresentation* b) {
  // The comparison runs before the null check so that a null argument is still logged; its 0 is
  // then replaced by -1.
  const int result = Compare(a, b, __func__);
  return a && b ? result : -1;
}

unsigned KIVPrdHashConnector(KIVIConnector* connector) { return Hash(connector, __func__); }
int KIVPrdCompareConnector(KIVIConnector* a, KIVIConnector* b) { return Compare(a, b, __func__); }

unsigned KIVPrdHashCtorForModeChange(KIVPrdCtorForModeChange* record) {
  // A missing record is logged under this function's name, a missing connector under that of
  // KIVPrdHashConnector.
  return record ? KIVPrdHashConnector(record->connector) : Refuse(__func__);
}
int KIVPrdCompareCtorForModeChange(KIVPrdCtorForModeChange* a, KIVPrdCtorForModeChange* b) {
  return a && b ? KIVPrdCompareConnector(a->connector, b->connector) : Refuse(__func__);
}

unsigned KIVPrdHashRefProdForModeChange(KIVPrdRefProductForModeChange* record) {
  return record ? KIVPrdHashProduct(record->product) : Refuse(__func__);
}
int KIVPrdCompareRefProdForModeChange(KIVPrdRefProductForModeChange* a,
                                      KIVPrdRefProductForModeChange* b) {
  return a && b ? KIVPrdCompareProduct(a->product, b->product) : Refuse(__func__);
}

unsigned KIVPrdHashPartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation* association) {
  return HashAssociation(association, __func__);
}
int KIVPrdComparePartInstanceTSAssociation(KIVPrdPartInstanceTSAssociation* a,
                                           KIVPrdPartInstanceTSAssociation* b) {
  return CompareAssociations(a, b, __func__);
}

unsigned KIVPrdHashPrdVirtualRep(KIVPrdVirtualRepAssociation* association) {
  return HashAssociation(association, __func__);
}
int KIVPrdComparePrdVirtualRep(KIVPrdVirtualRepAssociation* a, KIVPrdVirtualRepAssociation* b) {
  return CompareAssociations(a, b, __func__);
}

// Replaces the table by a larger one when it holds over a third more entries than its capacity.
// E_FAIL also means that no growth was needed; the table is then unchanged. After S_OK, other
// copies of the old pointer are invalid.
HRESULT KIVPrdServices::ResizeDico(KIVHashDicKIVIProduct*& table) {
  constexpr int kToleratedPercent = 33, kGrowth = 3000;
  if (!table) return E_FAIL;
  const int capacity = table->GetCapacity();
  // The division drops the fraction: with capacity 3000, 4000 entries give 33 and the table stays,
  // while 4020 give 34 and it grows to 6000. The long long factor keeps the product from
  // overflowing, and std::max avoids a division by zero.
  const long long excessPercent = (table->Size() - capacity) * 100LL / std::max(capacity, 1);
  if (excessPercent <= kToleratedPercent) return E_FAIL;

  auto larger = std::make_unique<KIVHashDicKIVIProduct>(capacity + kGrowth);
  for (int index = 0; index < table->Size(); ++index) {
    KIVUnicodeString key;
    KIVIProduct* const product = table->Get(index, key);
    larger->Insert(key, product);
  }
  // The caller's pointer is switched to the new table before the old one is deleted.
  delete std::exchange(table, larger.release());
  return S_OK;
}
