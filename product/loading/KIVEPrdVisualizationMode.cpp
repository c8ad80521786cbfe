#include <algorithm>
#include <unordered_map>

#include "platform/document/KIVDocIdServices.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/representation/KIVILinkToVisu.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIManageProgressBar.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdVisualizationModeAdapter.h"
#include "product/loading/PrdLoadChange.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"
#include "product/view/PrdVisuLinks.h"

namespace {

/// What a document's environment knows about the document. With this, the cache need not open the
/// document.
struct DirectInfo {
  KIVIDocId_var id;
  KIVUnicodeString first, second;
  KIVTime stamp;
};

/// What the cache has to know of each document, by the text of the document's identifier.
using DirectInfos = std::unordered_map<KIVUnicodeString, DirectInfo>;

bool AskCacheManager(const KIVICacheManager_var& manager, const KIVListValKIVBaseUnknown_var& ids,
                     DirectInfos& infos) {
  KIVListValKIVUnicodeString first;
  for (const KIVIDocId_var id : ids) first.Append(id->GetIdentifier());
  KIVListValKIVUnicodeString second = first;
  std::vector<KIVTime> stamps;
  if (!manager || FAILED(manager->GetDirectDocInfo(ids, first, second, stamps)) ||
      std::min({first.size(), second.size(), stamps.size()}) < ids.size()) {
    return false;
  }
  for (int i = 1; i <= ids.Size(); ++i) {
    const KIVIDocId_var id(ids[i]);
    infos.try_emplace(id->GetIdentifier(), DirectInfo{id, first[i], second[i], stamps[i - 1]});
  }
  return true;
}

/// The DirectInfo of all documents. Asks the KIVIDocEnvironment of each document, which knows where
/// the document is kept. Empty when one of them fails, and when all documents are plain files.
DirectInfos PrepareDirectInfos(const KIVListValKIVBaseUnknown_var& docIds) {
  std::vector<std::pair<KIVIDocEnvironment_var, KIVListValKIVBaseUnknown_var>> groups;
  for (const KIVIDocId_var id : docIds) {
    const KIVIDocEnvironment_var environment = id ? id->GetDocEnvironment() : nullptr;
    if (!environment) return {};
    auto group = std::find_if(groups.begin(), groups.end(),
                              [&](const auto& each) { return each.first == environment; });
    if (group == groups.end()) group = groups.insert(group, {environment, {}});
    group->second.Append(id);
  }
  if (groups.size() == 1 && groups.front().first->GetImpl()->IsAKindOf("File")) return {};
  DirectInfos infos;
  for (const auto& [environment, ids] : groups) {
    if (!AskCacheManager(environment, ids, infos)) return {};
  }
  return infos;
}

/// Whether the user wants the components that he adds to be loaded, although the cache is on.
bool IsDesignModeOn() {
  return KIVPrdDevelFlags::PS_IsDesignModeActivated() &&
         PrdReadSetting(kPrdSettingRepository, "DesignMode", 0) && KIVPrdSettings::IsCacheOn();
}

void OpenForEditing(KIVIDocId* id) {
  KIVDocument* document = KIVDocumentServices::GetDocumentInSession(id);
  if (document) return;
  KIVPrdPrivateServices::ReleaseError(KIVDocumentServices::Open(id, document));
  if (const KIVILoadMode_var mode{document}) (void)mode->SetLoadMode(kPrdEditMode);
}

/// The document has no visualization file. Loads it in the design mode, so that it can be drawn. It
/// is closed with the last assembly that uses it.
void LoadToBeDrawn(KIVIDocId* id) {
  if (KIVDocumentServices::GetDocumentInSession(id)) return;
  OpenForEditing(id);
  (void)KIVDocumentServices::Remove(KIVDocumentServices::GetDocumentInSession(id));
}

}  // namespace

/// Keeps the visualization files in the local cache.
class KIVEPrdVisualizationMode final : public KIVPrdVisualizationModeAdapter {
  KIV_CLASS(KIVEPrdVisualizationMode)

 public:
  HRESULT Activate(const KIVListValKIVBaseUnknown_var& docIds) override {
    const bool isDesignMode = IsDesignModeOn();
    bool areAllIds = true;
    for (const KIVIDocId_var id : docIds) {
      areAllIds = id != nullptr;
      if (!areAllIds) break;
      if (isDesignMode) OpenForEditing(id);
    }
    const KIVScopedValue<DirectInfos> known(m_direct, PrepareDirectInfos(docIds));
    const HRESULT result =
        isDesignMode ? FillCache({}) : KIVPrdVisualizationModeAdapter::Activate(docIds);
    return areAllIds ? result : E_FAIL;
  }

  HRESULT FillCache(const KIVListValKIVBaseUnknown_var& docIds) override {
    const KIVIManageProgressBar_var bar = KIVPrdSettings::GetProgressBar();
    const KIVIPrdVisualizationMode_var cache = KIVPrdSettings::GetVisualizationMode();
    if (bar) (void)bar->SetListOfRepsToCreate(docIds);
    HRESULT result = S_OK;
    KIVListValKIVBaseUnknown_var refused;
    for (const KIVIDocId_var id : docIds) {
      if (bar && bar->GetAbortBtnStatus()) break;
      if (!id || !cache) continue;
      char* path = nullptr;
      result = cache->SeekCacheFile(id, path);
      delete[] path;
      if (result == KIVCacheRefused) {
        // Once for a folder: a library that is only read can have thousands of parts.
        KIVUnicodeString folder, file;
        KIVSplitPath(id->GetIdentifier(), folder, file);
        PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_909", {folder});
        refused.Append(id);
      } else if (bar) {
        (void)bar->AddStep();
      }
    }
    if (!refused.IsEmpty()) {
      PrdAsOneOpen([&] {
        for (const KIVIDocId_var id : refused) LoadToBeDrawn(id);
      });
    }
    if (bar) (void)bar->Finish();
    return result;
  }

  HRESULT SeekCacheFile(KIVIDocId_var docId, char*& path) override {
    return docId ? LookUp(docId, path, /*produce=*/true) : E_FAIL;
  }

  HRESULT GetVisuLink(KIVIDocId_var docId, KIVILinkToVisu_var& link) override {
    char* path = nullptr;
    const HRESULT result = SeekCacheFile(docId, path);
    const std::unique_ptr<char[]> owner(path);
    if (FAILED(result) || !path) return result;
    link = KIVNew<KIVELinkToVisuMode>(path);
    return S_OK;
  }

 private:
  HRESULT LookUp(KIVIDocId* docId, char*& path, bool produce) override {
    const KIVUnicodeString text = docId->GetIdentifier();
    const auto known = m_direct.find(text);
    if (known == m_direct.end() || !KIVDocIdServices::AreEqual(known->second.id, docId)) {
      return KIVPrdVisualizationModeAdapter::LookUp(docId, path, produce);
    }
    const DirectInfo& info = known->second;
    return KIVPrdRepServices::SeekInCacheDirectDocInfoAccess(docId, "cgr", path, produce, text,
                                                             info.stamp, info.second, info.first);
  }

  DirectInfos m_direct;  ///< Filled during Activate only.
};

KIV_DEFINE_CLASS(KIVEPrdVisualizationMode, KIVPrdVisualizationModeAdapter, KIVDataExtension,
                 "PrdLocalCacheSimpleProcess")
KIV_TIE(KIVIPrdVisualizationMode, KIVEPrdVisualizationMode)
