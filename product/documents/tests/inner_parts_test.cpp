// Parts inside an assembly's document. Their shapes, and the constraints on them, lie beside them,
// where nobody owns them, and yet belong to them.

#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>
#include <functional>
#include <iterator>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/NewProcess.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdConnectorOwners.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A line with a pump of two parts, all in one document. The parts are boxes, and joined.
class InnerParts : public testing::Test {
 protected:
  // The joint gets one connector per part, Bolt first and then Nut. Tests that take the first
  // connector of the joint rely on this order to get the end at the bolt.
  InnerParts() {
    const KIVIProduct_var design = pump->GetReferenceProduct();
    // The fit is made straight in the container of the line, and nothing here gives it a father.
    // Whoever moves, copies or removes the pump can reach it only through the joint.
    const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                              .Instanciate("Fit", line.Container());
    const KIVIConnection_var joint =
        design->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Joint", constraint, nullptr);
    for (const char* const name : {"Bolt", "Nut"}) {
      const KIVIProduct_var part = line.Add(design, name);
      const double size[] = {1, 2, 3};
      KIVISpecObject_var box;
      Must(KIVShapeServices::MakeBox(line.Container(), name, size, box));
      part->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
      // The joint holds Face.2. Tests that publish a face of these parts take Face.3, so what they
      // follow is not an end of the joint.
      const KIVISpecObject_var face = KIVShapeServices::FindElement(box, "Face.2");
      joint->AddConnector(part->AddConnector(face, nullptr), name);
    }
  }

  /// The number of faces in the 3D view.
  int DrawnFaces(const TestDocument& document) const {
    // Counts by exporting the document as VRML text and looking for its named face nodes. A box
    // gives six of them, so the two parts make 12, a lost box leaves 6 and one drawn too often
    // makes 18.
    const std::string file = folder.File("view.wrl").ConvertToChar();
    Must(KIVDocumentServices::SaveAs(document.Document(), file.c_str(), "wrl"));
    std::ifstream stream(file);
    const std::string view(std::istreambuf_iterator<char>(stream), {});
    int count = 0;
    // Going on one character behind a hit keeps find from returning the same hit for ever.
    for (std::size_t at = 0; (at = view.find("DEF Face_", at)) != view.npos; ++at) ++count;
    return count;
  }

  int CountUnowned() const {
    const auto features = line.Container()->ListMembersHere("KIVISpecObject");
    // The number says little by itself. Compare it before and after an edit to see whether
    // something without a father was left behind or doubled.
    return std::ranges::count_if(
        features, [](const KIVISpecObject_var& feature) { return !feature->GetFather(); });
  }
  static KIVISpecObject_var ShapeOf(const KIVIProduct_var& part) { return part->GetShapeRep(0); }

  // Asks the reference of the assembly, so it does not matter through which instance the joint is
  // looked up. Taking the first connection is enough because the fixture makes a single joint.
  static KIVIConnection_var JointOf(const KIVIProduct_var& assembly) {
    KIVListValKIVBaseUnknown_var* joints = nullptr;
    (void)assembly->GetReferenceProduct()
        ->GetDiscipline("ASMGEOMETRY", 0)
        ->ListConnections(joints, "KIVIConnection");
    return PrdFirstOf(TakeList(joints));
  }
  static KIVISpecObject_var ConstraintOf(const KIVIProduct_var& assembly) {
    KIVISpecObject_var constraint;
    (void)FromConnectionToShape(JointOf(assembly), constraint);
    return constraint;
  }

