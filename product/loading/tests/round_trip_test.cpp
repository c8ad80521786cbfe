// Whatever points into a document finds its target again when the document has left and come back.

#include <gmock/gmock.h>

#include <set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdHandleImpactsOnInstance.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/publications/tests/PublishedLine.h"
#include "product/testing/ShapeDocument.h"

/// Stands for the constraint that a connection serves. It keeps its activation in the attribute
/// "Active" where it has one, else for the session only.
class CountingConstraint final : public KIVICstChanged, public KIVIPrdGhost {
  KIV_CLASS(CountingConstraint)

 public:
  // Tests set the counter to 0 and then make one change, so 1 means heard once, 0 a lost
  // subscription and 2 a doubled one.
  void OnGeometryChanged(KIVIConnector*, KIVNotification*) override { ++changes; }
  // Closing a document must not be reported as the removal of its connectors, so such a call fails
  // the running test at once.
  void OnConnectorRemoved(KIVIConnector*) override { ADD_FAILURE() << "a connector was removed"; }
  void OnSoftState(KIVIConnector*, KIVIProduct*) override {}
  void OnRigidState(KIVIConnector*, KIVIProduct*) override {}
  void OnInit(KIVIConnector*) override {}

  HRESULT Deactivate() override { return SetActive(false); }
  HRESULT Activate() override { return SetActive(true); }
  unsigned char IsActiveInStructure() override { return IsActive(); }
  // The key is looked up on each call and not cached, because a test adds the attribute "Active"
  // to a constraint that already exists. From then on the attribute decides and m_isActive is no
  // longer read.
  unsigned char IsActive() override {
    return Key() ? KIVISpecAttrAccess_var(this)->GetBoolean(Key()) : m_isActive;
  }
  HRESULT ListChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_FAIL;
  }
  HRESULT ListAllChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_FAIL;
  }

  int changes = 0;

 private:
  KIVISpecAttrKey* Key() { return KIVISpecAttrAccess_var(this)->GetAttrKey("Active"); }
  HRESULT SetActive(bool isActive) {
    // Only one of the two places is written. With the attribute present, m_isActive keeps its old
    // value, which does no harm since IsActive() makes the same choice.
    if (Key()) return KIVISpecAttrAccess_var(this)->SetBoolean(Key(), isActive);
    m_isActive = isActive;
    return S_OK;
  }

  bool m_isActive = true;
};

// Attaches the class to objects of the type "ASMCONSTRAINT", the type that the tests instantiate.
// That is why Constraint() can ask the member "Contact" for KIVICstChanged and get a
// CountingConstraint.
KIV_DEFINE_CLASS(CountingConstraint, KIVBaseUnknown, KIVDataExtension, "ASMCONSTRAINT")
KIV_TIE(KIVICstChanged, CountingConstraint)
KIV_TIE(KIVIPrdGhost, CountingConstraint)

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;

// One way for documents to leave and come back. The tests of RoundTrip run once for each value
// listed at the end of the file.
struct Trip {
  const char* name;
  const char* component;  ///< The component whose documents are closed.
  // kLoadServices unloads and loads through the component, kSession closes and opens the document
  // by its path, and kWorkMode switches the component between "VisuMode" and "EditMode" with the
  // cache active.
  enum { kLoadServices, kSession, kWorkMode } way;
};

// GoogleTest finds this overload through the argument's namespace and shows the name in its
// messages instead of the raw bytes of the struct.
void PrintTo(const Trip& trip, std::ostream* out) { *out << trip.name; }

