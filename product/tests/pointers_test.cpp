// What becomes of the pointers that an application stores, when the user moves what they lead to.
// The table in docs/extending.md shows the same.

#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/TemporaryFolder.h"
#include "product/clipboard/tests/Pasting.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A line with a pump, which has a document of its own or lies in that of the line. The line, the
/// plant above it and an unrelated document point at the component, at a bolt in it, at its part,
/// at the bolt there, at the part of a valve, which lies in the document of the pump, and at its
/// seat as the pump shows it.
struct Site {
  // The whole structure stands before the first pointer is set, because ways such as
  // Line.1/Pump.1/Valve.1 exist only once the plant has taken the filled line.
  explicit Site(bool hasDocument) {
    if (hasDocument) pump.emplace("Pump");
    // Either branch yields a component Pump.1: one that shows the assembly in the optional, or one
    // whose part is made from the name and lies in the document of the line. What follows goes
    // through that component and needs no second case.
    pump ? line.Add(line.Root(), *pump) : line.Add(line.Root(), "Pump");
    // Adding to the reference product, not to the component, makes the bolt a member of the part,
    // so it shows wherever the pump is used.
    line.Add(line.Find("Pump.1")->GetReferenceProduct(), bolt);
    line.Add(line.Find("Pump.1")->GetReferenceProduct(), "Valve");
    line.Add(line.Find("Pump.1/Valve.1")->GetReferenceProduct(), "Seat");
    // A second place within the line, which the rows that paste elsewhere take as their target.
    line.Add(line.Root(), "Frame");
    // The motor has the same bolt as the pump. A replacement by the motor therefore offers a
    // similar component, and the pointer into the old component is still expected to find nothing.
    motor.Add(motor.Root(), bolt);
    plant.Add(plant.Root(), line);
    for (const TestAssembly* const holder : {&line, &notes, &plant}) {
      // The notes hold no components, so they point at the component as the line shows it. The
      // plant takes its own view from one level higher, which is why its ways begin with
      // Plant/Line.1.
      const KIVIProduct_var component =
          holder == &plant ? plant.Find("Line.1/Pump.1") : line.Find("Pump.1");
      const KIVIProduct_var part = component->GetReferenceProduct();
      // The order has to match kNames, since one index walks both. Targets 0 to 2 depend on the
      // component; 3 to 6 are reached through its part and do not depend on where the component
      // stands.
      const KIVBaseUnknown_var targets[] = {component,
                                            component->AddConnector(component, nullptr),
                                            FindBelow(component, "Bolt.1"),
                                            part,
                                            FindBelow(part, "Bolt.1"),
                                            FindBelow(part, "Valve.1")->GetReferenceProduct(),
                                            FindBelow(part, "Valve.1/Seat.1")};
      const KIVISpecObject_var root(holder->Root());
      // The 7 is the length of both targets and kNames, so a new kind of pointer has to be added
      // to both, here, and to the list in Expect.
      for (int i = 0; i < 7; ++i) {
        KIVISpecAttrKey* const key = root->AddAttribute(kNames[i], tk_component, 0)->GetKey();
        Must(KIVISpecAttrAccess_var(root)->SetSpecObject(key, targets[i]));
      }
    }
  }
  // The body of a destructor runs before the members go, so the documents close while the folder
  // and the handles still exist, and the next Site does not meet them open.
  ~Site() { CloseAllDocuments(); }

  /// What the pointers of a document lead to, each as the way from the top of its target.
  static std::vector<std::string> Seen(const TestAssembly& holder) {
    const KIVISpecAttrAccess_var root(holder.Root());
    std::vector<std::string> seen;
    for (const char* const name : kNames) {
      // The entry is made before the lookup. A pointer that finds nothing leaves an empty string,
      // and the others keep their index: 2 stays InComponent whatever the first two found.
      std::string& way = seen.emplace_back();
      const KIVISpecObject_var found = root->GetSpecObject(root->GetAttrKey(name));
      KIVIProduct_var target = found;
      // A connector is no product, so its father stands for it. That is why Connector and
      // Component are expected to read the same.
      if (found && !target) target = found->GetFather();
      // Climbs from the target and puts each name in front: Bolt.1, then Pump.1/Bolt.1, then
      // Line/Pump.1/Bolt.1. From the bolt within the part, the climb ends at the part itself and
      // gives Pump/Bolt.1.
      for (; target; target = target->GetFatherProduct()) {
        way = NameOf(target) + (way.empty() ? "" : "/") + way;
      }
    }
    return seen;
  }

