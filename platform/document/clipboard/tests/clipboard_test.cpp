/*
 * Drives the clipboard commands on small documents and checks the resulting features, references,
 * errors and undo steps. Nodes get an adapter of their own, which puts pasted copies among their
 * parts. The tests steer it through rules kept in the session state, where it also logs the
 * command type at each removal. The fixture builds one source tree and an almost empty receiver,
 * so counts and positions can be given as plain numbers.
 */
#include "platform/command/KIVApplication.h"
#include "platform/document/clipboard/ImplementationCCP_SPEC.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVISelectionPaths.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/document/clipboard/ObjectCCP_SPEC.h"
#include "platform/document/file/KIVDocumentDump.h"
#include "platform/document/tests/DocumentTest.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/NewProcess.h"

using Objects = KIVListValKIVBaseUnknown_var;

struct PasteRules {
  bool takesNothing = false;
  // Takes effect just when Update gets targets.
  bool throwsInUpdate = false;
  // The command type at each call of Remove, in call order.
  std::vector<int> removalTypes;
};

/// An application's adapter: a node takes what is pasted onto it among its parts.
class NodeCCP final : public ObjectCCP_SPEC {
  KIV_CLASS(NodeCCP)

 public:
  Objects Paste(Objects& objects, Objects* targets, const KIVFormat* format) override {
    EXPECT_TRUE((*targets)[1]->IsAKindOf("KIVPathElement"));
    // An empty result makes the command fail with E_FAIL, although nothing was thrown.
    if (KIVSessionState<PasteRules>().takesNothing) return {};
    const KIVISpecAttrAccess_var access(this);
    // The base class returns the copies without a father. Parts below a copied father have their
    // place already and must not be appended here.
    const Objects pasted = ObjectCCP_SPEC::Paste(objects, targets, format);
    for (const KIVBaseUnknown_var& copy : pasted) {
      EXPECT_EQ(access->AppendSpecObject(access->GetAttrKey("Parts"), copy), S_OK);
    }
    return pasted;
  }

  int Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
             Objects* targets) override {
    if (targets && KIVSessionState<PasteRules>().throwsInUpdate)
      KIVError("Refused", "Test").raise();
    return ObjectCCP_SPEC::Update(associations, format, targets);
  }

  int Remove(Objects& objects, const KIVFormat* format) override {
    // Noted before the removal, while the scope of the command still sets the type.
    KIVSessionState<PasteRules>().removalTypes.push_back(KIVCCP_Actor::GetCCPType());
    return ObjectCCP_SPEC::Remove(objects, format);
  }
};
KIV_DEFINE_CLASS(NodeCCP, ObjectCCP_SPEC, KIVCodeExtension, "Node")
KIV_TIE(KIVICutAndPastable, NodeCCP)

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class Clipboard : public DocumentTest {
 protected:
  static void SetPartner(KIVISpecObject* node, KIVISpecObject* partner) {
    ASSERT_EQ(KIVISpecAttrAccess_var(node)->SetSpecObject(Key("Partner"), partner), S_OK);
  }

  static KIVISpecObject_var PartnerOf(KIVISpecObject* node) {
    return KIVISpecAttrAccess_var(node)->GetSpecObject(Key("Partner"));
  }

  static Objects Paste(KIVBaseUnknown* target) {
    Objects pasted;
    EXPECT_EQ(KIVSpecClipboard::Paste(target, "", pasted), S_OK);
    return pasted;
  }

  static int CountIn(KIVDocument* document) {
    return ContainerOf(document)->ListMembersHere("KIVISpecObject").Size();
  }

  // Declared in the order of need: each member uses those above it. Part 1 of the group is left
  // and part 2 is right. The receiver starts with its root alone, so CountIn gives 1.
  KIVDocument* const source = New("Source");
  KIVDocument* const receiver = New("Receiver");
  const KIVISpecObject_var group = AddNode(RootOf(source), "group");
  const KIVISpecObject_var left = AddNode(group, "left");
  const KIVISpecObject_var right = AddNode(group, "right");
};

