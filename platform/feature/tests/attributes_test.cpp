/*
 * Checks how features store, inherit, copy and lose attribute values, and how updates mark and
 * stamp them. Attributes, Plugging and Updates are aliases of one fixture, built afresh for each
 * test. The usual path is a write at a reference, such as bolt or pump, and a read through an
 * instance or its copies; pump1.At("children") is at first the copy of bolt1 at
 * Line/Pump.1/Bolt.1. The Updates tests replace the clock, so their times do not depend on the
 * machine.
 */
#include "platform/document/KIVIUnload.h"
#include "platform/feature/KIVICatalogManager.h"
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIExtension.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/tests/Model.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVTime.h"
#include "platform/system/KIVUuid.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Attributes = PumpLine;
using Plugging = PumpLine;
using Updates = PumpLine;

TEST(Catalogs, WithAMistakeAreRefusedWhole) {
  // Each text holds one mistake, such as an unknown parent, a repeated name or a default that is
  // no integer. Several declare A properly before the mistake, and the lookup still finds nothing.
  for (const char* text :
       {"a text", "startup A : Unknown", "startup A\nstartup A", "startup A\n a words",
        "startup A\n a text\n a text", "startup A\n a integer default=x", "startup A\n a text self",
        "startup A\n $a text"}) {
    EXPECT_EQ(KIVDefineCatalog("Wrong.feat", text), E_FAIL) << text;
    EXPECT_FALSE(KIVOsmSUHandler("A", "", "Wrong.feat").RetrieveSU());
  }
}

TEST(Catalogs, ThatShareTheNameOfAStartUpAreToldInTheLog) {
  for (const char* const application : {"Cost.feat", "Sheet.feat"}) {
    EXPECT_EQ(KIVDefineCatalog(application, "startup RESULT\n Value double"), S_OK);
  }
  EXPECT_THAT(KIVGetLog(), Contains(HasSubstr("Sheet.feat shares the start-up RESULT")));
}

TEST(Catalogs, AreReadFromTheDataFolderOnly) {
  const KIVICatalogManager_var manager(ContainerOf(NewDocument("a.KIVProcess")));
  for (const auto& [name, result] : {std::pair{"ProductModel.feat", S_OK},
                                     {"Literals.feat", S_OK},
                                     {"Numbering.feat", S_OK},
                                     {"PDMData.feat", E_FAIL},
                                     {"../data/Literals.feat", E_FAIL}}) {
    KIVBaseUnknown_var catalog;
    EXPECT_EQ(manager->OpenCatalog(name, "", catalog.Out()), result) << name;
  }
  const Node place = StartUp("Place");
  EXPECT_OK(KIVSpecIsAStartUp(place));
  EXPECT_TRUE(place->IsSubTypeOf("Node") && place->IsAKindOf("Node"));
  // Place and Port both take text from Node and share its key. Joint and Assembly declare ports
  // separately, so equal names there mean different keys.
  EXPECT_EQ(place.Key("text"), StartUp("Port").Key("text"));
  EXPECT_EQ(KIVISpecAttrKey_var(KIVBaseUnknown_var(place.Key("text"))).Get(), place.Key("text"));
  EXPECT_NE(StartUp("Joint").Key("ports"), StartUp("Assembly").Key("ports"));
  EXPECT_EQ(place.SetText("text", "no"), E_FAIL);
}

