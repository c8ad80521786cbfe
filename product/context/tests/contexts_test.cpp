/*
 * Takes a part that is designed in the context of its neighbours through swaps, copies, cuts,
 * pastes, replacements and closed documents, and checks where its contexts and inputs lead
 * afterwards. Most tests follow one pattern: Design makes the inputs, a change is made, and Dump
 * prints the contexts with their targets for a comparison as text. Many loops reuse one assembly,
 * so they end with as many undo steps as the pass has made; a new step in such a loop needs its
 * undo as well. Longer tests also reopen the documents, to compare what was stored.
 */
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVINamingContext.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/tree/KIVNavigBox.h"
#include "product/context/KIVPrdCtxLinkServices.h"
#include "product/context/tests/DesignedBracket.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIContextualProduct.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdInput.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIProductRefRef.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/testing/ShapeDocument.h"
#include "product/testing/ShownRoot.h"

#include <filesystem>
#include <span>

namespace {

// Adds to the bracket in its line the means to compare states as text. All() and Each() answer the
// same reference product, once through the interface that swaps the contexts together and once
// through the one that swaps a single context by its index.
struct Contexts : DesignedBracket {
  std::string Dump() const { return Dump(bracket.Root()); }

  /// One line for each context, then one for each of its inputs.
  static std::string Dump(const KIVIProduct_var& product) {
    std::string text;
    const KIVIContextualProduct_var contexts(product);
    // Contexts count from 1, and their lines come in the order of the index, so the expected
    // strings check this order too.
    for (int index = 1; index <= contexts->GetContextCount(); ++index) {
      KIVIProduct_var context;
      text +=
          SUCCEEDED(contexts->GetContext(index, context.Out())) ? PathOf(context) + "\n" : "none\n";
      for (const Input& input : InputsOf(product, index)) {
        // The input's own answer must agree with the context it is listed under, so each Dump is a
        // check in itself. An input below "none" has to answer that it has no context.
        EXPECT_EQ(ContextOf(input), context ? PathOf(context) : "none");
        text += "  " + TargetOf(input) + "\n";
      }
    }
    return text;
  }

  /// Runs the change, and checks that undo and redo lead to the states before and after it.
  void ExpectUndoable(const std::function<void()>& change, const std::string& after) {
    const std::string before = Dump();
    // Do makes one undo step of the change, so a single Undo leads back. The helper ends with
    // Redo, and the test goes on in the changed state.
    application.Do(change);
    EXPECT_EQ(Dump(), after);
    bracket.Undo();
    EXPECT_EQ(Dump(), before);
    bracket.Redo();
    EXPECT_EQ(Dump(), after);
  }

  /// A plain input without a target.
  Input AddPlainInput(int index) const {
    // The factory makes an input that lies in no context until AddObjectToContext puts it into
    // one.
    KIVISpecObject_var input;
    Must(KIVIAsmPiecesFactory_var(bracket.Container())->CreateInput(input.Out()));
    Must(All()->AddObjectToContext(index, input));
    return input;
  }

  /// Makes an input on a publication, and one on a face that is not published.
  void DesignTwice(const KIVIProduct_var& context, const KIVIProduct_var& neighbour) const {
    Design(context, neighbour);
    // Design aims this second input at the publication too, and SetObject then moves it to Face.1.
    // The targets read Face.2, then Face.1.
    const KIVPrdInputAdapter_var input(Design(context, neighbour));
    Must(input->SetObject(Face("Face.1").Get(), KIVIConnectable_var(neighbour).Get()));
  }

  /// Calls DesignTwice, and makes a third input, which points directly at a connector.
  void DesignThrice(const KIVIProduct_var& context, const KIVIProduct_var& neighbour) const {
    DesignTwice(context, neighbour);
    // The three targets are now Face.2 by publication, Face.1 virtually and Face.3 directly, in
    // the order that OnAll prints.
    Must(Design(context, neighbour)->SetObject(neighbour->AddConnector(Face("Face.3"), nullptr)));
  }

  void Rename(const char* component, const char* name) {
    // A rename is one undo step, which the tests that undo it count on.
    application.Do([&] {
      Must(KIVIPrdHandleImpactsOnInstance_var(line.Find(component))->RenameInstance(name));
    });
  }

  KIVIContextualProduct_var All() const { return bracket.Root(); }
  KIVIPrdOldContextualProduct_var Each() const { return bracket.Root(); }
};

// No context is added by hand for the two designs: each arises with the first input in its
// component, and is gone when RemoveObjectFromContext takes the last one.
TEST_F(Contexts, ComeWithTheFirstInputAndGoWithTheLast) {
  const KIVIProduct_var second = line.Add(line.Root(), bracket);
  const std::string first = "Line/Bracket.1\n  Face.2 of Line/Pump.1\n";
  Input a, b;
  ExpectUndoable([&] { a = Design(Form::Published); }, first);
  ExpectUndoable([&] { b = Design(second, line.Find("Pump.2")); },
                 first + "Line/Bracket.2\n  Face.2 of Line/Pump.2\n");

  int index = 0;
  // Bracket.2 has its context already, so AddContext refuses, but it still tells the index of that
  // context, 2. DesignIn relies on this.
  EXPECT_EQ(All()->AddContext(second, index), E_FAIL);
  EXPECT_EQ(index, 2);
  // Input `a` lies in context 1, so context 2 can neither take it in nor give it away. And with
  // two contexts there is no third one to remove.
  EXPECT_EQ(All()->AddObjectToContext(2, a), E_FAIL);
  EXPECT_EQ(All()->RemoveObjectFromContext(2, a), E_FAIL);
  EXPECT_EQ(All()->RemoveContext(3), E_FAIL);

  ExpectUndoable([&] { Must(All()->RemoveObjectFromContext(2, b)); }, first);
  EXPECT_TRUE(b->IsNull());
  // `second` is an instance, yet the index counts the contexts of its reference, and 1 is the
  // context in Bracket.1. Its input survives without a context, whereas `b` above was deleted.
  ExpectUndoable([&] { Must(second->RemoveContext(1)); }, "");  // through an instance
  EXPECT_FALSE(a->IsNull());
  EXPECT_EQ(ContextOf(a), "none");
}

TEST_F(Contexts, ASwapTakesInputsOfEveryFormToAnotherAssembly) {
  for (const Form form : {Form::Published, Form::Virtual, Form::Direct}) Design(form);
  // This second context lies in the line, and the swap of context 1 into the plant does not take
  // it along.
  Design(line.Add(line.Root(), bracket), line.Find("Pump.2"));
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);

  ExpectUndoable([&] { Must(Each()->SwapContext(1, plant.Find("Line.1/Bracket.1"))); },
                 "Plant/Line.1/Bracket.1\n"
                 "  Face.2 of Plant/Line.1/Pump.1\n"
                 "  Face.1 of Plant/Line.1/Pump.1\n"
                 "  Face.1 of Plant/Line.1/Pump.1\n"
                 "none\n"  // the context that stays in the other document is cut loose
                 "  nothing\n");
  const std::string swapped = Dump();
  // After reopening, the targets have to be found from what was stored, and not from what was in
  // memory.
  plant.Reopen(folder);
  EXPECT_EQ(Dump(), swapped);
  ExpectUndoable([&] { Must(Each()->SwapContext(1, line.Find("Bracket.1"))); },
                 "Line/Bracket.1\n  Face.2 of Line/Pump.1\n"
                 "  Face.1 of Line/Pump.1\n  Face.1 of Line/Pump.1\n"
                 "none\n  nothing\n");
}

TEST_F(Contexts, OneThatWasCutLooseLeadsNowhereAndHindersNoLaterSwap) {
  Design(Form::Published);
  const KIVIProduct_var second = line.Add(line.Root(), bracket);
  // The two contexts that will be cut loose hold different kinds of input: a virtual one in
  // Bracket.2, and a plain one in the line itself.
  Aim(Design(second, line.Find("Pump.2")), Form::Virtual, "Pump.2", "Face.5");
  int third = 0;
  Must(All()->AddContext(line.Root(), third));
  KIVUnicodeString name = "Flange";
  Must(AddPlainInput(third)->SetObject(KIVIPrdObjectPublisher_var(line.Find("Pump.2")), name));
  const TestAssembly plant("Plant");
  for (int i = 0; i < 2; ++i) plant.Add(plant.Root(), line);

  const std::string loose = "none\n  nothing\nnone\n  nothing\n";
  // The second pass starts from the result of the first, with context 1 in Line.1 and two loose
  // contexts behind it, and swaps from Line.1 to Line.2.
  for (const std::string swapped : {"Line.1", "Line.2"}) {
    ExpectUndoable(
        [&] { Must(Each()->SwapContext(1, plant.Find(swapped + "/Bracket.1"))); },
        "Plant/" + swapped + "/Bracket.1\n  Face.2 of Plant/" + swapped + "/Pump.1\n" + loose);
  }
}

TEST_F(Contexts, InputsOfEveryFormThatWereCutLooseAreOutOfDate) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  Design(Form::Published);
  const KIVIProduct_var second = line.Add(line.Root(), bracket);
  std::vector<KIVISpecObject_var> inputs;
  // Bracket.2 gets one input of each form; the published one follows after the loop. They are all
  // updated before the swap, so the answer at the end is due to what comes between.
  for (const auto& [form, face] : {std::pair(Form::Direct, "Face.1"), {Form::Virtual, "Face.5"}}) {
    const Input input = Design(second, line.Find("Pump.2"));
    Aim(input, form, "Pump.2", face);
    inputs.push_back(input);
  }
  inputs.push_back(Design(second, line.Find("Pump.2")));
  for (const KIVISpecObject_var& input : inputs) {
    input->Update();
    EXPECT_TRUE(input->IsUpToDate());
  }
  application.Do([&] { Must(Each()->SwapContext(1, plant.Find("Line.1/Bracket.1"))); });
  const double size[] = {1, 1, 5};
  // The box grows from 1 to 5 in one direction after the swap has cut the inputs loose. Without a
  // target they must not go on answering that they are up to date.
  application.Do([&] { Must(KIVShapeServices::ResizeBox(box, size)); });
  for (const KIVISpecObject_var& input : inputs) EXPECT_FALSE(input->IsUpToDate());
}

