// What stands below a node, and that a tree keeps up with its assembly.

#include <random>

#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/exchange/KIVWBSServices.h"
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "product/events/KIVPrdServicesUI.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/tree/PrdNavigateProviders.h"
#include "product/tree/tests/ShownTree.h"
#include "product/view/KIVPrdTreeVisuModesServices.h"

/// Another application's provider: a note below every object, and an entry that no tree can show.
class TestNotes final : public KIVINavigateProvider, public KIVINavigateObject {
  KIV_CLASS(TestNotes)

 public:
  // Fills the list and still returns a failure. The tests expect the note to be shown all the
  // same, and the null and the path element to be left out. Detach hands over a counted reference,
  // which the receiver has to release.
  HRESULT GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown** list) override {
    (*list)->Append(KIVBaseUnknown_var(this).Detach());
    (*list)->Append(nullptr);
    (*list)->Append(new KIVPathElement);
    // Raised after the entries were appended, so that the receiver has something to release.
    if (raises) KIVInputError("broken", "test").raise();
    return E_FAIL;
  }

  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{"Note"};
  }
  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }

  bool raises = false;
};

KIV_DEFINE_CLASS(TestNotes, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, TestNotes)
KIV_TIE(KIVINavigateObject, TestNotes)

/// Another application's container, which shows all its members.
class TestApplicationNode final : public KIVINavigateObject {
  KIV_CLASS(TestApplicationNode)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    // The type name serves as text, so a test can tell the containers apart.
    return new KIVListValKIVUnicodeString{GetImpl()->IsA()};
  }
  KIVListValKIVBaseUnknown_var* GetChildren() override {
    return NewListOrNull(KIVIContainer_var(this)->ListMembersHere("KIVINavigateObject"));
  }
};

// One class serves three container types, so differences between them in a test come from the tree
// and not from here.
KIV_DEFINE_CLASS(TestApplicationNode, KIVBaseUnknown, KIVCodeExtension, "Piping", "Wiring",
                 "PDMLogCont")
KIV_TIE(KIVINavigateObject, TestApplicationNode)

/// Answers the questions of the tree filter. The answers depend on the instance name of the
/// product.
class TestFilterStatus final : public KIVIPrdTreeVisuModes {
  KIV_CLASS(TestFilterStatus)

 public:
  HRESULT GetStatus(unsigned char& status) override {
    // The status is set even when the call fails: "Open.1" gives 1, and "Unknown.1" gives 0
    // together with E_FAIL.
    status = NameOf(this) == "Open.1";
    return NameOf(this) == "Unknown.1" ? E_FAIL : S_OK;
  }
  unsigned char IsInFilter() override { return !NameOf(this).starts_with("Pump"); }
};

KIV_DEFINE_CLASS(TestFilterStatus, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdTreeVisuModes, TestFilterStatus)

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The settings repository with the options TreeProductsNode, TreeParm and TreeRel. In these tests
// the value 0 turns such a node on.
constexpr char kOptions[] = "RerudovAridezudu";

// The base PumpLine is complete before `shape` is initialised, so the box already has its text.
struct Children : testing::Test, PumpLine {
  const std::string shape = TextOf(box);
};

// Tests that build a tree with depth -1 need this on, because the nodes otherwise reduce an
// unlimited depth to 0.
void SetAutomaticExpand(bool on) {
  KIVICafTreeSettingAtt_var options;
  Must(GetKIVCafTreeSettingCtrl(IID_KIVICafTreeSettingAtt, options.OutVoid()));
  Must(options->SetAutomaticExpand(on));
}

