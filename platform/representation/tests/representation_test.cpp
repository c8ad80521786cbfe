/*
 * Tests how representations list, load, draw and cache the shapes they refer to, and the bags and
 * scenes around them. The fixture has two documents: the crate's own, and a holder whose bag
 * refers to the crate through "Fine". Many tests save both and reopen only the holder, so that the
 * crate is known by its file alone, then check what loads it and what does not. Volumes tell what
 * is drawn: 6 is the crate as made, 12 the crate resized to 2 x 2 x 3, 8 a box of 2 x 2 x 2.
 */
#include <gmock/gmock.h>

#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIPrdLoadedMode.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVPrsRepModify.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/representation/tests/Shapes.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIModelFather.h"

/// What the test lets the work mode of shape documents draw; when it is empty, the work mode draws
/// nothing of its own.
struct WorkMode {
  KIVI3DGeoVisu_var drawn;
};

// Reads the shape to draw from the session's state at each call, so a test can change it at any
// time. With none set the query fails.
class TestLinkToVisu final : public KIVILinkToVisu {
  KIV_CLASS(TestLinkToVisu)

 public:
  HRESULT GetVisuObject(KIVI3DGeoVisu_var& object) override {
    object = KIVSessionState<WorkMode>().drawn;
    return object ? S_OK : E_FAIL;
  }
  HRESULT GetLinkableObject(KIVILinkableObject_var&) override { return E_FAIL; }
  HRESULT Lock() override { return S_OK; }
  HRESULT Unlock() override { return S_OK; }
  HRESULT IsDesignMode() override { return E_FAIL; }
};

class TestLoadedMode final : public KIVIPrdLoadedMode {
  KIV_CLASS(TestLoadedMode)

 public:
  // Checks that the caller passes the attribute and the index under which a link is stored, then
  // hands out a new link object as a raw pointer that nothing here keeps.
  HRESULT GetLinkToVisu(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& key,
                        KIVILinkToVisu*& link, int index, unsigned char&) override {
    EXPECT_FALSE(KIVISpecAttrAccess_var(source)->GetLink(KIVISpecAttrKey_var(key), index).empty());
    link = new TestLinkToVisu;
    return S_OK;
  }
};
KIV_DEFINE_CLASS(TestLoadedMode, KIVBaseUnknown, KIVCodeExtension, "KIVShape")
KIV_TIE(KIVIPrdLoadedMode, TestLoadedMode)

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

// Copies the list and deletes the original, so that a result handed over as a raw pointer can be
// compared in one expression. Null gives an empty list. The pointer passed in is not cleared and
// must not be used again.
template <class List>
List Owned(List* list) {
  return list ? *std::unique_ptr<List>(list) : List();
}

// A bag in a document of its own, with the representation "Fine" of the crate.
class Representation : public WithCrate {
 protected:
  void SetUp() override {
    WithCrate::SetUp();
    ASSERT_EQ(KIVDocumentServices::New("KIVShape", holder, folder.File("Holder.KIVShape")), S_OK);
    bag = Make("PRDBAGREP");
    fine = AddRepresentation("Fine");
    ASSERT_EQ(Stored()->AddShape(crate, "", ""), S_OK);
  }

  KIVISpecObject_var Make(const char* type) {
    return KIVOsmSUHandler(type, "", "ProductModel.feat").Instanciate("", ContainerOf(holder));
  }

  // The check is an EXPECT because ASSERT works only in functions that return void.
  KIVIPrdRepresentation_var AddRepresentation(const char* name) {
    const KIVIPrsRep_var made = Make("PRDREP");
    made->SetName(name);
    const KIVISpecAttrAccess_var attributes(bag);
    EXPECT_EQ(attributes->AppendSpecObject(attributes->GetAttrKey("_Reps"), made), S_OK);
    return made;
  }

  KIVIPrsRep_var Stored() { return fine; }