  // The first flag covers two ways, the second one and the third four. A false flag demands empty
  // ways, so a pointer that leads somewhere although it should be lost fails as well.
  void Expect(bool component, bool inComponent, bool part) const {
    const auto all = [&](const std::string& top) {
      // The top goes before the ways through the component alone. With Plant/Line.1 the third
      // reads Plant/Line.1/Pump.1/Bolt.1, while ways from a part are the same whoever points at
      // them.
      return std::vector<std::string>{component ? top + "/Pump.1" : "",
                                      component ? top + "/Pump.1" : "",
                                      inComponent ? top + "/Pump.1/Bolt.1" : "",
                                      part ? "Pump" : "",
                                      part ? "Pump/Bolt.1" : "",
                                      part ? "Valve" : "",
                                      part ? "Pump/Valve.1/Seat.1" : ""};
    };
    EXPECT_EQ(Seen(line), all("Line")) << "from the same document";
    // The top is Line here too, because a way is built from the target and tells nothing about the
    // document that holds the pointer.
    EXPECT_EQ(Seen(notes), all("Line")) << "from another document";
    EXPECT_EQ(Seen(plant), all("Plant/Line.1")) << "from an assembly above";
  }

  /// Saves and closes all, and opens it again.
  void Reopen() const {
    // The notes stand in no assembly, so they are saved and opened by themselves. They have to be
    // saved first, as the next call closes them.
    notes.Save(folder);
    plant.Reopen(folder);
    (void)TestAssembly::Open(notes.Path());
  }

  // Seen answers in this order and later tests read its entry 2 by number, so a new name belongs
  // at the end.
  static constexpr const char* kNames[] = {"Component", "Connector",  "InComponent", "Part",
                                           "InPart",    "PartInPart", "DeepInPart"};
  TemporaryFolder folder;
  TestPart bolt{"Bolt"};
  TestAssembly line{"Line"}, motor{"Motor"}, notes{"Notes"}, plant{"Plant"};
  // Empty when the pump lies in the document of the line, so whatever dereferences it has to keep
  // to the layout with a document.
  std::optional<TestAssembly> pump;
};

// Looks the component up at each call instead of keeping it, so that a step after an undo or a
// reopen gets the one that stands there now.
KIVIProduct_var Pump(const Site& site) { return site.line.Find("Pump.1"); }

// Called outside application.Do, this makes two commands, hence the 2 undo steps of its rows.
// Inside it, as in the test with closed documents, both belong to one.
void CutAndPaste(const Site& site, const KIVIProduct_var& target) {
  Must(KIVSpecClipboard::Cut({Pump(site)}));
  Must(TryPaste(target));
}

void GiveDocument(const Site& site) {
  KIVIProduct_var root;
  Must(KIVIPrdReferenceDocStatus_var(Pump(site))->Externalize(root));
}

// ASSERT_TRUE returns from this function alone, which has to be void for it. The test that called
// it goes on and then reports its own expectations too.
void Replace(const Site& site, const KIVIProduct_var& part) {
  KIVIProduct_var successor;
  ASSERT_TRUE(site.line.Root()->ReplaceProduct(Pump(site), part, successor));
}

