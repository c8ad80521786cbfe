// A constraint solver with one kind of joint: docs/extending.md explains it.

#include <platform/feature/KIVOsmSUHandler.h>
#include <platform/system/KIVSessionState.h>
#include <product/connectors/PrdConnectors.h>
#include <product/events/PrdNotifications.h>

#include <cmath>
#include <cstdio>
#include <map>
#include <optional>
#include <unordered_set>

#include "Box.h"

/// Where the face at this end stands, along z in the axes of `assembly`; without one, in those of
/// the root. Nothing while its part is not loaded.
std::optional<double> HeightOf(const KIVIConnector_var& end, const KIVIMovable_var& assembly = {}) {
  const KIVGeometry_var face(end->GiveReferenceObject());
  if (!face) return std::nullopt;
  const std::unique_ptr<KIVMathTransformation> place(end->GiveContext());
  KIVMathTransformation ofAssembly, toAssembly;
  if (assembly) Must(assembly->GetAbsPosition(ofAssembly));
  Must(ofAssembly.Inverse(toAssembly));
  return (toAssembly * *place * CornerOf(face)).GetZ();
}

/// What moves with the end: all that is rigid around its part, below `assembly`.
KIVIMovable_var BlockOf(const KIVIConnector_var& end, const KIVIProduct_var& assembly) {
  KIVIProduct_var block = end->GiveAssociatedConnectable();
  for (auto father = block->GetFatherProduct();
       father != assembly && !KIVIBlockMovable_var(father)->IsSoft();
       father = father->GetFatherProduct()) {
    block = father;
  }
  return block;
}

/// Keeps the second end at "Distance" above the first. Whether something had to move.
bool Solve(const KIVIConnection_var& connection, const KIVIProduct_var& assembly) {
  KIVISpecObject_var constraint;
  if (FAILED(FromConnectionToShape(connection, constraint)) || !constraint ||
      constraint->GetType() != "OFFSET") {
    return false;
  }
  const auto ends = TakeList(connection->ListConnectors(nullptr));
  if (ends.Size() < 2) return false;  // One has lost its component.
  const std::optional lower = HeightOf(ends[1], assembly), upper = HeightOf(ends[2], assembly);
  if (!lower || !upper) return false;

  const KIVISpecAttrAccess_var values(constraint);
  const double rise = *lower + values->GetDouble(values->GetAttrKey("Distance")) - *upper;
  const bool isAway = std::abs(rise) > 1e-6;
  if (isAway &&
      FAILED(BlockOf(ends[2], assembly)->ApplyTransformation({{}, {0, 0, rise}}, assembly))) {
    return false;  // It may not be moved. The connection stays out of date.
  }
  KIVISpecObject_var(connection)->Update();
  return isAway;
}

/// Solves all joints of the assembly, in whatever order they were made. A chain of them holds after
/// as many rounds as it has joints.
void SolveAll(const KIVIProduct_var& assembly) {
  const KIVIPrdDiscipline_var joints = assembly->GetDiscipline("ASMGEOMETRY", 0);
  if (!joints) return;
  KIVListValKIVBaseUnknown_var* connections = nullptr;
  Must(joints->ListConnections(connections, "KIVIConnection"));
  const auto all = TakeList(connections);
  bool hasMoved = true;
  for (int round = 0; hasMoved; ++round) {
    if (round > all.Size()) throw std::runtime_error("The joints contradict each other");
    hasMoved = false;
    for (const KIVIConnection_var connection : all) hasMoved |= Solve(connection, assembly);
  }
}

/// Solves the joints of each assembly in which something has changed, once at the end of a command.
/// An assembly can be a place in which another one shows it: there it has joints of its own.
class Solver final : public KIVCommand {
 public:
  static Solver& Get() { return KIVSessionState<Solver>(); }

  void CheckAtTheEnd(const KIVIProduct_var& assembly) {
    int depth = 0;
    for (auto above = assembly; (above = above->GetFatherProduct());) ++depth;
    m_assemblies[depth].insert(assembly);
    Subscribe();
  }

  Solver() {
    for (const char* event : {"KIVPrdMovedNotification", "KIVPrdUpdateNotification"}) {
      AddCallback(this, KIVPrdGetRootEventDispatcher(), event, &Solver::OnPlace);
    }
  }

 private:
  void Subscribe() {
    KIVApplication::MainApplication()->Subscribe(
        KIVTransactionEnd, this, nullptr, [](KIVCommand*, int, void*) { Get().SolveHighest(); });
  }

  /// Solves designs before the places that show them: these follow, and a component that is moved
  /// in a place makes that flexible.
  void SolveHighest() {
    KIVApplication::MainApplication()->RemoveSubscribe(KIVTransactionEnd, this);
    const auto highest = m_assemblies.extract(m_assemblies.begin());
    for (const KIVIProduct_var& each : highest.mapped()) {
      m_checked.insert(each);
      SolveAll(each);
    }
    if (!m_assemblies.empty()) Subscribe();  // after all that these moves have changed
  }