  // Both documents are saved before either is removed, so that the reopened holder finds its link
  // and the crate's file on disk. Only `holder` and `fine` are set anew here; tests that need the
  // crate again call Reopen first.
  void ReopenHolderAlone() {
    ASSERT_EQ(KIVDocumentServices::Save(document), S_OK);
    ASSERT_EQ(KIVDocumentServices::Save(holder), S_OK);
    ASSERT_EQ(KIVDocumentServices::Remove(holder), S_OK);
    ASSERT_EQ(KIVDocumentServices::Remove(document), S_OK);
    ASSERT_EQ(KIVDocumentServices::Open(folder.File("Holder.KIVShape"), holder), S_OK);
    fine = ContainerOf(holder)->ListMembersHere("KIVIPrsRep")[1];
  }

  void FillCache() {
    char* file = nullptr;
    const KIVIDocId_var id = Owned(Stored()->ListDocIds())[1];
    ASSERT_EQ(KIVPrdRepServices::SeekInCache(id, "cgr", file, 1, "", nullptr), S_OK);
    delete[] file;
  }

  KIVDocument* holder = nullptr;
  KIVIProductRep_var bag;
  KIVIPrdRepresentation_var fine;
  KIVListValKIVBaseUnknown_var* list = nullptr;
};

// Paths, types and the name come from the holder alone. Inside the no-load scope the unloaded
// shape is still listed, as one null entry, while the listing by interface fails and leaves `list`
// null.
TEST_F(Representation, LoadsAShapeOnlyWhenAskedForItAndAllowedTo) {
  ReopenHolderAlone();
  KIVListValKIVUnicodeString *paths = nullptr, *types = nullptr;
  ASSERT_EQ(Stored()->ListPaths(paths, types), S_OK);
  EXPECT_THAT(Owned(paths), ElementsAre(path));
  EXPECT_THAT(Owned(types), ElementsAre("KIVShape"));
  EXPECT_EQ(fine->GetName(), "Fine");
  {
    const KIVNoLoadScope noLoad;
    EXPECT_THAT(Owned(Stored()->ListShapes()), ElementsAre(nullptr));
    EXPECT_EQ(fine->ListShapes(list, IID_KIVBaseUnknown), E_FAIL);
    EXPECT_EQ(list, nullptr);
  }
  EXPECT_EQ(fine->GetLoadState(1), E_FAIL);

  // ListShapeAndRoots is the call that loads. Shapes count from 1, so state 1 turns to S_OK, while
  // 2 fails because there is no second shape.
  KIVListValKIVBaseUnknown_var shapes;
  ASSERT_EQ(KIVPrdRepServices::ListShapeAndRoots(fine, shapes), S_OK);
  EXPECT_EQ(fine->GetLoadState(1), S_OK);
  EXPECT_EQ(fine->GetLoadState(2), E_FAIL);
  Reopen();
  EXPECT_THAT(shapes, ElementsAre(crate));
}

TEST_F(Representation, WithTheCacheOnDrawsTheFileUntilTheShapeIsLoaded) {
  ReopenHolderAlone();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  EXPECT_EQ(Draw(fine)->Print(), "PRDREP\n");
  FillCache();
  ASSERT_EQ(fine->Visualize(), S_OK);
  EXPECT_EQ(Draw(fine)->Print(), "PRDREP\n  cgr triangles(12)\n");
  // Drawing from the file leaves the crate unloaded: its objects cannot be listed, but ListShapes
  // for linkable objects still gives an element of type cgr.
  EXPECT_EQ(fine->GetLoadState(1), E_FAIL);
  EXPECT_EQ(fine->ListObjects(list, IID_KIVBaseUnknown), E_FAIL);
  ASSERT_EQ(fine->ListShapes(list, IID_KIVILinkableObject), S_OK);
  EXPECT_STREQ(Owned(list)[1]->IsA(), "cgr");

  Reopen();
  ASSERT_EQ(fine->Connect(1), S_OK);
  EXPECT_THAT(Draw(fine)->Print().ConvertToChar(), StartsWith("PRDREP\n  Crate\n"));
  ASSERT_EQ(fine->SwapShape(RM_VISUALIZATION), S_OK);
  EXPECT_EQ(Draw(fine)->Print(), "PRDREP\n  cgr triangles(12)\n");
}