// Each row is tried in the layouts it allows, on a fresh Site. The pointers are compared before
// the command, after it, after undo, after redo and after a reopen, so both the live state and the
// saved one are covered.
TEST(Pointers, FollowWhatTheyLeadTo) {
  // The values are bits, so one field can name either layout or both. For "delete", part is
  // Document: 2 & 1 is 0, so pointers at a part inside the line are lost, while 2 & 2 keeps those
  // at a part with its own document.
  enum Part { Inside = 1, Document = 2, Both = 3 };
  const struct {
    const char* command;
    std::function<void(const Site&)> run;
    bool component, inComponent;  ///< Whether pointers at these still lead to what stands there.
    Part part;                    ///< The parts at which pointers still lead to theirs.
    int steps = 1;                ///< Of undo. Those that are not 1 are commands of their own.
    Part tried = Both;
  } cases[] = {
      {"move", [](auto& s) { Place(Pump(s), 1, 2, 3); }, true, true, Both},
      {"switch off", [](auto& s) { Must(KIVIPrdGhost_var(Pump(s))->Deactivate()); }, true, true,
       Both},
      {"paste a copy as new",
       [](auto& s) {
         Must(KIVSpecClipboard::Copy({Pump(s)}));
         Must(TryPaste(s.line.Root(), kAsNew));
       },
       true, true, Both},
      {"give it a document", GiveDocument, true, true, Both, 1, Inside},
      {"cut, and paste back", [](auto& s) { CutAndPaste(s, s.line.Root()); }, true, true, Both, 2},
      {"cut, and paste back after a reopen",
       [](auto& s) {
         // The reopen saves the line without its pump, so the paste has to restore the pointers
         // from files in which their target was already gone. With 0 steps, undo is left out of
         // this row.
         Must(KIVSpecClipboard::Cut({Pump(s)}));
         s.Reopen();
         Must(TryPaste(s.line.Root()));
       },
       true, true, Both, 0},
      {"cut, and paste elsewhere", [](auto& s) { CutAndPaste(s, s.line.Find("Frame.1")); }, false,
       false, Both, 2},
      {"cut, and paste elsewhere while the others are closed",
       [](auto& s) {
         Must(KIVSpecClipboard::Cut({Pump(s)}));
         s.Reopen();
         // Opening the line alone keeps the notes and the plant out of the paste. They are opened
         // afterwards and have to find out by themselves that the component went elsewhere.
         CloseAllDocuments();
         (void)TestAssembly::Open(s.line.Path());
         Must(TryPaste(s.line.Find("Frame.1")));
         for (const TestAssembly& other : {s.notes, s.plant})
           (void)TestAssembly::Open(other.Path());
       },
       false, false, Both, 0},
      {"cut, and paste into another document", [](auto& s) { CutAndPaste(s, s.motor.Root()); },
       false, false, Both, 2},
      {"cut, and paste into another document after a reopen",
       [](auto& s) {
         Must(KIVSpecClipboard::Cut({Pump(s)}));
         s.Reopen();
         Must(TryPaste(TestAssembly("Other").Root()));
       },
       false, false, Both, 0},
      {"replace by another part", [](auto& s) { Replace(s, s.motor.Root()); }, true, false,
       Document},
      {"replace by another version",
       [](auto& s) {
         const KIVUnicodeString file = s.folder.File("Pump B.KIVProduct");
         Must(KIVDocumentServices::SaveCopy(s.pump->Document(), file));
         const TestAssembly version = TestAssembly::Open(file);
         // The copy gets a number of its own, apart from the pump that is still open. Pointers at
         // the part are still expected to read Pump, not Pump B: they stay with the former part,
         // while those through the component follow into the version.
         version.Root()->SetPartNumber("Pump B");
         Replace(s, version.Root());
       },
       true, true, Both, 1, Document},
      {"delete", [](auto& s) { Must(KIVSpecClipboard::Delete({Pump(s)})); }, false, false,
       Document},
  };
  TestApplication application;
  for (const auto& c : cases) {
    for (const Part part : {Inside, Document}) {
      // Skips a layout that the row does not allow. Another version needs the document of the
      // pump, and giving it one needs a pump without.
      if (!(c.tried & part)) continue;
      SCOPED_TRACE(std::string(c.command) + (part == Document ? ", with a document" : ""));
      std::optional<Site> made;
      // The optional lets the Site be built inside a command and yet outlive the lambda. It goes
      // at the end of the round, which closes its documents.
      application.Do([&] { made.emplace(part == Document); });
      const Site& site = *made;
      const auto expect = [&] { site.Expect(c.component, c.inComponent, c.part & part); };
      site.Expect(true, true, true);
      // A row with one step is wrapped, so that whatever it does is undone at once. The others run
      // bare, because a cut and a paste are to be separate commands or a reopen lies between them.
      c.steps == 1 ? application.Do([&] { c.run(site); }) : c.run(site);
      expect();
      for (int i = 0; i < c.steps; ++i) site.line.Undo();
      // With 0 steps nothing was undone, so the state from before the command cannot be asked for.
      if (c.steps > 0) site.Expect(true, true, true);
      for (int i = 0; i < c.steps; ++i) site.line.Redo();
      expect();
      site.Reopen();
      expect();
    }
  }
}

TEST(Pointers, ThatFindNothingInAReplacementWaitWithoutAnEditOfTheirDocument) {
  TestApplication application;
  const Site site(/*hasDocument=*/true);
  const TestPart bracket("Bracket");
  const KIVIProduct_var inPump = site.pump->Find("Bolt.1");
  const KIVIProduct_var seen = site.plant.Find("Line.1/Pump.1/Bolt.1");
  // The bolt gets a connector within the pump itself first, so the one taken below, as the plant
  // sees it, has a counterpart there.
  inPump->AddConnector(inPump, nullptr);
  const KIVISpecObject_var root(bracket.Root());
  for (const auto& [name, target] :
       {std::pair{"Seen", KIVISpecObject_var(seen)}, {"Pin", seen->AddConnector(seen, nullptr)}}) {
    KIVISpecAttrKey* const key = root->AddAttribute(name, tk_component, 0)->GetKey();
    Must(KIVISpecAttrAccess_var(root)->SetSpecObject(key, target));
  }
  // Saving comes before the replacement, so a document that is dirty afterwards was touched by the
  // replacement and not by the two attributes set above.
  bracket.Save(site.folder);
  application.Do([&] { Replace(site, site.motor.Root()); });
  EXPECT_FALSE(bracket.Document()->GetDirty());
}

