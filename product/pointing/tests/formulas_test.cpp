// Formulas between parts: which part they compute with, and whether they know that it is another.

#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVTime.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/testing/TestAssembly.h"

namespace {

/// Rack > Frame.1 > Shelf.1, and Post.1. The rack and the post each have a formula on the load of
/// the shelf and one on its nomenclature. All stamps are of the same second. The name of the load
/// has the character that separates the names on stored ways.
struct Formulas : testing::Test {
  // Everything is saved here, so a test can close the documents and start again from the files.
  // AddLoad must take the shelf first, because load keeps the first parameter made and the
  // formulas use it.
  Formulas() {
    KIVSetClock([] { return 1000; });
    AddLoad(shelf, 100, "Light");
    AddLoad(newer, 200, "Heavy");
    frame.Add(frame.Root(), shelf);
    rack.Add(rack.Root(), frame);
    rack.Add(rack.Root(), post);
    KIVICkeParm_var nomenclature;
    Must(KIVPrdParmServices::GetNomenclatureAsLiteral(shelf.Root(), nomenclature));
    // The casts give the list one element type. The load comes before the nomenclature, which
    // fixes the order of each pair in Used().
    for (const TestDocument* const holder :
         {(const TestDocument*)&rack, (const TestDocument*)&post}) {
      for (const KIVICkeParm_var& operand : {load, nomenclature}) {
        KIVIParmPublisher_var(holder->Root())
            ->Append(KIVICkeParmFactory_var(holder->Container())->CreateRelation("F", {operand}));
      }
    }
    // The newer part is in no assembly, so it gets its file on its own. Replace refers to it by
    // path.
    Must(KIVDocumentServices::SaveAs(newer.Document(), folder.File("Newer.KIVPart")));
    rack.Save(folder);
  }
  ~Formulas() override { KIVSetClock({}); }

  void AddLoad(const TestPart& part, int value, const char* nomenclature) {
    const KIVICkeParm_var made =
        KIVICkeParmFactory_var(part.Container())->CreateInteger("Load!", value);
    KIVIParmPublisher_var(part.Root())->Append(made);
    Must(KIVIPrdProperties_var(part.Root())->SetNomenclature(nomenclature));
    if (!load) load = made;
  }

  static void Replace(const TestAssembly& father, const char* component, const TestDocument& part) {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(father.Root())
             ->ReplaceComponent(KIVIAProduct_var(father.Find(component)), part.Path(), 0,
                                successor.Out()));
  }
  /// Somebody else opens only that assembly and changes it.
  void WhileTheRackIsClosed(const TestAssembly& opened, const std::function<void()>& edit) {
    // The rack is closed during the edit, so its formulas cannot take part in it. They meet the
    // change when the rack is opened again.
    CloseAllDocuments();
    TestAssembly::Open(opened.Path());
    application.Do(edit);
    opened.Save(folder);
    CloseAllDocuments();
    TestAssembly::Open(rack.Path());
  }

  // The rack's formulas come first, then the post's, which gives Used() a fixed order.
  std::vector<KIVISpecObject_var> All() const {
    std::vector<KIVISpecObject_var> all;
    for (const KIVIContainer_var& container : {rack.Container(), post.Container()}) {
      for (const KIVISpecObject_var each : container->ListMembersHere("KIVICkeRelation")) {
        all.push_back(each);
      }
    }
    return all;
  }
  void Update() {
    application.Do([&] {
      for (const KIVISpecObject_var& each : All()) each->Update();
    });
  }
  /// What each formula uses, with "!" when it is out of date.
  std::string Used() const {
    std::string text;
    for (const KIVISpecObject_var& each : All()) {
      const KIVISpecAttrAccess_var formula(each);
      // The first operand is either the parameter itself or an object that has the value as an
      // attribute. In the second case the name of the attribute stands at the same position in
      // Attributes. A missing operand gives a null parameter and so the word "nothing".
      const KIVISpecAttrAccess_var operand =
          formula->GetSpecObject(formula->GetAttrKey("Operands"), 1);
      const KIVICkeParm_var parameter =
          !operand || operand->Answers<KIVICkeParm>()
              ? KIVICkeParm_var(operand)
              : KIVCke::GetParm(operand, operand->GetAttrKey(formula->GetString(
                                             formula->GetAttrKey("Attributes"), 1)));
      text += parameter ? parameter->AsString().ConvertToChar() : "nothing";
      // An empty value leaves just the ending: an empty nomenclature that is up to date adds a
      // lone space.
      text += each->IsUpToDate() ? " " : "! ";
    }
    return text;
  }

  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly rack{"Rack"}, frame{"Frame"};
  const TestPart shelf{"Shelf"}, newer{"Newer"}, post{"Post"};
  KIVICkeParm_var load;
};