TEST_F(Contexts, OneThatWasCutLooseFollowsTheOthersIntoTheirAssembly) {
  DesignTwice(line.Find("Bracket.1"), line.Find("Pump.1"));
  DesignTwice(line.Add(line.Root(), bracket), line.Find("Pump.2"));
  const std::string inLine = Dump();
  const TestAssembly plant("Plant");
  // The plant gets a Pump.1 of its own beside Line.1. The inputs have to end on the pumps inside
  // Line.1, and not on this namesake.
  plant.Add(plant.Root(), pump);
  plant.Add(plant.Root(), line);
  // This cuts context 2 loose, since it stays in the line. The next swap checks that its inputs
  // still know their former neighbour, Pump.2.
  Must(Each()->SwapContext(1, plant.Find("Line.1/Bracket.1")));
  ExpectUndoable([&] { Must(Each()->SwapContext(2, plant.Find("Line.1/Bracket.2"))); },
                 "Plant/Line.1/Bracket.1\n"
                 "  Face.2 of Plant/Line.1/Pump.1\n"
                 "  Face.1 of Plant/Line.1/Pump.1\n"
                 "Plant/Line.1/Bracket.2\n"
                 "  Face.2 of Plant/Line.1/Pump.2\n"
                 "  Face.1 of Plant/Line.1/Pump.2\n");
  // On the way back the same happens again: the swap of context 1 loosens context 2, and the
  // second swap brings that one home as well.
  for (const int index : {1, 2}) {
    Must(Each()->SwapContext(index, line.Find("Bracket." + std::to_string(index))));
  }
  EXPECT_EQ(Dump(), inLine);
}

TEST_F(Contexts, ARefusedSwapChangesNothing) {
  Design(Form::Published);
  const Input inputs[] = {Design(Form::Virtual), Design(Form::Direct)};
  const TestAssembly other("Other");  // has no pump, only a namesake of one
  const KIVIProduct_var lonely = other.Add(other.Root(), bracket);
  const TestPart motor("Motor");
  motor.AddBox(1, 1, 1);
  // The name fits, but the motor is another part and publishes nothing, so a search by name alone
  // would be misled.
  Must(other.Add(other.Root(), motor)->SetPrdInstanceName("Pump.1"));
  int empty = 0;
  Must(All()->AddContext(line.Add(line.Root(), bracket), empty));
  const std::string before = Dump();

  EXPECT_FALSE(Each()->IsSwapPossible(1, lonely));
  EXPECT_EQ(Each()->SwapContext(1, lonely), E_FAIL);
  // Bracket.2 has a context already, though an empty one. The next line tries to swap that empty
  // context itself, which is refused even for a free instance in the same line.
  EXPECT_EQ(Each()->SwapContext(1, line.Find("Bracket.2")), E_FAIL);
  EXPECT_EQ(Each()->SwapContext(empty, line.Add(line.Root(), bracket)), E_FAIL);
  EXPECT_TRUE(FAILED(All()->CanSwapAllContexts(lonely)));
  EXPECT_EQ(All()->SwapAllContexts(lonely), E_FAIL);
  EXPECT_EQ(All()->SwapAllContexts(nullptr), E_FAIL);
  for (const KIVPrdInputAdapter_var input : inputs) EXPECT_TRUE(FAILED(input->SwapContext(lonely)));
  EXPECT_EQ(Dump(), before);

  int index = 0;
  // A context that exists at the target makes no difference: the merge is refused again, and the
  // new empty context stays as the last line of the dump.
  Must(All()->AddContext(lonely, index));
  EXPECT_EQ(All()->SwapAllContexts(lonely), E_FAIL);
  EXPECT_EQ(Dump(), before + "Other/Bracket.1\n");
}

TEST_F(Contexts, MergeWithBothKindsOfInput) {
  // The contexts in Bracket.1, Bracket.2 and Bracket.3 have inputs, and the one in Bracket.4 has
  // none. Context 1 holds a contextual and a plain input.
  Design(Form::Direct);
  const Input plain = AddPlainInput(1);
  Design(line.Add(line.Root(), bracket), line.Find("Pump.1"));
  Design(line.Add(line.Root(), bracket), line.Find("Pump.2"));
  int empty = 0;
  Must(All()->AddContext(line.Add(line.Root(), bracket), empty));

  // The first merge answers S_FALSE and leaves the empty context in Bracket.4. The second answers
  // S_OK, and that context is gone. The plain input, which has no target, comes first in the
  // merged list.
  ExpectUndoable([&] { EXPECT_EQ(All()->SwapAllContexts(line.Find("Bracket.2")), S_FALSE); },
                 "Line/Bracket.2\n  nothing\n"
                 "  Face.2 of Line/Pump.1\n  Face.1 of Line/Pump.1\n  Face.2 of Line/Pump.2\n"
                 "Line/Bracket.4\n");
  ExpectUndoable([&] { EXPECT_EQ(All()->SwapAllContexts(line.Find("Bracket.3")), S_OK); },
                 "Line/Bracket.3\n  nothing\n"
                 "  Face.2 of Line/Pump.1\n  Face.1 of Line/Pump.1\n  Face.2 of Line/Pump.2\n");
  EXPECT_FALSE(plain->IsNull());
}

TEST_F(Contexts, ASwapToAnotherLevelOfTheAssemblyKeepsTheTargets) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(frame, bracket);
  const KIVIProduct_var namesake = line.Add(frame->GetReferenceProduct(), "Motor");
  Must(namesake->SetPrdInstanceName("Pump.1"));  // which publishes no "Flange"
  for (const Form form : {Form::Published, Form::Virtual, Form::Direct}) Design(form);
  // Beside the new context, the name "Pump.1" belongs to the motor in the frame. The targets have
  // to stay on the pump one level higher.
  ExpectUndoable([&] { Must(Each()->SwapContext(1, line.Find("Frame.1/Bracket.1"))); },
                 "Line/Frame.1/Bracket.1\n  Face.2 of Line/Pump.1\n"
                 "  Face.1 of Line/Pump.1\n  Face.1 of Line/Pump.1\n");
  const std::string swapped = Dump();
  line.Reopen(folder);
  EXPECT_EQ(Dump(), swapped);
}

TEST_F(Contexts, AnInputThatMovesToAnotherLeavesItsFormerOne) {
  const Input input = Design(Form::Published);
  int second = 0;
  Must(All()->AddContext(line.Add(line.Root(), bracket), second));
  ExpectUndoable(
      [&] {
        // UnsetContext frees the input but leaves context 1 in place, now empty, until
        // RemoveContext below. The call has to come first, because a context refuses an input that
        // lies in another one.
        Must(input->UnsetContext());
        Must(All()->AddObjectToContext(second, input));
        // The move itself does not make the input out of date. The new target does, Face.4 instead
        // of Face.2.
        EXPECT_TRUE(KIVISpecObject_var(input)->IsUpToDate());
        KIVUnicodeString name = "Foot";
        Must(input->SetObject(KIVIPrdObjectPublisher_var(line.Find("Pump.2")), name));
      },
      "Line/Bracket.1\nLine/Bracket.2\n  Face.4 of Line/Pump.2\n");
  EXPECT_FALSE(KIVISpecObject_var(input)->IsUpToDate());
  ExpectUndoable([&] { Must(All()->RemoveContext(1)); },
                 "Line/Bracket.2\n  Face.4 of Line/Pump.2\n");
}

TEST_F(Contexts, TheTreeMarksTheInstanceThatAllWereSwappedTo) {
  Design(Form::Published);
  const KIVIProduct_var second = line.Add(line.Root(), bracket);
  const ShownRoot window(line.Root());
  // A tree that is built afresh shows how the marks should be. `kept` was built before the swap
  // and has to follow the change by itself.
  const auto treeOfLine = [&] {
    KIVNavigBox tree;
    tree.AddRoot(line.Root());
    return tree.Print();
  };
  KIVNavigBox kept;
  kept.AddRoot(line.Root());
  const KIVUnicodeString before = kept.Print();
  application.Do([&] { Must(All()->SwapAllContexts(second)); });
  // Without this check, the next one would also pass if neither tree showed a mark.
  EXPECT_NE(kept.Print(), before);
  EXPECT_EQ(kept.Print(), treeOfLine());
  bracket.Undo();
  EXPECT_EQ(kept.Print(), before);
}

TEST_F(Contexts, OfACopyAsNewAreItsOwnAndWhereItStands) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(frame->GetReferenceProduct(), "Arm");
  line.Add(frame->GetReferenceProduct(), pump);
  // The bracket's neighbour is not copied, while the arm's neighbour lies inside the frame that
  // is. So the bracket's copy stays on Line/Pump.1, and the arm's copy gets the pump in the copied
  // frame.
  Design(Form::Published);
  Design(Form::Direct);
  Design(line.Find("Frame.1/Arm.1"), line.Find("Frame.1/Pump.1"));
  const std::string ofBracket = Dump(), ofArm = Dump(line.Find("Frame.1/Arm.1"));

  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({line.Find("Bracket.1"), frame}));
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
  // The first pass reads the state in memory, the second the one that was stored.
  for (const bool isReopened : {false, true}) {
    if (isReopened) line.Reopen(folder);
    EXPECT_EQ(Dump(line.Find("Copy (1) of Bracket.1")),
              "Line/Copy (1) of Bracket.1\n  Face.2 of Line/Pump.1\n  Face.1 of Line/Pump.1\n");
    EXPECT_EQ(Dump(line.Find("Copy (1) of Frame.1/Arm.1")),
              "Line/Copy (1) of Frame.1/Arm.1\n  Face.2 of Line/Copy (1) of Frame.1/Pump.1\n");
  }
  // The contexts of a copy as new are its own, so removing one leaves those of the originals
  // alone.
  Must(line.Find("Copy (1) of Frame.1/Arm.1")->RemoveContext(1));
  EXPECT_EQ(Dump(), ofBracket);
  EXPECT_EQ(Dump(line.Find("Frame.1/Arm.1")), ofArm);
}

/// A plant with two instances of the line. A part, a local product and one in a sub-assembly are
/// designed in the line. The assemblies "Frame.1" and "Cell.1" contain a namesake of their
/// neighbour.
struct ContextsInAPlant : Contexts {
  // Line.1 and Line.2 show the same reference, so what is added to the line afterwards appears in
  // both. The pump is the first of its name in the frame and in the cell, so it is called Pump.1
  // there too.
  void SetUp() override {
    Contexts::SetUp();
    for (int i = 0; i < 2; ++i) plant.Add(plant.Root(), line);
    line.Add(line.Root(), "Frame");
    line.Add(line.Root(), cell);
    line.Add(line.Root(), "Lever");
    line.Add(line.Root(), arm);
    arm.Add(arm.Root(), "Toe");
    for (const char* const assembly : {"Frame.1", "Cell.1"}) line.Add(line.Find(assembly), pump);
  }

