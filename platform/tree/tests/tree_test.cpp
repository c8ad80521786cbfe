/*
 * Builds a small pantry of shelves and jars, changes the model or the tree, and compares the text
 * that the tree prints. The fixture makes the objects and adds the pantry as root; printing the
 * box then draws whatever is marked. The extension classes answer the tree's questions about
 * children, paths and node looks. A test steers them through the shared Hooks, which also count
 * how often each shelf is drawn. Marks are drawn only on reading, so the order of change, request
 * and Shown or Update matters in each test.
 */
#include <gmock/gmock.h>

#include <functional>
#include <map>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVIGraphNode.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/tree/KIVINavigateObjectModify.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/tree/KIVNodeExtension.h"
#include "platform/tree/KIVRedrawObject.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"

// The objects of these tests. A "Shelf" shows what it holds. A "Cupboard" is a shelf that shows its
// contents in a drawer, a grouping object that it makes anew each time. A "Jar" has no node class.

namespace {

// Cupboard inherits Holds from Shelf. Jar has no such attribute and therefore appears as a leaf.
constexpr char Catalog[] =
    "startup Shelf\n  Holds list pointing\nstartup Cupboard : Shelf\nstartup Jar\n";

// The counts in drawn go by the name a shelf has at the moment it is drawn, so a renamed shelf
// starts a new entry.
struct Hooks {
  std::map<KIVUnicodeString, int> drawn;
  std::function<void(KIVNodeExtension&, KIVISpecObject&)> onDraw;
  std::function<void()> onExpand;
};

Hooks& TheHooks() { return KIVSessionState<Hooks>(); }

KIVListValKIVBaseUnknown_var* HeldBy(const KIVISpecAttrAccess_var& shelf) {
  return shelf->ListValues(shelf->GetAttrKey("Holds"));
}

}  // namespace

// Each listing of a cupboard's children makes another Drawer, so its address says nothing about
// which group it is. The identificator has to do that.
class Drawer final : public KIVINavigateObject {
  KIV_CLASS(Drawer)

 public:
  explicit Drawer(KIVBaseUnknown* cupboard) : m_cupboard(cupboard) {}
  KIVListValKIVUnicodeString* GetIdentificators() override {
    // The same for each Drawer, so a node can keep its expansion when a new object takes the place
    // of the old one.
    return new KIVListValKIVUnicodeString{"drawer"};
  }
  KIVListValKIVBaseUnknown_var* GetChildren() override { return HeldBy(m_cupboard); }

 private:
  const KIVBaseUnknown_var m_cupboard;
};
KIV_DEFINE_CLASS(Drawer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, Drawer)

class ShelfNavigation final : public KIVINavigateObject {
  KIV_CLASS(ShelfNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    // Read from the object at each call, so a node that is drawn again picks up a new name.
    return new KIVListValKIVUnicodeString{KIVISpecObject_var(this)->GetName()};
  }
  KIVListValKIVBaseUnknown_var* GetChildren() override {
    // A cupboard is a Shelf too and is served by this same class, so the type has to be asked
    // here. Its contents come one level lower, from the drawer.
    if (!IsAKindOf("Cupboard")) return HeldBy(this);
    return new KIVListValKIVBaseUnknown_var{KIVNew<Drawer>(this)};
  }
};
KIV_DEFINE_CLASS(ShelfNavigation, KIVBaseUnknown, KIVCodeExtension, "Shelf", "Jar")
KIV_TIE(KIVINavigateObject, ShelfNavigation)

/// When a jar in a cupboard is selected, the cupboard is left out of the path.
class CupboardSelection final : public KIVINavigateObjectModify {
  KIV_CLASS(CupboardSelection)

