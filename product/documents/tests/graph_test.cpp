// A structure that another system describes is built in one pass.

#include <gmock/gmock.h>

#include <map>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocDescriptor.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdGraphDecode.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/tests/Loading.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/TestAssembly.h"

namespace {

/// The products and links that TestDecoder answers, by the identifiers of the nodes.
struct Source {
  std::map<KIVString, KIVIProduct_var> products;
  std::map<KIVString, _SEQUENCE_octet> links;
};

// The graph obtains its decoder through Init, so a test cannot hand data to the decoder directly.
// It fills this shared state instead, and the decoder looks there.
Source& TheSource() { return KIVSessionState<Source>(); }

/// Identifies existing products by their names.
class TestDecoder : public KIVIPrdGraphDecode {
  KIV_CLASS(TestDecoder)

 public:
  HRESULT ProductFound(KIVIProduct*, KIVPrdReferenceNode*, unsigned char) override { return S_OK; }
  HRESULT InstanceFound(KIVIProduct* instance, KIVPrdInstanceNode* node) override {
    // A node without a position leaves the component where it is. This is why a merge that
    // describes only names does not send placed components back to the origin.
    if (!node->GetPosition().IsIdentity()) {
      Must(KIVIMovable_var(instance)->SetPosition(node->GetPosition(), nullptr));
    }
    return instance->SetPrdInstanceName(node->GetId());
  }
  HRESULT GetFactoryObject(KIVIContainer*, KIVBaseUnknown*&) override { return S_OK; }
  // An existing product is identified by its name, so a node such as "Nut.1" can be matched with
  // the component Nut.1 that is already in the assembly.
  HRESULT GetIdentifier(KIVIProduct* product, KIVString& identifier) override {
    identifier = NameOf(product);
    return S_OK;
  }
  HRESULT LoadReference(KIVPrdReferenceNode* node, KIVIContainer*, KIVIProduct*& product) override {
    if (node->GetId() == "Trouble") throw std::runtime_error("on purpose");
    // An unknown identifier puts an empty entry into the map and so ends in E_FAIL, which is how
    // the tests describe a product that cannot be had. Detaching a temporary copy passes a
    // reference to the caller while the map keeps its own.
    product = KIVIProduct_var(TheSource().products[node->GetId()]).Detach();
    return product ? S_OK : E_FAIL;
  }
  HRESULT GetReferenceLink(KIVPrdReferenceNode* node, _SEQUENCE_octet& link) override {
    link = TheSource().links[node->GetId()];
    return S_OK;
  }
};
// The fixture gives its graph the same name, so that Init can hand back this decoder.
KIV_DEFINE_CLASS(TestDecoder, KIVBaseUnknown, KIVCodeExtension, "TestGraph")
KIV_TIE(KIVIPrdGraphDecode, TestDecoder)

class Graph : public testing::Test {
 protected:
  // The root node carries the part number of the assembly that the graph is built into; the nodes
  // made by the tests hang below it.
  Graph() { Must(graph.CreateRootNode("Line", root)); }

  // May be called again with an identifier that the graph already has, as several tests do to put
  // one reference into more than one place.
  KIVPrdReferenceNode* Reference(const char* id, bool build, bool load = true,
                                 const char* type = "") {
    KIVPrdReferenceNode* node = nullptr;
    Must(graph.CreateReferenceNode(id, build, node, load, type));
    return node;
  }
  KIVPrdInstanceNode* Instance(const char* id, KIVPrdReferenceNode* reference,
                               KIVPrdReferenceNode* father) {
    KIVPrdInstanceNode* node = nullptr;
    Must(graph.CreateInstanceNode(id, reference, father, node));
    return node;
  }
  // Init supplies the decoder that Open needs, so its failure ends the build early. S_FALSE counts
  // as success and passes through: the tests expect it when part of the description was left out.
  HRESULT Build(int mode) {
    KIVIPrdGraphDecode_var decoder;
    const HRESULT result = graph.Init(line.Container(), mode, decoder.Out());
    return FAILED(result) ? result : graph.Open(line.Container(), mode, decoder);
  }

  TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line{"Line"};
  KIVPrdGraph graph{"TestGraph"};
  KIVPrdReferenceNode* root = nullptr;
};

// Two nodes cannot be built: Lost has no product, and Self would put the line into itself. They
// are skipped with S_FALSE and the rest is built. Bolt.7 is described once but appears in both
// pumps, since they share one reference, and a single undo takes the whole build back.
TEST_F(Graph, BuildsWhatItCanAsOneStep) {
  TheSource().products = {{"Bolt", TestPart("Bolt").Root()}, {"Self", line.Root()}};
  KIVPrdReferenceNode* const pump = Reference("Pump", true);
  Instance("Pump.1", pump, root);
  Instance("Lost.1", Reference("Lost", false), root);
  Instance("Self.1", Reference("Self", false), root);
  Instance("Pump.2", pump, root);
  Instance("Bolt.7", Reference("Bolt", false), pump);
  application.Do([&] { EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_FALSE); });

  const char* const expected = "Line\n  Pump.1\n    Bolt.7\n  Pump.2\n    Bolt.7\n";
  EXPECT_EQ(line.Dump(), expected);
  line.Undo();
  EXPECT_EQ(line.Dump(), "Line\n");
  line.Redo();
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), expected);
}

// A holds B and B holds A again. Here the description itself is a ring, so nothing is built at all
// and the result is E_FAIL, unlike a single component that is skipped with S_FALSE.
TEST_F(Graph, RefusesARingOfAnyLength) {
  KIVPrdReferenceNode *a = Reference("A", true), *b = Reference("B", true);
  Instance("A.1", a, root);
  Instance("B.1", b, a);
  Instance("A.2", a, b);
  EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), E_FAIL);
  EXPECT_EQ(line.Dump(), "Line\n");

  Reference("B", false, true, "KIVPart");  // deletes the nodes below B, and so the ring
  // B.1, the instance of B, is gone as well as A.2 inside it. The second build therefore makes A.1
  // with nothing in it, even though a product for B is now on offer.
  EXPECT_FALSE(graph.IdIsUsedInGraph("B.1") || graph.IdIsUsedInGraph("A.2"));
  TheSource().products["B"] = TestPart("B").Root();
  EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  A.1\n");
}

// The plant holds the skid and the skid holds the line, so putting the plant into the line would
// close a ring through the skid.
TEST_F(Graph, MakesNoRingThroughADocumentThatIsNotLoaded) {
  const TestAssembly plant("Plant"), skid("Skid");
  Must(KIVIPrdGhost_var(plant.Add(plant.Root(), skid))->Deactivate());
  skid.Add(skid.Root(), line);
  plant.Save(folder);
  CloseAllDocuments();
  {
    // The scope keeps the skid from being loaded while the two files are opened, and it ends with
    // the block. The check below makes sure that the skid really is absent, or the test would
    // prove nothing about unloaded documents.
    const KIVNoLoadScope noLoad;
    TestAssembly::Open(folder.File("Plant.KIVProduct"));
    TestAssembly::Open(folder.File("Line.KIVProduct"));
  }
  ASSERT_EQ(skid.Document(), nullptr);
  TheSource().products["Plant"] = plant.Root();
  Instance("Plant.1", Reference("Plant", false), root);
  EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_FALSE);
  EXPECT_EQ(ChildrenOf(line.Root()).size(), 0u);
}

// Two different references end up with the part number Pump: one is built by the graph, the other
// comes from the decoder. Both are placed and the result stays S_OK; the clash is only reported,
// once.
TEST_F(Graph, ReportsPartNumbersThatClash) {
  TheSource().products["Other"] = TestPart("Pump").Root();
  Instance("Pump.1", Reference("Pump", true), root);
  Instance("Other.1", Reference("Other", false), root);
  EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n  Other.1 (Pump)\n");
  const KIVIReporter_var reporter = KIVSession::GetPtrSession();
  ASSERT_EQ(reporter->GetCount(), 1);
  EXPECT_EQ(reporter->GetError(1)->GetMsgId(), "ProductERR_34");
}