TEST_F(Clipboard, PointersInsideACopyFollowItAndOthersStay) {
  // One pointer stays inside the copied group, the other leads out of it to the root.
  SetPartner(left, right);
  SetPartner(right, RootOf(source));
  SetText(left, "as copied");
  const auto paths = KIVInstantiate<KIVISelectionPaths>("KIVSelectionPaths");
  ASSERT_EQ(KIVSpecClipboard::Copy({left, paths->MakePath(group)}), S_OK);  // one below the other
  // The copies were made during Copy, so this later change must not show up in the paste.
  SetText(left, "changed since");

  for (int time = 1; time <= 2; ++time) {
    const Objects pasted = Paste(RootOf(receiver));
    // Left was selected too, but it lies below the group, so each paste adds one part to the root.
    ASSERT_THAT(pasted, ElementsAre(PartOf(RootOf(receiver), time)));
    const KIVISpecObject_var copy = pasted[1];
    EXPECT_EQ(copy->GetName(), "group");
    EXPECT_EQ(TextOf(PartOf(copy, 1)), "as copied");
    EXPECT_EQ(PartnerOf(PartOf(copy, 1)), PartOf(copy, 2));
    EXPECT_EQ(PartnerOf(PartOf(copy, 2)), RootOf(source));
    // The root and three features per paste: 4 after the first, 7 after the second.
    EXPECT_EQ(CountIn(receiver), 1 + 3 * time);
  }
  // The partner of the copied right part is still the root of the source, which keeps this one
  // link between the documents.
  EXPECT_THAT(NamesOf(receiver->IsPointingAt()), ElementsAre("Source"));
  EXPECT_THAT(InSession(), ElementsAre("Source", "Receiver"));

  SaveAs(receiver, "Receiver");
  EXPECT_TRUE(InNewProcess([&] {
    const KIVISpecObject_var copy = PartOf(RootOf(Open("Receiver")));
    EXPECT_EQ(PartnerOf(PartOf(copy, 1)), PartOf(copy, 2));
    EXPECT_EQ(PartnerOf(PartOf(copy, 2))->GetName(), "Source");
    EXPECT_THAT(TakeErrors(), IsEmpty());
  }));
}

TEST_F(Clipboard, AnInstanceFollowsItsReferenceOnlyWhenThatIsCopiedToo) {
  const KIVISpecObject_var instance = group->Instanciate("instance", nullptr);
  SetText(PartOf(instance, 2), "own value of a copy");
  // The instance comes before its reference in the second selection, so its copy can be joined to
  // the copied group only once both exist.
  for (const Objects& selection : {Objects{instance}, Objects{instance, group}}) {
    ASSERT_EQ(KIVSpecClipboard::Copy(selection), S_OK);
    const Objects pasted = Paste(ContainerOf(receiver));
    ASSERT_EQ(pasted.Size(), selection.Size());
    const KIVISpecObject_var copy = pasted[1];
    // With one pasted object the group was not copied and stays the reference; with two, the
    // second is its copy.
    const KIVISpecObject_var reference = pasted.Size() == 1 ? group : KIVISpecObject_var(pasted[2]);
    EXPECT_EQ(copy->GetReference(), reference);
    EXPECT_EQ(PartOf(copy, 2)->GetReference(), PartOf(reference, 2));
    EXPECT_EQ(TextOf(PartOf(copy, 2)), "own value of a copy");
    // The copied parts are matched with those that the reference gives the copy. Unmatched, they
    // would turn up as additional parts.
    EXPECT_FALSE(PartOf(copy, 3));
  }
}

TEST_F(Clipboard, ItsContentOutlivesTheSourceAndKeepsNoDocumentOpen) {
  KIVDocument* const used = New("Used");
  const KIVISpecObject_var instance = Use(source, used);
  SaveAs(source, "Source");
  // Cuts a plain feature and an instance from another document, so that the paste has to manage
  // without both documents.
  ASSERT_EQ(KIVSpecClipboard::Cut({group, instance}), S_OK);
  EXPECT_TRUE(group->IsNull() && left->IsNull());
  EXPECT_EQ(Services::Remove(source), S_OK);
  EXPECT_EQ(Services::Remove(used), S_OK);

  // The group is deleted by now, so the copy fails before the clipboard is emptied, and the paste
  // below still finds the earlier content.
  EXPECT_EQ(KIVSpecClipboard::Copy({group}), E_FAIL);  // nothing to copy: the content stays
  const Objects pasted = Paste(RootOf(receiver));
  ASSERT_EQ(pasted.Size(), 2);
  EXPECT_EQ(PartOf(KIVISpecObject_var(pasted[1]), 2)->GetName(), "right");
  EXPECT_EQ(KIVISpecObject_var(pasted[2])->GetReference()->GetName(), "Used");

  KIVOpenClipboard();
  Objects none;
  // Any format would do here, but the emptied clipboard holds none.
  EXPECT_EQ(KIVSpecClipboard::Paste(RootOf(receiver), nullptr, none), E_FAIL);
}