constexpr const char *kFormer = "100 Light 100 Light ", *kNext = "200 Heavy 200 Heavy ";

TEST_F(Formulas, GoOnWithThePartThatReplacesTheirs) {
  ASSERT_EQ(Used(), kFormer);
  application.Do([&] { Replace(frame, "Shelf.1", newer); });
  EXPECT_EQ(Used(), "200! Heavy! 200! Heavy! ");
  Update();
  EXPECT_EQ(Used(), kNext);
  // One undo for the update and one for the replacement.
  rack.Undo(), rack.Undo();
  EXPECT_EQ(Used(), kFormer);
}

TEST_F(Formulas, FindOutWhatHasReplacedTheirPartWhileTheyWereClosed) {
  WhileTheRackIsClosed(frame, [&] { Replace(frame, "Shelf.1", newer); });
  // Opening the rack does not move the formulas yet: they still read the values of the shelf and
  // are only marked as out of date.
  EXPECT_EQ(Used(), "100! Light! 100! Light! ");
  Update();
  EXPECT_EQ(Used(), kNext);
  // The rack was not saved after its update, so its file still leads to the shelf, which is now
  // deleted. The operands are then missing, and the update finds the newer part all the same.
  CloseAllDocuments();
  std::remove(shelf.Path().ConvertToChar());
  TestAssembly::Open(rack.Path());
  EXPECT_EQ(Used(), "nothing! nothing! nothing! nothing! ");
  Update();
  EXPECT_EQ(Used(), kNext);
}

TEST_F(Formulas, FindARenamedParameterInTheNewPart) {
  const auto renameLoad = [&](const TestPart& part, const char* name) {
    const KIVISpecObject_var parameter = part.Container()->ListMembersHere("KIVICkeParm")[1];
    application.Do([&] { Must(parameter->SetName(name)); });
    part.Save(folder);
  };
  renameLoad(shelf, "Capacity"), renameLoad(newer, "Capacity");
  WhileTheRackIsClosed(frame, [&] { Replace(frame, "Shelf.1", newer); });
  Update();
  EXPECT_EQ(Used(), kNext);
  rack.Save(folder);
  renameLoad(shelf, "Load!");  // as when the formulas were first saved
  // The formulas now come from Capacity in the newer part and must find Load! in the shelf.
  WhileTheRackIsClosed(frame, [&] { Replace(frame, "Shelf.1", shelf); });
  Update();
  EXPECT_EQ(Used(), kFormer);
}

TEST_F(Formulas, FindTheirPartInANewSubAssembly) {
  const TestAssembly next("Next");
  Must(KIVIAProduct_var(next.Add(next.Root(), newer))->SetName("Shelf.1"));
  next.Save(folder);
  application.Do([&] { Replace(rack, "Frame.1", next); });
  EXPECT_EQ(Used(), "100! Light! 100! Light! ");
  Update();
  EXPECT_EQ(Used(), kNext);
}

TEST_F(Formulas, FindWhatWasRenamedInTheFormerSubAssembly) {
  const TestAssembly unit("Unit"), next("Next");
  KIVICkeParm_var size;
  // The unit comes last, so size ends as its parameter, with the value 1.
  for (const TestAssembly* const each : {&next, &unit}) {
    size = KIVICkeParmFactory_var(each->Container())->CreateInteger("Size", each == &next ? 2 : 1);
    KIVIParmPublisher_var(each->Add(each->Root(), "Box")->GetReferenceProduct())->Append(size);
    each->Save(folder);
  }
  application.Do([&] {
    // The unit now calls the component Crate while next still has Box.1, so the present names do
    // not match. The 2 expected below is the size in next.
    Must(KIVIAProduct_var(unit.Find("Box.1"))->SetName("Crate"));
    rack.Add(rack.Root(), unit);
    KIVIParmPublisher_var(rack.Root())
        ->Append(KIVICkeParmFactory_var(rack.Container())->CreateRelation("F", {size}));
  });
  application.Do([&] { Replace(rack, "Unit.1", next); });
  Update();
  EXPECT_EQ(Used(), "100 Light 2 100 Light ");
}