  /// The lines of Dump for a context in which DesignThrice has made the inputs.
  static std::string OnAll(const std::string& context, const std::string& neighbour) {
    // The order is that of DesignThrice: published, virtual, direct.
    return context + "\n  Face.2 of " + neighbour + "\n  Face.1 of " + neighbour +
           "\n  Face.3 of " + neighbour + "\n";
  }

  const TestAssembly plant{"Plant"}, cell{"Cell"}, arm{"Arm"};
  // Toe.1 is designed inside Arm.1, and the tests that move it take the whole arm. They get the
  // arm's name by cutting the path at the slash.
  const std::vector<std::string> designs = {"Bracket.1", "Lever.1", "Arm.1/Toe.1"};
};

TEST_F(ContextsInAPlant, OfACopyAsNewKeepTheirNeighboursAlsoWithoutTheOriginal) {
  for (const std::string& design : designs) DesignThrice(line.Find(design), line.Find("Pump.1"));
  const struct {
    std::string source, target, copy, neighbour;
  } cases[] = {
      {"Line.1", "Line.2", "Line/Copy (1) of ", "Line/Pump.1"},
      {"Line.1", "Line.2/Frame.1", "Line/Frame.1/", "Line/Pump.1"},  // not on its namesake there
      {"Line.1", "Line.1/Cell.1", "Line/Cell.1/", "Line/Pump.1"},
      {"Line.2", "", "Plant/", "Plant/Line.2/Pump.1"},
  };
  // Checks the first `count` pastes and not just the latest, so that a step which disturbs an
  // earlier copy is noticed.
  const auto expectAll = [&](const std::string& design, std::size_t count) {
    for (const auto& [source, target, copy, neighbour] : std::span(cases).first(count)) {
      const TestAssembly& assembly = copy.starts_with("Line") ? line : plant;
      const std::string path = copy + design;
      // Find wants a path below the root, so "Line/Frame.1/Bracket.1" is shortened to
      // "Frame.1/Bracket.1".
      EXPECT_EQ(Dump(assembly.Find(path.substr(path.find('/') + 1))), OnAll(path, neighbour));
    }
  };
  for (const std::string& design : designs) {
    const std::string name = design.substr(0, design.find('/'));
    // The body raises `count`, and the last clause of the loop then checks the state after the
    // redo. In the first pass this means: paste and check 1, undo and check 0, redo and check 1
    // again.
    for (std::size_t count = 0; count < std::size(cases); expectAll(design, count)) {
      const auto& [source, target, copy, neighbour] = cases[count++];
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Copy({plant.Find(source + "/" + name)}));
      Must(KIVSpecClipboard::Paste(target.empty() ? plant.Root() : plant.Find(target),
                                   "KIVSpecBreakLink", pasted));
      expectAll(design, count);
      plant.Undo();
      expectAll(design, count - 1);
      plant.Redo();
    }
    // The four pastes of this design are still in place. With the original gone, each copy has to
    // lead to its neighbour without help from it.
    application.Do([&] { line.Remove(line.Find(name)); });
    expectAll(design, std::size(cases));
  }
  plant.Reopen(folder);
  for (const std::string& design : designs) expectAll(design, std::size(cases));
}

TEST_F(ContextsInAPlant, GoToAnotherAssemblyTogetherWithTheirNeighbours) {
  const TestAssembly other("Other");
  line.Add(line.Find("Frame.1"), "Toe");
  const std::string pairs[][2] = {{"Bracket.1", "Pump.1"}, {"Frame.1/Toe.1", "Frame.1/Pump.1"}};
  for (const auto& [design, neighbour] : pairs) {
    DesignThrice(line.Find(design), line.Find(neighbour));
    DesignTwice(line.Find(design), line.Find("Pump.2"));  // "Pump.2" is not taken along
    for (const auto take : {KIVSpecClipboard::Copy, KIVSpecClipboard::Cut}) {
      KIVListValKIVBaseUnknown_var pasted;
      Must(take({line.Find(design), line.Find(neighbour)}));
      Must(KIVSpecClipboard::Paste(other.Root(), "KIVSpecBreakLink", pasted));
      // "Frame.1/Toe.1" gives "Toe.1". "Bracket.1" has no slash, so find answers npos, npos + 1 is
      // 0, and the whole name is kept.
      const std::string name = design.substr(design.find('/') + 1);
      // Five inputs come along. The three on the neighbour lead to the pump that was pasted with
      // them, and the two on Pump.2 find nothing in the other assembly.
      EXPECT_EQ(Dump(other.Find(name)),
                OnAll("Other/" + name, "Other/Pump.1") + "  nothing\n  nothing\n");
      for (const Input& input : InputsOf(other.Find(name)->GetReferenceProduct(), 1)) {
        KIVISpecObject_var(input)->Update();
        // An update cannot help an input without a target, so it must still answer that it is out
        // of date.
        EXPECT_EQ(KIVISpecObject_var(input)->IsUpToDate() != 0, TargetOf(input) != "nothing");
      }
      // This takes back the paste, but not a cut. The cut is the last pass for its pair, and the
      // second pair uses neither Bracket.1 nor the line's own Pump.1.
      other.Undo();
    }
  }
}

TEST_F(ContextsInAPlant, FindTheNeighboursThatStayedAfterAPasteInAWrongAssembly) {
  const TestAssembly wrong("Wrong");
  for (const std::string& design : designs) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    // Pump.1 will be cut along and Pump.2 stays in the line, so the way back is checked for both
    // kinds of neighbour.
    DesignThrice(line.Find(design), line.Find("Pump.2"));
    const std::string before = Dump(line.Find(design));
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut(
        {line.Find(design.substr(0, design.find('/'))), line.Find("Pump.1")}));
    Must(KIVSpecClipboard::Paste(wrong.Root(), nullptr, pasted));
    application.Do([&] {
      for (const KIVIProduct_var product : pasted) TestAssembly::Remove(product);
    });
    // The same clipboard is pasted once more, after its first products were removed from the wrong
    // assembly. The detour must not replace what was remembered at the cut.
    Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
    EXPECT_EQ(Dump(line.Find(design)), before);
  }
}

TEST_F(ContextsInAPlant, KeepANeighbourThatWasCopiedAlongAndRemovedBeforeThePaste) {
  for (const std::string design : {"Bracket.1", "Lever.1"}) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({line.Find(design), line.Find("Pump.1")}));
    // The original pump goes after the copy was taken, so the pasted pump is the one that remains.
    // Frame.1 has a Pump.1 already, hence the name "Copy (1) of Pump.1".
    application.Do([&] { line.Remove(line.Find("Pump.1")); });
    Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), "KIVSpecBreakLink", pasted));
    EXPECT_EQ(Dump(line.Find("Frame.1/" + design)),
              OnAll("Line/Frame.1/" + design, "Line/Frame.1/Copy (1) of Pump.1"));
    // Takes back the paste and the removal, so that Lever.1 finds Pump.1 in its place.
    for (int i = 0; i < 2; ++i) line.Undo();
  }
}

TEST_F(ContextsInAPlant, InAnotherInstanceStayWhileACopyGetsTheNeighbourThatIsCopiedAlong) {
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({line.Find("Lever.1")}));
  // This format pastes another instance of the same reference. So Lever.2 shares the context that
  // is made in Lever.1 below.
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVProdCont", pasted));
  DesignThrice(line.Find("Lever.1"), line.Find("Pump.1"));
  for (const bool isReopened : {false, true}) {
    Must(KIVSpecClipboard::Copy({line.Find("Lever.2"), line.Find("Pump.1")}));
    plant.Save(folder);
    if (isReopened) plant.Reopen(folder);
    Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), "KIVSpecBreakLink", pasted));
    // Lever.2 was copied, but the context lies in Lever.1, which stays. So the copy keeps its
    // context there, and its inputs go to the pump that was pasted along.
    EXPECT_EQ(Dump(line.Find("Frame.1/Lever.2")),
              OnAll("Line/Lever.1", "Line/Frame.1/Copy (1) of Pump.1"));
    line.Undo();
  }
}

TEST_F(ContextsInAPlant, AreThereAgainAfterTheirDocumentWasClosedBeforeThePaste) {
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  plant.Save(folder);
  // The path has to be read while the document is open; it is needed after the document was
  // removed.
  const KIVUnicodeString path = bracket.Path();
  for (const bool isBack : {false, true}) {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({line.Find("Bracket.1")}));
    Must(KIVDocumentServices::Remove(bracket.Document(), /*force=*/1));
    // The part is pasted once while its document is still closed and once after it was opened
    // again, and the contexts have to be the same.
    if (isBack) (void)TestAssembly::Open(path);
    Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), nullptr, pasted));
    EXPECT_EQ(Dump(), OnAll("Line/Frame.1/Bracket.1", "Line/Pump.1"));
    // One undo for the paste and one for the cut, which puts the bracket back for the next pass.
    line.Undo();
    line.Undo();
  }
}

TEST_F(ContextsInAPlant, StayInTheOriginalThatWasReopenedBeforeThePaste) {
  cell.Add(cell.Root(), bracket);
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  // The bracket now has two contexts, one directly in the line and one inside the cell. Copying
  // Cell.1 concerns the second, and copying Bracket.1 the first.
  DesignThrice(line.Find("Cell.1/Bracket.1"), line.Find("Cell.1/Pump.1"));
  const std::string before = Dump();
  for (const char* const format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    for (const bool isAssembly : {false, true}) {
      // Gives "KIVProdCont0", "KIVProdCont1" and so on, so each pass saves the part in a file of
      // its own.
      const std::string name = format + std::to_string(isAssembly);
      SCOPED_TRACE(name);
      KIVListValKIVBaseUnknown_var pasted;
      Must(isAssembly ? KIVSpecClipboard::Copy({line.Find("Cell.1")})
                      : KIVSpecClipboard::Copy({line.Find("Bracket.1"), line.Find("Pump.1")}));
      const KIVILinkableObject_var part(line.Find("Bracket.1")->GetReferenceProduct());
      // The part gets another file name after it was copied, and then everything is read anew. So
      // neither the old name nor the old objects lead from the clipboard to the original.
      Must(KIVDocumentServices::SaveAs(part->GetDocument(), folder.File(name + ".KIVPart")));
      plant.Reopen(folder);
      EXPECT_EQ(Dump(line.Find("Bracket.1")), before);
      Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), format, pasted));
      EXPECT_EQ(Dump(line.Find("Bracket.1")), before);
      line.Undo();
    }
  }
}

