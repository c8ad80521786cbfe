/*
 * Tests how an input, the link from a part designed in the context of an assembly to a face of a
 * neighbour, keeps its target, its context and its up-to-date state through renames, moves,
 * replacement, undo, reopening and files that are not loaded. DesignedBracket supplies the
 * assembly line with the parts bracket and pump, and Design makes an input in one of three forms.
 * Most changes run inside application.Do, and the tests count on one step of Undo or Redo for
 * each. Results are compared as text such as "Face.2 of Line/Pump.1", with "none" for no context
 * and "nothing" for no target. The last suites turn to the proxies behind inputs, families and
 * publications, and to publications found from geometry.
 */
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVCrossDocumentLinks.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/knowledge/KIVCke.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/RecordingDataManager.h"
#include "product/context/PrsContextServices.h"
#include "product/context/tests/DesignedBracket.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIContextualLinkOwner.h"
#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/KIVPrsProxyServices.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/publications/PrdPublicationFeature.h"

#include <filesystem>
#include <map>
#include <random>
#include <set>

/// A product that uses an input, and notes what it hears of it.
class ListeningLinkOwner final : public KIVIContextualLinkOwner {
  KIV_CLASS(ListeningLinkOwner)

 public:
  void OnLinkRemoved(KIVBaseUnknown*) override { heard.insert("removed"); }
  void OnLinkChanged(KIVNotification*) override { heard.insert("changed"); }

  // Static, since the tests hold no object of this class and read the notes by its name. The notes
  // outlive the change and the test that caused them, so a test clears them right before the
  // change it wants to hear of. As a set it tells which kinds of message came, not how often.
  static inline std::set<std::string> heard;
};

// Tied to the type "ASMPRODUCT" and not to a single object, so a product that has an input among
// its attributes reports here without being registered by the test.
KIV_DEFINE_CLASS(ListeningLinkOwner, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIContextualLinkOwner, ListeningLinkOwner)

namespace {

void Rename(const KIVIProduct_var& product, const char* name) {
  Must(KIVIPrdHandleImpactsOnInstance_var(product)->RenameInstance(name));
}

/// What the stored data lead to, whatever the input has cached.
std::string StoredTargetOf(const Input& input) {
  (void)KIVPrdInputAdapter_var(input)->ResolveAgain();
  // The result of resolving again is dropped on purpose: a target that is not found shows as
  // "nothing" in the returned text, and the callers compare that text.
  return TargetOf(input);
}

// Runs a test once for each form of input. The forms differ in the face they lead to, so
// expectations go through FaceOf and stay free of the form.
struct InputOfAnyForm : DesignedBracket, testing::WithParamInterface<Form> {
  // Design(Form::Published) leads to the face published as "Flange", Face.2, and the other two
  // forms to Face.1. For "Feed" the result is "Face.2 of Line/Feed" or "Face.1 of Line/Feed". The
  // prefix is fixed, so this serves only for products directly below Line.
  std::string FaceOf(const std::string& product) const {
    return (GetParam() == Form::Published ? "Face.2 of Line/" : "Face.1 of Line/") + product;
  }
  // Looks the input up anew at each call, because an input held from before a Reopen belongs to
  // the closed document. It also finds an input whose context is unset or not open. Without an
  // input, at(0) throws and the test fails there.
  Input Stored() const { return InputsOf(bracket.Root(), 1).at(0); }
};

INSTANTIATE_TEST_SUITE_P(Forms, InputOfAnyForm,
                         testing::Values(Form::Published, Form::Virtual, Form::Direct));

// The names run Pump.1, Feed, Pump.1 by undo, Feed by redo, and Main after the first reopening.
// The last rename meets an input that has resolved nothing in this session, so it can be followed
// only through what was stored.
TEST_P(InputOfAnyForm, KeepsItsTargetThroughRenamesUndoAndReopening) {
  application.Do([&] { Design(GetParam()); });
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Pump.1"));
  application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });
  EXPECT_EQ(StoredTargetOf(Stored()), FaceOf("Feed"));
  line.Undo();
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Pump.1"));
  line.Redo();

  line.Reopen(folder);
  application.Do([&] { Rename(line.Find("Feed"), "Main"); });  // before anybody asked the input
  line.Reopen(folder);
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Main"));
  EXPECT_EQ(ContextOf(Stored()), "Line/Bracket.1");
}

TEST_P(InputOfAnyForm, IsUnsetAlsoWhereItWasMadeFromAnother) {
  application.Do([&] {
    Design(GetParam());
    KIVISpecObject_var(Stored())->Update();
  });
  // The second input is an instance of the first, so its values may come from there. Unsetting it
  // has to hide them in the instance and leave the original as it is, which the last two checks
  // look at.
  const Input other = KIVISpecObject_var(Stored())->Instanciate("Other", bracket.Container());
  EXPECT_EQ(TargetOf(other), FaceOf("Pump.1"));
  application.Do([&] { line.Remove(line.Find("Bracket.1")); });
  application.Do([&] { Must(other->UnsetContext()); });
  // Takes back the unsetting alone. The removal of Bracket.1 is the step before it and needs the
  // second Undo, so between the two the context is still missing.
  line.Undo();
  EXPECT_EQ(ContextOf(other), "none") << "the component is still gone";
  line.Undo();
  application.Do([&] { Must(other->UnsetContext()); });
  // Both texts are joined so that one comparison checks both: "none" for the context and "nothing"
  // for the target.
  EXPECT_EQ(ContextOf(other) + TargetOf(other), "nonenothing");
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Pump.1"));
  EXPECT_EQ(KIVPrsInputServices::IsInputUpToDate(Stored()), S_OK) << "and has its proxy";
}

TEST_F(DesignedBracket, AnInputStaysUnsetWhenARemovedContextComesBackWithItsFile) {
  application.Do([&] { Design(Form::Direct); });
  line.Save(folder);
  application.Do([&] { TestAssembly::Remove(line.Find("Bracket.1")); });
  application.Do([&] { Must(InputsOf(bracket.Root(), 1).at(0)->UnsetContext()); });
  // Saves the bracket alone. The file of the line was written before the removal and still holds
  // Bracket.1, so opening it brings the component back beside an input that was stored as unset.
  Must(KIVDocumentServices::Save(bracket.Document()));
  const KIVUnicodeString file = line.Path();
  CloseAllDocuments();
  const TestAssembly saved = TestAssembly::Open(file);
  const Input input = InputsOf(saved.Find("Bracket.1")->GetReferenceProduct(), 1).at(0);
  EXPECT_EQ(ContextOf(input) + TargetOf(input), "nonenothing");
}

TEST_P(InputOfAnyForm, IsUpToDateWhereAnEarlierReleaseHasUnsetIt) {
  application.Do([&] {
    Design(GetParam());
    KIVISpecObject_var(Stored())->Update();
  });
  // The stamps are copied while the input still has its context, and written back after
  // UnsetContext with whose at 0. This leaves an unset input that carries stamps nonetheless, and
  // such stamps must not make it out of date after reopening.
  PrdSeenStamps left = PrdSeenStamps::Of(Stored());
  for (PrdStamp& stamp : left) stamp.whose = 0;
  application.Do([&] {
    Must(Stored()->UnsetContext());
    Must(left.StoreIn(Stored()));
  });
  line.Reopen(folder);
  EXPECT_TRUE(KIVISpecObject_var(Stored())->IsUpToDate());
}