  /// The parts of the assembly, their joint and its constraint lie in the assembly's own document
  /// alone.
  void ExpectWhole(const KIVIProduct_var& assembly) const {
    // Home is the document of the reference, not of the instance. Once the pump has a document of
    // its own, the constraint has to be there and no longer in that of the line.
    KIVDocument* const home = PrdDocumentOf(assembly->GetReferenceProduct());
    EXPECT_EQ(PrdDocumentOf(ConstraintOf(assembly)), home);
    const auto ends = TakeList(JointOf(assembly)->ListConnectors(nullptr));
    EXPECT_EQ(ends.Size(), 2);
    for (const KIVIConnector_var end : ends) {
      const KIVISpecObject_var face = end ? end->GiveReferenceObject() : nullptr;
      const KIVIProduct_var part = end ? end->GiveAssociatedConnectable() : nullptr;
      // This leaves only the helper, before a null face or part would be used. The calling test
      // goes on.
      ASSERT_TRUE(face && part);
      // That an end has a face is not enough, since an old shape may still exist somewhere. The
      // face must be a child of the shape that the part shows now.
      EXPECT_EQ(face->GetFather(), ShapeOf(part));
      // Compared with the document of the part rather than with home, so the check also holds when
      // a single part, such as Pump.1/Bolt.1, has moved to a document of its own.
      EXPECT_EQ(PrdDocumentOf(face), PrdDocumentOf(part->GetReferenceProduct()));
    }
  }

  // The order of these members matters. The application and the folder come first and so outlive
  // the line, and pump is made from line, which must exist before it. The constructor body needs
  // both.
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"};
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
};

TEST_F(InnerParts, TakeTheirShapesAndJointsIntoDocumentsOfTheirOwn) {
  // Each round is one undoable step, checked once it is done and again after Undo, so the next
  // case starts from a line that is back in a single document.
  for (const char* const moved : {"Pump.1", "Pump.1/Bolt.1", "all"}) {
    SCOPED_TRACE(moved);
    application.Do([&] {
      KIVIProduct_var root;
      KIVListValKIVBaseUnknown_var roots;
      const bool isAll = std::string_view(moved) == "all";
      const KIVIPrdReferenceDocStatus_var status = isAll ? line.Root() : line.Find(moved);
      Must(isAll ? status->ExternalizeAll(roots) : status->Externalize(root));
    });
    ExpectWhole(line.Find("Pump.1"));
    EXPECT_EQ(DrawnFaces(line), 12);
    line.Undo();
    ExpectWhole(line.Find("Pump.1"));
    EXPECT_EQ(DrawnFaces(line), 12);
  }
  // The loop ended with an Undo, so this repeats its last case, "all".
  line.Redo();
  line.Save(folder);
  CloseAllDocuments();
  // With the file of the line gone, opening the pump shows whether it still needs anything from
  // its old document. The twelve faces have to come from the files split off.
  std::filesystem::remove(folder.Path() / "Line.KIVProduct");
  const TestAssembly alone = TestAssembly::Open(folder.File("Pump.KIVProduct"));
  ExpectWhole(alone.Root());
  EXPECT_EQ(DrawnFaces(alone), 12);
}