  void OnPlace(const char*, void*, KIVNotification* told, void*, int) {
    const auto product =
        KIVIProduct_var::Adopt(static_cast<const KIVPrdModify*>(told)->GetModifiedProduct());
    if (!product) {  // Some component was switched on or off. One that is back has missed moves.
      for (const KIVIProduct_var& each : std::exchange(m_checked, {})) {
        if (!each->IsNull()) CheckAtTheEnd(each);
      }
    }
    for (auto assembly = product; assembly; assembly = assembly->GetFatherProduct()) {
      CheckAtTheEnd(assembly);
    }
  }

  std::map<int, std::unordered_set<KIVIProduct_var>> m_assemblies;  ///< By how deep they lie.
  std::unordered_set<KIVIProduct_var> m_checked;                    ///< At earlier ends.
};

/// Hears what happens to the ends of a joint.
class Offset final : public KIVICstChanged {
  KIV_CLASS(Offset)

 public:
  void OnGeometryChanged(KIVIConnector*, KIVNotification*) override { Check(); }
  void OnConnectorRemoved(KIVIConnector*) override { Check(); }
  void OnSoftState(KIVIConnector*, KIVIProduct*) override { Check(); }
  void OnRigidState(KIVIConnector*, KIVIProduct*) override { Check(); }
  void OnInit(KIVIConnector*) override { Check(); }

 private:
  void Check() {
    const auto connections =
        TakeList(KIVISpecAttrAccess_var(this)->ListPointingObjects("KIVIConnection"));
    for (const KIVIConnection_var connection : connections) {
      Solver::Get().CheckAtTheEnd(PrdGetProductOfConnection(connection));
    }
  }
};
KIV_DEFINE_CLASS(Offset, KIVBaseUnknown, KIVCodeExtension, "OFFSET")
KIV_TIE(KIVICstChanged, Offset)

/// Places `upper` above `lower`.
void Join(const KIVIProduct_var& assembly, const KIVIProduct_var& lower,
          const KIVIProduct_var& upper, double distance) {
  const KIVISpecObject_var offset =
      KIVOsmSUHandler("OFFSET", "", "Joints.feat")
          .Instanciate("Offset", KIVISpecObject_var(assembly)->GetFeatContainer());
  const KIVISpecAttrAccess_var values(offset);
  Must(values->SetDouble(values->GetAttrKey("Distance"), distance));
  const KIVIConnection_var connection =
      assembly->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Offset", offset, nullptr);
  connection->AddConnector(lower->AddConnector(FaceOf(lower, "Face.6"), nullptr), "Lower");
  connection->AddConnector(upper->AddConnector(FaceOf(upper, "Face.5"), nullptr), "Upper");
  Solver::Get().CheckAtTheEnd(assembly);
}

double HeightIn(const KIVIProduct_var& assembly, const char* instanceName) {
  KIVMathVector at;
  KIVIMovable_var(Find(assembly, instanceName))->GetPosition(nullptr).GetVector(at);
  return at.GetZ();
}

int main() {
  Must(KIVDefineCatalog("Joints.feat", "startup OFFSET\n  Distance double"));
  KIVApplication application("joint");
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document, "Pump.KIVProduct"));
  KIVIProduct_var pump = PrdGiveDocRootProduct(document);
  const auto edit = [&](const std::function<void()>& work) {
    Must(application.Transaction(work));
    std::printf("%g\n", HeightIn(pump, "Cover.1"));
  };

  edit([&] {
    const KIVIProduct_var housing = AddBox(pump, "Housing", 20);
    Join(pump, housing, AddBox(pump, "Cover", 10), 5);
  });
  edit([&] { SetHeight(Find(pump, "Housing.1"), 30); });
  Must(document->Undo());
  std::printf("%g\n", HeightIn(pump, "Cover.1"));

  KIVDocument* const housing = StartAgainWith("Housing.KIVPart");
  Must(application.Transaction([&] { SetHeight(PrdGiveDocRootProduct(housing), 40); }));
  pump = PrdGiveDocRootProduct(StartAgainWith("Pump.KIVProduct"));
  // Nobody was told of what has changed meanwhile.
  edit([&] { Solver::Get().CheckAtTheEnd(pump); });

  // Two pumps stand in a line, and in one of them the housing is raised.
  Must(KIVDocumentServices::New("KIVProduct", document, "Line.KIVProduct"));
  KIVIAProduct_var first, second;
  Must(application.Transaction([&] {
    const KIVIAProducts_var line = PrdGiveDocRootProduct(document);
    Must(line->AddComponent(KIVIAProduct_var(pump), first.Out()));
    Must(line->AddComponent(KIVIAProduct_var(pump), second.Out()));
  }));
  edit([&] {
    Must(KIVIMovable_var(Find(second, "Housing.1"))->SetPosition({{}, {0, 0, 100}}, nullptr));
  });
  std::printf("%g\n", HeightIn(second, "Cover.1"));

  // The cover is off while the housing moves.
  const KIVIPrdGhost_var cover = Find(pump, "Cover.1");
  Must(application.Transaction([&] {
    Must(cover->Deactivate());
    Must(KIVIMovable_var(Find(pump, "Housing.1"))->SetPosition({{}, {0, 0, 200}}, nullptr));
  }));
  edit([&] { Must(cover->Activate()); });
}
