// What belongs to a place in an assembly stays there when the part in it is exchanged, whichever of
// the assemblies above are open just then.

#include <gmock/gmock.h>

#include <filesystem>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVFiles.h"
#include "platform/testing/ForEachSeed.h"
#include "platform/testing/NewProcess.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/tests/GraphDecoder.h"
#include "product/tests/Workshop.h"

namespace {

/// Describes the pump with another part, as a data-management system does.
void Merge(const TestAssembly& pump, const char* component, const KIVUnicodeString& part) {
  // The graph names just the change: a root "Pump", one reference and one instance of it under the
  // component's name. The path of the part's file serves as the id of the reference, and the
  // callback below relies on that.
  KIVPrdGraph graph(kTestGraph);
  KIVPrdReferenceNode *root = nullptr, *reference = nullptr;
  KIVPrdInstanceNode* instance = nullptr;
  Must(graph.CreateRootNode("Pump", root));
  Must(graph.CreateReferenceNode(part.ConvertToChar(), 0, reference, 1, "KIVPart"));
  Must(graph.CreateInstanceNode(component, reference, root, instance));
  // The callback turns a node into a product by opening the document whose path is the node's id.
  // A failed ASSERT leaves just this helper, so the caller goes on after it.
  ASSERT_TRUE(MergeGraph(graph, pump.Container(), [](KIVPrdReferenceNode* node) {
    return TestAssembly::Open(node->GetId().c_str()).Root();
  }));
}

/// An attribute that an application has added.
std::string NoteOn(const KIVISpecObject_var& product) {
  // A product without the attribute gives the same empty text as one with an empty note, so
  // Describe shows no difference between the two.
  const KIVISpecAttribute_var note = product->GetAttribute("Note");
  return note ? KIVISpecAttrAccess_var(product)->GetString(note->GetKey()).ConvertToChar() : "";
}

// Adds the attribute when it is missing and otherwise writes into the one found, so a place that
// Dress draws twice still has one note.
void WriteNote(const KIVISpecObject_var& product) {
  KIVISpecAttribute_var note = product->GetAttribute("Note");
  if (!note) note = product->AddAttribute("Note", tk_string, 0);
  Must(KIVISpecAttrAccess_var(product)->SetString(note->GetKey(), "checked"));
}

void Paint(const KIVIVisProperties_var& product, unsigned color) {
  KIVVisPropertiesValues look;
  look.SetValue(KIVVisColor, color);
  Must(product->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
}

// Copies the bolt's file and gives the copy a part number of its own, because a plain copy still
// has the number of its original and is refused beside it with ProductERR_34, as a test below
// shows. The fixed file name lets a later process find the version through the folder.
KIVUnicodeString SaveVersion(const TestPart& bolt, const TemporaryFolder& folder) {
  const KIVUnicodeString version = folder.File("Bolt B.KIVPart");
  Must(KIVDocumentServices::SaveCopy(bolt.Document(), version));
  const TestAssembly copy = TestAssembly::Open(version);
  copy.Root()->SetPartNumber("Bolt B");
  copy.Save(folder);
  return version;
}

/// Joins a face of the part to nothing yet, on behalf of the document that shows it.
void Join(const TestDocument& holder, const KIVIProduct_var& part, const char* face = "Face.2") {
  // Lists of this kind count from 1, so this is the first box. A part without a shape can't be
  // joined here.
  const KIVISpecObject_var box =
      KIVShapeServices::ListShapes(PrdDocumentOf(part->GetReferenceProduct()))[1];
  const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                            .Instanciate("Contact", holder.Container());
  // Constraint and connection are made in the holder, while the connector is asked of the part,
  // which may stand several levels below. That is how the plant can own a joint at a bolt inside
  // the pump.
  KIVIPrdDiscipline_var(holder.Root()->GetDiscipline("ASMGEOMETRY", true))
      ->CreateConnection("Joint", constraint, nullptr)
      ->AddConnector(part->AddConnector(KIVShapeServices::FindElement(box, face), nullptr),
                     "First");
}

/// All that the places below the root carry; not which part stands there, but whether what is
/// joined to it is a face of that one.
std::string Describe(const TestDocument& document) {
  // Joints are written before places, so a test can check a joint by how the text starts. A bolt
  // of the plant's pump that was moved to 42, painted with 7 and given a note is written as:
  // Plant/Pump.1/Bolt.1 at 42 color 7 "" checked.
  std::string text;
  for (const KIVIConnection_var connection : ConnectionsOf(document.Root())) {
    for (const KIVIConnector_var connector : TakeList(connection->ListConnectors(nullptr))) {
      // Each step asks the one before it: without a connector there is no part, and without a part
      // no face. A lost end is therefore written as "nothing" and never dereferenced.
      const KIVIProduct_var part = connector ? connector->GiveAssociatedConnectable() : nullptr;
      const KIVISpecObject_var face = part ? connector->GiveReferenceObject() : nullptr;
      // The name of a face is no proof, since a bolt and its new version both have a "Face.2". The
      // documents are compared too, so a joint that still leads into the old part shows up in the
      // text.
      const bool isThere = face && PrdDocumentOf(face) == PrdReferenceDocumentOf(part);
      text += "joined: " + (part ? PathOf(part) : "nothing") + " on " +
              (face ? face->GetName().ConvertToChar() : "nothing") +
              (face && !isThere ? " of another part\n" : "\n");
    }
  }
  for (const KIVIProduct_var& product : AllBelow(document.Root())) {
    KIVMathVector place;
    // The text has x alone, cut to a whole number, which is enough because Dress moves places
    // along x by whole numbers.
    KIVIMovable_var(product)->GetPosition(nullptr).GetVector(place);
    KIVVisPropertiesValues look;
    (void)KIVIVisProperties_var(product)->GetPropertiesAtt(look, KIVVisColor, KIVVisLook);
    // The results of these queries are dropped, so the starting values stand where a place says
    // nothing: color 0, counted in the bill of materials, no description. Dress draws its colors
    // from 1 to 99, so a lost color can't pass for one that was set.
    unsigned color = 0;
    (void)look.GetValue(KIVVisColor, color);
    unsigned char isCounted = 1;
    (void)KIVIPrdProperties_var(product)->GetActivateBOM(isCounted);
    KIVUnicodeString description;
    (void)KIVIAProduct_var(product)->GetDescriptionInst(description);
    text += PathOf(product) + " at " + std::to_string(int(place.GetX())) + " color " +
            std::to_string(color) + " \"" + description.ConvertToChar() + "\" " + NoteOn(product) +
            (KIVIPrdGhost_var(product)->IsActive() ? "" : " inactive") +
            (isCounted ? "\n" : " uncounted\n");
  }
  return text;
}

/// Plant > Line.1, Pump.1; Line > Pump.1, Pump.2; Pump > Head.1 (of its own, with a bolt), Bolt.1,
/// Bolt.2.
class Colleagues {
 public:
  // The seed fixes the dressing, the open assemblies and the way of the exchange, so a failing
  // seed can be run again with the same choices.
  explicit Colleagues(unsigned seed) : m_random(seed) {}

  void Build() const {
    TestApplication application;
    const TestAssembly plant("Plant"), line("Line"), pump("Pump");
    const TestPart bolt("Bolt");
    bolt.AddBox(1, 1, 1);
    application.Do([&] {
      // The head is added by name and not from a document, so it belongs to the pump until
      // ExchangeIn gives it a document. The bolt goes into the head's reference product, not into
      // the component.
      TestAssembly::Add(pump.Add(pump.Root(), "Head")->GetReferenceProduct(), bolt);
      for (int i = 0; i < 2; ++i) pump.Add(pump.Root(), bolt);
      // With the one added to the plant below, the pump stands in three places under the plant:
      // Line.1/Pump.1, Line.1/Pump.2 and Pump.1. One exchange in the pump has to leave what is
      // said about each of them.
      for (int i = 0; i < 2; ++i) line.Add(line.Root(), pump);
      plant.Add(plant.Root(), line);
      plant.Add(plant.Root(), pump);
    });
    plant.Save(m_folder);
    // The successor is written now, so that the process that exchanges the bolt finds its file
    // ready.
    SaveVersion(bolt, m_folder);
  }

  /// Any of them says something about any place that it shows.
  void Dress() {
    TestApplication application;
    const TestAssembly plant = Open("Plant"), line = Open("Line"), pump = Open("Pump");
    for (int i = 0; i < 12; ++i) {
      // The holder decides in which document a joint is made, and from which root the product is
      // reached. The same bolt can thus be dressed by the pump, by the line and by the plant, with
      // different values.
      const TestAssembly& holder = *std::array{&plant, &line, &pump}[Below(3)];
      const Products products = AllBelow(holder.Root());
      // Below takes a remainder, so the list must not be empty; Build has put components into all
      // three assemblies.
      const KIVIProduct_var product = products[Below(products.size())];
      application.Do([&] { Dress(holder, product); });
    }
    plant.Save(m_folder);
    // The text goes into the folder because members changed in this process are lost when it ends.
    // Compare and ExchangeOpenAndUndo read it as what the plant must still show.
    m_folder.Write("before", Describe(plant));
  }

  void Exchange() {
    // Dress draws at most four numbers in each of its 12 rounds, 48 in all. Skipping 100 gets past
    // them, so the choices here don't repeat those that dressed the places.
    m_random.discard(100);  // each process goes on from the same number
    TestApplication application;
    static constexpr const char* kOpen[] = {"", "Line", "Plant", "Plant, its line unloaded"};
    const unsigned open = Below(std::size(kOpen));
    m_story = std::string("open above the pump: ") + kOpen[open];
    if (open == 1) Open("Line");
    // Both 2 and 3 open the plant; 3 then unloads its line, so the plant is there while the way
    // through Line.1 to the pump is not.
    if (open >= 2) Open("Plant");
    if (open == 3) {
      KIVIProduct_var line = Open("Plant").Find("Line.1");
      application.Do([&] { Must(KIVPrdLoadServices::Unload(line, nullptr)); });
    }
    const TestAssembly pump = Open("Pump");
    // This is the pump's own view, which has to be the same right after the exchange and after its
    // undoing. What the plant shows is left to Compare.
    const std::string before = Describe(pump);
    application.Do([&] { ExchangeIn(pump); });  // no step, when a merge finds nothing new
    EXPECT_EQ(Describe(pump), before) << m_story;
    Must(pump.Document()->Undo());
    EXPECT_EQ(Describe(pump), before) << m_story << ", undone";
    // The exchange must be in force again before saving, or Compare would look at files in which
    // nothing was exchanged.
    Must(pump.Document()->Redo());
    m_folder.Write("story", m_story);
    pump.Save(m_folder);
    // The assemblies that were open during the exchange are saved after it, so their files hold
    // whatever they made of it. Those that stayed closed keep the files from Dress and meet the
    // new pump in Compare.
    if (open == 1) Open("Line").Save(m_folder);
    if (open >= 2) Open("Plant").Save(m_folder);
  }

  void ExchangeOpenAndUndo() {
    m_random.discard(100);
    TestApplication application;
    // The pump is opened and changed alone, and the plant comes after that. The plant therefore
    // meets the exchange as a finished fact and sees only its undoing and redoing while open.
    const TestAssembly pump = Open("Pump");
    application.Do([&] { ExchangeIn(pump); });
    const TestAssembly plant = Open("Plant");
    const std::string before = m_folder.Read("before");
    EXPECT_EQ(Describe(plant), before) << m_story;
    // The second round starts from a redone exchange, so it also finds what a first undo and redo
    // may have left behind.
    for (int round = 0; round < 2; ++round) {
      Must(pump.Document()->Undo());
      EXPECT_EQ(Describe(plant), before) << m_story << ", undone";
      Must(pump.Document()->Redo());
      EXPECT_EQ(Describe(plant), before) << m_story << ", redone";
    }
    // The rounds end with a redo. This last undo puts the old parts back, and saving both
    // documents lets Compare check that the files agree again.
    Must(pump.Document()->Undo());
    m_folder.Write("story", m_story + ", undone");
    plant.Save(m_folder);
    pump.Save(m_folder);
  }

  void Compare() const {
    TestApplication application;
    // This process has opened nothing before, so the result rests on the saved files alone. The
    // story is printed on failure to tell which exchange led there.
    EXPECT_EQ(Describe(Open("Plant")), m_folder.Read("before")) << m_folder.Read("story");
  }

 private:
  // Gives 0 to count - 1. A count of 0 would divide by zero.
  unsigned Below(std::size_t count) { return m_random() % count; }

  TestAssembly Open(const char* name) const {
    return TestAssembly::Open(m_folder.File(std::string(name) + ".KIVProduct"));
  }

  void Dress(const TestDocument& holder, const KIVIProduct_var& product) {
    switch (Below(7)) {
      case 0:
        // The offset of 1 gives 1 to 99, so a moved place differs from one left at 0.
        Place(product, 1 + Below(99), 0, 0);
        break;
      case 1:
        Paint(product, 1 + Below(99));
        break;
      case 2:
        Must(KIVIPrdProperties_var(product)->SetActivateBOM(0));
        break;
      case 3:
        WriteNote(product);
        break;
      case 4:
        Must(KIVIAProduct_var(product)->SetDescriptionInst("spare"));
        break;
      case 5:
        // A joint needs a face of a part. When the draw hits an assembly such as Pump.1 or Head.1,
        // this round changes nothing.
        if (KIVPrdIsAProductFromKIVPart(product)) Join(holder, product);
        break;
      default:
        Must(KIVIPrdGhost_var(product)->Deactivate());
    }
  }

  void ExchangeIn(const TestAssembly& pump) {
    KIVIProduct_var root;
    KIVIAProduct_var successor;
    const KIVIAProducts_var components = pump.Root();
    static constexpr const char* kWays[] = {"a new version", "a new version everywhere",
                                            "a document of its own", "cut and paste",
                                            "a merged graph"};
    // The index is used twice: it picks the words for the story and the branch below, so the order
    // of kWays must match the branches.
    const unsigned way = Below(std::size(kWays));
    m_story += std::string(", ") + kWays[way];
    if (way == 2) {
      Must(KIVIPrdReferenceDocStatus_var(pump.Find("Head.1"))->Externalize(root));
    } else if (way == 3) {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({pump.Find("Bolt.2")}));  // the last one: a paste appends
      Must(KIVSpecClipboard::Paste(pump.Root(), "KIVProdCont", pasted));
    } else if (way == 4) {
      Merge(pump, "Bolt.1", m_folder.File("Bolt B.KIVPart"));
    } else {
      // Ways 0 and 1 share this call and differ in the third argument: -short(0) is 0 for the one
      // component, -short(1) is -1 for the part everywhere in the pump.
      Must(components->ReplaceComponent(KIVIAProduct_var(pump.Find("Bolt.1")),
                                        m_folder.File("Bolt B.KIVPart"), -short(way),
                                        successor.Out()));
    }
  }

  // The folder is made before the first process starts and is shared by them, so files are what
  // one step hands to the next. The random numbers and the story are changed in a process's own
  // copy.
  const TemporaryFolder m_folder;
  std::mt19937 m_random;
  std::string m_story;
};

TEST(Places, KeepWhatTheyCarryWhoeverIsAwayDuringAnExchange) {
  ForEachSeed(24, [](unsigned seed) {
    Colleagues colleagues(seed);
    // A step reads what the one before has saved, so the order is fixed and a failed step ends
    // this seed.
    ASSERT_TRUE(InNewProcess([&] { colleagues.Build(); }));
    ASSERT_TRUE(InNewProcess([&] { colleagues.Dress(); }));
    ASSERT_TRUE(InNewProcess([&] { colleagues.Exchange(); }));
    ASSERT_TRUE(InNewProcess([&] { colleagues.Compare(); }));
  });
}

TEST(Places, KeepWhatTheyCarryWhenAnExchangeIsUndoneThatWasOverBeforeTheyWereOpened) {
  ForEachSeed(24, [](unsigned seed) {
    Colleagues colleagues(seed);
    ASSERT_TRUE(InNewProcess([&] { colleagues.Build(); }));
    ASSERT_TRUE(InNewProcess([&] { colleagues.Dress(); }));
    // Unlike the test above, the plant is opened after the exchange and the files are saved with
    // the exchange undone.
    ASSERT_TRUE(InNewProcess([&] { colleagues.ExchangeOpenAndUndo(); }));
    ASSERT_TRUE(InNewProcess([&] { colleagues.Compare(); }));
  });
}

TEST(Places, JointsLeadIntoTheVersionThatStandsThereNow) {
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly plant("Plant"), pump("Pump");
  const TestPart bolt("Bolt");
  // Forty boxes give forty different faces to connect, enough for the long list that the last
  // check is about.
  for (int i = 0; i < 40; ++i) bolt.AddBox(1, 1, 1);
  const auto faceIn = [](KIVDocument* part, int box) -> KIVILinkableObject_var {
    const KIVISpecObject_var shape = KIVShapeServices::ListShapes(part)[box];
    return KIVShapeServices::FindElement(shape, "Face.2");
  };
  for (int i = 0; i < 2; ++i) pump.Add(pump.Root(), bolt);
  plant.Add(plant.Root(), pump);
  application.Do([&] {
    Join(pump, pump.Find("Bolt.1"));
    Join(plant, plant.Find("Pump.1/Bolt.1"));  // at the connector that the pump has made
    // Box 1 already has the connector of the joints on its "Face.2", so the loop adds 39 new ones.
    // That is why 40 are expected below and not 41.
    for (int box = 1; box <= 40; ++box) {
      plant.Find("Pump.1/Bolt.1")->AddConnector(faceIn(bolt.Document(), box), nullptr);
    }
  });
  const std::string before = Describe(plant);
  plant.Save(folder);
  const KIVUnicodeString version = SaveVersion(bolt, folder);
  const KIVUnicodeString plantFile = plant.Path(), pumpFile = pump.Path();

  // First the one bolt is replaced, then the part everywhere. Neither round saves, so closing the
  // documents drops the first replacement and the second starts from the same files.
  for (const short everywhere : {0, -1}) {
    SCOPED_TRACE(everywhere);
    CloseAllDocuments();
    const TestAssembly below = TestAssembly::Open(pumpFile);
    KIVIAProduct_var successor;
    application.Do([&] {
      Must(KIVIAProducts_var(below.Root())
               ->ReplaceComponent(KIVIAProduct_var(below.Find("Bolt.1")), version, everywhere,
                                  successor.Out()));
    });
    const TestAssembly above = TestAssembly::Open(plantFile);
    EXPECT_EQ(Describe(above), before);
    const KIVIProduct_var place = above.Find("Pump.1/Bolt.1");
    const KIVListValKIVBaseUnknown_var joints = TakeList(GetConnectorsFromProduct(place));
    ASSERT_EQ(joints.Size(), 40);
    // The face is looked up in the document that stands there now. An equal face in the old bolt
    // would not pass.
    const KIVILinkableObject_var face = faceIn(PrdReferenceDocumentOf(place), 40);
    EXPECT_EQ(KIVIConnector_var(joints[40])->GiveReferenceObject(), face);
    EXPECT_EQ(place->GetConnector(face), joints[40]);  // a long list is not searched one by one
  }
}

/// Plant > Line.1; Line > Pump.1; Pump > Head.1 (of its own, with a bolt), Bolt.1.
class JointsAbove : public testing::Test {
 protected:
  JointsAbove() {
    bolt.AddBox(1, 1, 1);
    TestAssembly::Add(pump.Add(pump.Root(), "Head")->GetReferenceProduct(), bolt);
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    plant.Add(plant.Root(), line);
  }