TEST_F(Clipboard, EachCommandIsOneStepOfUndo) {
  KIVApplication application("test");
  SetPartner(left, right);
  const std::string before = KIVDumpDocument(source);
  ASSERT_EQ(KIVSpecClipboard::Cut({group}), S_OK);
  const KIVISpecObject_var copy = Paste(RootOf(source))[1];
  const std::string pasted = KIVDumpDocument(source);
  // Emptying the clipboard is no step of its own, and undoing the cut must not need its content.
  KIVOpenClipboard();
  // The part goes with its father, so the log below has a single entry for this command.
  ASSERT_EQ(KIVSpecClipboard::Delete({PartOf(copy, 1), copy}), S_OK);
  EXPECT_THAT(KIVSessionState<PasteRules>().removalTypes, ElementsAre(KIVCCPCut, KIVCCPDelete));
  EXPECT_EQ(CountIn(source), 1);

  // Cut, paste and delete make three steps. A fourth Undo finds nothing and gives S_FALSE.
  for (int step = 0; step < 3; ++step) ASSERT_EQ(source->Undo(), S_OK);
  EXPECT_EQ(source->Undo(), S_FALSE);
  EXPECT_EQ(KIVDumpDocument(source), before);
  // Two steps forward redo the cut and the paste but not the deletion.
  for (int step = 0; step < 2; ++step) ASSERT_EQ(source->Redo(), S_OK);
  EXPECT_EQ(KIVDumpDocument(source), pasted);
}

TEST_F(Clipboard, ARefusedPasteLeavesNothing) {
  ASSERT_EQ(KIVSpecClipboard::Copy({group}), S_OK);
  const struct {
    // Covers a refusal by exception and one by an empty result, each with an application's
    // transaction and without.
    bool hasApplication, throws;
  } cases[] = {{true, true}, {false, true}, {true, false}, {false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    std::optional<KIVApplication> application;
    if (c.hasApplication) application.emplace("test");
    // Exactly one kind of refusal is on: a paste that does not throw takes nothing.
    KIVSessionState<PasteRules>() = {!c.throws, c.throws, {}};
    Objects pasted;
    EXPECT_EQ(LastError(KIVSpecClipboard::Paste(RootOf(receiver), nullptr, pasted)),
              c.throws ? "Refused" : "ClipboardERR_1");
    EXPECT_THAT(pasted, IsEmpty());
    // The copies made before the refusal are gone as well, leaving the root alone.
    EXPECT_EQ(CountIn(receiver), 1);
    EXPECT_FALSE(PartOf(RootOf(receiver)));
    EXPECT_EQ(KIVCCP_Actor::GetCCPType(), KIVCCPNone);
  }
}

TEST_F(Clipboard, MapsWhatAFeatureTellsOfOntoAnInstanceLikeIt) {
  KIVDocument* const outer = New("Outer");
  const KIVISpecObject_var model = PartOf(Use(outer, source));  // a copy of the group
  SetText(model, "own");
  const KIVISpecObject_var instance = InstanciateAs(group, model, "", ContainerOf(receiver));
  ASSERT_TRUE(instance);
  EXPECT_EQ(instance->GetReference(), group);
  EXPECT_EQ(TextOf(instance), "own");

  KIVBaseUnknown_Associations associations;
  // An entry without a counterpart must not block the mapping; it is filled later.
  associations.AddAssociation(PartOf(model, 2), nullptr);
  int mapped = 0;
  // Looking at a part is not enough to have it listed. The 1 is the pair of model and instance
  // alone.
  EXPECT_EQ(KIVSpecMapComponents(model, instance, associations, mapped), 1) << "a look made it";
  KIVSpecCopies::Note(PartOf(model, 2));
  EXPECT_EQ(KIVSpecMapComponents(model, instance, associations, mapped), 2);
  const KIVISpecObject_var askedFor = PartOf(model, 1);
  KIVSpecCopies::Note(askedFor);
  // Still 2, since the pair from the call before is known and just part 1 is new.
  EXPECT_EQ(KIVSpecMapComponents(model, instance, associations, mapped), 2);
  // The order is that of association, not of position: part 2 was noted first. Two entries also
  // show that the empty one was filled, not doubled.
  EXPECT_THAT(associations.GetIsAssociatedTo(),
              ElementsAre(PartOf(instance, 2), PartOf(instance, 1)));
  EXPECT_EQ(associations.WasAssociatedTo(PartOf(instance, 1)), askedFor);
}

}  // namespace