TEST_P(InputOfAnyForm, TellsItsUsersOfANewFaceAfterItsNeighbourCameBack) {
  application.Do([&] { Design(GetParam()); });
  const KIVISpecObject_var user = bracket.Root();
  // An attribute of the kind KIVAttrIn makes the input something that the root of the bracket
  // depends on. Without it the root would be no user of the input, and the listener would have
  // nothing to hear.
  user->AddAttribute("Uses", tk_component, KIVAttrIn);
  const KIVISpecAttrAccess_var values(user);
  Must(values->SetSpecObject(values->GetAttrKey("Uses"), Stored()));
  line.Save(folder);
  KIVIProduct_var neighbour = line.Find("Pump.1");
  application.Do([&] { Must(KIVPrdLoadServices::Unload(neighbour, nullptr)); });
  application.Do([&] { Must(KIVPrdLoadServices::Load(neighbour)); });
  // Unloading and loading may have been noted as well. Clearing here makes sure that a "changed"
  // found below comes from the resizing.
  ListeningLinkOwner::heard.clear();
  const KIVISpecObject_var shape(KIVShapeServices::ListShapes(pump.Document())[1]);
  const double size[] = {2, 2, 2};
  application.Do([&] { Must(KIVShapeServices::ResizeBox(shape, size)); });
  EXPECT_THAT(ListeningLinkOwner::heard, testing::Contains("changed"));

  ListeningLinkOwner::heard.clear();
  // Either word will do here, since what counts is that the user is told at all when the shape
  // with the face goes.
  application.Do([&] { LifeCycleObject_var(shape)->remove(0); });
  EXPECT_FALSE(ListeningLinkOwner::heard.empty()) << "its face is gone";
}

TEST_F(DesignedBracket, AnInputWhosePathIsGivenAsTextFollowsTheNextRenameAlsoAfterAnUndo) {
  Input input;
  application.Do([&] { input = Design(Form::Virtual); });
  const KIVIPLMVirtualLink_var link(input);
  KIVUnicodeString path;
  Must(link->GetFullPath(path));
  // Only the name within the path is exchanged, so the input now leads to the same face of the
  // other instance. The rename to "Main" that follows tests whether a path set as text is also
  // registered with its new neighbour.
  path.ReplaceSubString("Pump.1", "Pump.2");
  application.Do([&] { Must(link->SetFullPath(path)); });
  application.Do([&] { Rename(line.Find("Pump.2"), "Main"); });
  EXPECT_EQ(StoredTargetOf(input), "Face.1 of Line/Main");
  // The first Undo takes back the rename, the second the path. The input is then on Pump.1 again
  // and has to be registered there, or it would miss the rename to "Feed".
  line.Undo();
  line.Undo();
  application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });
  EXPECT_EQ(StoredTargetOf(input), "Face.1 of Line/Feed");
}

TEST_F(DesignedBracket, AnInputThatIsGivenANameAsTextPointsAtWhatHasItToday) {
  Input input;
  application.Do([&] { input = Design(Form::Virtual); });
  // Saved while the neighbour is still called Pump.1. After that the old neighbour becomes "Main"
  // and a new instance takes over the free name, so a path that was resolved by the saved name
  // would lead to the wrong one of the two.
  line.Save(folder);
  application.Do(
      [&] { Must(KIVIPrdProperties_var(line.Find("Pump.1"))->SetInstanceName("Main")); });
  application.Do([&] { ASSERT_EQ(NameOf(line.Add(line.Root(), pump)), "Pump.1"); });
  const KIVIPLMVirtualLink_var link(input);
  KIVUnicodeString path;
  Must(link->GetPublicPath(path));
  application.Do([&] { Must(link->SetPublicPath(path)); });
  EXPECT_EQ(StoredTargetOf(input), "Face.1 of Line/Main") << "what was read leads where it did";
  Must(link->GetFullPath(path));
  application.Do([&] { Must(link->SetFullPath(path)); });
  EXPECT_EQ(StoredTargetOf(input), "Face.1 of Line/Main");
  // Only now does the text itself name Pump.1, and it has to mean the instance that bears the name
  // today, not the one that had it when the file was saved.
  path.ReplaceSubString("Main", "Pump.1");
  application.Do([&] { Must(link->SetFullPath(path)); });
  EXPECT_EQ(StoredTargetOf(input), "Face.1 of Line/Pump.1");
}

TEST_P(InputOfAnyForm, IsLeftAloneByRenamesOfANeighbourThatItPointsAtNoMore) {
  // Four rounds for each form: two new targets, each with the change undone or undone and redone.
  // A round makes an input of its own, so the inputs of the former rounds are still there in the
  // later ones.
  for (const Form other : {Form::Published, Form::Virtual}) {
    for (const bool isRedone : {false, true}) {
      Input input;
      application.Do([&] { input = Design(GetParam()); });
      const std::string before = TargetOf(input);
      application.Do([&] { Aim(input, other, "Pump.2", "Face.4"); });  // which is published
      const std::string after = TargetOf(input);
      bracket.Undo();
      if (isRedone) bracket.Redo();
      // The neighbour that the input does not point at after the round's undo or redo. Undone, the
      // input is back on Pump.1 and Pump.2 is renamed; redone, it is on Pump.2 and Pump.1 is
      // renamed. An entry left behind at that neighbour would pull the input to "Feed".
      const char* const left = isRedone ? "Pump.1" : "Pump.2";
      application.Do([&] { Rename(line.Find(left), "Feed"); });
      EXPECT_EQ(StoredTargetOf(input), isRedone ? after : before);
      // Gives the name back, since the next round looks up Pump.1 and Pump.2 again.
      application.Do([&] { Rename(line.Find("Feed"), left); });
    }
  }
}

TEST_P(InputOfAnyForm, GoesOutOfDateWhenAProductOnTheWayMoves) {
  application.Do([&] {
    Design(GetParam());
    KIVISpecObject_var(Stored())->Update();
  });
  line.Reopen(folder);
  // The input has not been asked since the reopening, so it cannot compare with a position noted
  // in this session. It has to find the move from what Update had stored.
  application.Do([&] { Place(line.Find("Pump.1"), 1, 0, 0); });
  EXPECT_FALSE(KIVISpecObject_var(Stored())->IsUpToDate()) << "moved before anybody asked";

  // The path from the context to the target touches Bracket.1 and Pump.1 but not Pump.2. A move of
  // either of the first two changes their relative position, while a move of Pump.2 must leave the
  // input up to date.
  for (const auto& [moved, matters] :
       {std::pair("Pump.1", true), {"Pump.2", false}, {"Bracket.1", true}}) {
    SCOPED_TRACE(moved);
    const KIVISpecObject_var input(Stored());
    application.Do([&] { input->Update(); });
    ASSERT_TRUE(input->IsUpToDate());
    // The name is captured as a copy with an initializer because C++17 does not let a lambda
    // capture a structured binding.
    application.Do([&, name = moved] { Place(line.Find(name), 5, 0, 0); });
    EXPECT_EQ(!input->IsUpToDate(), matters);
  }
}

TEST_P(InputOfAnyForm, IsAsItWasAfterTheUndoOfAChangeThatItFoundOnlyWhenAsked) {
  application.Do([&] {
    Design(GetParam());
    KIVISpecObject_var(Stored())->Update();
  });
  // One change that takes the target away and one that only moves it. Both happen right after a
  // reopening, so the input learns of them only by the question that follows.
  const std::function<void()> changes[] = {[&] { line.Remove(line.Find("Pump.1")); },
                                           [&] { Place(line.Find("Pump.1"), 1, 0, 0); }};
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    line.Reopen(folder);
    application.Do(change);
    EXPECT_FALSE(KIVISpecObject_var(Stored())->IsUpToDate());
    line.Undo();
    // Renewing the watch twice in a row must do no more than doing it once. Neither call may take
    // the present state for a new one, or the undone change would still count and the later Redo
    // and Undo would give wrong answers.
    for (int i = 0; i < 2; ++i) KIVPrdInputAdapter_var(Stored())->RenewWatch();
    EXPECT_TRUE(KIVISpecObject_var(Stored())->IsUpToDate());
    line.Redo();
    EXPECT_FALSE(KIVISpecObject_var(Stored())->IsUpToDate());
    line.Undo();
    EXPECT_TRUE(KIVISpecObject_var(Stored())->IsUpToDate());
  }
}