  /// Another part takes the place of "Bolt.1" in the pump, or of all its bolts, while nothing above
  /// is open. Then the plant is.
  void ReplaceTheBoltUnseen(const KIVUnicodeString& file, short everywhere = 0) {
    // Saving first matters, since closing drops what is not in the files. The fixture's handles
    // are used again after the pump is reopened, so they have to lead to the new documents. The
    // replacement is one step of the pump, which tests take back with pump.Undo().
    plant.Save(folder);
    const KIVUnicodeString plantFile = plant.Path(), pumpFile = pump.Path();
    CloseAllDocuments();
    (void)TestAssembly::Open(pumpFile);
    KIVIAProduct_var successor;
    application.Do([&] {
      Must(KIVIAProducts_var(pump.Root())
               ->ReplaceComponent(KIVIAProduct_var(pump.Find("Bolt.1")), file, everywhere,
                                  successor.Out()));
    });
    (void)TestAssembly::Open(plantFile);
  }

  void CutAndPasteTheBolt() {
    // Cut and paste form one step. "Bolt.1" is the last component of the pump, so the pasted one
    // takes the same position, and the tests find it under the same name.
    application.Do([&] {
      Must(KIVSpecClipboard::Cut({KIVBaseUnknown_var(pump.Find("Bolt.1"))}));
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Paste(pump.Root(), nullptr, pasted));
    });
  }

