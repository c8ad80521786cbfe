// With the cache on, the parts of an assembly are only shown. Commands must not notice.

#include "product/loading/tests/Loading.h"

#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/interfaces/KIVIAsmListingReport.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

namespace {

// The tests work on an assembly whose parts are shown from the cache, often against the same work
// with loaded parts. Prepare gives the parts something to compare, Describe turns the state into
// text, and SaveAndOpenWithoutCache puts a save and a reload between a command and its
// description.
class ShownParts : public Loading {
 protected:
  // Files of the same name are overwritten, but a file that exists in the target alone stays
  // there.
  static void Copy(const TemporaryFolder& from, const TemporaryFolder& to) {
    using std::filesystem::copy_options;
    std::filesystem::copy(from.Path(), to.Path(),
                          copy_options::recursive | copy_options::overwrite_existing);
  }

  // What Describe reads afterwards has come from the files and not from memory. The setting is
  // changed while nothing is open, since Open goes by it, and the cache stays off after the call.
  void SaveAndOpenWithoutCache() {
    line.Save(folder);
    CloseAllDocuments();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    Open();
  }

  /// Gives each part a publication, and joins the first bolt with the seal.
  void Prepare() const {
    for (const TestPart* part : {&bolt, &seal, &motor}) {
      ASSERT_TRUE(KIVIPrdObjectPublisher_var(part->Root())->Publish("Head", FaceOf(*part)));
      KIVIParmPublisher_var properties;
      // The 1 lets the set of properties be made if there is none. Describe passes 0, so that a
      // description does not add what it looks for.
      Must(KIVIPrdProperties_var(part->Root())->GetUserProperties(properties.Out(), 1));
      const KIVICkeParmFactory_var factory(properties->GetContainer());
      properties->Append(KIVISpecObject_var(factory->CreateString("Grade", "A")));
    }
    const KIVIPrdDiscipline_var discipline = pump.Root()->GetDiscipline("ASMGEOMETRY", 1);
    const KIVIConnection_var joint = discipline->CreateConnection("Joint", nullptr, nullptr);
    for (const auto& [name, part] : {std::pair("Bolt.1", &bolt), std::pair("Seal.1", &seal)}) {
      const KIVILinkableObject_var face = FaceOf(*part)->GiveReferenceObject();
      joint->AddConnector(pump.Find(name)->AddConnector(face, nullptr), name);
    }
  }

  // This is no plain look-up: it adds a connector to the part at each call. The part's document
  // must be in session, and its first shape is used, as these lists count from 1.
  static KIVIConnector_var FaceOf(const TestPart& part) {
    const KIVISpecObject_var shape = KIVShapeServices::ListShapes(part.Document())[1];
    return part.Root()->AddConnector(KIVShapeServices::FindElement(shape, "Face.1"), nullptr);
  }

  /// The structure, the numbers of the parts, what they have, and what points at them.
  std::string Describe() const {
    std::string text = line.Dump();
    const auto add = [&text](const auto& names) {
      for (const KIVUnicodeString& name : names) text += std::string(" ") + name.ConvertToChar();
      text += "\n";
    };
    for (const TestPart* part : {&bolt, &seal, &motor}) {
      // A command may take a part out of the assembly, as "replace all" does with the bolt. Such a
      // part need not be in session after the reload and is then left out of the text.
      if (!part->Document()) continue;
      KIVListValKIVUnicodeString *published = nullptr, *shapes = nullptr;
      KIVIPrdObjectPublisher_var(part->Root())->ListPublicationNames(published);
      add(TakeList(published));
      (void)part->Root()->ListShapeRep(shapes);
      add(TakeList(shapes));
      KIVIParmPublisher_var properties;
      (void)KIVIPrdProperties_var(part->Root())->GetUserProperties(properties.Out(), 0);
      KIVListValKIVISpecObject_var values;
      if (properties) properties->GetDirectChildren("KIVICkeParm", values);
      for (const KIVICkeParm_var value : values) add(std::vector{value->AsString()});
    }
    KIVListValKIVBaseUnknown_var* joints = nullptr;
    const KIVIPrdDiscipline_var discipline = pump.Root()->GetDiscipline("ASMGEOMETRY", 0);
    if (discipline) (void)discipline->ListConnections(joints, nullptr);
    for (const KIVIConnection_var joint : TakeList(joints)) {
      for (const KIVIConnector_var end : TakeList(joint->ListConnectors(nullptr))) {
        text += end->GiveReferenceObject() ? " joined" : " loose";
      }
    }
    for (const KIVIPrdLink_var link : line.Container()->ListMembersHere("KIVIPrdLink")) {
      KIVILinkableObject_var object;
      KIVIProduct_var product;
      const HRESULT found = link->Resolve(object.Out(), product.Out(), 0);
      text += SUCCEEDED(found) ? " link to " + NameOf(product) : " link to nothing";
    }
    for (const char* path : {"Motor.1", "Pump.1/Bolt.1", "Pump.1/Seal.1"}) {
      // The handle stays null for a component without a number. KeepTheirNumbersWhileOneIsLost
      // searches the text for the word "none", so the two have to change together.
      KIVICkeParm_var number;
      (void)KIVIAccessNumbering_var(line.Find(path))->GetNumber(number);
      text += " " + (number ? std::string(number->AsString().ToUtf8()) : std::string("none"));
    }
    return text;
  }

