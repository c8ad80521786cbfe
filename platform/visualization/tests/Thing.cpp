/*
 * Gives Thing its events and its view, so that tests can draw a model without documents. The view
 * counts its builds in the Thing, which lets a test tell a new drawing from a kept one.
 */
#include "platform/visualization/tests/Thing.h"

#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVExtIVisu.h"

KIV_DEFINE_CLASS(Thing, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAlias, Thing)

class ThingEvents final : public KIVExtIModelEvents {
  KIV_CLASS(ThingEvents)
};

KIV_DEFINE_CLASS(ThingEvents, KIVExtIModelEvents, KIVDataExtension, "Thing")
KIV_TIE(KIVIModelEvents, ThingEvents)
KIV_TIE(KIVIModelFather, ThingEvents)

class ThingView final : public KIVExtIVisu {
  KIV_CLASS(ThingView)

 public:
  KIVRep* BuildRep() override {
    const Thing_var thing(this);
    ++thing->builds;
    if (thing->children.empty()) return new KIV3DMeshRep({0, 0, 0, 1, 0, 0, 0, 1.5, 0});
    // The cast relies on the base class making a bag for an object with children.
    auto* const bag = static_cast<KIV3DBagRep*>(KIVExtIVisu::BuildRep());
    // The position is read at build time; a later change shows after the next build.
    bag->SetMatrix(KIV4x4Matrix(thing->position));
    return bag;
  }

  KIVListPtrKIVBaseUnknown* GetChildrenList() override {
    auto* const list = new KIVListPtrKIVBaseUnknown;
    for (Thing* const child : Thing_var(this)->children) list->Append(child);
    return list;
  }
};

KIV_DEFINE_CLASS(ThingView, KIVExtIVisu, KIVDataExtension, "Thing")
KIV_TIE(KIVI3DGeoVisu, ThingView)
