/*
 * Gives documents the forms of earlier product models and checks that opening or converting them
 * keeps places and shapes and raises versions. A typical test ages the live model with the helpers
 * of OlderData, saves it through SaveAndClose or SaveWithOlderRoot, opens it again and compares a
 * Dump with the expected tree. The tags to save with pass through one static, which is set just
 * for the time of a save. Other tests call the conversion functions directly, start a new process
 * to open a document under an environment switch, or open a file whose catalog is unknown.
 */
#include <gmock/gmock.h>

#include <optional>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIProjectFlag.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVIProperty.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdInit.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/PrdLastLoggedPart.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdUpgrade.h"
#include "product/model/PrdVersionTags.h"
#include "product/testing/TestAssembly.h"

/// While `tags` is set, product containers are saved with these instead of the current one.
class EarlierReleaseFlag final : public KIVIProjectFlag {
  KIV_CLASS(EarlierReleaseFlag)

 public:
  // No value and an empty list differ: without a value the extension is off, while an empty list
  // keeps it on and saves the container with no tag.
  static inline std::optional<KIVListValKIVUnicodeString> tags;
  static int IsOn(KIVBaseUnknown*) { return tags.has_value(); }

  // Dereferences the optional unchecked, which relies on IsOn having let the interface through
  // first.
  KIVListValKIVUnicodeString* GetCurrentFlags() override {
    return new KIVListValKIVUnicodeString(*tags);
  }
  KIVListValKIVUnicodeString* GetKnownFlags() override { return GetCurrentFlags(); }
};