  // Members are built in this order and destroyed in reverse, so the application exists before the
  // first document and outlives the last.
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly plant{"Plant"}, line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
};

TEST_F(JointsAbove, FindTheConnectorInAnOpenAssemblyAlsoWhereThePartHasOneOnTheSameFace) {
  // Three joints meet at one face of one bolt, made by the line, the plant and the pump. The
  // pump's comes last, so the joints above were made before the pump had a connector there.
  application.Do([&] {
    Join(line, line.Find("Pump.1/Head.1/Bolt.1"));
    Join(plant, plant.Find("Line.1/Pump.1/Head.1/Bolt.1"));  // at the connector of the line
    Join(pump, pump.Find("Head.1/Bolt.1"));
  });
  const std::string before = Describe(plant);
  plant.Save(folder);
  const KIVUnicodeString plantFile = plant.Path(), lineFile = line.Path();
  CloseAllDocuments();

  (void)TestAssembly::Open(lineFile);
  // The line is open while the head gets its own document, but the plant is not. The plant has to
  // find its way through a line that has seen the change.
  const TestAssembly below = TestAssembly::Open(folder.File("Pump.KIVProduct"));
  application.Do([&] {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(below.Find("Head.1"))->Externalize(root));
  });
  EXPECT_EQ(Describe(TestAssembly::Open(plantFile)), before);
}

