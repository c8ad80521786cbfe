/*
 * Builds the 3D representation of a product and translates between paths of objects and paths of
 * representations for picking and highlighting. Building checks the scene first, then fills a bag
 * with the position, the components, the shapes and the provided children. Draw passes these
 * objects to the visualization manager and puts the results in the bag. The path methods depend on
 * the same active representations that the drawing uses, so a change in what is drawn has to be
 * matched there.
 */
#include "product/view/KIVAsmPart3DView.h"

#include <algorithm>

#include "platform/exchange/KIVWBSServices.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/visualization/KIVI3DDBackground.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisManager.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdScenes.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/view/PrdViews.h"
#include "product/view/PrdVisualChildren.h"

KIV_DEFINE_CLASS(KIVAsmPart3DView, KIVExtIVisu, KIVDataExtension, "ASMPRODUCT", "PRODUCT")
KIV_TIE(KIVI3DGeoVisu, KIVAsmPart3DView)

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

/// A switch: only roots draw their components, and products draw their shapes directly.
bool DrawsFlat() { return KIVPrdDevelFlags::PerformancesImprovment(8); }

// In this mode both the drawing of components and the highlighted path are filtered.
bool ShowsActiveViewOnly() { return KIVWBSServices::GetWBSNavigMode() == WBS_ACTIVE_VIEW; }

// Without a scene nothing is left out. With one, a failure code from the scene means that the
// product is not visible.
bool IsLeftOutBy(const KIVITransientModel_var& scene, KIVBaseUnknown* product) {
  return scene && FAILED(scene->IsProductVisible(product));
}

// A null product gives an empty list, so callers can loop over the result without a check.
Objects AllActiveRepsOf(const KIVIPrd3DVisuRepresentations_var& product) {
  Objects representations;
  if (product) (void)product->ListActiveRepLinks(representations);
  return representations;
}

/// The view of the first active representation that has a shape in the path.
KIVI3DGeoVisu_var RepInPath(const KIVIProduct_var& product, const KIVPathElement& path) {
  // The first representation with a matching shape wins, in the order of the list. Null shapes
  // never match.
  const auto isInPath = [&](KIVBaseUnknown* shape) { return shape && path.FindElement(shape); };
  for (const KIVBaseUnknown_var& representation : AllActiveRepsOf(product)) {
    if (std::ranges::any_of(PrdShapesOf(representation), isInPath)) return representation;
  }
  return nullptr;
}

/// The user has picked the picture that the cache has of a part, although the part is loaded. Puts
/// the part's active representation in its place.
void ReplacePicture(const KIVIProduct_var& product, KIVPathElement& picked) {
  const KIVBaseUnknown_var picture = PrdGetVirtualRep(product);
  if (!picture || !picked.FindElement(picture)) return;
  const KIVBaseUnknown_var active = PrdActiveRepOf(product);
  // When the picture is itself the active representation, the swap below would add and remove the
  // same object, so the path stays as it is.
  if (active == picture) return;
  // The picture marks the place for the new element, so it has to be in the path until the new one
  // is added.
  picked.AddBrotherElement(active, picture);
  picked.RemoveElement(picture);
}

/// Whether nothing was drawn, or only a picture whose file is missing.
bool IsBlank(const KIV3DBagRep& drawn) {
  if (drawn.GetNbChildren() == 0) return true;
  // Children count from 1. A first child that is a bag without children makes the result blank;
  // one that is not a bag counts as drawn.
  const auto* const picture = dynamic_cast<const KIV3DBagRep*>(&*drawn.GetChild(1));
  return picture && picture->GetNbChildren() == 0;
}

bool HasComponents(const KIVBaseUnknown* product) {
  return KIVSpecStructure::SizeOf(product, kPrdKeys.ASMPRODUCT_Component) > 0;
}

bool CanBeHighlighted(const KIVIProduct_var& product) {
  // A product that has a reference can be highlighted if that reference is another product, so the
  // reference itself is refused. A product without one needs the new visualization mode and an
  // existing representation.
  if (const KIVIProduct_var reference = product->GetReferenceProduct()) return reference != product;
  const KIVI3DGeoVisu_var view(product);
  return KIVPrdNewVisuMode() && view && view->GiveRep();
}