 public:
  KIVPathElement* GetPath(int& done) override {
    // Set in both cases: a null result is also an answer, and means that the cupboard adds nothing
    // to the path.
    done = 1;
    // The pool holds the path being selected. Its leaf decides: for "salt", a jar, the cupboard
    // drops out; for "inner", a shelf, it stays.
    const KIVBaseUnknown* const leaf = KIVPoolPathElement::GetPathElementPtr()->GetLeafElement();
    return leaf && leaf->IsAKindOf("Jar") ? nullptr : new KIVPathElement(this);
  }
};
KIV_DEFINE_CLASS(CupboardSelection, KIVBaseUnknown, KIVCodeExtension, "Cupboard")
KIV_TIE(KIVINavigateObjectModify, CupboardSelection)

class ShelfEvents final : public KIVExtIModelEvents {
  // Adds nothing of its own. It gives shelves the event implementation, so that the tests can
  // connect them and dispatch from them.
  KIV_CLASS(ShelfEvents)
};
KIV_DEFINE_CLASS(ShelfEvents, KIVExtIModelEvents, KIVDataExtension, "Shelf")
KIV_TIE(KIVIModelEvents, ShelfEvents)

class ShelfNode final : public KIVNodeExtension {
  // Serves cupboards as well, since no class extends "Cupboard_node". UpdateElem replaces that of
  // the base without calling it, so shelves print without an icon unless a hook sets one.
  KIV_CLASS(ShelfNode)

 public:
  void UpdateElem(KIVNavigInstance* instance) override {
    const KIVISpecObject_var shelf(instance->GetReference());
    // Counted before the hook runs, so a drawing that throws counts too.
    ++TheHooks().drawn[shelf->GetName()];
    if (TheHooks().onDraw) TheHooks().onDraw(*this, *shelf);
  }
  HRESULT ModifyShortHelp(KIVUnicodeString& text) override {
    text += " (oak)";
    return S_OK;
  }
  void ProcessAfterExpand() override {
    if (TheHooks().onExpand) TheHooks().onExpand();
  }
  HRESULT GetExpansionMode(ExpansionMode& mode) override {
    // With Always, even a shelf without children prints "+" and can be expanded; with ByChildren
    // it prints "." like a leaf.
    mode = TheHooks().onExpand ? Always : ByChildren;
    return S_OK;
  }
};
KIV_DEFINE_CLASS(ShelfNode, KIVNodeExtension, KIVDataExtension, "Shelf_node")
KIV_TIE(KIVINavigModify, ShelfNode)
KIV_TIE(KIVINavigElement, ShelfNode)
KIV_TIE(KIVINavigNodeCtrl, ShelfNode)

namespace {

using testing::HasSubstr;
using testing::Not;

// The pantry holds "top" with the jar "honey", and "cupboard" with the jar "salt". Members are
// destroyed in reverse order, so the box goes before the objects it shows, and the application
// goes last.
class Tree : public testing::Test {
 protected:
  void SetUp() override {
    // The types must be known before Make can create objects of them.
    ASSERT_TRUE(SUCCEEDED(KIVDefineCatalog("Pantry.feat", Catalog)));
    KIVDocument* document = nullptr;
    ASSERT_EQ(KIVDocumentServices::New("KIVShape", document), S_OK);
    container = document->GetRootContainer("KIVIContainer");
    pantry = Make("Shelf", "pantry", nullptr);
    top = Make("Shelf", "top", pantry);
    cupboard = Make("Cupboard", "cupboard", pantry);
    honey = Make("Jar", "honey", top);
    salt = Make("Jar", "salt", cupboard);
    box.AddRoot(pantry);
  }

  KIVISpecObject_var Make(const char* type, const char* name, const KIVISpecObject_var& shelf) {
    KIVISpecObject_var made = KIVOsmSUHandler(type, "", "Pantry.feat").Instanciate(name, container);
    // A null shelf leaves the object in the container without a holder, as for the pantry itself.
    if (shelf) Put(made, shelf);
    return made;
  }

  static void Put(KIVBaseUnknown* thing, const KIVISpecAttrAccess_var& shelf) {
    EXPECT_EQ(shelf->AppendSpecObject(shelf->GetAttrKey("Holds"), thing), S_OK);
  }