  TestApplication application;
};

TEST_F(ShownParts, AreTreatedByCommandsLikeLoadedOnes) {
  // The commands look up their components when they run and not when this table is built. They
  // have to, because the documents are closed and opened again before each run, and earlier
  // handles would belong to closed ones.
  const struct {
    const char* what;
    std::function<void()> command;
  } cases[] = {
      {"replace all",
       [&] {
         KIVIAProduct_var successor;
         const KIVIAProduct_var bolt = pump.Find("Bolt.1");
         Must(KIVIAProducts_var(pump.Root())
                  ->ReplaceComponent(bolt, motor.Path(), /*allInstances=*/-1, successor.Out()));
       }},
      {"replace by a shown one",
       [&] {
         KIVIAProduct_var successor;
         const KIVIAProduct_var bolt = pump.Find("Bolt.1"), seal = pump.Find("Seal.1");
         Must(KIVIAProducts_var(pump.Root())->ReplaceProduct(bolt, seal, 0, successor.Out()));
       }},
      {"insert again", [&] { line.Add(line.Root(), pump.Find("Bolt.1")); }},
      {"give a new part its number",
       [&] {
         // The name "Bolt" is already taken by a part of the pump. The result is dropped because
         // the test does not ask whether the command accepts that, but whether both runs end
         // alike.
         KIVIAProduct_var added;
         (void)KIVIAProducts_var(line.Root())->AddNewComponent("Part", "Bolt", added.Out());
       }},
      {"give a local product its number",
       [&] {
         KIVIAProduct_var added;
         (void)KIVIAProducts_var(line.Root())->AddNewProduct("Bolt", added.Out());
       }},
      {"give the assembly its number",
       [&] {
         (void)KIVCke::GetParm(line.Root(), kPrdKeys.ASMPRODUCT_PartNumber)->Valuate("Bolt");
       }},
      {"insert an assembly with a namesake",
       [&] {
         const TestAssembly stock("Stock");
         const TestPart other("Seal");
         stock.Add(stock.Root(), other);
         KIVIAProduct_var added;
         (void)KIVIAProducts_var(line.Root())
             ->AddComponent(KIVIAProduct_var(stock.Root()), added.Out());
       }},
      {"edit their design",
       [&] {
         pump.Find("Bolt.1")->SetPartNumber("Screw");
         KIVIParmPublisher_var properties;
         (void)KIVIPrdProperties_var(pump.Find("Seal.1"))->GetUserProperties(properties.Out(), 1);
         ASSERT_TRUE(properties);
         const KIVICkeParmFactory_var factory(properties->GetContainer());
         properties->Append(KIVISpecObject_var(factory->CreateString("Vendor", "Acme")));
         Must(KIVIProductRep_var(line.Find("Motor.1"))->Rename("Shape 1", "Housing"));
       }},
      {"give the user's properties other values",
       [&] {
         const KIVIInstance_var part = pump.Find("Seal.1");
         Must(part->SetValue("Grade",
                             KIVParmDictionary::GetVolatileFactory()->CreateString("", "B")));
       }},
      {"edit what they publish",
       [&] {
         // An addition, a renaming and a removal, on one part each, so that the list of
         // publications of all three parts differs from the prepared one.
         KIVIPrdObjectPublisher_var(pump.Find("Bolt.1"))->Publish("Tip", nullptr);
         KIVIPrdObjectPublisher_var(pump.Find("Seal.1"))->RenamePublication("Head", "Lip");
         KIVIPrdObjectPublisher_var(line.Find("Motor.1"))->Unpublish("Head");
       }},
      {"point at what they publish",
       [&] {
         const KIVIAsmPiecesFactory_var factory(line.Container());
         KIVUnicodeString name = "Head";
         Must(KIVIPrdLink_var(factory->CreatePrdLink("To"))
                  ->SetValue(KIVIPrdObjectPublisher_var(line.Find("Motor.1")), name));
       }},
      {"replace in the model alone",
       [&] {
         KIVIProduct_var successor;
         pump.Root()->ReplaceProduct(pump.Find("Bolt.1"), line.Find("Motor.1"), successor);
       }},
      {"number", [&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 1)); }},
      {"number anew", [&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 0)); }},
  };
  Open();
  application.Do([&] {
    Prepare();
    Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 1));
  });
  line.Save(folder);
  const TemporaryFolder original;
  Copy(folder, original);
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    std::string results[2];
    for (const bool isCacheOn : {false, true}) {
      // The documents are closed before their files are put back. As nothing writes to the
      // original folder, a change by one command does not reach the next.
      CloseAllDocuments();
      Copy(original, folder);
      // The run before has ended in SaveAndOpenWithoutCache, which leaves the cache off, so the
      // plain Open here loads the parts.
      isCacheOn ? OpenWithCache() : Open();
      application.Do(each.command);
      SaveAndOpenWithoutCache();
      results[isCacheOn] = Describe();
    }
    EXPECT_EQ(results[1], results[0]);
  }
}