/// The line points at its bolt in every way: a connection on a published face, on another one and
/// on a virtual connector, a link, a publication of its own, and two inputs of a bracket that is
/// designed in context.
class RoundTrip : public PublishedLine, public testing::WithParamInterface<Trip> {
 protected:
  // Builds all the pointers in one session and ends with Reopen(), so each test starts from
  // objects that were read from files, not from the ones created here.
  RoundTrip() {
    const KIVIProduct_var context = line.Add(line.Root(), bracket);
    const KIVIConnection_var connection =
        Discipline()->CreateConnection("Joint",
                                       KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                           .Instanciate("Contact", line.Container()),
                                       nullptr);
    // The order of the three connectors matters: ExpectAllTargets() compares them in sequence as
    // Face.3, Face.1, Face.5.
    connection->AddConnector(ShownBolt()->AddConnector(Face("Face.3"), nullptr), "First");
    connection->AddConnector(ShownBolt()->AddConnector(Face("Face.1"), nullptr), "Second");
    connection->AddConnector(VirtualConnector("Face.5"), "Third");

    KIVUnicodeString representation;
    KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
    Must(Link()->SetGeometryValue(ShownBolt(), representation, Face("Face.2")));
    // "Top" does not name a face itself but leads on to the publication "Seat" of the pump, so
    // finding its target takes more than one step. It has to end at Face.3 of the bolt.
    EXPECT_EQ(Publisher(line.Root())->Publish("Top", PrdFindPublication(ShownPump(), "Seat")), 1);

    // The path runs from the bracket's component in the line to the bolt, and both inputs are
    // created along it.
    KIVListPtrIUnknown path{context.GetComponent(), ShownBolt().GetComponent()};
    KIVBaseUnknown_var input;
    // Both inputs start on the publication "Tip". After the loop, input holds the second one,
    // which is then redirected to a virtual connector on Face.6, while the first stays on Face.4.
    for (int count = 0; count < 2; ++count) {
      Must(KIVIContextualLinkManager_var(bracket.Root())
               ->CreateInput(&path, Published(ShownBolt(), "Tip"), input.Out()));
    }
    Must(KIVIPrdContextInput_var(input)->SetObject(VirtualConnector("Face.6")));
    Reopen();
  }

  void Reopen() {
    line.Save(folder);
    // The setting is written as true or false on each call, so a trip does not depend on what an
    // earlier one left. It comes before the line is opened, so that the documents are read under
    // it.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(GetParam().way == Trip::kWorkMode);
    line.Reopen(folder);
    if (GetParam().way == Trip::kWorkMode) Switch(line.Root(), "EditMode");
  }

  void Switch(const KIVIProduct_var& product, const char* mode) {
    application.Do([&] { Must(KIVPrdWorkModeServices::ChangeWorkMode(mode, product)); });
  }

  KIVIProduct_var Component() const {
    // The first six characters, "Unit.1", give way to the current name of the unit. After
    // RenameUnit(), "Unit.1/Pump.1" is looked up as "Main/Pump.1". A component in a Trip therefore
    // has to begin with "Unit.1".
    return line.Find(std::string(GetParam().component).replace(0, 6, unitName));
  }
  KIVDocument* DocumentThatLeaves() const {
    return KIVILinkableObject_var(Component()->GetReferenceProduct())->GetDocument();
  }

  /// Renames the unit twice, with an undo between.
  void RenameUnit() {
    // In the first turn unitName is still "Unit.1", so "Spare" is undone and the lookup of
    // "Unit.1" works again in the second turn. By then unitName is "Spare", so "Main" stays. A
    // second call would no longer find "Unit.1".
    for (const char* name : {"Spare", "Main"}) {
      application.Do([&] { Must(KIVIAProduct_var(line.Find("Unit.1"))->SetName(name)); });
      if (unitName == "Unit.1") line.Undo();
      unitName = name;
    }
    boltPath = "Main/Pump.1/Bolt.1";
  }

  void Leave() {
    KIVIProduct_var component = Component();
    KIVDocument* const document = DocumentThatLeaves();
    // The path is copied while the document is still open. ComeBack() needs it for kSession, and
    // the document pointer must not be used once the document is closed.
    m_path = document->StorageName();
    if (GetParam().way == Trip::kWorkMode) return Switch(component, "VisuMode");
    application.Do([&] {
      Must(GetParam().way == Trip::kSession ? KIVDocumentServices::Unload({document})
                                            : KIVPrdLoadServices::Unload(component, nullptr));
    });
  }