TEST_P(InputOfAnyForm, IsUpToDateAgainWhenBothItsNeighbourAndItsContextAreBack) {
  application.Do([&] {
    Design(GetParam());
    KIVISpecObject_var(Stored())->Update();
  });
  application.Do([&] { line.Remove(line.Find("Pump.1")); });
  EXPECT_FALSE(KIVISpecObject_var(Stored())->IsUpToDate());
  application.Do([&] { line.Remove(line.Find("Bracket.1")); });
  (void)KIVISpecObject_var(Stored())->IsUpToDate();  // must not mark the input
  // The first Undo brings back Bracket.1, the second Pump.1. The input was asked both with the
  // neighbour gone and with the context gone too, and neither answer may stick once both are back.
  line.Undo();
  line.Undo();
  EXPECT_TRUE(KIVISpecObject_var(Stored())->IsUpToDate());
}

/// A shape that is computed from an input does not ask it: it has to be told.
struct ShapeOnInput : InputOfAnyForm {
  // The base has to run first, as it makes the bracket and the line. The shape then gets the input
  // as one of its in-objects, which is the link by which it is told of changes, and Update gives
  // the tests a start where both are up to date.
  void SetUp() override {
    InputOfAnyForm::SetUp();
    shape = bracket.AddBox(1, 1, 1);
    application.Do([&] {
      Design(GetParam());
      shape->AddINObject(KIVISpecObject_var(Stored()));
    });
    Update();
  }
  // The input goes first, since the shape is computed from it. The assertion ends only this method
  // when it fails, so the calling test goes on after it.
  void Update() {
    application.Do([&] {
      KIVISpecObject_var(Stored())->Update();
      shape->Update();
    });
    ASSERT_TRUE(shape->IsUpToDate());
  }
  // Found by name at each call, because cutting and pasting puts another object in the place of
  // the first.
  KIVIProduct_var Neighbour() const { return line.Find("Pump.1"); }

  KIVISpecObject_var shape;
};
INSTANTIATE_TEST_SUITE_P(Forms, ShapeOnInput,
                         testing::Values(Form::Published, Form::Virtual, Form::Direct));

TEST_P(ShapeOnInput, HearsOfTheNextMoveWhateverWayLeadsToTheNeighbour) {
  // Each entry disturbs another part of the way from the input to its neighbour: the published
  // name, the instance name, the instance itself and its activation. They run one after the other
  // on the same input and are not taken back, so "Rim" stays in force for the later ones.
  const std::pair<const char*, std::function<void()>> changes[] = {
      {"another public name", [&] { Pump()->RenamePublication("Flange", "Rim"); }},
      {"another name and back",
       [&] {
         Rename(Neighbour(), "Main");
         Rename(line.Find("Main"), "Pump.1");
       }},
      {"cut and pasted",
       [&] {
         Must(KIVSpecClipboard::Cut({Neighbour()}));
         KIVListValKIVBaseUnknown_var pasted;
         Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
       }},
      {"switched off and on", [&] {
         Must(KIVIPrdGhost_var(Neighbour())->Deactivate());
         Must(KIVIPrdGhost_var(Neighbour())->Activate());
       }}};
  // Grows by one for each entry, so the neighbour goes to 1, 2, 3 and 4. Placing it twice at one
  // position would be no move, and the shape would rightly stay up to date.
  double x = 0;
  for (const auto& [what, change] : changes) {
    SCOPED_TRACE(what);
    application.Do(change);
    // Clears whatever the change itself has set off. Only then does the check below prove that the
    // move was heard, and not an earlier event.
    Update();
    application.Do([&] { Place(Neighbour(), ++x, 0, 0); });
    EXPECT_FALSE(shape->IsUpToDate());
    Update();
  }
}

TEST_P(ShapeOnInput, HearsOfTheNextMoveOfItsOwnComponentThatWasCutAndPasted) {
  application.Do([&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({line.Find("Bracket.1")}));
    Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  });
  // Needed between the pasting and the move, so that the shape can be out of date only by the move
  // of the pasted component.
  Update();
  application.Do([&] { Place(line.Find("Bracket.1"), 5, 0, 0); });
  EXPECT_FALSE(shape->IsUpToDate());
}

TEST_P(ShapeOnInput, HearsThatThePlaceInWhichItWasDesignedHasGone) {
  application.Do([&] { line.Add(line.Root(), bracket); });  // keeps a second instance
  application.Do([&] { line.Remove(line.Find("Bracket.1")); });
  EXPECT_FALSE(shape->IsUpToDate());
  line.Undo();
  EXPECT_TRUE(shape->IsUpToDate());
  line.Redo();
  line.Reopen(folder);
  // Fetched after the reopening. From here the input itself is asked, as it must have kept the
  // loss of its context in the file.
  const KIVISpecObject_var input(Stored());
  EXPECT_FALSE(input->IsUpToDate());
  // An update cannot find a new place for the input, so it must not hide the loss. Only
  // UnsetContext below ends that state, by giving up the context for good.
  application.Do([&] { input->Update(); });
  EXPECT_FALSE(input->IsUpToDate());
  application.Do([&] { Must(Stored()->UnsetContext()); });
  EXPECT_TRUE(input->IsUpToDate()) << "it follows nothing any more";
}

TEST_P(ShapeOnInput, IsOutOfDateWithAnotherTargetThoughThatNeverMoved) {
  application.Do([&] { Aim(Stored(), Form::Virtual, "Pump.2", "Face.5"); });
  EXPECT_FALSE(shape->IsUpToDate());
  Update();
  // No update follows before the input is aimed back. The shape is then still computed from the
  // face of Pump.2, so it must stay out of date although that product can no longer be asked and
  // Pump.1 never moved.
  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  application.Do([&] { Aim(Stored(), Form::Virtual, "Pump.1", "Face.5"); });
  EXPECT_FALSE(shape->IsUpToDate()) << "the former one is gone";
}

TEST_P(ShapeOnInput, MissesNothingWhileTheNeighbourIsSwitchedOff) {
  double size = 1;
  // Four rounds: the neighbour is resized or moved while it is switched off, with or without an
  // update before it is switched on again. An update in between sees no neighbour and must not
  // take the change as seen.
  for (const bool updatesMeanwhile : {false, true}) {
    for (const bool moves : {false, true}) {
      SCOPED_TRACE(testing::Message() << updatesMeanwhile << moves);
      application.Do([&] { Must(KIVIPrdGhost_var(Neighbour())->Deactivate()); });
      application.Do([&] {
        // Raised in each round whether it moves or resizes, so no round repeats a former value:
        // resized to 2, moved to 3, resized to 4, moved to 5. The elements of a braced list are
        // evaluated from left to right, so the three sizes are equal.
        const double sizes[] = {++size, size, size};
        moves ? (void)Place(Neighbour(), size, 0, 0)
              : Must(KIVShapeServices::ResizeBox(box, sizes));
      });
      if (updatesMeanwhile) Update();
      application.Do([&] { Must(KIVIPrdGhost_var(Neighbour())->Activate()); });
      EXPECT_FALSE(shape->IsUpToDate());
      Update();
    }
  }
}

TEST_P(ShapeOnInput, HearsThatTheNeighbourHasGoneWhichNoUpdateOfTheInputHides) {
  const KIVISpecObject_var input(Stored());
  application.Do([&] { line.Remove(Neighbour()); });
  EXPECT_FALSE(shape->IsUpToDate());
  // The two objects answer differently after this. The shape has been computed with the knowledge
  // that the target is gone and is up to date, while the input has no target and stays out of
  // date.
  application.Do([&] {
    input->Update();
    shape->Update();
  });
  EXPECT_FALSE(input->IsUpToDate());
  EXPECT_TRUE(shape->IsUpToDate()) << "it was told already";
  // The first Undo takes back the updates, the second the removal. Both objects are then as SetUp
  // left them.
  line.Undo();
  line.Undo();
  EXPECT_TRUE(input->IsUpToDate());
  EXPECT_TRUE(shape->IsUpToDate());
}