TEST_F(Formulas, GoOnWithTheNewPartWhenACutComponentIsPastedAsNew) {
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({frame.Find("Shelf.1")}));
  Must(KIVSpecClipboard::Paste(frame.Root(), "KIVSpecBreakLink", pasted));
  EXPECT_EQ(Used(), "100! Light! 100! Light! ");
  // Only the pasted part becomes Black. The shelf that was cut stays Light, so the result tells
  // which of the two is read.
  Must(KIVIPrdProperties_var(KIVIProduct_var(pasted[1])->GetReferenceProduct())
           ->SetNomenclature("Black"));
  Update();
  EXPECT_EQ(Used(), "100 Black 100 Black ");
}

TEST_F(Formulas, StayWithAPartThatTheyStillSee) {
  const TestAssembly store("Store");
  store.Add(store.Root(), shelf);
  store.Add(store.Root(), post);  // its formulas go by the rack
  store.Save(folder);
  // The store loses the shelf, but the rack still has it in Frame.1, so nothing changes for the
  // formulas.
  const auto exchange = [&] { Replace(store, "Shelf.1", newer); };
  application.Do(exchange);
  EXPECT_EQ(Used(), kFormer);
  store.Undo();
  WhileTheRackIsClosed(store, exchange);
  EXPECT_EQ(Used(), kFormer);

  // A second shelf, directly in the rack. When the frame gives up its own, the formulas stay with
  // this one, and they move on only when it is replaced too.
  application.Do([&] { rack.Add(rack.Root(), shelf); });
  rack.Save(folder);
  WhileTheRackIsClosed(frame, [&] { Replace(frame, "Shelf.1", newer); });
  EXPECT_EQ(Used(), kFormer);
  rack.Save(folder);
  application.Do([&] { Replace(rack, "Shelf.1", newer); });
  Update();
  EXPECT_EQ(Used(), kNext);
}

TEST_F(Formulas, OfThePartThatComesDoNotReadTheirOwnPart) {
  Must(KIVIPrdProperties_var(post.Root())->SetNomenclature("Post"));
  rack.Save(folder);
  const auto exchange = [&] { Replace(frame, "Shelf.1", post); };
  application.Do(exchange);
  Update();
  // The post has no load, so the rack's first formula keeps 100 and stays out of date, while its
  // second reads Post. The post's own formulas keep 100 and Light instead of reading the part they
  // live in.
  EXPECT_EQ(Used(), "100! Post 100 Light ");
  rack.Undo(), rack.Undo();
  WhileTheRackIsClosed(frame, exchange);
  Update();
  EXPECT_EQ(Used(), "100! Post 100 Light ");
}

TEST_F(Formulas, KnowAValueThatIsGoneInTheFile) {
  const TestPart part("Part");
  const KIVICkeParm_var width = KIVICkeParmFactory_var(part.Container())
                                    ->Create(KIVParmDictionary::GetType("Integer"), "Width");
  KIVIParmPublisher_var(part.Root())->Append(width);
  part.Save(folder);
  // This file has Width without a value. It is put back after Width was given 5 and the formula
  // was made, so the third entry is empty, first with the mark and then without it.
  const std::string before = folder.Read("Part.KIVPart");
  application.Do([&] { Must(width->Valuate(5)); });
  application.Do([&] {
    KIVIParmPublisher_var(rack.Root())
        ->Append(KIVICkeParmFactory_var(rack.Container())->CreateRelation("W", {width}));
  });
  rack.Save(folder);
  CloseAllDocuments();
  folder.Write("Part.KIVPart", before);
  TestAssembly::Open(rack.Path());
  EXPECT_EQ(Used(), "100 Light ! 100 Light ");
  Update();
  EXPECT_EQ(Used(), "100 Light  100 Light ");
}

TEST_F(Formulas, StayOutOfDateUntilThePartHasWhatTheyUse) {
  const TestPart bare("Bare");
  bare.Save(folder);
  application.Do([&] { Replace(frame, "Shelf.1", bare); });
  Update();
  // Without a load the old 100 stays and is marked. The nomenclature is empty but up to date,
  // hence the two spaces.
  EXPECT_EQ(Used(), "100!  100!  ");
  application.Do([&] { AddLoad(bare, 300, "Bare"); });
  Update();
  EXPECT_EQ(Used(), "300 Bare 300 Bare ");
}

}  // namespace