KIV_DEFINE_CLASS(EarlierReleaseFlag, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE_IF(KIVIProjectFlag, EarlierReleaseFlag, EarlierReleaseFlag::IsOn)

namespace {

using Texts = KIVListValKIVUnicodeString;

KIVISpecAttrAccess_var Values(const KIVBaseUnknown_var& feature) { return feature; }

// A product whose version was unset reads as 0 here, which the test of the NoMorePartR1 switch
// relies on.
int VersionOf(const KIVIProduct_var& product) {
  return Values(product)->GetInteger(kPrdKeys.ASMPRODUCT_PrdVersion);
}

// Writes the twelve numbers straight into the attribute of a geometry discipline, where the first
// model kept them: an identity rotation followed by x, 0, 0.
void Shift(const KIVISpecAttrAccess_var& holder, double x) {
  const double position[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, x, 0, 0};
  Must(holder->SetDoubleList(holder->GetAttrKey("_Position"), position, 12));
}

/// A line with two pumps, whose reference lies in the line's document. The tests make it old.
struct OlderData : testing::Test {
  OlderData() {
    pump = line.Add(line.Root(), "Pump")->GetReferenceProduct();
    line.Add(line.Root(), pump);
    // Old shapes and bags point to the box in this part, so its file has to be there when the line
    // is opened again.
    body.Save(folder);
  }

  KIVISpecAttrAccess_var Make(const char* startUp, const char* name) const {
    return KIVOsmSUHandler(startUp, "", "ProductModel.feat").Instanciate(name, line.Container());
  }

  // Touches the two references; the instances are left as they are.
  void DropVersions() const {
    for (const KIVIProduct_var& reference : {line.Root(), pump}) {
      Must(Values(reference)->Unset(kPrdKeys.ASMPRODUCT_PrdVersion));
    }
  }

  /// Gives the products the form of the first model: they have no bags, and the shape and the
  /// positions lie in the geometry disciplines.
  void MakeFirstModel() const {
    DropVersions();
    for (const KIVIProduct_var& reference : {line.Root(), pump}) {
      // Without this the products would still have bags, the form that OlderTag tests.
      Must(Values(reference)->RemoveAll(kPrdKeys.ASMPRODUCT_BagRepsList));
      // The 1 asks for the discipline to be made. The calls below pass 0 and use the answer at
      // once, so they depend on this having run.
      reference->GetDiscipline("ASMGEOMETRY", 1);
    }
    const KIVISpecAttrAccess_var master = Make("ASMSHAPEREP", "Master");
    Must(master->SetSpecObject(kPrdKeys.ASMSHAPEREP_Shape, box));
    Must(Values(pump->GetDiscipline("ASMGEOMETRY", 0))
             ->SetSpecObject(kPrdKeys.ASMGEOMETRY_MasterShapeRep, master));
    // These shifts must agree with the text in placed, which expects 10 and 20.
    Shift(line.Find("Pump.1")->GetDiscipline("ASMGEOMETRY", 0), 10);
    Shift(line.Find("Pump.2")->GetDiscipline("ASMGEOMETRY", 0), 20);
  }

  void GiveOldBag(const KIVIProduct_var& reference) const {
    const KIVISpecAttrAccess_var old = Make("PRDBAGOFREPS", "8QWZ");
    // Names and shapes are parallel lists, so each round appends to both. The two names share one
    // box, and the default is the second name, so that a test can tell it from the first entry.
    for (const char* name : {"Coarse", "Fine"}) {
      Must(old->AppendString(kPrdKeys.PRDBAGOFREPS_ShapeNames, name));
      Must(old->AppendSpecObject(kPrdKeys.PRDBAGOFREPS_Shapes, box));
    }
    Must(old->SetString(kPrdKeys.PRDBAGOFREPS_DftName, "Fine"));
    Must(Values(reference)->SetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, old, 1));
  }

  // Saves the line as an earlier release would have. The tags are taken back right after the save,
  // so that later saves in the same test carry the current one, and the path is read before the
  // documents are closed.
  KIVUnicodeString SaveAndClose(const Texts& tags) const {
    EarlierReleaseFlag::tags = tags;
    line.Save(folder);
    EarlierReleaseFlag::tags.reset();
    const KIVUnicodeString path = line.Path();
    CloseAllDocuments();
    return path;
  }

  // The result code of GetRep is dropped; a test that must know whether there is a representation
  // checks the answer itself.
  static KIVIPrsRep_var Rep(const KIVIProductRep_var& product, const char* name) {
    KIVIPrdRepresentation_var representation;
    product->GetRep(name, representation, 0);
    return representation;
  }

  /// The names of the product's shapes, as its own bag tells them.
  static Texts ShapeNames(const KIVIProduct_var& product) {
    return TakeList(product->ListAlternateShapeRep());
  }

  /// A root from before the bags, without a geometry discipline, is saved without a tag.
  void SaveWithOlderRoot(const TestAssembly& assembly) const {
    Must(Values(assembly.Root())->Unset(kPrdKeys.ASMPRODUCT_PrdVersion));
    Must(Values(assembly.Root())->RemoveAll(kPrdKeys.ASMPRODUCT_BagRepsList));
    EarlierReleaseFlag::tags = Texts();
    assembly.Save(folder);
    EarlierReleaseFlag::tags.reset();
    CloseAllDocuments();
  }

  const std::string placed = "Line\n  Pump.1 at 10 0 0\n  Pump.2 at 20 0 0\n";
  // Declared before the assemblies and the part, and so destroyed after them.
  const TemporaryFolder folder;
  const TestAssembly line{"Line"};
  const TestPart body{"Body"};
  const KIVISpecObject_var box = body.AddBox(1, 2, 3);
  // Assigned in the constructor's body: it is the reference that comes into being with the first
  // instance, and the second instance is made from it.
  KIVIProduct_var pump;
};

TEST_F(OlderData, FirstModelGetsItsPositionsAndShapesOnce) {
  Must(KIVIPrdProperties_var(pump)->SetNomenclature("Feed pump"));
  MakeFirstModel();
  const KIVUnicodeString path = SaveAndClose({});
  const std::string file = folder.Read("Line.KIVProduct");

  const TestAssembly opened = TestAssembly::Open(path);
  EXPECT_EQ(opened.Dump(), placed);
  // Opening translates the model in memory; the file has to stay as it was, byte for byte.
  EXPECT_EQ(folder.Read("Line.KIVProduct"), file);

  // Reopen passes the translated model through a save. A document that is not dirty afterwards
  // shows that nothing was left to translate.
  opened.Reopen(folder);
  EXPECT_FALSE(opened.Document()->GetDirty());
  EXPECT_EQ(opened.Dump(), placed);
  KIVUnicodeString nomenclature;
  // Set on the reference before ageing and read through the second instance, so the value has
  // survived the translation and two openings.
  Must(KIVIPrdProperties_var(opened.Find("Pump.2"))->GetNomenclature(nomenclature));
  EXPECT_EQ(nomenclature, "Feed pump");
  const KIVIProductRep_var shapes(opened.Find("Pump.2"));
  EXPECT_EQ(TakeList(shapes->ListShapeRep()), Texts{"Master3D"});
  // These lists count from 1. A filled first entry means that the link to the box in the part was
  // resolved.
  EXPECT_TRUE(TakeList(Rep(shapes, "Default")->ListShapes())[1]);
}

TEST_F(OlderData, AShapeWhoseFileIsMissingKeepsItsLink) {
  MakeFirstModel();
  const KIVUnicodeString path = SaveAndClose({});
  // With the part gone the shape cannot be loaded. What must survive the translation is the text
  // of the link, so that it is not lost with the next save.
  std::filesystem::remove(folder.Path() / "Body.KIVPart");

  const KIVIPrsRep_var master = Rep(TestAssembly::Open(path).Find("Pump.1"), "Master3D");
  ASSERT_TRUE(master);
  EXPECT_FALSE(master->GetLink(1).empty());
}

TEST_F(OlderData, AReadOnlyDocumentLooksTheSameAndIsNotWritten) {
  MakeFirstModel();
  const KIVUnicodeString path = SaveAndClose({});
  const std::string file = folder.Read("Line.KIVProduct");
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(path, document, "", /*readOnly=*/1));
  // The fixture's line serves for the newly opened document too, although the one it was made with
  // has been closed.
  EXPECT_EQ(line.Dump(), placed);
  EXPECT_TRUE(TakeList(Rep(line.Find("Pump.2"), "Master3D")->ListShapes())[1]);
  // The places and shapes above were translated although the document is read-only, so the
  // translation must not mark it as changed.
  EXPECT_FALSE(document->GetDirty());

  // The copy takes the translated state with it, while the file that was opened keeps the old one.
  Must(KIVDocumentServices::SaveAs(document, folder.File("Copy.KIVProduct")));
  CloseAllDocuments();
  EXPECT_EQ(TestAssembly::Open(folder.File("Copy.KIVProduct")).Dump(), placed);
  EXPECT_EQ(folder.Read("Line.KIVProduct"), file);
}

