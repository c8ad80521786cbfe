// A constraint solver with one kind of joint: docs/extending.md explains it.

#include <platform/feature/KIVOsmSUHandler.h>
#include <product/connectors/PrdConnectors.h>

#include <cmath>
#include <cstdio>
#include <optional>
#include <utility>

#include "Box.h"

/// Where the face at this end stands, along z. Nothing while its part is not loaded.
std::optional<double> HeightOf(const KIVIConnector_var& end) {
  const KIVGeometry_var face(end->GiveReferenceObject());
  if (!face) return std::nullopt;
  const std::unique_ptr<KIVMathTransformation> place(end->GiveContext());
  return (*place * CornerOf(face)).GetZ();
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

/// Keeps the second end at "Distance" above the first.
class Offset final : public KIVICstChanged {
  KIV_CLASS(Offset)

 public:
  void OnGeometryChanged(KIVIConnector*, KIVNotification*) override { SolveAtTheEnd(); }
  void OnConnectorRemoved(KIVIConnector*) override { SolveAtTheEnd(); }
  void OnSoftState(KIVIConnector*, KIVIProduct*) override { SolveAtTheEnd(); }
  void OnRigidState(KIVIConnector*, KIVIProduct*) override { SolveAtTheEnd(); }

  /// The program calls it too: for a new joint, and after each open and paste.
  void OnInit(KIVIConnector*) override {
    if (!std::exchange(m_isListening, true)) {
      for (const char* event : {"KIVPrdMovedNotification", "KIVPrdUpdateNotification"}) {
        AddCallback(this, KIVPrdGetRootEventDispatcher(), event, &Offset::OnPlace);
      }
    }
    SolveAtTheEnd();
  }

 private:
  void OnPlace(const char*, void*, KIVNotification*, void*, int) { SolveAtTheEnd(); }

  void SolveAtTheEnd() {
    KIVApplication::MainApplication()->Subscribe(
        KIVTransactionEnd, &m_turn, this, [](KIVCommand* turn, int event, void* joint) {
          KIVApplication::MainApplication()->RemoveSubscribe(event, turn);
          static_cast<Offset*>(joint)->Solve();
        });
  }

  void Solve() {
    const KIVISpecAttrAccess_var self(this);
    const auto connections = TakeList(self->ListPointingObjects("KIVIConnection"));
    if (connections.IsEmpty()) return;  // The joint was removed.
    const KIVIConnection_var connection(connections[1]);
    const auto ends = TakeList(connection->ListConnectors(nullptr));
    if (ends.Size() < 2) return;  // One has lost its component.
    const std::optional lower = HeightOf(ends[1]), upper = HeightOf(ends[2]);
    if (!lower || !upper) return;

    const double rise = *lower + self->GetDouble(self->GetAttrKey("Distance")) - *upper;
    const KIVIProduct_var assembly = PrdGetProductOfConnection(connection);
    if (std::abs(rise) > 1e-6 &&
        FAILED(BlockOf(ends[2], assembly)->ApplyTransformation({{}, {0, 0, rise}}, assembly))) {
      return;  // It may not be moved. The connection stays out of date.
    }
    KIVISpecObject_var(connection)->Update();
  }

  KIVCommand m_turn;
  bool m_isListening = false;
};
KIV_DEFINE_CLASS(Offset, KIVBaseUnknown, KIVDataExtension, "OFFSET")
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
  KIVICstChanged_var(offset)->OnInit(nullptr);
}

/// After an open: nobody was told of what has changed meanwhile.
void CheckJoints(const KIVIProduct_var& assembly) {
  KIVListValKIVBaseUnknown_var* connections = nullptr;
  Must(assembly->GetDiscipline("ASMGEOMETRY", 1)->ListConnections(connections, "KIVIConnection"));
  for (const KIVIConnection_var connection : TakeList(connections)) {
    KIVISpecObject_var constraint;
    Must(FromConnectionToShape(connection, constraint));
    KIVICstChanged_var(constraint)->OnInit(nullptr);
  }
}

int main() {
  Must(KIVDefineCatalog("Joints.feat", "startup OFFSET\n  Distance double"));
  KIVApplication application("joint");
  KIVDocument* pump = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", pump, "Pump.KIVProduct"));
  const auto tell = [&] {
    KIVMathVector at;
    KIVIMovable_var(Find(pump, "Cover.1"))->GetPosition(nullptr).GetVector(at);
    std::printf("%g\n", at.GetZ());
  };
  const auto edit = [&](const std::function<void()>& work) {
    Must(application.Transaction(work));
    tell();
  };

  edit([&] {
    const KIVIProduct_var assembly = PrdGiveDocRootProduct(pump);
    const KIVIProduct_var housing = AddBox(assembly, "Housing", 20);
    Join(assembly, housing, AddBox(assembly, "Cover", 10), 5);
  });
  edit([&] { SetHeight(Find(pump, "Housing.1"), 30); });
  Must(pump->Undo());
  tell();

  KIVDocument* const housing = StartAgainWith("Housing.KIVPart");
  Must(application.Transaction([&] { SetHeight(PrdGiveDocRootProduct(housing), 40); }));
  pump = StartAgainWith("Pump.KIVProduct");
  edit([&] { CheckJoints(PrdGiveDocRootProduct(pump)); });
}