TEST_F(Attributes, AreInheritedUntilWrittenHiddenOrReset) {
  KIVISpecAttrKey* const count = pump.Key("count");
  // The second part tells where the value comes from: S_OK for the instance's own, S_FALSE for an
  // inherited one, E_FAIL for none.
  const auto seen = [&] {
    return std::pair(pump1.Values()->GetInteger(count), pump1.IsLocal("count"));
  };
  EXPECT_EQ(seen(), std::pair(7, S_FALSE));
  EXPECT_OK(pump.Values()->SetInteger(count, 1));
  EXPECT_EQ(seen(), std::pair(1, S_FALSE));
  EXPECT_EQ(pump1.Values()->GetAttrTimeStamp(count), 0);
  EXPECT_OK(pump1.Values()->SetInteger(count, 2));
  EXPECT_EQ(seen(), std::pair(2, S_OK));
  // Unset does not fall back to the reference: it hides the inherited 1 and the count reads 0. The
  // reset that follows lets the 1 through again.
  EXPECT_OK(pump1.Values()->Unset(count));
  EXPECT_EQ(seen(), std::pair(0, E_FAIL));
  EXPECT_OK(KIVSpecReset(pump1, count));
  EXPECT_EQ(seen(), std::pair(1, S_FALSE));

  // At its first write to an inherited list, the instance gets a whole list of its own.
  EXPECT_OK(pump.SetText("texts", "a"));
  EXPECT_OK(pump1.SetText("texts", "b"));
  EXPECT_OK(pump.SetText("texts", "c"));
  EXPECT_EQ(pump1.Values()->GetString(pump.Key("texts"), 2), "b");
  EXPECT_EQ(pump1.Values()->GetString(pump.Key("texts"), 0), "");
}

TEST_F(Attributes, RefusedWritesChangeNothing) {
  const Node removed = line.Add("ports", StartUp("Port"), "removed");
  Do([&] { removed->remove(0); });
  const Node copy = pump1.At("children");
  const KIVISpecAttrAccess_var values = line.Values();
  const std::string before = KIVDumpDocument(lineDocument, KIVDumpDetail::Everything);
  // The calls run in order while the array is filled. Among them, line in its own children or in
  // those of pump1 would close a ring of owners, and plugging pump to pump1 would make it an
  // instance of its own instance.
  const HRESULT results[] = {
      values->SetString(nullptr, "no key"),
      values->SetString(line.Key("count"), "wrong kind"),
      values->SetString(StartUp("Tag").Key("label"), "key of another type"),
      values->SetString(StartUp("Node").Key("path"), "optional, not added"),
      values->SetString(line.Key("texts"), "beyond the end", 2),
      values->InsertSpecObject(line.Key("children"), pump1, 3),
      line.Put("children", line),
      pump1.Put("children", line),
      line.Put("children", bolt1),
      line.Put("children", copy),
      line.Put("one", removed),
      line.Put("one", lineDocument),
      pump1.Values()->InsertSpecObject(line.Key("children"), copy, 2),
      removed.Values()->SetString(line.Key("text"), "removed"),
      KIVSpecObjServices::PlugInstanceToReference(pump, pump1),
  };
  for (const HRESULT& result : results) EXPECT_EQ(result, E_FAIL) << &result - results;
  EXPECT_EQ(KIVDumpDocument(lineDocument, KIVDumpDetail::Everything), before);
}

TEST_F(Attributes, AddedOnesReachInstancesButPropertiesDoNot) {
  ASSERT_TRUE(pump->AddAttribute("role", tk_list, tk_specobject, KIVAttrOut));
  // A second attribute of the same name is refused, even with another type. The optional path is
  // different: adding it hands back the key that Node declares.
  EXPECT_FALSE(pump->AddAttribute("role", tk_string, 0));
  EXPECT_EQ(pump->AddAttribute("path", tk_techno, 0)->GetKey(), StartUp("Node").Key("path"));
  const Node owned = pump.Add("role", StartUp("Note"), "owned");
  EXPECT_THAT(pump1.NamesIn("role"), ElementsAre("owned"));
  EXPECT_EQ(pump1.Values()->GetQuality(pump.Key("role")), KIVAttrOut);
  EXPECT_FALSE(bolt.Key("role") || bolt.Key("path"));
  pump->RemoveAttribute(pump->GetAttribute("role"));
  EXPECT_TRUE(owned->IsNull());
  EXPECT_FALSE(pump1.Key("role"));

  const KIVIProperty_var properties(pump.Get());
  properties->define_property("Checked", 1);
  properties->define_property("Checked", "yes");
  EXPECT_EQ(properties->get_all_properties(), _SEQUENCE_Property({{"Checked", "yes"}}));
  EXPECT_FALSE(KIVIProperty_var(pump1.Get())->is_property_defined("Checked"));
}

