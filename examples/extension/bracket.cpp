// A design application: a bracket that is as high as the pump beside it. docs/extending.md explains
// it.

#include <platform/feature/KIVIBuild.h>
#include <platform/feature/KIVISpecAttribute.h>

#include <cstdio>

#include "Box.h"

/// What the shape is computed from; empty for one that is not computed.
KIVISpecObject_var InputOf(const KIVISpecObject_var& shape) {
  const KIVISpecAttribute_var follows = shape->GetAttribute("Follows");
  return follows ? KIVISpecAttrAccess_var(shape)->GetSpecObject(follows->GetKey()) : nullptr;
}

/// An update computes a shape by this. It is asked for every shape that is out of date.
class FollowingShape final : public KIVIBuild {
  KIV_CLASS(FollowingShape)

 public:
  int Build() override {
    const KIVISpecObject_var shape(this), input = InputOf(shape);
    if (!input) return 0;
    input->Update();
    KIVBaseUnknown_var target;
    KIVIProduct_var here;
    if (FAILED(KIVIPrdContextInput_var(input)->GetObject(target.Out())) ||
        FAILED(KIVIPrdContextInput_var(input)->GetContext(here.Out()))) {
      return 1;  // The neighbour has gone: the shape stays as it is, and out of date.
    }
    const KIVIConnector_var top(target);
    const KIVGeometry_var face(top->GiveReferenceObject());
    if (!face) return 1;  // It is not loaded.

    const KIVIMovable_var neighbour(top->GiveAssociatedConnectable());
    const double size[] = {50, 50, (neighbour->GetPosition(here) * CornerOf(face)).GetZ()};
    return FAILED(KIVShapeServices::ResizeBox(shape, size));
  }
};
KIV_DEFINE_CLASS(FollowingShape, KIVBaseUnknown, KIVCodeExtension, "SHAPE")

/// Leaves the shapes of other applications to these: only one answer is asked for each.
int IsFollowing(KIVBaseUnknown* shape) {
  return KIVISpecObject_var(shape)->GetAttribute("Follows") != nullptr;
}
KIV_TIE_IF(KIVIBuild, FollowingShape, IsFollowing)

/// For a new shape, and for each after every open: this lasts for the session.
void Watch(const KIVISpecObject_var& shape) {
  const KIVISpecObject_var input = InputOf(shape);
  if (!input) return;
  shape->AddINObject(input);
  // From the first question on, it watches the neighbour. It may be out of date already, since a
  // colleague without this application has changed that.
  if (!input->IsUpToDate()) shape->SetUpToDate(0);
}

/// Has the shape of a component follow what its neighbour publishes.
void Follow(const KIVIProduct_var& component, const KIVIProduct_var& neighbour, const char* name) {
  const auto target =
      KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject(name));
  KIVListPtrIUnknown path{component.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  Must(KIVIContextualLinkManager_var(component->GetReferenceProduct())
           ->CreateInput(&path, target, input.Out()));

  const KIVISpecObject_var shape = BoxOf(component);
  const auto follows = shape->AddAttribute("Follows", tk_component, KIVAttrIn);
  Must(KIVISpecAttrAccess_var(shape)->SetSpecObject(follows->GetKey(), input));
  shape->SetUpToDate(0);
  Watch(shape);
}

int main() {
  KIVApplication application("bracket");
  KIVDocument* station = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", station, "Station.KIVProduct"));
  const auto edit = [&](const std::function<void()>& work) {
    Must(application.Transaction(work));
    Must(application.Transaction(
        [&] { KIVISpecObject_var(PrdGiveDocRootProduct(station))->Update(); }));
    std::printf(
        "%g\n",
        CornerOf(FaceOf(Find(PrdGiveDocRootProduct(station), "Bracket.1"), "Face.6")).GetZ());
  };

  edit([&] {
    const KIVIProduct_var assembly = PrdGiveDocRootProduct(station);
    const KIVIProduct_var pump = AddBox(assembly, "Pump", 20), part = pump->GetReferenceProduct();
    KIVIPrdObjectPublisher_var(part)->Publish("Top",
                                              part->AddConnector(FaceOf(pump, "Face.6"), nullptr));
    Follow(AddBox(assembly, "Bracket", 1), pump, "Top");
  });
  edit([&] { SetHeight(Find(PrdGiveDocRootProduct(station), "Pump.1"), 30); });

  station = StartAgainWith("Station.KIVProduct");
  for (KIVDocument* each : KIVSession::GetPtrSession()->GetDocuments()) {
    for (const KIVBaseUnknown_var& shape : KIVShapeServices::ListShapes(each)) Watch(shape);
  }
  edit([&] {
    Must(KIVIMovable_var(Find(PrdGiveDocRootProduct(station), "Pump.1"))
             ->SetPosition({{}, {100, 0, 10}}, nullptr));
  });
}