// Nut.1 is kept, Nut.2 is added at the end, Valve.1 is replaced without losing its place in the
// order, and Motor.1 stays as it was because its product is missing, which makes the result
// S_FALSE. The decoder has no product for the nut either, but that reference is already in the
// assembly.
TEST_F(Graph, MergesKeepingAddingAndReplacing) {
  line.Add(line.Root(), TestPart("Nut"));
  line.Add(line.Root(), "Valve");
  line.Add(line.Root(), "Motor");
  TheSource().products["Valve"] = TestAssembly("Valve").Root();
  Instance("Nut.1", Reference("Nut", false), root);
  Instance("Nut.2", Reference("Nut", false), root);
  Instance("Valve.1", Reference("Valve", false), root);
  Instance("Motor.1", Reference("Motor", false), root);  // the decoder has no such product
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_FALSE);
  EXPECT_EQ(line.Dump(), "Line\n  Nut.1\n  Valve.1\n  Motor.1\n  Nut.2\n");
  EXPECT_EQ(line.Find("Valve.1")->GetReferenceProduct(), TheSource().products["Valve"]);
  EXPECT_EQ(line.Find("Motor.1")->GetPartNumber(), "Motor");
}

// Components are switched off in two ways here, through the ghost and through the activation. The
// description names them all, yet the merge must neither revive nor duplicate them.
TEST_F(Graph, LeavesWhatTheUserHasSwitchedOff) {
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  Must(KIVIPrdGhost_var(line.Add(pump, "Seal"))->Deactivate());
  Must(KIVIPrdGhost_var(line.Add(line.Root(), "Motor"))->Deactivate());
  const KIVIPrdActivation_var hidden = line.Add(line.Root(), TestPart("Nut"));
  Must(hidden->SetInactive());
  const std::string before = line.Dump();
  KIVPrdReferenceNode* const described = Reference("Pump", true);
  Instance("Pump.1", described, root);
  Instance("Seal.1", Reference("Seal", true), described);
  Instance("Motor.1", Reference("Motor", true), root);
  Instance("Nut.1", Reference("Nut", false), root);
  (void)Build(KIVPrdGraph::kMerge);
  EXPECT_EQ(line.Dump(), before);
  // Asked separately, so that the test does not depend on the dump to show this kind of switching
  // off.
  EXPECT_FALSE(hidden->IsActive());
}

// Pump.1 and Pump.2 share one reference, so the move of the bolt and the exchange of the seal are
// described once and must show in both. The new part takes over the name Seal.1 and stays inactive
// like its predecessor.
TEST_F(Graph, MergesAMoveIntoEveryUseAndAnotherPartIntoItsPlace) {
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  line.Add(pump, TestPart("Bolt"));
  Must(KIVIPrdGhost_var(line.Add(pump, TestPart("Seal")))->Deactivate());
  line.Add(line.Root(), pump);
  TheSource().products["Ring"] = TestPart("Ring").Root();
  KIVPrdReferenceNode* const described = Reference("Pump", true);
  for (const char* const id : {"Pump.1", "Pump.2"}) Instance(id, described, root);
  Instance("Bolt.1", Reference("Bolt", false), described)
      ->SetPosition(KIVMathTransformation({}, {5, 0, 0}));
  Instance("Seal.1", Reference("Ring", false), described);
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  const std::string inside = "    Bolt.1 at 5 0 0\n    Seal.1 (Ring) inactive\n";
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n" + inside + "  Pump.2\n" + inside);
}

