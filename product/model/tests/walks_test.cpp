/*
 * Builds small assemblies and checks what the functions that walk, search and repair a product
 * tree answer for them. The fixture Walks gives each of its tests a fresh line, pump and bolt.
 * Tests about missing files save the line to a temporary folder, close all documents, change the
 * folder and open the line again. The tests outside the fixture check the splitting of file names
 * and the log of an abnormal end.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/ScopedEnv.h"
#include "product/errors/KIVProductLogError.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/PrdMissingDocuments.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;

namespace {

std::vector<std::string> NamesOf(const KIVListValKIVBaseUnknown_var& products) {
  std::vector<std::string> names;
  for (const KIVBaseUnknown_var& product : products) names.push_back(NameOf(product));
  return names;
}

/// Line holds the local product Skid, on which stand two pumps with a bolt each.
struct Walks : testing::Test {
  Walks() {
    // The bolt goes into the pump once, and both instances of the pump in the line then show a
    // Bolt.1 below them.
    pump.Add(pump.Root(), bolt);
    line.Add(skid, pump);
    line.Add(skid, pump);
  }

  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
  // Members are initialized in the order of their declaration, so this one has to stand after
  // `line`.
  const KIVIProduct_var skid = line.Add(line.Root(), "Skid");
};

TEST_F(Walks, GoInTheirOrdersAndLeaveOutWhatIsInactive) {
  KIVListValKIVBaseUnknown_var frontier, all;
  Must(KIVPrdPrivateServices::GetFrontierProducts(line.Root(), frontier));
  // The walk passes through Skid.1, which has no document of its own, and stops at the pumps
  // without listing their bolts.
  EXPECT_THAT(NamesOf(frontier), ElementsAre("Pump.1", "Pump.2"));

  const KIVIProduct_var first = line.Find("Skid.1/Pump.1/Bolt.1");
  EXPECT_THAT(NamesOf(PrdGetAncestors(first)), ElementsAre("Line", "Skid.1", "Pump.1"));
  EXPECT_EQ(PrdFindCommonAncestor(first, line.Find("Skid.1/Pump.2")), line.Root());
  // The bolt seen from the line leads back to the component in the pump's own document.
  EXPECT_EQ(KIVPrdPrivateServices::PrdGiveFirstInstance(first), pump.Find("Bolt.1"));

  // This bolt directly below the root is inactive. The list below therefore has just the two bolts
  // of the pumps, children before their father and the last sibling first.
  Must(KIVIPrdGhost_var(line.Add(line.Root(), bolt))->Deactivate());
  KIVPrdServices::GetAllChildrenFromPrd(line.Root(), all);
  EXPECT_THAT(NamesOf(all), ElementsAre("Bolt.1", "Pump.2", "Bolt.1", "Pump.1", "Skid.1", "Line"));

  KIVListPtrKIVDocument pointing;
  KIVPrdPrivateServices::GetAllPointingDocsList(pointing, bolt.Document());
  EXPECT_THAT(pointing, testing::UnorderedElementsAre(line.Document(), pump.Document()));
}

TEST_F(Walks, FindWhatAProductOwnsBelowAnInstanceThatHasNoCopyOfItYet) {
  // The bag is made on the reference of the pump, before anything asks for it below an instance.
  const KIVISpecObject_var bag = GetBagRepFeature(pump.Root(), KIVRep2D, 0, /*create=*/1, 0);
  EXPECT_EQ(bag->GetName(), "2DNC");
  const KIVIProduct_var instance = line.Find("Skid.1/Pump.2");
  KIVISpecObject_var copy, original;
  Must(KIVPrdFindSubObjectInstance(bag, instance, copy));
  EXPECT_EQ(copy->GetFather(), instance);
  // Asking with `create` set gives the same object, so the search has left no second bag behind.
  EXPECT_EQ(copy, GetBagRepFeature(instance, KIVRep2D, 0, /*create=*/1, 0));
  // The search also works upwards, from the copy in the instance to the original in the reference.
  Must(KIVPrdFindSubObjectInstance(copy, pump.Root(), original));
  EXPECT_EQ(original, bag);
  // The bolt is no instance of the pump, so nothing below it can correspond to the bag.
  EXPECT_EQ(KIVPrdFindSubObjectInstance(bag, bolt.Root(), copy), E_FAIL);
}

TEST_F(Walks, AMissingDocumentBreaksItsComponentsWhichStillNameIt) {
  const TemporaryFolder folder;
  line.Save(folder);
  const KIVUnicodeString path = bolt.Path();
  // With the documents closed, opening the line has to look for the bolt on disk.
  CloseAllDocuments();
  std::filesystem::remove(path.ConvertToChar());
  const TestAssembly opened = TestAssembly::Open(line.Path());

  const KIVIProduct_var lost = opened.Find("Skid.1/Pump.2/Bolt.1");
  EXPECT_TRUE(KIVPrdIsABrokenProduct(lost));
  // The break stays with the component whose file is gone; the pump above it was loaded.
  EXPECT_FALSE(KIVPrdIsABrokenProduct(lost->GetFatherProduct()));
  EXPECT_EQ(KIVPrdReferencePath(lost), path);
  KIVDocument* document = nullptr;
  // Skid is a local product, so it has no document to answer.
  EXPECT_EQ(GetReferenceDoc(opened.Find("Skid.1"), document), E_FAIL);
  EXPECT_EQ(GetReferenceDoc(lost->GetFatherProduct(), document), S_OK);
  EXPECT_EQ(document, pump.Document());
}