TEST_F(Attributes, AnInstanceShowsCopiesThenItsOwnElements) {
  pump1.Add("children", bolt, "Own");
  pump.Add("children", bolt, "Bolt.3");
  // Inserting an element the list already holds moves it: from Bolt.1, Bolt.2, Bolt.3 it is taken
  // out and put back second.
  ASSERT_OK(pump.Values()->InsertSpecObject(pump.Key("children"), bolt1, 2));
  EXPECT_THAT(pump1.NamesIn("children"), ElementsAre("Bolt.2", "Bolt.1", "Bolt.3", "Own"));

  // Removed from one instance, an element stays away until the attribute is synchronized.
  ASSERT_OK(pump1.Values()->RemoveElement(pump.Key("children"), 2));
  EXPECT_THAT(pump1.NamesIn("children"), ElementsAre("Bolt.2", "Bolt.3", "Own"));
  EXPECT_EQ(pump1.Values()->GetPosition(pump.Key("children"), pump1.At("children", 2)), 2);
  EXPECT_EQ(pump2.Size("children"), 3);
  EXPECT_FALSE(pump1->IsSynchronized());
  ASSERT_OK(pump->SynchronizeAllInstances(nullptr));
  EXPECT_THAT(pump1.NamesIn("children"), ElementsAre("Bolt.2", "Bolt.1", "Bolt.3", "Own"));

  // Adopted is an instance of bolt2, which is first in pump since the move above. It takes the
  // place of the copy of bolt2 instead of lengthening the list.
  const Node adopted = pump2.Add("children", bolt2, "Adopted");
  EXPECT_EQ(pump2.At("children", 1), adopted);
  EXPECT_EQ(pump2.Size("children"), 3);

  const Node shared = pump.Add("notes", StartUp("Note"), "shared");
  // A shared list shows the reference's very notes, not copies. The write reports S_OK, yet the
  // note added to the instance is removed at once.
  EXPECT_TRUE(pump1.Add("notes", StartUp("Note"), "discarded")->IsNull());
  EXPECT_THAT(pump1.All("notes"), ElementsAre(shared));
}

TEST_F(Attributes, AnOccurrenceThatHadNothingSeesWhatComesAtAnyLevel) {
  const Node occurrence = pump1.At("children");
  for (const Node& level : {bolt, bolt1, occurrence}) {
    const std::pair<const char*, std::function<void()>> writes[] = {
        {"text", [&] { ASSERT_OK(level.SetText("text", "steel")); }},
        {"ports", [&] { ASSERT_TRUE(level.Add("ports", StartUp("Port"), "port")); }}};
    for (const auto& [attribute, write] : writes) {
      SCOPED_TRACE(level.Path() + " " + attribute);
      // Reading before the write matters: an empty answer that was kept from here would show after
      // it.
      EXPECT_EQ(occurrence.Size(attribute), 0);
      Do(write);
      EXPECT_EQ(occurrence.Size(attribute), 1);
      ASSERT_OK(level.Document()->Undo());
      EXPECT_EQ(occurrence.Size(attribute), 0);
      ASSERT_OK(level.Document()->Redo());
      EXPECT_EQ(occurrence.Size(attribute), 1);
      ASSERT_OK(level.Document()->Undo());
    }
  }
  ASSERT_OK(bolt.SetText("text", "steel"));
  SaveAll();
  // This change stays out of the file, which still holds steel; opening it again therefore brings
  // the size back to 1.
  ASSERT_OK(bolt.Values()->Unset(bolt.Key("text")));
  EXPECT_EQ(occurrence.Size("text"), 0);
  ASSERT_OK(KIVDocumentServices::Remove(boltDocument, /*force=*/1));
  EXPECT_EQ(occurrence.Size("text"), 0);
  ASSERT_TRUE(OpenDocument(PathOf("Bolt")));
  EXPECT_EQ(occurrence.Size("text"), 1);
}

