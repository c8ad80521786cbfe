/*
 * Drives KIVSpecClipboard on small assemblies and checks what copy, cut, paste and delete leave
 * behind. Each test gets a new fixture: a line with a local frame and a pump from its own
 * document, a bolt from a part, and a plant that starts empty. Many expected states are compared
 * as text dumps, which show names, positions and nesting at once, and are checked again after
 * undo, redo or a reopen. The clipboard keeps its content between calls, so a TryPaste further
 * down in a test works on the latest copy or cut.
 */
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <set>
#include <vector>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVIProperty.h"
#include "platform/testing/RecordingDataManager.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVVisPropertiesValues.h"
#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"
#include "product/clipboard/tests/Pasting.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/TestAssembly.h"

// Grows over the whole run of the program, so a test has to remember the value at its start and
// compare with that, not with zero.
static int flushCount = 0;

/// These replace the functions of the system, so that the library's calls are counted.
extern "C" int fsync(int file) { return ++flushCount, int(syscall(SYS_fsync, file)); }
// Goes straight to the system call, because calling the library function by its name would end up
// in this replacement again. The comma counts first and then hands the real result back to the
// caller.
extern "C" int fdatasync(int file) { return ++flushCount, int(syscall(SYS_fdatasync, file)); }

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

// The selection stays in the clipboard afterwards, so a test may paste it a second time with
// TryPaste alone. A null format leaves the choice of the format to the paste.
void CopyAndPaste(const Objects& selection, const KIVIProduct_var& target, const char* format) {
  Must(KIVSpecClipboard::Copy(selection));
  Must(TryPaste(target, format));
}

// Finds leftovers that a dump cannot show, such as a reference without any instance.
int CountFeatures(const TestDocument& document) {
  return document.Container()->ListMembersHere("KIVISpecObject").Size();
}

int CountDocuments() { return KIVSession::GetPtrSession()->GetDocuments().Size(); }

/// A line with a local frame of two local legs and a bolt from a part, and a pump from a document.
class Clipboard : public testing::Test {
 protected:
  // Gives positions that can be told apart in a dump: the frame is at 10 0 0, its legs at 1 0 0
  // and 2 0 0 within it, the pump at 0 20 0 and its bolt at 0 0 5. The tests derive their expected
  // numbers from these, so a change here changes many of them.
  Clipboard() {
    application.Do([&] {
      Place(pump.Add(pump.Root(), bolt), 0, 0, 5);
      pump.Add(pump.Root(), "Seal");
      const KIVIProduct_var frame = Place(line.Add(line.Root(), "Frame"), 10, 0, 0);
      // The legs and the bolt are added to the reference of the frame, not to its instance, so
      // that a further instance of the frame has them too.
      const KIVIProduct_var design = frame->GetReferenceProduct();
      const KIVIProduct_var leg = Place(line.Add(design, "Leg"), 1, 0, 0);
      // Passing the product instead of a name makes a second instance of the same local reference.
      // Leg.1 and Leg.2 therefore share it, and several tests check that they still do after a
      // paste.
      Place(line.Add(design, leg), 2, 0, 0);
      line.Add(design, bolt);
      Place(line.Add(line.Root(), pump), 0, 20, 0);
    });
    // Taken once the line is complete, so a test that undoes its own step must arrive exactly
    // here.
    before = line.Dump();
  }

  /// Expects that one undo brings back the dump `former`, and that a redo and a reopen bring back
  /// the present one.
  void ExpectOneLastingStep(const TestAssembly& assembly, const std::string& former) {
    // The change under test has to be the last step of the assembly, since just one undo is made.
    // The redo comes before the reopen, so what is reopened is the changed state, and the assembly
    // is left in that state for the checks that follow.
    const std::string now = assembly.Dump();
    assembly.Undo();
    EXPECT_EQ(assembly.Dump(), former);
    assembly.Redo();
    EXPECT_EQ(assembly.Dump(), now);
    assembly.Reopen(folder);
    EXPECT_EQ(assembly.Dump(), now);
  }

  // Members are destroyed in reverse order, so the folder outlives the application and the
  // documents that are stored in it. The application in turn is built before the part and the
  // assemblies and goes after them.
  TemporaryFolder folder;
  TestApplication application;
  TestPart bolt{"Bolt"};
  TestAssembly line{"Line"}, pump{"Pump"}, plant{"Plant"};
  std::string before;
};

// The bolt is selected together with the pump that holds it, so it comes along inside the pump and
// not a second time by itself. Places are kept as seen from the line: the pump at 0 20 0, put into
// a frame at 10 0 0, has to be at -10 20 0 there. The leg stays with the same father and so keeps
// 2 0 0, but needs the next free name, Leg.3.
TEST_F(Clipboard, ALinkedCopyStandsWhereItsSourceDidAndSharesTheReference) {
  CopyAndPaste({line.Find("Pump.1/Bolt.1"), line.Find("Pump.1"), line.Find("Frame.1/Leg.2")},
               line.Find("Frame.1"), kLinked);
  EXPECT_EQ(Dump(line.Find("Frame.1")),
            "Frame.1 at 10 0 0\n  Leg.1 at 1 0 0\n  Leg.2 at 2 0 0\n  Bolt.1\n"
            "  Pump.1 at -10 20 0\n    Bolt.1 at 0 0 5\n    Seal.1\n  Leg.3 at 2 0 0\n");
  EXPECT_EQ(line.Find("Frame.1/Pump.1")->GetReferenceProduct(), pump.Root());
  ExpectOneLastingStep(line, before);
}

// Puts a feature with four pointers into the line and one into the plant above it, and checks that
// the pointers are empty while their targets are cut and lead to the pasted components later. The
// order of the paths below must match the order of the names in `all`, as they are compared by
// index.
TEST_F(Clipboard, WhatPointsAtAComponentPointsAtWhatComesInItsPlace) {
  Must(KIVDefineCatalog("Probe.feat", "startup PROBE\n  Targets list pointing\n"));
  plant.Add(plant.Root(), line);
  const std::vector<std::string> all = {"Pump.1", "Bolt.1", "Frame.1", "Leg.2"};
  // The same four components are pointed at from both documents; seen from the plant, their paths
  // begin with Line.1.
  for (const auto& [document, top] : {std::pair(&line, ""), {&plant, "Line.1/"}}) {
    const KIVISpecAttrAccess_var probe =
        KIVOsmSUHandler("PROBE", "", "Probe.feat").Instanciate("Probe", document->Container());
    for (const char* const path : {"Pump.1", "Pump.1/Bolt.1", "Frame.1", "Frame.1/Leg.2"}) {
      const KIVISpecObject_var target(document->Find(std::string(top) + path));
      Must(probe->AppendSpecObject(probe->GetAttrKey("Targets"), target));
    }
  }
  // Looks the probes up in the containers each time, because a reopen replaces the objects. An
  // empty name stands for a pointer without a target. The list attribute counts from 1, hence i +
  // 1.
  const auto expect = [&](const std::vector<std::string>& names) {
    for (const TestAssembly* document : {&line, &plant}) {
      for (const KIVISpecObject_var member :
           document->Container()->ListMembersHere("KIVISpecObject")) {
        if (member->GetType() != "PROBE") continue;
        const KIVISpecAttrAccess_var probe(member);
        for (int i = 0; i < 4; ++i) {
          const KIVIProduct_var target = probe->GetSpecObject(probe->GetAttrKey("Targets"), i + 1);
          EXPECT_EQ(target ? NameOf(target) : "", names[i]) << NameOf(document->Root());
        }
      }
    }
  };

  plant.Save(folder);
  // The second pass starts from the pasted state that the redo of the first one left, and puts a
  // reopen between the cut and the paste, so the links must also survive being stored.
  for (const bool isReopened : {false, true}) {
    Must(KIVSpecClipboard::Cut({line.Find("Pump.1"), line.Find("Frame.1")}));
    expect({"", "", "", ""});
    if (isReopened) {
      plant.Reopen(folder);
      // While Pump.1 is cut, no component of the plant leads to the document of the pump, so the
      // test opens it itself.
      TestAssembly::Open(pump.Path());
    }
    Must(TryPaste(line.Root()));
    expect(all);
    // Takes back the paste alone. The cut before it stays done, which is why the pointers are
    // empty again.
    line.Undo();
    expect({"", "", "", ""});
    line.Redo();
    expect(all);
  }
  application.Do([&] {
    KIVIProduct_var successor;
    ASSERT_TRUE(line.Root()->ReplaceProduct(line.Find("Pump.1"), line.Find("Frame.1"), successor));
  });
  // The successor takes over the name Pump.1, and what pointed at the old pump now points at it.
  // The pointer at the bolt inside the old pump is left without a target, while the original frame
  // and its leg keep theirs.
  expect({"Pump.1", "", "Frame.1", "Leg.2"});  // the frame has no bolt
  line.Undo();
  expect(all);
}