// The holder stands for a part: it has a bag, whose default shows the crate of another document.
TEST_F(Representation, TheFileOfAPartFollowsTheOtherDocumentsThatItShows) {
  const KIVIDocId_var part = holder->GetDocId();
  // Seeks the file of the part and measures what it draws; 0 means that no usable file was found.
  // With `produce` 0 the call only looks, with 1 it also makes a missing or outdated file. `owner`
  // frees the name whether or not the search succeeds.
  const auto volume = [&](int produce) {
    char* file = nullptr;
    const HRESULT result = KIVPrdRepServices::SeekInCache(part, "cgr", file, produce, "", nullptr);
    const std::unique_ptr<char[]> owner(file);
    return result == S_OK ? Volume(*Draw(KIVVisualizationFile::Open(part))) : 0;
  };
  ReopenHolderAlone();
  ASSERT_EQ(KIVDocumentServices::Remove(holder), S_OK);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  EXPECT_EQ(volume(/*produce=*/1), 6);
  EXPECT_EQ(KIVDocumentServices::GetDocumentInSession(path), nullptr);
  const auto* const head = KIVVisualizationFile::GetHead(part);
  ASSERT_TRUE(head && head->sources.size() == 1);
  EXPECT_EQ(head->sources[0].path, path);

  Reopen();
  // The crate in memory now has volume 12, but the file is judged by the stored document, which
  // still has 6. Saving makes the file outdated, so looking gives 0 and producing gives 2 x 2 x 3
  // = 12.
  Resize(2, 2, 3);
  EXPECT_EQ(volume(0), 6) << "the stored document is unchanged";
  SaveAndClose();
  EXPECT_EQ(volume(0), 0);
  EXPECT_EQ(volume(1), 12);
}

// The holder's file shows the bag's default, "Fine", with volume 6. "Coarse" shows the box of 2 x
// 2 x 2 from the same document, so a result of 8 proves that it did not take that file.
TEST_F(Representation, IsNotDrawnFromAFileThatHoldsAnother) {
  const double size[] = {2, 2, 2};
  KIVISpecObject_var box;
  ASSERT_EQ(KIVShapeServices::MakeBox(ContainerOf(holder), "Box", size, box), S_OK);
  const KIVIPrdRepresentation_var coarse = AddRepresentation("Coarse");
  ASSERT_EQ(KIVIPrsRep_var(coarse)->AddShape(box, "", ""), S_OK);
  ASSERT_EQ(KIVDocumentServices::Save(document), S_OK);
  ASSERT_EQ(KIVDocumentServices::Save(holder), S_OK);
  char* file = nullptr;
  ASSERT_EQ(KIVPrdRepServices::SeekInCache(holder->GetDocId(), "cgr", file, 1, "", nullptr), S_OK);
  delete[] file;
  ASSERT_EQ(coarse->SwapShape(RM_VISUALIZATION), S_OK);
  EXPECT_EQ(Volume(*Draw(coarse)), 8);
}

TEST_F(Representation, DrawsWhatTheWorkModeOfALoadedDocumentSays) {
  // The work mode names one face, so only its 2 triangles are drawn. RM_DESIGN passes over the
  // work mode and draws the whole crate.
  KIVSessionState<WorkMode>().drawn = KIVShapeServices::FindElement(crate, "Face.1");
  EXPECT_EQ(Draw(fine)->Print(), "PRDREP\n  Face.1 triangles(2)\n");
  ASSERT_EQ(fine->SwapShape(RM_DESIGN), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(fine)), 6);
}

TEST_F(Representation, AVirtualOneDrawsTheFileOfAReferenceThatIsNotLoaded) {
  ASSERT_NE(crate->Instanciate("Crate.1", ContainerOf(holder), 0), nullptr);
  ReopenHolderAlone();
  FillCache();
  // From here `fine` is no longer the stored representation but one made around the instance of
  // the crate that the reopened holder lists. Its volume comes from the file produced just before.
  fine = KIVNew<KIVVirtualRep>(KIVShapeServices::ListShapes(holder)[1]);
  EXPECT_EQ(fine->GetName(), "Default");
  EXPECT_EQ(Stored()->GetCount(), 1);
  EXPECT_DOUBLE_EQ(Volume(*Draw(fine)), 6);
  EXPECT_EQ(fine->ListShapes(list, IID_KIVBaseUnknown), E_FAIL);
  EXPECT_EQ(fine->GetLoadState(1), E_FAIL);
  EXPECT_EQ(Stored()->RemoveShape(1), E_FAIL);
}

