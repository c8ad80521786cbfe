/*
 * Refines the product link for components of type PLMPRDLINK: a stored property can suspend its
 * update, and time stamps of part instances help to tell whether it is current. Update and
 * IsUpToDate first ask IsUpdateSuspended, which reads the property word through
 * GetPointingProperties. GetModifiersHR lists the instances on the path, and BindToRelay compares
 * a known stamp with the present one, made by the same function that GetRelayStamp uses.
 */
#include "product/links/KIVEPLMPrdLink.h"

#include <memory>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdQueries.h"

namespace {

// As `knownStamp` it means that there is nothing to compare; BindToRelay then keeps the base
// class's answer in `matched`.
constexpr int kUnknownStamp = -1;
constexpr unsigned kAllBits = ~0u;

int StampOf(KIVIProduct* instance) {
  return static_cast<int>(KIVPrdServices::GetPartInstanceTS(instance).GetTimeInSeconds());
}

/// For a publication that an instance shows, answers the one in the reference. Edits are made
/// there, so the link points at that one.
KIVBaseUnknown_var OnReference(const KIVBaseUnknown_var& pointed) {
  const KIVIPrdPublication_var publication(pointed);
  const KIVIProduct_var product = PrdPublisherOf(publication);
  if (!product) return pointed;
  const KIVIPrdObjectPublisher_var reference(product->GetReferenceProduct());
  const KIVBaseUnknown_var original = PrdFindPublication(reference, publication->GetName());
  return original ? original : pointed;
}

}  // namespace

KIV_DEFINE_CLASS(KIVEPLMPrdLink, KIVEPrdLink, KIVDataExtension, "PLMPRDLINK")
KIV_TIE(KIVICstChanged, KIVEPLMPrdLink)
KIV_TIE(KIVIPrdLink, KIVEPLMPrdLink)
KIV_TIE(KIVIPrdPointingProperties, KIVEPLMPrdLink)
KIV_TIE(KIVIPrsLateDependencies, KIVEPLMPrdLink)
KIV_TIE(KIVIPublicationImpacts, KIVEPLMPrdLink)
KIV_TIE(KIVPathKeeperCalls, KIVEPLMPrdLink)
KIV_TIE(KIVISpecObject, KIVEPLMPrdLink)
KIV_TIE(KIVISpecUpdate, KIVEPLMPrdLink)

unsigned char KIVEPLMPrdLink::IsHeldByFather() {
  const KIVISpecAttrAccess_var father(GetFather());
  if (!father) return 0;
  const std::unique_ptr<KIVListValKIVISpecAttrKey_var> keys(father->ListAttrKeys());
  // The first attribute found to hold the link decides, whatever later ones hold. A list holds it
  // when GetPosition answers non-zero.
  for (const KIVISpecAttrKey_var& key : *keys) {
    const bool holds = key->GetType() == tk_specobject
                           ? father->GetSpecObject(key) == GetImpl()
                           : key->GetListType() == tk_specobject && father->GetPosition(key, this);
    if (holds) return father->GetQuality(key) == KIVAttrIn;
  }
  return 0;
}

HRESULT KIVEPLMPrdLink::GetPointingProperties(unsigned mask, unsigned& value) {
  value = 0;
  const KIVISpecAttrAccess_var vSAA(this);
  KIV_ASSERT(!!vSAA);
  KIVISpecAttrKey* const key = vSAA->GetAttrKey("_Properties");
  if (!key) return E_FAIL;
  // S_FALSE tells a property without a value from a missing attribute, which gives E_FAIL; `value`
  // is 0 in both cases.
  if (!vSAA->HasValue(key)) return S_FALSE;
  value = static_cast<unsigned>(vSAA->GetInteger(key)) & mask;
  return S_OK;
}

HRESULT KIVEPLMPrdLink::SetPointingProperties(unsigned mask, unsigned value) {
  unsigned stored = 0;
  if (const HRESULT result = GetPointingProperties(kAllBits, stored); result != S_OK) return result;
  const KIVISpecAttrAccess_var attributes(this);
  // Bits outside `mask` keep their stored value: stored 0110, mask 0011 and value 0001 give 0101.
  return attributes->SetInteger(attributes->GetAttrKey("_Properties"),
                                static_cast<int>((stored & ~mask) | (value & mask)));
}

// A missing attribute or value counts as not suspended, because only S_OK is accepted.
bool KIVEPLMPrdLink::IsUpdateSuspended() {
  unsigned holder = 0;
  return GetPointingProperties(PrdPointingHolderMask, holder) == S_OK &&
         holder == PrdPointingHeldByFather;
}

int KIVEPLMPrdLink::Update(const KIVBaseUnknown_var& domain) {
  return IsUpdateSuspended() ? 0 : KIVEPrdLink::Update(domain);
}

unsigned char KIVEPLMPrdLink::IsUpToDate(const KIVBaseUnknown_var& domain) {
  return IsUpdateSuspended() || KIVEPrdLink::IsUpToDate(domain);
}

HRESULT KIVEPLMPrdLink::GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                       KIVBaseUnknown_var& target, int&) {
  if (!PathKey()) return E_FAIL;
  if (StoredPath().IsEmpty()) return S_OK;
  const Walk walk(*this);
  if (!walk.pointed) return walk.result;
  walk.ListInstances(modifiers);
  // Stricter than the base class, which allows one step that is no product. With three steps, two
  // of them products, `target` is left as it was, though the instances are still listed.
  if (walk.CountOtherSteps() == 0) target = OnReference(walk.pointed);
  return walk.result;
}

HRESULT KIVEPLMPrdLink::BindToRelay(KIVBaseUnknown* product, int knownStamp, unsigned char bind,
                                    unsigned char& matched, unsigned char& bound) {
  const HRESULT result = KIVEPrdLink::BindToRelay(product, knownStamp, bind, matched, bound);
  if (const KIVISpecObject_var feature{product}) {
    bind ? AddINObject(feature) : RemoveINObject(feature);
  }
  const KIVIProduct_var instance(product);
  // Runs after the base call because it replaces that call's `matched`. The test is for equality,
  // so an earlier stamp differs just as a later one does.
  if (bind && instance && knownStamp != kUnknownStamp) matched = knownStamp == StampOf(instance);
  return result;
}

HRESULT KIVEPLMPrdLink::GetRelayStamp(KIVBaseUnknown* product, int& stamp) {
  if (const KIVIProduct_var instance{product}) stamp = StampOf(instance);
  return S_OK;
}

HRESULT KIVEPLMPrdLink::GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) {
  if (!IsHeldByFather()) return KIVEPrdLink::GetDependenciesStatus(status);
  status = PrsDepSynchronised;
  return S_OK;
}