/// "Beam" and "Plate" show one shape of an application that a colleague does not have, and "Beam"
/// one of its own.
TEST_F(InnerParts, AreEditedWithoutTheApplicationThatHasAddedToThem) {
  // The processes share nothing but the files in the folder, so the work has to save what later
  // steps need. The test's own process does not define the catalog and plays the colleague.
  const auto inApplication = [](const std::function<void()>& work) {
    // A catalog stays known for as long as a process.
    EXPECT_TRUE(InNewProcess([&] {
      Must(KIVDefineCatalog("Welding.feat", "startup SEAM\n  Length double"));
      work();
    }));
  };
  inApplication([&] {
    const TestAssembly frame("Frame");
    // Makes a seam with a Length of 2.5, which the last check reads back, and shows it on the part
    // under the given name. The seam is returned so that a second part can show it too.
    const auto weld = [&](const KIVIProduct_var& part, const char* name, const char* shown) {
      const auto seam =
          KIVOsmSUHandler("SEAM", "", "Welding.feat").Instanciate(name, frame.Container());
      const KIVISpecAttrAccess_var values(seam);
      Must(values->SetDouble(values->GetAttrKey("Length"), 2.5));
      part->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(seam), shown);
      return KIVILinkableObject_var(seam);
    };
    const KIVIProduct_var beam = frame.Add(frame.Root(), "Beam");
    const KIVILinkableObject_var shared = weld(beam, "Seam", "Default");
    weld(beam, "Own", "Other");
    frame.Add(frame.Root(), "Plate")
        ->GetReferenceProduct()
        ->AddShapeRepresentation(shared, "Default");
    frame.Save(folder);
  });

  const TestAssembly frame = TestAssembly::Open(folder.File("Frame.KIVProduct"));
  const TestPart tube("Tube");
  // Four edits that take the beam out of the frame or out of its document. The loop undoes each
  // before the next, so the beam must come back with its seams although their type is unknown
  // here.
  const std::function<void(const KIVIProduct_var&)> edits[] = {
      [](const auto& beam) {
        KIVIProduct_var root;
        Must(KIVIPrdReferenceDocStatus_var(beam)->Externalize(root));
      },
      [&](const auto& beam) {
        KIVIAProduct_var successor;
        Must(KIVIAProducts_var(frame.Root())
                 ->ReplaceProduct(KIVIAProduct_var(beam), KIVIAProduct_var(tube.Root()), 0,
                                  successor.Out()));
      },
      [](const auto& beam) { Must(KIVSpecClipboard::Cut({beam})); },
      [](const auto& beam) { TestAssembly::Remove(beam); }};
  for (const auto& edit : edits) {
    application.Do([&] { edit(frame.Find("Beam.1")); });
    frame.Undo();
  }
  KIVListValKIVBaseUnknown_var pasted;
  application.Do([&] {
    // The copy is made while the beam is still there, and the beam is then removed for good. The
    // saved frame is left with the plate, which still shows the shared seam, and with the copy.
    Must(KIVSpecClipboard::Copy({frame.Find("Beam.1")}));
    Must(KIVSpecClipboard::Paste(frame.Root(), "KIVSpecBreakLink", pasted));
  });
  application.Do([&] { TestAssembly::Remove(frame.Find("Beam.1")); });
  frame.Save(folder);

  inApplication([&] {
    const TestAssembly opened = TestAssembly::Open(folder.File("Frame.KIVProduct"));
    EXPECT_EQ(opened.Dump(), "Frame\n  Plate.1\n  Copy (1) of Beam.1\n");
    std::vector<std::string> seams;
    for (const KIVISpecAttrAccess_var seam :
         opened.Container()->ListMembersHere("KIVISpecObject")) {
      // The container lists other features as well, and only the seams have a Length to compare.
      if (!seam->GetImpl()->IsAKindOf("SEAM")) continue;
      seams.push_back(KIVISpecObject_var(seam)->GetName().ConvertToChar());
      EXPECT_EQ(seam->GetDouble(seam->GetAttrKey("Length")), 2.5);
    }
    // The first is that of the plate. The copy has its own, and the beam has taken "Own" along.
    EXPECT_THAT(seams, testing::ElementsAre("Seam", "Seam", "Own"));
  });
}

TEST_F(InnerParts, KeepTheirJointsWhenAPartOnViewIsPlacedTwiceAndGetsADocument) {
  // The reference of the bolt now has two places, one in the pump and one directly in the line.
  // The document is asked for at the one in the pump, whose joint must follow the bolt into it.
  line.Add(line.Root(), line.Find("Pump.1/Bolt.1")->GetReferenceProduct());
  const ShownRoot shown(line.Root());
  application.Do([&] {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(line.Find("Pump.1/Bolt.1"))->Externalize(root));
  });
  ExpectWhole(line.Find("Pump.1"));
}

