// Copies, local values and undo, on the catalog of the product structure itself.

#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/tests/Model.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/testing/NewProcess.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Node ProductStartUp(const char* name) {
  return KIVOsmSUHandler(name, "", "ProductModel.feat").RetrieveSU();
}

// The product points at itself through `_RefProduct`. An instance that has no value of its own
// reads the one of its reference, so from any depth this leads back to the product, as the check
// on `c.At("_RefProduct")` relies on.
Node NewProduct(KIVDocument* document, const char* name) {
  const Node product = ProductStartUp("ASMPRODUCT")->Instanciate(name, ContainerOf(document));
  EXPECT_OK(product.Put("_RefProduct", product));
  EXPECT_OK(product.SetText("_PartNumber", name));
  // The bag gives each product a part that can be moved. The local value test writes `_Position`
  // on its copies.
  product.Add("_BagRepsList", ProductStartUp("PRDBAGREP"), "8QWZ");
  return product;
}

// Sets only `_InstanceName` on the instance. `_PartNumber` stays inherited, so Bolt.1 still reads
// "Bolt" there.
Node Place(const Node& father, const Node& reference, const char* name) {
  const Node instance = father.Add("_Component", reference, name);
  EXPECT_OK(instance.SetText("_InstanceName", name));
  return instance;
}

double X(const Node& bag) { return bag.Values()->GetDouble(bag.Key("_Position"), 1); }
void Move(const Node& bag, double x) {
  EXPECT_OK(bag.Values()->SetDoubleList(bag.Key("_Position"), &x, 1));
}

// Two bolts in a pump and two pumps in a line, each product in its own document. Line thus shows
// four bolts, though its file holds only the two pumps. SetUp replaces the model of PumpLine, as
// it does not call the SetUp of the base.
class Products : public PumpLine {
 protected:
  // References come before what uses them: Place needs a finished bolt to fill the pump, and a
  // pump to fill the line.
  void SetUp() override {
    bolt = NewProduct(boltDocument = NewDocument(PathOf("Bolt")), "Bolt");
    pump = NewProduct(pumpDocument = NewDocument(PathOf("Pump")), "Pump");
    line = NewProduct(lineDocument = NewDocument(PathOf("Line")), "Line");
    bolt1 = Place(pump, bolt, "Bolt.1");
    bolt2 = Place(pump, bolt, "Bolt.2");
    pump1 = Place(line, pump, "Pump.1");
    pump2 = Place(line, pump, "Pump.2");
  }

  /// Runs the check on the open documents, then on the saved files in a new process.
  void HoldsAlsoAfterOpen(const std::function<void()>& check) {
    // The files are written before the first run of the check. Whatever the check changes stays
    // out of them, so the run in the new process starts from the same state as this one.
    SaveAll();
    check();
    EXPECT_TRUE(InNewProcess([&] {
      // The check reads the fields of the fixture when it runs, so giving them new nodes is enough
      // to run it again. Only Line is opened by name; the pump and the bolt are reached through
      // references. `boltDocument` is not renewed here, so a check must not use it.
      line = Member(lineDocument = OpenDocument(PathOf("Line")), "Line");
      pump1 = line.At("_Component", 1);
      pump2 = line.At("_Component", 2);
      pump = pump1->GetReference();
      bolt1 = pump.At("_Component", 1);
      bolt2 = pump.At("_Component", 2);
      bolt = bolt1->GetReference();
      pumpDocument = pump.Document();
      check();
    }));
  }
};