TEST_F(ContextsInAPlant, OfWhatWasCopiedOrCutKeepTheirNeighboursWhenAllIsReopenedBeforeThePaste) {
  for (const std::string& design : designs) DesignThrice(line.Find(design), line.Find("Pump.1"));
  plant.Save(folder);
  const struct {
    bool isCut, isAlong;
    const char* format;
    std::string neighbour;
  } cases[] = {{false, false, "KIVSpecBreakLink", "Line/Pump.1"},
               {false, true, "KIVSpecBreakLink", "Line/Frame.1/Copy (1) of Pump.1"},
               {false, true, "KIVProdCont", "Line/Pump.1"},  // when the originals go
               {true, false, nullptr, "Line/Pump.1"}};
  // The pump is taken along in two cases with different results. A copy as new goes to the pasted
  // pump, while another instance of the same reference stays on the original one.
  for (const auto& [isCut, isAlong, format, neighbour] : cases) {
    KIVListValKIVBaseUnknown_var pasted, taken;
    for (const char* const name : {"Bracket.1", "Lever.1", "Arm.1"}) taken.Append(line.Find(name));
    if (isAlong) taken.Append(line.Find("Pump.1"));
    Must((isCut ? KIVSpecClipboard::Cut : KIVSpecClipboard::Copy)(taken));
    plant.Reopen(folder);
    // After a cut there is nothing left to remove, so the step stays empty. After a copy the
    // originals go, and the contexts have to lie in the pasted components.
    application.Do([&, isCut = isCut] {
      if (isCut) return;
      for (const char* const name : {"Bracket.1", "Lever.1", "Arm.1"}) line.Remove(line.Find(name));
    });
    Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), format, pasted));
    for (const std::string& design : designs) {
      EXPECT_EQ(Dump(line.Find("Frame.1/" + design)), OnAll("Line/Frame.1/" + design, neighbour));
    }
    // The removal and the paste are undone after each copy. The cut is the last case and is left
    // in place, because the check below needs the designs in Frame.1.
    for (int steps = isCut ? 0 : 2; steps > 0; --steps) line.Undo();
  }
  // The designs also keep a neighbour that was cut, and is pasted back after the plant was opened
  // again.
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Pump.1")}));
  plant.Reopen(folder);
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  for (const std::string& design : designs) {
    EXPECT_EQ(Dump(line.Find("Frame.1/" + design)), OnAll("Line/Frame.1/" + design, "Line/Pump.1"));
  }
}

TEST_F(Contexts, GoWithACutPartWhoseAssemblyIsSavedUnderAnotherNameAndClosed) {
  const TestAssembly other("Other");
  other.Add(other.Root(), bracket);  // keeps the bracket open while the line is closed
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  other.Save(folder);
  line.Save(folder);
  // The same document is first saved under another name and then closed, so its pointer is kept
  // from before.
  KIVDocument* const former = line.Document();
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Bracket.1"), line.Find("Pump.1")}));
  Must(KIVDocumentServices::SaveAs(former, folder.File("Line2.KIVProduct")));
  Must(KIVDocumentServices::Remove(former, /*force=*/1));
  Must(KIVSpecClipboard::Paste(other.Root(), nullptr, pasted));
  // The other assembly has a Bracket.1 already, so the pasted one is Bracket.2. Its three inputs
  // go to the pump that was cut along, although the assembly they were cut from is closed.
  EXPECT_EQ(Dump(),
            "Other/Bracket.2\n  Face.2 of Other/Pump.1\n  Face.1 of Other/Pump.1\n"
            "  Face.3 of Other/Pump.1\n");
}

TEST_F(Contexts, StayInAnAssemblyThatWasClosedBeforeThePasteInAnother) {
  const TestAssembly cell("Cell"), other("Other");
  cell.Add(cell.Root(), bracket);
  cell.Add(cell.Root(), pump);
  line.Add(line.Root(), cell);
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  // Both contexts of the bracket pass through the line, which is about to be closed, but the
  // second one also lies in the cell, which stays open in the other assembly.
  DesignThrice(line.Find("Cell.1/Bracket.1"), line.Find("Cell.1/Pump.1"));
  const std::string before = Dump();
  other.Add(other.Root(), cell);  // keeps the cell open while the line is closed
  other.Save(folder);
  line.Save(folder);
  const KIVUnicodeString path = line.Path(), otherPath = other.Path();
  for (const char* const format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    for (const bool isAllClosed : {false, true}) {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Copy(
          {line.Find("Bracket.1"), line.Find("Pump.1"), line.Find("Cell.1")}));
      // Either just the line is closed, or everything, and then the other assembly is opened again
      // as the place for the paste.
      if (isAllClosed) {
        CloseAllDocuments();
        (void)TestAssembly::Open(otherPath);
      } else {
        Must(KIVDocumentServices::Remove(line.Document(), /*force=*/1));
      }
      Must(KIVSpecClipboard::Paste(other.Root(), format, pasted));
      (void)TestAssembly::Open(path);
      // A copy must not take the contexts from its original, even when that is closed at the time
      // of the paste. The streamed text names the pass, such as "KIVProdCont1".
      EXPECT_EQ(Dump(), before) << format << isAllClosed;
      other.Undo();
    }
  }
  // The contexts also stay when the parts were cut, but were pasted back before.
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Bracket.1"), line.Find("Pump.1")}));
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  // The parts are back in the line, and this is the state that gets saved. The paste that follows
  // is a second one from the same cut, and must leave the contexts where they are.
  line.Save(folder);
  Must(KIVDocumentServices::Remove(line.Document(), /*force=*/1));
  Must(KIVSpecClipboard::Paste(other.Root(), nullptr, pasted));
  (void)TestAssembly::Open(path);
  EXPECT_EQ(Dump(), before);
  other.Undo();
  // But contexts go along with parts that were cut, also when only the assembly was saved.
  Must(KIVSpecClipboard::Cut({line.Find("Bracket.1"), line.Find("Pump.1")}));
  line.Save(folder);
  CloseAllDocuments();
  (void)TestAssembly::Open(otherPath);
  Must(KIVSpecClipboard::Paste(other.Root(), nullptr, pasted));
  EXPECT_EQ(ContextOf(InputsOf(bracket.Root(), 1)[0]), "Other/Bracket.1");
  // They stay in the other assembly when the parts are pasted once more, in a third one.
  other.Save(folder);
  Must(KIVDocumentServices::Remove(other.Document(), /*force=*/1));
  const TestAssembly third("Third");
  Must(KIVSpecClipboard::Paste(third.Root(), nullptr, pasted));
  (void)TestAssembly::Open(otherPath);
  EXPECT_EQ(ContextOf(InputsOf(bracket.Root(), 1)[0]), "Other/Bracket.1");
}

TEST_F(ContextsInAPlant, StayWithAPartInAClosedAssemblyThatMovesWithTheOneAroundIt) {
  const TestAssembly leg("Leg");
  const TestPart shoe("Shoe");  // has no context
  leg.Add(leg.Root(), bracket);
  leg.Add(leg.Root(), shoe);
  arm.Add(arm.Root(), leg);
  // The design lies three levels below the line, in documents that are unloaded next, while the
  // cut takes the arm at the top.
  DesignThrice(line.Find("Arm.1/Leg.1/Bracket.1"), line.Find("Pump.1"));
  plant.Save(folder);
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  Must(KIVDocumentServices::Unload({leg.Document(), bracket.Document(), shoe.Document()}));
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Arm.1")}));
  // The cut has to deal with the bracket's context without loading a document that has none.
  EXPECT_FALSE(shoe.Document());
  Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), nullptr, pasted));
  EXPECT_EQ(Dump(line.Find("Frame.1/Arm.1/Leg.1/Bracket.1")),
            OnAll("Line/Frame.1/Arm.1/Leg.1/Bracket.1", "Line/Pump.1"));
}

TEST_F(ContextsInAPlant, FollowANeighbourThatIsReplacedOrClosedBeforeThePaste) {
  plant.Save(folder);
  const KIVUnicodeString version = folder.File("Version2.KIVPart"), closed = cell.Path();
  Must(KIVDocumentServices::SaveCopy(pump.Document(), version));
  const KIVIProduct_var successor = TestAssembly::Open(version).Root();
  successor->SetPartNumber("Version 2");
  const auto replacePump = [&] {
    KIVIAProduct_var replaced;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.1")), KIVIAProduct_var(successor), 0,
                              replaced.Out()));
  };
  for (const std::string& design : designs) {
    const std::string name = design.substr(0, design.find('/')), after = "Frame.1/" + design;
    // Pump.1 is replaced by another version of its part. Cell.1/Pump.1 stays as it is, but the
    // assembly that contains it is closed.
    for (const std::string neighbour : {"Pump.1", "Cell.1/Pump.1"}) {
      const bool isReplaced = neighbour == "Pump.1";
      DesignThrice(line.Find(design), line.Find(neighbour));
      for (const bool isCut : {false, true}) {
        Must((isCut ? KIVSpecClipboard::Cut : KIVSpecClipboard::Copy)({line.Find(name)}));
        // After a copy the original is removed, so that the contexts can go to the pasted
        // component, as they do after a cut.
        if (!isCut) application.Do([&] { line.Remove(line.Find(name)); });
        if (isReplaced) application.Do(replacePump);
        if (!isReplaced) Must(KIVDocumentServices::Remove(cell.Document(), /*force=*/1));
        KIVListValKIVBaseUnknown_var pasted;
        Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), nullptr, pasted));
        // The cell is opened again before the comparison, because the expected text names the pump
        // inside it.
        if (!isReplaced) (void)TestAssembly::Open(closed);
        EXPECT_EQ(Dump(line.Find(after)), OnAll("Line/" + after, "Line/" + neighbour));
        // The steps are the cut or the removal, the paste, and the replacement if there was one.
        // That makes 3 for Pump.1 and 2 for Cell.1/Pump.1.
        for (int steps = 2 + isReplaced; steps > 0; --steps) line.Undo();
        EXPECT_EQ(Dump(line.Find(design)), OnAll("Line/" + design, "Line/" + neighbour));
      }
      // Clears the design for the next neighbour; otherwise three more inputs would join the ones
      // that are there.
      Must(line.Find(design)->RemoveContext(1));
    }
  }
}