  // Printing first draws what is marked, so this call changes the tree's state. In the text, "-"
  // is an expanded node, "+" a collapsed one and "." one with nothing to expand. Each level is
  // indented by two spaces, and icons stand in brackets.
  std::string Shown() { return box.Print().ConvertToChar(); }

  KIVApplication application{"test"};
  KIVIContainer_var container;
  KIVISpecObject_var pantry, top, cupboard, honey, salt;
  KIVNavigBox box;
  std::map<KIVUnicodeString, int>& drawn = TheHooks().drawn;
};

TEST_F(Tree, ShowsOneLevelAtFirstAndMoreAsItIsExpanded) {
  // A request for an object without nodes has no effect; it does not make the tree build any.
  KIVIRedrawEvent_var(pantry)->Redraw();
  EXPECT_FALSE(KIVRedrawObject::AnyTree()) << "no node before the tree is read";
  EXPECT_EQ(Shown(), "- pantry\n  + top\n  + cupboard\n");
  EXPECT_TRUE(KIVRedrawObject::AnyTree());

  const KIVPathElement path = box.FindNode({"pantry", "top"});
  ASSERT_EQ(box.Expand(path), S_OK);
  EXPECT_EQ(Shown(), "- pantry\n  - top\n    . honey [I_Jar]\n  + cupboard\n");
  ASSERT_EQ(box.Collapse(KIVPathElement(pantry)), S_OK);
  EXPECT_EQ(Shown(), "+ pantry\n");
  // Collapsing the pantry took away the node of "top", so the path found earlier leads nowhere,
  // and a new search gives an empty path.
  EXPECT_EQ(box.Expand(path), E_FAIL);
  EXPECT_EQ(box.FindNode({"pantry", "top"}).GetSize(), 0);
}

TEST_F(Tree, ANodeTakesOneLineAndCommandsNoTerminal) {
  // Carriage return and line feed together become one space; the escape character and the control
  // character U+009B become one each. The harmless rest, such as "[2J", stays as text.
  ASSERT_EQ(honey->SetName("a\r\nb\x1B[2Jc\u009Bd"), S_OK);
  ASSERT_EQ(box.Expand(box.FindNode({"pantry", "top"})), S_OK);
  EXPECT_THAT(Shown(), HasSubstr("    . a b [2Jc d [I_Jar]\n"));
}

TEST_F(Tree, WithoutADepthLimitEndsAtACircle) {
  // Now the pantry holds "top", which holds the pantry. The inner pantry gets a node but stays
  // collapsed, which ends the descent even without a depth limit.
  Put(pantry, top);
  box.GetController()->SetDepth(-1);
  EXPECT_EQ(Shown(),
            "- pantry\n"
            "  - top\n"
            "    . honey [I_Jar]\n"
            "    + pantry\n"
            "  - cupboard\n"
            "    - drawer [I_Drawer]\n"
            "      . salt [I_Jar]\n");
}

TEST_F(Tree, ShowsAnObjectOnceWhenAskedTo) {
  // "top" is now both a root and a child of the pantry. With no duplicates allowed, the root keeps
  // the node and the place below the pantry stays empty.
  box.AddRoot(top);
  box.GetController()->SetNoDuplicate();
  EXPECT_EQ(Shown(), "- pantry\n  + cupboard\n- top\n  . honey [I_Jar]\n");
  box.RemoveAllRoots();
  EXPECT_EQ(Shown(), "");
}

TEST_F(Tree, AnObjectShownOnceFollowsItsMove) {
  box.GetController()->SetNoDuplicate();
  box.GetController()->SetDepth(2);
  EXPECT_THAT(Shown(), HasSubstr("- top\n    . honey"));
  const KIVISpecObject_var floor = Make("Shelf", "floor", pantry);
  // Honey is now held by two shelves. Its node below "top" exists already, so "floor" gets none
  // and does not print as expanded.
  Put(honey, floor);
  const KIVIRedrawEvent_var before(top), after(floor);
  KIVIRedrawEvent_var(pantry)->Redraw();
  EXPECT_THAT(Shown(), Not(HasSubstr("- floor"))) << "it would be shown twice";
  const KIVISpecAttrAccess_var left(top);
  ASSERT_EQ(left->RemoveAll(left->GetAttrKey("Holds")), S_OK);
  // "floor" is not asked to redraw. The tree remembers that honey was refused there, and gives it
  // a node once the one below "top" is gone.
  before->Redraw();
  EXPECT_THAT(Shown(), HasSubstr("- floor\n    . honey"));
}

TEST_F(Tree, LeavesOutARootThatIsRemovedUntilItIsBack) {
  box.AddRoot(top);
  const std::string before = Shown();
  // Done in a transaction so that Undo has a step to take back. "top" vanishes in both places, as
  // a root and as a child.
  ASSERT_EQ(application.Transaction([&] {
    top->remove(0);
    KIVIRedrawEvent_var(pantry)->Redraw();
  }),
            S_OK);
  EXPECT_EQ(Shown(), "- pantry\n  + cupboard\n");
  ASSERT_EQ(KIVILinkableObject_var(pantry)->GetDocument()->Undo(), S_OK);
  KIVIRedrawEvent_var(pantry)->Redraw();
  EXPECT_EQ(Shown(), before);
}

TEST_F(Tree, ANodeThatFailsStaysAsItWasAndCostsNobodyItsCommand) {
  KIVUnicodeString icon = "I_Oak";
  TheHooks().onDraw = [&](KIVNodeExtension& extension, KIVISpecObject& shelf) {
    const KIVIGraphNode_var node(&extension);
    node->Reset();
    // Thrown after Reset, when the node has already lost its look. The tree must restore the
    // earlier one, hence "top" still shows I_Oak at the end.
    if (top == &shelf && icon == "I_Ash") throw std::runtime_error("no such wood");
    node->SetIcon(icon);
  };
  // Draws all nodes with I_Oak, so there is an earlier look to fall back on.
  box.Update();
  icon = "I_Ash";
  ASSERT_EQ(application.Transaction([&] {
    Make("Jar", "jam", pantry);
    // Refresh, because Redraw would not reach "top" below the pantry. The other shelves and the
    // new jar must be drawn although "top" fails.
    KIVIRedrawEvent_var(pantry)->Refresh();
  }),
            S_OK);
  EXPECT_EQ(Shown(), "- pantry [I_Ash]\n  + top [I_Oak]\n  + cupboard [I_Ash]\n  . jam [I_Jar]\n");
}

TEST_F(Tree, NodeClassesSetLookHelpAndDepthAlsoForSubTypes) {
  box.GetController()->SetDepth(-1);
  TheHooks().onDraw = [&](KIVNodeExtension& extension, KIVISpecObject& shelf) {
    if (pantry == &shelf) return;
    // Changes the limit while the tree is being drawn. It started without a limit, yet "top" and
    // "cupboard" end up collapsed.
    extension.GetFatherContainer()->GetController()->SetDepth(0);
    const KIVIGraphNode_var node(&extension);
    node->Reset();
    node->SetIcon("I_Oak");
    // Of these four names just the first passes: an empty name, one with a path and one with a
    // space are refused.
    for (const char* mask : {"I_Dust", "", "../I_Dust", "I Dust"}) {
      if (KIVUnicodeString name; KIVGraphNode::isPixmapNameValid(mask, name)) {
        node->AddMask(name, 12, 0, 1);
      }
    }
    node->SetUIActiveMark(cupboard == &shelf);
    // Both shelves get the code, but it is printed just for the active one, "cupboard".
    node->SetDisplayCode(245);
  };
  // Selected before the Refresh, to show that drawing a node again keeps its selection.
  ASSERT_EQ(box.Select(box.FindNode({"pantry", "top"})), S_OK);
  KIVIRedrawEvent_var(pantry)->Refresh();
  EXPECT_EQ(Shown(),
            "- pantry\n"
            "  + top [I_Oak I_Dust(12,0)] selected\n"
            "  + cupboard [I_Oak I_Dust(12,0)] active(245)\n");
  KIVUnicodeString help;
  EXPECT_EQ(box.GetShortHelp(box.FindNode({"pantry", "cupboard"}), help), S_OK);
  EXPECT_EQ(help, "cupboard (oak)");
}

TEST_F(Tree, ANodeMayFetchItsChildrenWhenItIsExpanded) {
  const KIVISpecObject_var empty = Make("Shelf", "empty", pantry);
  EXPECT_THAT(Shown(), HasSubstr(". empty"));
  TheHooks().onExpand = [&] { Make("Jar", "jam", empty); };
  // Setting the hook switches the expansion mode to Always. The sign changes from "." to "+"
  // without a redraw request.
  EXPECT_THAT(Shown(), HasSubstr("+ empty"));
  // The hook adds the jar during this call, and the new child appears without a further request.
  ASSERT_EQ(box.Expand(box.FindNode({"pantry", "empty"})), S_OK);
  EXPECT_THAT(Shown(), HasSubstr("- empty\n    . jam"));
}

TEST_F(Tree, EachRequestDrawsWhatItNames) {
  // The flags tell what must be new after the request: the pantry's text, its look, its list of
  // children, and the nodes below it.
  const struct {
    void (KIVIRedrawEvent::*request)();
    bool text, look, children, below;
  } cases[] = {{&KIVIRedrawEvent::Redraw, true, true, true, false},
               {&KIVIRedrawEvent::RedrawChildren, false, false, true, false},
               {&KIVIRedrawEvent::RefreshState, false, true, false, false},
               {&KIVIRedrawEvent::Refresh, true, true, true, true},
               {&KIVIRedrawEvent::RefreshAll, true, true, true, true}};
  for (const auto& c : cases) {
    // The index makes both names new in each round, so a leftover from an earlier round cannot
    // pass for a fresh result.
    const std::string name = "pantry" + std::to_string(&c - cases), jar = "jar of " + name;
    SCOPED_TRACE(name);
    // Draws what the round before left marked; otherwise it would be counted in this one.
    box.Update();
    drawn.clear();
    ASSERT_EQ(pantry->SetName(name), S_OK);
    Make("Jar", jar.c_str(), pantry);
    (KIVIRedrawEvent_var(pantry).Get()->*c.request)();
    // Where text is false, the old name must remain: in the second round the object is called
    // "pantry1" but still prints as "pantry0".
    EXPECT_EQ(Shown().starts_with("- " + name), c.text);
    // The flag compares as 0 or 1, so a second drawing of the same node would fail here too.
    EXPECT_EQ(drawn[name], c.look);
    EXPECT_EQ(Shown().find(jar) != std::string::npos, c.children);
    EXPECT_EQ(drawn["top"], c.below);
  }
}

TEST_F(Tree, DrawsAMarkedNodeOnceWhenItIsRead) {
  box.Update();
  drawn.clear();
  TheHooks().onDraw = [&](KIVNodeExtension&, KIVISpecObject&) {
    // Each drawing marks both nodes again. Without the rule of one drawing per pass, the update
    // would not end.
    for (const KIVIRedrawEvent_var other : {pantry, top}) other->Redraw();
  };
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(application.Transaction([&] { KIVIRedrawEvent_var(top)->Redraw(); }), S_OK);
  }
  // Three transactions have marked "top", but nothing has read the tree yet.
  EXPECT_TRUE(drawn.empty());
  box.Update();
  // The pantry was marked by the drawing of "top" and is drawn in the same pass. The cupboard was
  // never marked and has no entry.
  EXPECT_THAT(drawn, testing::ElementsAre(std::pair("pantry", 1), std::pair("top", 1)));
}

