#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVFailToWrite.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/frame/KIVFrmWindow.h"
#include "platform/system/KIVFiles.h"
#include "platform/visualization/KIV3DViewer.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "platform/visualization/KIVWriteVrml.h"
#include "product/documents/KIVPrdExportBase.h"
#include "product/documents/PrdDocumentConditions.h"
#include "product/documents/PrdVisualizationFiles.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdRoots.h"

namespace {

/// Draws the parts that are not loaded, from the visualization files of the cache. Missing files
/// are made.
HRESULT DrawWhatIsMissing(const KIVIProduct_var& root) {
  KIVListValKIVBaseUnknown_var shown, made;
  KIVPrdServices::ExpandPrdToListOfDocId(root, shown);
  const HRESULT result = PrdMakeVisualizationFiles(shown, made);
  if (!made.IsEmpty()) PrdDrawVisualizationFiles(root);
  return result;
}

}  // namespace

/// Writes what the 3D view of a product document shows as VRML.
class KIVPrdExportToWrl final : public KIVPrdExportBase {
  KIV_CLASS(KIVPrdExportToWrl)

 public:
  using KIVPrdExportBase::ExportData;

  HRESULT ExportData(KIVDocument* document, KIVUnicodeString path) override {
    const KIVI3DGeoVisu_var root = PrdGiveDocRootProduct(document);
    if (!root) return E_FAIL;
    if (const HRESULT result = DrawWhatIsMissing(root); FAILED(result)) return result;

    // The product may be in no window. This viewpoint exists for the export alone, since nothing
    // would update it afterwards.
    KIV3DViewpoint viewpoint;
    KIVPathElement rootPath(root);
    if (FAILED(KIVVisManager::GetVisManager()->AttachTo(&rootPath, &viewpoint))) return E_FAIL;
    KIV3DViewer_var viewer;
    if (const KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) {
      if (KIVFrmWindow* const window = layout->GetCurrentWindow()) {
        viewer = window->GetGraphicViewer();
      }
    }

    KIVUnicodeString target = path;
    (void)KIVGetRealPath(path, target);
    const bool isWritten = !KIVDocumentServices::GetDocumentInSession(target) &&
                           KIVWriteVrml(root->GetRep(), viewer, target, 1) == 0;
    return isWritten ? S_OK : KIVFailToWrite(target);
  }
};

int KIVPrdWRL_Condition(KIVBaseUnknown*) { return 1; }

KIV_DEFINE_CLASS(KIVPrdExportToWrl, KIVPrdExportBase, KIVCodeExtension, "KIVProduct_wrl")
KIV_TIE_IF(KIVIExportTypeManager, KIVPrdExportToWrl, KIVPrdWRL_Condition)