TEST_F(InnerParts, AreFoundByWhatPointsAtThemFromAbove) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const std::string parts[] = {"Bolt.1", "Nut.1"};
  for (const std::string& part : parts) {
    // The connector is made at the instance as the plant sees it and published under the name of
    // the part, so expectAll can find both with the same string.
    const KIVIProduct_var seen = plant.Find("Line.1/Pump.1/" + part);
    const KIVILinkableObject_var face = KIVShapeServices::FindElement(ShapeOf(seen), "Face.3");
    ASSERT_TRUE(KIVIPrdObjectPublisher_var(plant.Root())
                    ->Publish(part.c_str(), seen->AddConnector(face, nullptr)));
  }
  const auto split = [&](const std::string& path) {
    application.Do([&] {
      KIVIProduct_var root;
      Must(KIVIPrdReferenceDocStatus_var(line.Find(path))->Externalize(root));
    });
  };
  // Compares with the shape shown at the moment of the call. A publication that still led to the
  // old face after a split would fail here, although it led to something.
  const auto expectAll = [&] {
    for (const std::string& part : parts) {
      const KIVIConnector_var top = PrdPublishedObject(plant.Root(), part.c_str());
      ASSERT_TRUE(top && top->GiveReferenceObject()) << part;
      EXPECT_EQ(KIVISpecObject_var(top->GiveReferenceObject())->GetFather(),
                ShapeOf(plant.Find("Line.1/Pump.1/" + part)));
    }
  };
  split("Pump.1/Bolt.1");
  expectAll();

  // In both rounds the plant is closed while the line is split and saved, so its publications
  // cannot be brought along. They have to find the moved faces when the plant is opened again. The
  // second round starts from the result of the first, with the pump already split off.
  for (const char* const path : {"Pump.1", "Pump.1/Nut.1"}) {
    SCOPED_TRACE(path);
    plant.Save(folder);
    const KIVUnicodeString above = plant.Path();
    CloseAllDocuments();
    TestAssembly::Open(line.Path());
    split(path);
    line.Save(folder);
    CloseAllDocuments();
    TestAssembly::Open(above);
    expectAll();

    KIVListValKIVBaseUnknown_var pasted;
    // This is not undone, so the second round splits off the nut that was pasted in the first. It
    // has to come back under the name Nut.1 for that path to be found.
    Must(KIVSpecClipboard::Cut({plant.Find("Line.1/Pump.1/Nut.1")}));
    Must(KIVSpecClipboard::Paste(plant.Find("Line.1/Pump.1"), nullptr, pasted));
    expectAll();
  }
  EXPECT_EQ(KIVISaveLoadError_var(KIVSession::GetPtrSession())->GetCount(), 0);
}