TEST_F(Products, AnAssemblyUsedTwiceShowsCopiesOnDemand) {
  HoldsAlsoAfterOpen([&] {
    // Taken before any copy is asked for. The comparison at the end shows that looking at copies,
    // and even singling one out, changes nothing that is stored.
    const std::string stored = KIVDumpDocument(lineDocument);
    // Counting the components makes no copies: there are two, yet none exists until `At` asks for
    // the first.
    EXPECT_EQ(pump2.Size("_Component"), 2);
    EXPECT_TRUE(KIVSpecCopies::ListExisting(pump2).IsEmpty());

    const Node c = pump2.At("_Component");
    EXPECT_EQ(c.Path(), "Line/Pump.2/Bolt.1");
    EXPECT_EQ(c.Document(), lineDocument);
    EXPECT_EQ(Node(c->GetRootFather()), line);
    // Reference and start-up differ for a copy. Its reference is the element it shows, Bolt.1 in
    // the pump, while its start-up is the product at the end of that chain. A product is its own
    // start-up and has no reference.
    EXPECT_EQ(Node(c->GetReference()), bolt1);
    EXPECT_EQ(Node(c->GetStartUp()), bolt);
    EXPECT_EQ(c.At("_RefProduct"), bolt);
    EXPECT_EQ(Node(bolt->GetStartUp()), bolt);
    EXPECT_FALSE(bolt->GetReference());
    // The two texts come from different levels: "Bolt.1" from the instance in the pump and "Bolt"
    // from the product behind it.
    EXPECT_EQ(c.Text("_InstanceName") + c.Text("_PartNumber"), "Bolt.1Bolt");
    EXPECT_EQ(c.IsLocal("_InstanceName"), S_FALSE);
    EXPECT_EQ(c.Id(), 0u);

    EXPECT_THAT(PathsOf(KIVSpecListInstances(bolt)), ElementsAre("Pump/Bolt.1", "Pump/Bolt.2"));
    // The copy follows its own reference in the list. The first bolt of Pump.1 is absent because
    // nothing has asked for that copy yet; `GetCopy` makes it only after these lists were
    // compared.
    EXPECT_THAT(PathsOf(KIVSpecListAllInstances(bolt)),
                ElementsAre("Pump/Bolt.1", c.Path(), "Pump/Bolt.2"));
    EXPECT_EQ(PathsOf(KIVSpecListAllConcreteInstances(bolt)).size(), 2u);
    EXPECT_EQ(PathsOf(KIVSpecListAllSingledOut(bolt)).size(), 2u);
    KIVSpecCopies::SingleOut(c);
    EXPECT_THAT(PathsOf(KIVSpecListAllSingledOut(bolt)),
                ElementsAre("Pump/Bolt.1", c.Path(), "Pump/Bolt.2"));
    // A predicate that accepts the copy keeps it singled out. The next one refuses everything, and
    // the list falls back from three entries to the two instances in the pump.
    KIVSpecCopies::KeepSingledOut(bolt, [&](const KIVBaseUnknown_var& copy) { return copy == c; });
    EXPECT_TRUE(KIVSpecCopies::IsSingledOut(c));
    KIVSpecCopies::KeepSingledOut(bolt, [](auto&) { return false; });
    EXPECT_EQ(PathsOf(KIVSpecListAllSingledOut(bolt)).size(), 2u);
    EXPECT_EQ(Node(KIVSpecCopies::GetCopy(pump1, bolt1)).Path(), "Line/Pump.1/Bolt.1");
    EXPECT_EQ(Node(KIVSpecCopies::GetCounterpart(pump2, bolt1)), c);
    // `pump1` is no element of the pump, so it has no counterpart below `pump2`.
    EXPECT_FALSE(KIVSpecCopies::GetCounterpart(pump2, pump1));
    EXPECT_EQ(KIVDumpDocument(lineDocument), stored);
    EXPECT_FALSE(lineDocument->GetDirty());
  });
}

TEST_F(Products, ACopyWithAValueOfItsOwnIsSingledOut) {
  // Written before the check, so that the value goes into the file and the new process has to find
  // the copy singled out from there.
  ASSERT_OK(pump2.At("_Component").SetText("_InstanceName", "Own"));
  HoldsAlsoAfterOpen([&] { EXPECT_TRUE(KIVSpecCopies::IsSingledOut(pump2.At("_Component"))); });
}

TEST_F(Products, AConnectionJoinsTheConnectorsOfEachInstance) {
  bolt.Add("_Connectors", ProductStartUp("CONNECTOR"), "head");
  const Node family = pump.Add("_RepresentedBy", ProductStartUp("ASMGEOMETRY"), "geometry")
                          .Add("_hasConnections", ProductStartUp("CONNECTION"), "joint")
                          .Add("_ToConnectorsFamily", ProductStartUp("CONNECTORSFAMILY"), "family");
  // The family lies in the pump and points at connectors below its two bolts. Seen from Pump.2,
  // both ends must shift to the copies in Pump.2.
  ASSERT_OK(family.Put("_ToConnectors", bolt1.At("_Connectors")));
  ASSERT_OK(family.Put("_ToConnectors", bolt2.At("_Connectors")));

  HoldsAlsoAfterOpen([&] {
    const Node head = pump2.At("_Component", 2).At("_Connectors");
    // Asked before the family has been reached through Pump.2, so the pointing feature must be
    // found from the connector alone.
    EXPECT_THAT(head.Pointing(), ElementsAre("Line/Pump.2/geometry/joint/family"));
    const Node seen = pump2.At("_RepresentedBy").At("_hasConnections").At("_ToConnectorsFamily");
    EXPECT_EQ(seen.At("_ToConnectors", 1).Path(), "Line/Pump.2/Bolt.1/head");
    EXPECT_EQ(seen.At("_ToConnectors", 2), head);
    EXPECT_EQ(seen.Values()->GetPosition(seen.Key("_ToConnectors"), head), 2);
    // Each level sees only its own pointers: the connector in the pump knows the family in the
    // pump, and the one in the bolt product knows none.
    EXPECT_THAT(bolt2.At("_Connectors").Pointing(), ElementsAre("Pump/geometry/joint/family"));
    EXPECT_THAT(bolt.At("_Connectors").Pointing(), IsEmpty());
  });
}