// A paste reports the components it makes, including those inside a reference that has to be made
// again, but not those inside a reference that is still there. The foot tells the two cases apart.
TEST_F(Clipboard, DataManagementHearsOfEachComponentThatAPasteMakes) {
  const KIVIProduct_var leg = line.Find("Frame.1/Leg.1")->GetReferenceProduct();
  application.Do([&] {
    line.Add(leg, "Foot");
    line.Add(line.Root(), leg);  // so the leg stays, with its foot
  });
  RecordingDataManager manager;
  // Empties the recorder first, so that the cut or copy before the paste is not counted. Only
  // products with a father are components; references are reported as well but have none and are
  // left out.
  const auto madeByPaste = [&](const char* format) {
    (void)manager.Take();
    Must(TryPaste(line.Root(), format));
    std::set<std::string> components;
    for (const auto& entry : manager.Take()) {
      const KIVIProduct_var product(entry.object);
      const bool isComponent = product && product->GetFatherProduct();
      if (entry.operation == "creation" && isComponent) components.insert(NameOf(product));
    }
    return components;
  };
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
  // The frame lost its only instance with the cut, so its reference is made again with the legs
  // and the bolt in it. The leg's reference is still used at the top of the line, so its foot is
  // not made anew and is missing from the set.
  EXPECT_EQ(madeByPaste(nullptr), (std::set<std::string>{"Bolt.1", "Frame.1", "Leg.1", "Leg.2"}));
  Must(KIVSpecClipboard::Copy({line.Find("Frame.1")}));
  // As new, the leg gets a reference of its own too, and this time the foot is created with it.
  EXPECT_EQ(madeByPaste(kAsNew),
            (std::set<std::string>{"Bolt.1", "Copy (1) of Frame.1", "Foot.1", "Leg.1", "Leg.2"}));
}

// The label is an extension of the pump and also points at the pump. After a cut and a paste there
// must be one label, not two, and its pointer must lead to the pasted component.
TEST_F(Clipboard, AnExtensionThatIsCutAlongIsThereOnceAndPointsAtThePastedComponent) {
  Must(KIVDefineCatalog("Label.feat", "startup LABEL\n  On pointing\n"));
  plant.Add(plant.Root(), line);
  // Reads the extensions from the component that is called Pump.1 at that moment, so the same call
  // serves before and after the paste.
  const auto labels = [&] {
    std::vector<KIVISpecAttrAccess_var> found;
    KIVListPtrKIVBaseUnknown* extensions = nullptr;
    (void)KIVIExtendable_var(line.Find("Pump.1"))
        ->QueryAllExtensions(IID_KIVISpecAttrAccess, extensions);
    for (KIVBaseUnknown* const each : TakeList(extensions)) {
      found.emplace_back(KIVBaseUnknown_var::Adopt(each));
    }
    return found;
  };
  Must(KIVIExtendable_var(line.Find("Pump.1"))->ActivateExtension("LABEL@Label.feat", "Labels", 1));
  const KIVISpecAttrAccess_var label = labels().at(0);
  Must(label->SetSpecObject(label->GetAttrKey("On"), KIVISpecObject_var(line.Find("Pump.1"))));

  // Both pairs are looked up before the first cut. The second pass therefore relies on the undos
  // of the first one to bring the same objects back.
  for (const auto& [selected, target] : {std::pair(line.Find("Pump.1"), line.Root()),
                                         {plant.Find("Line.1/Pump.1"), plant.Find("Line.1")}}) {
    SCOPED_TRACE(NameOf(target));
    Must(KIVSpecClipboard::Cut({selected}));
    Must(TryPaste(target));
    ASSERT_EQ(labels().size(), 1U);
    const KIVISpecAttrAccess_var pasted = labels()[0];
    EXPECT_EQ(KIVIProduct_var(pasted->GetSpecObject(pasted->GetAttrKey("On"))),
              line.Find("Pump.1"));
    // One undo for the paste and one for the cut, which puts the pump back for the next pass.
    for (int i = 0; i < 2; ++i) line.Undo();
  }
}