TEST_F(InnerParts, KeepWhatUsesTheirParametersWhateverComesInTheirPlace) {
  const auto addLength = [](const KIVIProduct_var& part, double value) {
    const KIVICkeParmFactory_var factory(KIVISpecObject_var(part)->GetFeatContainer());
    const KIVICkeParm_var length = factory->Create(KIVParmDictionary::GetType("Length"), "L");
    Must(length->Valuate(value));
    KIVIParmPublisher_var(part)->Append(length);
    return length;
  };
  const TestPart next("Next");
  addLength(next.Root(), 20);
  const KIVIProduct_var bolt = line.Find("Pump.1/Bolt.1")->GetReferenceProduct();
  const KIVICkeParm_var length = addLength(bolt, 10);
  KIVIPrdObjectPublisher_var(line.Root())->Publish("Length", length);
  const KIVICkeParmFactory_var factory = line.Container();
  const KIVISpecAttrAccess_var formula = factory->CreateRelation("Formula", {length});
  KIVIParmPublisher_var(line.Root())->Append(formula);
  // Follows the two users of the length, first the publication and then the first operand of the
  // formula, and writes a value and a blank for each. A lost parameter reads "nothing".
  const auto used = [&] {
    std::string text;
    for (const KIVICkeParm_var parameter :
         {PrdPublishedObject(line.Root(), "Length"),
          KIVBaseUnknown_var(formula->GetSpecObject(formula->GetAttrKey("Operands"), 1))}) {
      text += parameter ? parameter->AsString().ConvertToChar() : "nothing";
      text += " ";
    }
    return text;
  };
  const auto replace = [&] {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Find("Pump.1"))
             ->ReplaceProduct(KIVIAProduct_var(line.Find("Pump.1/Bolt.1")),
                              KIVIAProduct_var(next.Root()), 0, successor.Out()));
  };
  const auto cutAndPaste = [&](const char* path) {
    // The father is asked for before the cut, while the component still sits below it.
    const KIVIProduct_var component = line.Find(path), father = component->GetFatherProduct();
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({component}));
    Must(KIVSpecClipboard::Paste(father, nullptr, pasted));
  };
  ASSERT_EQ(used(), "10mm 10mm ");
  const struct {
    const char* what;
    std::function<void()> run;
    const char* used;
  } cases[] = {
      {"a document of its own",
       [&] {
         KIVIProduct_var root;
         Must(KIVIPrdReferenceDocStatus_var(line.Find("Pump.1/Bolt.1"))->Externalize(root));
       },
       "10mm 10mm "},
      {"cut and pasted", [&] { cutAndPaste("Pump.1/Bolt.1"); }, "10mm 10mm "},
      {"cut and pasted with its assembly", [&] { cutAndPaste("Pump.1"); }, "10mm 10mm "},
      {"another part", replace, "20mm 20mm "},
      {"another part in one of two places",
       [&] {
         // The bolt gets its second place in the same step as the replacement, so one Undo takes
         // back both. Its reference stays in use: the publication goes over to the new part and
         // reads 20mm, while the formula keeps the parameter of the bolt and reads 10mm. Without
         // the second place both read 20mm.
         line.Add(line.Root(), line.Find("Pump.1/Bolt.1"));
         replace();
       },
       "20mm 10mm "},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    application.Do(each.run);
    EXPECT_EQ(used(), each.used);
    line.Undo();
    EXPECT_EQ(used(), "10mm 10mm ");
  }
}

TEST_F(InnerParts, AreWholeWhereverTheyAreCutAndPasted) {
  const TestAssembly motor("Motor");
  line.Add(line.Root(), motor);
  // Taken before the first move. The pump goes from the line into the motor and back again, so a
  // feature forgotten or doubled on either way makes the final count differ.
  const int unowned = CountUnowned();
  for (const KIVIProduct_var& target : {motor.Root(), line.Root()}) {
    application.Do([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({target == line.Root() ? line.Find("Motor.1/Pump.1") : pump}));
      Must(KIVSpecClipboard::Paste(target, nullptr, pasted));
      ExpectWhole(pasted[1]);
    });
    // The pump is below the line in both rounds, first through the motor and then directly, so its
    // faces must be drawn exactly once.
    EXPECT_EQ(DrawnFaces(line), 12);
  }
  EXPECT_EQ(CountUnowned(), unowned) << "something stays behind";
}

TEST_F(InnerParts, AreFoundByWhatPointsAtThemWhenTheyAreCutAndComeBack) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  const KIVIProduct_var bolt = plant.Find("Line.1/Pump.1/Bolt.1");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(ShapeOf(bolt), "Face.3");
  KIVIPrdObjectPublisher_var(plant.Root())->Publish("Seat", bolt->AddConnector(face, nullptr));
  // First the bolt alone is cut, then the whole pump with the bolt that has come back. In between,
  // the publication in the plant points at a face that is not in the assembly.
  for (const char* const path : {"Pump.1/Bolt.1", "Pump.1"}) {
    SCOPED_TRACE(path);
    const KIVIProduct_var moved = line.Find(path), father = moved->GetFatherProduct();
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Cut({moved}));
    Must(KIVSpecClipboard::Paste(father, nullptr, pasted));
    ExpectWhole(line.Find("Pump.1"));
    const KIVIConnector_var seat = PrdPublishedObject(plant.Root(), "Seat");
    ASSERT_TRUE(seat && seat->GiveReferenceObject());
    EXPECT_EQ(KIVISpecObject_var(seat->GiveReferenceObject())->GetFather(),
              ShapeOf(line.Find("Pump.1/Bolt.1")));
  }
}