TEST_F(Products, ALocalValueOnACopyIsStoredWithItsFathers) {
  const auto bagBelow = [](const Node& pump) { return pump.At("_Component").At("_BagRepsList"); };
  Move(bolt1.At("_BagRepsList"), 1);
  // Line has no local position yet. The later move of Bolt.1 to 3 is written in the pump, so this
  // text stays valid for the comparison at the end.
  const std::string rigid = KIVDumpDocument(lineDocument);
  Move(bagBelow(pump2), 2);
  Move(bolt1.At("_BagRepsList"), 3);

  HoldsAlsoAfterOpen([&] {
    const Node b2 = bagBelow(pump2);
    const Node c = b2->GetFather();
    EXPECT_EQ(X(b2), 2);
    EXPECT_EQ(X(bagBelow(pump1)), 3);
    EXPECT_OK(b2.IsLocal("_Position"));
    // The bag holds the value, but its father gets an identifier as well. Both lose it again when
    // the value is reset.
    EXPECT_TRUE(b2.Id() && c.Id());

    // Removing the element in the pump takes its copies along. The undo brings back the same
    // nodes, so `b2` is valid again and still reads its own 2, not the 3 of Bolt.1.
    Do([&] { bolt1->remove(0); });
    EXPECT_TRUE(c->IsNull() && b2->IsNull());
    ASSERT_OK(pumpDocument->Undo());
    EXPECT_EQ(bagBelow(pump2), b2);
    EXPECT_EQ(X(b2), 2);

    // Unset and reset differ. After `Unset` the bag still has its identifier and no value;
    // `KIVSpecReset` lets it inherit again, so it reads the 3 of Bolt.1 and both identifiers
    // return to 0.
    EXPECT_OK(b2.Values()->Unset(b2.Key("_Position")));
    EXPECT_EQ(b2.IsLocal("_Position"), E_FAIL);
    EXPECT_NE(b2.Id(), 0u);
    EXPECT_OK(KIVSpecReset(b2, b2.Key("_Position")));
    EXPECT_EQ(X(b2), 3);
    EXPECT_TRUE(!b2.Id() && !c.Id());
    EXPECT_EQ(KIVDumpDocument(lineDocument), rigid);
  });
}

// A record that changes nothing and only reports when it is replayed. Placed between writes, it
// shows how far the replay has come.
class Probe : public KIVSpecModification {
 public:
  explicit Probe(std::function<void(const char*)> report) : m_report(std::move(report)) {}
  void mRefuse(KIVSetSpec&) override { m_report("undo"); }
  void mRedo(int, KIVSetSpec&) override { m_report("redo"); }

 private:
  const std::function<void(const char*)> m_report;
};

TEST_F(Products, UndoRunsRecordsAndWritesInOneOrder) {
  HoldsAlsoAfterOpen([&] {
    Node valve;
    Names seen;
    const auto look = [&](const std::string& when) {
      // No transaction is open during a replay, neither in the records nor in the callbacks. The
      // digit in each entry is the mode: 1 while undoing, 2 while redoing.
      EXPECT_FALSE(KIVSpecGetCurrentTransaction(line));
      seen.push_back(when + std::to_string(KIVSpecGetUndoRedoMode()) + " " +
                     (valve->IsNull() ? "null" : valve.Path() + " " + valve.Text("_InstanceName")));
    };
    const auto probe = [&](const std::string& name) {
      // The record keeps `look` by reference and `name` by value, because it outlives this call in
      // the history. That history is emptied before `look` goes out of scope.
      const auto record = KIVNew<Probe>([&look, name](const char* way) { look(way + name); });
      EXPECT_OK(KIVSpecGetCurrentTransaction(line)->Register(record));
    };
    KIVEventSubscriber listener;
    AddCallback(&listener, lineDocument, KIVDocument::BEFORE_UNDO_REDO,
                [&](auto...) { look("before"); });
    AddCallback(&listener, lineDocument, KIVDocument::UNDO_REDO, [&](auto...) { look("after"); });

    Do([&] {
      probe("A");
      valve = line.Add("_Component", bolt, "valve");
      probe("B");
      EXPECT_OK(valve.SetText("_InstanceName", "Valve.1"));
      probe("C");
    });
    ASSERT_OK(lineDocument->Undo());
    ASSERT_OK(lineDocument->Redo());
    // Undo runs backwards: C still sees the text, B sees the valve without it, and A sees no
    // valve. Redo runs forwards through the same states, and the callbacks frame each replay.
    EXPECT_THAT(seen, ElementsAre("before1 Line/valve Valve.1", "undoC1 Line/valve Valve.1",
                                  "undoB1 Line/valve ", "undoA1 null", "after1 null",
                                  "before2 null", "redoA2 null", "redoB2 Line/valve ",
                                  "redoC2 Line/valve Valve.1", "after2 Line/valve Valve.1"));
    EXPECT_EQ(line.At("_Component", 3), valve);

    ASSERT_OK(lineDocument->Undo());
    lineDocument->EmptyUndo();
    // With the history emptied, the variable `valve` is the last holder of the removed feature.
    EXPECT_EQ(valve->GetReferenceCount(), 1u);
    EXPECT_EQ(lineDocument->Redo(), S_FALSE);
  });
}

}  // namespace