TEST_F(JointsAbove, LeadIntoTheirOwnFolderWhenItWasCopiedAlsoWhileTheOriginalIsOpen) {
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1")); });
  plant.Save(folder);
  const TemporaryFolder copied;
  std::filesystem::copy(folder.Path(), copied.Path());

  const TestAssembly copy = TestAssembly::Open(copied.File("Plant.KIVProduct"));
  EXPECT_EQ(Describe(copy), Describe(plant));
  const KIVIConnection_var joint(ConnectionsOf(copy.Root())[1]);
  const KIVIConnector_var end(TakeList(joint->ListConnectors(nullptr))[1]);
  // Describe names no files, so it would be the same if the copied joint led to the original bolt.
  // The storage name tells the two folders apart.
  EXPECT_EQ(end->GiveReferenceObject()->GetDocument()->StorageName(), copied.File("Bolt.KIVPart"));
}

TEST_F(JointsAbove, TakeACopiedPartFileForAVariantOnceItHasANumberOfItsOwn) {
  plant.Save(folder);
  std::filesystem::copy(folder.Path() / "Bolt.KIVPart", folder.Path() / "Screw.KIVPart");
  const TestAssembly screw = TestAssembly::Open(folder.File("Screw.KIVPart"));
  KIVIAProduct_var variant;
  const auto insert = [&] {
    return KIVIAProducts_var(pump.Root())
        ->AddComponent(KIVIAProduct_var(screw.Root()), variant.Out());
  };
  // The copied file still has the bolt's part number, so adding it fails. The same call succeeds
  // once the number is changed.
  EXPECT_EQ(ErrorKeyOf(insert()), "ProductERR_34");
  screw.Root()->SetPartNumber("Screw");
  application.Do([&] { Must(insert()); });
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Screw.1")); });

  const std::string before = Describe(plant);
  plant.Reopen(folder);
  EXPECT_EQ(Describe(plant), before);
  for (const char* part : {"Bolt", "Screw"}) {
    const KIVIProduct_var component = plant.Find(std::string("Line.1/Pump.1/") + part + ".1");
    EXPECT_EQ(PrdReferenceDocumentOf(component)->StorageName(),
              folder.File(std::string(part) + ".KIVPart"));
  }
}