TEST_F(ContextsInAPlant, FindTheirNeighbourInAnotherVersionOfAnAssemblyThatIsClosed) {
  for (const std::string& design : designs)
    DesignThrice(line.Find(design), line.Find("Cell.1/Pump.1"));
  plant.Save(folder);
  const KIVUnicodeString version = folder.File("Version2.KIVProduct");
  Must(KIVDocumentServices::SaveCopy(cell.Document(), version));
  const KIVIAProduct_var successor = TestAssembly::Open(version).Root();
  Must(KIVSpecClipboard::Cut({line.Find("Bracket.1"), line.Find("Lever.1"), line.Find("Arm.1")}));
  application.Do([&] {
    KIVIAProduct_var replaced;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Cell.1")), successor, 0, replaced.Out()));
  });
  // The expected path is the same as before, but Cell.1 now shows the copy of the assembly. With
  // the old cell closed, the pump has to be found in the new one.
  Must(KIVDocumentServices::Remove(cell.Document(), /*force=*/1));
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), nullptr, pasted));
  for (const std::string& design : designs) {
    EXPECT_EQ(Dump(line.Find("Frame.1/" + design)),
              OnAll("Line/Frame.1/" + design, "Line/Cell.1/Pump.1"));
  }
}

TEST_F(ContextsInAPlant, KeepTheirNeighboursThroughWhatHappensBeforeThePaste) {
  line.Add(line.Add(line.Root(), "Leg"), "Heel");
  const struct {
    std::string design, copied, removed, place;
  } cases[] = {
      {"Bracket.1", "Bracket.1", "Bracket.1", "Bracket.1"},
      {"Lever.1", "Lever.1", "Lever.1", "Lever.1"},
      {"Arm.1/Toe.1", "Arm.1", "Arm.1", "Arm.1/Toe.1"},
      {"Leg.1/Heel.1", "Leg.1/Heel.1", "Leg.1", "Heel.1"},
  };
  // The last case copies just the heel but removes the whole leg, so the father of the original is
  // gone as well when the heel is pasted.
  for (const auto& [design, copied, removed, place] : cases) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    for (const char* const format : {"KIVSpecBreakLink", "KIVProdCont"}) {
      Must(KIVSpecClipboard::Copy({plant.Find("Line.1/" + copied)}));
      application.Do([&, removed = removed] { line.Remove(line.Find(removed)); });
      // The published input has to lead to Face.2 still, although no publication is called
      // "Flange" any more.
      application.Do([&] { EXPECT_EQ(Pump()->RenamePublication("Flange", "Inlet"), 1); });
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Paste(plant.Find("Line.1/Frame.1"), format, pasted));
      EXPECT_EQ(Dump(line.Find("Frame.1/" + place)), OnAll("Line/Frame.1/" + place, "Line/Pump.1"));
      // Each step is undone in the document it was made in, the latest first: the paste in the
      // line, the rename in the pump, and the removal in the line.
      line.Undo();
      pump.Undo();
      line.Undo();
    }
  }
}

TEST_F(Contexts, OfACopyOrAMovedPartKeepTheirNeighboursAlsoWhileOneOfThemIsAway) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  line.Add(line.Root(), "Frame");
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.2"));
  const struct {
    bool isCut;
    std::string target, place, pumps;
  } cases[] = {
      {false, "Line.1", "Line/Copy (1) of Bracket.1", "Line/"},
      {false, "Line.1/Frame.1", "Line/Frame.1/Bracket.1", "Line/"},
      {false, "", "Plant/Bracket.1", "Plant/Line.1/"},
      {true, "Line.1/Frame.1", "Line/Frame.1/Bracket.1", "Line/"},
      {true, "", "Plant/Bracket.1", "Plant/Line.1/"},
  };
  for (const bool isGone : {false, true}) {
    for (const auto& [isCut, target, place, pumps] : cases) {
      // The handle is kept, so that the same component can be switched on again after the paste.
      const KIVIPrdGhost_var away(line.Find("Pump.2"));
      application.Do([&] { isGone ? line.Remove(away) : Must(away->Deactivate()); });
      KIVListValKIVBaseUnknown_var pasted;
      Must((isCut ? KIVSpecClipboard::Cut
                  : KIVSpecClipboard::Copy)({plant.Find("Line.1/Bracket.1")}));
      Must(KIVSpecClipboard::Paste(target.empty() ? plant.Root() : plant.Find(target),
                                   isCut ? nullptr : "KIVSpecBreakLink", pasted));
      if (!isGone) application.Do([&] { Must(away->Activate()); });
      // When Pump.2 is active again, its three inputs lead to it once more. When it was removed,
      // they are still there, but lead to nothing.
      const std::string back = "  Face.2 of " + pumps + "Pump.2\n  Face.1 of " + pumps +
                               "Pump.2\n  Face.3 of " + pumps + "Pump.2\n";
      EXPECT_EQ(Dump(KIVIProduct_var(pasted[1])->GetReferenceProduct()),
                place + "\n  Face.2 of " + pumps + "Pump.1\n  Face.1 of " + pumps +
                    "Pump.1\n  Face.3 of " + pumps + "Pump.1\n" +
                    (isGone ? "  nothing\n  nothing\n  nothing\n" : back));
      // Undoes up to four steps, the latest first: the activation, the paste, the cut, and the
      // deactivation or removal. For a copy whose neighbour was removed there are two.
      if (!isGone) line.Undo();
      plant.Undo();
      if (isCut) plant.Undo();
      line.Undo();
    }
  }
}

TEST_F(Contexts, AreOnTheNeighboursThatWereCopiedOrCutAlong) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(line.Root(), "Lever");
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  DesignThrice(line.Find("Lever.1"), line.Find("Pump.1"));
  const auto switchPump = [&](const std::string& place, bool on) {
    const KIVIPrdGhost_var pump(line.Find(place + "Pump.1"));
    application.Do([&] { Must(on ? pump->Activate() : pump->Deactivate()); });
  };
  for (const bool isCut : {false, true}) {
    for (const bool isOff : {false, true}) {
      // A neighbour that is switched off is taken along like any other. Its pasted copy is
      // switched on before the targets are read.
      if (isOff) switchPump("", false);
      KIVListValKIVBaseUnknown_var pasted;
      // The pump stands between the two designs, so one of them comes before its neighbour in the
      // list and the other after it.
      Must((isCut ? KIVSpecClipboard::Cut : KIVSpecClipboard::Copy)(
          {line.Find("Lever.1"), line.Find("Pump.1"), line.Find("Bracket.1")}));
      Must(KIVSpecClipboard::Paste(frame, isCut ? nullptr : "KIVSpecBreakLink", pasted));
      if (isOff) switchPump("Frame.1/", true);
      for (const std::string place : {"Frame.1/Bracket.1", "Frame.1/Lever.1"}) {
        EXPECT_EQ(Dump(line.Find(place)), "Line/" + place +
                                              "\n  Face.2 of Line/Frame.1/Pump.1\n"
                                              "  Face.1 of Line/Frame.1/Pump.1\n"
                                              "  Face.3 of Line/Frame.1/Pump.1\n");
      }
      // The paste is one step, the cut another, and the two switches of the pump are two more, so
      // there are between 1 and 4.
      for (int steps = 1 + isCut + 2 * isOff; steps > 0; --steps) line.Undo();
    }
  }
}

TEST_F(Contexts, OfACopyAsNewAreOnWhatTheOriginalUsesWhenItIsPasted) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame"),
                        lever = line.Add(line.Root(), "Lever");
  line.Add(frame, pump);  // a namesake of the neighbour
  const Input input = Design(lever, line.Find("Pump.1"));
  KIVUnicodeString foot = "Foot";
  // Each change is made between copy and paste and builds on the ones before, because just the
  // paste is undone. The fourth moves the input to Face.4, and the last two still expect it there.
  const std::pair<std::function<void()>, std::string> changes[] = {
      {[&] { Aim(input, Form::Virtual, "Pump.2", "Face.1"); }, "Face.1 of Line/Pump.2"},
      {[&] { Aim(input, Form::Virtual, "Pump.1", "Face.5"); }, "Face.5 of Line/Pump.1"},
      {[&] { Aim(input, Form::Direct, "Pump.2", "Face.3"); }, "Face.3 of Line/Pump.2"},
      {[&] { Must(input->SetObject(KIVIPrdObjectPublisher_var(line.Find("Pump.1")), foot)); },
       "Face.4 of Line/Pump.1"},
      {[&] { Design(lever, line.Find("Pump.2")); }, "Face.4 of Line/Pump.1"},
      {[&] { Must(lever->RemoveContext(1)); }, "Face.4 of Line/Pump.1\n  Face.2 of Line/Pump.2"},
  };
  // The copy has the inputs that existed when it was taken, so the input that the fifth change
  // adds is not in that copy. The sixth change deletes the context of the original, and then both
  // inputs lead to what they were on at the time of copying.
  for (const auto& [change, target] : changes) {
    Must(KIVSpecClipboard::Copy({lever}));
    application.Do(change);
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(frame, "KIVSpecBreakLink", pasted));
    EXPECT_EQ(Dump(line.Find("Frame.1/Lever.1")), "Line/Frame.1/Lever.1\n  " + target + "\n");
    line.Undo();
  }
}