TEST_F(Attributes, PointersAreReaimedUnlessFixedAndKeepTheirPlaceWhenTheTargetGoes) {
  for (const char* name : {"one", "pinned", "many"}) ASSERT_OK(bolt1.Put(name, bolt2));
  ASSERT_OK(bolt1.Put("many", line));
  const Node copy = pump2.At("children");
  // The target lies in the same pump, so the copy's pointer is turned to its sibling in Pump.2.
  // The fixed pointer keeps bolt2 itself, and line, which lies outside pump, stays the target as
  // it is.
  EXPECT_EQ(copy.At("one").Path(), "Line/Pump.2/Bolt.2");
  EXPECT_EQ(copy.At("pinned"), bolt2);
  EXPECT_EQ(copy.At("many", 2), line);

  Do([&] { bolt2->remove(0); });
  EXPECT_EQ(copy.Size("one"), 0);
  // A lost target leaves a gap in the list, so Line is still second; RemoveDeadValues closes the
  // gap and returns how many entries it took out.
  EXPECT_THAT(bolt1.NamesIn("many"), ElementsAre("-", "Line"));
  Do([&] { EXPECT_EQ(bolt1.Values()->RemoveDeadValues(bolt1.Key("many")), 1); });
  // The first Undo brings the gap back, the second the removed bolt.
  ASSERT_OK(pumpDocument->Undo());
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_THAT(copy.NamesIn("many"), ElementsAre("Bolt.2", "Line"));

  // pump2 lands at positions 20 and 40 (i = 19 and 39). The search finds the first of them, and
  // Line is named once for both pointers.
  for (int i = 0; i < 40; ++i) ASSERT_OK(line.Put("many", i % 20 == 19 ? pump2 : pump1));
  EXPECT_EQ(line.Values()->GetPosition(line.Key("many"), pump2), 20);
  EXPECT_THAT(pump2.Pointing("many"), ElementsAre("Line"));
}

TEST_F(Attributes, AFeatureThatHoldsItselfOwnsWhatItShowed) {
  ASSERT_OK(pump.SetText("text", "inherited"));
  ASSERT_OK(bolt1.Put("one", bolt2.At("places")));
  SetPlace(bolt2, 5);
  const Node derived = pump->Instanciate("Derived", ContainerOf(lineDocument));
  // From here derived no longer depends on pump: it is its own start-up, and what it showed by
  // inheritance becomes its own, so it survives the removal of pump.
  ASSERT_OK(derived.Put("self", derived));
  pump->remove(0);

  EXPECT_EQ(Node(derived->GetStartUp()), derived);
  EXPECT_EQ(derived.Text("text"), "inherited");
  EXPECT_THAT(PathsOf(KIVSpecListInstances(bolt)), ElementsAre("Derived/Bolt.1", "Derived/Bolt.2"));
  EXPECT_EQ(derived.At("children").At("one").Path(), "Derived/Bolt.2/place");
  EXPECT_EQ(PlaceOf(derived.At("children", 2)), 5);
}