TEST_F(Children, AreTheComponentsOrOneNodeThatGroupsThem) {
  // Adds a second pump and deactivates it. It stays in the list as Pump.2 but shows no children of
  // its own.
  Must(KIVIPrdGhost_var(line.Add(line.Root(), pump))->Deactivate());
  EXPECT_THAT(TextsBelow(line.Root()), ElementsAre("Pump (Pump.1)", "Pump (Pump.2)"));
  EXPECT_THAT(TextsBelow(line.Find("Pump.2")), IsEmpty());
  EXPECT_THAT(TextsBelow(line.Find("Pump.1/Bolt.1")), ElementsAre(shape));

  Store(kOptions, "TreeProductsNode", 0);
  // Depth 2 reaches the root, the group and the components. In the print "-" marks an expanded
  // node, "+" one that can be expanded, and "." a leaf.
  EXPECT_EQ(TreeOf(line.Root(), 2),
            "- Line [I_PRDProduct I_PRDGearsMask(0,0)]\n"
            "  - Products\n"
            "    + Pump (Pump.1) [I_PRDProduct I_PRDGearsMask(0,0)]\n"
            "    . Pump (Pump.2) [I_PRDProduct I_PRDGearsMask(0,0) I_MaskInactive(0,0)]\n");
  // The option groups components, so the shape of a part still stands directly below it.
  EXPECT_THAT(TextsBelow(pump.Find("Bolt.1")), ElementsAre(shape));

  // Asks for the same mode twice, and the test expects a single group afterwards. One call with -1
  // is then expected to take the children away, however often 1 was given.
  for (const int mode : {1, 1}) KIVNavigServices::ManageNavigateProviders(line.Document(), mode);
  EXPECT_THAT(TextsBelow(line.Root()), ElementsAre("Products"));
  KIVNavigServices::ManageNavigateProviders(line.Document(), -1);
  EXPECT_THAT(TextsBelow(line.Root()), IsEmpty());
}

TEST_F(Children, FollowTheUsersOptionsAndOrder) {
  const KIVICkeParmFactory_var factory(pump.Container());
  const KIVIDescendants_var root(pump.Root());
  root->InsertChild(factory->CreateParameterSet("Parameters"), 1);
  root->InsertChild(factory->CreateRelationSet("Relations"), 2);
  const KIVIProduct_var shown = line.Find("Pump.1");
  // Both sets exist by now but stay hidden until their options are stored below.
  EXPECT_THAT(TextsBelow(shown), ElementsAre("Bolt (Bolt.1)"));
  Store(kOptions, "TreeParm", 0);
  Store(kOptions, "TreeRel", 0);
  Store("TreeCustomize", "sizeeditorMultiList", 0);  // back to the default order
  KIVPrdSettings::ChangeOrder(1);
  EXPECT_THAT(TextsBelow(shown), ElementsAre("Bolt (Bolt.1)", "Parameters", "Relations"));
  // The sets belong to the pump, so the line above it does not list them.
  EXPECT_THAT(TextsBelow(line.Root()), ElementsAre("Pump (Pump.1)"));

  const KIVUnicodeString order[] = {"KIVPrdRelationsProvider", "KIVPrdParametersProvider",
                                    "KIVProductsNodeProvider", "KIVPrdRepsNavigProvider",
                                    "KIVPrdMaterialProvider",  "KIVPrdPublicProvider",
                                    "KIVPrdTemplatesProvider"};
  // Paired with `order` by position. Parameters has state 0 and disappears although TreeParm is
  // still on; Relations is first in the order and so comes before the bolt. The other names have
  // nothing to show in this assembly.
  const int states[] = {1, 0, 2, 2, 1, 2, 3};
  KIVSettingRepository* const settings = KIVSettingRepository::GetRepository("TreeCustomize");
  settings->StoreSetting("editorMultiList", order, 7);
  settings->StoreSetting("editorMultiListActivation", states, 7);
  // The size has to match the length of the two arrays stored above.
  Store("TreeCustomize", "sizeeditorMultiList", 7);
  KIVPrdSettings::ChangeOrder(1);
  EXPECT_THAT(TextsBelow(shown), ElementsAre("Relations", "Bolt (Bolt.1)"));
}