TEST_F(JointsAbove, LeadBackWhenAnExchangeTwoLevelsBelowIsUndone) {
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Head.1/Bolt.1")); });
  WriteNote(line.Find("Pump.1/Head.1/Bolt.1"));
  WriteNote(pump.Find("Head.1/Bolt.1"));
  const std::string before = Describe(plant);
  // The joint is at the bolt inside the head, while the replacement names the pump's own "Bolt.1".
  // Only -1 reaches the bolt in the head as well.
  ReplaceTheBoltUnseen(SaveVersion(bolt, folder), /*everywhere*/ -1);
  EXPECT_EQ(Describe(plant), before);
  pump.Undo();
  EXPECT_EQ(Describe(plant), before);
}

TEST_F(JointsAbove, KeepAConnectorOfThePumpThatNothingElseUsesAnyMore) {
  application.Do([&] { Join(pump, pump.Find("Bolt.1")); });
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1")); });  // at the pump's one
  // With the pump's joint gone, its connector is held by the plant's joint alone, and the plant is
  // closed during the replacement. The pump has to keep the connector without seeing who needs it.
  application.Do([&] {
    KIVIPrdDiscipline_var(pump.Root()->GetDiscipline("ASMGEOMETRY", false))
        ->RemoveConnection(ConnectionsOf(pump.Root())[1]);
  });
  const std::string before = Describe(plant);
  ReplaceTheBoltUnseen(SaveVersion(bolt, folder));
  EXPECT_EQ(Describe(plant), before);
}

