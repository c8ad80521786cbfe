// What is saved comes back.

#include <cmath>

#include "platform/command/KIVApplication.h"
#include "platform/document/file/tests/FileTestModel.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVUuid.h"
#include "platform/testing/SourceDir.h"

namespace file_test {
namespace {

using testing::ElementsAre;

TEST(DocumentFile, KeepsEveryKindOfValue) {
  const TemporaryFolder folder;
  const KIVUnicodeString path = folder.File("A.KIVProcess");
  KIVDocument* const document = NewDocument(path);
  FillWithEverything(document, NewDocument(folder.File("B.KIVProcess")));
  Save(document);
  // The dump is taken here and compared in another process, so nothing left in memory can stand in
  // for what the file lacks.
  const std::string saved = Everything(document);

  EXPECT_TRUE(InNewProcess([&] {
    KIVDocument* const opened = Open(path);
    EXPECT_EQ(Everything(opened), saved);
    const Feature thing = Member(opened, "thing"), instance = Member(opened, "instance");
    // A high surrogate without its partner is not valid UTF-16, yet it must survive. The dump
    // shows a replacement character for it, so the text itself is compared.
    EXPECT_EQ(thing.Text("Texts", 2), KIVUnicodeString(u"half a pair: \xD83D"));
    // -0 compares equal to 0, so the sign bit has to be asked for.
    EXPECT_TRUE(std::signbit(thing.Reals("Reals").at(0)));
    EXPECT_EQ(thing.At("Link")->GetName(), "far");
    // The part points at a copy below "far instance", so the file must keep a pointer to a feature
    // that exists through its instance.
    EXPECT_EQ(thing.At("Pointer").At("Pointer")->GetFather(), Member(opened, "far instance"));
    EXPECT_EQ(instance.Text("Added"), "later");
    // A value that was unset on the instance must stay unset, and not turn back into the inherited
    // one.
    EXPECT_FALSE(instance.Values()->HasValue(instance.Key("Text")));
    EXPECT_EQ(instance.At("Pointer").Integer("Count"), 2);
    // The out-of-date state is stored too, and the reads above must not have brought the instance
    // up to date.
    EXPECT_FALSE(instance->IsUpToDate());
    EXPECT_EQ(Everything(opened), saved) << "reading changes nothing";
    EXPECT_FALSE(opened->GetDirty());
  }));
}

TEST(DocumentFile, OfAnEarlierBuildOpensAndIsSavedAsItWas) {
  const std::string earlier =
      std::string(KIV_SOURCE_DIR) + "/platform/document/file/tests/cases/format-1";
  // The expected text lies beside the stored document. A missing text file throws here, before any
  // process is started.
  const std::string content = KIVReadFile(earlier + ".txt").value();
  const TemporaryFolder folder;
  const KIVUnicodeString path = folder.Write("A.KIVProcess", *KIVReadFile(earlier + ".KIVProcess"));
  const KIVUnicodeString again = folder.File("B.KIVProcess");
  // The first process compares the old file and saves it under another name; the second checks
  // that the new file tells the same content.
  EXPECT_TRUE(InNewProcess([&] {
    NewThing(NewDocument(""), "defines the catalog");
    KIVDocument* const document = Open(path);
    EXPECT_EQ(Everything(document), content);
    EXPECT_EQ(KIVDocumentServices::SaveAs(document, again), S_OK);
  }));
  EXPECT_TRUE(InNewProcess([&] {
    NewThing(NewDocument(""), "defines the catalog");
    EXPECT_EQ(Everything(Open(again)), content);
  }));
}

TEST(DocumentDump, TellsTheContentAndNothingThatDiffersBetweenRuns) {
  KIVDocument* const document = NewDocument("A.KIVProcess");
  FillWithEverything(document, NewDocument("B.KIVProcess"));
  // A fresh UUID differs in each run. The dump has to replace it with a numbered mark, here <uuid
  // 1>, or the expected text could not be fixed.
  Member(document, "part").SetText("Path", "to/" + KIVUuid().ToString());
  // A number such as #2 names a feature within this document, and a path before it, as in
  // B.KIVProcess#1, one of another document. Copy #6 is listed with its own Count, while #8 has no
  // value of its own and is the target of the Pointer of #2.
  EXPECT_EQ(KIVDumpDocument(document), R"(document KIVProcess
container "KIVProcessCont" KIVProcessCont : KIVFeatCont
  #1 FILETHING "thing" from start-up
    Real = 0.1
    Flag = true
    Text = "Größe \"€\"\n"
    Count = -2147483648
    Pointer = #2
    Link = B.KIVProcess#1
    Part = #3
    Reals = [-0, 5e-324, inf]
    Texts = ["", "half a pair: �"]
    Counts = [-1]
    Pointers = [B.KIVProcess#1, null, #1]
    Parts = [#2]
    #display = "shown"
    Added = "later" added own-quality q1
    $Number = 3
    $Nothing = nothing
    #extensions = [#4]
  #2 FILETHING "part" from start-up in #1
    Pointer = #8
    Path = "to/<uuid 1>"
  #3 FILETHING from start-up in #1
  #5 FILETHING "instance" from #1 out-of-date
    Text unset
  #6 FILETHING copy of #2 in #5 Parts
    Count = 2
  #7 FILETHING "far instance" from B.KIVProcess#1
  #8 FILETHING copy of #2 in #7 Parts
container "Notes" Notes : KIVFeatCont
  #4 FILENOTE from start-up in #1
)");
}

TEST(DocumentFile, KeepsWhatNoCatalogKnows) {
  const TemporaryFolder folder;
  const KIVUnicodeString path = folder.File("A.KIVProcess");
  // The same catalog name gets two different contents in this test, so each definition is made in
  // a process of its own.
  const auto define = [](const char* text) {
    ASSERT_EQ(KIVDefineCatalog("Kept.feat", text), S_OK);
  };
  const char* const newer = R"(
startup KEPTBOX
  Size   integer
  Colour text
  Shape  text
  Inside list owned
startup KEPTGEM
  Cut    list double
  Box    pointing)";
  // Compared with the newer text, Colour and the type KEPTGEM are missing, and Shape is an integer
  // instead of a text. These are the three things that have to pass through the older catalog
  // unharmed.
  const char* const older = "startup KEPTBOX\n  Size integer\n  Shape integer\n  Inside list owned";

  ASSERT_TRUE(InNewProcess([&] {
    define(newer);
    KIVDocument* const document = NewDocument(path);
    const auto make = [&](const char* type) -> Feature {
      return KIVOsmSUHandler(type, "", "Kept.feat").Instanciate(type, RootOf(document));
    };
    const Feature box = make("KEPTBOX"), gem = make("KEPTGEM");
    box.SetText("Colour", "red");
    box.SetText("Shape", "round");
    // The box owns the gem and the gem points back at the box, so a reference out of a feature of
    // unknown type is tested as well.
    box.Set("Inside", gem);
    gem.SetReals("Cut", {1, 2});
    gem.Set("Box", box);
    Save(document);
  }));
  ASSERT_TRUE(InNewProcess([&] {
    define(older);
    KIVDocument* const document = Open(path);
    const Feature box = Member(document, "KEPTBOX");
    // The gem opens as a broken feature that keeps its place in the list, although its type is
    // unknown here.
    EXPECT_TRUE(box.At("Inside", 1)->IsAKindOf("KIVSpecObject_Broken"));
    // The change is made on the box itself, the feature with the values that this catalog can't
    // express, and the save must carry them along.
    box.SetInteger("Size", 5);
    Save(document);
  }));
  EXPECT_TRUE(InNewProcess([&] {
    define(newer);
    const Feature box = Member(Open(path), "KEPTBOX");
    // The change made under the older catalog is there together with everything that catalog did
    // not know, down to the pointer from the gem to the box.
    EXPECT_EQ(box.Integer("Size"), 5);
    EXPECT_EQ(box.Text("Colour"), "red");
    EXPECT_EQ(box.Text("Shape"), "round");
    EXPECT_THAT(box.At("Inside", 1).Reals("Cut"), ElementsAre(1, 2));
    EXPECT_EQ(box.At("Inside", 1).At("Box"), box);
  }));
}

/// Changes two documents at random; refusals are part of the game.
class RandomEditor {
 public:
  RandomEditor(std::mt19937& random, const std::array<KIVDocument*, 2>& documents)
      : m_random(random), m_documents(documents) {}

  // The second feature may come from the other document, and may also be the first one again or
  // lie below it. Many calls can therefore be refused, and their results are ignored. Choices are
  // drawn from m_random alone.
  void Edit() {
    KIVDocument* const document = m_documents[m_random() % 2];
    const Feature a = Pick(document), b = Pick(m_documents[m_random() % 2]);
    const KIVISpecAttrAccess_var values = a.Values();
    switch (m_random() % 13) {
      case 0:  // enough to spread over several blocks
        // Up to 59 features, each removed as soon as it is made, so the number of members does not
        // grow.
        for (int left = m_random() % 60; left > 0; --left) NewThing(document, "filler")->remove(0);
        break;
      case 1:
      case 2:
        // Two of the thirteen cases add parts, so that the cases that reset, remove or move parts
        // find some.
        a.Set("Parts", NewThing(document, "part"));
        break;
      case 3:
        b->Instanciate("instance", RootOf(document));
        break;
      case 4:
        a.SetInteger("Count", m_random());
        break;
      case 5:
        a.Set("Pointers", b);
        break;
      case 6:
        a.Set("Link", b);
        break;
      case 7:
        std::ignore = KIVSpecReset(a, a.Key(m_random() % 2 ? "Count" : "Parts"));
        break;
      case 8:
        std::ignore = values->RemoveElement(a.Key("Parts"), 1);
        break;
      case 9:
        std::ignore = a->ChangeFather("Parts", b, "Parts");
        break;
      case 10:
        KIVIProperty_var(a)->define_property("Mark", int(m_random() % 9));
        break;
      case 11:
        std::ignore = KIVSpecObjServices::PlugInstanceToReference(a, b, 0);
        std::ignore = a->Synchronize(nullptr);  // or the open would do it
        break;
      default:
        a->remove(0);
    }
  }

 private:
  /// A stored feature, or a copy below one.
  Feature Pick(KIVDocument* document) {
    const auto members = RootOf(document)->ListMembersHere("KIVISpecObject");
    // With fewer than three members a new thing is made instead, so that a document emptied by
    // removals fills up again.
    if (members.Size() < 3) return NewThing(document, "thing");
    // The list counts from 1, hence the index from 1 to Size. After that, each toss of a coin goes
    // down to the first part, if there is one: half of the picks try one level, a quarter two.
    Feature feature = KIVISpecObject_var(members[1 + m_random() % members.Size()]);
    while (m_random() % 2 && feature.At("Parts", 1)) feature = feature.At("Parts", 1);
    return feature;
  }

  std::mt19937& m_random;
  // A reference to the test's own array: when the test reopens a document and stores the new
  // pointer, the next edit uses it.
  const std::array<KIVDocument*, 2>& m_documents;
};

TEST(DocumentFile, LaterSavesMissNoChange) {
  Repeat(8, [](std::mt19937& random) {
    const TemporaryFolder folder;
    KIVApplication application("test");
    std::array documents{NewDocument(folder.File("A.KIVProcess")),
                         NewDocument(folder.File("B.KIVProcess"))};
    // The second document joins the undo of the first, because edits may touch both and the steps
    // below call Undo and Redo on the first alone.
    documents[0]->AddDocForUndo(documents[1]);
    RandomEditor editor(random, documents);

    for (int save = 0; save < 6 && !testing::Test::HasFailure(); ++save) {
      // Of six draws one is an undo, one a redo and four are edits, so a save often follows
      // changes that were taken back or made again.
      for (int step = 0; step < 25; ++step) {
        switch (random() % 6) {
          case 0:
            std::ignore = documents[0]->Undo();
            break;
          case 1:
            std::ignore = documents[0]->Redo();
            break;
          default:
            ASSERT_EQ(application.Transaction([&] { editor.Edit(); }), S_OK);
        }
      }
      // Both files are written before either is compared, since features of one document may refer
      // to the other.
      for (KIVDocument* document : documents) Save(document);
      for (KIVDocument* document : documents) {
        const std::string saved = Everything(document);
        const KIVUnicodeString path = document->StorageName();
        EXPECT_TRUE(InNewProcess([&] { EXPECT_EQ(Everything(Open(path)), saved); }));
      }
      if (random() % 3 != 0) continue;
      // In about one round of three the documents are closed and opened again, so that later saves
      // also start from loaded documents. The path is read before Close, and the loop variable is
      // a reference so that the new pointer lands in the array that the editor uses.
      for (KIVDocument*& document : documents) {
        const KIVUnicodeString path = document->StorageName();
        Close(document);
        document = Open(path);
      }
    }
  });
}

TEST(DocumentFile, MayReturnToAnEarlierFile) {
  const TemporaryFolder folder;
  const KIVUnicodeString first = folder.File("A.KIVProcess");
  KIVDocument* const document = NewDocument(first);
  Save(document);
  NewThing(document, "saved elsewhere");
  ASSERT_EQ(KIVDocumentServices::SaveAs(document, folder.File("B.KIVProcess")), S_OK);
  // The first file lacks the thing that went into the second. A save that wrote just the changes
  // since the last save would leave it out here.
  document->SetStorageName(first);
  Save(document);
  Close(document);
  EXPECT_TRUE(Member(Open(first), "saved elsewhere"));
}

TEST(DocumentFile, ASmallChangeWritesLittle) {
  const TemporaryFolder folder;
  KIVDocument* const document = NewDocument(folder.File("A.KIVProcess"));
  for (int i = 0; i < 5000; ++i) NewThing(document, std::to_string(i)).SetInteger("Count", i);
  Save(document);
  const std::string before = folder.Read("A.KIVProcess");
  // The text grows within one of 5000 features. If the file were one long run, everything behind
  // it would move and nearly every later byte would differ.
  Member(document, "10").SetText("Text", "a text that would shift all that follows");
  Save(document);
  const std::string after = folder.Read("A.KIVProcess");

  std::size_t changed = 0;
  // Bytes are compared at equal offsets over the length that both files share; growth at the end
  // is not counted.
  for (std::size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
    changed += before[i] != after[i];
  }
  EXPECT_GT(changed, 0u);
  EXPECT_LT(changed, before.size() / 10);
}

/// A line with two pumps of two bolts each, in three documents.
class SavedLine : public testing::Test {
 protected:
  // The line holds two pumps and each pump two bolts, but just one bolt product exists. Bolt.1
  // alone gets a position, which its copies in the line inherit.
  SavedLine() {
    const Feature bolt = NewProduct(NewDocument(Path("Bolt")), "Bolt");
    const Feature pump = NewProduct(NewDocument(Path("Pump")), "Pump");
    const Feature line = NewProduct(NewDocument(Path("Line")), "Line");
    BagOf(Place(pump, bolt, "Bolt.1")).SetReals("_Position", kP);
    Place(pump, bolt, "Bolt.2");
    Place(line, pump, "Pump.1");
    Place(line, pump, "Pump.2");
    for (const char* name : {"Bolt", "Pump", "Line"}) Save(Document(name));
  }

  KIVUnicodeString Path(const std::string& name) { return m_folder.File(name + ".KIVProcess"); }
  // The constructor calls this before the first save, so Open has to return the document already
  // in the session for a path.
  KIVDocument* Document(const char* name) { return Open(Path(name)); }
  Feature Product(const char* name) { return Member(Document(name), name); }
  // Gives the copy of the first bolt below the pump with this number, counted from 1.
  Feature FirstBoltOf(int pump) {
    return Product("Line").At("_Component", pump).At("_Component", 1);
  }
  /// How many features of Line are stored. Loads the other documents first, so that each copy has
  /// its element.
  int StoredInLine() {
    BagOf(FirstBoltOf(2));
    return RootOf(Document("Line"))->ListMembersHere("KIVISpecObject").Size();
  }
  static Feature BagOf(const Feature& product) { return product.At("_BagRepsList", 1); }

  // The three positions differ in their last three numbers, so a comparison tells where a value
  // comes from: kP is the first value in Pump, kQ is set locally in Line, and kR is the later
  // value in Pump.
  const std::vector<double> kP{1, 0, 0, 0, 1, 0, 0, 0, 1, 10, 0, 0};
  const std::vector<double> kQ{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 20, 0};
  const std::vector<double> kR{1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 30};
  const TemporaryFolder m_folder;
};

std::string UuidOf(const Feature& feature) {
  // A default KIVUuid is a fresh one, so the nil value is used to start with: a failed call then
  // gives a recognisable result and not a random one.
  KIVUuid uuid = KIVUuid::Nil();
  EXPECT_EQ(KIVIUuid_var(feature)->GetUuid(uuid), S_OK);
  return uuid.ToString();
}

int Count(KIVSpecIterator* iterator) {
  // Takes over the iterator and deletes it on return; the count ends at the first Next that fails.
  const std::unique_ptr<KIVSpecIterator> owner(iterator);
  int count = 0;
  for (KIVBaseUnknown_var next; SUCCEEDED(owner->Next(next));) ++count;
  return count;
}

TEST_F(SavedLine, ShowsTheAssemblyTwiceAndStoresItOnce) {
  // The copy is not stored, yet it must have the same identifier in another process.
  const std::string uuid = UuidOf(FirstBoltOf(2));
  EXPECT_TRUE(InNewProcess([&] {
    const Feature copy = FirstBoltOf(2);
    const Feature bolt = Product("Bolt"), bolt1 = Product("Pump").At("_Component", 1);
    const Feature pump2 = Product("Line").At("_Component", 2);
    EXPECT_EQ(copy->GetFather(), pump2);
    EXPECT_EQ(copy->GetRootFather(), Product("Line"));
    // The reference is one step up, to Bolt.1 in Pump, while the start-up is the end of the chain,
    // the product Bolt itself.
    EXPECT_EQ(copy->GetReference(), bolt1);
    EXPECT_EQ(copy->GetStartUp(), bolt);
    EXPECT_EQ(copy.At("_RefProduct"), bolt);
    EXPECT_EQ(copy.Text("_InstanceName"), "Bolt.1");
    EXPECT_EQ(copy.Text("_PartNumber"), "Bolt");
    EXPECT_EQ(KIVSpecCopies::GetCounterpart(pump2, bolt1), copy);
    EXPECT_EQ(UuidOf(copy), uuid);
    EXPECT_EQ(Count(KIVSpecListInstances(bolt)), 2);
    // Bolt.1 and Bolt.2 are direct instances. The third is an instance of an instance: the copy in
    // the second pump, the one copy reached so far.
    EXPECT_EQ(Count(KIVSpecListAllInstances(bolt)), 3);
    EXPECT_NE(FirstBoltOf(1), copy);
    EXPECT_EQ(StoredInLine(), 4) << "the line, its bag and two pumps";
  }));
}

TEST_F(SavedLine, KeepsALocalValueOnACopyAsLongAsItsElementIsThere) {
  BagOf(FirstBoltOf(2)).SetReals("_Position", kQ);
  Save(Document("Line"));
  ASSERT_TRUE(InNewProcess([&] {
    // The element in Pump changes after the copy in Line got its own value, so the two now compete
    // for the same attribute.
    BagOf(Product("Pump").At("_Component", 1)).SetReals("_Position", kR);
    Save(Document("Pump"));
  }));

  EXPECT_TRUE(InNewProcess([&] {
    // The four features from before, and now also the copy with the local value and its bag.
    EXPECT_EQ(StoredInLine(), 6);
    const Feature bag = BagOf(FirstBoltOf(2));
    EXPECT_EQ(bag.Reals("_Position"), kQ);
    // The copy in the other pump has no local value and follows the change in Pump.
    EXPECT_EQ(BagOf(FirstBoltOf(1)).Reals("_Position"), kR);
    ASSERT_EQ(bag.Values()->Unset(bag.Key("_Position")), S_OK);
    Save(Document("Line"));
  }));
  EXPECT_TRUE(InNewProcess([&] {
    const Feature bag = BagOf(FirstBoltOf(2));
    EXPECT_EQ(KIVSpecIsLocalValue(bag, bag.Key("_Position")), E_FAIL);
    // After the reset the next process finds four stored features again, and kR shows through from
    // Pump.
    ASSERT_EQ(KIVSpecReset(bag, bag.Key("_Position")), S_OK);
    Save(Document("Line"));
  }));
  EXPECT_TRUE(InNewProcess([&] {
    EXPECT_EQ(StoredInLine(), 4);
    EXPECT_EQ(BagOf(FirstBoltOf(2)).Reals("_Position"), kR);
    // The local value is saved first, and its element is removed from Pump afterwards. The second
    // save of Line then has to drop the copy that has lost its element.
    BagOf(FirstBoltOf(2)).SetReals("_Position", kQ);
    Save(Document("Line"));
    Product("Pump").At("_Component", 1)->remove(0);
    Save(Document("Pump"));
    Save(Document("Line"));
  }));
  EXPECT_TRUE(InNewProcess([&] {
    EXPECT_EQ(StoredInLine(), 4);
    // With Bolt.1 gone, the copy of Bolt.2 moves up to the first place.
    EXPECT_EQ(FirstBoltOf(2).Text("_InstanceName"), "Bolt.2");
  }));
}

TEST_F(SavedLine, UndoesAnAddedComponentAcrossSaves) {
  // Saves in the calling process and counts in a new one, so each step of undo and redo is judged
  // by the file.
  const auto expectComponents = [&](int count) {
    Save(Document("Line"));
    EXPECT_TRUE(InNewProcess([&] {
      const Feature line = Product("Line");
      EXPECT_EQ(line.Values()->GetListSize(line.Key("_Component")), count);
    }));
  };
  EXPECT_TRUE(InNewProcess([&] {
    KIVApplication application("test");
    const Feature line = Product("Line"), bolt = Product("Bolt");
    Feature added;
    ASSERT_EQ(application.Transaction([&] {
      added = Place(line, bolt, "Bolt.1");
      BagOf(added).SetReals("_Position", kQ);
    }),
              S_OK);
    expectComponents(3);
    ASSERT_EQ(Document("Line")->Undo(), S_OK);
    EXPECT_TRUE(added->IsNull());
    expectComponents(2);
    ASSERT_EQ(Document("Line")->Redo(), S_OK);
    // Redo brings back the same feature, so the handle taken in the transaction is good again.
    EXPECT_EQ(line.At("_Component", 3), added);
    expectComponents(3);
  }));
  // The position was set within the transaction that was undone and redone, so it must have come
  // back with the component.
  EXPECT_TRUE(InNewProcess(
      [&] { EXPECT_EQ(BagOf(Product("Line").At("_Component", 3)).Reals("_Position"), kQ); }));
}

}  // namespace
}  // namespace file_test