bool IsInLayoutWorkshop() {
  const KIVApplicationFrame* const frame = KIVApplicationFrame::GetFrame();
  return frame && frame->GetCurrentWorkshop() == "KIV2DLMainWks";
}

}  // namespace

// Building

KIVRep* KIVAsmPart3DView::BuildRep() {
  // Comes before ConnectAndVisualize, so a product that the scene leaves out is not connected.
  if (IsLeftOutBy(SceneOf(GetImpl()), GetImpl())) return nullptr;
  if (const KIVIProductInSession_var product{this}) product->ConnectAndVisualize(nullptr, 0, 0);
  return BuildProductRep(GetImpl());
}

KIVRep* KIVAsmPart3DView::BuildProductRep(KIVBaseUnknown* object, int) {
  if (!KIVPrdRealPrivateServices::ConnectAndVisualizeAutorized(object)) {
    KIVSpecCopies::SingleOut(KIVISpecObject_var(object));  // the load of its part has to find it
    return nullptr;
  }
  auto bag = KIVNew<KIV3DBagRep>();
  // Here the result is an empty bag without a position, whereas a product that may not be
  // visualized gives null.
  if (KIVWBSServices::GetWBSNavigMode() == WBS_NO_PRODUCTS) return bag.Detach();

  Place(*bag, object);
  DrawComponents(*bag, object);
  DrawShapes(*bag, object);
  // Has to come before the provided children are added: they would put children in the bag and
  // hide that the product itself drew nothing.
  if (IsBlank(*bag)) KIVSpecCopies::SingleOut(KIVISpecObject_var(object));
  PrdForEachProvidedChild(object, [&](KIVBaseUnknown* child) {
    // Comparing the counts shows whether the child added a representation. If the bag goes from 4
    // children to 5, the product's events are connected to the child; if it stays at 4, they are
    // not.
    const int before = bag->GetNbChildren();
    Draw(*bag, child);
    if (bag->GetNbChildren() > before) KIVIModelEvents_var(object)->ConnectTo(child);
  });
  return bag.Detach();
}

void KIVAsmPart3DView::Draw(KIV3DBagRep& bag, KIVBaseUnknown* object) {
  if (KIVVisManager* const manager = KIVVisManager::GetVisManager()) {
    bag.AddChild(manager->BuildRep(KIVModelIdentificator(object)));
  }
}

void KIVAsmPart3DView::Place(KIV3DBagRep& bag, const KIVBaseUnknown* product) {
  if (const KIVIMovable_var movable{product}) {
    // A product that is not movable keeps the matrix that the bag was made with.
    bag.SetMatrix(KIV4x4Matrix(movable->GetPosition(nullptr)));
  }
}

void KIVAsmPart3DView::DrawComponents(KIV3DBagRep& bag, KIVBaseUnknown* object) {
  // In flat mode a product below the root stops here even if it has components, and goes on to
  // draw its shapes.
  if (!HasComponents(object) || (DrawsFlat() && !KIVPrdIsItARootProduct(object))) return;
  const KIVITransientModel_var scene = SceneOf(object);
  const bool isFiltered = ShowsActiveViewOnly() && !KIVIsEnvSetOnce("WBSNoFilter");
  // Stays null without the filter, and is then not used, because the loop tests isFiltered first.
  const KIVIPCOManager_var breakdowns =
      isFiltered ? KIVISpecObject_var(object)->GetRootFather() : nullptr;

  for (const KIVBaseUnknown_var& component :
       TakeList(KIVIProduct_var(object)->GetChildren("KIVIProduct"))) {
    const KIVIPrdActivation_var activation(component);
    // A component without the activation interface counts as active.
    if (activation && !activation->IsActive()) continue;
    // Any result other than 0 leaves the component out.
    if (isFiltered && KIVWBSServices::ProductFromActiveView(component, breakdowns) != 0) continue;
    if (!IsLeftOutBy(scene, component)) Draw(bag, component);
  }
}