// The colour is set on the part itself. If the copy got it as a property of its own, a later
// change of the part's colour would no longer reach the copy, so the copy must have none.
TEST_F(Clipboard, ACopyFollowsTheColourOfItsPart) {
  const auto paint = [&](unsigned color) {
    KIVVisPropertiesValues look;
    look.SetValue(KIVVisColor, color);
    Must(KIVIVisProperties_var(bolt.Root())->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
  };
  paint(0xff0000);
  // Copies the bolt once as a component inside the pump and once as the root of its own document,
  // since the two are different kinds of source.
  for (const KIVIProduct_var& source : {line.Find("Pump.1/Bolt.1"), bolt.Root()}) {
    for (const char* const format : {kLinked, kAsNew}) {
      CopyAndPaste({source}, line.Root(), format);
      const KIVIPrdLocalGraphicProperties_var copy = ChildrenOf(line.Root()).back();
      KIVVisPropertiesValues own;
      EXPECT_NE(copy->GetLocalPropertiesAtt(own, KIVVisAll, KIVVisLook, 0, 0), S_OK) << format;
    }
  }
}

// Three documents say something about the same pump and bolt: the pump gives a colour, the line
// hides, and the plant sets the opacity. The copy leaves the line, so what the line and the plant
// said must be written on the copy, while the colour stays with the pump's own content.
TEST_F(Clipboard, ACopyLooksAsAllAssembliesAboveItsSourceHaveSaid) {
  plant.Add(plant.Root(), line);
  const auto give = [](const KIVIVisProperties_var& product, KIVVisPropertyType type, int group) {
    KIVVisPropertiesValues look;
    look.SetValue(type, 1);
    Must(product->SetPropertiesAtt(look, type, group));
  };
  // Set within the pump, so it comes with the reference and must not turn up on the copy itself.
  give(pump.Find("Bolt.1"), KIVVisColor, KIVVisLook);
  for (const std::string path : {"Pump.1", "Pump.1/Bolt.1"}) {
    give(line.Find(path), KIVVisShow, KIVVisGlobal);
    give(plant.Find("Line.1/" + path), KIVVisOpacity, KIVVisLook);
  }
  const auto expectLook = [&] {
    const KIVIProduct_var copy = ChildrenOf(plant.Root()).back();
    for (const KIVIPrdLocalGraphicProperties_var product : {copy, FindBelow(copy, "Bolt.1")}) {
      // Both groups are read into one set of values, because showing belongs to the global group
      // and opacity to the look. The results are ignored, as the checks below look at the values.
      KIVVisPropertiesValues own;
      (void)product->GetLocalPropertiesAtt(own, KIVVisAll, KIVVisGlobal, 0, 0);
      (void)product->GetLocalPropertiesAtt(own, KIVVisAll, KIVVisLook, 0, 0);
      EXPECT_TRUE(own.IsHidden() && own.Has(KIVVisOpacity));
      EXPECT_FALSE(own.Has(KIVVisColor)) << "it follows the pump";
    }
  };
  for (const char* const format : {kLinked, kAsNew}) {
    SCOPED_TRACE(format);
    CopyAndPaste({plant.Find("Line.1/Pump.1")}, plant.Root(), format);
    expectLook();
    // The copy must get its look in the same step as the paste; otherwise it would be missing
    // after the redo. It is looked up again inside the check.
    plant.Undo();
    plant.Redo();
    expectLook();
  }
  // A cut takes the source away from the line, so its look has to be remembered from before the
  // cut.
  Must(KIVSpecClipboard::Cut({plant.Find("Line.1/Pump.1")}));
  Must(TryPaste(plant.Root()));
  expectLook();
}

// The line moves the seal inside its pump to 7 0 0, and the pump itself knows nothing of that. The
// copy goes to the plant, outside the line, so the position has to travel with it.
TEST_F(Clipboard, APosedAssemblyIsTakenAsItStandsAlsoOutOfTheOneThatPosedIt) {
  application.Do([&] { Place(line.Find("Pump.1/Seal.1"), 7, 0, 0); });
  plant.Add(plant.Root(), line);
  // The second component of the pump is the seal; the bolt comes first.
  const auto poseOf = [](const KIVIProduct_var& copy) { return Dump(ChildrenOf(copy)[1]); };
  for (const char* const format : {kLinked, kAsNew}) {
    CopyAndPaste({plant.Find("Line.1/Pump.1")}, plant.Root(), format);
    EXPECT_EQ(poseOf(ChildrenOf(plant.Root()).back()), "Seal.1 at 7 0 0\n") << format;
  }
  Must(KIVSpecClipboard::Cut({plant.Find("Line.1/Pump.1")}));
  Must(TryPaste(plant.Root()));
  EXPECT_EQ(poseOf(ChildrenOf(plant.Root()).back()), "Seal.1 at 7 0 0\n");
}

// While the pump is linked into the plant, its part number counts as taken there, although the
// number belongs to another document.
TEST_F(Clipboard, APasteIntoAnotherDocumentLinksItUntilTheUndo) {
  const auto isTaken = [&](const char* partNumber) {
    return FAILED(PrdTestUniquePartNumberInContainer(plant.Container(), partNumber));
  };
  CopyAndPaste({pump.Root()}, plant.Root(), nullptr);
  // Pastes the same clipboard again, which makes a second instance, Pump.2. Both pastes have to be
  // undone before the number is free.
  Must(TryPaste(plant.Root()));
  EXPECT_EQ(ChildNamesOf(plant.Root()), (std::vector<std::string>{"Pump.1", "Pump.2"}));
  EXPECT_TRUE(isTaken("Pump"));
  plant.Undo();
  plant.Undo();
  EXPECT_FALSE(isTaken("Pump"));
}

// Pump.1 is an instance in the line, but its components belong to the pump's document, so the new
// reference has to be created there. Index 2 is the pasted frame, after the bolt and the seal.
TEST_F(Clipboard, APasteBelowAnInstanceGoesToTheDocumentOfItsReference) {
  CopyAndPaste({line.Find("Frame.1")}, line.Find("Pump.1"), kAsNew);
  EXPECT_EQ(PrdDocumentOf(ChildrenOf(pump.Root())[2]->GetReferenceProduct()), pump.Document());
  // The change lies in the pump, yet one undo on the line must take it back and a reopen of the
  // line must find it.
  ExpectOneLastingStep(line, before);
}

// With user properties present, the duplicated part holds more than a product. The list of pasted
// objects must still have the component as its single entry.
TEST_F(Clipboard, APasteAsNewAnswersTheProductAndNotItsProperties) {
  KIVIParmPublisher_var properties;
  Must(KIVIPrdProperties_var(bolt.Root())->GetUserProperties(properties.Out(), 1));
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1/Bolt.1")}));
  Objects pasted;
  Must(KIVSpecClipboard::Paste(plant.Root(), kAsNew, pasted));
  EXPECT_EQ(pasted, Objects{plant.Find("Bolt.1")});
}

// Gives the frame, in the line, one setting of each kind and expects them on the copy in both
// formats: flexibility, a moved leg, a colour, an inactive leg and a hidden shape. The property is
// the exception and must stay with the source.
TEST_F(Clipboard, ACopyKeepsWhatBelongsToItsInstance) {
  bolt.AddBox(1, 1, 1);
  for (const char* const format : {kLinked, kAsNew}) {
    SCOPED_TRACE(format);
    const KIVIProduct_var frame = line.Find("Frame.1");
    KIVVisPropertiesValues red, seen;
    red.SetValue(KIVVisColor, 0xff0000);
    application.Do([&] {
      KIVIBlockMovable_var(frame)->MakeSoftAssembly(nullptr);
      Place(FindBelow(frame, "Leg.1"), 7, 0, 0);
      Must(KIVIVisProperties_var(frame)->SetPropertiesAtt(red, KIVVisColor, KIVVisLook));
      (void)KIVIPrdActivation_var(FindBelow(frame, "Leg.2"))->SetInactive();
      // Turns off just the shape of the bolt, whereas Leg.2 above is inactive as a component. The
      // two states are kept apart and are checked with different calls on the copy.
      Must(KIVIAProduct_var(FindBelow(frame, "Bolt.1"))->DeactivateDefaultShape());
      KIVIProperty_var(frame)->define_property("mxid", KIVUnicodeString("4711"));
    });
    CopyAndPaste({frame}, line.Root(), format);

    const KIVIProduct_var copy = ChildrenOf(line.Root()).back();
    // The order is that of the frame: Leg.1, Leg.2, Bolt.1.
    const std::vector<KIVIProduct_var> below = ChildrenOf(copy);
    ASSERT_EQ(below.size(), 3u);
    EXPECT_TRUE(KIVIBlockMovable_var(copy)->IsSoft());
    EXPECT_NE(Dump(below[0]).find("at 7 0 0"), std::string::npos);
    EXPECT_TRUE(KIVIPrdActivation_var(below[0])->IsActive());
    EXPECT_FALSE(KIVIPrdActivation_var(below[1])->IsActive());
    EXPECT_FALSE(KIVIPrdActivation_var(below[2])->ShapeActivated());
    EXPECT_EQ(KIVIVisProperties_var(copy)->GetPropertiesAtt(seen, KIVVisColor, KIVVisLook), S_OK);
    EXPECT_EQ(seen, red);
    EXPECT_FALSE(PrdHasProperty(copy, "mxid"));
  }
}

// The same pump is seen as an occurrence in the line and as another in the plant, and each can
// have its own choice of shapes. The copies are made from the plant's occurrence, so only what was
// chosen there counts.
TEST_F(Clipboard, ACopyShowsAndStoresTheShapeThatItsOwnSourceHadChosen) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  for (const char* const name : {"Hull", "Shape 1"}) {
    Must(KIVIProductRep_var(pump.Find("Seal.1"))->AddShape(box->GetName_B(0), name));
  }
  plant.Add(plant.Root(), line);
  // Choose shapes for one occurrence of the pump, then for the other.
  for (const KIVIProduct_var& pump : {line.Find("Pump.1"), plant.Find("Line.1/Pump.1")}) {
    for (const auto& [part, shape] : {std::pair{"Bolt.1", ""}, {"Seal.1", "Shape 1"}}) {
      const KIVIProductInSession_var below = FindBelow(pump, part);
      Must(below->SetActiveShapeRep(shape, 1, 0, KIVRep3D, 1, /*persist=*/1));
    }
    CopyAndPaste({plant.Find("Line.1/Pump.1")}, plant.Root(), kLinked);
  }
  // Gives an empty name where no shape is shown, as for the bolt whose shape was set to "".
  const auto shownIn = [&](const char* path) {
    const KIVIProduct_var part = plant.Find(path);
    (void)KIVIPrdActivation_var(part)->ShapeActivated();
    return KIVIProductRep_var(part)->GetActiveName();
  };
  // The second pass reads the copies from the stored plant, so the choices must be in the file and
  // not just in the session.
  for (const bool isReopened : {false, true}) {
    SCOPED_TRACE(isReopened);
    if (isReopened) plant.Reopen(folder);
    EXPECT_NE(shownIn("Pump.1/Bolt.1"), "");
    EXPECT_EQ(shownIn("Pump.2/Bolt.1"), "");
    EXPECT_EQ(shownIn("Pump.1/Seal.1"), "Hull");
    EXPECT_EQ(shownIn("Pump.2/Seal.1"), "Shape 1");
  }
}

// Separates what a source shows now from what it has stored. A copy takes over both: it shows Skin
// for the session, and after a reopen it falls back to what its own source had stored.
TEST_F(Clipboard, ACopyShowsAChoiceForTheSessionAndStoresNoneThatItsSourceDoesNot) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  for (const char* const name : {"Hull", "Frame", "Skin"}) {
    Must(KIVIProductRep_var(pump.Find("Seal.1"))->AddShape(box->GetName_B(0), name));
  }
  plant.Add(plant.Root(), line);
  const auto show = [](const KIVIProductInSession_var& seal, const char* name, bool persist) {
    Must(seal->SetActiveShapeRep(name, 1, 0, KIVRep3D, 1, persist));
  };
  show(line.Find("Pump.1/Seal.1"), "Frame", /*persist=*/true);
  // The plant stores nothing for its occurrence. Its copy, Pump.1, therefore shows Skin now and
  // Hull after the reopen, and not the Frame that was stored in the line.
  show(plant.Find("Line.1/Pump.1/Seal.1"), "Skin", /*persist=*/false);
  CopyAndPaste({plant.Find("Line.1/Pump.1")}, plant.Root(), kLinked);
  {
    // The line's own occurrence has Frame stored and shows Skin in the scene. Its copy, Pump.2,
    // shows Skin now and Frame after the reopen.
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    show(line.Find("Pump.1/Seal.1"), "Skin", /*persist=*/false);
    CopyAndPaste({line.Find("Pump.1")}, plant.Root(), kLinked);
  }
  const auto shownIn = [&](const char* path) {
    const KIVIProduct_var seal = plant.Find(path);
    (void)KIVIPrdActivation_var(seal)->ShapeActivated();
    return KIVIProductRep_var(seal)->GetActiveName();
  };
  for (const char* const path : {"Pump.1/Seal.1", "Pump.2/Seal.1"})
    EXPECT_EQ(shownIn(path), "Skin");
  plant.Reopen(folder);
  EXPECT_EQ(shownIn("Pump.1/Seal.1"), "Hull");
  EXPECT_EQ(shownIn("Pump.2/Seal.1"), "Frame");
}