TEST_F(Children, ThatHoldParametersComeAndGoWithEveryStep) {
  Store(kOptions, "TreeParm", 0);
  Store("TreeCustomize", "sizeeditorMultiList", 0);
  KIVPrdSettings::ChangeOrder(1);
  Must(KIVPrdServicesUI::AddRootVisualizedProduct(line.Root()));
  KIVNavigBox tree;
  tree.GetController()->SetDepth(2);
  tree.AddRoot(line.Root());
  // The print before the change is the measure for the undo and for the removal.
  const KIVUnicodeString without = tree.Print();

  const KIVIParmPublisher_var publisher(pump.Root());
  const KIVISpecObject_var set =
      KIVICkeParmFactory_var(pump.Container())->CreateParameterSet("Parameters");
  // Do makes the change one step, so that a single Undo takes it back.
  application.Do([&] { publisher->Append(set); });
  const KIVUnicodeString with = tree.Print();
  EXPECT_THAT(with.ConvertToChar(), HasSubstr(". Parameters"));
  pump.Undo();
  EXPECT_EQ(tree.Print(), without);
  pump.Redo();
  // Redo has restored the set, so there is something to remove. The Undo below then reverses the
  // removal and not the first insertion.
  application.Do([&] { publisher->RemoveChild(set); });
  EXPECT_EQ(tree.Print(), without);
  pump.Undo();
  EXPECT_EQ(tree.Print(), with);
}

TEST_F(Children, OfAnotherProgramAppearInTheAssembliesAboveItsDocument) {
  const auto notes = KIVNew<TestNotes>();
  Register(pump, IID_KIVINavigateProvider, notes);
  // Counted after the registration, so the reference that the registration holds is included.
  const unsigned references = notes->GetReferenceCount();
  EXPECT_THAT(TextsBelow(pump.Root()), ElementsAre("Bolt (Bolt.1)", "Note"));
  EXPECT_THAT(TextsBelow(line.Root()), ElementsAre("Pump (Pump.1)", "Note"));
  // The connection lies in the line's container, so the note reaches it through the document of
  // the line, which points at the pump's.
  EXPECT_THAT(TextsBelow(KIVOsmSUHandler("PRDCONNECTION", "", "ProductModel.feat")
                             .Instanciate("Weld", line.Container())),
              ElementsAre("Note"));
  // Three listings have handed out the note by now; an equal count shows that they released what
  // they got.
  EXPECT_EQ(notes->GetReferenceCount(), references);

  // The bolt was designed in the context of the pump, so its document points at the pump's. But a
  // part takes no providers from other documents.
  int index = 0;
  Must(bolt.Root()->AddContext(pump.Find("Bolt.1"), index));
  // Registers the provider again now that the bolt's document points at the pump's, since
  // registering is what passes a provider on to the pointing documents.
  Must(KIVIProviders_var(pump.Document())->RemoveProvider(IID_KIVINavigateProvider, notes));
  Register(pump, IID_KIVINavigateProvider, notes);
  EXPECT_THAT(TextsBelow(bolt.Root()), IsEmpty());
}

TEST_F(Children, OfAProviderThatRaisesAnErrorAreLeftOutAndReleased) {
  const auto notes = KIVNew<TestNotes>();
  notes->raises = true;
  Register(line, IID_KIVINavigateProvider, notes);
  const unsigned long references = notes->GetReferenceCount();
  // The component stays although the provider failed: an error costs that provider's own entries
  // and no others.
  EXPECT_THAT(TextsBelow(line.Root()), ElementsAre("Pump (Pump.1)"));
  EXPECT_EQ(notes->GetReferenceCount(), references);
}

TEST(UnorderedTree, AsksTheBuiltInProvidersAndThenTheRegisteredOnesBackwards) {
  // Declared before the assembly, so that the documents are made while the variable is set.
  const ScopedEnv unordered("OrderingTree", "1");
  const PumpLine m;
  // Gives the bolt a "Publications" node. It was there before the note is registered, so the
  // reverse order puts "Note" ahead of it.
  m.Publish("Head", "Face.1");
  Register(m.pump, IID_KIVINavigateProvider, KIVNew<TestNotes>());
  EXPECT_THAT(TextsBelow(m.line.Root()), ElementsAre("Pump (Pump.1)", "Note"));
  EXPECT_THAT(TextsBelow(m.pump.Find("Bolt.1")),
              ElementsAre(TextOf(m.box), "Note", "Publications"));
}

