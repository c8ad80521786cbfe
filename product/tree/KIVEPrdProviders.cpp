#include <algorithm>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "product/interfaces/KIVEPrdProvidersCalls.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/tree/PrdProviders.h"

namespace {

struct Provider {
  KIVBaseUnknown_var object;  ///< The pointer that was registered.
  bool isFromBelow = false;   ///< From a document that this one uses.
  int place = 0;              ///< In the user's order of the tree; 0 when it has none.
};

bool IsOrderedByUser(const IID& iid) {
  return iid == IID_KIVINavigateProvider && KIVPrdDevelFlags::OrderingTree();
}

int PlaceOf(const Provider& provider) {
  return KIVPrdSettings::GetPlaceInOrder(provider.object->GetImpl()->IsA());
}

bool AreOfOneClass(const KIVBaseUnknown* a, const KIVBaseUnknown* b) {
  return a && b && a->GetMetaObject() == b->GetMetaObject();
}

}  // namespace

/// The providers of a document. They are also registered in all documents that use this one, so an
/// assembly knows the providers of all its components. Of several providers of one class, only one
/// is called, if possible the document's own.
class KIVEPrdProviders final : public KIVIProviders, public KIVEPrdProvidersCalls {
  KIV_CLASS(KIVEPrdProviders)

 public:
  HRESULT AddProvider(const IID& iid, KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    Add(iid, object, /*isFromBelow=*/false);
    return S_OK;
  }

  void AddProviderFromBelow(const IID& iid, KIVBaseUnknown* object) override {
    Add(iid, object, /*isFromBelow=*/true);
  }

  HRESULT RemoveProvider(const IID& iid, KIVBaseUnknown* object) override {
    if (!object) return E_FAIL;
    Remove(iid, object, /*onlyFromBelow=*/false);
    return S_OK;
  }

  void RemoveProviderFromBelow(const IID& iid, KIVBaseUnknown* object) override {
    Remove(iid, object, /*onlyFromBelow=*/true);
  }

  HRESULT ListProviders(const IID& iid, KIVListPtrKIVBaseUnknown*& list) override {
    std::vector<Provider>* const providers = GetList(iid, false);
    if (!providers || providers->empty()) return E_FAIL;
    if (IsOrderedByUser(iid)) FollowOrder(*providers);

    if (!list) list = new KIVListPtrKIVBaseUnknown;
    const int given = list->Size();
    for (const Provider& provider : *providers) {
      const auto isAlike = [&](auto* listed) { return AreOfOneClass(listed, provider.object); };
      if (std::none_of(list->begin(), list->begin() + given, isAlike))
        list->Append(provider.object.Get());
    }
    return S_OK;
  }

  void DeclareAllProvidersToPointingDocument(KIVDocument* pointing) override {
    // Use indexes: when two documents point at each other, the registration calls this function
    // again and adds entries.
    for (std::size_t entry = m_entries.size(); entry-- > 0;) {
      for (std::size_t i = 0; i < m_entries[entry].providers.size(); ++i) {
        const IID iid = m_entries[entry].iid;
        DeclareProvidersToPointingDocument(iid, m_entries[entry].providers[i].object, nullptr,
                                           pointing);
      }
    }
  }

  void WithdrawAllProvidersFrom(KIVDocument* former) override {
    // Pass a copy: when two documents point at each other, the removal calls this function again.
    Withdraw(std::vector(m_entries), former);
  }

  void RemoveAllProviders() override {
    // Remove the providers here first. Other documents then search for another provider of the same
    // class, and must not find these.
    const std::vector<Entry> entries = std::exchange(m_entries, {});
    for (KIVDocument* const pointing : KIVDocument_var(GetImpl())->IsPointedBy(1)) {
      Withdraw(entries, pointing);
    }
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) std::exchange(m_entries, {});
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  struct Entry {
    IID iid;
    std::vector<Provider> providers;
  };

  static void Withdraw(const std::vector<Entry>& entries, KIVDocument* former) {
    const KIVEPrdProvidersCalls_var registry = former;
    if (!registry) return;
    for (const auto& [iid, providers] : entries) {
      for (const Provider& each : providers) registry->RemoveProviderFromBelow(iid, each.object);
    }
  }

  std::vector<Provider>* GetList(const IID& iid, bool create) {
    const auto entry = std::ranges::find(m_entries, iid, &Entry::iid);
    if (entry != m_entries.end()) return &entry->providers;
    return create ? &m_entries.emplace_back(Entry{iid, {}}).providers : nullptr;
  }

  void Add(const IID& iid, KIVBaseUnknown* object, bool isFromBelow) {
    if (m_isPassingOn) return;  // documents may point at each other
    std::vector<Provider>& providers = *GetList(iid, true);
    const auto alike = std::ranges::find_if(
        providers, [&](const Provider& each) { return AreOfOneClass(each.object, object); });
    if (alike != providers.end() && (isFromBelow || !alike->isFromBelow)) return;

    object->AddRef();
    Provider provider{KIVBaseUnknown_var::Adopt(object), isFromBelow};
    if (alike != providers.end()) {
      provider.place = alike->place;
      *alike = std::move(provider);
    } else {
      auto position = providers.end();
      if (IsOrderedByUser(iid)) {
        FollowOrder(providers);
        provider.place = PlaceOf(provider);
        position = std::ranges::lower_bound(providers, provider.place, {}, &Provider::place);
      }
      providers.insert(position, std::move(provider));
    }
    const KIVScopedValue passingOn(m_isPassingOn, true);
    DeclareProvidersToPointingDocuments(iid, object, KIVDocument_var(GetImpl()));
  }

