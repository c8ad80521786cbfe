// With the cache on, the parts of an assembly are only shown. Commands must not notice.

#include "product/loading/tests/Loading.h"

#include <gmock/gmock.h>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/model/KIVPrdModelAccess.h"

namespace {

class ShownParts : public Loading {
 protected:
  static void Copy(const TemporaryFolder& from, const TemporaryFolder& to) {
    using std::filesystem::copy_options;
    std::filesystem::copy(from.Path(), to.Path(),
                          copy_options::recursive | copy_options::overwrite_existing);
  }

  void SaveAndOpenWithoutCache() {
    line.Save(folder);
    CloseAllDocuments();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    Open();
  }

  /// The structure, and the numbers of the parts.
  std::string Describe() const {
    std::string text = line.Dump();
    for (const char* path : {"Motor.1", "Pump.1/Bolt.1", "Pump.1/Seal.1"}) {
      KIVICkeParm_var number;
      (void)KIVIAccessNumbering_var(line.Find(path))->GetNumber(number);
      text += " " + (number ? std::string(number->AsString().ToUtf8()) : std::string("none"));
    }
    return text;
  }

  TestApplication application;
};

TEST_F(ShownParts, AreTreatedByCommandsLikeLoadedOnes) {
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
      {"number", [&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 1)); }},
      {"number anew", [&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 0)); }},
  };
  Open();
  application.Do([&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(1, 1)); });
  line.Save(folder);
  const TemporaryFolder original;
  Copy(folder, original);
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    std::string results[2];
    for (const bool isCacheOn : {false, true}) {
      CloseAllDocuments();
      Copy(original, folder);
      isCacheOn ? OpenWithCache() : Open();
      application.Do(each.command);
      SaveAndOpenWithoutCache();
      results[isCacheOn] = Describe();
    }
    EXPECT_EQ(results[1], results[0]);
  }
}

TEST_F(ShownParts, KeepTheirNumbersWhileOneIsLost) {
  Open();
  const auto number = [&](int keepExisting) {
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
  EXPECT_EQ(ErrorKeyOf(number(0)), "ProductERR_806");
  std::filesystem::rename(KIVToPath(folder.File("away")), KIVToPath(folder.File("Seal.KIVPart")));
  SaveAndOpenWithoutCache();
  EXPECT_THAT(Describe(), testing::Not(testing::HasSubstr("none")));
}

// Only a name that is taken again needs them: the part that is designed on who had it is loaded
// then.
TEST_F(ShownParts, FollowTheRenamesOfWhatTheyAreDesignedOn) {
  Open();
  application.Do([&] {
    const KIVISpecObject_var shape = KIVShapeServices::ListShapes(seal.Document())[1];
    const KIVILinkableObject_var face = KIVShapeServices::FindElement(shape, "Face.1");
    const KIVIPrdObjectPublisher_var neighbour = pump.Find("Seal.1");
    const KIVIPrdObjectPublisher_var publisher = seal.Root();
    ASSERT_TRUE(publisher->Publish("Head", seal.Root()->AddConnector(face, nullptr)));
    const auto head = KIVBaseUnknown_var::Adopt(neighbour->GetPublishedObject("Head"));
    KIVListPtrIUnknown path{pump.Find("Bolt.1").GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(bolt.Root())->CreateInput(&path, head, input.Out()));
  });
  line.Save(folder);
  CloseAllDocuments();
  OpenWithCache();
  application.Do([&] { Must(KIVIAProduct_var(pump.Find("Seal.1"))->SetName("Gasket")); });
  EXPECT_THAT(LoadedParts(), testing::IsEmpty());
  application.Do([&] { Must(KIVIAProduct_var(pump.Find("Bolt.2"))->SetName("Seal.1")); });
  EXPECT_THAT(LoadedParts(), testing::ElementsAre("Bolt"));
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

// What a command has loaded to read it is drawn from its file, until it is edited.
TEST_F(ShownParts, AreDrawnAnewWhenTheyAreEdited) {
  OpenWithCache();
  const Shown view(line.Root());
  (void)KIVIAsmBom_var(line.Root())->ComputeBom(nullptr);
  EXPECT_EQ(view.Shapes(), "0 design, 7 cache");
  application.Do([&] { motor.AddBox(9, 9, 9); });
  EXPECT_EQ(view.Shapes(), "2 design, 6 cache");
  motor.Undo();
  EXPECT_EQ(view.Shapes(), "1 design, 6 cache");
}

}  // namespace