void KIVAsmPart3DView::DrawShapes(KIV3DBagRep& bag, KIVBaseUnknown* object) {
  // Versions 1 and 2 draw the view of one active shape. Version 3 can have several active
  // representations and draws them all. Any other version adds nothing.
  const KIVPrdVersionInfo version = KIVProductExtCalls_var(object)->GetPrdVersion();
  if (version == KIVPrdVersion1 || version == KIVPrdVersion2) {
    Draw(bag, PrdViewOfShape(KIVIProductInSession_var(object)->GetActiveShapeRep()));
  } else if (version == KIVPrdVersion3) {
    for (const KIVBaseUnknown_var& active : AllActiveRepsOf(object)) {
      Draw(bag, active);
      // In flat mode the shapes are drawn directly as well, after their representation: one
      // representation with two shapes makes three calls to Draw.
      if (!DrawsFlat()) continue;
      for (const KIVBaseUnknown_var& shape : PrdShapesOf(active)) Draw(bag, shape);
    }
  }
}

KIVListPtrKIVBaseUnknown* KIVAsmPart3DView::GetChildrenList() {
  KIVIProduct_var product(this);
  Objects children = TakeList(PrdGiveVisualChildren(product));
  // A child listed twice would otherwise appear twice in the result. The caller owns the new list.
  children.RemoveDuplicates();
  auto* const list = new KIVListPtrKIVBaseUnknown;
  for (const KIVBaseUnknown_var& child : children) list->Append(child);
  return list;
}

// Picking and highlighting

HRESULT KIVAsmPart3DView::BuildRepPath(const KIVPathElement& model, KIVRepPath& path) {
  if (!GiveRep()) return E_FAIL;
  const KIVIProduct_var product(this);
  KIVI3DGeoVisu_var below;
  const KIVIPrdRepresentation_var active = PrdActiveRepOf(product);
  // A product with components, or without an active representation, leaves the path to the base
  // class. Otherwise the path goes on through a representation.
  if (active && !HasComponents(product)) {
    below = RepInPath(product, model);
    // Falls back to the active representation when no shape of the path is found. This fails if
    // that one has no 3D view.
    if (!below && !(below = active)) return E_FAIL;
  }
  if (!below) return KIVExtIVisu::BuildRepPath(model, path);
  // The product's own representation has to be in the path before the view below adds its part.
  path.AddRep(GiveRep());
  return below->BuildRepPath(model, path);
}

HRESULT KIVAsmPart3DView::DecodeGraphic(const KIVPickPath& pick, KIVPathElement& model) {
  const KIVI3DDBackground_var background(this);
  // When the product has the background interface but no background object, the pick ends at the
  // product itself. In the other cases the base class decodes it, and a picked picture is then
  // replaced.
  if (!background || background->GetBackgroundObject()) {
    const HRESULT result = KIVExtIVisu::DecodeGraphic(pick, model);
    ReplacePicture(GetImpl(), model);
    return result;
  }
  model.AddChildElement(GetImpl());
  return S_OK;
}

HRESULT KIVAsmPart3DView::BuildHighlightLook(const KIVPathElement& selected, KIVRepPath& path) {
  // A product without this interface is not held back here.
  if (const KIVIPrdGhost_var state{this}; state && !state->IsActiveInStructure()) return E_FAIL;

  KIVBaseUnknown* const object = selected.GetLeafElement();
  if (const KIVIProduct_var product{object}) {
    // Stops before a path is built. Objects that are not products skip this test.
    if (!CanBeHighlighted(product)) return E_FAIL;
  } else if (object && IsInLayoutWorkshop()) {
    (void)BuildRepPath(selected, path);
  }

  // Outside the active view mode the selection is used unchanged; in that mode the base class gets
  // the filtered path instead.
  if (!ShowsActiveViewOnly()) return KIVExtIVisu::BuildHighlightLook(selected, path);
  KIVPathElement filtered;
  (void)KIVWBSServices::FilterPathElementForWBS(selected, filtered);
  return KIVExtIVisu::BuildHighlightLook(filtered, path);
}