TEST(RepresentationNodes, StandAboveOrBesideTheShapesAndFollowThem) {
  for (const std::string flag : {"VIEW_SHAPES_IN_PRODUCT_TREE", "PS_ShowRepNodes"}) {
    {
      // The inner block ends the life of the flag, the assembly and the tree before the session is
      // reset for the next flag.
      const ScopedEnv on(flag.c_str(), "1");
      PumpLine m;
      KIVNavigBox tree;
      tree.AddRoot(m.pump.Find("Bolt.1"));
      // Brings the tree up to date before the change, so the prints below show whether it follows
      // and not how it was first built.
      tree.Update();
      const KIVISpecObject_var envelope = TestPart("Envelope").AddBox(2, 2, 2);
      const KIVIProductRep_var shapes(m.bolt.Root());
      ASSERT_EQ(m.bolt.Root()->AddShapeRepresentation(KIVILinkableObject_var(envelope), "Big"), 1);
      EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr(" Big ")) << flag;
      // Renamed as a step of its own, so that Undo brings back "Big" and leaves the new
      // representation in place.
      m.application.Do([&] { Must(shapes->Rename("Big", "Rough")); });
      EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr(" Rough "));
      m.bolt.Undo();
      EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr(" Big "));
      m.bolt.Redo();
      const KIVINavigateObject_var shown = m.pump.Find("Bolt.1");
      const auto children = TakeList(shown->GetChildren());
      // Both flags give two children, but of different kinds: a node for the default shape or that
      // shape itself, followed by the node "Rough".
      ASSERT_EQ(children.Size(), 2) << flag;
      EXPECT_EQ(TextOf(children[2]), "Rough");
      const bool isBeside = flag == "PS_ShowRepNodes";
      EXPECT_EQ(children[1] == m.box, isBeside);
      // Beside its shape a representation node is a leaf, so 0 texts are expected; above its shape
      // it has that one child.
      EXPECT_EQ(TextsBelow(children[2]).size(), isBeside ? 0u : 1u);
    }
    KIVResetSession();
  }
}

TEST_F(Children, PassTheTreeFilterWhileItIsOffered) {
  using Filter = KIVPrdTreeVisuModesServices;
  // These components have no file of their own, so their names alone decide what TestFilterStatus
  // answers for them.
  for (const char* name : {"Open", "Closed", "Unknown"}) line.Add(line.Root(), name);
  Lose(pump);
  const auto initials = [&] {
    // The first letters stand for the components in tree order: Pump, Open, Closed and Unknown
    // make "POCU".
    std::string letters;
    for (const std::string& text : TextsBelow(line.Root())) letters += text[0];
    return letters;
  };
  Filter::SetPrefSettingForTreeVisuModes("Resolved_nodes");
  // The criterion is already set, but the filter is not offered yet, so nothing is hidden.
  EXPECT_EQ(initials(), "POCU");
  EXPECT_FALSE(Filter::HideBrokenLinksPanel());

  Filter::SetCommandHeaderVisibility(1);
  // Pump has lost its file and Unknown fails to give a status. Both appear with the criterion for
  // broken nodes, and neither with the two before it. A criterion that is not known hides nothing.
  const struct {
    const char *criterion, *shown;
    bool repeats, hidesPanel;
  } cases[] = {
      {"Resolved_nodes", "O", true, true},
      {"Resolved_and_non_opened_nodes", "OC", false, true},
      {"Resolved_and_broken_nodes", "POU", false, false},
      {"anything else", "POCU", false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.criterion);
    Filter::SetPrefSettingForTreeVisuModes(c.criterion);
    EXPECT_EQ(initials(), c.shown);
    EXPECT_EQ(Filter::IsRepeating(), c.repeats);
    EXPECT_EQ(Filter::HideBrokenLinksPanel(), c.hidesPanel);
  }
}