TEST_F(ShownParts, TellWhetherTheyMayBeChanged) {
  // The file is gone before the assembly opens. The answer for the seal is therefore no, and the
  // answers must come without loading a part.
  std::filesystem::remove(KIVToPath(seal.Path()));
  OpenWithCache();
  EXPECT_TRUE(KIVPrdIsInWritableDoc(pump.Find("Bolt.1")));
  EXPECT_FALSE(KIVPrdIsInWritableDoc(pump.Find("Seal.1")));
  EXPECT_THAT(LoadedParts(), testing::IsEmpty());
}

TEST_F(ShownParts, KeepTheirNumbersWhileOneIsLost) {
  Open();
  const auto number = [&](int keepExisting) {
    // Starting from a failure keeps a transaction that does not reach the command from passing as
    // a success.
    HRESULT result = E_FAIL;
    application.Do(
        [&] { result = KIVIProductNumbering_var(line.Root())->NumberProducts(1, keepExisting); });
    return result;
  };
  Must(number(1));
  line.Save(folder);
  CloseAllDocuments();
  std::filesystem::rename(KIVToPath(seal.Path()), KIVToPath(folder.File("away")));
  OpenWithCache();
  // Numbering anew fails as a whole while the seal is away. Once its file is back, a "none" in the
  // description would show that the failed command had already taken numbers away.
  EXPECT_EQ(ErrorKeyOf(number(0)), "ProductERR_806");
  std::filesystem::rename(KIVToPath(folder.File("away")), KIVToPath(folder.File("Seal.KIVPart")));
  SaveAndOpenWithoutCache();
  EXPECT_THAT(Describe(), testing::Not(testing::HasSubstr("none")));
}

// No part is loaded for a rename, also when another component takes the former name.
TEST_F(ShownParts, FollowTheRenamesOfWhatTheyAreDesignedOn) {
  // Two states of the files are kept: one from before the bolt is designed on the seal, and one
  // from after it.
  const TemporaryFolder earlier, designed;
  Copy(folder, earlier);
  Open();
  application.Do([&] {
    const KIVIPrdObjectPublisher_var neighbour = pump.Find("Seal.1");
    const KIVIPrdObjectPublisher_var publisher = seal.Root();
    ASSERT_TRUE(publisher->Publish("Head", FaceOf(seal)));
    const auto head = KIVBaseUnknown_var::Adopt(neighbour->GetPublishedObject("Head"));
    KIVListPtrIUnknown path{pump.Find("Bolt.1").GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(bolt.Root())->CreateInput(&path, head, input.Out()));
  });
  line.Save(folder);
  Copy(folder, designed);
  for (const bool bySomebodyElse : {false, true}) {
    SCOPED_TRACE(bySomebodyElse);
    CloseAllDocuments();
    Copy(bySomebodyElse ? earlier : designed, folder);
    OpenWithCache();
    for (const char* part : {"Bolt.KIVPart", "Seal.KIVPart"}) {
      // The assembly has been opened in its earlier state, and the parts with the link are put
      // under it afterwards. What it read while opening thus tells it nothing about the link.
      if (bySomebodyElse) folder.Write(part, designed.Read(part));
    }
    application.Do([&] { Must(KIVIAProduct_var(pump.Find("Seal.1"))->SetName("Gasket")); });
    EXPECT_THAT(LoadedParts(), testing::IsEmpty());
    // The name is free only after the first rename, hence a second transaction. A link that went
    // by the name "Seal.1" would now lead to a bolt, and the check for "Gasket" would catch it.
    application.Do([&] { Must(KIVIAProduct_var(pump.Find("Bolt.2"))->SetName("Seal.1")); });
    EXPECT_THAT(LoadedParts(), testing::IsEmpty());
    SaveAndOpenWithoutCache();

    KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
    (void)bolt.Root()->GetObjectsFromContext(1, list);
    ASSERT_EQ(inputs.Size(), 1);
    KIVBaseUnknown_var target;
    Must(KIVIPrdContextInput_var(inputs[1])->GetObject(target.Out()));
    const KIVIConnector_var head = target;
    ASSERT_TRUE(head);
    EXPECT_EQ(NameOf(head->GiveAssociatedConnectable()), "Gasket");
  }
}