  // Needs a Leave() before it. The component is looked up afresh, so this also works when the unit
  // was renamed in between.
  void ComeBack() {
    KIVIProduct_var component = Component();
    if (GetParam().way == Trip::kWorkMode) return Switch(component, "EditMode");
    KIVDocument* document = nullptr;
    application.Do([&] {
      Must(GetParam().way == Trip::kSession ? KIVDocumentServices::Open(m_path, document)
                                            : KIVPrdLoadServices::Load(component));
    });
  }

  KIVIProduct_var ShownBolt() const { return line.Find(boltPath); }
  KIVIPrdDiscipline_var Discipline() const {
    return line.Root()->GetDiscipline("ASMGEOMETRY", true);
  }
  // Gives null when no member has the name. The accessors built on it search anew each time,
  // because objects kept from before a Reopen() belong to a closed document.
  KIVISpecObject_var Member(const char* name) const {
    for (const KIVISpecObject_var member : line.Container()->ListMembersHere("KIVISpecObject")) {
      if (member->GetName() == name) return member;
    }
    return nullptr;
  }
  KIVIPrdLink_var Link() const { return Member("Link"); }
  KIV_var<CountingConstraint> Constraint() const { return KIVICstChanged_var(Member("Contact")); }
  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(Box(), name);
  }
  KIVIConnector_var VirtualConnector(const char* face) const {
    KIVIConnector_var connector;
    Must(KIVIPrdVConnectors_var(ShownBolt())->RetrieveConnector(connector.Out(), Face(face), 4));
    return connector;
  }
  KIVISpecObject_var Box() const { return KIVShapeServices::ListShapes(bolt.Document())[1]; }

  void Move(const char* face) {
    // Nine coordinates make the three corners of a triangle. m_shift starts at 1, so the first
    // call puts the first corner at x = 2 and the next at x = 3: each call is a real change, even
    // on the same face.
    const double corners[] = {++m_shift, 0, 0, 0, 1, 0, 0, 0, 1};
    application.Do(
        [&] { Must(KIVShapeServices::SetTriangles(KIVISpecObject_var(Face(face)), corners)); });
  }

  // Follows each kind of pointer to its end and compares it with the face and the bolt expected
  // there. It looks up the bolt through boltPath, so a test that renames something on that path
  // must update boltPath first.
  void ExpectAllTargets() const {
    KIVListValKIVBaseUnknown_var* connections = nullptr;
    Must(Discipline()->ListConnections(connections, nullptr));
    Texts joined;
    for (const KIVBaseUnknown_var& connector :
         TakeList(KIVIConnection_var(TakeList(connections)[1])->ListConnectors(nullptr))) {
      joined.push_back(Describe(connector));
    }
    EXPECT_THAT(joined, ElementsAre("Face.3 of Bolt.1", "Face.1 of Bolt.1", "Face.5 of Bolt.1"));
    EXPECT_EQ(Describe(Published(line.Root(), "Top")), "Face.3 of Bolt.1");

    KIVILinkableObject_var face;
    KIVIProduct_var product;
    EXPECT_EQ(Link()->Resolve(face.Out(), product.Out(), 0), S_OK);
    // Both sides are compared with objects looked up just now, so a link that still answered with
    // objects of the closed document would fail here.
    EXPECT_TRUE(face == Face("Face.2") && product == ShownBolt());

    KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
    (void)bracket.Root()->GetObjectsFromContext(1, list);
    Texts used;
    for (const KIVIPrdContextInput_var input : inputs) {
      // Declared inside the loop so that a failed GetObject() cannot pass off the target of the
      // previous input as its own. The ignored result shows up in the comparison below.
      KIVBaseUnknown_var target;
      (void)input->GetObject(target.Out());
      used.push_back(Describe(target));
    }
    EXPECT_THAT(used, ElementsAre("Face.4 of Bolt.1", "Face.6 of Bolt.1"));
  }

  Texts Changed() const {
    Texts names;
    for (const TestDocument* each :
         std::initializer_list<const TestDocument*>{&line, &unit, &pump, &bolt, &bracket}) {
      // A document that is closed at the moment gives null here and is skipped.
      if (each->Document() && each->Document()->GetDirty()) names.push_back(NameOf(each->Root()));
    }
    return names;
  }

  const TestPart bracket{"Bracket"};
  // Lookups start from these two names. They have to follow each rename that touches them, as in
  // RenameUnit().
  std::string unitName = "Unit.1", boltPath = "Unit.1/Pump.1/Bolt.1";

 private:
  KIVUnicodeString m_path;
  double m_shift = 1;
};

