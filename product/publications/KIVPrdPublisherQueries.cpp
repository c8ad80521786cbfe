// The questions that a product answers about its publications: which there are, and where they
// lead.

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/publications/KIVPrdPublisher.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublisher.h"
#include "product/publications/PrdUpperPublications.h"

namespace {

/// Appends the names of the publications, the last first; 1 when there are any.
int AppendNames(const KIVListValKIVBaseUnknown_var& publications,
                KIVListValKIVUnicodeString*& names) {
  // Turns to 1 only once a name was read, so a list whose publications all fail FromPubToName
  // still answers 0.
  int hasAppended = 0;
  for (int i = publications.Size(); i >= 1; --i) {
    KIVISpecAttrAccess_var publication = publications[i];
    if (KIVUnicodeString name; FromPubToName(publication, name)) {
      PrdListAt(names).Append(name);
      hasAppended = 1;
    }
  }
  return hasAppended;
}

}  // namespace

// Looks first where `indexHint` points, then searches the whole list. An empty name returns before
// either output is written, so callers set `publication` beforehand. Unpublish passes 0 and
// removes the entry at the position that comes back.
void KIVPrdPublisher::GetPublication(const KIVUnicodeString& name, KIVISpecObject*& publication,
                                     int& indexHint) {
  KIVISpecAttrKey* const list = kPrdKeys.ASMPRODUCT_PubConnectors;
  if (name.IsEmpty()) return;

  const KIVBaseUnknown* found = nullptr;
  // Besides comparing, this leaves the element in `found`, which is what gets handed out when the
  // name matches.
  const auto isAt = [&](int position) {
    found = KIVSpecStructure::ElementAt(this, list, position);
    return PrdPublicNameOf(found) == name;
  };
  // Positions count from 1, so a hint of 0 means that the caller has none.
  const bool hasHint = indexHint >= 1 && indexHint <= KIVSpecStructure::SizeOf(this, list);
  int position = indexHint;
  // With hint 3 and the publication at 4, the test at 3 fails, `++position` makes it 4, and the
  // search is skipped. If both tests fail, the search overwrites `found` and `position`.
  if (!hasHint || (!isAt(position) && !isAt(++position))) {
    found = PrdLocatePublication(this, name, position);
  }
  // The caller gets a reference of its own and has to release it. When nothing was found it gets
  // null, and the hint keeps its value.
  publication = KIVISpecObject_var(found).Detach();
  if (publication) indexHint = position;
}

// Answers the number of publications, not just 0 or 1 as IsObjectPublished does.
int KIVPrdPublisher::ListPublicationNames(KIVListValKIVUnicodeString*& names) {
  const std::vector<KIVBaseUnknown_var> publications = PrdListPublications(this);
  for (const KIVBaseUnknown_var& each : publications)
    PrdListAt(names).Append(PrdPublicNameOf(each));
  return static_cast<int>(publications.size());
}

KIVBaseUnknown* KIVPrdPublisher::GetPublishedObject(const KIVUnicodeString& name) {
  // Stays null if the resolution sets no object, since its result is not looked at. The caller
  // owns the answer; UnsetPublication adopts it.
  KIVBaseUnknown* object = nullptr;
  KIVUnicodeString lowerName;
  KIVIProxyObject_var proxy;
  ResolvePublication(this, name, object, lowerName, 0, 0, proxy.Out());
  return object;
}

// Unlike GetPublishedObject, this passes on the result and the lower name, and does not clear
// `target` first.
int KIVPrdPublisher::GetPublicationTarget(const KIVUnicodeString& name, KIVBaseUnknown*& target,
                                          KIVUnicodeString& lowerName) {
  KIVIProxyObject_var proxy;
  return ResolvePublication(this, name, target, lowerName, 1, 0, proxy.Out());
}

int KIVPrdPublisher::IsObjectPublished(KIVBaseUnknown* connector,
                                       KIVListValKIVUnicodeString*& names) {
  // The result of the search is dropped: the answer depends only on the names that could be
  // appended.
  KIVListValKIVBaseUnknown_var* found = nullptr;
  (void)FromConnectorToPublications(KIVIConnector_var(connector), KIVISpecObject_var(this), found);
  return AppendNames(TakeList(found), names);
}

int KIVPrdPublisher::IsLowerPublicationPublished(KIVIPrdObjectPublisher* lower,
                                                 const KIVUnicodeString& lowerName,
                                                 KIVListValKIVUnicodeString*& names) {
  KIVListValKIVBaseUnknown_var* found = nullptr;
  (void)FromPublicationToPublications(PrdFindPublication(lower, lowerName),
                                      KIVISpecObject_var(this), found);
  return AppendNames(TakeList(found), names);
}

int KIVPrdPublisher::GetUpperPublications(KIVBaseUnknown* connector,
                                          KIVListValKIVBaseUnknown_var*& publishers,
                                          KIVListValKIVUnicodeString*& names) {
  // 1 means that the search succeeded, even if it found no publication, so callers have to look at
  // the lists.
  return SUCCEEDED(
      FromConnectorToUpperPublications(KIVIConnector_var(connector), this, publishers, names));
}

int KIVPrdPublisher::GetUpperPublicationsOf(KIVIPrdObjectPublisher* other,
                                            const KIVUnicodeString& name,
                                            KIVListValKIVBaseUnknown_var*& publishers,
                                            KIVListValKIVUnicodeString*& names) {
  if (!other) return 0;
  // Held in a variable so that the object stays referenced during the search, which starts from
  // this product and not from `other`.
  const auto published = PrdPublishedObject(other, name);
  return GetUpperPublications(published, publishers, names);
}

HRESULT FromConnectorToUpperPublications(KIVIConnector* connector,
                                         KIVIPrdObjectPublisher* publisher,
                                         KIVListValKIVBaseUnknown_var*& publishers,
                                         KIVListValKIVUnicodeString*& names) {
  KIVListValKIVBaseUnknown_var* found = nullptr;
  // The third argument picks the overload that lists publications; this one splits them into
  // publishers and names.
  const HRESULT result =
      FromConnectorToUpperPublications(connector, KIVISpecObject_var(publisher), found);
  const KIVListValKIVBaseUnknown_var publications = TakeList(found);
  // Both lists grow in the same step, so entries at the same position belong together if the lists
  // were equally long before. Publications A, B come out as B, A. This also runs when the search
  // reports a failure.
  for (int i = publications.Size(); i >= 1; --i) {
    const KIVISpecObject_var publication = publications[i];
    PrdListAt(names).Append(PrdPublicNameOf(publication));
    PrdListAt(publishers).Append(publication->GetFather());
  }
  return result;
}

void KIVPrdPublisher::AddPointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name,
                                        int depth) {
  if (!object) return;
  // Without a publication of that name, the product itself keeps the object, if it supports that;
  // the name and depth are not passed along then.
  if (const KIVIPrdInverseLink_var publication = PrdFindPublication(this, name)) {
    publication->AddInverseLink(object, depth);
  } else if (const KIVIPrdTempoInverseLink_var waiting{this}) {
    (void)waiting->AddTempoInverseLink(object);
  }
}

void KIVPrdPublisher::RemovePointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name) {
  // Only a link held by a publication is removed; objects that the product keeps itself are left
  // alone.
  if (const KIVIPrdInverseLink_var publication = PrdFindPublication(this, name)) {
    publication->RemoveInverseLink(object);
  }
}