TEST_F(Contexts, OfOnePartInTwoPlacesBothGoToAnotherDocumentWithACopyAsNew) {
  const KIVIProduct_var arm = line.Add(line.Root(), "Arm")->GetReferenceProduct();
  // The inner Add makes Toe.1, and the outer one adds its reference again as Toe.2. So one
  // reference gets two contexts, on two different pumps.
  line.Add(arm, line.Add(arm, "Toe")->GetReferenceProduct());
  DesignThrice(line.Find("Arm.1/Toe.1"), line.Find("Pump.1"));
  DesignThrice(line.Find("Arm.1/Toe.2"), line.Find("Pump.2"));
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({plant.Find("Line.1/Arm.1")}));
  Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
  std::string expected;
  // Toe.1 and Toe.2 share a reference, so one dump shows both contexts. They lie in the plant, the
  // smallest assembly that has both the copy and the pumps in Line.1.
  for (const std::string place : {"1", "2"}) {
    expected += "Plant/Arm.1/Toe." + place + "\n";
    for (const char* const face : {"Face.2", "Face.1", "Face.3"}) {
      expected += std::string("  ") + face + " of Plant/Line.1/Pump." + place + "\n";
    }
  }
  EXPECT_EQ(Dump(plant.Find("Arm.1/Toe.1")), expected);
}

TEST_F(Contexts, BelowACopyAsNewKeepTheirNeighboursThroughRenamesBeforeThePaste) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(frame, pump);  // a namesake of the neighbour
  const TestAssembly arm("Arm");
  const struct {
    KIVIProduct_var assembly;
    std::string designed, other, copy;
  } cases[] = {
      {line.Add(line.Root(), "Leg"), "Toe", "Heel", "Toe.1"},   // cloned when it is copied
      {line.Add(line.Root(), arm), "Thumb", "Palm", "Nail.1"},  // duplicated when it is pasted
  };
  for (const auto& [assembly, designed, other, copy] : cases) {
    const KIVIProduct_var reference = assembly->GetReferenceProduct();
    const KIVIPrdHandleImpactsOnInstance_var first = line.Add(reference, designed.c_str()),
                                             second = line.Add(reference, other.c_str());
    DesignThrice(FindBelow(assembly, designed + ".1"), line.Find("Pump.1"));
    Must(KIVSpecClipboard::Copy({assembly}));
    // The design becomes Nail.1, and then the other product takes the name that it had. The leg
    // was cloned before this, so its copy still has the design as Toe.1. The arm is duplicated
    // after it, so its copy has Nail.1.
    application.Do([&] { Must(first->RenameInstance("Nail.1")); });
    application.Do([&, name = designed + ".1"] { Must(second->RenameInstance(name.c_str())); });
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(frame, "KIVSpecBreakLink", pasted));
    const std::string path = "Frame.1/" + NameOf(assembly) + "/" + copy;
    EXPECT_EQ(Dump(line.Find(path)), "Line/" + path +
                                         "\n  Face.2 of Line/Pump.1\n"
                                         "  Face.1 of Line/Pump.1\n"
                                         "  Face.3 of Line/Pump.1\n");
  }
}

TEST_F(Contexts, StayWhereTheyAreWhenTheAssemblyAroundThemGetsADocumentOfItsOwn) {
  const TestAssembly plant("Plant");
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame")->GetReferenceProduct();
  line.Add(line.Root(), frame);
  line.Add(frame, pump);
  plant.Add(plant.Root(), line);
  const std::pair<std::string, std::vector<KIVIProduct_var>> cases[] = {
      {"Arm", {frame}},
      {"Foot", {line.Find("Frame.1"), line.Find("Frame.2")}},
      {"Hook", {plant.Find("Line.1/Frame.2")}},
  };
  // The designs are made in the frame itself, in both of its instances in the line, and in one
  // instance seen from the plant. Each time there is a local product and a part with a document of
  // its own.
  for (const auto& [name, assemblies] : cases) {
    for (const KIVIProduct_var& designed :
         {line.Add(frame, name.c_str()), line.Add(frame, TestPart((name + "Part").c_str()))}) {
      for (const KIVIProduct_var& assembly : assemblies) {
        DesignThrice(FindBelow(assembly, NameOf(designed)), FindBelow(assembly, "Pump.1"));
      }
    }
  }
  // Here it is the other way round: the design lies outside the frame and its neighbour inside.
  DesignThrice(line.Find("Bracket.1"), line.Find("Frame.1/Pump.1"));
  const auto dump = [&] {
    std::string text = Dump();
    // Adds what lies below the frame to the bracket, so one string covers the designs inside the
    // frame and the one outside.
    for (const KIVIProduct_var& part : ChildrenOf(line.Find("Frame.1"))) text += Dump(part);
    return text;
  };
  const std::string before = dump();

  KIVIProduct_var root;
  const KIVIPrdReferenceDocStatus_var status(line.Find("Frame.1"));
  application.Do([&] { ASSERT_EQ(status->Externalize(root), S_OK); });
  EXPECT_EQ(dump(), before);
  line.Undo();
  EXPECT_EQ(dump(), before);
  line.Redo();
  // The redo has put the frame into its own document again, so this reads the contexts back from
  // the files of that state.
  plant.Reopen(folder);
  EXPECT_EQ(dump(), before);
}

TEST_F(Contexts, OfANewVersionAreThoseOfTheOldOneAndThoseOfAnotherPartStay) {
  Design(Form::Published);
  line.Add(line.Root(), "Arm");
  Design(line.Find("Arm.1"), line.Find("Pump.2"));
  const std::string ofBracket = Dump(), ofArm = Dump(line.Find("Arm.1"));
  line.Save(folder);
  const KIVUnicodeString version = folder.File("Version2.KIVPart");
  // The version is saved after the design was made, so its file contains the same input as the old
  // one.
  Must(KIVDocumentServices::SaveCopy(bracket.Document(), version));
  const auto replaceBy = [&](const KIVIProduct_var& reference) {
    KIVIAProduct_var successor;
    application.Do([&] {
      Must(KIVIAProducts_var(line.Root())
               ->ReplaceProduct(KIVIAProduct_var(line.Find("Bracket.1")),
                                KIVIAProduct_var(reference), 0, successor.Out()));
    });
  };
  replaceBy(TestAssembly::Open(version).Root());
  EXPECT_EQ(Dump(line.Find("Bracket.1")), ofBracket);
  // Now a part that has a context elsewhere in the line takes the place of Bracket.1. Its context
  // has to stay in Arm.1.
  replaceBy(line.Find("Arm.1"));
  EXPECT_EQ(Dump(line.Find("Arm.1")), ofArm);
}

TEST_F(Contexts, GoForGoodWithAComponentThatAnotherPartReplaces) {
  const TestAssembly hall("Hall");
  const TestPart motor("Motor");
  hall.Add(hall.Root(), line);
  // The context lies in the hall, while the replacement below takes place in the line that the
  // hall shows.
  application.Do([&] { Design(hall.Find("Line.1/Bracket.1"), hall.Find("Line.1/Pump.1")); });
  ExpectUndoable(
      [&] {
        KIVIAProduct_var component;
        Must(KIVIAProducts_var(line.Root())
                 ->ReplaceProduct(KIVIAProduct_var(line.Find("Bracket.1")),
                                  KIVIAProduct_var(motor.Root()), 0, component.Out()));
      },
      "none\n  nothing\n");
  // ExpectUndoable has ended with the redo, so the bracket is saved without its context. Opened
  // from its file, it must not find the motor that took its place.
  bracket.Save(folder);
  hall.Reopen(folder);
  EXPECT_EQ(Dump(TestAssembly::Open(bracket.Path()).Root()), "none\n  nothing\n");
}

TEST_F(Contexts, OfALocalDesignGoWithItsComponentToo) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  const KIVIProduct_var design = frame->GetReferenceProduct();
  // A second instance keeps the local design in use when Frame.1 is replaced, so there is still
  // something to dump.
  line.Add(line.Root(), design);
  Design(frame, line.Find("Pump.1"));
  application.Do([&] {
    KIVIProduct_var successor;
    ASSERT_TRUE(line.Root()->ReplaceProduct(frame, line.Add(line.Root(), "Plate"), successor));
  });
  EXPECT_EQ(Dump(design), "none\n  nothing\n");
}

TEST_F(Contexts, AreNotTakenFromThePartThatReplacedTheirsWhileItWasClosed) {
  const TestAssembly hall("Hall");
  const TestPart motor("Motor");
  hall.Add(hall.Root(), line);
  application.Do([&] { Design(hall.Find("Line.1/Bracket.1"), hall.Find("Line.1/Pump.1")); });
  bracket.Save(folder);
  hall.Save(folder);
  line.Document()->EmptyUndo();
  // The path is read before the unload, because the part is opened by it at the end.
  const KIVUnicodeString path = bracket.Path();
  KIVIProduct_var component = line.Find("Bracket.1");
  application.Do([&] { Must(KIVPrdLoadServices::Unload(component, nullptr)); });
  ASSERT_EQ(bracket.Document(), nullptr);
  // The bracket is closed during the replacement, so its file still has the context in the hall as
  // it was saved. When it is opened again, that place shows the motor, and the bracket must not
  // accept it as its own.
  application.Do([&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Bracket.1")),
                              KIVIAProduct_var(motor.Root()), 0, successor.Out()));
  });
  hall.Reopen(folder);
  EXPECT_EQ(Dump(TestAssembly::Open(path).Root()), "none\n  nothing\n");
}

TEST_F(Contexts, MayBeTheStationAroundThePart) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  int index = 0;
  application.Do([&] {
    // The context is Line.1, the assembly around the bracket, and not an instance of the bracket.
    // So the neighbour lies below the context and not beside it.
    Must(All()->AddContext(plant.Find("Line.1"), index));
    const Input input = KIVBaseUnknown_var(AddPlainInput(index));
    KIVUnicodeString name = "Flange";
    Must(input->SetObject(KIVIPrdObjectPublisher_var(plant.Find("Line.1/Pump.1")), name));
  });
  const std::string before = "Plant/Line.1\n  Face.2 of Plant/Line.1/Pump.1\n";
  EXPECT_EQ(Dump(), before);
  plant.Reopen(folder);
  EXPECT_EQ(Dump(), before);
}

