#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdPointing.h"

namespace {

/// Visits the publications of a product, the last one first.
template <class Visit>
void ForEachPublication(const KIVIPrdObjectPublisher_var& publisher, Visit visit) {
  if (!publisher) return;
  KIVListValKIVUnicodeString names;
  KIVListValKIVUnicodeString* list = &names;
  publisher->ListPublicationNames(list);
  for (int i = names.Size(); i >= 1; --i) {
    KIVISpecObject_var publication;
    int position = i;
    publisher->GetPublication(names[i], publication.Out(), position);
    if (publication) visit(publication);
  }
}

void MarkPointingObjects(const KIVBaseUnknown_var& publication) {
  for (const KIVISpecObject_var feature : PrdListPointing(publication)) {
    if (feature) feature->SetUpToDate(0);
  }
}

}  // namespace

/// Updates the publications of a product together with the product. Objects that point at a changed
/// publication go out of date. A publication never puts the product itself out of date.
class KIVPrdUpdateProvider final : public KIVIUpdateProvider {
  KIV_CLASS(KIVPrdUpdateProvider)

 public:
  int Update(const KIVISpecObject_var& worker, const KIVBaseUnknown_var& domain) override {
    ForEachPublication(worker, [&](const KIVISpecObject_var& publication) {
      if (publication->IsUpToDate(domain)) return;
      publication->Update(domain);
      PrdForEachInstance(publication, MarkPointingObjects);
    });
    return 0;
  }

  // Asks each publication only because that makes the publication find its inputs.
  unsigned char IsUpToDate(const KIVISpecObject_var& worker,
                           const KIVBaseUnknown_var& domain) override {
    ForEachPublication(worker, [&](auto& publication) { publication->IsUpToDate(domain); });
    return 1;
  }

  void Reserved2(const KIVISpecObject_var&) override {}
  int Reserved3(const KIVISpecObject_var&) override { return 0; }
};

KIV_DEFINE_CLASS(KIVPrdUpdateProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIUpdateProvider, KIVPrdUpdateProvider)

KIVBaseUnknown_var PrdNewUpdateProvider() { return KIVNew<KIVPrdUpdateProvider>(); }