// The crate lists a representation above it only while that one is connected. ConnectShared alone
// adds no entry; the Connect does. After one of each, the first Disconnect leaves `fine` listed
// and the second takes it out.
TEST_F(Representation, HearsItsShapesWhileSomebodyShowsIt) {
  const auto above = [&] { return Owned(KIVIModelFather_var(crate)->ListConnected()); };
  ASSERT_EQ(fine->Disconnect(), S_OK);
  Stored()->ConnectShared();
  EXPECT_THAT(above(), IsEmpty());
  ASSERT_EQ(fine->Connect(0), S_OK);
  ASSERT_EQ(fine->Disconnect(), S_OK);
  EXPECT_THAT(above(), ElementsAre(fine));
  ASSERT_EQ(fine->Disconnect(), S_OK);
  EXPECT_THAT(above(), IsEmpty());
}

// An instance of the bag has a default representation of its own, yet both draw one shared tree of
// the crate, which therefore has 2 parents.
TEST_F(Representation, InstancesShareTheDrawnShapeAndFollowItsChanges) {
  KIVIPrdRepresentation_var copy;
  ASSERT_EQ(
      KIVIProductRep_var(KIVISpecObject_var(bag)->Instanciate("", nullptr, 0))->GetDefaultRep(copy),
      S_OK);
  ASSERT_NE(copy, fine);
  Draw(fine);
  Draw(copy);
  EXPECT_EQ(Draw(crate)->GetNbParents(), 2);
  Resize(2, 2, 3);
  EXPECT_DOUBLE_EQ(Volume(*Draw(copy)), 12);

  // The event alone changes the drawing from the crate to nothing. The stored link stays, so
  // RemoveShape(1) below still has a shape to remove.
  const KIVListValKIVBaseUnknown_var before{crate}, after{nullptr};
  KIVIModelEvents_var(fine)->Dispatch(KIVPrsRepModify(fine, &before, &after));
  EXPECT_DOUBLE_EQ(Volume(*Draw(fine)), 0);

  ASSERT_EQ(application.Transaction([&] { EXPECT_EQ(Stored()->RemoveShape(1), S_OK); }), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(copy)), 0);
  // The link is stored in the holder, so the holder's undo brings it back. The resizing belongs to
  // the crate's document and stays: 12, not 6.
  ASSERT_EQ(holder->Undo(), S_OK);
  EXPECT_THAT(Owned(Stored()->ListShapes()), ElementsAre(crate));
  EXPECT_DOUBLE_EQ(Volume(*Draw(copy)), 12);
}

TEST_F(Representation, ShowsAShapeThatAnUndoBringsBackThoughItWasDrawnAnewMeanwhile) {
  const auto drawn = [&] { return std::string(Draw(fine)->Print().ToUtf8()); };
  const std::string before = drawn();
  const double size[] = {2, 2, 2};
  KIVISpecObject_var other;
  const std::function<void()> steps[] = {
      [&] { crate->remove(0); },
      [&] {
        ASSERT_EQ(KIVShapeServices::MakeBox(ContainerOf(holder), "Other", size, other), S_OK);
        ASSERT_EQ(Stored()->AddShape(other, "", ""), S_OK);
      }};
  for (const auto& step : steps) ASSERT_EQ(application.Transaction(step), S_OK);
  // Drawing here, with the crate gone, gives the representation a drawing of the new box only: 2 x
  // 2 x 2 = 8. The two undos, one in each document, must bring the crate into it again.
  EXPECT_DOUBLE_EQ(Volume(*Draw(fine)), 8);
  ASSERT_EQ(holder->Undo(), S_OK);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(drawn(), before);
}