TEST_F(Tree, ChildrenAndGroupsKeepTheirExpansionOverARedraw) {
  ASSERT_EQ(box.Expand(box.FindNode({"pantry", "cupboard"})), S_OK);
  const KIVPathElement drawer = box.FindNode({"pantry", "cupboard", "drawer"});
  ASSERT_EQ(box.Expand(drawer), S_OK);
  Make("Jar", "rice", cupboard);
  top->remove(0);
  KIVIRedrawEvent_var(pantry)->Redraw();
  // Lists the cupboard's children anew and so makes another Drawer. The node stays expanded
  // because both drawers answer to "drawer".
  KIVIRedrawEvent_var(cupboard)->Redraw();
  EXPECT_EQ(Shown(),
            "- pantry\n"
            "  - cupboard\n"
            "    - drawer [I_Drawer]\n"
            "      . salt [I_Jar]\n"
            "      . rice [I_Jar]\n");
  EXPECT_EQ(box.Collapse(drawer), S_OK) << "the path holds an earlier object of the group";
}

TEST_F(Tree, FollowsTheModelEventsOfItsRoots) {
  const KIVIModelEvents_var events(top);
  // The tree listens to its roots, and "top" is not one. This connection lets its events arrive by
  // way of the pantry.
  KIVIModelEvents_var(pantry)->ConnectTo(top);
  ASSERT_EQ(box.Expand(box.FindNode({"pantry", "top"})), S_OK);

  const KIVISpecObject_var jam = Make("Jar", "jam", top);
  // No redraw is requested in this test; the event alone must bring the change.
  events->Dispatch(KIVCreate(jam, top));
  EXPECT_THAT(Shown(), HasSubstr("jam"));
  ASSERT_EQ(jam->SetName("jelly"), S_OK);
  events->Dispatch(KIVModify(jam, IID_KIVISpecObject));
  EXPECT_THAT(Shown(), HasSubstr("jelly"));
  jam->remove(0);
  events->Dispatch(KIVDelete(jam));
  EXPECT_THAT(Shown(), Not(HasSubstr("jelly")));

  // Switches off the reaction to created objects, so "tea" stays unseen although its event is
  // sent.
  box.GetController()->SetDataCreateSubscribe(0);
  events->Dispatch(KIVCreate(Make("Jar", "tea", top), top));
  EXPECT_THAT(Shown(), Not(HasSubstr("tea")));
}