TEST_F(InnerParts, ShareNothingWithTheirCopiesAsNew) {
  KIVListValKIVBaseUnknown_var pasted;
  Must(KIVSpecClipboard::Copy({pump}));
  Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
  const KIVIProduct_var copy = pasted[1];
  // This alone would pass if the copy used the constraint and the boxes of the pump itself, since
  // both lie in the same document. The two comparisons below rule that out.
  ExpectWhole(copy);
  EXPECT_NE(ConstraintOf(copy), ConstraintOf(pump));
  EXPECT_NE(ShapeOf(FindBelow(copy, "Bolt.1")), ShapeOf(line.Find("Pump.1/Bolt.1")));
}

TEST_F(InnerParts, LeaveNothingInTheFileThatNobodyElseShows) {
  const KIVIProduct_var other = line.Add(line.Root(), "Spare");
  // The spare part shows the box of the bolt, so that box must outlive the pump. The box of the
  // nut must not, even though the publication made below points at one of its faces.
  const KIVISpecObject_var shared = ShapeOf(line.Find("Pump.1/Bolt.1"));
  other->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(shared), "Default");
  const KIVIProduct_var nut = line.Find("Pump.1/Nut.1");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(ShapeOf(nut), "Face.3");
  KIVIPrdObjectPublisher_var(line.Root())->Publish("Seat", nut->AddConnector(face, nullptr));
  application.Do([&] { TestAssembly::Remove(pump); });
  EXPECT_EQ(DrawnFaces(line), 6);
  line.Undo();
  ExpectWhole(line.Find("Pump.1"));
  line.Redo();
  line.Reopen(folder);
  // Both counts follow the reopening, so they tell what the file has brought back and not what
  // Undo may still hold in memory. The one shape is the box of the spare part.
  EXPECT_EQ(KIVShapeServices::ListShapes(line.Document()).Size(), 1);
  EXPECT_EQ(line.Container()->ListMembersHere("KIVIConnection").Size(), 0);
}

TEST_F(InnerParts, GoAtTheNextOpenWhenTheClipboardHasKeptThem) {
  // An importer makes references before their instances. So the rivet has to stay, although it has
  // no instance.
  KIVIAsmPiecesFactory_var(line.Container())->CreateReferenceProduct("Rivet", 1, nullptr);
  // The clipboard now refers to the pump. What belongs to it must still be complete for the Undo
  // after the removal, and yet be gone once the line has been opened again.
  Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
  application.Do([&] { TestAssembly::Remove(pump); });
  line.Undo();
  ExpectWhole(line.Find("Pump.1"));
  line.Redo();
  KIVOpenClipboard();  // it is empty in the next session
  line.Reopen(folder);
  // Whatever is cleared away while opening must not make the document count as changed.
  EXPECT_EQ(line.Document()->GetDirty(), 0);
  EXPECT_EQ(KIVShapeServices::ListShapes(line.Document()).Size(), 0);
  EXPECT_EQ(PrdListContainerReferences(line.Container()).Size(), 2) << "the root and the rivet";
}

