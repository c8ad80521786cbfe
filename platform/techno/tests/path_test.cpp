/*
 * Tests how a chain of steps is written as a text such as "Child:Pump.2!" and how such a text is
 * followed back to an object. The fixture holds a small tree of nodes, writes with GetPathName and
 * reads with GetObject or GetPathObject. The tests go from the round trip over the accepted forms
 * to refused input and random texts, and end with the two functions that cut a text into parts.
 */
#include <gmock/gmock.h>

#include <random>

#include "platform/system/KIVObject.h"
#include "platform/techno/tests/Node.h"

namespace {

using testing::ElementsAre;

// `line` owns the tree through the lists of its nodes, so the plain pointers hold as long as it
// does. `axis` and `twin` have the same name in different lists, which shows the protocol that a
// path was read with.
struct TechnoPath : testing::Test {
  const Node_var line = KIVNew<Node>(u"Line");
  Node* const pump = line->AddChild(u"Pump.2");
  Node* const bolt = pump->AddChild(u"Bolt \u00e4:1");
  Node* const axis = bolt->AddNote(u"Axis");
  Node* const twin = bolt->AddChild(u"Axis");

  HRESULT Write(const std::vector<KIVITechnoLinkable_var>& steps, const IUnknown* pointed,
                KIVUnicodeString& text) const {
    KIVListPtrKIVITechnoLinkable list;
    for (const KIVITechnoLinkable_var& step : steps) list.Append(step);
    // Stays null when nothing is written, which makes `text` empty instead of leaving its former
    // content.
    KIVWChar* written = nullptr;
    const HRESULT result = line->Step()->GetPathName(list, pointed, &written);
    text = KIVWideText(written).get();
    return result;
  }