/// The second of three parameters that an application keeps at the component itself. An assembly
/// above, which shows those of the component, lists its own after them.
KIVISpecObject_var KeepData(const KIVIProduct_var& component, const KIVIContainer_var& container) {
  const KIVISpecAttrAccess_var owner(component);
  KIVISpecAttrKey* const key =
      KIVISpecObject_var(component)->AddAttribute("Results", tk_list, tk_specobject, 0)->GetKey();
  for (const char* const name : {"First", "Second", "Third"}) {
    Must(owner->AppendSpecObject(
        key, KIVICkeParmFactory_var(container)->CreateString(name, "").GetComponent()));
  }
  // Positions count from 1. With three entries this is 3 - 1 = 2, the second; in the plant, which
  // lists three of the component before its own, it is 6 - 1 = 5, again its own second.
  return owner->GetSpecObject(key, owner->GetListSize(key) - 1);
}

TEST(Pointers, OfClosedDocumentsFindWhatAnApplicationHasPutAtAComponent) {
  const std::function<void(const Site&)> commands[] = {
      [](auto& s) { CutAndPaste(s, s.line.Root()); },
      [](auto& s) {
        Must(KIVSpecClipboard::Cut({s.plant.Find("Line.1/Pump.1")}));
        Must(TryPaste(s.plant.Find("Line.1")));
      },
      GiveDocument,
      [](auto& s) { Replace(s, s.motor.Root()); },
  };
  TestApplication application;
  for (const auto& command : commands) {
    SCOPED_TRACE(&command - commands);
    std::optional<Site> site;
    application.Do([&] {
      site.emplace(/*hasDocument=*/false);
      const KIVISpecAttrAccess_var notes(site->notes.Root());
      // Takes over two attributes that the Site has already set. The line has to come before the
      // plant, whose list is to show the three entries of the component ahead of its own.
      Must(notes->SetSpecObject(notes->GetAttrKey("Component"),
                                KeepData(Pump(*site), site->line.Container())));
      Must(notes->SetSpecObject(
          notes->GetAttrKey("InComponent"),
          KeepData(site->plant.Find("Line.1/Pump.1"), site->plant.Container())));
    });
    site->notes.Save(site->folder);
    site->plant.Save(site->folder);
    const KIVUnicodeString path = site->notes.Path();
    // The path was read beforehand, since the notes close here. The command then runs without
    // them, and their pointers are resolved only when the file is opened again.
    Must(KIVDocumentServices::Remove(site->notes.Document()));
    application.Do([&] { command(*site); });
    const KIVISpecAttrAccess_var notes(TestAssembly::Open(path).Root());
    for (const char* const name : {"Component", "InComponent"}) {
      const KIVISpecObject_var found = notes->GetSpecObject(notes->GetAttrKey(name));
      EXPECT_TRUE(found && found->GetName() == "Second") << name;
    }
  }
}

/// The pump has the same pin, so the others see a copy, which has no identity of its own.
TEST(Pointers, AtAPinThatAnAssemblyUsesItselfStayWhenItGetsADocument) {
  TestApplication application;
  for (const bool areOpen : {true, false}) {
    SCOPED_TRACE(areOpen ? "while the others are open" : "while the others are closed");
    const Site site(/*hasDocument=*/false);
    const KIVIProduct_var inPump = FindBelow(Pump(site)->GetReferenceProduct(), "Valve.1/Seat.1");
    inPump->AddConnector(inPump, nullptr);
    for (const auto& [holder, seat] :
         {std::pair{site.notes.Root(), site.line.Find("Pump.1/Valve.1/Seat.1")},
          {site.plant.Root(), site.plant.Find("Line.1/Pump.1/Valve.1/Seat.1")}}) {
      const KIVISpecAttrAccess_var values(holder);
      // Replaces the bolt as the target of InComponent, which is why the expectations below read
      // entry 2 of Seen.
      Must(values->SetSpecObject(values->GetAttrKey("InComponent"),
                                 seat->AddConnector(seat, nullptr)));
    }
    // Brings the pins into the files, so that in the second round the others can be closed while
    // the pump gets its document.
    site.Reopen();
    if (!areOpen) {
      CloseAllDocuments();
      (void)TestAssembly::Open(site.line.Path());
    }
    application.Do([&] { GiveDocument(site); });
    for (const TestAssembly& other : {site.notes, site.plant})
      (void)TestAssembly::Open(other.Path());
    const auto expect = [&] {
      EXPECT_EQ(Site::Seen(site.notes)[2], "Line/Pump.1/Valve.1/Seat.1");
      EXPECT_EQ(Site::Seen(site.plant)[2], "Plant/Line.1/Pump.1/Valve.1/Seat.1");
    };
    expect();
    site.Reopen();
    expect();
  }
}