TEST_F(OlderData, DocumentsAreTranslatedBeforeThoseThatUseThem) {
  MakeFirstModel();
  const TestAssembly plant("Plant");
  // The instance finds a geometry discipline with 0 because MakeFirstModel has made one on the
  // line's reference.
  Shift(plant.Add(plant.Root(), line)->GetDiscipline("ASMGEOMETRY", 0), 7);
  SaveWithOlderRoot(plant);
  TestAssembly::Open(plant.Path());

  const char* const expected =
      "Plant\n  Line.1 at 7 0 0\n    Pump.1 at 10 0 0\n    Pump.2 at 20 0 0\n";
  EXPECT_EQ(plant.Dump(), expected);
  Must(KIVDocumentServices::Save(plant.Document()));  // and not the line
  CloseAllDocuments();
  // The plant's file is now new and the line's still old, so this opening translates the line
  // again beneath a plant that is already done. The 7, 10 and 20 must come out the same.
  EXPECT_EQ(TestAssembly::Open(folder.File("Plant.KIVProduct")).Dump(), expected);
}

TEST_F(OlderData, AnAssemblySavedWithoutItsComponentsKeepsTheirPlaces) {
  MakeFirstModel();
  const TestAssembly plant("Plant");
  Shift(plant.Add(plant.Root(), line)->GetDiscipline("ASMGEOMETRY", 0), 7);
  SaveWithOlderRoot(plant);
  TestAssembly::Open(plant.Path());
  EXPECT_TRUE(line.Document()->GetDirty()) << "a user who saves all saves it too";

  const TestAssembly site("Site");
  const KIVIBlockMovable_var flexible = site.Add(site.Root(), plant);
  flexible->MakeSoftAssembly(nullptr);
  // Line.1 now has two places: 9 in the site, through the flexible plant, and 7 in the plant
  // itself. Both must last although the line is translated again when the site is opened.
  Place(site.Find("Plant.1/Line.1"), 9, 0, 0);
  Must(KIVDocumentServices::Save(plant.Document()));  // and not the line
  Must(KIVDocumentServices::SaveAs(site.Document(), folder.File("Site.KIVProduct")));
  CloseAllDocuments();
  TestAssembly::Open(folder.File("Site.KIVProduct"));
  EXPECT_THAT(site.Dump(), testing::HasSubstr("Line.1 at 9 0 0\n"));
  EXPECT_THAT(plant.Dump(), testing::HasSubstr("Line.1 at 7 0 0\n"));
}