TEST_F(Attributes, ACloneTakesTheValuesOfItsCopiesAlong) {
  SetPlace(pump1, 1);
  SetPlace(bolt2, 2);
  SetPlace(pump1.At("children"), 3);
  const Node same = KIVSpecClone(pump1, nullptr, nullptr);
  EXPECT_EQ(Node(same->GetReference()), pump);
  EXPECT_EQ(PlaceOf(same.At("children")), 3);
  EXPECT_EQ(PlaceOf(KIVSpecClone(pump1, bolt, nullptr)), 1);
  // This copy stores no place itself and shows the 2 of bolt2. The new reference is bolt, so the
  // clone must bring the 2 along.
  EXPECT_EQ(PlaceOf(KIVSpecClone(pump1.At("children", 2), bolt, nullptr)), 2);

  std::unordered_map<KIVISpecObject_var, KIVISpecObject_var> clones;
  const Node reference = KIVSpecClone(pump, nullptr, ContainerOf(lineDocument),
                                      [&](auto* from, auto* to) { clones[from] = to; });
  EXPECT_EQ(reference.At("self"), reference);
  // The map pairs the elements of pump with those of its clone. Through it the 3 stored for the
  // copy of bolt1 ends up under the element cloned from bolt1.
  ASSERT_OK(KIVSpecRebase(same, reference, [&](auto* element) { return clones[element]; }));
  EXPECT_EQ(Node(same.At("children")->GetReference()), reference.At("children"));
  EXPECT_EQ(PlaceOf(same), 1);
  EXPECT_EQ(PlaceOf(same.At("children")), 3);

  // A clone takes along what each assembly above the part has stored for it, also while the part is
  // not loaded.
  const Node plant = NewAssembly(lineDocument, "Plant"), site = NewAssembly(lineDocument, "Site");
  const Node line1 = plant.Add("children", line, "Line.1");
  site.Add("children", plant, "Plant.1");
  const auto shown = [](const Node& site) { return site.At("children").At("children"); };
  for (const char* name : {"inlet", "outlet"}) {
    const Node port = bolt.Add("ports", StartUp("Port"), name);
    ASSERT_OK(pump1.At("children").At("ports", bolt.Size("ports")).SetText("text", "in Line"));
  }
  ASSERT_OK(pump1.At("children").At("ports", 2).Put("one", pump));
  // Two levels now hold a text for the outlet, Line and Site. The upper one must win below, while
  // the pointer set in Line is still carried over.
  ASSERT_OK(shown(site).At("children").At("children").At("ports", 2).SetText("text", "in Site"));
  SaveAll();
  for (KIVDocument* document : {lineDocument, boltDocument}) {
    ASSERT_OK(KIVIUnload_var(document)->Unload());
  }
  const Node reopened = Member(OpenDocument(PathOf("Line")), "Site");
  // Bolt is not loaded at this point; the stored values have to wait in the clone until its
  // document is opened again.
  const Node clone = KIVSpecClone(shown(reopened).At("children"), pump, nullptr);
  OpenDocument(PathOf("Bolt"));
  EXPECT_EQ(clone.At("children").At("ports", 1).Text("text"), "in Line");
  EXPECT_EQ(clone.At("children").At("ports", 2).Text("text"), "in Site");
  EXPECT_EQ(clone.At("children").At("ports", 2).At("one"), pump);
}

TEST_F(Attributes, AnExtensionAnswersForItsBaseAndGoesWithIt) {
  const KIVIExtendable_var extendable(bolt1.Get());
  EXPECT_EQ(extendable->ActivateExtension("`Tag`@`Nodes.feat`", "Tags", 0), E_FAIL);
  EXPECT_EQ(extendable->ActivateExtension("`Tag`@`Other.feat`", "Tags", 1), E_FAIL);
  ASSERT_OK(extendable->ActivateExtension("`Tag`@`Nodes.feat`", "Tags", 1));
  KIVIExtension_var extension;
  ASSERT_OK(extendable->QueryTopExtension(IID_KIVIExtension, extension.OutVoid()));
  const Node tag = extension;
  EXPECT_EQ(tag->GetFeatContainer(), KIVGetApplicativeContainer(pumpDocument, "Tags"));
  EXPECT_OK(tag.SetText("label", "own"));
  // Tag has no text attribute, so the write goes to bolt1. The names listed still count label
  // alone.
  EXPECT_OK(tag.SetText("text", "through"));
  EXPECT_EQ(bolt1.Text("text"), "through");
  EXPECT_EQ(std::unique_ptr<KIVListValKIVUnicodeString>(tag.Values()->ListAttrNames())->Size(), 1);

  const Node copy = pump2.At("children");
  // From here extension holds the one of the copy in Pump.2, and tag still the one of bolt1.
  // Removing bolt1 takes both.
  ASSERT_OK(
      KIVIExtendable_var(copy.Get())->QueryTopExtension(IID_KIVIExtension, extension.OutVoid()));
  EXPECT_EQ(Node(extension->GetExtendedFeature()), copy);
  EXPECT_EQ(Node(extension).Text("label"), "own");
  bolt1->remove(0);
  EXPECT_TRUE(tag->IsNull() && extension->IsNull());
}

