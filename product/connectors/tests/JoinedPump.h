/*
 * Builds the small assembly that the connection tests work on, and gives them short ways to join,
 * publish, rename and move its faces and to read back what a connection holds. The fixture makes
 * two parts with a box, puts a component of each into one assembly and creates a connection that
 * serves a constraint shape. An extension of that shape writes down the events it hears, so a test
 * makes an edit, takes the record and compares it. Events from earlier steps stay in the record
 * until somebody takes it.
 */
#pragma once

// What the tests of connections share.

#include <gmock/gmock.h>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/connectors/KIVConnectionExt.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/model/PrdLists.h"
#include "product/testing/TestAssembly.h"

/// A constraint that a connection serves. It writes down what the connection tells it.
class TestConstraint final : public KIVICstChanged {
  KIV_CLASS(TestConstraint)

 public:
  void OnGeometryChanged(KIVIConnector*, KIVNotification*) override { Hear("changed"); }
  void OnConnectorRemoved(KIVIConnector*) override {
    Hear("removed");
    // Runs after the record is written and after `reaction`. It stays set, so it is called at each
    // removal, while `reaction` is used up by one event.
    if (onRemoved) onRemoved();
  }
  void OnSoftState(KIVIConnector*, KIVIProduct*) override { Hear("soft"); }
  void OnRigidState(KIVIConnector*, KIVIProduct*) override { Hear("rigid"); }
  void OnInit(KIVIConnector*) override { Hear("init"); }

  // Empties the record as it hands it over, so a second call gives only what was heard since the
  // first.
  std::vector<std::string> Take() { return std::exchange(m_heard, {}); }
  std::function<void()> reaction;  ///< To the next event of any kind.
  std::function<void()> onRemoved;

 private:
  void Hear(const char* what) {
    m_heard.push_back(what);
    // Cleared before it is called, so an event that the reaction itself causes does not start it
    // again.
    if (reaction) std::exchange(reaction, nullptr)();
  }

  std::vector<std::string> m_heard;
};

inline KIVILinkableObject_var FaceOf(const KIVISpecObject_var& box, const char* name = "Face.1") {
  return KIVShapeServices::FindElement(box, name);
}

inline KIVIPrdDiscipline_var DisciplineOf(const KIVIProduct_var& product) {
  return product->GetDiscipline("ASMGEOMETRY", true);
}

inline KIVListValKIVBaseUnknown_var ConnectionsOf(const KIVIProduct_var& product) {
  // Null from the start, because the result of the call below is dropped and the pointer is read
  // in either case.
  KIVListValKIVBaseUnknown_var* connections = nullptr;
  (void)DisciplineOf(product)->ListConnections(connections, nullptr);
  return TakeList(connections);
}

/// The instance names of the connectors' products.
inline std::vector<std::string> Joined(const KIVIConnection_var& connection) {
  std::vector<std::string> names;
  // One name for each connector in the order of the list, so a component that is joined twice
  // appears twice.
  for (const KIVIConnector_var connector : TakeList(connection->ListConnectors(nullptr))) {
    names.push_back(NameOf(connector->GiveAssociatedConnectable()));
  }
  return names;
}

inline std::vector<KIVUnicodeString> PathsOf(const KIVIConnection_var& connection) {
  std::vector<KIVUnicodeString> paths;
  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(connection)) {
    // Paths are counted from 1. The paths of the families are strung together, so which family one
    // belongs to shows only by its position.
    for (int i = 1; i <= family.PathCount(); ++i) paths.push_back(family.PathAt(i));
  }
  return paths;
}

/// A pump of a housing and a cover, each a part with a box, and a connection without connectors.
struct Connection : testing::Test {
  KIVIConnector_var On(const KIVIProduct_var& component, const KIVISpecObject_var& box,
                       const char* face = "Face.1") {
    return component->AddConnector(FaceOf(box, face), nullptr);
  }

  static KIVIConnector_var Virtual(const KIVIPrdVConnectors_var& component,
                                   const KIVISpecObject_var& box) {
    KIVIConnector_var connector;
    Must(component->RetrieveConnector(connector.Out(), FaceOf(box), 4));
    return connector;
  }

  void JoinBoth() {
    connection->AddConnector(On(housing, housingBox), "First");
    connection->AddConnector(On(cover, coverBox), "Second");
  }

  // Publishes on the root of the part and not on a component. An ASSERT leaves only the function
  // it stands in, so a failure here ends this helper and the calling test goes on.
  static void Publish(const TestPart& part, const KIVISpecObject_var& box, const char* name,
                      const char* face = "Face.1") {
    const KIVIConnector_var connector = part.Root()->AddConnector(FaceOf(box, face), nullptr);
    ASSERT_EQ(KIVIPrdObjectPublisher_var(part.Root())->Publish(name, connector), 1);
  }

  void Rename(const KIVIProduct_var& component, const char* name) {
    application.Do(
        [&] { Must(KIVIPrdHandleImpactsOnInstance_var(component)->RenameInstance(name)); });
  }

  /// Moves the first face and no other.
  void Change(const KIVISpecObject_var& box) {
    // Raised before use: the first call writes 2, the next 3. No two calls write the same corners,
    // so each is a real change.
    const double corners[] = {++shift, 0, 0, 0, 1, 0, 0, 0, 1};
    Must(KIVShapeServices::SetTriangles(KIVISpecObject_var(FaceOf(box)), corners));
  }

  double shift = 1;
  // Members are built from top to bottom and each may use those above it, so the order of these
  // lines has to stay.
  TestApplication application;
  TestPart housingPart{"Housing"}, coverPart{"Cover"};
  const KIVISpecObject_var housingBox = housingPart.AddBox(1, 1, 1);
  const KIVISpecObject_var coverBox = coverPart.AddBox(1, 1, 1);
  TestAssembly pump{"Pump"};
  const KIVIProduct_var housing = pump.Add(pump.Root(), housingPart);
  const KIVIProduct_var cover = Place(pump.Add(pump.Root(), coverPart), 0, 0, 5);
  const KIVISpecObject_var shape = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                       .Instanciate("Contact", pump.Container());
  // The cast holds because connection_test.cpp ties TestConstraint to this interface for
  // ASMCONSTRAINT.
  const KIV_var<TestConstraint> constraint{KIVICstChanged_var(shape)};
  const KIVIPrdDiscipline_var discipline = DisciplineOf(pump.Root());
  const KIVIConnection_var connection = discipline->CreateConnection("Joint", shape, nullptr);
};