// A copy must follow the shape itself and not the name it had when it was copied. The shape is
// called Frame at the first copy, Mount at the first paste and Rack at the end.
TEST_F(Clipboard, ACopyShowsTheShapeOfItsSourceAlsoWhenThatWasRenamedBeforeThePaste) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  const KIVIProductRep_var shapes(pump.Find("Seal.1"));
  for (const char* const name : {"Hull", "Frame"}) Must(shapes->AddShape(box->GetName_B(0), name));
  line.Add(line.Root(), pump);
  for (const auto& [path, isStored] :
       {std::pair{"Pump.1/Seal.1", true}, {"Pump.2/Seal.1", false}}) {
    const KIVIProductInSession_var seal = line.Find(path);
    Must(seal->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, isStored));
  }
  Must(KIVSpecClipboard::Copy({line.Find("Pump.2")}));
  Must(shapes->Rename("Frame", "Mount"));
  // The source is removed before the paste, so the shape it showed can no longer be asked of it
  // and has to come from the clipboard.
  TestAssembly::Remove(line.Find("Pump.2"));
  Must(TryPaste(plant.Root(), kLinked));
  Must(KIVSpecClipboard::Copy({line.Root()}));
  Must(shapes->Rename("Mount", "Rack"));
  Must(TryPaste(plant.Root(), kLinked));
  const auto shownIn = [&](const char* path) {
    const KIVIProduct_var seal = plant.Find(path);
    (void)KIVIPrdActivation_var(seal)->ShapeActivated();
    return KIVIProductRep_var(seal)->GetActiveName();
  };
  // The choice for Pump.2 was made for the session alone, so it shows Rack at first and the
  // default Hull after the reopen at the end of the pass. The choice for Pump.1 was stored and
  // gives Rack both times.
  for (const char* const forSession : {"Rack", "Hull"}) {
    EXPECT_EQ(shownIn("Pump.2/Seal.1"), forSession);
    EXPECT_EQ(shownIn("Line.1/Pump.1/Seal.1"), "Rack");
    plant.Reopen(folder);
  }
}

// Here the name in the clipboard is newer than the one at the paste: the copy is made while the
// shape is called Mount, and the undo turns it back into Frame. The shape has to be found all the
// same, although the source has gone.
TEST_F(Clipboard, ACopyShowsTheShapeOfARemovedSourceAlsoWhenARenameIsUndoneBeforeThePaste) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  const KIVIProductRep_var shapes(pump.Find("Seal.1"));
  for (const char* const name : {"Hull", "Frame"}) Must(shapes->AddShape(box->GetName_B(0), name));
  for (const bool isStored : {false, true}) {
    SCOPED_TRACE(isStored);
    // Takes the last component, which is the original pump in the first pass and the pasted copy
    // in the second, since each pass removes its source.
    const KIVIProduct_var source = ChildrenOf(line.Root()).back();
    Must(KIVIProductInSession_var(ChildrenOf(source).back())
             ->SetActiveShapeRep("Frame", 1, 0, KIVRep3D, 1, isStored));
    application.Do([&] { Must(shapes->Rename("Frame", "Mount")); });
    Must(KIVSpecClipboard::Copy({source}));
    pump.Undo();
    TestAssembly::Remove(source);
    Must(TryPaste(line.Root(), kLinked));
    const KIVIProduct_var seal = ChildrenOf(ChildrenOf(line.Root()).back()).back();
    EXPECT_TRUE(KIVIPrdActivation_var(seal)->ShapeActivated());
    EXPECT_EQ(KIVIProductRep_var(seal)->GetActiveName(), "Frame");
  }
}

// Both settings are changed after the copy and before the paste. Hull is shown in the pump's own
// window, and Frame becomes the default, which is what an instance elsewhere follows. The paste
// has to use the default as it is by then.
TEST_F(Clipboard, ACopyOfAPartFollowsItsDefaultShapeAndNotWhatItsOwnWindowShows) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  const KIVIProductRep_var shapes(pump.Root());
  for (const char* const name : {"Hull", "Frame"}) Must(shapes->AddShape(box->GetName_B(0), name));
  Must(KIVSpecClipboard::Copy({pump.Root()}));
  Must(KIVIProductInSession_var(pump.Root())
           ->SetActiveShapeRep("Hull", 1, 0, KIVRep3D, 1, /*persist=*/1));
  Must(pump.Root()->SetDefaultRep("Frame"));
  Must(TryPaste(plant.Root(), kLinked));
  EXPECT_EQ(KIVIProductRep_var(plant.Find("Pump.1"))->GetActiveName(), "Frame");
}

// The bolt is hidden in the line for good and shown in the scene for the time being. A copy made
// in the scene must show it there and be hidden again once the scene is closed.
TEST_F(Clipboard, ACopyMadeInASceneLooksAsItsSourceDoesThere) {
  bolt.AddBox(1, 1, 1);
  const auto show = [&](const char* shape) {
    // An empty name hides the shape and is stored; any other name is set for the session only.
    Must(KIVIProductInSession_var(line.Find("Pump.1/Bolt.1"))
             ->SetActiveShapeRep(shape, 1, 0, KIVRep3D, 1, /*persist=*/*shape == 0));
  };
  const auto isShown = [&] {
    return KIVIPrdActivation_var(line.Find("Pump.2/Bolt.1"))->ShapeActivated() != 0;
  };
  show("");
  {
    // Lives until the end of the block, so the check below it runs without the scene.
    KIVITransientModel_var scene;
    Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
    show("Default");
    CopyAndPaste({line.Find("Pump.1")}, line.Root(), kLinked);
    EXPECT_TRUE(isShown());
  }
  EXPECT_FALSE(isShown());
}

// More than one shape can be active at a time, or none. The copy must have the same list in the
// same order, also in a scene that says nothing itself and just passes on what is outside.
TEST_F(Clipboard, ACopyShowsAsManyShapesAsItsSourceAlsoInASceneThatHasChosenNone) {
  const KIVILinkableObject_var box = bolt.AddBox(1, 1, 1);
  for (const char* const name : {"Hull", "Frame"}) {
    Must(KIVIProductRep_var(pump.Find("Seal.1"))->AddShape(box->GetName_B(0), name));
  }
  const auto shownIn = [](const KIVIProduct_var& assembly) {
    const KIVIPrd3DVisuRepresentations_var seal = ChildrenOf(assembly).back();
    (void)KIVIPrdActivation_var(seal)->ShapeActivated();
    KIVListValKIVUnicodeString names;
    (void)seal->ListActiveRepLinksNames(names);
    return names;
  };
  const KIVIPrd3DVisuRepresentations_var links(line.Find("Pump.1/Seal.1"));
  // The cases work on the same seal one after the other, so each starts from the choice of the one
  // before: the second turns off the two shapes that the first left active.
  const struct {
    const char* what;
    std::function<void()> choose;
    KIVListValKIVUnicodeString shown;
  } cases[] = {
      {"two", [&] { Must(links->ActivateRepLink("Frame", 0)); }, {"Hull", "Frame"}},
      {"none of them", [&] { Must(links->DeactivateAllLinks()); }, {}},
      {"hidden for good",
       [&] { Must(KIVIProductInSession_var(links)->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, 1)); },
       {}},
  };
  for (const auto& each : cases) {
    application.Do(each.choose);
    for (const bool isInScene : {false, true}) {
      SCOPED_TRACE(each.what + std::string(isInScene ? " in a scene" : ""));
      // Declared within the pass, so that a scene is closed before the next case makes its choice.
      // It stays empty when the pass runs without a scene.
      KIVITransientModel_var scene;
      if (isInScene) Must(KIVTransientModelServices::OpenScene(line.Root(), scene));
      CopyAndPaste({line.Find("Pump.1")}, line.Root(), kLinked);
      EXPECT_EQ(shownIn(ChildrenOf(line.Root()).back()), each.shown);
      // Checks that the shapes belong to the step of the paste. The copy is there again after the
      // redo, so copies pile up in the line and the newest is the last component.
      line.Undo();
      line.Redo();
      EXPECT_EQ(shownIn(ChildrenOf(line.Root()).back()), each.shown);
    }
  }
}

// The setting is switched on only after the bolt is seen to be shown. The pasted component must
// follow what the cut one showed and not be treated like one that has just been opened.
TEST_F(Clipboard, WhatWasCutIsShownAgainAlsoWhereAnOpenShowsNoShapes) {
  bolt.AddBox(1, 1, 1);
  const KIVIProduct_var shown = line.Add(line.Root(), bolt);
  ASSERT_TRUE(KIVIPrdActivation_var(shown)->ShapeActivated());
  KIVPrdSettings::ForceNoDefaultShapesOnOpen(1);
  Must(KIVSpecClipboard::Cut({shown}));
  Must(TryPaste(line.Root()));
  EXPECT_TRUE(KIVIPrdActivation_var(ChildrenOf(line.Root()).back())->ShapeActivated());
}