TEST_F(Contexts, AreThereAgainAfterTheirComponentWasCutAndPasted) {
  const TestAssembly cell("Cell"), plant("Plant");
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(cell.Root(), "Arm");
  line.Add(frame, "Foot");
  line.Add(line.Root(), cell);
  plant.Add(plant.Root(), line);
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  DesignThrice(line.Find("Frame.1/Foot.1"), line.Find("Pump.1"));
  // This design is seen from the plant, so its context passes through Line.1 and Cell.1, while the
  // cuts are made in the line.
  DesignThrice(plant.Find("Line.1/Cell.1/Arm.1"), plant.Find("Line.1/Pump.1"));
  const auto dump = [&] {
    return Dump() + Dump(cell.Find("Arm.1")) + Dump(ChildrenOf(line.Find("Frame.1")).at(0));
  };
  const std::string before = dump();
  KIVListValKIVBaseUnknown_var pasted;
  // The list has a design itself, an assembly around one, a design inside the frame, that frame as
  // a whole, and the neighbour that the three designs share.
  for (const char* const component :
       {"Bracket.1", "Cell.1", "Frame.1/Foot.1", "Frame.1", "Pump.1"}) {
    SCOPED_TRACE(component);
    // The father has to be asked before the cut, while the component still lies in it.
    const KIVIProduct_var father = line.Find(component)->GetFatherProduct();
    Must(KIVSpecClipboard::Cut({line.Find(component)}));
    Must(KIVSpecClipboard::Paste(father, nullptr, pasted));
    EXPECT_EQ(dump(), before);
    // Two steps back undo the paste and the cut, and two steps forward make both again; the
    // contexts must be the same at either end.
    line.Undo();
    line.Undo();
    EXPECT_EQ(dump(), before);
    line.Redo();
    line.Redo();
    EXPECT_EQ(dump(), before);
  }

  Must(KIVSpecClipboard::Copy({line.Find("Frame.1/Foot.1")}));
  Must(KIVSpecClipboard::Paste(line.Find("Frame.1"), "KIVSpecBreakLink", pasted));
  EXPECT_EQ(dump(), before);
  EXPECT_EQ(Dump(line.Find("Frame.1/Copy (1) of Foot.1")),
            "Line/Frame.1/Copy (1) of Foot.1\n"
            "  Face.2 of Line/Pump.1\n  Face.1 of Line/Pump.1\n  Face.3 of Line/Pump.1\n");
}

TEST_F(ContextsInAPlant, KeepTheirNeighboursWhereverTheirPartMoves) {
  const struct {
    std::string from, to, place, neighbour;
  } moves[] = {
      {"Line.1/", "Line.2/Frame.1", "Line/Frame.1/", "Line/Pump.1"},  // not on its namesake there
      {"Line.2/Frame.1/", "Line.1/Cell.1", "Line/Cell.1/", "Line/Pump.1"},
      {"Line.2/Cell.1/", "", "Plant/", "Plant/Line.2/Pump.1"},
      {"", "Line.1", "Plant/Line.1/", "Plant/Line.2/Pump.1"},
  };
  for (const std::string& design : designs) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    const auto dump = [&](const std::string& assembly) {
      return Dump(plant.Find(assembly + design));
    };
    // Each move starts where the one before has ended: Line.1, the frame, the cell, the plant, and
    // Line.1 again. Both instances of the line show the same frame, so the place reads
    // "Line/Frame.1/" although the target was in Line.2.
    for (const auto& [from, to, place, neighbour] : moves) {
      const std::string before = dump(from), name = design.substr(0, design.find('/'));
      // An empty target stands for the plant's root, and then no slash is put before the design.
      const std::string target = to.empty() ? to : to + "/";
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({plant.Find(from + name)}));
      Must(KIVSpecClipboard::Paste(to.empty() ? plant.Root() : plant.Find(to), nullptr, pasted));
      // The third move starts from Line.2, so from then on the neighbour is the pump of Line.2.
      // When the part then goes into Line.1, the plant is the smallest assembly that shows both,
      // and the context stays there.
      const std::string after = OnAll(place + design, neighbour);
      EXPECT_EQ(dump(target), after);
      for (int i = 0; i < 2; ++i) plant.Undo();
      EXPECT_EQ(dump(from), before);
      for (int i = 0; i < 2; ++i) plant.Redo();
      EXPECT_EQ(dump(target), after);
    }
  }
  const auto dumpAll = [&] {
    std::string text;
    for (const std::string& design : designs) text += Dump(plant.Find("Line.1/" + design));
    return text;
  };
  const std::string before = dumpAll();
  plant.Reopen(folder);
  EXPECT_EQ(dumpAll(), before);
}

TEST_F(Contexts, OfAPartThatMovesAreNeverOnANamesakeThatCameBeforeThePaste) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(line.Root(), "Lever");
  // When the pump is renamed, the inputs follow it to the new name; when it is removed, they lead
  // to nothing. In both cases Pump.2 then takes the name "Pump.1", and no input may end on it.
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { Rename("Pump.1", "Motor.1"); },
       "Face.2 of Line/Motor.1\n  Face.1 of Line/Motor.1\n"
       "  Face.3 of Line/Motor.1\n"},
      {[&] { application.Do([&] { line.Remove(line.Find("Pump.1")); }); },
       "nothing\n  nothing\n  nothing\n"},
  };
  for (const std::string design : {"Bracket.1", "Lever.1"}) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    for (const auto& [leave, targets] : cases) {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({line.Find(design)}));
      leave();
      Rename("Pump.2", "Pump.1");
      Must(KIVSpecClipboard::Paste(frame, nullptr, pasted));
      EXPECT_EQ(Dump(line.Find("Frame.1/" + design)), "Line/Frame.1/" + design + "\n  " + targets);
      // Four steps are undone: the paste, the rename of Pump.2, what `leave` did to Pump.1, and
      // the cut.
      for (int i = 0; i < 4; ++i) line.Undo();
    }
  }
}

TEST_F(Contexts, ComeBackToTheirNeighboursAlsoByWayOfAWrongPlace) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(line.Root(), "Lever");
  for (const std::string design : {"Bracket.1", "Lever.1"}) {
    DesignThrice(line.Find(design), line.Find("Pump.1"));
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({line.Find(design)}));
    // The part is pasted and removed in two wrong places, first in the frame of the same line and
    // then in the plant. Neither may spoil what is remembered for the way back.
    for (const KIVIProduct_var& wrong : {frame, plant.Root()}) {
      Must(KIVSpecClipboard::Paste(wrong, nullptr, pasted));
      application.Do([&] { line.Remove(pasted[1]); });
    }
    Rename("Pump.1", "Motor.1");
    Rename("Pump.2", "Pump.1");
    Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
    EXPECT_EQ(Dump(line.Find(design)), "Line/" + design +
                                           "\n  Face.2 of Line/Motor.1\n"
                                           "  Face.1 of Line/Motor.1\n"
                                           "  Face.3 of Line/Motor.1\n");
    // The order matters: the first rename frees the name "Pump.1" for the component that had it
    // before.
    Rename("Pump.1", "Pump.2");
    Rename("Motor.1", "Pump.1");
  }
}

TEST_F(Contexts, OfAPartThatComesBackFindANamesakeOnlyByName) {
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Bracket.1")}));
  application.Do([&] { line.Remove(line.Find("Pump.1")); });
  Rename("Pump.2", "Pump.1");
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  // The part returns to its old place, where the published and the virtual input find a Pump.1 by
  // name. The direct one was on a connector of the removed pump and leads to nothing. A part that
  // is pasted in another place gets none of the three, as
  // OfAPartThatMovesAreNeverOnANamesakeThatCameBeforeThePaste expects.
  EXPECT_EQ(Dump(),
            "Line/Bracket.1\n  Face.2 of Line/Pump.1\n  Face.1 of Line/Pump.1\n  nothing\n");
}

TEST_F(Contexts, KeepANeighbourThatIsCutAndPastedAlong) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  line.Add(frame, "Foot");
  line.Add(frame, pump);
  for (const std::string seenFrom : {"Frame.1", "Line.1/Frame.1"}) {
    SCOPED_TRACE(seenFrom);
    // "Frame.1" is a path in the line and "Line.1/Frame.1" one in the plant, so the first letter
    // tells which root to search.
    const TestAssembly& top = seenFrom[0] == 'F' ? line : plant;
    application.Do(
        [&] { DesignThrice(top.Find(seenFrom + "/Foot.1"), top.Find(seenFrom + "/Pump.1")); });
    const std::string before = Dump(line.Find("Frame.1/Foot.1"));
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({line.Find("Frame.1/Foot.1"), line.Find("Frame.1/Pump.1")}));
    Must(KIVSpecClipboard::Paste(frame, nullptr, pasted));
    EXPECT_EQ(Dump(line.Find("Frame.1/Foot.1")), before);
    // The paste, the cut and the design are undone, so the second pass starts without a context.
    line.Undo();
    line.Undo();
    line.Undo();
  }
}

TEST_F(Contexts, StayInTheOriginalOfAnAssemblyThatIsCopied) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  DesignThrice(line.Find("Bracket.1"), line.Find("Pump.1"));
  const std::string before = Dump();
  // The context lies in the line itself, and the plant only shows the line. So it must stay
  // whether Line.1 is copied or cut there. The cut comes second, as nothing after it needs Line.1.
  for (const auto take : {KIVSpecClipboard::Copy, KIVSpecClipboard::Cut}) {
    KIVListValKIVBaseUnknown_var pasted;
    Must(take({plant.Find("Line.1")}));
    Must(KIVSpecClipboard::Paste(plant.Root(), "KIVSpecBreakLink", pasted));
    EXPECT_EQ(Dump(), before);
  }
}

TEST_F(Contexts, CanBeRedirectedToACopyOfTheirDocument) {
  Design(Form::Published);
  line.Save(folder);
  const std::filesystem::path path = line.Path().ConvertToChar();
  const std::filesystem::path copyPath = path.parent_path() / "Copy.KIVProduct";
  // The file is copied on the disk, without the application, so `copy` starts with the same
  // components as the line that was saved.
  std::filesystem::copy(path, copyPath);
  const TestAssembly copy = TestAssembly::Open(copyPath.c_str());

  // ChangeContext takes its product by non-const reference, hence the two variables.
  KIVIProduct_var instance = copy.Find("Bracket.1"), neighbour = copy.Find("Pump.1");
  EXPECT_EQ(KIVPrdCtxLinkServices::ChangeContext(neighbour), E_FAIL);
  EXPECT_EQ(KIVPrdCtxLinkServices::ChangeContext(instance), S_OK);
  KIVBaseUnknown_var target;
  Must(InputsOf(bracket.Root(), 1).at(0)->GetObject(target.Out()));
  EXPECT_EQ(KIVIConnector_var(target)->GiveAssociatedConnectable(), neighbour);
}