TEST_F(Representation, AnUndoDrawsOnlyWhatItTouches) {
  const KIVISpecObject_var face = KIVShapeServices::FindElement(crate, "Face.1");
  Draw(fine);
  // The handle keeps this drawing alive, so a new one cannot get the same address and pass the
  // comparison below.
  const KIVRep_var triangles = Draw(face);
  ASSERT_EQ(application.Transaction([&] { ASSERT_EQ(crate->SetName("Box"), S_OK); }), S_OK);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_EQ(Draw(face), triangles.Get());
  Resize(2, 2, 3);
  ASSERT_EQ(document->Undo(), S_OK);
  EXPECT_DOUBLE_EQ(Volume(*Draw(fine)), 6);
}

TEST_F(Representation, TakesAFileWithoutLoadingIt) {
  ReopenHolderAlone();
  const KIVIPrsRep_var byPath = Make("PRDREP");
  EXPECT_EQ(byPath->AddShape(nullptr, "", ""), E_INVALIDARG);
  ASSERT_EQ(byPath->AddShape(nullptr, "", path), S_OK);
  EXPECT_EQ(KIVDocumentServices::GetDocumentInSession(path), nullptr);
  EXPECT_DOUBLE_EQ(Volume(*Draw(byPath)), 6);

  KIVListValKIVBaseUnknown_var roots;
  ASSERT_EQ(KIVPrdRepServices::ListShapeAndRoots(KIVIPrdRepresentation_var(byPath), roots), S_OK);
  Reopen();
  EXPECT_THAT(roots, ElementsAre(crate));
}

TEST_F(Representation, ABagKeepsItsDefault) {
  const KIVIPrdRepresentation_var coarse = AddRepresentation("Coarse");
  AddRepresentation("Hull");
  EXPECT_EQ(bag->GetVersion(), 3);
  EXPECT_EQ(bag->GetDefaultName(), "Fine");
  EXPECT_EQ(bag->SetDefaultRep("Rough"), E_FAIL);
  ASSERT_EQ(bag->SetDefaultRep("Coarse"), S_OK);
  KIVIPrdRepresentation_var found;
  // "Default" stands for whichever representation is the default. The result is its place, counted
  // from 1: "Coarse" was added second.
  EXPECT_EQ(bag->GetRep("Default", found, 0), 2);
  EXPECT_EQ(found, coarse);

  // "Fine" is no longer the default, so removing it leaves "Coarse". Removing "Default" takes out
  // "Coarse", and the remaining "Hull" moves up. After the last one is gone there is no default to
  // return.
  ASSERT_EQ(bag->RemoveShape("Fine"), S_OK);
  EXPECT_EQ(bag->GetDefaultName(), "Coarse");
  ASSERT_EQ(bag->RemoveShape("Default"), S_OK);
  EXPECT_EQ(bag->GetDefaultName(), "Hull");
  EXPECT_THAT(Owned(bag->ListShapeRep()), ElementsAre("Hull"));
  EXPECT_EQ(bag->RemoveShape("Fine"), E_FAIL);
  ASSERT_EQ(bag->RemoveShape("Hull"), S_OK);
  EXPECT_EQ(bag->GetDefaultRep(found), E_FAIL);
}

// The older type keeps plain names in `_ShapeNames` and the default's name in `_DftName`. No
// active name is written, so that one reads as empty.
TEST_F(Representation, ABagOfOlderDataTellsWhatItsConversionNeeds) {
  const KIVISpecAttrAccess_var old = Make("PRDBAGOFREPS");
  for (const char* name : {"A", "B"})
    ASSERT_EQ(old->AppendString(old->GetAttrKey("_ShapeNames"), name), S_OK);
  ASSERT_EQ(old->SetString(old->GetAttrKey("_DftName"), "B"), S_OK);
  bag = old;
  EXPECT_EQ(bag->GetVersion(), 2);
  EXPECT_EQ(bag->GetSize(), 2);
  EXPECT_EQ(bag->GetDefaultName(), "B");
  EXPECT_EQ(bag->GetActiveName(), "");
}