// A copy at the top gets its number counted anew: Pump.7 gives Pump.1, and a name without a number
// gets one, so Left pump gives Left pump.1. The components inside keep their names, also one like
// Main seal that has no number.
TEST_F(Clipboard, AChosenNameGetsANumberButTheNamesBelowItStay) {
  application.Do([&] { Must(pump.Find("Seal.1")->SetPrdInstanceName("Main seal")); });
  const std::pair<const char*, const char*> cases[] = {
      {"Pump.7", "Pump.1"}, {"Left pump", "Left pump.1"}, {"Spare.7", "Spare.1"}};
  const KIVIProduct_var source = line.Find("Pump.1");
  for (const auto& [name, ofCopy] : cases) {
    application.Do([&, name = name] { Must(source->SetPrdInstanceName(name)); });
    CopyAndPaste({source}, line.Root(), kLinked);
    const KIVIProduct_var copy = ChildrenOf(line.Root()).back();
    EXPECT_EQ(NameOf(copy), ofCopy);
    EXPECT_EQ(ChildNamesOf(copy), (std::vector<std::string>{"Bolt.1", "Main seal"}));
  }
  // After a cut the name is free, so the component comes back as Main pump without a number.
  application.Do([&] { Must(source->SetPrdInstanceName("Main pump")); });
  Must(KIVSpecClipboard::Cut({source}));
  Must(TryPaste(line.Root(), kLinked));
  EXPECT_EQ(ChildNamesOf(line.Root()).back(), "Main pump") << "paths may lead there";
}

// The frame and the leg are local to the line and get new references, with one new leg for both
// instances. The bolt comes from a document of its own and is shared with the source.
TEST_F(Clipboard, NewReferencesAreIndependentButShareTheDocumentsBelow) {
  CopyAndPaste({line.Find("Frame.1")}, line.Root(), kAsNew);
  const KIVIProduct_var copy = ChildrenOf(line.Root()).back();
  const std::vector<KIVIProduct_var> below = ChildrenOf(copy);
  ASSERT_EQ(below.size(), 3u);
  EXPECT_EQ(copy->GetPartNumber(), "Copy (1) of Frame");
  EXPECT_EQ(below[0]->GetPartNumber(), "Copy (1) of Leg");
  EXPECT_EQ(below[0]->GetReferenceProduct(), below[1]->GetReferenceProduct());
  EXPECT_EQ(below[2]->GetReferenceProduct(), bolt.Root());
  EXPECT_EQ(Dump(below[1]), "Leg.2 (Copy (1) of Leg) at 2 0 0\n");

  // Empties the clipboard, so that undo, redo and reopen cannot lean on what was copied.
  KIVOpenClipboard();
  ExpectOneLastingStep(line, before);
  // Changes the reference of the copy. The original frame must still have its three components,
  // which shows that the two are independent.
  application.Do([&] { line.Add(ChildrenOf(line.Root()).back(), "Foot"); });
  EXPECT_EQ(line.Find("Frame.1")->GetChildrenCount(), 3);
}

// Builds a chain in which each product is inside the reference of the one before. The cell itself
// says where the hand stands, three levels below it, and this must be found again in the new
// references.
TEST_F(Clipboard, NewReferencesHaveAllThatWasSaidOfComponentsDeepBelow) {
  KIVIProduct_var design = plant.Root();
  for (const char* const name : {"Cell", "Robot", "Arm", "Hand"}) {
    design = plant.Add(design, name)->GetReferenceProduct();
  }
  const KIVIProduct_var cell = plant.Find("Cell.1");
  Place(FindBelow(cell->GetReferenceProduct(), "Robot.1/Arm.1/Hand.1"), 1, 2, 3);
  // The line uses none of these part numbers, so the new references keep them and the two dumps
  // can be compared as they are.
  const std::string posed = Dump(cell);
  CopyAndPaste({cell}, line.Root(), kAsNew);
  EXPECT_EQ(Dump(line.Find("Cell.1")), posed);
}

// The pump does not contain a leg, but the line above it does, so the number Leg must not be used
// again. Seal is taken in the pump itself. Both copies therefore get a changed number.
TEST_F(Clipboard, ANewReferenceHasANumberThatTheAssembliesAboveDoNotKnow) {
  plant.Add(plant.Root(), line);
  plant.Add(plant.Root(), "Seal");
  CopyAndPaste({line.Find("Frame.1/Leg.1"), plant.Find("Seal.1")}, pump.Root(), kAsNew);
  const std::vector<KIVIProduct_var> components = ChildrenOf(pump.Root());
  ASSERT_EQ(components.size(), 4u);
  EXPECT_EQ(components[2]->GetPartNumber(), "Copy (1) of Leg");
  EXPECT_EQ(components[3]->GetPartNumber(), "Copy (1) of Seal");
}

// The opposite case: a frame that is cut and pasted within the line had its number there before.
// It keeps Frame, although the plant above has a local product of that number as well.
TEST_F(Clipboard, WhatStaysInItsDocumentKeepsANumberThatAnAssemblyAboveUsesToo) {
  plant.Add(plant.Add(plant.Root(), "Frame")->GetReferenceProduct(), line);
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
  Must(KIVSpecClipboard::Paste(line.Root(), nullptr, pasted));
  // One object was cut, so one is answered; the list counts from 1.
  ASSERT_EQ(pasted.Size(), 1);
  EXPECT_EQ(KIVIProduct_var(pasted[1])->GetPartNumber(), "Frame");
}

// The frame and the pump are not pasted, so their positions are added to those of the components:
// 10 + 2 gives 12 0 0 for the leg, and the seal gets 0 20 0 from the pump.
TEST_F(Clipboard, ADeepComponentComesAsNewWithoutTheLevelsAboveIt) {
  CopyAndPaste({line.Find("Frame.1/Leg.2"), line.Find("Pump.1/Seal.1")}, plant.Root(), kAsNew);
  EXPECT_EQ(plant.Dump(), "Plant\n  Leg.2 at 12 0 0\n  Seal.1 at 0 20 0\n");
  // The root, two references and two instances make five. One more would mean that a product of
  // the levels above had come along.
  EXPECT_EQ(plant.Container()->ListMembersHere("KIVIProduct").Size(), 5);
  EXPECT_TRUE(plant.Document()->IsPointingAt().IsEmpty());
  ExpectOneLastingStep(plant, "Plant\n");
}

// Pasting a product that has its own document as new duplicates the whole document. The test
// checks that this leaves no temporary file, does not save the source and makes no flush to the
// disk.
TEST_F(Clipboard, TheDocumentOfARootIsDuplicatedAndLeavesNoFile) {
  const TemporaryFolder temporary;
  // Sends temporary files to a folder of this test, so that anything left over is found there. It
  // has to be set before the first paste.
  const ScopedEnv variable("TMPDIR", temporary.File("").ConvertToChar());
  const int flushes = flushCount;
  // The seal is inside the selected pump and does not count separately. With the two pastes that
  // follow, the line has five components: the frame, the pump and three copies.
  CopyAndPaste({line.Find("Pump.1/Seal.1"), line.Find("Pump.1")}, line.Root(), kAsNew);
  CopyAndPaste({line.Find("Frame.1/Bolt.1")}, line.Root(), kAsNew);
  // Taken before the last paste, as this is the only one that the final undo takes back.
  const std::string former = line.Dump();
  CopyAndPaste({pump.Root()}, line.Root(), kAsNew);
  EXPECT_EQ(flushCount, flushes) << "nothing of that has to survive a power cut";
  EXPECT_TRUE(std::filesystem::is_empty(KIVToPath(temporary.File(""))));
  EXPECT_FALSE(pump.Document()->IsSaved());

  const std::vector<KIVIProduct_var> components = ChildrenOf(line.Root());
  ASSERT_EQ(components.size(), 5u);
  EXPECT_EQ(components[3]->GetPartNumber(), "Copy (1) of Bolt");
  EXPECT_EQ(components[4]->GetPartNumber(), "Copy (2) of Pump");
  const KIVIProduct_var duplicate = components[2]->GetReferenceProduct();
  EXPECT_EQ(PrdDocumentOf(duplicate)->StorageName(), "Copy (1) of Pump.KIVProduct");
  EXPECT_EQ(Dump(duplicate), "Copy (1) of Pump\n  Bolt.1 at 0 0 5\n  Seal.1\n");
  // Duplicating the pump does not duplicate what it links to, so both pumps use the same bolt.
  EXPECT_EQ(FindBelow(duplicate, "Bolt.1")->GetReferenceProduct(), bolt.Root());
  const KIVDocument* const latest = PrdDocumentOf(components[4]->GetReferenceProduct());
  line.Undo();
  // After the undo no component uses the duplicate, and it must not be left marked as changed, or
  // it would ask to be saved.
  EXPECT_FALSE(latest->GetDirty()) << "it has no name to save it under";
  line.Redo();
  ExpectOneLastingStep(line, former);
}