TEST_F(Walks, ALocalReferenceIsDeletedOnlyWithoutInstancesOrByForce) {
  const KIVIProduct_var reference = skid->GetReferenceProduct();
  // Skid.1 is still an instance of this reference, so the call without force has to leave it
  // alone.
  KIVPrdRealPrivateServices::DeleteLocalRef(reference, /*force=*/0);
  EXPECT_FALSE(reference->IsNull());
  Must(KIVIPrdGhost_var(skid)->Deactivate());
  // This call gets the root of the line, not the local reference. It has to delete the reference
  // of the inactive Skid.1 and spare the roots of both documents.
  KIVPrdRealPrivateServices::DeleteLocalRef(line.Root(), /*force=*/1);
  EXPECT_TRUE(reference->IsNull());
  EXPECT_FALSE(line.Root()->IsNull() || pump.Root()->IsNull());
}

TEST_F(Walks, AMessageIsReportedOnceUnderTheFirstName) {
  PrdReportError(skid, 3, "ProductERR_906", {"a"});
  // Same message and same argument as before, so another product adds no entry. The argument "b"
  // in the next call does, which makes two.
  PrdReportError(line.Root(), 3, "ProductERR_906", {"a"});
  PrdReportError(nullptr, 3, "ProductERR_906", {"b"});
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  ASSERT_EQ(reporter->GetCount(), 2);
  EXPECT_EQ(reporter->GetName(1), "Skid.1");
}

TEST_F(Walks, ARetryAddsWhatWasOpenedAgainAndAStandInForWhatWasNot) {
  KIVListValKIVUnicodeString paths{"Pump.KIVProduct", "away/Cover.model"};
  KIVListValKIVBaseUnknown_var products{pump.Root()};
  // Two paths against one product: the lists must be equally long, as entry i of one belongs to
  // entry i of the other.
  EXPECT_EQ(PrdRetryOpenSession(&paths, &products, line.Root()), E_FAIL);

  // A null product marks the second path as not opened. Its component still gets the name Cover.1,
  // from the path without folder and extension.
  products.Append(KIVBaseUnknown_var());
  Must(PrdRetryOpenSession(&paths, &products, line.Root()));
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Skid.1", "Pump.1", "Cover.1"));
  EXPECT_TRUE(line.Find("Cover.1")->IsAssociatedToShape(-1));
}

TEST_F(Walks, AnEditOfTheLinksFindsADocumentThatWasMissing) {
  const TemporaryFolder folder;
  const std::string whole = line.Dump();
  line.Save(folder);
  CloseAllDocuments();
  std::filesystem::rename(folder.Path() / "Pump.KIVProduct", folder.Path() / "away");
  const TestAssembly opened = TestAssembly::Open(line.Path());
  // Makes sure that the loss of the pump shows in the dump; otherwise the last comparison would
  // prove nothing.
  ASSERT_NE(opened.Dump(), whole);

  std::filesystem::rename(folder.Path() / "away", folder.Path() / "Pump.KIVProduct");
  ActionOnEditLinks(nullptr, opened.Root());
  EXPECT_EQ(opened.Dump(), whole);
}

TEST(FileNames, LoseOnlyAnExtensionOfTheirOwn) {
  const char* const cases[][3] = {{"dir/a.b.c", "a.b", "c"}, {"dir.x/plain", "plain", "before"}};
  for (const auto& [path, wantedName, wantedExtension] : cases) {
    // The extension starts as "before" to tell an untouched output from an emptied one: the dot in
    // "dir.x/plain" belongs to the folder, so nothing is written.
    KIVUnicodeString folder, name, extension = "before";
    EXPECT_EQ(KIVPrdFileSplit(path, /*check=*/1, folder, name, extension), 0);
    EXPECT_EQ(KIVPrdFileSplit(path, /*check=*/0, folder, name, extension), 1);
    EXPECT_EQ(name, wantedName);
    EXPECT_EQ(extension, wantedExtension);
  }
  const unsigned char block[8] = {0xAB, 0x05};
  // The ten digits are cut to eight, 01234567, while the shorter texts go in whole and without
  // padding.
  EXPECT_EQ(BuildWUMBuuid(block, block, "0123456789", "short", "e"),
            "AB05000000000000AB0500000000000001234567shorte");
}

TEST(AbnormalEndLog, AppendsToTheFileOfTheMinuteInAFolderOfAnyLength) {
  const TemporaryFolder folder;
  // Each folder name stays below the 255 characters that common file systems allow, but together
  // they make a path of over 400.
  const std::string deep = std::string(200, 'a') + "/" + std::string(200, 'b') + "/";
  // Only the folder of this value counts: the log is read below from `deep`, under a name made
  // from the time.
  const ScopedEnv log("KIVErrorLog", folder.File(deep + "errors").ConvertToChar());
  // A fixed clock keeps both calls and the name computed below in the same minute.
  KIVSetClock([] { return 1'000'000'000; });
  KIVProductLogError().ProductLogAbend();
  KIVProductLogError().ProductLogAbend();
  const KIVUnicodeString name = KIVTime().ConvertToString("ProductLogError_d%j_h%Hm%M.txt");
  EXPECT_THAT(folder.Read(deep + name.ConvertToChar()),
              testing::ContainsRegex("LAST_INTERACTIONS.*STACK_TRACE.*LAST_INTERACTIONS"));
}

}  // namespace