TEST_F(JointsAbove, LeaveOneConnectorInThePumpHoweverOftenTheBoltIsCutAndPasted) {
  application.Do([&] { Join(pump, pump.Find("Bolt.1")); });
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1")); });  // at the pump's one
  const auto countAfterMoves = [&] {
    for (int i = 0; i < 2; ++i) CutAndPasteTheBolt();
    return TakeList(GetConnectorsFromProduct(pump.Find("Bolt.1"))).Size();
  };
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(bolt.Document())[1];
  bolt.Root()->AddConnector(KIVShapeServices::FindElement(box, "Face.2"), nullptr);
  // The two are the bolt's own connector and the pump's on the same face. Another one left by a
  // move would make it 3 or more.
  EXPECT_EQ(countAfterMoves(), 2) << "with the one of the bolt itself";
  application.Do([&] { Must(KIVIPrdGhost_var(pump.Find("Bolt.1"))->Deactivate()); });
  EXPECT_EQ(countAfterMoves(), 2) << "while it is switched off";
  EXPECT_EQ(TakeList(GetConnectorsFromProduct(plant.Find("Line.1/Pump.1/Bolt.1"))).Size(), 2);

  const TestPart nut("Nut");
  nut.Save(folder);
  plant.Save(folder);
  // With its file removed, the bolt can't be loaded when the pump is reopened. The nut has no box,
  // so it offers no face to move to; the bolt's own connector goes with it, which leaves 2 - 1 =
  // 1.
  std::filesystem::remove(KIVToPath(bolt.Path()));
  ReplaceTheBoltUnseen(nut.Path());
  EXPECT_EQ(countAfterMoves(), 1) << "on a face of the lost bolt";
  EXPECT_EQ(TakeList(GetConnectorsFromProduct(plant.Find("Line.1/Pump.1/Bolt.1"))).Size(), 1);
}