TEST_F(Children, AreHiddenByASceneOrAWorkBreakdown) {
  line.Add(line.Root(), pump);
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
  Must(scene->SetProductVisible(line.Find("Pump.1"), 0));
  // Compares the objects and not their texts, which makes sure that the second instance is the one
  // that remains.
  EXPECT_THAT(TakeList(KIVINavigateObject_var(line.Root())->GetChildren()),
              ElementsAre(line.Find("Pump.2")));

  KIVWBSServices::SetWBSNavigMode(WBS_NO_PRODUCTS);
  EXPECT_THAT(TextsBelow(line.Root()), IsEmpty());
  // The mode empties the level below the line, while the pump still lists its bolt.
  EXPECT_EQ(TextsBelow(line.Find("Pump.2")).size(), 1u);
}

TEST_F(Children, OfADatabaseProductAreTheActiveOnes) {
  const KIVIProduct_var kit =
      KIVIAsmPiecesFactory_var(line.Container())
          ->CreateReferenceProduct(
              "Kit", 0, KIVOsmSUHandler("DATABASEPRODUCT", "", "ProductModel.feat").RetrieveSU());
  line.Add(kit, bolt);
  line.Add(kit, bolt);
  // Goes through KIVIPrdActivation and not through Deactivate of KIVIPrdGhost, which in the first
  // test leaves a component in the list.
  Must(KIVIPrdActivation_var(FindBelow(kit, "Bolt.1"))->SetInactive());
  EXPECT_THAT(TextsBelow(kit), ElementsAre("Bolt (Bolt.2)"));
}

TEST_F(Children, OfTheApplicationsNodeAreTheContainersWithSomethingToShow) {
  const KIVIContainer_var applications = line.Document()->GetCompoundContainer();
  // Without application containers the node is a leaf and has no icon, so the line has no
  // brackets.
  EXPECT_EQ(TreeOf(applications, 1), ". Applications\n");
  for (const std::string type : {"PDMLogCont", "Wiring", "Piping"}) {
    const KIVIContainer_var container =
        KIVCreateApplicativeContainer(line.Document(), type.c_str(), "KIVFeatCont", type);
    KIVISpecObject_var member;
    // Wiring stays empty and is left out for that reason. PDMLogCont gets a member and is still
    // left out, so the type decides there. Piping alone remains.
    if (type != "Wiring") Must(KIVShapeServices::MakeShape(container, "Pipe", member));
  }
  EXPECT_THAT(TextsBelow(applications), ElementsAre("Piping"));
}

TEST_F(Children, ExpandWithoutLimitOnlyWhenTheUserAsksForIt) {
  const auto expanded = [&] {
    KIVNavigBox tree;
    // A depth of -1 means no limit. A new box is made for each call, so that the second call does
    // not see nodes opened by the first.
    tree.GetController()->SetDepth(-1);
    tree.AddRoot(line.Root());
    // Looks at the lowest component: it has child nodes in the box only if expansion went through
    // the levels above it.
    return tree.FindNode({"Line", "Pump (Pump.1)", "Bolt (Bolt.1)"}).GetSize() > 0;
  };
  EXPECT_FALSE(expanded());
  SetAutomaticExpand(true);
  EXPECT_TRUE(expanded());
}

TEST_F(Children, EndInAStructureThatAnOlderFileMadeContainItself) {
  line.Save(folder);
  // Keeps the text of the file in which the line still contains the pump.
  const std::string older = folder.Read("Line.KIVProduct");
  // The pump has to leave the line before the line can go into the pump. Writing the older file
  // back then closes the loop Line > Pump > Line on disk.
  TestAssembly::Remove(line.Find("Pump.1"));
  pump.Add(pump.Root(), line);
  pump.Save(folder);
  CloseAllDocuments();
  folder.Write("Line.KIVProduct", older);
  TestAssembly::Open(line.Path());
  SetAutomaticExpand(true);
  // Runs without and with the group, since the two settings list components along different ways.
  // That the calls return at all is part of the check.
  for (const int groups : {1, 0}) {
    Store(kOptions, "TreeProductsNode", groups);
    EXPECT_THAT(TreeOf(line.Root(), 2), HasSubstr("Line (Line.1)"));
  }
}