TEST_F(Attributes, TheUuidOfACopyDoesNotDependOnItsBeingStored) {
  const auto uuidOf = [](const Node& node) {
    KIVUuid uuid;
    EXPECT_OK(KIVIUuid_var(node.Get())->GetUuid(uuid));
    return uuid;
  };
  const KIVUuid before = uuidOf(pump1.At("children"));
  SetPlace(pump1.At("children"), 1);
  EXPECT_EQ(uuidOf(pump1.At("children")), before);
  EXPECT_NE(uuidOf(pump2.At("children")), before);
}

TEST_F(Attributes, DescendantsAreWhatAFeatureOwnsEvenWhenItLiesWithinItself) {
  const KIVIDescendants_var descendants(pump.Get());
  descendants->InsertChild(pump->Instanciate("Again", nullptr), 2);
  EXPECT_THAT(pump.NamesIn("children"), ElementsAre("Bolt.1", "Again", "Bolt.2"));
  descendants->RemoveChild(bolt1.Get());
  // Positions run on across attributes: Again and Bolt.2 are 1 and 2, the place comes next.
  EXPECT_EQ(descendants->GetChildPosition(pump.At("places").Get()), 3);
  KIVListValKIVISpecObject_var all;
  descendants->GetAllChildren("KIVISpecObject", all);
  // Again shows copies of pump's children, and Again is one of them. The walk takes in that copy,
  // then goes on to Bolt.2 instead of a further Again, so it ends.
  EXPECT_EQ(Node(all[2]).Path(), "Pump/Again/Again");
  EXPECT_EQ(Node(all[3]).Path(), "Pump/Again/Bolt.2");
}

TEST_F(Attributes, InstancesMayComeAndGoDuringAWalk) {
  const std::unique_ptr<KIVSpecIterator> walk(KIVSpecListInstances(bolt));
  KIVBaseUnknown_var next;
  ASSERT_OK(walk->Next(next));
  // Both bolts go after the first step. The walk passes over the one it has not reached and finds
  // Late, added meanwhile.
  bolt1->remove(0);
  bolt2->remove(0);
  const Node late = pump.Add("children", bolt, "Late");
  ASSERT_OK(walk->Next(next));
  EXPECT_EQ(Node(next), late);
  EXPECT_EQ(walk->Next(next), E_FAIL);
  pump.Add("children", bolt, "TooLate");
  EXPECT_EQ(walk->Next(next), E_FAIL);
}