// The frame is used in Left and in Right. Frame.1 becomes a nut, so that place is lost, while the
// pin inside the frame has to become a bolt. The exchange only works through the place that
// remains, Frame.2.
TEST_F(Graph, ExchangesAPartInAnAssemblyThatLosesTheFirstOfItsPlaces) {
  const auto add = [&](const KIVIProduct_var& father, const auto& part, const char* name) {
    // Adds to the father's reference, so the component belongs to the part itself and not to one
    // of its uses.
    const KIVIProduct_var component = line.Add(father->GetReferenceProduct(), part);
    Must(component->SetPrdInstanceName(name));
    return component;
  };
  const KIVIProduct_var left = line.Add(line.Root(), "Left"),
                        right = line.Add(line.Root(), "Right");
  const KIVIProduct_var frame = add(left, "Frame", "Frame.1");
  add(frame, "Pin", "Pin.1");
  add(right, frame, "Frame.2");
  TheSource().products = {{"Bolt", TestPart("Bolt").Root()}, {"Nut", TestPart("Nut").Root()}};

  KIVPrdReferenceNode *const leftNode = Reference("Left", true),
                             *const rightNode = Reference("Right", true),
                             *const frameNode = Reference("Frame", true);
  Instance("Left.1", leftNode, root), Instance("Right.1", rightNode, root);
  Instance("Frame.1", Reference("Nut", false), leftNode);
  Instance("Frame.2", frameNode, rightNode);
  Instance("Pin.1", Reference("Bolt", false), frameNode);
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  EXPECT_EQ(line.Dump(),
            "Line\n  Left.1\n    Frame.1 (Nut)\n  Right.1\n    Frame.2\n      Pin.1 (Bolt)\n");
}

// The exception must reach the caller of Build and still leave the existing numbers as they were.
// It comes from LoadReference, so the decoder is asked even for a node that is neither to be built
// nor loaded.
TEST_F(Graph, ADecoderThatThrowsLeavesThePartNumbers) {
  const KIVIProduct_var seal = line.Add(line.Root(), "Seal");
  Instance("Seal.1", Reference("Trouble", /*build=*/false, /*load=*/false), root);
  EXPECT_THROW((void)Build(KIVPrdGraph::kMerge), std::runtime_error);
  EXPECT_EQ(seal->GetPartNumber(), "Seal");
}

// Only Valve.1 is described, so Spare keeps the old reference. The loaded valve brings the same
// part number, and as two references would then share it, the old one is renamed to "Copy (1) of
// Valve".
TEST_F(Graph, AReferenceThatIsReplacedInOnePlaceAloneNeedsAnotherPartNumber) {
  const KIVIProduct_var valve = line.Add(line.Root(), "Valve");
  Must(line.Add(line.Root(), valve)->SetPrdInstanceName("Spare"));
  TheSource().products["Valve"] = TestAssembly("Valve").Root();
  Instance("Valve.1", Reference("Valve", false), root);
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  Valve.1\n  Spare (Copy (1) of Valve)\n");
}

// Names and positions stay the same when both valves are replaced, so the dump cannot tell the old
// state from the new. Only comparing the reference products shows that the merge, and later the
// undo, took effect.
TEST_F(Graph, ReplacesEveryInstanceOfAReferenceAndUndoesIt) {
  const KIVIProduct_var valve = Place(line.Add(line.Root(), "Valve"), 1, 0, 0);
  Place(line.Add(line.Root(), valve), 2, 0, 0);
  const KIVIProduct_var old = valve->GetReferenceProduct();
  const std::string before = line.Dump();
  const TestAssembly file("Valve");
  file.Save(folder);
  const KIVIProduct_var loaded = TheSource().products["Valve"] = file.Root();
  Instance("Valve.1", Reference("Valve", false), root);
  Instance("Valve.2", Reference("Valve", false), root);
  application.Do([&] { EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK); });
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(line.Find("Valve.2")->GetReferenceProduct(), loaded);
  EXPECT_FALSE(file.Document()->GetDirty()) << "it may be read-only";
  // The second merge changes nothing, so it is no step of undo.
  application.Do([&] { EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK); });
  line.Undo();
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(line.Find("Valve.2")->GetReferenceProduct(), old);
}