TEST_P(RoundTrip, FindsEveryTargetAgainAndChangesNoDocument) {
  ExpectAllTargets();
  for (int round = 0; round < 3; ++round) {
    SCOPED_TRACE(round);
    Leave();
    // Proves that something really left. Without it a Leave() without effect would let the rest
    // pass, so the test stops here instead of going on.
    ASSERT_THAT(line.Dump(), testing::HasSubstr("unresolved"));
    ComeBack();
    ExpectAllTargets();
    // Finding the targets again must not mark a document as modified, or the user would be asked
    // to save without having changed anything.
    EXPECT_THAT(Changed(), IsEmpty());
  }
}

TEST_P(RoundTrip, ASaveInBetweenLosesNothing) {
  Leave();
  // Changes the line while some of its targets are away, so the save that follows has to write
  // pointers it cannot resolve at that moment.
  application.Do([&] { line.Add(line.Root(), "Frame"); });
  Reopen();
  ExpectAllTargets();
}

// No connection is asked for its target between the return of the documents and the changes.
TEST_P(RoundTrip, ChangesAreHeardAfterwards) {
  for (int round = 0; round < 2; ++round) {
    Leave();
    ComeBack();
  }
  // Do not call ExpectAllTargets() before the moves: it asks the connectors for their targets, and
  // the test would no longer show that changes are heard without that.
  const KIVISpecObject_var instance(pump.Find("Bolt.1"));
  EXPECT_TRUE(instance->IsUpToDate());
  for (const char* face : {"Face.3", "Face.1"}) {
    SCOPED_TRACE(face);
    Constraint()->changes = 0;
    Move(face);
    // Two rounds have gone by, so a subscription added on each return without dropping the old one
    // would count 2 here.
    EXPECT_EQ(Constraint()->changes, 1);
  }
  KIVISpecObject_var(bolt.Root())->SetUpToDate(0);
  EXPECT_FALSE(instance->IsUpToDate());
}

TEST_P(RoundTrip, RenamesAreFollowedAfterwards) {
  Leave();
  ComeBack();
  application.Do([&] {
    Must(KIVIPrdHandleImpactsOnInstance_var(unit.Find("Pump.1"))->RenameInstance("Other"));
    Publisher(bolt.Root())->RenamePublication("Head", "Cap");
    Publisher(bolt.Root())->RenamePublication("Tip", "End");
    Publisher(pump.Root())->RenamePublication("Seat", "Base");
  });
  // Only boltPath is adapted. Component() would still look for "Pump.1", so Leave() and ComeBack()
  // cannot be used after this for a trip whose component lies below the unit.
  boltPath = "Unit.1/Other/Bolt.1";
  Reopen();
  ExpectAllTargets();
}

TEST_P(RoundTrip, RenamesAreFollowedMeanwhile) {
  Leave();
  RenameUnit();
  ComeBack();
  // Checked twice: first on the pointers as they were repaired in memory, then on what was saved
  // and read again.
  ExpectAllTargets();
  Reopen();
  ExpectAllTargets();
}

TEST_P(RoundTrip, RenamesAreFollowedWhileTheFileIsMissing) {
  const std::string file = DocumentThatLeaves()->StorageName().ConvertToChar();
  std::filesystem::rename(file, file + ".away");
  // Calls the line directly because the fixture's Reopen() saves first and, for kWorkMode,
  // switches the whole line. Here just the bracket is switched to "EditMode", so that its inputs
  // are there when the unit is renamed.
  line.Reopen(folder);
  if (GetParam().way == Trip::kWorkMode) Switch(line.Find("Bracket.1"), "EditMode");
  RenameUnit();
  line.Save(folder);
  // The file returns only after the rename has been saved without it, and before Reopen() reads
  // the folder again.
  std::filesystem::rename(file + ".away", file);
  Reopen();
  ExpectAllTargets();
}