  void Remove(const IID& iid, KIVBaseUnknown* object, bool onlyFromBelow) {
    std::vector<Provider>* const providers = GetList(iid, false);
    if (m_isPassingOn || !providers) return;
    const KIVBaseUnknown_var removed(object);  // the registry may have been the last to hold it
    const auto isMeant = [&](const Provider& each) {
      return each.object->IsEqual(object) && (each.isFromBelow || !onlyFromBelow);
    };
    if (std::erase_if(*providers, isMeant) == 0) return;

    KIVDocument* const document = KIVDocument_var(GetImpl());
    if (onlyFromBelow) TakeAnotherLike(object, iid);
    const KIVScopedValue passingOn(m_isPassingOn, true);
    for (KIVDocument* const pointing : document->IsPointedBy(1)) {
      const KIVEPrdProvidersCalls_var registry = pointing;
      if (registry) registry->RemoveProviderFromBelow(iid, object);
    }
  }

  /// Call it when a provider was removed. Another document that this one uses may have the same
  /// provider, or one of the same class that was not needed so far. Registers it here.
  void TakeAnotherLike(KIVBaseUnknown* removed, const IID& iid) {
    for (KIVDocument* const pointed : KIVDocument_var(GetImpl())->IsPointingAt()) {
      const KIVIProviders_var registry = pointed;
      KIVListPtrKIVBaseUnknown below, *list = &below;
      if (!registry || FAILED(registry->ListProviders(iid, list))) continue;
      const auto alike =
          std::ranges::find_if(below, [&](auto* each) { return AreOfOneClass(each, removed); });
      if (alike != below.end()) return Add(iid, *alike, /*isFromBelow=*/true);
    }
  }

  /// Sorts the providers by their place in the user's order, once after each change of that order.
  void FollowOrder(std::vector<Provider>& providers) {
    const int stamp = KIVPrdSettings::GetOrderStamp();
    if (std::exchange(m_orderStamp, stamp) == stamp) return;
    for (Provider& provider : providers) provider.place = PlaceOf(provider);
    for (auto end = providers.end(); end != providers.begin(); --end) {
      const auto latest = std::ranges::max_element(providers.begin(), end, {}, &Provider::place);
      if (latest->place > (end - 1)->place) std::rotate(latest, latest + 1, end);
    }
  }

  std::vector<Entry> m_entries;
  int m_orderStamp = 0;
  bool m_isPassingOn = false;
};

KIV_DEFINE_CLASS(KIVEPrdProviders, KIVBaseUnknown, KIVDataExtension, "KIVDocument")
KIV_TIE(KIVIProviders, KIVEPrdProviders)
KIV_TIE(KIVEPrdProvidersCalls, KIVEPrdProviders)

/// Removes the providers of a part from the documents that use it, before the part is closed.
/// Assemblies do this themselves.
class KIVPrdPartLifeCycle final : public LifeCycleObject {
  KIV_CLASS(KIVPrdPartLifeCycle)

 public:
  void remove(int force) override {
    const KIVDocument_var document(GetImpl());
    if (document->IsNull() || (!force && document->IsRemovable() != S_OK)) return;
    KIVEPrdProvidersCalls_var(document)->RemoveAllProviders();
    document->RemoveBase(force);
  }
};

KIV_DEFINE_CLASS(KIVPrdPartLifeCycle, KIVBaseUnknown, KIVCodeExtension, "KIVPart")
KIV_TIE(LifeCycleObject, KIVPrdPartLifeCycle)

void DeclareProvidersToPointingDocuments(const GUID& iid, KIVBaseUnknown* provider,
                                         KIVDocument* document) {
  if (!document) return;
  for (KIVDocument* const pointing : document->IsPointedBy(1)) {
    DeclareProvidersToPointingDocument(iid, provider, document, pointing);
  }
}

void DeclareProvidersToPointingDocument(const GUID& iid, KIVBaseUnknown* provider, KIVDocument*,
                                        KIVDocument* pointing) {
  if (!pointing || pointing->IsAKindOf("KIVPart") || pointing->IsAKindOf("Catalog")) return;
  if (const KIVEPrdProvidersCalls_var registry = pointing) {
    registry->AddProviderFromBelow(iid, provider);
  }
}

HRESULT AddPointedProviders(const GUID& iid, KIVDocument* document,
                            KIVListPtrKIVBaseUnknown** providers) {
  if (!document || !providers) return E_FAIL;
  for (KIVDocument* const pointed : document->IsPointingAt()) {
    if (const KIVIProviders_var registry = pointed) (void)registry->ListProviders(iid, *providers);
  }
  return S_OK;
}
