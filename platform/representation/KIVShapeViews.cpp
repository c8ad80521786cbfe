// The 3D views of elements, shapes, shape documents and visualization files.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/KIVShapeFollower.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/visualization/KIVExtIVisu.h"

namespace {

// A list of plain pointers to features, which stay alive in their document.
KIVListPtrKIVBaseUnknown* Borrow(const KIVListValKIVBaseUnknown_var& features) {
  auto* const list = new KIVListPtrKIVBaseUnknown(features.Size());
  for (const KIVBaseUnknown_var& feature : features) list->Append(feature);
  return list;
}

}  // namespace

class KIVEShapeElementView final : public KIVExtIVisu {
  KIV_CLASS(KIVEShapeElementView)

 public:
  KIVRep* BuildRep() override {
    const std::vector<double> corners = KIVGeometry_var(this)->GetTriangles();
    return new KIV3DMeshRep({corners.begin(), corners.end()});
  }
};

KIV_DEFINE_CLASS(KIVEShapeElementView, KIVExtIVisu, KIVDataExtension, "SHAPEELEMENT")
KIV_TIE(KIVI3DGeoVisu, KIVEShapeElementView)

class KIVEShapeView final : public KIVExtIVisu {
  KIV_CLASS(KIVEShapeView)

 public:
  KIVRep* BuildRep() override {
    KIVShapeFollower_var(KIVILinkableObject_var(this)->GetDocument())->FollowUndo();
    return KIVExtIVisu::BuildRep();
  }

  KIVListPtrKIVBaseUnknown* GetChildrenList() override {
    return Borrow(KIVShapeServices::ListElements(GetImpl()));
  }
};

KIV_DEFINE_CLASS(KIVEShapeView, KIVExtIVisu, KIVDataExtension, "SHAPE")
KIV_TIE(KIVI3DGeoVisu, KIVEShapeView)

class KIVEShapeDocumentView final : public KIVExtIVisu {
  KIV_CLASS(KIVEShapeDocumentView)

 public:
  KIVListPtrKIVBaseUnknown* GetChildrenList() override {
    return Borrow(KIVShapeServices::ListShapes(GetImpl()));
  }
};

KIV_DEFINE_CLASS(KIVEShapeDocumentView, KIVExtIVisu, KIVDataExtension, "KIVShape")
KIV_TIE(KIVI3DGeoVisu, KIVEShapeDocumentView)

/// The view of a visualization file: its triangles, or nothing when the file is damaged.
class KIVEVisualizationFileView final : public KIVExtIVisu {
  KIV_CLASS(KIVEVisualizationFileView)

 public:
  KIVRep* BuildRep() override {
    auto corners = KIVVisualizationFile::Read(KIVDocument_var(this)->StorageName());
    return corners ? new KIV3DMeshRep(std::move(*corners)) : nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEVisualizationFileView, KIVExtIVisu, KIVDataExtension, "cgr")
KIV_TIE(KIVI3DGeoVisu, KIVEVisualizationFileView)

/// The view of the root object of a visualization file: shows what the file as a whole shows.
class KIVEVisualizationRootView final : public KIVExtIVisu {
  KIV_CLASS(KIVEVisualizationRootView)

 public:
  KIVListPtrKIVBaseUnknown* GetChildrenList() override {
    return new KIVListPtrKIVBaseUnknown{KIVILinkableObject_var(this)->GetDocument()};
  }
};

KIV_DEFINE_CLASS(KIVEVisualizationRootView, KIVExtIVisu, KIVDataExtension, "cgrRoot")
KIV_TIE(KIVI3DGeoVisu, KIVEVisualizationRootView)