TEST_F(JointsAbove, StayWhenTwoConnectorsOfThePumpLieOnOneFace) {
  for (const char* const face : {"Face.2", "Face.3"}) {
    application.Do([&] { Join(pump, pump.Find("Bolt.1"), face); });
    application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1"), face); });
  }
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(bolt.Document())[1];
  // The list counts from 1, so this is the connector on "Face.3". Once moved to "Face.2", the face
  // alone no longer tells which connector a joint of the plant means.
  const KIVIConnector_var second = TakeList(GetConnectorsFromProduct(pump.Find("Bolt.1")))[2];
  application.Do(
      [&] { second->SetConnectorElement(KIVShapeServices::FindElement(box, "Face.2")); });
  const std::string before = Describe(plant);
  plant.Save(folder);
  const KIVUnicodeString plantFile = plant.Path(), pumpFile = pump.Path();
  CloseAllDocuments();
  (void)TestAssembly::Open(pumpFile);
  CutAndPasteTheBolt();
  EXPECT_EQ(Describe(TestAssembly::Open(plantFile)), before);
  ReplaceTheBoltUnseen(SaveVersion(bolt, folder));
  EXPECT_EQ(Describe(plant), before);
}

TEST_F(JointsAbove, LeaveTheFaceOfAPartThatSomethingElseReplacedWhileTheyWereClosed) {
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(bolt.Document())[1];
  nut.Root()->AddConnector(KIVShapeServices::FindElement(box, "Face.1"), nullptr);  // made to fit
  const TestAssembly clamp("Clamp");
  clamp.Add(clamp.Root(), nut);
  clamp.Save(folder);
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1")); });
  const std::string before = Describe(plant);
  for (const KIVUnicodeString& successor : {nut.Path(), clamp.Path()}) {
    SCOPED_TRACE(successor);
    ReplaceTheBoltUnseen(successor);  // the head still holds a bolt
    // The joint is still listed for its place, but without a face, although the head has a bolt
    // with a face of that name. After the undo the second successor starts from the bolt again.
    EXPECT_THAT(Describe(plant),
                testing::StartsWith("joined: Plant/Line.1/Pump.1/Bolt.1 on nothing"));
    pump.Undo();
    EXPECT_EQ(Describe(plant), before);
  }
}

