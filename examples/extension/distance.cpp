// An application that draws: the distance of two components, in the 3D view and in the tree, after
// each change. docs/extending.md explains it.

#include <platform/feature/KIVIProviders.h>
#include <platform/frame/KIVApplicationFrame.h>
#include <platform/frame/KIVFrmEditor.h>
#include <platform/frame/KIVIEditor.h>
#include <platform/tree/KIVINavigateObject.h>
#include <platform/tree/KIVINavigateProvider.h>
#include <platform/tree/KIVRedrawObject.h>
#include <platform/visualization/KIV3DViewer.h>
#include <platform/visualization/KIVExtIVisu.h>
#include <platform/visualization/KIVI3DVisuProvider.h>
#include <platform/visualization/KIVModelNotification.h>
#include <product/view/KIVAsmGraphAnd3DWindow.h>
#include <product/view/PrdViews.h>

#include <cmath>
#include <cstdio>
#include <optional>

#include "Box.h"

// Measures how far apart two components lie along x, and shows that as a flat mesh in the 3D view
// and as a node in the tree. The measured object holds no drawing code: extensions give it its
// mesh and the redrawing of its node, and a provider hangs it below the assembly. At the end of
// each transaction the provider measures again and redraws if the ends differ from those drawn
// last. The provider and the subscription are set up before the window opens.
KIV_DECLARE(Distance)

/// A dimension line between two components of an assembly, along x.
class Distance final : public KIVINavigateObject {
  KIV_CLASS(Distance)

 public:
  using Ends = std::pair<double, double>;

  Distance(const KIVIProduct_var& assembly, const KIVIProduct_var& from, const KIVIProduct_var& to)
      : assembly(assembly), m_from(from), m_to(to) {}

  /// Nothing while one of the components is removed or switched off.
  std::optional<Ends> Measure() const {
    for (const KIVIProduct_var& end : {m_from, m_to}) {
      // The test for a removed component comes first, so that only one that is still there is
      // asked whether it is active.
      if (end->IsNull() || !KIVIPrdGhost_var(end)->IsActiveInStructure()) return std::nullopt;
    }
    return Ends(PlaceOf(m_from), PlaceOf(m_to));
  }

  KIVListValKIVUnicodeString* GetIdentificators() override {
    // Ends at 0 and 100 give "Distance 100". The number is rounded to a whole one, and is negative
    // if the second component has the smaller x. Without a measure both ends count as 0.
    const Ends ends = Measure().value_or(Ends());
    return new KIVListValKIVUnicodeString{
        ("Distance " + std::to_string(std::lround(ends.second - ends.first))).c_str()};
  }
  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }

  const KIVIProduct_var assembly;

 private:
  // Takes the position in the axes of the assembly and keeps only its x: a move along y or z
  // changes nothing here.
  double PlaceOf(const KIVIMovable_var& end) const {
    KIVMathVector place;
    end->GetPosition(assembly).GetVector(place);
    return place.GetX();
  }

  const KIVIProduct_var m_from, m_to;
};
KIV_DEFINE_CLASS(Distance, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, Distance)

/// Has the trees write its node again.
class DistanceNode final : public KIVRedrawObject {
  KIV_CLASS(DistanceNode)
};
// The last argument names the class that is extended. Through it, Follow can ask a Distance for
// KIVIRedrawEvent.
KIV_DEFINE_CLASS(DistanceNode, KIVRedrawObject, KIVCodeExtension, "Distance")
KIV_TIE(KIVIRedrawEvent, DistanceNode)

/// How it looks in the 3D view: a thin triangle from one end to the other.
class DistanceView final : public KIVExtIVisu {
  KIV_CLASS(DistanceView)

 public:
  KIVRep* BuildRep() override {
    const auto ends = Distance_var(this)->Measure();
    // An empty mesh and not null: `print` in main casts what it gets to KIV3DMeshRep and counts
    // the triangles without a test.
    if (!ends) return new KIV3DMeshRep(std::vector<float>());
    // The mesh takes floats, and a braced list would not accept doubles without this conversion.
    const auto [from, to] = std::pair<float, float>(*ends);
    return new KIV3DMeshRep({from, 0, 0, to, 0, 0, to, 0, 1});
  }
};
KIV_DEFINE_CLASS(DistanceView, KIVExtIVisu, KIVDataExtension, "Distance")
KIV_TIE(KIVI3DGeoVisu, DistanceView)