TEST_F(OlderData, WhoOnlyLooksAtItNeedNotSaveIt) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), body);
  // The part is aged as well as the plant, so that opening the plant has to translate it and
  // leaves it dirty.
  Must(Values(body.Root())->Unset(kPrdKeys.ASMPRODUCT_PrdVersion));
  Must(Values(body.Root())->RemoveAll(kPrdKeys.ASMPRODUCT_BagRepsList));
  SaveWithOlderRoot(plant);
  // Has to precede the opening, since it decides how the components are loaded.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  TestAssembly::Open(plant.Path());
  EXPECT_TRUE(body.Document()->GetDirty());
  // Since the opening nothing but the translation has touched the part. The change of mode may
  // therefore drop it without a save, and without a message to the session's reporter.
  Must(KIVIPrdWorkMode_var(plant.Root())->ChangeWorkMode("VisuMode"));
  EXPECT_FALSE(body.Document());
  EXPECT_EQ(KIVIReporter_var(KIVSession::GetPtrSession())->GetCount(), 0);

  CloseAllDocuments();
  TestAssembly::Open(plant.Path());
  Must(KIVDocumentServices::Remove(plant.Document()));
  EXPECT_FALSE(body.Document()) << "it leaves with the last that shows it";
}

TEST_F(OlderData, APartThatTheCacheShowsIsPlacedToo) {
  const TestAssembly plant("Plant"), site("Site");
  // Passes 1 because the part, unlike the aged line, has no geometry discipline that its instance
  // could find.
  Shift(plant.Add(plant.Root(), body)->GetDiscipline("ASMGEOMETRY", 1), 7);
  site.Add(site.Root(), plant);
  Must(Values(plant.Root())->Unset(kPrdKeys.ASMPRODUCT_PrdVersion));
  Must(Values(plant.Root())->RemoveAll(kPrdKeys.ASMPRODUCT_BagRepsList));
  SaveWithOlderRoot(site);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  // Plant.1 was never given a place, and the dump shows such an instance without coordinates.
  EXPECT_EQ(TestAssembly::Open(site.Path()).Dump(), "Site\n  Plant.1\n    Body.1 at 7 0 0\n");
}

TEST_F(OlderData, AMoveAfterTheTranslationStays) {
  const TestAssembly plant("Plant");
  Shift(plant.Add(plant.Root(), body)->GetDiscipline("ASMGEOMETRY", 1), 7);
  SaveWithOlderRoot(plant);

  const TestAssembly opened = TestAssembly::Open(plant.Path());
  EXPECT_EQ(opened.Dump(), "Plant\n  Body.1 at 7 0 0\n");
  // The 7 came from the old discipline. After this move it must not be applied a second time, or
  // the 9 would be lost at the next opening.
  Place(opened.Find("Body.1"), 9, 0, 0);
  opened.Reopen(folder);
  EXPECT_EQ(opened.Dump(), "Plant\n  Body.1 at 9 0 0\n");
  EXPECT_FALSE(opened.Document()->GetDirty());
}