TEST_P(RoundTrip, RenamesAreFollowedWhileAComponentOnTheWayIsInactive) {
  // The pump lies between the unit and the bolt, so the pointers pass through an inactive
  // component while the unit is renamed. It is found from the unit's own document, where the
  // unit's new name plays no part.
  Must(KIVIPrdGhost_var(unit.Find("Pump.1"))->Deactivate());
  Reopen();
  RenameUnit();
  Must(KIVIPrdGhost_var(unit.Find("Pump.1"))->Activate());
  Reopen();
  ExpectAllTargets();
}

TEST_P(RoundTrip, TheActivationParameterTakesTheConstraintAlongAfterwards) {
  Leave();
  ComeBack();
  KIVICkeParm_var parameter;
  Must(KIVPrdGhostServices::GetComponentActivationParm(pump.Find("Bolt.1"), parameter));
  // Off comes first, since both start active and switching on would show nothing.
  for (const bool isActive : {false, true}) {
    application.Do([&] { Must(parameter->Valuate(int(isActive))); });
    EXPECT_EQ(KIVIPrdGhost_var(ShownBolt())->IsActiveInStructure(), isActive);
    EXPECT_EQ(Constraint()->IsActive(), isActive);
  }
  ExpectAllTargets();
}

TEST_P(RoundTrip, UndoOfTheActivationParameterBringsTheConstraintBackToo) {
  // The second turn adds the attribute "Active", so undo is tried for a state kept in the object's
  // attributes as well as for one kept in a plain field.
  for (const bool isStored : {false, true}) {
    SCOPED_TRACE(isStored ? "a constraint that stores its state" : "one that does not");
    if (isStored) {
      Member("Contact")->AddAttribute("Active", tk_boolean, KIVAttrIn);
      // Sets the new attribute explicitly, so the turn starts active whatever value the attribute
      // was created with.
      Must(Constraint()->Activate());
    }
    Leave();
    ComeBack();
    const auto expectBoth = [&](bool isActive) {
      EXPECT_EQ(KIVIPrdGhost_var(ShownBolt())->IsActiveInStructure(), isActive);
      EXPECT_EQ(Constraint()->IsActive(), isActive);
    };
    KIVICkeParm_var parameter;
    // Fetched after ComeBack(), since a parameter taken earlier could belong to the document that
    // was closed.
    Must(KIVPrdGhostServices::GetComponentActivationParm(pump.Find("Bolt.1"), parameter));
    application.Do([&] { Must(parameter->Valuate(0)); });
    expectBoth(false);
    line.Undo();
    expectBoth(true);
    ExpectAllTargets();
    line.Redo();
    expectBoth(false);

    // Two steps are now on the stack, off and on. The first undo takes back "on" and leaves both
    // off, the second takes back "off" and leaves both active.
    application.Do([&] { Must(parameter->Valuate(1)); });
    line.Undo();
    expectBoth(false);
    line.Undo();
    expectBoth(true);
    Constraint()->changes = 0;
    Move("Face.3");
    EXPECT_EQ(Constraint()->changes, 1);

    // Undo has to restore the state the constraint had before, not simply switch it on: it was
    // already off when the component was switched off, so it must stay off.
    Must(Constraint()->Deactivate());
    application.Do([&] { Must(parameter->Valuate(0)); });
    line.Undo();
    EXPECT_FALSE(Constraint()->IsActive()) << "it had been switched off for itself";
    // Back to active and saved, because the next turn expects to start from there and closes
    // documents again.
    Must(Constraint()->Activate());
    line.Save(folder);
  }
}

TEST_P(RoundTrip, IsNoStepOfUndo) {
  Leave();
  EXPECT_EQ(line.Document()->Undo(), S_FALSE);
  ComeBack();
  EXPECT_EQ(line.Document()->Undo(), S_FALSE);
}