// The windows are opened before the builds, so they follow the changes only if they are told of
// them. The plant holds the line twice and must therefore show double the shapes of the line's own
// window.
TEST_F(Graph, KeepsEveryWindowUpThroughUndoAndRedo) {
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  const TestAssembly plant("Plant"), pump("Pump");
  plant.Add(plant.Root(), line);
  plant.Add(plant.Root(), line);
  line.Add(line.Root(), "Pump");
  for (int count = 0; count < 2; ++count) pump.Add(pump.Root(), bolt);
  TheSource().products = {{"Bolt", bolt.Root()}, {"Pump", pump.Root()}};
  Instance("Pump.1", Reference("Pump", false), root);
  Instance("Bolt.1", Reference("Bolt", false), root);

  const Shown own(line.Root()), above(plant.Root());
  const auto expectShapes = [&](int count) {
    EXPECT_EQ(own.Shapes(), std::to_string(count) + " design, 0 cache");
    EXPECT_EQ(above.Shapes(), std::to_string(2 * count) + " design, 0 cache");
  };
  // The empty local Pump is replaced by the pump document with its two bolts, and Bolt.1 is added
  // beside it, which makes 3 shapes in the line and 6 in the plant.
  application.Do([&] { EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK); });
  expectShapes(3);
  application.Do([&] {
    // A second graph adds Bolt.2 as a step of its own, giving 4 shapes. Two undos go back to the
    // empty Pump and so to 0, and one redo brings back only the first step, with 3.
    KIVPrdGraph more("TestGraph");
    KIVPrdReferenceNode *top = nullptr, *part = nullptr;
    KIVPrdInstanceNode* node = nullptr;
    Must(more.CreateRootNode("Line", top));
    Must(more.CreateReferenceNode("Bolt", 0, part, 1, ""));
    Must(more.CreateInstanceNode("Bolt.2", part, top, node));
    KIVIPrdGraphDecode_var decoder;
    Must(more.Init(line.Container(), KIVPrdGraph::kBuildAndRefresh, decoder.Out()));
    Must(more.Open(line.Container(), KIVPrdGraph::kBuildAndRefresh, decoder));
  });
  expectShapes(4);
  line.Undo();
  line.Undo();
  expectShapes(0);
  line.Redo();
  expectShapes(3);
}

TEST_F(Graph, DrawsALevelTogetherWithThoseBelowIt) {
  KIVPrdReferenceNode* const pump = Reference("Pump", true);
  Instance("Pump.1", pump, root)->AddPathIndex(1);
  Instance("Seal.1", Reference("Seal", true), pump)->AddPathIndex(1);
  const Shown window(line.Root());
  application.Do([&] { EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_OK); });
  // The logs start after the build, so they hold only what undo and redo send. The line must hear
  // something, while Pump.1 may get nothing but KIVModify.
  const NotificationLog whole(line.Root()), below(line.Find("Pump.1"));
  line.Undo();
  line.Redo();
  EXPECT_FALSE(whole.Lines().empty());
  EXPECT_THAT(below.Lines(), testing::Each("KIVModify"))
      << "it would be drawn once for each level above";

  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  TheSource().products["Bolt"] = bolt.Root();
  // The bolt goes one level deeper than the root, and the window that is already open has to gain
  // the shape with the merge and lose it with the undo.
  Instance("Bolt.1", Reference("Bolt", false), pump)->AddPathIndex(1);
  application.Do([&] { Must(Build(KIVPrdGraph::kMerge)); });
  EXPECT_EQ(window.Shapes(), "1 design, 0 cache");
  line.Undo();
  EXPECT_EQ(window.Shapes(), "0 design, 0 cache");
}