// Any feature can stand for a product: here the crate is the root and a face lies below it.
TEST_F(Representation, ASceneHoldsAllBelowItsRootUntilItIsReleased) {
  const KIVISpecObject_var face = KIVShapeServices::FindElement(crate, "Face.1");
  KIVITransientModelManager_var manager;
  KIVITransientModel_var scene, found;
  ASSERT_EQ(KIVTransientModelServices::OpenScene(crate, scene), S_OK);
  EXPECT_EQ(KIVTransientModelServices::GetTransientModelManager(bag, manager), E_FAIL);
  ASSERT_EQ(KIVTransientModelServices::GetTransientModelManager(face, manager), S_OK);
  ASSERT_EQ(manager->GetTransientModel(found), S_OK);
  EXPECT_EQ(found, scene);
  EXPECT_TRUE(document->Answers<KIVITransientModelManager>());
  EXPECT_FALSE(holder->Answers<KIVITransientModelManager>());

  // The scene lives as long as somebody holds it, so the test lets go of its handles before asking
  // again.
  manager = found = scene = nullptr;
  EXPECT_EQ(KIVTransientModelServices::GetTransientModelManager(face, manager), E_FAIL);
  EXPECT_FALSE(document->Answers<KIVITransientModelManager>());
}

TEST_F(Representation, ASceneAnswersOnlyForWhatItHasSet) {
  KIVITransientModel_var scene;
  ASSERT_EQ(KIVTransientModelServices::OpenScene(crate, scene), S_OK);
  // Saved now so that the last check can show that nothing set in the scene marks the document as
  // changed.
  ASSERT_EQ(KIVDocumentServices::Save(document), S_OK);
  KIVMathTransformation position;
  KIVListValKIVBaseUnknown_var active;
  KIVVisPropertiesValues hidden, read;
  hidden.SetShowAttr(KIVHidden);
  EXPECT_EQ(scene->GetPosition(crate, position), E_FAIL);
  EXPECT_EQ(scene->ListActiveReps(crate, active), E_FAIL);
  EXPECT_EQ(scene->GetPropertiesAtt(crate, read, KIVVisShow, KIVVisGlobal, 0, 0), E_FAIL);
  EXPECT_EQ(scene->IsProductVisible(crate), S_OK);
  EXPECT_EQ(KIVTransientModelServices::GetSceneProductUpdateStamp(nullptr, scene), 0);

  ASSERT_EQ(scene->SetPosition(crate, KIVMathTransformation(KIVMath3x3Matrix(), {1, 0, 0})), S_OK);
  for (int i = 0; i < 2; ++i) ASSERT_EQ(scene->AddActiveRep(crate, fine), S_OK);
  ASSERT_EQ(scene->InitActivation(crate), S_OK);
  ASSERT_EQ(scene->SetPropertiesAtt(crate, hidden, KIVVisShow, KIVVisGlobal, 0, 0), S_OK);
  ASSERT_EQ(scene->SetProductVisible(crate, 0), S_OK);

  int state = -1;
  EXPECT_EQ(scene->GetActivationState(crate, state), S_OK);
  EXPECT_EQ(state, 1);
  EXPECT_EQ(scene->GetPosition(crate, position), S_OK);
  EXPECT_FALSE(position.IsIdentity());
  EXPECT_EQ(scene->ListActiveReps(crate, active), S_OK);
  EXPECT_THAT(active, ElementsAre(fine));
  EXPECT_EQ(scene->GetPropertiesAtt(crate, read, KIVVisAll, KIVVisGlobal, 0, 0), E_FAIL);
  EXPECT_EQ(scene->GetPropertiesAtt(crate, read, KIVVisShow, KIVVisGlobal, 0, 0), S_OK);
  EXPECT_EQ(read, hidden);
  // E_FAIL means "not visible" here. Before anything was set the answer was S_OK, so products are
  // visible by default.
  EXPECT_EQ(scene->IsProductVisible(crate), E_FAIL);
  EXPECT_GT(KIVTransientModelServices::GetSceneProductUpdateStamp(nullptr, scene), 0);
  EXPECT_EQ(KIVTransientModelServices::GetSceneProductUpdateStamp(bag, scene), 0);
  EXPECT_FALSE(document->GetDirty());
}

}  // namespace