// The part lists a representation for the body. Deleting the body must remove exactly one, and the
// undo must restore it together with the body, through the same handle.
TEST_F(Clipboard, ADeletedBodyTakesItsRepresentationAlong) {
  const KIVISpecObject_var body = bolt.AddBox(1, 1, 1);
  const auto count = [&] {
    KIVListValKIVUnicodeString* names = nullptr;
    (void)bolt.Root()->ListShapeRep(names);
    return TakeList(names).Size();
  };
  const int present = count();
  Must(KIVSpecClipboard::Delete({body}));
  EXPECT_EQ(count(), present - 1);
  bolt.Undo();
  EXPECT_EQ(count(), present);
  EXPECT_FALSE(body->IsNull());
}

// The cases are a frame put into its own leg, a pump put into itself, a local frame linked into
// another document, and a component put into a part. Each gives its own message key.
TEST_F(Clipboard, ARefusedPasteTellsWhyAndChangesNothing) {
  const struct {
    const char *source, *target, *format, *key;
  } cases[] = {{"Frame.1", "Frame.1/Leg.1", kLinked, "ProductERR_35"},
               {"Pump.1", "Pump.1", kLinked, "ProductERR_35"},
               {"Frame.1", "Pump.1", kLinked, "ProductERR_801"},
               {"Pump.1/Seal.1", "Frame.1/Bolt.1", kAsNew, "ProductERR_60"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.key);
    Must(KIVSpecClipboard::Copy({line.Find(c.source)}));
    // Counted after the copy, so that only what the paste does is measured. The dump would not
    // show a reference or a document left behind by an attempt that was broken off.
    const int features = CountFeatures(line) + CountFeatures(pump), documents = CountDocuments();
    EXPECT_EQ(ErrorKeyOf(TryPaste(line.Find(c.target), c.format)), c.key);
    EXPECT_EQ(line.Dump(), before);
    EXPECT_EQ(CountFeatures(line) + CountFeatures(pump), features);
    EXPECT_EQ(CountDocuments(), documents);
  }
}

// New references still share the documents below them. A new frame would hold the pump, and pasted
// into the pump it would put the pump into itself. The same is true of a duplicate of the whole
// line.
TEST_F(Clipboard, NewReferencesCannotBringTheirTargetAlong) {
  application.Do([&] { line.Add(line.Find("Frame.1"), pump); });
  Must(KIVSpecClipboard::Copy({line.Find("Frame.1")}));
  EXPECT_EQ(ErrorKeyOf(TryPaste(pump.Root(), kAsNew)), "ProductERR_35");
  CopyAndPaste({line.Root()}, plant.Root(), kLinked);
  EXPECT_EQ(ErrorKeyOf(TryPaste(pump.Root(), kAsNew)), "ProductERR_35");
}

// The frame and its legs have no other instance, so the cut removes their references from the line
// and just its root is left. A linked paste has no reference to link to and is refused, while a
// paste without a format makes them again and links the pump as before.
TEST_F(Clipboard, TheLastInstanceOfALocalReferenceSurvivesACutAsANewReference) {
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1"), line.Find("Pump.1")}));
  EXPECT_EQ(line.Container()->ListMembersHere("KIVIProduct").Size(), 1);
  const std::string afterCut = line.Dump();
  // This refused attempt must leave no step behind, because the check at the end undoes only once.
  EXPECT_TRUE(FAILED(TryPaste(line.Root(), kLinked)));
  Must(TryPaste(line.Root()));
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(line.Find("Pump.1")->GetReferenceProduct(), pump.Root()) << "nobody asked for another";
  ExpectOneLastingStep(line, afterCut);
}

/// Otherwise joints that find the product by its name would find the namesake.
TEST_F(Clipboard, WhatComesBackHasItsNameBeforeANamesakeFromElsewhere) {
  // The frame has a Bolt.1 too. The one at 0 0 9 was at the top of the line before and has to get
  // its name back there, though the one from the frame is first in the selection.
  application.Do([&] { Place(line.Add(line.Root(), bolt), 0, 0, 9); });
  for (const char* const format : {kLinked, kAsNew}) {
    // The cut and the paste share one step, so the single undo below restores the line for the
    // next format.
    application.Do([&] {
      Must(KIVSpecClipboard::Cut({line.Find("Frame.1/Bolt.1"), line.Find("Bolt.1")}));
      Must(TryPaste(line.Root(), format));
    });
    EXPECT_TRUE(Dump(line.Find("Bolt.1")).ends_with(" at 0 0 9\n")) << format;
    line.Undo();
  }
}

// The undo puts the frame back into the line while the clipboard still holds it from the cut, and
// then the nut is removed. The paste must go by the frame as it is now, so the result uses the
// same reference and the number Nut is not taken.
TEST_F(Clipboard, AnUndoneMoveBringsNoPartNumberBack) {
  const TestPart nut("Nut");
  application.Do([&] { line.Add(line.Find("Frame.1"), nut); });
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
  line.Undo();
  application.Do([&] { TestAssembly::Remove(line.Find("Frame.1/Nut.1")); });
  Must(TryPaste(line.Root(), kAsNew));
  EXPECT_EQ(ChildrenOf(line.Root()).back()->GetReferenceProduct(),
            line.Find("Frame.1")->GetReferenceProduct());
  EXPECT_FALSE(PrdHolderOf(PrdPartNumberServerOf(line.Root()), "Nut"));
}

// The line is in the plant twice, and the plant says something different about the frame in each.
// Cutting and pasting the frame in the line must keep all of it, although the plant is not told
// and may not even be open.
TEST_F(Clipboard, ALocalProductIsCutAndPastedInOnePlaceWithoutAWordToTheAssembliesAbove) {
  bolt.AddBox(1, 1, 1);
  application.Do([&] {
    for (int i = 0; i < 2; ++i) plant.Add(plant.Root(), line);
    const KIVIProductInSession_var hidden = line.Find("Frame.1/Bolt.1");
    Must(hidden->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/1));
    // Only the second occurrence is changed: its frame goes to 0 0 9 and the leg in it to 0 9 0.
    // The first keeps the positions of the line, so the two dumps differ.
    Place(FindBelow(Place(plant.Find("Line.2/Frame.1"), 0, 0, 9), "Leg.2"), 0, 9, 0);
  });
  const auto frames = [&] {
    return Dump(plant.Find("Line.1/Frame.1")) + Dump(plant.Find("Line.2/Frame.1"));
  };
  const std::string posed = frames();
  // Cuts and pastes in one step. The father may be either line in the plant or the root of the
  // line itself.
  const auto cutAndPaste = [&](const KIVIProduct_var& father) {
    application.Do([&] {
      Must(KIVSpecClipboard::Cut({FindBelow(father, "Frame.1")}));
      Must(TryPaste(father));
    });
  };
  for (const char* const path : {"Line.1", "Line.2"}) {
    cutAndPaste(plant.Find(path));
    EXPECT_EQ(frames(), posed);
    EXPECT_FALSE(KIVIPrdActivation_var(line.Find("Frame.1/Bolt.1"))->ShapeActivated());
    plant.Undo();
    EXPECT_EQ(frames(), posed);
    plant.Redo();
    EXPECT_EQ(frames(), posed);
  }
  for (const char* const path : {"Line.1", "Line.2"}) {
    plant.Save(folder);
    Must(KIVSpecClipboard::Cut({plant.Find(path + std::string("/Frame.1"))}));
    const KIVUnicodeString newName = folder.File("Plant at " + std::string(path) + ".KIVProduct");
    // Saves the plant under another name between the cut and the paste, so that what belongs to
    // the frame cannot be found by the name of the file.
    Must(KIVDocumentServices::SaveAs(plant.Document(), newName));
    plant.Reopen(folder);
    Must(TryPaste(plant.Find(path)));
    EXPECT_EQ(frames(), posed) << "renamed and reopened in between";
    // A second paste of the same cut makes a further frame, which must get the position of the
    // first in both occurrences. The undo after the checks removes it, so that the next pass finds
    // one frame again.
    Must(TryPaste(plant.Find(path)));
    for (const std::string shown : {"Line.1", "Line.2"}) {
      const KIVIMovable_var again = ChildrenOf(plant.Find(shown)).back();
      const KIVIMovable_var first = plant.Find(shown + "/Frame.1");
      EXPECT_EQ(again->GetPosition(nullptr), first->GetPosition(nullptr)) << path << shown;
    }
    plant.Undo();
  }

  plant.Save(folder);
  const KIVUnicodeString file = plant.Path();
  // From here only the line is open while its frame is cut and pasted. The plant, opened
  // afterwards, must still recognise the frame by what is stored in the line.
  CloseAllDocuments();
  line = TestAssembly::Open(folder.File("Line.KIVProduct"));
  cutAndPaste(line.Root());
  line.Save(folder);
  plant = TestAssembly::Open(file);
  EXPECT_EQ(frames(), posed);
}