TEST(Pointers, AtAConnectorGoWithItsComponentAlsoWhenAListHasItTwice) {
  TestApplication application;
  const TestAssembly line("Line");
  const TestPart plug("Plug");
  const KIVISpecObject_var box = plug.AddBox(1, 1, 1);
  const KIVIProduct_var component = line.Add(line.Root(), plug);
  const KIVISpecAttrAccess_var cables(line.Root());
  KIVISpecAttrKey* const key =
      KIVISpecObject_var(cables)->AddAttribute("Pins", tk_list, tk_component, 0)->GetKey();
  // Face.1 stands at positions 1 and 3, so a pin cannot be told by its face alone when the paste
  // puts the pins back.
  for (const char* const face : {"Face.1", "Face.2", "Face.1"}) {
    Must(cables->AppendSpecObject(
        key, component->AddConnector(KIVShapeServices::FindElement(box, face), nullptr)));
  }
  application.Do([&] { Must(KIVSpecClipboard::Cut({component})); });
  application.Do([&] { Must(TryPaste(line.Root())); });
  for (const auto& [position, face] : {std::pair{1, "Face.1"}, {2, "Face.2"}, {3, "Face.1"}}) {
    const KIVIConnector_var pin = cables->GetSpecObject(key, position);
    ASSERT_TRUE(pin) << position;
    // Checks the face and not just that a pin is there: positions 1 to 3 must come back in their
    // old order.
    EXPECT_EQ(pin->GiveReferenceObject(), KIVShapeServices::FindElement(box, face));
  }

  application.Do([&] { Must(KIVSpecClipboard::Cut({line.Find("Plug.1")})); });
  // Removed between cut and paste, so the places move up: what was at 2 is now at 1. The paste
  // must neither lengthen the list nor fill a place by its old number.
  application.Do([&] { Must(cables->RemoveElement(key, 1)); });
  application.Do([&] { Must(TryPaste(line.Root())); });
  EXPECT_EQ(cables->GetListSize(key), 2) << "the list is another one now";
  EXPECT_FALSE(cables->GetSpecObject(key, 1)) << "this was the second pin";
}

TEST(Pointers, FindAPartThatIsBackInItsDocumentWithOneFromAnother) {
  const TemporaryFolder folder;
  const TestAssembly plant("Plant"), line("Line"), notes("Notes");
  line.Add(line.Root(), "Pump");
  plant.Add(plant.Root(), line);
  const KIVIProduct_var stand = plant.Add(plant.Root(), "Stand");
  const KIVISpecObject_var root(notes.Root());
  Must(KIVISpecAttrAccess_var(root)->SetSpecObject(
      root->AddAttribute("Part", tk_component, 0)->GetKey(),
      KIVISpecObject_var(stand->GetReferenceProduct())));
  notes.Save(folder);
  const KIVUnicodeString path = notes.Path();
  // The notes are closed during the cut and the paste, so nothing can correct their pointer until
  // they are opened.
  Must(KIVDocumentServices::Remove(notes.Document()));

  // The stand returns to the document it came from, while the pump comes from that of the line.
  // Both travel in one cut, and the stand still has to be found as the same part.
  Must(KIVSpecClipboard::Cut({plant.Find("Line.1/Pump.1"), stand}));
  Must(TryPaste(plant.Root()));
  const KIVISpecAttrAccess_var opened(TestAssembly::Open(path).Root());
  const KIVIProduct_var found = opened->GetSpecObject(opened->GetAttrKey("Part"));
  EXPECT_TRUE(found && NameOf(found) == "Stand");
  // There is no Site here whose destructor would do it.
  CloseAllDocuments();
}

}  // namespace