// A component lies on a path if it and its fathers share an index. Pump.1 and Bolt.1 share 1.
// Bolt.2 has 2, which Pump.1 lacks, so it is hidden. Pump.2 has no index and is shown when it is
// new, but the bolts in it are not.
TEST_F(Graph, ShowsOnlyWhatLiesOnAPath) {
  KIVPrdReferenceNode *pump = Reference("Pump", true), *bolt = Reference("Bolt", true);
  Instance("Pump.1", pump, root)->AddPathIndex(1);
  Instance("Pump.2", pump, root);
  Instance("Bolt.1", bolt, pump)->AddPathIndex(1);
  Instance("Bolt.2", bolt, pump)->AddPathIndex(2);
  const struct {
    const char* path;
    bool isShown, isShownAgain;
  } products[] = {{"Pump.1/Bolt.1", true, true},
                  {"Pump.1/Bolt.2", false, false},
                  {"Pump.2", true, false},
                  {"Pump.2/Bolt.1", false, false}};
  const auto activation = [&](const char* path) { return KIVIPrdActivation_var(line.Find(path)); };
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  for (const auto& each : products) {
    EXPECT_EQ(activation(each.path)->IsActive() != 0, each.isShown) << each.path;
  }

  // The second merge shows again what lies on path 1, though it was switched off. Pump.2 is on no
  // path, so nothing asks for it and it stays hidden.
  for (const char* const path : {"Pump.1/Bolt.1", "Pump.1", "Pump.2"}) {
    Must(activation(path)->SetInactive());  // by the user
  }
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  for (const auto& each : products) {
    EXPECT_EQ(activation(each.path)->IsActive() != 0, each.isShownAgain) << each.path;
  }
}

// Motor.1 is part of the line's document and could take its seal, but Pump.1 has a document of its
// own and may not be changed from here. That one refusal stops the whole merge, so the motor gets
// nothing either.
TEST_F(Graph, DoesNotMergeIntoAnotherDocument) {
  const TestAssembly pump("Pump");
  line.Add(line.Root(), "Motor");
  line.Add(line.Root(), pump);
  Instance("Motor.1", Reference("Motor", true), root);
  Instance("Seal.1", Reference("Seal", true), Reference("Motor", true));
  Instance("Pump.1", Reference("Pump", false), root);
  Instance("Seal.2", Reference("Seal", true), Reference("Pump", false));
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), KIVPrdGraph::kFatherUnderControl);
  EXPECT_EQ(line.Dump(), "Line\n  Motor.1\n  Pump.1\n") << "nothing at all is added";
  line.Add(line.Root(), TestAssembly("Seal"));  // the part number "Seal" is free
}

// Describes an assembly document that cannot be obtained: it names the type, but fails when asked
// for the document itself.
class AssemblyFile : public KIVIDocDescriptor {
  KIV_CLASS(AssemblyFile)

 public:
  KIVUnicodeString GetTypeName() const override { return "KIVProduct"; }
  HRESULT GetDocument(KIVDocument*&) override { return E_FAIL; }
};
KIV_DEFINE_CLASS(AssemblyFile, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIDocDescriptor, AssemblyFile)

TEST_F(Graph, LeavesOutTheRestOfAFatherWhenALocalReferenceIsDescribedAsADocument) {
  line.Add(line.Root(), "Valve");
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  TheSource().products["Bolt"] = bolt.Root();
  KIVPrdReferenceNode *valve = Reference("Valve", false), *pump = Reference("Pump", true);
  valve->SetDocDesc(KIVNew<AssemblyFile>(), 1);
  Instance("Bolt.1", Reference("Bolt", false), pump)->AddPathIndex(1);
  // The order of the instances matters. Pump.1 comes before Valve.2 and is added; Valve.2 cannot
  // be, and Pump.2 after it is left out with it, although the pump itself would be no trouble.
  // Bolt.2 still reaches the existing Valve.1, because it has another father.
  Instance("Pump.1", pump, root)->AddPathIndex(1);
  Instance("Bolt.2", Reference("Bolt", false), valve);
  Instance("Valve.2", valve, root);
  Instance("Pump.2", pump, root);
  const Shown window(line.Root());
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), KIVPrdGraph::kReferenceWithoutDocument);
  EXPECT_EQ(line.Dump(), "Line\n  Valve.1\n    Bolt.2\n  Pump.1\n    Bolt.1\n");
  // Both bolts that were added are displayed, even though the merge did not finish the root.
  EXPECT_EQ(window.Shapes(), "2 design, 0 cache");
}