// The clipboard must have enough to make the frame again once its only instance is deleted and the
// document has been closed and opened. It is pasted last and so ends the dump.
TEST_F(Clipboard, AnInnerPartThatWasDeletedIsPastedAlsoAfterAReopen) {
  Must(KIVSpecClipboard::Copy({line.Find("Frame.1")}));
  application.Do([&] { line.Remove(line.Find("Frame.1")); });
  line.Reopen(folder);
  Must(TryPaste(line.Root()));
  EXPECT_THAT(line.Dump(), testing::EndsWith("  Frame.1 at 10 0 0\n"
                                             "    Leg.1 at 1 0 0\n"
                                             "    Leg.2 at 2 0 0\n"
                                             "    Bolt.1\n"));
}

// The plant places one leg and the site the other, two levels above the line. The paste makes new
// references, so these positions must be carried over to legs that neither assembly has seen
// before.
TEST_F(Clipboard, WhatComesBackAsNewHasThePlacesOfItsComponentsAlsoAfterAReopen) {
  TestAssembly site{"Site"};
  application.Do([&] {
    line.Add(line.Root(), line.Find("Frame.1"));  // keeps the reference, and its identities, in use
    plant.Add(plant.Root(), line);
    site.Add(site.Root(), plant);
    Place(plant.Find("Line.1/Frame.1/Leg.1"), 0, 0, 8);
    Place(site.Find("Plant.1/Line.1/Frame.1/Leg.2"), 0, 0, 9);
  });
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
  site.Reopen(folder);
  const std::string afterCut = site.Dump();
  Must(TryPaste(site.Find("Plant.1/Line.1"), kAsNew));
  // Both legs have the places given from above, 0 0 8 and 0 0 9, and not the 1 0 0 and 2 0 0 of
  // the frame. The part numbers are changed because the second frame still uses the old ones.
  EXPECT_EQ(site.Dump(), afterCut +
                             "      Frame.1 (Copy (1) of Frame) at 10 0 0 flexible\n"
                             "        Leg.1 (Copy (1) of Leg) at 0 0 8\n"
                             "        Leg.2 (Copy (1) of Leg) at 0 0 9\n"
                             "        Bolt.1\n");
  ExpectOneLastingStep(site, afterCut);
}

// The plant is stored at a time when the frame is missing from the line. The place 0 0 9 that it
// gave the frame must stay in its file, so that it applies once the frame is back.
TEST_F(Clipboard, AnAssemblyThatIsClosedDuringThePasteStillHasWhatItSaidOfThePart) {
  application.Do([&] {
    plant.Add(plant.Root(), line);
    Place(plant.Find("Line.1/Frame.1"), 0, 0, 9);
  });
  const std::string posed = Dump(plant.Find("Line.1/Frame.1"));
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
  plant.Reopen(folder);
  Must(TryPaste(plant.Find("Line.1")));
  plant.Undo();
  // A further change after the undo, so that the plant is saved in a new state without the frame.
  application.Do([&] { plant.Add(plant.Root(), "Shelf"); });
  plant.Save(folder);
  const KIVUnicodeString file = plant.Path();
  CloseAllDocuments();
  line = TestAssembly::Open(folder.File("Line.KIVProduct"));
  // Pasted with only the line opened by the test, so the plant cannot help to restore anything
  // here.
  Must(TryPaste(line.Root()));
  line.Save(folder);
  plant = TestAssembly::Open(file);
  EXPECT_EQ(Dump(plant.Find("Line.1/Frame.1")), posed);
}

// The plant is not open when the parts are cut, so it cannot record anything then. When it is
// opened, its stored positions have no components to apply to, and they must apply as soon as
// these return.
TEST_F(Clipboard, AnAssemblyThatIsOpenedAfterTheCutStillHasWhatItSaidOfTheParts) {
  application.Do([&] {
    line.Add(line.Find("Frame.1"), pump);
    plant.Add(plant.Root(), line);
    Place(plant.Find("Line.1/Frame.1/Leg.1"), 0, 0, 8);
    Place(plant.Find("Line.1/Frame.1/Pump.1/Seal.1"), 0, 0, 9);
  });
  plant.Save(folder);
  const KIVUnicodeString file = plant.Path(), lineFile = line.Path();
  const auto cut = [&] {
    Must(KIVSpecClipboard::Cut({line.Find("Frame.1/Leg.1"), line.Find("Frame.1/Pump.1")}));
  };
  // Four ways back after the cut. The third cuts parts that were already pasted once, so what the
  // plant stored must still be found after two moves.
  for (const std::string next :
       {"undo", "paste", "paste what was moved before", "reopen and paste"}) {
    SCOPED_TRACE(next);
    CloseAllDocuments();
    // Starts from the stored line, in which both parts are in their first place.
    line = TestAssembly::Open(lineFile);
    cut();
    if (next == "paste what was moved before") {
      Must(TryPaste(line.Find("Frame.1")));
      cut();
    }
    if (next == "reopen and paste") line.Reopen(folder);
    plant = TestAssembly::Open(file);
    next == "undo" ? line.Undo() : Must(TryPaste(line.Find("Frame.1")));
    // Ask each product before its components are listed.
    for (const char* const path : {"Line.1/Frame.1", "Line.1/Frame.1/Pump.1"}) {
      EXPECT_TRUE(KIVIBlockMovable_var(plant.Find(path))->IsSoft()) << path;
    }
    // These are the positions that the plant gave; the line has the leg at 1 0 0, and the pump has
    // its seal without a position.
    EXPECT_EQ(Dump(plant.Find("Line.1/Frame.1/Leg.1")), "Leg.1 at 0 0 8\n");
    EXPECT_EQ(Dump(plant.Find("Line.1/Frame.1/Pump.1")),
              "Pump.1 flexible\n  Bolt.1 at 0 0 5\n  Seal.1 at 0 0 9\n");
  }
}

// Two assemblies above the line give places to the frame, the pump and components within them.
// They are opened after the cut, and the paste alone must make the dump of the site equal to the
// former one.
TEST_F(Clipboard, WhatIsPastedIsAtOnceAsAllAssembliesAboveHadIt) {
  const TestAssembly site("Site");
  application.Do([&] {
    plant.Add(plant.Root(), line);
    site.Add(site.Root(), plant);
    Place(plant.Find("Line.1/Frame.1/Leg.1"), 0, 0, 8);
    Place(site.Find("Plant.1/Line.1/Frame.1/Leg.2"), 0, 0, 9);
    Place(plant.Find("Line.1/Pump.1/Seal.1"), 0, 0, 7);
    Place(site.Find("Plant.1/Line.1/Pump.1"), 0, 0, 6);
  });
  const std::string posed = site.Dump();
  site.Save(folder);
  const KIVUnicodeString file = site.Path(), plantFile = plant.Path(), lineFile = line.Path();
  // In the second pass the cut is undone while the assemblies are opened and redone afterwards, so
  // they see the components go and come back.
  for (const bool isRedone : {false, true}) {
    SCOPED_TRACE(isRedone);
    CloseAllDocuments();
    line = TestAssembly::Open(lineFile);
    Must(KIVSpecClipboard::Cut({line.Find("Frame.1"), line.Find("Pump.1")}));
    if (isRedone) line.Undo();
    (void)TestAssembly::Open(plantFile);
    const TestAssembly above = TestAssembly::Open(file);
    if (isRedone) line.Redo();
    Must(TryPaste(line.Root()));
    EXPECT_EQ(above.Dump(), posed);
  }
}