  HRESULT Resolve(const std::u16string& text, KIVBaseUnknown_var& object) const {
    return line->Step()->GetObject(text.c_str(), IID_IUnknown, &object.Out());
  }
};

TEST_F(TechnoPath, AChainOfStepsBecomesATextAndIsResolvedAgain) {
  const KIVITechnoLinkable_var notes = bolt->Step(IID_KIVITechnoLinkableNote);
  KIVUnicodeString text, withRoot;
  // Each step names the object that comes after it: the one at `pump` names `bolt`, and `notes`
  // names `axis`. "Child:Pump.2!" comes from the step at `line` that is asked. Listing that step
  // as well, as below, changes nothing.
  ASSERT_EQ(Write({pump->Step(), notes}, axis, text), S_OK);
  EXPECT_EQ(text, u"Child:Pump.2!Child:Bolt \u00e4:1!Note:Axis!");
  ASSERT_EQ(Write({line->Step(), pump->Step(), notes}, axis, withRoot), S_OK);
  EXPECT_EQ(withRoot, text);

  // Counted outside the block, at whose end the steps and the object are released. A reference
  // left behind would show as a difference.
  const unsigned long references = pump->GetReferenceCount();
  {
    // The origin may be given as any of its steps.
    const KIVITechnoLinkable_var origin = line->Step(IID_KIVITechnoLinkableNote);
    KIVTechnoSteps steps;
    KIVBaseUnknown_var object;
    ASSERT_EQ(origin->GetPathObject(text.ConvertToWChar(), IID_IUnknown, steps, &object.Out()),
              S_OK);
    EXPECT_EQ(object, axis);
    ASSERT_EQ(steps.Size(), 2);
    EXPECT_TRUE(steps[1]->IsEqual(pump));
    EXPECT_EQ(steps[2], notes.Get());
  }
  EXPECT_EQ(pump->GetReferenceCount(), references);
}

TEST_F(TechnoPath, ReadsEveryFormOfAPath) {
  Node* const unnamed = line->AddChild(u"");
  Node* const nut = pump->AddChild(u"Nut");
  const struct {
    const KIVWChar* text;
    Node* object;
  } cases[] = {
      {u"Child:Pump.2", pump},
      {u"Child:!", unnamed},
      {u"Child:Pump.2!Nut!", nut},
      {u"Child:Pump.2!Child:Bolt \u00e4:1!Axis!", twin},
      {u"Child:Pump.2!VirtualCtor:__", pump},
      {u"Child:Pump.2!VirtualCtor:Child:Bolt \u00e4:1!Note:Axis!", axis},
  };
  // The last "!" may be missing, and a name may be empty. A part without a protocol keeps the one
  // before it, so "Axis!" after a Child part finds `twin` and not `axis`.
  for (const auto& c : cases) {
    SCOPED_TRACE(KIVUnicodeString(c.text));
    KIVBaseUnknown_var object;
    EXPECT_EQ(Resolve(c.text, object), S_OK);
    EXPECT_EQ(object, c.object);
  }
}

TEST_F(TechnoPath, WhatCouldNotBeReadBackIsNotWritten) {
  const auto foreign = KIVNew<KIVObject>("Foreign");
  KIVUnicodeString text;
  EXPECT_EQ(Write({}, line->AddChild(u"?"), text), E_NOTIMPL);
  // GetName returns S_OK here without giving a name, which must count as a failure, too.
  EXPECT_EQ(Write({}, foreign, text), E_FAIL);
  // Would be written as "Child:Stop!!", and a doubled "!" is refused on reading.
  EXPECT_EQ(Write({}, line->AddChild(u"Stop!"), text), E_FAIL);
  EXPECT_EQ(Write({pump->Step(IID_KIVITechnoLinkableVirtualCtor), bolt->Step()}, twin, text),
            E_FAIL);
  EXPECT_EQ(Write({nullptr}, pump, text), E_INVALIDARG);
  EXPECT_EQ(text, "");

  // VirtualCtor reads its name as a path, so the "!" inside, which a Child step refuses, is
  // allowed here.
  const Node_var inner = KIVNew<Node>(u"Child:A!Note:B");
  EXPECT_EQ(Write({pump->Step(IID_KIVITechnoLinkableVirtualCtor)}, inner, text), S_OK);
  EXPECT_EQ(text, "Child:Pump.2!VirtualCtor:Child:A!Note:B!");
}

TEST_F(TechnoPath, AFailureGivesNoObjectAndTheStepsReached) {
  // The low byte of U+0143 is 0x43, the letter C. A comparison that cut characters to bytes would
  // take that protocol for "Child".
  const struct {
    const KIVWChar* text;
    HRESULT result;
    // Counts the steps got after the origin. With "Gone" the Child step at `pump` was reached,
    // which gives 1; with "Geometry" after "Pump.2" the node was found but has no such step, which
    // gives 0.
    int steps;
  } cases[] = {
      {nullptr, E_INVALIDARG, 0},
      {u"", E_INVALIDARG, 0},
      {u"!", E_INVALIDARG, 0},
      {u"Pump.2!", E_INVALIDARG, 0},
      {u":Pump.2!", E_INVALIDARG, 0},
      {u"Unknown:Pump.2!", E_INVALIDARG, 0},
      {u"\u0143hild:Pump.2!", E_INVALIDARG, 0},
      {u"Child:Pump.2!!", E_INVALIDARG, 0},
      {u"Geometry:Face.1!", E_NOINTERFACE, 0},
      {u"Child:Pump.2!Geometry:Face.1!", E_NOINTERFACE, 0},
      {u"Child:pump.2!", E_FAIL, 0},
      {u"Child:Pump.2!Child:Gone!Note:Axis!", E_FAIL, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(KIVUnicodeString(c.text));
    KIVTechnoSteps steps;
    // Starts as a valid pointer, so that the test sees the failing call set it to null.
    IUnknown* object = line;
    EXPECT_EQ(line->Step()->GetPathObject(c.text, IID_IUnknown, steps, &object), c.result);
    EXPECT_EQ(object, nullptr);
    EXPECT_EQ(steps.Size(), c.steps);
  }
  KIVBaseUnknown_var object;
  EXPECT_EQ(line->Step()->GetObject(u"Child:Pump.2!", IID_KIVICreateInstance, &object.Out()),
            E_NOINTERFACE);
}

TEST_F(TechnoPath, AnyTextEndsInAnObjectOrAnError) {
  KIVBaseUnknown_var object;
  std::u16string nested;
  // Each "VirtualCtor:" resolves the rest from within the step before it. Nesting this deep must
  // end in an error, not in an exhausted stack.
  for (int i = 0; i < 20000; ++i) nested += u"VirtualCtor:";
  EXPECT_EQ(Resolve(nested + u"__", object), E_FAIL);
  EXPECT_EQ(Resolve(std::u16string(5000, u'A') + u":x!", object), E_INVALIDARG);

  const std::u16string pieces[] = {
      u"Child", u"Child:", u"Note:", u"VirtualCtor:", u"Pump.2", u"Pump.2!", u"__", u":", u"!"};
  std::mt19937 random(4);
  int resolved = 0;
  for (int round = 0; round < 20000; ++round) {
    std::u16string text;
    for (int count = random() % 7; count > 0; --count) {
      // There are nine pieces, so a choice of 9 gives one random character instead. It may be half
      // of a surrogate pair, or a zero that ends the text early.
      const std::size_t choice = random() % (std::size(pieces) + 1);
      text += choice < std::size(pieces) ? pieces[choice] : std::u16string(1, KIVWChar(random()));
    }
    const bool succeeded = SUCCEEDED(Resolve(text, object));
    ASSERT_EQ(succeeded, object != nullptr) << KIVUnicodeString(text.c_str());
    resolved += succeeded;
  }
  // Without this the test would also pass if every text were refused.
  EXPECT_GT(resolved, 0);
  // The fixture holds one reference, and `object` holds another if the last text led to `line`.
  EXPECT_EQ(line->GetReferenceCount(), 1u + (object == line));
}

TEST(SplitProtAndSplitName, CutAtTheFirstSeparator) {
  const auto split = [](auto function, const KIVWChar* text) {
    const KIVWChar* rest = nullptr;
    const KIVWideText head(function(text, &rest));
    return std::vector<KIVUnicodeString>{head ? head.get() : u"(null)", rest};
  };
  EXPECT_THAT(split(SplitProt, u"A:b:c!d"), ElementsAre("A", "b:c!d"));
  EXPECT_THAT(split(SplitProt, u"Ab!"), ElementsAre("(null)", "Ab!"));
  // A ":" does not end a name. Without a "!" the whole text is the name, and the rest is empty.
  EXPECT_THAT(split(SplitName, u"b:c!d!"), ElementsAre("b:c", "d!"));
  EXPECT_THAT(split(SplitName, u"b:c"), ElementsAre("b:c", ""));
  EXPECT_THAT(split(SplitName, nullptr), ElementsAre("", ""));
}

}  // namespace
