// How a document in session is drawn.

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVILinkToVisu.h"
#include "platform/representation/KIVIPrdLoadedMode.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/visualization/KIVDrawing.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/loading/PrdLoadChange.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/PrdFormulas.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/view/PrdVisuLinks.h"

namespace {

template <class Link, class... Arguments>
HRESULT NewLink(KIVILinkToVisu*& link, const Arguments&... arguments) {
  // The handle takes hold of the new link and Detach passes that reference to the caller.
  link = KIVILinkToVisu_var(KIVNew<Link>(arguments...)).Detach();
  return S_OK;
}

}  // namespace

/// Draws any document from its design data.
class KIVEPrdLoadedDocVisu final : public KIVIPrdLoadedMode {
  KIV_CLASS(KIVEPrdLoadedDocVisu)

 public:
  HRESULT GetLinkToVisu(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& linkKey,
                        KIVILinkToVisu*& link, int linkIndex, unsigned char& notDesign) override {
    notDesign = 0;
    return NewLink<KIVELinkToDesignMode>(link, source, linkKey, linkIndex);
  }
};

KIV_DEFINE_CLASS(KIVEPrdLoadedDocVisu, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIPrdLoadedMode, KIVEPrdLoadedDocVisu)

/// Draws parts and shapes as their work mode demands.
class KIVEPrdLoadedMode final : public KIVIPrdLoadedMode {
  KIV_CLASS(KIVEPrdLoadedMode)

 public:
  HRESULT GetLinkToVisu(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& linkKey,
                        KIVILinkToVisu*& link, int linkIndex, unsigned char& notDesign) override {
    notDesign = 0;
    link = nullptr;
    // Link is already null here, so every failure below leaves the caller with no link.
    if (!source || !linkKey) return E_FAIL;
    const KIVUnicodeString mode = Mode();
    if (mode == kPrdEditMode) {  // mostly
      return NewLink<KIVELinkToDesignMode>(link, source, linkKey, linkIndex);
    }
    const bool isCacheOn = KIVPrdSettings::IsCacheOn() > 0;
    // A document without a load mode has no design link to offer, so it is drawn from the cache or
    // not at all.
    if (!KIVILoadMode_var(this)) return isCacheOn ? LinkToCache(link) : E_FAIL;
    // When the mode is set but KIVBRepModeActive says no, control falls through to the test for
    // "ProdMode" and ends in E_FAIL. The link is made for the root container, so source and
    // linkKey play no part in it.
    if (mode == kPrdBRepMode && KIVBRepModeActive()) {
      notDesign = 1;
      const KIVBaseUnknown_var container = KIVDocument_var(this)->GetRootContainer("KIVIContainer");
      return container ? NewLink<KIVELinkToBrepMode>(link, container) : E_FAIL;
    }
    if (mode != kPrdProdMode) return E_FAIL;
    if (isCacheOn && KIVVisualizationFile::Holds(KIVDocument_var(this), source)) {
      notDesign = 1;
      // Held locally until the mode has been checked again. If the link turns out to be unwanted,
      // the handle releases it and the caller never sees it.
      KIVILinkToVisu_var cached;
      const HRESULT result = LinkToCache(cached.Out());
      // LinkToCache can make the visualization file, and this can change the document to
      // "EditMode".
      if (FAILED(result) || Mode() != kPrdEditMode) {
        link = cached.Detach();
        return result;
      }
      // Takes back the 1 set above. For example, the mode was "ProdMode" on entry, LinkToCache
      // succeeded, and Mode now gives "EditMode": the cached link is dropped and the design link
      // below is returned with notDesign 0.
      notDesign = 0;
    } else if (const KIVISpecObject_var feature{source}) {
      (void)feature->SetBindParameter(LINK_PRIORITY);
    }
    // Reached in "ProdMode" when the cache is off or its file does not hold the source, and also
    // when the document has just changed to "EditMode".
    return NewLink<KIVELinkToDesignMode>(link, source, linkKey, linkIndex);
  }

 private:
  // Reads the mode afresh at each call, which GetLinkToVisu needs in order to notice a change made
  // by LinkToCache.
  KIVUnicodeString Mode() const {
    KIVUnicodeString mode;
    if (const KIVILoadMode_var stored{this}) (void)stored->GetLoadMode(mode);
    return mode;  // an empty mode gets no link
  }

  HRESULT LinkToCache(KIVILinkToVisu*& link) const {
    const KIVIPrdVisualizationMode_var cache = KIVPrdSettings::GetVisualizationMode();
    KIVILinkToVisu_var found;
    // The lookup goes by document, not by source, so the caller checks first that the file holds
    // the source.
    if (!cache || FAILED(cache->GetVisuLink(KIVDocument_var(this)->GetDocId(), found)))
      return E_FAIL;
    link = found.Detach();
    // A lookup that succeeds without giving a link counts as a failure.
    return link ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEPrdLoadedMode, KIVBaseUnknown, KIVCodeExtension, "KIVPart", "KIVShape")
KIV_TIE(KIVIPrdLoadedMode, KIVEPrdLoadedMode)

/// Runs when a part is saved: stores the former names of its publications. Parts and shapes in
/// "ProdMode" are drawn from the file that was saved last, so they are drawn again.
class KIVEPrdSaving final : public KIVIDocOwnExits {
  KIV_CLASS(KIVEPrdSaving)

 public:
  HRESULT ExecuteBeforeLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteAfterLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteBeforeSave(KIVDocument* document) override {
    // Both calls come before the save, so that what they change in the document goes into the file
    // being written. The save goes on whatever they do.
    PrdStoreFormerNames(document);
    PrdNoteOperandPlaces(document);
    return S_OK;
  }

  HRESULT ExecuteAfterSave(KIVDocument* document) override {
    KIVUnicodeString mode;
    (void)KIVILoadMode_var(document)->GetLoadMode(mode);
    // Without the cache, or in another mode, nothing is drawn from the saved file, so nothing
    // needs drawing again.
    if (mode != kPrdProdMode || KIVPrdSettings::IsCacheOn() <= 0) return S_OK;
    // After a save to another file, as for a copy, what is drawn is still up to date.
    if (KIVVisualizationFile::GetInSession(document->GetDocId())) return S_OK;
    // Lives until the method returns and so spans all the Visualize calls below.
    const KIVDrawing drawing;
    const KIVIProduct_var part = PrdGiveDocRootProduct(document);
    // A part document has a root product, which is the one reference to handle. A document without
    // one, such as a shape, is reached through the references that show it.
    for (const KIVBaseUnknown_var& reference :
         part ? KIVListValKIVBaseUnknown_var{part} : PrdListReferencesShowing({document})) {
      for (const KIVIProduct_var& instance : PrdListVisualizableInstances(reference)) {
        const KIVIPrdRepresentation_var active = PrdActiveRepOf(instance);
        // Instances without an active representation are skipped, and a failure for one does not
        // stop the others.
        if (active) (void)active->Visualize();
      }
    }
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdSaving, KIVBaseUnknown, KIVCodeExtension, "KIVPart", "KIVShape")
KIV_TIE_IF(KIVIDocPersistencyExits, KIVEPrdSaving, KIVMayAnswerExits)
KIV_TIE(KIVIDocOwnExits, KIVEPrdSaving)