TEST_F(Plugging, KeepsTheOldElementsUntilTheyAreSynchronized) {
  const Node other = NewAssembly(pumpDocument, "Other");
  const Node first = other.Add("children", bolt, "First");
  const Node second = other.Add("children", bolt, "Second");
  SetPlace(pump1, 1);
  const Node kept = pump1.At("children", 1);
  const Node dropped = pump1.At("children", 2);
  ASSERT_OK(kept.SetText("text", "mine"));
  SetPlace(kept, 2);
  pump1.Add("children", bolt, "Own");

  Do([&] {
    ASSERT_OK(KIVSpecObjServices::PlugInstanceToReference(pump1, other));
    EXPECT_THAT(pump1.NamesIn("children"), ElementsAre("Bolt.1", "Bolt.2", "Own"));
    EXPECT_NE(KIVSpecIsObjectSynchronised(pump1), 0);
    // Tying kept to second makes it the copy of Second, so it survives and moves to position 2.
    // dropped has no counterpart in other and is removed; First comes as a new copy.
    ASSERT_OK(KIVSpecObjServices::PlugInstanceToReference(kept, second));
    ASSERT_OK(other.Values()->NotifyListChange(nullptr));
  });
  EXPECT_THAT(pump1.NamesIn("children"), ElementsAre("First", "Second", "Own"));
  EXPECT_EQ(pump1.At("children", 2), kept);
  EXPECT_EQ(kept.Text("text"), "mine");
  EXPECT_EQ(std::pair(PlaceOf(pump1), PlaceOf(kept)), std::pair(1.0, 2.0));
  EXPECT_TRUE(dropped->IsNull() && pump1->IsSynchronized() && kept->IsSynchronized());

  // One Undo reverts the plugging and the synchronization together, and the old handles are valid
  // again.
  ASSERT_OK(lineDocument->Undo());
  EXPECT_EQ(pump1.At("children", 1), kept);
  EXPECT_EQ(pump1.At("children", 2), dropped);
  EXPECT_EQ(Node(kept->GetReference()), bolt1);
}

TEST_F(Plugging, AnOldSynchronizationStampLastsUntilTheNextSynchronization) {
  EXPECT_EQ(KIVSpecGetSyncTimeStamp(pump1), pump->GetTimeStamp());
  // The stamp is a stored number, equal to the reference's time stamp after a synchronization. The
  // one below sets it back and, as text is in the list of keys, drops the local text.
  KIVSpecSetSyncTimeStamp(pump1, 0);
  EXPECT_EQ(KIVSpecGetSyncTimeStamp(pump1), 0);
  ASSERT_OK(pump1.SetText("text", "local"));
  KIVListValKIVISpecAttrKey_var keys;
  keys.Append(pump.Key("text"));
  ASSERT_OK(KIVSpecSynchronize(pump1, keys, 0, 1));
  EXPECT_EQ(KIVSpecGetSyncTimeStamp(pump1), pump->GetTimeStamp());
  EXPECT_EQ(pump1.Text("text"), "");
}

TEST_F(Updates, MarksSpreadToObserversAndStampsNeverRepeat) {
  KIVSetClock([] { return 1000; });
  const Node copy = pump1.At("children");
  // line watches the copy as a whole, pump2 its text alone. The write at bolt reaches the copy by
  // inheritance and so marks pump2, but not line.
  line->AddINObject(copy);
  ASSERT_OK(KIVSpecAddINAttribute(pump2, copy, copy.Key("text")));
  EXPECT_THAT(copy.Pointing("text"), ElementsAre("Line/Pump.2"));
  ASSERT_OK(bolt.SetText("text", "inherited by the copy"));
  EXPECT_FALSE(pump2->IsUpToDate());
  EXPECT_TRUE(line->IsUpToDate());

  int announced = 0;
  KIVEventSubscriber listener;
  AddCallback(&listener, bolt1, KIVSpecNewEvents::UpdateStampEvent(),
              [&](auto...) { ++announced; });
  const int old = bolt1->GetUpdateStamp();
  // The second Update has nothing left to do, so a round makes one stamp and one announcement.
  const auto update = [&] {
    bolt1->SetUpToDate(0);
    EXPECT_FALSE(copy->IsUpToDate() || line->IsUpToDate());
    EXPECT_EQ(bolt1->Update() + bolt1->Update(), 0);
  };
  Do(update);
  EXPECT_EQ(std::pair(copy->GetUpdateStamp(), announced), std::pair(old + 1, 1));
  line->SetUpToDate(1);
  EXPECT_FALSE(line->IsUpToDate()) << "its input is newer";
  line->Update();
  EXPECT_TRUE(line->IsUpToDate());

  // The stamp goes back to old, but old + 1 has been given out. The next one must be higher,
  // although the clock still says 1000.
  ASSERT_OK(pumpDocument->Undo());
  EXPECT_EQ(bolt1->GetUpdateStamp(), old);
  Do(update);
  EXPECT_GT(bolt1->GetUpdateStamp(), old + 1);

  copy->SetUpToDate(0);
  copy->Update();
  const int own = copy->GetUpdateStamp();
  // A stamp taken now is one past the copy's own. The copy must answer with this newer one of
  // bolt1, not with what it stored itself.
  KIVSetClock([own] { return own + 1; });
  Do(update);
  EXPECT_EQ(copy->GetUpdateStamp(), own + 1) << "its element was updated after it";

  line->Update();
  KIVSpecUpdateAnew(bolt1.Get());
  EXPECT_TRUE(bolt1->IsUpToDate());
  EXPECT_FALSE(line->IsUpToDate());
  bolt1->SetActiveUpdate(0);
  KIVSpecUpdateAnew(bolt1.Get());
  EXPECT_FALSE(bolt1->IsUpToDate());
  copy->remove(0);
  pump2->remove(0);
  EXPECT_THAT(PathsOf(KIVSpecListInstances(bolt1)), IsEmpty());
}