// With the variable set, the mode that the data manager gives for the document decides: 1 refuses
// the merge and changes nothing, 4 allows it. The same graph is built twice, so the refused
// attempt must leave it usable.
TEST_F(Graph, DoesNotMergeIntoAProductWhoseStructureTheHostKeeps) {
  const ScopedEnv full("KQ9_LOQ_FULLCONTROLBB", "1");
  RecordingDataManager manager;
  manager.persistencyModes[line.Document()] = 1;
  line.Add(line.Root(), "Pump");
  KIVPrdReferenceNode* const pump = Reference("Pump", true);
  Instance("Pump.1", pump, root);
  Instance("Seal.1", Reference("Seal", true), pump);
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), KIVPrdGraph::kFatherUnderControl);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n");

  manager.persistencyModes[line.Document()] = 4;
  EXPECT_EQ(Build(KIVPrdGraph::kMerge), S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1\n    Seal.1\n");
}

TEST_F(Graph, PlacesAPartWithoutLoadingIt) {
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  bolt.Save(folder);
  // The link has to be taken while the part is loaded. After that the document is removed, so the
  // build has nothing but the link to go by.
  TheSource().links["Bolt"] = KIVILinkableObject_var(bolt.Root())->GetName_B(0);
  Must(KIVDocumentServices::Remove(bolt.Document()));
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  Instance("Bolt.1", Reference("Bolt", false, false), root);
  Instance("Bolt.2", Reference("Bolt", false, false), root);
  EXPECT_EQ(Build(KIVPrdGraph::kBuildAndRefresh), S_OK);
  EXPECT_EQ(bolt.Document(), nullptr);
  Place(line.Find("Bolt.2"), 3, 0, 0);
  KIVIProduct_var third;
  Must(KIVPrdServices::CreatePartInstanceByLink(line.Root(), TheSource().links["Bolt"], "Bolt.1",
                                                third));
  // The wanted name Bolt.1 is taken, and so is Bolt.2, so the instance gets the next free number.
  EXPECT_EQ(NameOf(third), "Bolt.3");

  const TestAssembly other("Other");
  TestAssembly::Open(folder.File("Bolt.KIVPart"));
  Must(KIVPrdServices::CreatePartInstanceByLink(other.Root(), TheSource().links["Bolt"], "Left",
                                                third));
  EXPECT_EQ(other.Dump(), "Other\n  Left (Bolt)\n") << "the part is open";

  // With the cache mode back at 0 the reopened line gets real shapes. The dump shows that names
  // and the later move were saved, and Bolt.2 must have exactly one representation.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Bolt.1\n  Bolt.2 at 3 0 0\n  Bolt.3\n");
  const KIVISpecAttrAccess_var placed = line.Find("Bolt.2");
  EXPECT_EQ(placed->GetListSize(placed->GetAttrKey("_BagRepsList")), 1);
  EXPECT_TRUE(line.Find("Bolt.2")->GetShapeRep(0));
}

TEST_F(Graph, HoldsTheLockWhileAnyLives) {
  // This graph is destroyed at the end of the statement, while the one in the fixture lives on.
  // The lock must still be held, so the end of one graph does not release it for the others.
  KIVPrdGraph("Other");
  EXPECT_EQ(KIVPrdServices::LockForPrdGraph, 1);
}

}  // namespace