TEST_P(InputOfAnyForm, IsOutOfDateWhenItsNeighbourHasGoneButNotWhileItIsOutOfReach) {
  const TestAssembly cell("Cell"), other("Other");
  cell.Add(cell.Root(), pump);
  line.Add(line.Root(), cell);
  line.Add(line.Root(), other);
  application.Do([&] {
    const Input input = Design(line.Find("Bracket.1"), line.Find("Cell.1/Pump.1"));
    // Design with two products makes the published form, so the other forms are reached by aiming
    // that input once more at the same neighbour.
    if (GetParam() != Form::Published) Aim(input, GetParam(), "Cell.1/Pump.1", "Face.1");
    KIVISpecObject_var(input)->Update();
  });
  line.Save(folder);
  const KIVUnicodeString linePath = line.Path(), cellPath = cell.Path();
  const std::string file = cellPath.ConvertToChar();
  std::filesystem::remove(other.Path().ConvertToChar());  // is on no path
  // Each call starts from the files alone, with no document left open by the step before. The
  // target is "nothing" in both cases below, so only the up-to-date state tells a missing file
  // from a removed neighbour.
  const auto isUpToDate = [&] {
    CloseAllDocuments();
    TestAssembly::Open(linePath);
    EXPECT_EQ(TargetOf(Stored()), "nothing");
    return KIVISpecObject_var(Stored())->IsUpToDate();
  };

  // With the file of the cell away, nobody can tell whether the pump is still in it, so the input
  // must not claim a change. Once the file is back without the pump, the loss is certain and the
  // input is out of date.
  std::filesystem::rename(file, file + ".away");
  EXPECT_TRUE(isUpToDate());
  std::filesystem::rename(file + ".away", file);
  CloseAllDocuments();
  TestAssembly::Open(cellPath);
  application.Do([&] { cell.Remove(cell.Find("Pump.1")); });
  cell.Save(folder);
  EXPECT_FALSE(isUpToDate());
}

TEST_P(InputOfAnyForm, GoesOutOfDateWhenItsNeighbourMovesInAFlexibleAssembly) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVISpecObject_var input(Design(GetParam()));
  // Moves the first context of the bracket from Line to Plant/Line.1, so the path now runs through
  // the assembly that becomes flexible. In its own context Line the input would not see a position
  // that belongs to Plant.
  Must(KIVIPrdOldContextualProduct_var(bracket.Root())
           ->SwapContext(1, plant.Find("Line.1/Bracket.1")));
  const KIVIBlockMovable_var assembly(plant.Find("Line.1"));
  application.Do([&] { input->Update(); });
  application.Do([&] { Place(plant.Find("Line.1/Pump.1"), 4, 0, 0); });
  EXPECT_FALSE(input->IsUpToDate()) << "alone in a rigid one";
  application.Do([&] { assembly->MakeSoftAssembly(plant.Root()); });
  // The order counts, since each move starts from the state left by the one before. The first
  // places the pump within the flexible Line.1, the second makes Line.1 rigid and so gives up that
  // position, and the third moves the pump in Line itself, which a rigid Line.1 follows.
  const std::function<void()> moves[] = {[&] { Place(plant.Find("Line.1/Pump.1"), 5, 0, 0); },
                                         [&] { assembly->MakeRigidAssembly(nullptr); },
                                         [&] { Place(line.Find("Pump.1"), 6, 0, 0); }};
  for (const auto& move : moves) {
    SCOPED_TRACE(&move - moves);
    application.Do([&] { input->Update(); });
    ASSERT_TRUE(input->IsUpToDate());
    application.Do(move);
    EXPECT_FALSE(input->IsUpToDate());
  }
}

TEST_P(InputOfAnyForm, GoesOutOfDateWhenItsFaceChangesAlsoBetweenSessions) {
  // Looks up the shape of the pump at each call, as a shape held from before would not belong to
  // the document that was reopened in between.
  const auto resize = [&](double height) {
    const double size[] = {1, 1, height};
    const KIVISpecObject_var shape(KIVShapeServices::ListShapes(pump.Document())[1]);
    application.Do([&] { Must(KIVShapeServices::ResizeBox(shape, size)); });
  };
  const auto update = [&] { application.Do([&] { KIVISpecObject_var(Stored())->Update(); }); };
  const auto isUpToDate = [&] { return KIVISpecObject_var(Stored())->IsUpToDate(); };

  application.Do([&] { Design(GetParam()); });
  update();
  EXPECT_TRUE(isUpToDate());
  resize(2);
  EXPECT_FALSE(isUpToDate());
  update();
  EXPECT_TRUE(isUpToDate());
  line.Reopen(folder);
  EXPECT_TRUE(isUpToDate());

  // Read while the assembly is open. From here the pump is changed without it, so the input gets
  // no message and can notice the new height of 3 only by comparing with what it stored at 2.
  const KIVUnicodeString linePath = line.Path();
  pump.Reopen(folder);
  resize(3);
  pump.Reopen(folder);
  TestAssembly::Open(linePath);
  EXPECT_FALSE(isUpToDate());
}

TEST_P(InputOfAnyForm, LosesNothingWhileItsContextIsAway) {
  application.Do([&] { Design(GetParam()); });
  line.Save(folder);
  const KIVUnicodeString linePath = line.Path(), bracketPath = bracket.Path();
  CloseAllDocuments();

  TestAssembly::Open(bracketPath);
  EXPECT_EQ(ContextOf(Stored()), "none");
  EXPECT_EQ(TargetOf(Stored()), "nothing");
  // Adding a box makes the bracket a really changed document, and the update gives the input a
  // chance to write down that it found nothing. Reopening then stores this state, which must not
  // replace the path and the target.
  application.Do([&] {
    bracket.AddBox(1, 2, 3);
    KIVISpecObject_var(Stored())->Update();
  });
  // The update must not have opened the assembly by itself, or the checks on a missing context
  // would prove nothing.
  EXPECT_EQ(line.Document(), nullptr);
  bracket.Reopen(folder);
  EXPECT_EQ(TargetOf(Stored()), "nothing");

  TestAssembly::Open(linePath);
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Pump.1"));
}

TEST_P(InputOfAnyForm, FollowsARenameWhileItsNeighbourIsNotLoaded) {
  application.Do([&] { Design(GetParam()); });
  line.Save(folder);
  const KIVUnicodeString bracketPath = bracket.Path();
  // With mode 1 the pump is shown without being loaded, so the rename has to reach the input
  // without its target. The bracket is opened by itself because its input must be there to be
  // renamed.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  line.Reopen(folder);
  TestAssembly::Open(bracketPath);
  ASSERT_EQ(pump.Document(), nullptr);
  application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });

  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  line.Reopen(folder);
  EXPECT_EQ(TargetOf(Stored()), FaceOf("Feed"));
}

TEST_P(InputOfAnyForm, IsBackOnItsTargetAfterTheUndoOfAChange) {
  Input input;
  application.Do([&] { input = Design(GetParam()); });
  // Every change here takes the input off its first target: to another neighbour in two forms, to
  // no context at all, and out of its manager.
  const std::function<void()> changes[] = {
      [&] { Aim(input, Form::Direct, "Pump.2", "Face.4"); },  // goes through "Foot"
      [&] { Aim(input, Form::Virtual, "Pump.2", "Face.5"); },
      [&] { Must(input->UnsetContext()); },
      [&] { Must(KIVIContextualLinkManager_var(bracket.Root())->RemoveInput(input)); },
  };
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    application.Do(change);
    const std::string changed = TargetOf(input);
    EXPECT_NE(changed, FaceOf("Pump.1"));
    // Undo, Redo and Undo again, so both directions are checked and each round ends on the first
    // target. The same input object is kept throughout and has to come back to life after its
    // removal as well.
    bracket.Undo();
    bracket.Redo();
    EXPECT_EQ(TargetOf(input), changed);
    bracket.Undo();

    // Only an input that is registered hears of a rename.
    application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });
    EXPECT_EQ(StoredTargetOf(input), FaceOf("Feed"));
    line.Undo();
  }
}

