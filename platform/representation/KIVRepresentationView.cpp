/*
 * Fills a bag with what is drawn for each shape of a representation and updates it when a shape is
 * removed. Building walks the stored links, finds for each shape the object that stands for it in
 * the current mode, and has the visualization manager turn that object into a child of the bag. A
 * removal notice takes out just the shapes that have left, while other notifications go to the
 * base class.
 */
#include "platform/representation/KIVRepresentationView.h"

#include "platform/document/KIVDocument.h"
#include "platform/representation/KIVIPrdLoadedMode.h"
#include "platform/representation/KIVPrsRepModify.h"
#include "platform/representation/KIVShapeLinks.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVVisManager.h"

KIV_DEFINE_CLASS(KIVRepresentationView, KIVExtIVisu, KIVDataExtension, "PRDREP", "KIVVirtualRep")
KIV_TIE(KIVI3DGeoVisu, KIVRepresentationView)
KIV_DEFINE_CLASS(KIVPrsRepModify, KIVNotification, KIVImplementation)

namespace {

// What is drawn for a shape in the work mode of its document; empty when the work mode doesn't say.
KIVBaseUnknown_var DrawnByWorkMode(const KIVBaseUnknown_var& source, KIVISpecAttrKey* key,
                                   int shape, KIVDocument* document) {
  // An empty result is no error, since FindDrawn then goes on to the shape itself. The call
  // demands `notDesign`, but its value has no influence here.
  const KIVIPrdLoadedMode_var mode(document);
  KIVILinkToVisu_var link;
  unsigned char notDesign = 0;
  if (!mode || !key || FAILED(mode->GetLinkToVisu(source, key, link.Out(), shape, notDesign))) {
    return nullptr;
  }
  KIVI3DGeoVisu_var view;
  return link && SUCCEEDED(link->GetVisuObject(view)) ? view : nullptr;
}

}  // namespace

KIVPrsRepModify::KIVPrsRepModify(KIVBaseUnknown* representation,
                                 const KIVListValKIVBaseUnknown_var* before,
                                 const KIVListValKIVBaseUnknown_var* after)
    : m_representation(representation) {
  if (before) m_before = *before;
  if (after) m_after = *after;
}

KIVRep* KIVRepresentationView::BuildRep() {
  auto bag = KIVNew<KIV3DBagRep>();
  KIVVisManager* const manager = KIVVisManager::GetVisManager();
  const KIVShapeLinks links(this);
  const auto draw = [&](const KIVBaseUnknown_var& object) {
    bag->AddChild(manager->BuildRep(KIVModelIdentificator(object)));
  };
  // Without a manager nothing can be drawn, so the count becomes 0 and the bag stays empty.
  for (int shape = 1, count = manager ? links.GetCount() : 0; shape <= count; ++shape) {
    const KIVBaseUnknown_var drawn = FindDrawn(links, shape);
    if (!drawn) continue;
    if (drawn->Answers<KIVI3DGeoVisu>()) {
      draw(drawn);
    } else {  // A part document has no view of its own.
      for (const KIVBaseUnknown_var& object : KIVShapeServices::ListShapes(drawn)) draw(object);
    }
  }
  return bag.Detach();
}

int KIVRepresentationView::ModifyRep(const KIVNotification& notification) {
  const auto* const change = dynamic_cast<const KIVPrsRepModify*>(&notification);
  if (!change || !GiveRep()) return KIVExtIVisu::ModifyRep(notification);
  for (const KIVBaseUnknown_var& shape : change->GetBefore()) {
    // With A, B, C before and A, empty, C after, B alone is deleted. The test goes by object and
    // not by position, so a shape that is still listed at another number stays in the view.
    if (shape && !change->GetAfter().Locate(shape)) KIVExtIVisu::ModifyRep(KIVDelete(shape));
  }
  return 1;
}

void KIVRepresentationView::SetMode(repMode mode) {
  // The new mode is stored before Rebuild runs, since FindDrawn reads it. Setting the same mode
  // again costs nothing.
  if (std::exchange(m_mode, mode) != mode) Rebuild();
}

// Takes the first source that gives something: the visualization file or the work mode, depending
// on m_mode, then the shape itself, then the file again. The last step serves shapes that GetShape
// doesn't load, as when the cache is on and the shape is not in session.
KIVBaseUnknown_var KIVRepresentationView::FindDrawn(const KIVShapeLinks& links, int shape) {
  KIVDocument* const document = KIVShapeLinks::FindDocument(this, shape);
  KIVBaseUnknown_var drawn;
  if (m_mode == RM_VISUALIZATION && KIVVisualizationFile::Holds(document, this)) {
    drawn = KIVVisualizationFile::Open(links.GetDocId(shape));
  }
  if (m_mode == RM_DEFAULT) drawn = DrawnByWorkMode(this, links.Key(), shape, document);
  if (!drawn) drawn = links.GetShape(shape);
  if (drawn) return drawn;
  const KIVVirtualRep* const unloaded = KIVVirtualRep::Of(this);
  return KIVVisualizationFile::Open(links.GetDocId(shape),
                                    unloaded ? unloaded->GetName() : KIVUnicodeString());
}