TEST_F(OlderData, AComponentThatWasMissingAtTheTranslationFindsItsPlaceLater) {
  MakeFirstModel();
  const TestAssembly plant("Plant");
  // Here the plant's root has a geometry discipline of its own, which the other tests that use
  // SaveWithOlderRoot do without.
  plant.Root()->GetDiscipline("ASMGEOMETRY", 1);
  Shift(plant.Add(plant.Root(), line)->GetDiscipline("ASMGEOMETRY", 0), 7);
  SaveWithOlderRoot(plant);

  std::filesystem::rename(folder.Path() / "Line.KIVProduct", folder.Path() / "Away");
  const TestAssembly opened = TestAssembly::Open(plant.Path());
  // The plant is saved in its translated form while the line cannot be found, so the 7 has to
  // outlast a save in which there is no component to give it to.
  opened.Reopen(folder);
  EXPECT_THAT(opened.Dump(), testing::HasSubstr("unresolved"));

  std::filesystem::rename(folder.Path() / "Away", folder.Path() / "Line.KIVProduct");
  // Opening the line by itself is enough: the plant that is already open shows it at 7. The second
  // Reopen then checks that the place was also written.
  TestAssembly::Open(line.Path());
  EXPECT_THAT(opened.Dump(), testing::HasSubstr("Line.1 at 7 0 0\n"));
  opened.Reopen(folder);
  EXPECT_THAT(opened.Dump(), testing::HasSubstr("Line.1 at 7 0 0\n"));
}

// The parameter is the tag to save with; one without characters stands for a save with no tag.
struct OlderTag : OlderData, testing::WithParamInterface<const char*> {};

TEST_P(OlderTag, ProductsWithBagsOnlyGetTheirVersion) {
  // Place puts the positions where the current model has them, so only the version is missing and
  // the translation has nothing to move.
  Place(line.Find("Pump.1"), 10, 0, 0);
  Place(line.Find("Pump.2"), 20, 0, 0);
  DropVersions();

  const TestAssembly opened =
      TestAssembly::Open(SaveAndClose(*GetParam() ? Texts{GetParam()} : Texts()));
  EXPECT_EQ(VersionOf(opened.Root()), 3);
  EXPECT_EQ(VersionOf(opened.Find("Pump.2")), 3);
  EXPECT_EQ(opened.Dump(), placed);
  opened.Reopen(folder);
  EXPECT_FALSE(opened.Document()->GetDirty());
}

INSTANTIATE_TEST_SUITE_P(Each, OlderTag, testing::Values("", kPrdTag2, kPrdTag3));

TEST_F(OlderData, AnOldBagIsConvertedWithItsShapesAndTheOwnPositions) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  GiveOldBag(pump);
  Place(line.Find("Pump.1"), 10, 0, 0);
  Place(line.Find("Pump.2"), 20, 0, 0);
  // Taken from the plant, one level above the converted bag, so that a change in how the pumps are
  // seen from outside shows too.
  const std::string before = plant.Dump();

  for (int round = 0; round < 2; ++round) {  // The second finds nothing to convert.
    EXPECT_EQ(KIVPrdUpgradeBag(pump), S_OK);
    EXPECT_EQ(plant.Dump(), before);
    // The conversion must not leave the occurrence in the plant with a position of its own, or it
    // would stop following the line.
    EXPECT_FALSE(KIVIBlockMovable_var(plant.Find("Line.1/Pump.1"))->IsLocal());
    const KIVIProductRep_var shapes(pump);
    EXPECT_EQ(TakeList(shapes->ListShapeRep()), (Texts{"Coarse", "Fine"}));
    EXPECT_EQ(shapes->GetDefaultName(), "Fine");
    EXPECT_TRUE(TakeList(Rep(shapes, "Coarse")->ListShapes())[1] == box);
  }
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), placed);
}