TEST_P(InputOfAnyForm, ComesBackWithItsNeighbourAndItsContext) {
  application.Do([&] { Design(GetParam()); });
  for (const char* removed : {"Pump.1", "Bracket.1"}) {
    SCOPED_TRACE(removed);
    application.Do([&] { line.Remove(line.Find(removed)); });
    EXPECT_EQ(TargetOf(Stored()), "nothing");
    line.Undo();
    // A target that shows again could still come from the cache. Following a rename proves that
    // the input is registered once more after the Undo.
    application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });
    EXPECT_EQ(StoredTargetOf(Stored()), FaceOf("Feed"));
    line.Undo();
  }
}

using PublishedInput = DesignedBracket;

// The input is never updated here, so it has to note the position of its target when it is made.
// Otherwise it would have nothing to compare the first move with.
TEST_F(PublishedInput, ThatWasNeverUpdatedGoesOutOfDateWithTheFirstMove) {
  KIVISpecObject_var input;
  application.Do([&] { input = Design(Form::Published); });
  application.Do([&] { Place(line.Find("Pump.1"), 1, 0, 0); });
  EXPECT_FALSE(input->IsUpToDate());
  bracket.Undo();
  EXPECT_TRUE(input->IsUpToDate());
}

TEST_F(PublishedInput, MissesNoMoveWhileOnlyThePartBehindItsPublicationIsSwitchedOff) {
  const TestAssembly cell("Cell");
  const KIVIProduct_var inner = cell.Add(cell.Root(), pump);
  const KIVIPrdObjectPublisher_var publisher = cell.Root();
  // The publication of the cell leads to the publication of the pump within it, not to a face.
  // Switching off the pump therefore cuts the way behind the name that the input uses, while the
  // cell itself stays active.
  ASSERT_EQ(publisher->Publish("Flange", PrdFindPublication(inner, "Flange")), 1);
  const KIVIProduct_var component = line.Add(line.Root(), cell);
  KIVISpecObject_var input;
  application.Do([&] { input = Design(line.Find("Bracket.1"), component); });
  application.Do([&] { input->Update(); });
  application.Do([&] { Must(KIVIPrdGhost_var(inner)->Deactivate()); });
  application.Do([&] { Place(component, 5, 0, 0); });
  // This update runs while the face cannot be reached, after the cell has moved to 5. It must not
  // note the new position as seen, or the move would be lost when the pump is switched on again.
  application.Do([&] { input->Update(); });  // the target is out of reach
  application.Do([&] { Must(KIVIPrdGhost_var(inner)->Activate()); });
  EXPECT_FALSE(input->IsUpToDate());
  application.Do([&] { input->Update(); });
  EXPECT_TRUE(input->IsUpToDate());
}

TEST_F(PublishedInput, FollowsItsPublication) {
  Input input;
  application.Do([&] { input = Design(Form::Published); });
  const KIVISpecObject_var feature(input);
  application.Do([&] { EXPECT_EQ(Pump()->RenamePublication("Flange", "Inlet"), 1); });
  const KIVIConnector_var other = pump.Root()->AddConnector(Face("Face.6"), nullptr);
  application.Do([&] { feature->Update(); });
  ASSERT_TRUE(feature->IsUpToDate());
  // The name stays and only the object behind it changes. The input must see this as a change of
  // its target although nothing has moved.
  application.Do([&] { EXPECT_EQ(Pump()->SetPublishedObject("Inlet", other), 1); });
  EXPECT_FALSE(feature->IsUpToDate());
  EXPECT_EQ(TargetOf(input), "Face.6 of Line/Pump.1");

  // Without its name the input leads nowhere but keeps waiting for "Inlet". As soon as that is
  // published again, the link stands without being set anew, also after reopening.
  application.Do([&] { EXPECT_EQ(Pump()->Unpublish("Inlet"), 1); });
  EXPECT_EQ(TargetOf(input), "nothing");
  application.Do([&] { EXPECT_EQ(Pump()->Publish("Inlet", other), 1); });
  line.Reopen(folder);
  EXPECT_EQ(TargetOf(InputsOf(bracket.Root(), 1).at(0)), "Face.6 of Line/Pump.1");
}

TEST_F(PublishedInput, IsWhatAVirtualConnectorOnAPublishedFaceMakes) {
  const Input input = Design(Form::Published);
  KIVIConnector_var onFoot;
  Must(KIVIPrdVConnectors_var(line.Find("Pump.2"))
           ->RetrieveConnector(onFoot.Out(), Face("Face.4").Get(), /*a new virtual one*/ 4));
  application.Do([&] { Must(input->SetObject(onFoot)); });
  const KIVIConnector_var other = pump.Root()->AddConnector(Face("Face.6"), nullptr);
  // Tells a link to the publication from a link to the face. The connector was made on Face.4,
  // which is published as "Foot"; when "Foot" goes over to Face.6, an input that had kept the
  // connector would stay on Face.4.
  application.Do([&] { EXPECT_EQ(Pump()->SetPublishedObject("Foot", other), 1); });
  EXPECT_EQ(TargetOf(input), "Face.6 of Line/Pump.2");
}

TEST_F(PublishedInput, FollowsItsPublicationAlsoWhileThatHasNoObject) {
  const Input input = Design(Form::Published);
  application.Do([&] { EXPECT_EQ(Pump()->UnsetPublication("Flange"), 1); });
  EXPECT_EQ(TargetOf(input), "nothing");
  application.Do([&] { EXPECT_EQ(Pump()->RenamePublication("Flange", "Inlet"), 1); });
  const KIVIConnector_var other = pump.Root()->GetConnector(Face("Face.4"));
  application.Do([&] { EXPECT_EQ(Pump()->SetPublishedObject("Inlet", other), 1); });
  EXPECT_EQ(StoredTargetOf(input), "Face.4 of Line/Pump.1");
  // Takes back the new object, the new name and the unsetting, in this order, until "Flange"
  // stands on Face.2 as at the start.
  for (int i = 0; i < 3; ++i) pump.Undo();
  EXPECT_EQ(StoredTargetOf(input), "Face.2 of Line/Pump.1");
}

TEST_F(PublishedInput, FollowsAPublicationOfANeighbourThatIsLoadedLate) {
  Design(Form::Published);
  line.Save(folder);
  const KIVUnicodeString bracketPath = bracket.Path(), pumpPath = pump.Path();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  line.Reopen(folder);
  // Both documents are opened after the assembly, and by their own paths. The input has to find
  // the publication that arrives last before that is renamed, or it would keep the name "Flange",
  // which no longer exists.
  TestAssembly::Open(bracketPath);
  TestAssembly::Open(pumpPath);
  application.Do([&] { EXPECT_EQ(Pump()->RenamePublication("Flange", "Inlet"), 1); });

  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  line.Reopen(folder);
  EXPECT_EQ(TargetOf(InputsOf(bracket.Root(), 1).at(0)), "Face.2 of Line/Pump.1");
}

TEST_F(PublishedInput, ThatWaitsForANameFollowsItsOwnNeighbourOnly) {
  // Both inputs start on "Flange" of Pump.1 and both lose it. Only the first still waits for the
  // name when it is published again; the second has left for Face.4 of Pump.2.
  const Input waiting = Design(Form::Published), moved = Design(Form::Published);
  application.Do([&] { Pump()->Unpublish("Flange"); });
  application.Do([&] { Aim(moved, Form::Direct, "Pump.2", "Face.4"); });
  const auto publish = [&] {
    Pump()->Publish("Flange", pump.Root()->GetConnector(Face("Face.2")));
  };
  application.Do(publish);
  // Takes back the publishing, so the first input waits once more, and this time its neighbour
  // changes its name meanwhile. It must know the neighbour as "Feed" when the name appears again.
  pump.Undo();
  application.Do([&] { Rename(line.Find("Pump.1"), "Feed"); });
  application.Do(publish);
  EXPECT_EQ(StoredTargetOf(waiting), "Face.2 of Line/Feed");
  EXPECT_EQ(StoredTargetOf(moved), "Face.4 of Line/Pump.2");
}