// Leg is also used in Shelf and Spare has two more instances, so these references survive the cut,
// while that of the frame goes. Back in the line the surviving ones must be used again, and only
// the frame needs a new one.
TEST_F(Clipboard, ALocalReferenceThatStaysInUseIsNotCopiedWithOneThatGoes) {
  KIVIProduct_var shelf, spare;
  application.Do([&] {
    shelf = line.Add(line.Root(), "Shelf");
    line.Add(shelf, line.Find("Frame.1/Leg.1"));
    spare = line.Add(line.Root(), "Spare");
    line.Add(spare, bolt);
    line.Add(line.Root(), spare);
    Place(line.Add(line.Root(), spare), 3, 0, 0);
  });
  const KIVIProduct_var ofSpare = spare->GetReferenceProduct();
  Must(KIVSpecClipboard::Cut({line.Find("Frame.1"), line.Find("Spare.3")}));
  const std::string afterCut = line.Dump();
  // Spare.3 would be pasted into its own reference, which is refused and must leave the line as it
  // was.
  EXPECT_EQ(ErrorKeyOf(TryPaste(line.Find("Spare.1"))), "ProductERR_35");
  EXPECT_EQ(line.Dump(), afterCut);
  const std::string moved =
      "  Frame.1 at 10 0 0\n    Leg.1 at 1 0 0\n    Leg.2 at 2 0 0\n    Bolt.1\n"
      "  Spare.3 at 3 0 0\n    Bolt.1\n";
  Must(TryPaste(plant.Root()));
  EXPECT_EQ(plant.Dump(), "Plant\n" + moved);
  // Pasted into another document, the same component gets a reference there, since the one it had
  // is local to the line.
  EXPECT_NE(plant.Find("Spare.3")->GetReferenceProduct(), ofSpare)
      << "it cannot leave its document";
  plant.Undo();
  const auto referenceOf = [&](const char* path) { return line.Find(path)->GetReferenceProduct(); };
  // The second pass takes the first paste back and reopens the line, so the references have to be
  // found again from the stored document.
  for (const bool isReopened : {false, true}) {
    if (isReopened) line.Undo();
    if (isReopened) line.Reopen(folder);
    Must(TryPaste(line.Root()));
    EXPECT_EQ(line.Dump(), afterCut + moved);
    EXPECT_EQ(referenceOf("Spare.3"), referenceOf("Spare.1"));
    EXPECT_EQ(referenceOf("Frame.1/Leg.1"), referenceOf("Shelf.1/Leg.1"));
  }
  ExpectOneLastingStep(line, afterCut);
}

// A plain cut may have to make the reference again, but within a drag the very same object must go
// on. Cut and paste are in one step, which is also undone as one.
TEST_F(Clipboard, ADraggedComponentKeepsItsReference) {
  const KIVIProduct_var reference = line.Find("Frame.1")->GetReferenceProduct();
  KIVIProduct_var shelf;
  application.Do([&] { shelf = line.Add(line.Root(), "Shelf"); });
  // The shelf is a step of its own, so the state to return to is the one that has it already.
  before = line.Dump();
  const KIVCCPTypeScope drag(KIVCCPDragAndDrop);
  application.Do([&] {
    Must(KIVSpecClipboard::Cut({line.Find("Frame.1")}));
    Must(TryPaste(shelf));
  });
  EXPECT_EQ(line.Find("Shelf.1/Frame.1")->GetReferenceProduct(), reference);
  ExpectOneLastingStep(line, before);
}

// The pump has its own document, so it can be linked again after its component is deleted, with
// its old name and place.
TEST_F(Clipboard, APasteAfterTheSourceHasGoneDoesNoHarm) {
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  Must(KIVSpecClipboard::Delete({line.Find("Pump.1")}));
  Must(TryPaste(line.Root()));
  EXPECT_EQ(line.Dump(), before);

  Must(KIVSpecClipboard::Copy({line.Find("Frame.1/Leg.2")}));
  // With its whole document removed, the leg has no reference to link to, but it can still be made
  // anew. The place 12 0 0 again includes that of the frame, so it was taken before the document
  // went.
  Must(KIVDocumentServices::Remove(line.Document()));
  EXPECT_EQ(ErrorKeyOf(TryPaste(plant.Root(), kLinked)), "ProductERR_806");
  Must(TryPaste(plant.Root(), kAsNew));
  EXPECT_EQ(plant.Dump(), "Plant\n  Leg.2 at 12 0 0\n");
}

// A root has no father from which it could be removed and is refused. Leg.1 is selected with the
// frame that holds it, which must not make the deletion fail, and the seal is removed from the
// pump's own document.
TEST_F(Clipboard, ComponentsAreDeletedFromTheReferencesOfTheirFathers) {
  EXPECT_TRUE(FAILED(KIVSpecClipboard::Delete({line.Root()})));
  Must(KIVSpecClipboard::Copy({line.Find("Frame.1")}));
  EXPECT_EQ(KIVSpecClipboard::Delete(
                {line.Find("Frame.1/Leg.1"), line.Find("Frame.1"), line.Find("Pump.1/Seal.1")}),
            S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  Pump.1 at 0 20 0\n    Bolt.1 at 0 0 5\n");
  // The root and Pump.1 are left; the references of the frame and the leg went with their last
  // instances.
  EXPECT_EQ(line.Container()->ListMembersHere("KIVIProduct").Size(), 2);
  EXPECT_TRUE(FAILED(TryPaste(line.Root()))) << "the reference has gone";
  ExpectOneLastingStep(line, before);
}

// The recorder starts after the copy and so hears the paste alone. Exactly one creation may name
// the new component, as a second one would register it twice.
TEST_F(Clipboard, DataManagementHearsOnceOfWhatIsPasted) {
  for (const char* const format : {"KIVProdCont", "KIVSpecBreakLink"}) {
    Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
    RecordingDataManager manager;
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(line.Root(), format, pasted));
    const KIVBaseUnknown_var component = ChildrenOf(line.Root()).back();
    const auto entries = manager.Take();
    EXPECT_EQ(std::ranges::count_if(entries,
                                    [&](const auto& entry) {
                                      return entry.operation == "creation" &&
                                             entry.object == component;
                                    }),
              1)
        << format;
  }
}

// The copied frame contains the plant. While it is kept for a later paste, adding the line to the
// plant would close a ring: the line keeps the frame, the frame holds the plant, and the plant
// holds the line. The frame has to give way without a message and come back when that step is
// undone.
TEST_F(Clipboard, ACopyThatOutlivesItsSourceClosesNoRingOfDocuments) {
  const KIVIProduct_var frame = line.Find("Frame.1")->GetReferenceProduct();
  application.Do([&] { line.Add(line.Find("Frame.1/Leg.1"), plant); });
  Must(KIVSpecClipboard::Copy({line.Find("Frame.1")}));
  application.Do([&] { line.Root()->RemoveProduct(line.Find("Frame.1")); });
  EXPECT_FALSE(frame->IsNull()) << "it can still be pasted";

  // In the first pass the frame is in the clipboard. In the second the clipboard is emptied, and
  // the frame is still kept because the undo of its removal may need it.
  for (const bool isInClipboard : {true, false}) {
    if (!isInClipboard) KIVOpenClipboard();
    application.Do([&] { plant.Add(plant.Root(), line); });
    EXPECT_TRUE(frame->IsNull());
    EXPECT_EQ(KIVIReporter_var(KIVSession::GetPtrSession())->GetCount(), 0);
    EXPECT_TRUE(FAILED(PrdTestUniquePartNumberInContainer(plant.Container(), "Pump")));
    // With the frame gone, a linked paste has nothing left to refer to.
    EXPECT_TRUE(FAILED(TryPaste(line.Root(), kLinked)));
    plant.Undo();
    EXPECT_FALSE(frame->IsNull());
  }
  line.Undo();
  EXPECT_EQ(line.Find("Frame.1")->GetReferenceProduct(), frame);
  // The frame is back with the plant in it, so the number of the plant is taken in the line again.
  EXPECT_TRUE(FAILED(PrdTestUniquePartNumberInContainer(line.Container(), "Plant")));
}

// Opens are counted: after two opens and one close the collect is still open. The records are kept
// beyond the last close, since the paste comes later, and are dropped by the next outermost open.
TEST_F(Clipboard, ACollectNestsAndKeepsItsRecordsUntilTheNextOne) {
  KIV_var<KIVPrdCCPLocalDataProvider> records;
  Must(KIVPrdCCPLocalDataProvider::SharedProvider(records.Out()));
  const KIVFormat* const format = KIVFormat::GetRegisteredFormat(kLinked);
  const KIVIProduct_var source = line.Find("Pump.1"), clone = line.Find("Frame.1");
  const auto knows = [&](KIVIProduct* product) {
    return records->IsThereARecordForMe(format, product, KIVIPrdCCPProvider::StepAny) == S_OK;
  };
  Must(records->OpenCollect(format, nullptr));
  Must(records->ExtractApplicativeData(format, source, 0));
  Must(records->OpenCollect(format, nullptr));
  Must(records->CloseCollect(format, 0));
  EXPECT_TRUE(records->IsCollectOpen(format));
  // The second close names another format than the opens did and still ends the collect, so the
  // count is shared by the formats.
  Must(records->CloseCollect(KIVFormat::GetRegisteredFormat("KIVLink"), -2));
  EXPECT_FALSE(records->IsCollectOpen(format));
  EXPECT_TRUE(knows(source));
  // Moves the record from the source to its clone: afterwards the source is unknown and the clone
  // is known.
  Must(records->SetClone(format, source, clone, KIVIPrdCCPProvider::StepClipboard));
  EXPECT_FALSE(knows(source));
  EXPECT_TRUE(knows(clone));
  Must(records->OpenCollect(format, nullptr));
  EXPECT_FALSE(knows(clone));
}

}  // namespace