TEST_F(InnerParts, ShareAShapeUntilOneOfThemGetsADocument) {
  const KIVIProduct_var spare = line.Add(line.Root(), "Spare"), bolt = line.Find("Pump.1/Bolt.1");
  const KIVISpecObject_var shape = ShapeOf(bolt),
                           face = KIVShapeServices::FindElement(shape, "Face.3");
  spare->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(shape), "Default");
  for (const KIVIProduct_var& part : {bolt, spare}) {
    // Both publications are called "Seat" and point at the same face, but each lies at the father
    // of its part, the bolt's in the pump and the spare part's in the line.
    const KIVIProduct_var owner = part == bolt ? pump : line.Root();
    KIVIPrdObjectPublisher_var(owner)->Publish("Seat", part->AddConnector(face, nullptr));
  }
  // While the box is shared, both seats lead to one face. Once the bolt has its own document, each
  // must lead to the shape of its own part. The same comparison covers both states.
  const auto expectSeats = [&] {
    for (const std::string part : {"Pump.1/Bolt.1", "Spare.1"}) {
      const KIVIProduct_var owner = line.Find(part)->GetFatherProduct();
      const KIVIConnector_var seat = PrdPublishedObject(owner, "Seat");
      ASSERT_TRUE(seat && seat->GiveReferenceObject()) << part;
      EXPECT_EQ(KIVISpecObject_var(seat->GiveReferenceObject())->GetFather(),
                ShapeOf(line.Find(part)))
          << part;
    }
  };
  expectSeats();
  for (const bool isReopened : {false, true}) {
    Must(KIVSpecClipboard::Cut({line.Find("Pump.1/Bolt.1")}));
    // Here the line is saved and opened while the bolt is only on the clipboard. The paste must
    // still find the box that the spare part shows, rather than bring a second one.
    if (isReopened) line.Reopen(folder);
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(line.Find("Pump.1"), nullptr, pasted));
    expectSeats();
    EXPECT_EQ(ShapeOf(line.Find("Pump.1/Bolt.1")), ShapeOf(line.Find("Spare.1")));
  }
  application.Do([&] {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(line.Find("Pump.1/Bolt.1"))->Externalize(root));
  });
  expectSeats();
  EXPECT_NE(ShapeOf(line.Find("Pump.1/Bolt.1")), ShapeOf(spare));
}

TEST_F(InnerParts, LoseTheirJointWhenOthersTakeTheirPlaceAlsoIfTheirShapeStays) {
  const auto bolt = [&] { return line.Find("Pump.1/Bolt.1"); };
  const TestAssembly plant("Plant");
  const KIVIProduct_var seen = FindBelow(plant.Add(plant.Root(), line), "Pump.1/Bolt.1");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(ShapeOf(seen), "Face.3");
  KIVIPrdObjectPublisher_var(plant.Root())->Publish("Seat", seen->AddConnector(face, nullptr));
  const auto share = [&] {
    line.Add(line.Root(), "Spare")
        ->GetReferenceProduct()
        ->AddShapeRepresentation(KIVILinkableObject_var(ShapeOf(bolt())), "Default");
  };
  // Three ways to make the old box stay in the line after the bolt is replaced: a second place for
  // the bolt, another part that shows the box, and the latter with the bolt split off. Each runs
  // as one step.
  const std::function<void()> keepShape[] = {
      [&] { line.Add(line.Root(), bolt()); },
      share,
      [&] {  // the part leaves with a copy of the shape
        share();
        KIVIProduct_var root;
        Must(KIVIPrdReferenceDocStatus_var(bolt())->Externalize(root));
      },
  };
  for (const auto& keep : keepShape) {
    application.Do(keep);
    application.Do([&] {
      KIVIAProduct_var successor;
      Must(KIVIAProducts_var(pump)->ReplaceProduct(KIVIAProduct_var(bolt()),
                                                   KIVIAProduct_var(line.Find("Pump.1/Nut.1")), 0,
                                                   successor.Out()));
    });
    // The first end is the one at the bolt. It must stay and report its target as lost, and
    // neither hold on to the old box nor settle for Face.2 of the nut that took the place.
    const KIVIConnector_var end = PrdFirstOf(TakeList(JointOf(pump)->ListConnectors(nullptr)));
    ASSERT_TRUE(end);
    EXPECT_FALSE(end->GiveReferenceObject());
    EXPECT_TRUE(PrdHasLostTarget(end));
    const KIVIConnector_var seat = PrdPublishedObject(plant.Root(), "Seat");
    // Unlike the end of the joint, the publication may be gone altogether or be there without a
    // face.
    EXPECT_FALSE(seat && seat->GiveReferenceObject());
    // One Undo for the replacement and one for the step that kept the shape.
    line.Undo();
    line.Undo();
    ExpectWhole(pump);
  }
}