TEST_F(OlderData, ClosedDocumentsKeepTheirPositionsWhenAnOldBagIsConverted) {
  GiveOldBag(line.Root());
  GiveOldBag(pump);
  Place(line.Find("Pump.1"), 10, 0, 0);
  const TestAssembly plant("Plant"), site("Site");
  // Places are set on several levels: Pump.1 at 10 in the line, Line.1 at 7 and its Pump.2 at 0,
  // 2, 0 from the plant, and Line.1 of the first plant at 8 from the site.
  Place(plant.Add(plant.Root(), line), 7, 0, 0);
  Place(plant.Find("Line.1/Pump.2"), 0, 2, 0);
  site.Add(site.Root(), plant);
  site.Add(site.Root(), plant);
  Place(site.Find("Plant.1/Line.1"), 8, 0, 0);
  const std::string before = site.Dump();
  site.Save(folder);
  CloseAllDocuments();

  // Just the line is opened, converted and saved. Plant and site keep files that were written
  // against the old bags and must find their positions in the new ones later.
  const TestAssembly alone = TestAssembly::Open(line.Path());
  Must(KIVPrdUpgradeBag(alone.Root()));
  Must(KIVPrdUpgradeBag(alone.Find("Pump.1")->GetReferenceProduct()));
  alone.Save(folder);
  CloseAllDocuments();

  const TestAssembly opened = TestAssembly::Open(site.Path());
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(opened.Dump(), before);
    // The first path was placed from the site, the second follows the plant, and the third goes
    // down to a pump that the plant placed.
    for (const char* path : {"Plant.1/Line.1", "Plant.2/Line.1", "Plant.2/Line.1/Pump.2"}) {
      SCOPED_TRACE(path);
      EXPECT_EQ(ShapeNames(opened.Find(path)), (Texts{"Coarse", "Fine"}));
    }
    opened.Reopen(folder);
  }
}

TEST_F(OlderData, AnOldBagIsConvertedAtTheStartAndDocumentsKeepTheirPositionsInIt) {
  GiveOldBag(line.Root());
  const TestAssembly plant("Plant");
  Place(plant.Add(plant.Root(), line), 7, 0, 0);
  const std::string before = plant.Dump();
  plant.Save(folder);
  for (int round = 0; round < 2; ++round) {
    CloseAllDocuments();
    const TestAssembly opened = TestAssembly::Open(plant.Path());
    EXPECT_EQ(opened.Dump(), before);
    EXPECT_TRUE(TakeList(Rep(opened.Find("Line.1"), "Coarse")->ListShapes())[1]);
    // As the line's file keeps its old bag, the second round converts it once more, now under a
    // plant that was saved after a conversion. The plant's 7 has to fit both times.
    Must(KIVDocumentServices::Save(opened.Document()));  // and not the line
  }
}

TEST_F(OlderData, AComponentWithAnOldBagIsReplacedInItsPlace) {
  GiveOldBag(pump);
  const KIVIProduct_var old = Place(line.Find("Pump.1"), 10, 0, 0);
  const std::string before = line.Dump();
  TestApplication application;
  KIVIAProduct_var replaced;
  // What is done in here is what the Undo below takes back.
  application.Do([&] {
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(old), KIVIAProduct_var(body.Root()), 0,
                              replaced.Out()));
  });
  // The name of the new component is left open; what counts is that it stands at 10, where the
  // pump was.
  EXPECT_THAT(line.Dump(), testing::HasSubstr(" at 10 0 0"));
  EXPECT_EQ(ShapeNames(replaced), ShapeNames(body.Root()));

  line.Undo();
  EXPECT_EQ(line.Dump(), before);
  // Undo has to bring back the old bag's shapes too, not only the tree.
  EXPECT_EQ(ShapeNames(old), (Texts{"Coarse", "Fine"}));
}

