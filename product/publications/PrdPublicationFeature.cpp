#include "product/publications/PrdPublicationFeature.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "platform/tree/KIVRedrawObject.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationPaths.h"

KIVISpecAttrKey* PrdValuedKey(const KIVISpecAttrAccess_var& feature, const char* name) {
  KIVISpecAttrKey* const key = feature->GetAttrKey(name);
  return feature->HasValue(key) ? key : nullptr;
}

void PrdUnsetIfValued(const KIVISpecAttrAccess_var& feature, const char* name) {
  if (KIVISpecAttrKey* const key = PrdValuedKey(feature, name)) (void)feature->Unset(key);
}

bool PrdIsPublicName(const KIVUnicodeString& name) {
  const std::u16string_view text = name.View();
  return !text.empty() && text != u".." && text.back() != u' ' &&
         text.find_first_of(u"!:<>") == text.npos;
}

KIVUnicodeString PrdPublicNameOf(const KIVISpecAttrAccess_var& publication) {
  return publication ? publication->GetString(kPrdKeys.PUBLISHING_PubName) : KIVUnicodeString();
}

bool PrdCanRename(const KIVISpecObject_var& publication, const KIVUnicodeString& name) {
  if (!PrdIsPublicName(name)) return false;
  const KIVISpecObject_var holder = PrdFindPublication(publication->GetFather(), name);
  return !holder || holder == publication;
}

std::vector<KIVBaseUnknown_var> PrdListPublications(const KIVISpecAttrAccess_var& product) {
  std::vector<KIVBaseUnknown_var> publications;
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_PubConnectors;
  for (int i = 1, count = product ? product->GetListSize(key) : 0; i <= count; ++i) {
    if (KIVBaseUnknown_var entry = product->GetObject(key, i)) {
      publications.push_back(std::move(entry));
    }
  }
  return publications;
}

bool PrdIsOriginal(const KIVISpecObject_var& publication) {
  return publication->GetReference() == publication->GetStartUp();
}

KIVISpecObject_var PrdReferencePublication(const KIVISpecObject_var& publication) {
  const KIVIProduct_var product = publication->GetFather();
  if (!product) return nullptr;
  if (SUCCEEDED(product->IsReference())) return publication;
  return PrdFindPublication(product->GetReferenceProduct(), PrdPublicNameOf(publication));
}

PrdPublicName PrdLowerNameOf(const KIVISpecObject_var& publication) {
  KIVUnicodeString path =
      KIVISpecAttrAccess_var(publication)->GetString(kPrdKeys.PUBLISHING_Etiquette);
  KIVIProduct_var product = publication->GetFather();
  KIVListValKIVBaseUnknown_var* walked = nullptr;
  PrdPublicName lower;
  if (!FromNameToPath(product, path, walked, lower.name, lower.depth)) return {};
  const PrdOwnedList products(walked);
  lower.publisher = (*products)[products->Size()];
  return lower;
}

KIVBaseUnknown_var PrdTechnoTargetOf(const KIVISpecObject_var& publication) {
  KIVISpecAttrKey* const key = PrdValuedKey(publication, kPrdTechnoTarget);
  if (!key) return nullptr;
  const KIVITechnoLinkable_var origin = publication->GetFather();
  KIVBaseUnknown_var target;
  if (!origin || FAILED(KIVISpecAttrTechno_var(publication)->Resolve(key, &target.Out(), origin))) {
    return nullptr;
  }
  return target.GetComponent();
}

KIVUnicodeString PrdTechnoPathTo(KIVBaseUnknown* object,
                                 const KIVIPrdObjectPublisher_var& publisher, bool isInPart) {
  KIVWChar* text = nullptr;
  const HRESULT result =
      isInPart ? KIVPrdTechnoLinks::ComputePublicationString(object, publisher, &text)
               : KIVPrdTechnoLinks::ComputePrdParameterPublication(object, publisher, &text);
  const std::unique_ptr<KIVWChar[]> path(text);
  return SUCCEEDED(result) ? KIVUnicodeString(path.get()) : KIVUnicodeString();
}

std::vector<KIVBaseUnknown_var> PrdListPublicationsAbove(const KIVBaseUnknown_var& publication) {
  std::vector<KIVBaseUnknown_var> above;
  std::unordered_set<KIVBaseUnknown_var> seen{publication};  // damaged data has rings
  const auto appendUsersOf = [&](const KIVBaseUnknown_var& copy) {
    for (const KIVBaseUnknown_var& user : PrdListPointing(copy)) {
      if (user->Answers<KIVIPrdPublication>() && seen.insert(user).second) above.push_back(user);
    }
  };
  PrdForEachInstance(publication, appendUsersOf);
  for (std::size_t i = 0; i < above.size(); ++i) {
    const KIVBaseUnknown_var next = above[i];
    PrdForEachInstance(next, appendUsersOf);
  }
  return above;
}

void PrdLogChange(const KIVBaseUnknown* written, KIVBaseUnknown* publication, KIVPDMModType type) {
  if (const KIVIPDMLog_var log = PrdDocumentOf(written)) {
    (void)log->LogModification(publication->GetImpl(), type, "");
  }
}

void PrdWakeWaiting(const KIVISpecObject_var& product) {
  PrdForEachInstance(product, [](const KIVBaseUnknown_var& instance) {
    if (instance->HasDataExtension()) (void)_WarnPublicationPointingObjects(instance);
  });
}

void PrdRedrawPublication(const KIVISpecObject_var& publication) {
  if (!KIVRedrawObject::AnyTree()) return;
  PrdRedrawNodes(publication);
  for (const KIVBaseUnknown_var& upper : PrdListPublicationsAbove(publication)) {
    PrdRedrawNodes(upper);
  }
}

void PrdRecordRedraw(const KIVISpecObject_var& feature) {
  PrdRecordForUndo<KIVRenamePubModification>(feature, feature);
}