TEST_F(InnerParts, AreSeenBelowAJoinedAssemblyOnlyWhileTheyAreThere) {
  const auto replace = [](const KIVIProduct_var& old, const KIVIProduct_var& next,
                          KIVIProduct_var successor) {
    ASSERT_TRUE(old->GetFatherProduct()->ReplaceProduct(old, next, successor));
  };
  const KIVIProduct_var clamp = line.Add(line.Root(), "Clamp"), bolt = line.Find("Pump.1/Bolt.1");
  const KIVIProduct_var inner = line.Add(clamp->GetReferenceProduct(), bolt);
  line.Add(line.Root(), "Spare")  // so the shape stays
      ->GetReferenceProduct()
      ->AddShapeRepresentation(KIVILinkableObject_var(ShapeOf(bolt)), "Default");
  // The end at the bolt now passes to the clamp, which has the same bolt inside, so the face is
  // still seen through it. This step is not undone and is where each edit below starts.
  application.Do([&] { replace(bolt, clamp, nullptr); });
  const auto seesFace = [&] {
    const KIVIConnector_var end = PrdFirstOf(TakeList(JointOf(pump)->ListConnectors(nullptr)));
    return end && end->GiveReferenceObject();
  };
  const std::function<void()> edits[] = {
      [&] { TestAssembly::Remove(inner); },
      // the same component, of another part
      [&] { replace(inner, line.Find("Pump.1/Nut.1"), inner); },
      [&] {  // the part leaves with a copy of the shape
        KIVListValKIVBaseUnknown_var roots;
        Must(KIVIPrdReferenceDocStatus_var(clamp)->ExternalizeAll(roots));
      },
  };
  for (const auto& edit : edits) {
    SCOPED_TRACE(&edit - edits);
    // From the second round on, this also shows that the Undo before it has brought the face back.
    EXPECT_TRUE(seesFace());
    application.Do(edit);
    EXPECT_FALSE(seesFace());
    line.Undo();
  }
}

TEST_F(InnerParts, MayPointAtEachOtherInTheirDesign) {
  const KIVISpecObject_var face =
      KIVShapeServices::FindElement(ShapeOf(line.Find("Pump.1/Bolt.1")), "Face.3");
  // The reference of the nut is used here, not its component, so no place in an assembly says
  // which bolt is meant. The connector has to give back the very face it got.
  const KIVIProduct_var nut = line.Find("Pump.1/Nut.1")->GetReferenceProduct();
  EXPECT_EQ(nut->AddConnector(face, nullptr)->GiveReferenceObject(), face);
}

TEST_F(InnerParts, AreDrawnInAnAssemblyThatIsDesignedInContext) {
  const TestAssembly plant("Plant");
  const TestPart wall("Wall");
  const KIVISpecObject_var box = wall.AddBox(1, 1, 1),
                           face = KIVShapeServices::FindElement(box, "Face.2");
  const KIVIProduct_var context = plant.Add(plant.Root(), line),
                        neighbour = plant.Add(plant.Root(), wall);
  ASSERT_TRUE(KIVIPrdObjectPublisher_var(wall.Root())
                  ->Publish("Front", wall.Root()->AddConnector(face, nullptr)));
  KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  Must(KIVIContextualLinkManager_var(line.Root())
           ->CreateInput(&path, neighbour->AddConnector(face, nullptr), input.Out()));
  // Two boxes of the line and one of the wall make 3 times 6 faces. The input taken from the wall
  // must neither hide the parts of the line nor add faces of its own.
  EXPECT_EQ(DrawnFaces(plant), 18);
}

}  // namespace