TEST_F(OlderData, AnInstanceOfVersion2FollowsItsUpgradedReference) {
  MakeFirstModel();
  for (const char* name : {"Pump.1", "Pump.2"}) {
    // Brings the instances to version 2 while their reference is still of the first model.
    // Translating the reference afterwards leaves them a step behind it, and the opening has to
    // close that gap to version 3.
    EXPECT_EQ(KIVPrdBackupPos(line.Find(name)), S_OK);
    EXPECT_EQ(VersionOf(line.Find(name)), 2);
  }
  Must(KIVPrdTranslate(pump));

  const TestAssembly opened = TestAssembly::Open(SaveAndClose({kPrdTag3}));
  EXPECT_EQ(opened.Dump(), placed);
  EXPECT_EQ(VersionOf(opened.Find("Pump.1")), 3);
  // Exactly one bag: the step from version 2 must not add another to the one that is there.
  EXPECT_EQ(Values(opened.Find("Pump.1"))->GetListSize(kPrdKeys.ASMPRODUCT_BagRepsList), 1);
}

TEST_F(OlderData, MissingAttributesAreAddedToAProductAndItsInstances) {
  Must(KIVDefineCatalog("FirstModel.feat", "startup ASMPRODUCT\n  _Component list owned\n"));
  const KIVISpecObject_var old =
      KIVOsmSUHandler("ASMPRODUCT", "", "FirstModel.feat").Instanciate("Old", line.Container());
  const KIVISpecObject_var instance = old->Instanciate("Old.1", line.Container());

  EXPECT_EQ(KIVPrdBackPlugPos(old), S_FALSE);
  // The call went to the reference, yet the names are counted on the instance that was made from
  // it beforehand.
  EXPECT_EQ(TakeList(Values(instance)->ListAttrNames()).Size(), 11);
  // The first call answers S_FALSE after adding attributes; a repeat finds nothing to add and
  // answers E_FAIL.
  EXPECT_EQ(KIVPrdBackPlugPos(old), E_FAIL);
}

TEST_F(OlderData, AProductWithNoPlaceForAValueRefusesItAndLogsNothing) {
  Must(KIVDefineCatalog(
      "Bare.feat", "startup ASMPRODUCT\n  _RefProduct pointing self\n  _PubConnectors integer\n"));
  const KIVIPrdProperties_var bare =
      KIVOsmSUHandler("ASMPRODUCT", "", "Bare.feat").Instanciate("Bare", line.Container());
  // The product points to itself so that it counts as a reference; the check below makes sure of
  // it before the setters are tried.
  Must(Values(bare)->SetSpecObject(Values(bare)->GetAttrKey("_RefProduct"),
                                   KIVISpecObject_var(bare)));
  Must(KIVIProduct_var(bare)->IsReference());
  // Created after the preparations, so that its lines can only come from the refused calls.
  RecordingDataManager manager;

  using P = KIVIPrdProperties;
  for (const auto set : {&P::SetPartNumber, &P::SetRevision, &P::SetDefinition, &P::SetNomenclature,
                         &P::SetDescriptionRef, &P::SetDescriptionInst}) {
    EXPECT_EQ((bare.Get()->*set)("New"), E_FAIL);
  }
  EXPECT_EQ(bare->SetSource(KivProductSourceMade), E_FAIL);
  // A refused part number must not rename the feature either.
  EXPECT_EQ(KIVISpecObject_var(bare)->GetName(), "Bare");

  EXPECT_EQ(KIVIPrdObjectPublisher_var(bare)->Publish("Seat", nullptr), 0);
  // Publish answered 0, and no half-made publication may stay behind in the container.
  EXPECT_TRUE(line.Container()->ListMembersHere("KIVIPrdPublication").IsEmpty());
  EXPECT_THAT(manager.TakeLines(), testing::IsEmpty());
}