TEST_F(Updates, StampsGoOnWhenTheirSignChanges) {
  long long now = (1LL << 31) - 91;  // In January 2038. The first round is at 2^31 - 1.
  KIVSetClock([&] { return now; });
  line->AddINObject(bolt);
  line->Update();
  for (int i = 0; i < 3; ++i) {
    // The rounds fall at 2^31 - 1, 2^31 + 89 and 2^31 + 179. As a signed 32-bit number the second
    // is -2147483559, smaller than the first, yet it must count as newer.
    now += 90;
    bolt->SetUpToDate(0);
    bolt->Update();
    line->SetUpToDate(1);
    EXPECT_FALSE(line->IsUpToDate()) << "its input is newer";
    line->Update();
    EXPECT_TRUE(line->IsUpToDate());
  }
  time_t changed = 0;
  ASSERT_OK(KIVSpecObjServices::GetTimeStamps(bolt, nullptr, &changed));
  EXPECT_EQ(changed, now);
}

TEST_F(Updates, ACloneIsAsUpToDateAsItsSourceAndWatchesTheClonesOfItsInputs) {
  long long now = 1000;
  KIVSetClock([&] { return now; });
  const Node input = NewAssembly(lineDocument, "Input"),
             result = NewAssembly(lineDocument, "Result");
  ASSERT_OK(input.SetText("text", "computed from"));
  result->AddINObject(input);
  ASSERT_OK(KIVSpecAddINAttribute(result, input, input.Key("text")));
  for (const bool isUpToDate : {true, false}) {
    now += 60;
    // In the second pass the input is marked, which makes result out of date too; the clone has to
    // start in the same state.
    if (!isUpToDate) input->SetUpToDate(0);
    const Node ownInput = KIVSpecClone(input, nullptr, ContainerOf(pumpDocument));
    const Node clone = KIVSpecClone(result, nullptr, ContainerOf(pumpDocument));
    KIVSpecReaim(clone, [&](auto* target) {
      return KIVISpecObject_var(Node(target) == input ? ownInput.Get() : nullptr);
    });
    EXPECT_EQ(clone->IsUpToDate(), isUpToDate);
    EXPECT_EQ(clone->GetUpdateStamp(), result->GetUpdateStamp());
    EXPECT_EQ(ownInput.Values()->GetAttrTimeStamp(ownInput.Key("text")),
              input.Values()->GetAttrTimeStamp(input.Key("text")));

    // The input comes first: an observer with a newer input would not count as up to date.
    ownInput->Update();
    clone->Update();
    ASSERT_TRUE(clone->IsUpToDate());
    ASSERT_OK(input.SetText("text", "of no interest to the clone"));
    EXPECT_TRUE(clone->IsUpToDate());
    ASSERT_OK(ownInput.SetText("text", "new"));
    EXPECT_FALSE(clone->IsUpToDate());
    // The write to input above has marked result, so both are updated before the next pass.
    input->Update();
    result->Update();
  }
}

}  // namespace