TEST_F(JointsAbove, SeeAFaceBelowTheirComponentOnlyWhileItsPartIsThere) {
  const TestAssembly clamp("Clamp");
  application.Do([&] { Join(plant, plant.Find("Line.1/Pump.1/Bolt.1")); });
  application.Do([&] {
    KIVIProduct_var successor;
    ASSERT_TRUE(pump.Root()->ReplaceProduct(pump.Find("Bolt.1"), clamp.Root(), successor));
  });
  const auto expectFace = [&](bool isSeen) {
    EXPECT_EQ(Describe(plant).find("on Face.2") != std::string::npos, isSeen) << Describe(plant);
  };
  // The clamp is still empty, so there is no face for the joint. It comes back once a bolt stands
  // inside the clamp, one level below the joined component.
  expectFace(false);
  KIVIProduct_var inner;
  application.Do([&] { inner = clamp.Add(clamp.Root(), bolt); });
  expectFace(true);
  application.Do([&] {  // the same component, of another part
    ASSERT_TRUE(clamp.Root()->ReplaceProduct(inner, TestPart("Nut").Root(), inner));
  });
  expectFace(false);
  // The first undo takes the nut out and the bolt is seen again; the second takes the bolt out and
  // leaves the clamp empty.
  clamp.Undo();
  expectFace(true);
  clamp.Undo();
  expectFace(false);
}

TEST_F(JointsAbove, AreBackWhenAReplacementThatTheyHaveSeenIsNeverSaved) {
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  nut.Save(folder);
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(bolt.Document())[1];
  (void)KIVIPrdObjectPublisher_var(bolt.Root())
      ->Publish("Seat",
                bolt.Root()->AddConnector(KIVShapeServices::FindElement(box, "Face.4"), nullptr));
  for (const char* const path : {"Pump.1/Bolt.1", "Pump.1/Head.1/Bolt.1"}) {
    Join(line, line.Find(path));
    Join(plant, plant.Find(std::string("Line.1/") + path));  // at the connector of the line
    Join(plant, plant.Find(std::string("Line.1/") + path), "Face.3");
    Join(plant, plant.Find(std::string("Line.1/") + path), "Face.4");  // at its public name
  }
  plant.Save(folder);
  const KIVUnicodeString file = plant.Path();
  const std::string before = Describe(plant);
  enum Turn { IsReconciled, IsExchanged, IsSaved };
  // IsSaved has to be last, because it writes the exchange into the pump's file from which the
  // other turns start.
  for (const Turn turn : {IsReconciled, IsExchanged, IsSaved}) {
    SCOPED_TRACE(turn);
    const TestAssembly other = TestAssembly::Open(nut.Path());
    for (const char* const name : {"Bolt.1", "Head.1"}) {
      application.Do([&] {
        const KIVIProduct_var component = pump.Find(name);
        // Handing in the component itself keeps it and changes its part; null lets a new component
        // take its place.
        KIVIProduct_var successor = turn == IsReconciled ? component : nullptr;
        ASSERT_TRUE(pump.Root()->ReplaceProduct(component, other.Root(), successor));
      });
    }
    const std::string after = Describe(plant);
    // Plant and line are saved after they have seen the nut, but the pump is saved in the last
    // turn only. In the others the pump's file still has the bolt and the head, and the joints
    // have to find them again.
    for (const auto& above : {plant, line}) Must(KIVDocumentServices::Save(above.Document()));
    if (turn == IsSaved) Must(KIVDocumentServices::Save(pump.Document()));
    CloseAllDocuments();
    EXPECT_EQ(Describe(TestAssembly::Open(file)), turn == IsSaved ? after : before);
  }
}

}  // namespace