TEST_F(PublishedInput, TellsItsUsersOfTheLossOfItsTarget) {
  const KIVISpecObject_var user = bracket.Root();
  user->AddAttribute("Uses", tk_component, KIVAttrIn);
  const KIVISpecAttrAccess_var values(user);
  Must(values->SetSpecObject(values->GetAttrKey("Uses"), Design(Form::Published)));
  // Runs one change and returns a copy of just what was heard during it.
  const auto heardOf = [&](const std::function<void()>& change) {
    ListeningLinkOwner::heard.clear();
    application.Do(change);
    return ListeningLinkOwner::heard;
  };
  const auto publishAgain = [&] {
    Pump()->Publish("Flange", pump.Root()->GetConnector(Face("Face.4")));
  };

  // The input uses "Flange" only, so the loss of "Foot" is none of its users' business.
  EXPECT_THAT(heardOf([&] { Pump()->Unpublish("Foot"); }), testing::IsEmpty());
  EXPECT_THAT(heardOf([&] { Pump()->Unpublish("Flange"); }), testing::Contains("removed"));
  // Gives the input a target again, for otherwise the last step would have nothing to take from
  // it.
  application.Do(publishAgain);
  EXPECT_THAT(heardOf([&] { Pump()->UnsetPublication("Flange"); }), testing::Contains("removed"));
}

TEST_F(PublishedInput, GoesOverToTheNeighbourThatReplacesItsOwn) {
  const TestPart motor("Motor");
  const KIVIPrdObjectPublisher_var successor = motor.Root();
  successor->Publish("Flange",
                     motor.Root()->AddConnector(
                         KIVShapeServices::FindElement(motor.AddBox(2, 2, 2), "Face.6"), nullptr));
  const Input input = Design(Form::Published);
  const KIVISpecObject_var feature(input);
  // Found by its position among the children, as the tests change both the product behind the
  // component and its name.
  const auto neighbour = [&] { return ChildrenOf(line.Root()).at(1); };
  const auto replace = [&] {
    KIVIAProduct_var component;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(neighbour()), KIVIAProduct_var(successor), 0,
                              component.Out()));
  };

  // A replacement that is undone must leave nothing behind. The rename of "Flange" in the pump
  // proves that the input listens to the old neighbour again, and the undo in the pump restores
  // the name for the real replacement.
  application.Do(replace);
  line.Undo();
  application.Do([&] { Pump()->RenamePublication("Flange", "Inlet"); });
  EXPECT_EQ(StoredTargetOf(input), "Face.2 of Line/Pump.1");
  pump.Undo();

  application.Do([&] { feature->Update(); });
  application.Do(replace);
  // Renames the publication and the component of the successor after the replacement. The input
  // reaches Face.6 of the motor only if it has been entered in both places anew.
  application.Do([&] { successor->RenamePublication("Flange", "Hub"); });
  application.Do([&] { Rename(neighbour(), "Drive"); });
  EXPECT_FALSE(feature->IsUpToDate());
  EXPECT_EQ(StoredTargetOf(input), "Face.6 of Line/Drive");
}

/// A cell publishes a face of its pump once more. The input sees the cell alone.
TEST_F(PublishedInput, OnAFacePublishedOnceMoreHearsOfTheSuccessorOfItsPart) {
  const TestAssembly cell("Cell");
  cell.Add(cell.Root(), pump);
  const KIVIPrdObjectPublisher_var top = cell.Root();
  (void)top->Publish("Flange", nullptr);
  // The name was published without an object first and is now bound to "Flange" of the pump, so
  // two publications stand between the input and the face.
  ASSERT_EQ(top->PublishLowerPublication("Flange", KIVIPrdObjectPublisher_var(cell.Find("Pump.1")),
                                         "Flange"),
            1);
  KIVISpecObject_var input;
  application.Do([&] {
    input = Design(line.Find("Bracket.1"), line.Add(line.Root(), cell));
    input->Update();
  });
  application.Do([&] { TestAssembly::Remove(cell.Find("Pump.1")); });
  application.Do([&] { input->Update(); });
  // The new instance takes the free name Pump.1 and the path reads as before, but it stands at 5.
  // The input may not take it for the part it knew, although it was updated while that was
  // missing.
  application.Do([&] { Place(cell.Add(cell.Root(), pump), 5, 0, 0); });
  ASSERT_EQ(TargetOf(input), "Face.2 of Line/Cell.1/Pump.1");
  EXPECT_FALSE(input->IsUpToDate());
  application.Do([&] { input->Update(); });
  // A second move after the update shows that the input now watches the successor itself, and did
  // not just notice that the part was exchanged.
  application.Do([&] { Place(cell.Find("Pump.1"), 6, 0, 0); });
  EXPECT_FALSE(input->IsUpToDate());
}

TEST_F(PublishedInput, OnAComponentOfItsOwnContextGoesOutOfDateWithThat) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  KIVISpecObject_var input;
  // Here the context is Line.1 itself and the target a component inside it, so the path goes down
  // from the context without leaving it.
  application.Do([&] { input = Design(plant.Find("Line.1"), plant.Find("Line.1/Pump.1")); });
  ASSERT_EQ(TargetOf(input), "Face.2 of Plant/Line.1/Pump.1");
  const std::function<void()> changes[] = {[&] { Place(line.Find("Pump.1"), 5, 0, 0); },
                                           [&] {
                                             const double size[] = {2, 2, 2};
                                             Must(KIVShapeServices::ResizeBox(box, size));
                                           }};
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    application.Do([&] { input->Update(); });
    ASSERT_TRUE(input->IsUpToDate());
    application.Do(change);
    EXPECT_FALSE(input->IsUpToDate());
  }
}

TEST_P(InputOfAnyForm, KeepsATargetThatIsNotLoadedWhenItsContextIsSwapped) {
  // Puts a second instance of the bracket below a new component Frame, which gives the test
  // another context to swap to.
  line.Add(line.Add(line.Root(), "Frame"), bracket);
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  application.Do([&] { Design(GetParam()); });
  plant.Save(folder);
  const KIVUnicodeString bracketPath = bracket.Path();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);  // parts are shown, not loaded
  plant.Reopen(folder);
  TestAssembly::Open(bracketPath);
  ASSERT_EQ(pump.Document(), nullptr);
  const auto swapTo = [&](const KIVIProduct_var& context) {
    application.Do(
        [&] { Must(KIVIPrdOldContextualProduct_var(bracket.Root())->SwapContext(1, context)); });
  };
  // The context goes from Line/Bracket.1 to Line/Frame.1/Bracket.1 and then to
  // Plant/Line.1/Bracket.1. Each swap has to rewrite the path to the target without looking at the
  // pump, which is not loaded, and only the result stored in the bracket is read back.
  swapTo(line.Find("Frame.1/Bracket.1"));
  swapTo(plant.Find("Line.1/Bracket.1"));
  bracket.Save(folder);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  plant.Reopen(folder);
  EXPECT_EQ(ContextOf(Stored()), "Plant/Line.1/Bracket.1");
  // FaceOf does not fit here, since it begins the path with Line and the root is now Plant.
  const std::string face = GetParam() == Form::Published ? "Face.2" : "Face.1";
  EXPECT_EQ(TargetOf(Stored()), face + " of Plant/Line.1/Pump.1");
}

TEST_F(PublishedInput, AndItsPublicationAreEnteredInTheLog) {
  RecordingDataManager manager;
  // Writes the operation and kind of each entry for the object, with a semicolon after each.
  // Taking the entries also removes them, those of other objects included, so a call tells what
  // happened since the last one.
  const auto entriesOf = [&](const KIVBaseUnknown_var& object) {
    std::string text;
    for (const auto& entry : manager.Take()) {
      if (entry.object == object) text += entry.operation + " " + std::to_string(entry.kind) + ";";
    }
    return text;
  };
  const Input input = Design(Form::Published);
  EXPECT_EQ(entriesOf(input), "creation 0;modification 9;");
  Rename(line.Find("Pump.1"), "Feed");
  EXPECT_EQ(entriesOf(input), "modification 10;");
  Must(input->UnsetContext());
  EXPECT_EQ(entriesOf(input), "removal 0;");

  // Held from before its removal, because afterwards there is no name left to find the publication
  // by. The three calls below give four entries for it, as the text expects two for the last one
  // or for those before it taken together.
  const KIVISpecObject_var foot = PrdFindPublication(Pump(), "Foot");
  Pump()->UnsetPublication("Foot");
  Pump()->RenamePublication("Foot", "Base");
  Pump()->Unpublish("Base");
  EXPECT_EQ(entriesOf(foot), "modification 8;modification 7;modification 0;removal 0;");
}