TEST_F(OlderData, TheMigrationSwitchMakesTheRootItsOwnReference) {
  Must(Values(line.Root())->Unset(kPrdKeys.ASMPRODUCT_RefProduct));
  const KIVUnicodeString path = SaveAndClose({kPrdTag3});
  // Set before the process starts, because the document is opened in there.
  const ScopedEnv on("PrdZYN4SP1Migration", "1");
  EXPECT_TRUE(
      InNewProcess([&] { EXPECT_EQ(TestAssembly::Open(path).Root()->IsReference(), S_OK); }));
}

TEST_F(OlderData, NothingIsTranslatedUnderTheSwitchThatSaysThereIsNoOlderData) {
  MakeFirstModel();
  const KIVUnicodeString path = SaveAndClose({});
  const ScopedEnv on("NoMorePartR1", "1");
  // Version 0 means that the attribute is still unset, so the opening left the product alone.
  EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(VersionOf(TestAssembly::Open(path).Root()), 0); }));
}

/// Writes a document whose root comes from a catalog that only the writing process knows.
KIVUnicodeString WriteWithLostRoot(const TemporaryFolder& folder, const std::string& type) {
  // The catalog is defined inside the new process, so the process that runs the test does not know
  // it when it opens the file.
  EXPECT_TRUE(InNewProcess([&] {
    Must(KIVDefineCatalog("Lost.feat", "startup " + type + "\n  _RefProduct pointing self\n"));
    const TestAssembly line("Line");
    const KIVISpecAttrAccess_var root =
        KIVOsmSUHandler(type.c_str(), "", "Lost.feat").Instanciate("Root", line.Container());
    Must(root->SetSpecObject(root->GetAttrKey("_RefProduct"), root));
    // The mark moves from the root that came with the assembly to the new one, so that the
    // document has a single root.
    KIVIProperty_var(root)->define_property("IsRoot", 1);
    KIVIProperty_var(line.Root())->delete_property("IsRoot");
    line.Save(folder);
  }));
  return folder.File("Line.KIVProduct");
}

TEST(LostStartUp, IsReportedOrRepairedAndTheFileStays) {
  const struct {
    const char* type;
    bool converts, opens;
  } cases[] = {{"ASMPRODUCT", false, false}, {"ASMPRODUCT", true, true}, {"UNKNOWN", true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.type << c.converts);
    const TemporaryFolder folder;
    const KIVUnicodeString path = WriteWithLostRoot(folder, c.type);
    const std::string file = folder.Read("Line.KIVProduct");
    // The setting holds beyond one opening, so each case sets it anew.
    KIVPrdRealPrivateServices::SetConvertBroken(c.converts);

    KIVDocument* document = nullptr;
    const HRESULT result = KIVDocumentServices::Open(path, document);
    EXPECT_EQ(ErrorKeyOf(result), c.opens ? "no failure" : "ProductERR_811");
    // Holds for the repaired case too: the repair happens in memory.
    EXPECT_EQ(folder.Read("Line.KIVProduct"), file);
    if (!c.converts) {
      const KIVIReporter_var reporter(KIVSession::GetPtrSession());
      // Guards the access below, as errors are counted from 1. The message has to name the catalog
      // that could not be found.
      ASSERT_GE(reporter->GetCount(), 1);
      EXPECT_EQ(reporter->GetError(1)->GetMsgId(), "ProductERR_812");
      EXPECT_EQ(reporter->GetError(1)->GetNLSRequestParams(), Texts{"Lost.feat"});
    }
    CloseAllDocuments();
  }
}

TEST(LastLoggedPart, IsTheLatestProductUntilItIsReleased) {
  const TestPart first("First"), second("Second");
  PrdLogNewPartForAutoSave(first.Root());
  PrdLogNewPartForAutoSave(second.Root());
  // A container is not a product, so logging it leaves the second part as the latest.
  PrdLogNewPartForAutoSave(first.Container());
  // Adopt takes over the reference that the getter hands out, so that it is released here.
  EXPECT_TRUE(KIVBaseUnknown_var::Adopt(PrdGetLastLoggedPart()) == second.Root());
  PrdReleaseLastLoggedPart();
  EXPECT_EQ(PrdGetLastLoggedPart(), nullptr);
}

}  // namespace