TEST_F(Children, AreListedWithoutLoadingADocument) {
  KIVDocument* shapes = nullptr;
  Must(KIVDocumentServices::New("KIVShape", shapes, "Skin.KIVShape"));
  KIVISpecObject_var skin;
  Must(KIVShapeServices::MakeShape(KIVIContainer_var(shapes->GetRootContainer("KIVIContainer")),
                                   "Skin", skin));
  ASSERT_EQ(pump.Root()->AddShapeRepresentation(KIVILinkableObject_var(skin), "Default"), 1);
  line.Save(folder);
  // Copied now, because the document is closed on the next line.
  const KIVUnicodeString path = shapes->StorageName();
  CloseAllDocuments();
  {
    // Ends with the block, so that opening brings in the pump alone, while the listing below runs
    // without this protection and has to avoid loading by itself.
    const KIVNoLoadScope alone;
    TestAssembly::Open(pump.Path());
  }

  EXPECT_EQ(TakeList(KIVINavigateObject_var(pump.Root())->GetChildren()).Size(), 1);
  // Still the pump alone, so asking for the children has opened nothing.
  EXPECT_EQ(KIVSession::GetPtrSession()->GetDocuments().Size(), 1);
  // Building a tree, unlike the bare listing above, shows the shape by its name.
  EXPECT_THAT(TreeOf(pump.Root(), 1), HasSubstr(" Skin "));

  Store("NodeCustomize", "PrdRefDisplay", 0);
  Store("NodeCustomize", "PrdRefFormat", KIVUnicodeString("#SN#|#EN#|#SD#|#SC#"));
  // The separators in the stored format keep the four parts apart, so a wrong one can be seen in
  // the message.
  EXPECT_EQ(TextOf(pump.Root()), ("Default|File|Skin.KIVShape|" + path).ConvertToChar());
}

TEST_F(Children, OfAPartInTheCacheAreLoadedByItsExpansionAlone) {
  line.Save(folder);
  // The identifier is taken while the part is open, since the cache setting below needs it after
  // the documents are closed.
  const KIVIDocId_var file = bolt.Document()->GetDocId();
  CloseAllDocuments();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  KIVListValKIVBaseUnknown_var files{file};
  Must(KIVPrdSettings::GetVisualizationMode()->Activate(files));
  TestAssembly::Open(pump.Path());

  KIVNavigBox tree;
  tree.AddRoot(pump.Root());
  // While the part is not loaded, its node shows the instance and the file in place of the part
  // number, and it can be expanded already.
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("+ Bolt.1 [Bolt.KIVPart] "));
  // Printing the tree must not have loaded the part; the explicit expansion below does.
  EXPECT_EQ(bolt.Document(), nullptr);
  Must(tree.Expand(tree.FindNode({"Pump", "Bolt.1 [Bolt.KIVPart]"})));
  EXPECT_NE(bolt.Document(), nullptr);
  EXPECT_THAT(tree.Print().ConvertToChar(), HasSubstr("+ " + shape));
}

/// Does random commands on a line, and undoes or redoes some of them.
class Editing : public PumpLine {
 public:
  // The second pump gives the line two occurrences of one document, so that a change inside the
  // pump has to appear in two places.
  explicit Editing(unsigned seed) : m_random(seed) { line.Add(line.Root(), pump); }