TEST_F(PublishedInput, WatchesItsNewTargetOnly) {
  const Input input = Design(Form::Published);
  const KIVISpecObject_var feature(input);
  feature->Update();
  Aim(input, Form::Direct, "Pump.2", "Face.4");
  feature->Update();
  Place(line.Find("Pump.1"), 1, 0, 0);
  EXPECT_TRUE(feature->IsUpToDate());
  Place(line.Find("Pump.2"), 1, 0, 0);
  EXPECT_FALSE(feature->IsUpToDate());
  // Besides ignoring moves of the old neighbour, the input must have taken its entry out of the
  // old publication. An entry left there would keep the publication bound to an input that does
  // not use it.
  EXPECT_EQ(KIVIPrdInverseLink_var(PrdFindPublication(line.Find("Pump.1"), "Flange"))
                ->FindInverseLink(input),
            0);
}

TEST_F(PublishedInput, IsOutOfDateWhileNobodyPublishesItsNameAndLeavesThatNeighbourForAnother) {
  const Input input = Design(Form::Published);
  const KIVISpecObject_var feature(input);
  Pump()->Unpublish("Flange");
  // An update finds no publication of that name and may not mark the input as up to date. The
  // update after the new aim does, and a move of the neighbour it has left no longer matters.
  feature->Update();
  EXPECT_FALSE(feature->IsUpToDate());
  Aim(input, Form::Direct, "Pump.2", "Face.4");
  feature->Update();
  Place(line.Find("Pump.1"), 1, 0, 0);
  EXPECT_TRUE(feature->IsUpToDate());
}

TEST_F(PublishedInput, KeepsItsTargetWhenAChangeIsRefused) {
  const Input input = Design(Form::Published);
  const KIVIPublicationImpacts_var impacts(input);
  // The answers of these two calls are not looked at. What counts is that the target is still the
  // first one when it is read after the refusals below.
  impacts->ChangePath(line.Find("Pump.2"), 2);
  impacts->ChangePath(nullptr, 1);

  const KIVIConnector_var own = bracket.Root()->AddConnector(
      KIVShapeServices::FindElement(bracket.AddBox(1, 1, 1), "Face.1"), nullptr);
  // A name published by the bracket alone. It is tried through a second instance of the bracket,
  // and then on Pump.2, which publishes "Flange" and "Foot" but no "Own".
  KIVUnicodeString name = "Own";
  ASSERT_EQ(KIVIPrdObjectPublisher_var(bracket.Root())->Publish(name, own), 1);
  EXPECT_EQ(input->SetObject(KIVIPrdObjectPublisher_var(line.Add(line.Root(), bracket)), name),
            E_FAIL);
  EXPECT_EQ(input->SetObject(KIVIPrdObjectPublisher_var(line.Find("Pump.2")), name), E_FAIL);
  EXPECT_EQ(input->SetObject(pump.Root()->GetConnector(Face("Face.2"))), E_FAIL);  // not in Line
  EXPECT_EQ(input->SetObject(KIVCke::GetParm(pump.Root(), kPrdKeys.ASMPRODUCT_PartNumber)), E_FAIL);

  impacts->Reconnect();
  EXPECT_EQ(TargetOf(input), "Face.2 of Line/Pump.1");
  KIVUnicodeString type, path;
  impacts->GetInformation(type, name, path);
  EXPECT_EQ(type, "Contextual link");
  // Here the path is written with an exclamation mark after the root, unlike the "Line/Bracket.1"
  // that ContextOf gives.
  EXPECT_EQ(path, "Line!Bracket.1");
}

TEST_F(PublishedInput, IsNotMadeWithoutAFittingPathAndPublication) {
  const TestAssembly other("Other");
  const KIVIProduct_var context = line.Find("Bracket.1"), neighbour = line.Find("Pump.1");
  const KIVIProduct_var farContext = other.Add(other.Root(), bracket);
  const KIVIProduct_var farNeighbour = other.Add(other.Root(), pump);

  EXPECT_ANY_THROW(Design(line.Find("Pump.2"), neighbour));
  EXPECT_ANY_THROW(Design(context, farNeighbour));  // fails last, when the target is set
  // The second attempt gets far before it fails, so the context and the input made on the way have
  // to be gone again. A count of 0 for both shows that nothing is left over.
  EXPECT_EQ(bracket.Root()->GetContextCount(), 0);
  EXPECT_EQ(bracket.Container()->ListMembersHere("KIVIPrdContextInput").Size(), 0);
  int index = 0;
  // Adds the context by hand, so the next failure must take back only what it made itself and
  // leave this one.
  Must(bracket.Root()->AddContext(context, index));
  EXPECT_ANY_THROW(Design(context, farNeighbour));
  EXPECT_EQ(bracket.Root()->GetContextCount(), 1) << "was there before";

  Design(context, neighbour);
  EXPECT_ANY_THROW(Design(farContext, farNeighbour));  // contexts lie in one document
  KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  EXPECT_EQ(KIVIContextualLinkManager_var(bracket.Root())
                ->CreateInput(&path, neighbour->AddConnector(Face("Face.1"), nullptr), input.Out()),
            E_FAIL);
  // After the refused attempts only the one input made with a fitting context and neighbour is
  // left.
  EXPECT_EQ(InputsOf(bracket.Root(), 1).size(), 1u);
}

using Proxies = DesignedBracket;

// Compares the proxies in the bracket with a simple model through 400 random steps of aiming,
// unsetting, removing, undoing and redoing. After each step there must be one proxy for each face
// in use, with as many holds as there are inputs on it, and none for other faces.
TEST_F(Proxies, OfInputsLiveExactlyAsLongAsSomebodyHoldsThem) {
  const char* const faces[] = {"Face.1", "Face.3", "Face.5"};
  for (const char* face : faces) pump.Root()->AddConnector(Face(face), nullptr);
  std::vector<Input> inputs;
  for (int i = 0; i < 8; ++i) inputs.push_back(Design(Form::Published));

  // For each step of the history, the face whose proxy each input holds; -1 for none.
  std::vector<std::vector<int>> history{std::vector(inputs.size(), -1)};
  std::size_t now = 0;
  // A fixed seed gives the same sequence in each run, so a failure at a given step can be
  // repeated.
  std::mt19937 random(15);
  for (int step = 0; step < 400; ++step) {
    // Of the 16 actions, 0 to 4 undo, 5 and 6 redo, 7 to 11 aim at one of the three faces, and 12
    // to 15 leave the input without a proxy in four ways. An undo at the start, a redo at the end
    // and an action on an input without context do nothing.
    const unsigned action = random() % 16, which = random() % inputs.size(), face = random() % 3;
    const Input input = inputs[which];
    if (action < 5) {
      if (now > 0) bracket.Undo(), --now;
    } else if (action < 7) {
      if (now + 1 < history.size()) bracket.Redo(), ++now;
    } else if (ContextOf(input) != "none") {
      // Cuts off the states that could be redone, as a new change does in the document. With now
      // at 5 and 9 states kept, now becomes 6, states 0 to 5 stay, and the copy pushed next is
      // state 6.
      history.resize(++now);
      history.push_back(history.back());
      history.back()[which] = action < 12 ? int(face) : -1;
      application.Do([&] {
        // The part number differs at each step, so there is something to undo even when the input
        // is aimed at the face it already has. Otherwise the document would have fewer steps than
        // the history.
        bracket.Root()->SetPartNumber(("Step " + std::to_string(step)).c_str());  // a step of undo
        if (action < 12) {
          Aim(input, action % 2 ? Form::Virtual : Form::Direct, "Pump.1", faces[face]);
        } else if (action == 12) {
          Aim(input, Form::Direct, "Pump.2", "Face.2");  // published: needs none
        } else if (action == 13) {
          Must(input->SetObject(box));
        } else if (action == 14) {
          Must(input->UnsetContext());
        } else {
          LifeCycleObject_var(input)->remove(0);
        }
      });
    }

    std::map<std::string, int> expected, held;
    // Counts the holders for each face in the present state. With inputs 0 and 3 on index 1 and
    // the others at -1, the map is just Face.3 with 2. A face without holders gets no entry, so a
    // proxy left over for it makes the maps differ.
    for (const int index : history[now]) {
      if (index >= 0) ++expected[faces[index]];
    }
    for (const KIVISpecAttrAccess_var proxy :
         bracket.Container()->ListMembersHere("KIVIProxyObject")) {
      const KIVISpecObject_var target = proxy->GetSpecObject(proxy->GetAttrKey("Target"));
      const int holds = proxy->GetInteger(proxy->GetAttrKey("Holds"), 1);
      // The insertion fails when a face turns up twice, so this also checks that inputs on one
      // face share a single proxy.
      ASSERT_TRUE(held.emplace(target->GetName().ConvertToChar(), holds).second);
    }
    ASSERT_EQ(held, expected) << "step " << step << ", action " << action;
  }
}