TEST_P(RoundTrip, AChangeInTheSameCommandAsTheReturnIsStillUndone) {
  if (GetParam().way != Trip::kWorkMode) return;  // A load empties the undo stack.
  Leave();
  application.Do([&] {
    // Called directly and not through Switch(), which would open a command of its own. The return
    // and the rename have to share one command.
    Must(KIVPrdWorkModeServices::ChangeWorkMode("EditMode", line.Root()));
    Must(Member("Contact")->SetName("Renamed"));
  });
  line.Undo();
  // The member is found under its old name again only if the rename was undone.
  EXPECT_TRUE(Member("Contact"));
  ExpectAllTargets();
}

// An object that still held a closed document would keep its memory from being used again.
TEST_P(RoundTrip, DoesNotPileUpClosedDocuments) {
  if (GetParam().way == Trip::kSession) return;  // Who opens a document may keep its address.
  std::set<const KIVDocument*> documents;
  std::size_t early = 0;
  for (int round = 1; round <= 8; ++round) {
    Leave();
    ComeBack();
    // The pointers serve only as numbers to compare. Most may belong to closed documents and must
    // not be dereferenced.
    documents.insert(bolt.Document());
    // The first rounds may use a few addresses before they repeat. After that the set must stop
    // growing: if no address were ever reused, it would hold 3 here and 8 at the end.
    if (round == 3) early = documents.size();
  }
  EXPECT_EQ(documents.size(), early);
}

TEST(ShapeDocument, ThatComesBackIsWatchedAgain) {
  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const KIVUnicodeString path = folder.File("Frame.KIVShape");
  KIVDocument* document = NewShapeDocument(path);
  // Looked up again after the document is reopened, because this object belongs to the document
  // that gets closed.
  KIVISpecObject_var box = KIVShapeServices::ListShapes(document)[1];
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  KIVILinkableObject_var shape(document);
  Must(KIVIProductRep_var(frame->GetReferenceProduct())->AddShape(shape, "", "", "", /*force=*/1));

  const KIVISpecObject_var contact =
      KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat").Instanciate("", line.Container());
  const KIVIPrdDiscipline_var discipline = line.Root()->GetDiscipline("ASMGEOMETRY", true);
  discipline->CreateConnection("Joint", contact, nullptr)
      ->AddConnector(frame->AddConnector(KIVShapeServices::FindElement(box, "Face.3"), nullptr),
                     "First");
  // The shape is closed and opened again from its path, so it has to be in the file first.
  line.Save(folder);
  Must(KIVDocumentServices::Unload({document}));
  Must(KIVDocumentServices::Open(path, document));

  const KIV_var<CountingConstraint> constraint = KIVICstChanged_var(contact);
  constraint->changes = 0;
  box = KIVShapeServices::ListShapes(document)[1];
  const double corners[] = {2, 0, 0, 0, 1, 0, 0, 0, 1};
  const KIVISpecObject_var face(KIVShapeServices::FindElement(box, "Face.3"));
  application.Do([&] { Must(KIVShapeServices::SetTriangles(face, corners)); });
  // The constraint stayed open with the line and nobody asked its connector for a target, so the
  // count shows that the reopened shape is watched again by itself.
  EXPECT_EQ(constraint->changes, 1);
}

// The names become part of the test names, so they must be unique and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(
    Loading, RoundTrip,
    testing::Values(Trip{"Part", "Unit.1/Pump.1/Bolt.1", Trip::kLoadServices},
                    Trip{"SubAssembly", "Unit.1", Trip::kLoadServices},
                    Trip{"PartByTheSession", "Unit.1/Pump.1/Bolt.1", Trip::kSession},
                    Trip{"SubAssemblyByTheSession", "Unit.1/Pump.1", Trip::kSession},
                    Trip{"WorkMode", "Unit.1", Trip::kWorkMode}),
    [](const auto& trip) { return trip.param.name; });

}  // namespace