  void Step() {
    const KIVIProduct_var product = AnyOccurrence();
    const KIVUnicodeString name = "N" + std::to_string(++m_names);
    // Of 16 numbers, 0 to 10 edit, 11 to 14 undo and 15 redoes. Undoing more often than redoing
    // leaves steps for the redo to find.
    const unsigned command = Below(16);
    history += std::to_string(command) + " on " + NameOf(product);
    // Writes the way up to the root, because two occurrences can have the same instance name.
    for (auto up = product; (up = up->GetFatherProduct());) history += " in " + NameOf(up);
    history += "\n";
    if (command < 11) return application.Do([&] { Edit(command, product, name); });
    const HRESULT result = command < 15 ? line.Document()->Undo() : line.Document()->Redo();
    Must(result);
    // Adds 1 for S_OK alone, so another success code does not count as a replay.
    replays += result == S_OK;
  }

  std::string history;
  int replays = 0;

 private:
  // At most one branch fits a command. If its condition fails, as when the root is to be removed,
  // the step changes nothing, and the comparison still runs.
  void Edit(unsigned command, const KIVIProduct_var& product, const KIVUnicodeString& name) {
    const bool isComponent = product != line.Root(), isPart = KIVPrdIsAProductFromKIVPart(product);
    const KIVIPrdGhost_var ghost(product);
    const KIVIBlockMovable_var block(product);
    const KIVIPrdObjectPublisher_var publisher(bolt.Root());
    if (command == 0 && !isPart) line.Add(product, bolt);
    if (command == 1 && !isPart) line.Add(product, name);
    if (command == 2 && isComponent) line.Remove(product);
    if (command == 3 && isComponent) {
      // The product can be a copy inside a deeper occurrence, so the name is set on the instance
      // that this service gives for it.
      const KIVIPrdHandleImpactsOnInstance_var stored =
          KIVPrdPrivateServices::PrdGiveFirstInstance(product);
      Must(stored->RenameInstance(name));
    }
    if (command == 4) product->SetPartNumber(name);
    if (command == 5 && isComponent) {
      Must(ghost->IsActive() ? ghost->Deactivate() : ghost->Activate());
    }
    if (command == 6 && isComponent) {
      block->IsSoft() ? block->MakeRigidAssembly(nullptr) : block->MakeSoftAssembly(nullptr);
    }
    if (command == 7 && !publisher->Unpublish("Head")) Publish("Head", "Face.1");
    if (command == 8) publisher->RenamePublication("Head", name);
    if (command == 9) publisher->UnsetPublication("Head");
    // Looked up by name at each step, since earlier commands can have removed or renamed the bolt.
    // Without one, command 10 does nothing.
    if (const KIVIProduct_var inner = FindBelow(pump.Root(), "Bolt.1"); inner && command == 10) {
      KIVIPrdObjectPublisher_var(pump.Root())->Publish(name, PublicationOf(inner, "Head"));
    }
  }

  // `count` must not be 0. The remainder is used because the standard fixes the output of mt19937
  // but not that of its distributions, so a seed gives the same commands on each platform.
  unsigned Below(std::size_t count) { return m_random() % count; }

  KIVIProduct_var AnyOccurrence() {
    // The root is put in first, so there is something to choose even after the components were
    // removed.
    KIVListValKIVBaseUnknown_var all{line.Root()};
    KIVListValKIVBaseUnknown_var* list = &all;
    Must(KIVIPrdGhost_var(line.Root())->ListAllChildren(1, "KIVIProduct", list));
    // Lists count from 1: with 5 entries Below gives 0 to 4, and the index runs from 1 to 5.
    return all[1 + Below(all.size())];
  }

  std::mt19937 m_random;
  int m_names = 0;
};