// The inputs here come from CreateInput of the factory. Their context is the root of an assembly,
// where Design uses an instance of the bracket.
struct PlainInputs : Contexts {
  /// Adds a context, and in it an input on the "Flange" of Pump.1.
  KIVIPrdInput_var DesignIn(const TestAssembly& assembly) const {
    // A second call for the same assembly makes AddContext fail, but it still sets `index` to the
    // context that exists. So the result is ignored, and both inputs share one context.
    int index = 0;
    (void)All()->AddContext(assembly.Root(), index);
    const Input input = AddPlainInput(index);
    KIVUnicodeString name = "Flange";
    Must(input->SetObject(KIVIPrdObjectPublisher_var(assembly.Find("Pump.1")), name));
    return input;
  }
};

TEST_F(PlainInputs, AnswerTheirTargetEachTimeAndAfterUndo) {
  const KIVIPrdInput_var input = DesignIn(line);
  application.Do([&] { EXPECT_EQ(Pump()->RenamePublication("Flange", "Inlet"), 1); });
  EXPECT_EQ(Dump(), "Line\n  Face.2 of Line/Pump.1\n");
  // The answer is in the flag, while the result of the call is E_FAIL even so; the test holds on
  // to both.
  unsigned char isPublished = 0;
  EXPECT_EQ(input->IsPublish(isPublished), E_FAIL);
  EXPECT_TRUE(isPublished);

  ExpectUndoable([&] { Aim(input, Form::Direct, "Pump.2", "Face.1"); },
                 "Line\n  Face.1 of Line/Pump.2\n");
  line.Reopen(folder);
  // The dump is taken twice, because the first question must not change the answer to the second.
  EXPECT_EQ(Dump() + Dump(), "Line\n  Face.1 of Line/Pump.2\nLine\n  Face.1 of Line/Pump.2\n");
}

TEST_F(PlainInputs, MoveBetweenContextsWithoutTakingOthersAlong) {
  const TestAssembly other("Other");
  other.Add(other.Root(), pump);
  const KIVIPrdInput_var a = DesignIn(line), b = DesignIn(line);
  // SetNewProd is expected to answer E_FAIL even when the input moves, so the move has to be read
  // from the dumps below and not from the result.
  const auto move = [](const KIVIPrdInput_var& input, const TestAssembly& to) {
    EXPECT_EQ(input->SetNewProd(to.Document()->GetDocId()), E_FAIL);
  };
  const std::string inLine = "  Face.2 of Line/Pump.1\n", inOther = "  Face.2 of Other/Pump.1\n";

  ExpectUndoable([&] { move(a, other); }, "Line\n" + inLine + "Other\n" + inOther);
  move(a, other);  // is there already
  // With `b` the last input leaves the line, and the context there goes as well.
  ExpectUndoable([&] { move(b, other); }, "Other\n" + inOther + inOther);

  // A contextual input without a target now shares the context in the other assembly with `a` and
  // `b`. It stays behind when they move back, and keeps that context, which is why "Other" comes
  // first in the dump.
  KIVISpecObject_var contextual;
  Must(KIVIAsmPiecesFactory_var(bracket.Container())->CreateCtxInput(contextual.Out()));
  Must(All()->AddObjectToContext(1, contextual));
  move(a, line);
  move(b, line);
  EXPECT_EQ(Dump(), "Other\n  nothing\nLine\n" + inLine + inLine);
}

TEST_F(PlainInputs, FollowNeighboursThatAreCopiedAlongAsDoInputsInAnotherInstance) {
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  DesignTwice(line.Find("Bracket.1"), line.Find("Pump.1"));
  (void)DesignIn(line);
  KIVListValKIVBaseUnknown_var pasted;
  // A second instance of the bracket is copied, but the contexts lie in Bracket.1 and in the line.
  // They stay there, and the three inputs of the copy go to the pump that was pasted along.
  Must(KIVSpecClipboard::Copy({line.Add(line.Root(), bracket), line.Find("Pump.1")}));
  Must(KIVSpecClipboard::Paste(frame, "KIVSpecBreakLink", pasted));
  EXPECT_EQ(Dump(ChildrenOf(frame).at(0)),
            "Line/Bracket.1\n  Face.2 of Line/Frame.1/Pump.1\n  Face.1 of Line/Frame.1/Pump.1\n"
            "Line\n  Face.2 of Line/Frame.1/Pump.1\n");
}

TEST_F(PlainInputs, AreOutOfDateWithAnotherTarget) {
  const KIVISpecObject_var input = DesignIn(line);
  EXPECT_TRUE(input->IsUpToDate());
  KIVUnicodeString name = "Foot";
  Must(Input(input)->SetObject(KIVIPrdObjectPublisher_var(line.Find("Pump.1")), name));
  EXPECT_FALSE(input->IsUpToDate());
}

TEST_F(PlainInputs, AreOutOfDateWhileTheirNeighbourIsGoneWhateverIsUpdated) {
  const KIVISpecObject_var input = DesignIn(line);
  // Updates first and asks afterwards, so a negative answer means that the update did not help.
  const auto isUpToDate = [&] {
    application.Do([&] { input->Update(); });  // no step of undo while the target is lost
    return input->IsUpToDate() != 0;
  };
  for (const char* const face : {"Face.2", "Face.1"}) {  // the first is published
    Aim(input, Form::Direct, "Pump.1", face);
    const KIVIPrdGhost_var neighbour = line.Find("Pump.1");
    // A pump that is switched off, or whose assembly is unloaded, still exists, and the input
    // stays up to date. A removed pump does not, until the undo brings it back.
    Must(neighbour->Deactivate());
    EXPECT_TRUE(isUpToDate());
    Must(neighbour->Activate());
    application.Do([&] { TestAssembly::Remove(neighbour); });
    EXPECT_FALSE(isUpToDate());
    line.Undo();
    EXPECT_TRUE(isUpToDate());
    line.Save(folder);
    // The path is read before the unload, because the line is opened by it afterwards.
    const KIVUnicodeString file = line.Path();
    Must(KIVDocumentServices::Unload({line.Document()}));
    EXPECT_TRUE(isUpToDate());
    TestAssembly::Open(file);
    EXPECT_TRUE(isUpToDate());
  }
}

TEST_F(PlainInputs, AndVirtualOnesTellAFaceThatIsGoneFromAShapeThatIsNotLoaded) {
  const KIVUnicodeString file = folder.File("Frame.KIVShape");
  KIVDocument* document = NewShapeDocument(file);
  KIVILinkableObject_var shape(document);
  const KIVIProductRep_var frame = line.Add(line.Root(), "Frame")->GetReferenceProduct();
  Must(frame->AddShape(shape, "", "", "", /*force=*/1));
  // Face searches `box`, so from here on it finds the faces of this shape and no longer those of
  // the pump.
  box = KIVShapeServices::ListShapes(document)[1];
  const KIVISpecObject_var plain = DesignIn(line), virtualOne = Design(Form::Published);
  Aim(plain, Form::Direct, "Frame.1", "Face.1");
  Aim(virtualOne, Form::Virtual, "Frame.1", "Face.1");
  const auto expectUpToDate = [&](bool isUpToDate) {
    for (const KIVISpecObject_var& input : {plain, virtualOne}) {
      input->Update();
      EXPECT_EQ(input->IsUpToDate(), isUpToDate);
    }
  };
  expectUpToDate(true);
  line.Save(folder);
  Must(KIVDocumentServices::Unload({document}));
  expectUpToDate(true);
  Must(KIVDocumentServices::Open(file, document));
  expectUpToDate(true);
  // The shape is listed anew, because the document was unloaded and opened again in between. Now
  // the face is really gone while its document is loaded, which is the one case that counts as out
  // of date.
  KIVISpecObject_var(KIVShapeServices::ListShapes(document)[1])->remove(0);
  expectUpToDate(false);
}

struct ReferenceLinksOn {
  const ScopedEnv on{"KIVNEWREPO", "1"};
};
// Bases are built from left to right and destroyed in reverse. So the variable is set before the
// application in the other base starts, and lasts until it has ended.
struct ReferenceContexts : ReferenceLinksOn, Contexts {};

TEST_F(ReferenceContexts, AreToldApartAndLeftAloneByASwapOfAll) {
  const KIVIProductRefRef_var types(bracket.Root());
  KIVPrdLinkType type{};
  int index = 0;
  // The context is the pump's reference itself and not a component in an assembly. Alone it makes
  // the global type a reference context; the ordinary context that is added below is enough to
  // change that.
  Must(All()->AddContext(pump.Root(), index));
  Must(AddPlainInput(index)->SetObject(pump.Root()->GetConnector(Face("Face.2"))));
  EXPECT_EQ(types->GetGlobalTypeContext(type), S_OK);
  EXPECT_EQ(type, KIVPrdReferenceContext);

  Must(All()->AddContext(line.Find("Bracket.1"), index));
  EXPECT_EQ(types->GetGlobalTypeContext(type), S_OK);
  EXPECT_EQ(type, KIVPrdOrdinaryContext);
  EXPECT_EQ(types->GetTypeContext(3, type), E_FAIL);
  // The pump's context is not an ordinary one, so the answer is 0, which is no valid index. With
  // -1 the type does not matter, and the context is found at 1.
  EXPECT_EQ(All()->FindContextOfLinkType(pump.Root(), KIVPrdOrdinaryContext), 0);
  EXPECT_EQ(All()->FindContextOfLinkType(pump.Root(), -1), 1);

  // The swap moves the ordinary context from Bracket.1 to Bracket.2 and leaves the one on the
  // pump, with its input, as it is.
  EXPECT_EQ(All()->SwapAllContexts(line.Add(line.Root(), bracket)), S_OK);
  EXPECT_EQ(Dump(), "Pump\n  Face.2 of Pump\nLine/Bracket.2\n");
}

TEST_F(DesignedBracket, AProductNamesItsMainBagAndDefaultRepresentation) {
  const auto find = [&](std::string_view name, const char* interfaceName) {
    // The interface counts as well as the name: "Default" leads to a representation, but not to a
    // product.
    return KIVINamingContext_var(pump.Root())->GetObject_B(KIVBytesOf(name), {}, interfaceName);
  };
  EXPECT_TRUE(find("8QWZ", "KIVIProductRep"));
  EXPECT_TRUE(find("Default", "KIVIPrdRepresentation"));
  EXPECT_FALSE(find("Default", "KIVIProduct"));
  EXPECT_FALSE(find("Other", "KIVIProductRep"));
}

}  // namespace