// The parts are loaded for the question only. A plant may show them a million times, and none of
// its components is told.
TEST_F(ShownParts, AreReadForAQuestionAndLeaveAgain) {
  const struct {
    const char* what;
    std::function<void()> ask;
  } questions[] = {
      {"bill", [&] { EXPECT_EQ(KIVIAsmBom_var(line.Root())->ComputeBom(nullptr), BomComputed); }},
      {"listing", [&] { KIVIAsmListingReport_var(line.Root())->ComputeListingReport(1, nullptr); }},
      {"export",
       [&] { Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("a.txt"), "txt")); }},
  };
  for (const auto& [what, ask] : questions) {
    SCOPED_TRACE(what);
    CloseAllDocuments();
    OpenWithCache();
    const Shown view(line.Root());
    // This loads the motor before the question is asked. It has to stay afterwards, unlike parts
    // that are loaded just for the answer.
    Must(Switch(line.Find("Motor.1"), "ProdMode"));
    const std::string before = pump.Dump();
    // The removal leaves a step to undo in the pump. If the loading for the question disturbed
    // that step, the undo below would not give back the former structure.
    application.Do([&] { pump.Remove(pump.Find("Bolt.1")); });
    ask();
    EXPECT_THAT(LoadedParts(), testing::ElementsAre("Motor"));
    pump.Undo();
    EXPECT_EQ(pump.Dump(), before);
    EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
    KIVIProduct_var bolted = pump.Find("Bolt.1");
    Must(KIVPrdLoadServices::Load(bolted));
    EXPECT_THAT(LoadedParts(), testing::ElementsAre("Bolt", "Motor"));
  }
}

TEST_F(ShownParts, AreLoadedByALookOnceTheCacheIsOff) {
  for (const bool hasBill : {false, true}) {  // the first open also reads them, for their pictures
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    Open();
    if (hasBill) (void)KIVIAsmBom_var(line.Root())->ComputeBom(nullptr);
    EXPECT_THAT(LoadedParts(), testing::IsEmpty());
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    // The assembly was opened with the cache and is not opened again, so this look has to find the
    // part under the changed setting.
    EXPECT_EQ(line.Find("Motor.1")->GetPartNumber(), "Motor");
    CloseAllDocuments();
  }
}

// A part that is loaded in "ProdMode" is drawn from its visualization file until it is edited.
TEST_F(ShownParts, AreDrawnAnewWhenTheyAreEdited) {
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Root(), "ProdMode"));
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
  application.Do([&] { motor.AddBox(9, 9, 9); });
  // The motor has two boxes now. The 6 that stay in the cache are four bolts and two seals.
  EXPECT_EQ(view.Shapes(), "2 design, 6 cache");
  motor.Undo();
  // The undo takes the new box away but does not return the motor to its picture, so its first box
  // counts as design.
  EXPECT_EQ(view.Shapes(), "1 design, 6 cache");

  (void)application.Transaction([&] {
    // The raised error gives up the transaction, and this box has to go with it. The next edit
    // leaves two boxes in two places, which with the motor makes 4 + 1 = 5; a leftover box would
    // make it 7.
    seal.AddBox(9, 9, 9);
    KIVInputError("given up", "test").raise();
  });
  application.Do([&] { seal.AddBox(9, 9, 9); });
  EXPECT_EQ(view.Shapes(), "5 design, 4 cache");
}

TEST_F(ShownParts, AreDrawnAnewWhereverTheyAreWhenOneAssemblyIsInDesignMode) {
  OpenWithCache();
  const Shown view(line.Root());
  Must(Switch(line.Find("Pump.1"), "EditMode"));
  // Pump.1 has two bolts and a seal. The same three in the other pump and the motor make up the 4.
  EXPECT_EQ(view.Shapes(), "3 design, 4 cache");
  application.Do([&] { bolt.AddBox(9, 9, 9); });  // a second one in each of four places
  // Four bolts with two boxes and the seal of Pump.1 make 8 + 1 = 9. The bolts of the other pump
  // leave the cache too, although that pump is not in design mode.
  EXPECT_EQ(view.Shapes(), "9 design, 2 cache");
  bolt.Undo();
  EXPECT_EQ(view.Shapes(), "5 design, 2 cache");
  seal.AddBox(9, 9, 9);  // as a program does outside a transaction
  // The empty transaction gives the view an end of a transaction at which it can take up the
  // seal's edit. Two seals with two boxes and four bolts make 8, and the motor stays in the cache.
  application.Do([] {});
  EXPECT_EQ(view.Shapes(), "8 design, 1 cache");
}

}  // namespace