TEST(TreeKeptUp, EqualsTheTreeBuiltAfresh) {
  int replays = 0;
  // Stops at the first failing seed, whose number and history are then in the message.
  for (unsigned seed = 0; seed < 40 && !HasFailure(); ++seed) {
    {
      SetAutomaticExpand(true);
      // Together with the test of seed % 4 below, four seeds in a row cover the group on and off,
      // both shown and not shown.
      Store(kOptions, "TreeProductsNode", int(seed % 2));
      Editing machine(seed);
      if (seed % 4 < 2) {  // shown, as in a window
        Must(KIVPrdServicesUI::AddRootVisualizedProduct(machine.line.Root()));
        KIVIProductInSession_var(machine.line.Root())->ConnectAndVisualize(nullptr, 0, 0);
      }
      KIVNavigBox tree;
      tree.GetController()->SetDepth(-1);
      tree.AddRoot(machine.line.Root());
      // Builds the nodes before the first command, so that later prints depend on the updates.
      tree.Update();
      for (int step = 0; step < 25 && !HasFailure(); ++step) {
        machine.Step();
        const std::string keptUp = tree.Print().ConvertToChar();
        // The same depth is used for both trees, so they can differ only through an update that
        // was missed or made in excess.
        EXPECT_EQ(keptUp, TreeOf(machine.line.Root(), -1)) << seed << "\n" << machine.history;
      }
      replays += machine.replays;
    }
    KIVResetSession();
  }
  // 40 seeds with 25 steps make 1000 commands, of which about 5 in 16, or 312, are undo or redo.
  // The limit leaves room for those that find nothing to replay.
  EXPECT_GT(replays, 100) << "too few steps were undone for the comparison to tell";
}

TEST(TreeKeptUp, FollowsDocumentsThatLeaveAndComeBack) {
  for (const int cache : {0, 1}) {
    SCOPED_TRACE(cache ? "with the cache" : "without the cache");
    {
      SetAutomaticExpand(true);
      PumpLine machine;
      const TestAssembly &line = machine.line, &pump = machine.pump;
      line.Add(line.Root(), pump);
      machine.Publish("Head", "Face.1");
      // The pump publishes the bolt's own publication, so "Seat" depends on a document two steps
      // below the line.
      KIVIPrdObjectPublisher_var(pump.Root())
          ->Publish("Seat", PublicationOf(pump.Find("Bolt.1"), "Head"));
      line.Save(machine.folder);
      // Set before the assembly is opened again, so that the documents come in under this mode.
      KIVCacheSetting::CreateCacheSetting()->SetActivationMode(cache);
      line.Reopen(machine.folder);

      Must(KIVPrdServicesUI::AddRootVisualizedProduct(line.Root()));
      KIVIProductInSession_var(line.Root())->ConnectAndVisualize(nullptr, 0, 0);
      KIVNavigBox tree;
      tree.GetController()->SetDepth(-1);
      tree.AddRoot(line.Root());
      tree.Update();
      // Runs one change as a step and compares the kept tree with a new one; `what` names the
      // change in a failure.
      const auto step = [&](const std::string& what, const std::function<HRESULT()>& work) {
        machine.application.Do([&] { Must(work()); });
        const std::string keptUp = tree.Print().ConvertToChar();
        EXPECT_EQ(keptUp, TreeOf(line.Root(), -1)) << what;
      };
      // The modes begin and end with EditMode, so the unloading below starts from the same mode
      // with and without the cache.
      for (const char* mode : {"EditMode", "VisuMode", "ProdMode", "EditMode"}) {
        if (!cache) break;
        step(mode, [&] { return KIVPrdWorkModeServices::ChangeWorkMode(mode, line.Root()); });
      }
      // The inner component goes first. After it is loaded again, unloading the pump takes away
      // the level above it.
      for (const std::string path : {"Pump.1/Bolt.1", "Pump.1"}) {
        // Found while it is loaded and kept for both steps, because a search by path may not reach
        // it once it is unloaded.
        KIVIProduct_var component = line.Find(path);
        step("unload " + path, [&] { return KIVPrdLoadServices::Unload(component, nullptr); });
        step("load " + path, [&] { return KIVPrdLoadServices::Load(component); });
      }
    }
    // Comes after the block, when the tree and the documents of this round are gone, so the next
    // round starts from fresh settings.
    KIVResetSession();
  }
}

}  // namespace