// The motor publishes nothing, so the input goes over by path and face alone. The component keeps
// the name Pump.1, and the proxy has to be remade for Face.1 of the new part.
TEST_F(Proxies, OfAnInputGoOverToTheNeighbourThatReplacesItsOwn) {
  const TestPart motor("Motor");
  motor.AddBox(2, 2, 2);
  KIVISpecObject_var input;
  application.Do([&] {
    input = Design(Form::Virtual);
    input->Update();
  });
  application.Do([&] {
    KIVIAProduct_var component;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.1")), KIVIAProduct_var(motor.Root()),
                              0, component.Out()));
  });
  EXPECT_FALSE(input->IsUpToDate()) << "though the new one was made in the same second";
  application.Do([&] { input->Update(); });
  EXPECT_EQ(TargetOf(input), "Face.1 of Line/Pump.1");
  EXPECT_EQ(KIVPrsInputServices::IsInputUpToDate(input), S_OK);
}

TEST_F(Proxies, OfAFamilyAreCheckedRemadeAndGivenBack) {
  const KIVISpecAttrAccess_var family(
      KIVIAsmPiecesFactory_var(line.Container())->CreateConnectorsFamily("Ends"));
  KIVISpecAttrKey* const connectors = family->GetAttrKey("_ToConnectors");
  const auto connector = [&](const char* face) {
    return line.Find("Pump.1")->AddConnector(Face(face), nullptr);
  };
  const auto count = [&] {
    // Starts at -1, so a call that succeeds without writing the number cannot pass for an empty
    // count.
    int links = -1;
    Must(KIVPrsProxyServices::GetProxyLinkCount(line.Document(), pump.Document()->GetDocId(),
                                                links));
    return links;
  };

  Must(family->AppendSpecObject(connectors, connector("Face.1")));
  // The connector was put into the list directly and has no proxy yet, which the check reports as
  // 2. The first proxifying makes it, the second finds nothing to do and returns S_FALSE, and
  // after that the check gives 0.
  EXPECT_EQ(KIVPrdProxyServices::CheckAndCleanProxy(family), 2);
  EXPECT_EQ(KIVPrdProxyServices::ProxifyOnTheFly_ConnectorsFamily(family, line.Root()), S_OK);
  EXPECT_EQ(KIVPrdProxyServices::ProxifyOnTheFly_ConnectorsFamily(family, line.Root()), S_FALSE);
  EXPECT_EQ(KIVPrdProxyServices::CheckAndCleanProxy(family), 0);

  // Adds two connectors on Face.3 with proxies for other faces. The family then has connectors on
  // Face.1, Face.3 and Face.3 beside proxies for Face.1, Face.5 and Face.6, and after the check
  // only the proxy in the second place is expected to be deactivated.
  for (const char* wrong : {"Face.5", "Face.6"}) {
    Must(family->AppendSpecObject(connectors, connector("Face.3")));
    Must(KIVPrdProxyServices::AddProxyToFeature(Face(wrong), line.Root(), nullptr, family, nullptr,
                                                1));
  }
  EXPECT_EQ(KIVPrdProxyServices::CheckAndCleanProxy(family), 1);
  std::vector<bool> deactivated;
  // Positions in the lists of the family start at 1.
  for (int position = 1; position <= 3; ++position) {
    const KIVIProxyObject_var proxy(family->GetObject(family->GetAttrKey("_ToProxies"), position));
    deactivated.push_back(proxy->IsDeactivated());
  }
  EXPECT_THAT(deactivated, testing::ElementsAre(false, true, false));

  // An instance shows the proxies of the family, but only the family uses them.
  const KIVISpecAttrAccess_var shown(
      KIVISpecObject_var(family)->Instanciate("Shown", line.Container()));
  EXPECT_EQ(KIVPrdProxyServices::RemoveAProxyInList(shown, 1), S_OK);
  EXPECT_EQ(KIVPrdProxyServices::RemoveProxy(shown, 1), S_OK);
  EXPECT_EQ(count(), 3);

  // The list holds three proxies, so position 4 is refused and changes nothing. Removing position
  // 2 leaves two links, and RemoveProxy then gives back both of them, not just one.
  EXPECT_EQ(KIVPrdProxyServices::RemoveAProxyInList(family, 4), E_FAIL);
  EXPECT_EQ(KIVPrdProxyServices::RemoveAProxyInList(family, 2), S_OK);
  EXPECT_EQ(count(), 2);
  EXPECT_EQ(KIVPrdProxyServices::RemoveProxy(family, 1), S_OK);
  EXPECT_EQ(count(), 0);
}

TEST_F(Proxies, OfAPublicationGoWithItsTarget) {
  KIVIContainer_var container;
  Must(KIVPrsProxyServices::GetCtorProxyCont(pump.Root(), 0, container.Out()));
  const auto count = [&] { return container->ListMembersHere("KIVIProxyObject").Size(); };
  // Before each change there are two proxies, one for "Flange" and one for "Foot". The first two
  // changes leave "Foot" without an object, and the third puts it on Face.2, where it shares the
  // proxy of "Flange", so one remains each time.
  const std::function<void()> changes[] = {
      [&] { Pump()->Unpublish("Foot"); },
      [&] { Pump()->UnsetPublication("Foot"); },
      [&] { Pump()->SetPublishedObject("Foot", pump.Root()->GetConnector(Face("Face.2"))); },
  };
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    application.Do(change);
    EXPECT_EQ(count(), 1);
    pump.Undo();
    EXPECT_EQ(count(), 2);
  }
}

using CrossDocumentPublications = DesignedBracket;

TEST_F(CrossDocumentPublications, AreFoundFromTheGeometryAndLeadBackToIt) {
  const KIVIXDLPublisher_var publisher(pump.Document());
  EXPECT_EQ(publisher->IsObjectPublished(Face("Face.1")), E_FAIL);
  // Tries the face itself and the connector on it. Both have to lead to the same publication, and
  // that gives back the face and not the connector.
  for (const KIVBaseUnknown_var& object :
       KIVListValKIVBaseUnknown_var{Face("Face.4"), pump.Root()->GetConnector(Face("Face.4"))}) {
    KIVIXDLPublication_var publication;
    ASSERT_EQ(publisher->FindPublication(object, &publication.Out()), S_OK);
    EXPECT_EQ(publication, PrdFindPublication(pump.Root(), "Foot"));
    KIVBaseUnknown_var published;
    EXPECT_EQ(publication->GetPublishedObject(&published.Out()), S_OK);
    EXPECT_EQ(published, Face("Face.4"));
  }
}

}  // namespace