/// Puts the distance below its assembly, and keeps it up to date.
class Distances final : public KIVI3DVisuProvider, public KIVINavigateProvider {
  KIV_CLASS(Distances)

 public:
  explicit Distances(const Distance_var& distance) : m_distance(distance) {}

  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown*& list) override {
    // The question comes for other objects too; they get no child from here.
    if (m_distance->assembly != object) return S_OK;
    // A list that is there already may hold children from elsewhere, so it is added to and not
    // replaced.
    if (!list) list = new KIVListPtrKIVBaseUnknown;
    list->Append(KIVBaseUnknown_var(m_distance).Detach());
    return S_OK;
  }
  // Leaves the distance out while it can't be measured. The other overload gives it even then, and
  // BuildRep answers with the empty mesh.
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override {
    return m_distance->Measure() ? GetChildren(object, *list) : S_OK;
  }

  /// After each command, undo and redo. Draws only when there is something new.
  void Follow() {
    const auto ends = m_distance->Measure();
    // Compares both ends, not their difference, so it also draws when both components move by the
    // same amount. Two empty values are equal: nothing is drawn again while a component stays
    // away. The first call that finds a measure draws, as m_drawn starts empty.
    if (ends == m_drawn) return;
    m_drawn = ends;
    // The mesh, the text of the node and the children of the assembly can each be out of date; the
    // last because the node comes and goes with the measure.
    KIVI3DGeoVisu_var(m_distance)->ModifyRep(KIVModify(m_distance, IID_KIVBaseUnknown));
    KIVIRedrawEvent_var(m_distance)->Redraw();
    KIVIRedrawEvent_var(m_distance->assembly)->RedrawChildren();
  }

 private:
  const Distance_var m_distance;
  std::optional<Distance::Ends> m_drawn;
};
KIV_DEFINE_CLASS(Distances, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVI3DVisuProvider, Distances)
KIV_TIE(KIVINavigateProvider, Distances)

int main() {
  KIVApplication application("distance");
  KIVApplicationFrame frame;
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document, "Line.KIVProduct"));
  const KIVIProduct_var line = PrdGiveDocRootProduct(document);
  KIVIProduct_var first, second;
  Must(application.Transaction([&] {
    first = AddBox(line, "Pump", 20);
    second = AddBox(line, "Valve", 20);
    Must(KIVIMovable_var(second)->SetPosition({{}, {100, 0, 0}}, nullptr));
  }));

  const auto distance = KIVNew<Distance>(line, first, second);
  const auto distances = KIVNew<Distances>(distance);
  for (const IID& provider : {IID_KIVI3DVisuProvider, IID_KIVINavigateProvider}) {
    Must(KIVIProviders_var(document)->AddProvider(provider, distances));
  }
  // The callback gets `distances` back as a bare pointer, so the handle in main has to outlive
  // every transaction.
  application.Subscribe(
      KIVTransactionEnd, nullptr, distances.Get(),
      [](KIVCommand*, int, void* data) { static_cast<Distances*>(data)->Follow(); });

  const auto window = KIVAsmGraphAnd3DWindow_var::Adopt(
      CreateLWX(KIVIEditor_var(document)->GetEditor(), "Main", line, nullptr));
  const auto print = [&] {
    std::fputs(window->GetGraphViewer()->Print().ConvertToChar(), stdout);
    const auto* const drawn = static_cast<KIV3DMeshRep*>(KIVI3DGeoVisu_var(distance)->GiveRep());
    std::printf("%d triangles\n", drawn->GetNbTriangles());
  };
  print();
  Must(application.Transaction([&] {
    Must(KIVIMovable_var(second)->SetPosition({{}, {150, 0, 0}}, nullptr));
  }));
  print();
  // Without the pump Measure has no answer, so the mesh is empty and 0 triangles are printed.
  Must(application.Transaction([&] { Must(KIVIAProducts_var(line)->Remove("Pump.1")); }));
  print();
  Must(document->Undo());
  print();
}