TEST_F(Tree, ASelectionTakesWhatEachNodeContributesAndNoGroup) {
  Make("Shelf", "inner", cupboard);
  box.GetController()->SetDepth(-1);
  const auto selected = [&](const char* leaf) {
    // The caller owns the returned path; Adopt takes it over without adding a reference.
    const auto path = KIVPathElement_var::Adopt(
        box.GetSelectionPath(box.FindNode({"pantry", "cupboard", "drawer", leaf})));
    KIVUnicodeString names;
    for (const KIVISpecObject_var element : *path) names += "/" + element->GetName();
    return names;
  };
  // The drawer is on the way to the node but not in the selection, since it is a grouping object.
  EXPECT_EQ(selected("inner"), "/pantry/cupboard/inner");
  EXPECT_EQ(selected("salt"), "/pantry/salt");
  // The pool holds a path just while a selection path is being made.
  EXPECT_EQ(KIVPoolPathElement::GetPathElementPtr(), nullptr);
  // A path that begins at "salt" does not start from a root, so it names no node.
  EXPECT_EQ(box.GetSelectionPath(KIVPathElement(salt)), nullptr);
}

TEST_F(Tree, ShowsAShapeWithItsElements) {
  const double size[] = {1, 1, 1};
  KIVISpecObject_var crate;
  ASSERT_EQ(KIVShapeServices::MakeBox(container, "crate", size, crate), S_OK);
  // The crate becomes a second root after the pantry, hence the search for a part of the text.
  box.AddRoot(crate);
  EXPECT_THAT(Shown(), HasSubstr("- crate [I_SHAPE]\n  . Face.1 [I_SHAPEELEMENT]\n  . Face.2"));
}

}  // namespace
