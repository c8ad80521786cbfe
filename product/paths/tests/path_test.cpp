/*
 * Checks that the path texts written for products, faces and publications lead back to the same
 * objects, and that other texts lead nowhere. The fixture writes a path from its link, with the
 * line's root as the start, and resolves it from that link again. The tests then rename, remove,
 * undo, save or reopen in between, and compare the text, the object or both. After a document is
 * opened anew, the link has to be fetched again before a path can be resolved.
 */
#include <map>
#include <random>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVObject.h"
#include "platform/techno/KIVTechnoPath.h"
#include "platform/techno/KIVTechnoRootExt.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/ScopedEnv.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdTechnoLinksObject.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/tests/PathFixture.h"

namespace {

/// The text that a writer hands out, or "failed".
template <class Write>
std::string Written(const Write& write) {
  // Starts as null so that a writer that fails and still leaves a text is noticed. It gives
  // "failed with a text", which differs from the plain "failed" that the tests expect.
  KIVWChar* text = nullptr;
  int depth = 0;
  if (FAILED(write(&text, depth))) return text ? "failed with a text" : "failed";
  return KIVUnicodeString(KIVWideText(text).get()).ConvertToChar();
}

KIVBaseUnknown_var ResolveFrom(const KIVBaseUnknown* origin, const std::string& path) {
  // Starts empty, and the result of the call is dropped. A path that leads nowhere thus shows as
  // an empty object, and an object left behind by a failing call would show as well.
  KIVBaseUnknown_var object;
  (void)KIVTechnoPath::Resolve(origin, KIVUnicodeString(path.c_str()).ConvertToWChar(),
                               IID_IUnknown, nullptr, &object.Out());
  return object;
}

struct Paths : PathFixture {
  std::string ToProduct(const KIVIProduct_var& target) const {
    return Written([&](KIVWChar** text, int& depth) {
      return KIVPrdTechnoLinks::ComputeProductString(link, line.Root(), target, text, depth);
    });
  }

  std::string ToGeometry(const KIVIProduct_var& target, KIVILinkableObject* face) const {
    KIVUnicodeString anyName;
    return Written([&](KIVWChar** text, int& depth) {
      return KIVPrdTechnoLinks::Compute3DLinkString(link, line.Root(), target, anyName, face, text,
                                                    depth);
    });
  }

  std::string ToPublication(const KIVIPrdObjectPublisher_var& publisher,
                            KIVUnicodeString name) const {
    return Written([&](KIVWChar** text, int& depth) {
      return KIVPrdTechnoLinks::ComputeRelayLinkString(link, line.Root(), publisher, name, text,
                                                       depth);
    });
  }

  KIVBaseUnknown_var Resolve(const std::string& path) const { return ResolveFrom(link, path); }

  // Pump.1 and Pump.2 come from the same pump, so only the instance name in the path tells their
  // bolts apart. The mark at the end lets further steps be appended.
  const std::string kToBolt = "CtorToProd:Product!Components:Pump.2!Components:Bolt.1!";
};

TEST_F(Paths, EveryOccurrenceOfARandomAssemblyIsFoundAgainAlsoAfterSaveAndOpen) {
  // The standard fixes the numbers of mt19937 for a given seed, and % stands in for a
  // distribution, whose results may differ between libraries. The assembly is therefore the same
  // on each run.
  std::mt19937 random(13);
  std::vector<KIVIProduct_var> designs{bolt.Root(), pump.Root()};
  for (int i = 0; i < 5; ++i) {
    const TestAssembly unit(("Unit" + std::to_string(i)).c_str());
    // Unit i picks from the i + 2 designs that came before it: Unit0 from the bolt and the pump,
    // Unit4 from six. So no unit can contain itself.
    for (int n = 0; n < 3; ++n) unit.Add(unit.Root(), designs[random() % designs.size()]);
    unit.Add(unit.Root(), ("Local" + std::to_string(i)).c_str());
    designs.push_back(unit.Root());
    line.Add(line.Root(), unit);
  }

  for (const KIVIPrdObjectPublisher_var design : designs)
    ASSERT_TRUE(design->Publish("Seat", nullptr));

  const auto publisherAt = [&](const std::string& path) -> KIVISpecObject_var {
    // A publication reached through an occurrence must have that occurrence as its father, which
    // tells the equal publications of two occurrences apart.
    const KIVISpecObject_var publication = Resolve(path + "Publication:Seat!");
    return publication ? publication->GetFather() : nullptr;
  };
  std::map<std::string, std::string> occurrenceOf;
  std::vector<std::string> toPublishers;
  std::vector<std::string> toFaces;
  // The lambda is passed to itself because it has no name inside its own body. It must return
  // void, since a failing ASSERT returns without a value, and that return leaves only the present
  // level of the walk. The expected path is built from the instance names alone, so it checks the
  // writer independently.
  const auto visit = [&](auto& self, const KIVIProduct_var& product, const std::string& names,
                         const std::string& expected) -> void {
    ASSERT_EQ(ToProduct(product), expected);
    ASSERT_TRUE(Resolve(expected) == product) << expected;
    // Cuts the leading slash: "/Pump.2/Bolt.1" is kept as "Pump.2/Bolt.1". The root has no names
    // and gets no entry.
    if (!names.empty()) occurrenceOf[expected] = names.substr(1);
    if (const std::string path = ToPublication(product, "Seat"); path != "failed") {
      ASSERT_EQ(path, expected + "Publication:Seat!");
      ASSERT_TRUE(publisherAt(expected) == product) << path;
      // A path in this list needs an entry in occurrenceOf, because at() reads it later. The root
      // has none, but the line is not among the published designs and does not get here.
      toPublishers.push_back(expected);
    }
    if (product->GetPartNumber() == "Bolt") {
      toFaces.push_back(expected + StepsTo("Face.3") + "!");
      ASSERT_EQ(ToGeometry(product, Face("Face.3")), toFaces.back());
      ASSERT_TRUE(Resolve(toFaces.back()) == Face("Face.3"));
    }
    for (const KIVIProduct_var& child : ChildrenOf(product)) {
      self(self, child, names + "/" + NameOf(child),
           expected + "Components:" + NameOf(child) + "!");
    }
  };
  visit(visit, line.Root(), "", "CtorToProd:Product!");
  ASSERT_GT(toFaces.size(), 10u);
  // Bolts are counted in both lists, pumps and units only in the first. The comparison fails if
  // the walk met nothing but bolts.
  ASSERT_GT(toPublishers.size(), toFaces.size());

  line.Save(folder);
  const KIVUnicodeString file = line.Path();
  EXPECT_TRUE(InNewProcess([&] {
    const TestAssembly opened = TestAssembly::Open(file);
    // Resolve starts at this member, so it has to become the link of the document opened here.
    link = opened.Container()->ListMembersHere("KIVIPrdLink")[1];
    for (const auto& [path, names] : occurrenceOf) {
      const KIVBaseUnknown_var found = Resolve(path);
      ASSERT_TRUE(found == opened.Find(names)) << path;
    }
    for (const std::string& path : toPublishers) {
      ASSERT_TRUE(publisherAt(path) == opened.Find(occurrenceOf.at(path))) << path;
    }
    for (const std::string& path : toFaces) {
      ASSERT_EQ(KIVISpecObject_var(Resolve(path))->GetName(), "Face.3");
    }
  }));
}

TEST_F(Paths, AComponentGoesByItsPresentNameAndOnlyWhileItIsThere) {
  const KIVIProduct_var target = line.Find("Pump.2/Bolt.1");
  // The last step leaves out "Components:" and is still expected to be read as a component, like
  // the step before it.
  const std::string renamed = "CtorToProd:Product!Components:Pump.2!Stud!";
  application.Do([&] { Must(pump.Find("Bolt.1")->SetPrdInstanceName("Stud")); });
  EXPECT_TRUE(Resolve(renamed) == target);
  EXPECT_FALSE(Resolve(kToBolt));
  // The rename belongs to the pump's document and the removal further down to the line's, so each
  // is undone on its own assembly.
  pump.Undo();
  EXPECT_FALSE(Resolve(renamed));
  EXPECT_TRUE(Resolve(kToBolt) == target);

  application.Do([&] { line.Remove(line.Find("Pump.2")); });
  EXPECT_FALSE(Resolve(kToBolt));
  line.Undo();
  EXPECT_TRUE(Resolve(kToBolt) == line.Find("Pump.2/Bolt.1"));

  application.Do([&] { Must(KIVIPrdGhost_var(line.Find("Pump.2"))->Deactivate()); });
  EXPECT_FALSE(Resolve(kToBolt));
}

TEST_F(Paths, OfTwoComponentsWithOneNameTheFirstIsMeant) {
  const KIVIProduct_var first = line.Find("Pump.1");
  Must(KIVIPrdProperties_var(first)->SetInstanceName("Pump.2"));
  EXPECT_TRUE(Resolve("CtorToProd:Product!Components:Pump.2!") == first);
}

TEST_F(Paths, ResolvingMakesNoCopyOfTheBrothers) {
  for (int i = 0; i < 20; ++i) pump.Add(pump.Root(), bolt);
  Reopen();
  const KIVISpecObject_var father = Resolve("CtorToProd:Product!Components:Pump.2!");
  // Counted after the father was reached, so that only its children matter. Finding Bolt.17 among
  // the 21 bolts may add one copy. The search for Nut.1, which matches none of them, may add no
  // further one.
  const int before = KIVSpecCopies::ListExisting(father).Size();
  EXPECT_TRUE(Resolve("CtorToProd:Product!Components:Pump.2!Components:Bolt.17!"));
  EXPECT_FALSE(Resolve("CtorToProd:Product!Components:Pump.2!Components:Nut.1!"));
  EXPECT_LE(KIVSpecCopies::ListExisting(father).Size(), before + 1);
}

TEST_F(Paths, ALinkOfAReferenceReachesWhatWasPickedThroughAnInstance) {
  const KIVISpecObject_var ofPump = KIVIAsmPiecesFactory_var(pump.Container())->CreatePrdLink("L");
  KIVUnicodeString anyName;
  // The path starts inside the pump, so the "Pump.2" through which the bolt was picked does not
  // appear in it. The empty representation name comes back as "Default".
  EXPECT_EQ(Written([&](KIVWChar** text, int& depth) {
              return KIVPrdTechnoLinks::Compute3DLinkString(ofPump, pump.Root(),
                                                            line.Find("Pump.2/Bolt.1"), anyName,
                                                            Face("Face.1"), text, depth);
            }),
            "CtorToProd:Product!Components:Bolt.1!" + StepsTo("Face.1") + "!");
  EXPECT_EQ(anyName, "Default");
}

TEST_F(Paths, NothingIsWrittenForGeometryOfAnotherShape) {
  const TestPart nut("Nut");
  const KIVILinkableObject_var foreign =
      KIVShapeServices::FindElement(nut.AddBox(1, 1, 1), "Face.1");
  EXPECT_EQ(ToGeometry(line.Find("Pump.1/Bolt.1"), foreign), "failed");
  EXPECT_EQ(ToGeometry(line.Find("Pump.1"), Face("Face.1")), "failed");
}

TEST_F(Paths, OneOfTwoShapesCannotBeNamed) {
  bolt.AddBox(2, 2, 2);
  // With two shapes the name "Shape" would be ambiguous, so no path is written. One that already
  // says "Shape" still resolves, to the first of them.
  EXPECT_EQ(ToGeometry(line.Find("Pump.2/Bolt.1"), Face("Face.1")), "failed");
  EXPECT_TRUE(Resolve(kToBolt + StepsTo("Face.1")) == Face("Face.1"));
}

TEST_F(Paths, WithTheSwitchAShapeGoesByTheIdentifierOfItsDocument) {
  const ScopedEnv on("KIVPrd_MultiShapeTechnoLinks", "1");
  KIVUnicodeString identifier;
  Must(KIVPrdTechnoLinks::GetShapeUUID(Face("Face.1"), identifier));
  EXPECT_THAT(identifier.ConvertToChar(), testing::MatchesRegex("KIVPart/[-0-9a-f]{36}"));
  const std::string path = ToGeometry(line.Find("Pump.2/Bolt.1"), Face("Face.1"));
  EXPECT_THAT(path, testing::HasSubstr(("!RepToShape:" + identifier + "!").ConvertToChar()));
  EXPECT_TRUE(Resolve(path) == Face("Face.1"));
}

TEST_F(Paths, APublicationIsReachedThroughItsProductAndThroughThePartDocument) {
  application.Do(
      [&] { ASSERT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->Publish("Seat", nullptr), 1); });
  const KIVIPrdObjectPublisher_var publisher(line.Find("Pump.2/Bolt.1"));
  EXPECT_EQ(ToPublication(publisher, "Seat"), kToBolt + "Publication:Seat!");
  EXPECT_EQ(ToPublication(publisher, "Head"), "failed");
  EXPECT_TRUE(KIVISpecObject_var(Resolve(ToPublication(publisher, "Seat")))->GetFather() ==
              publisher);

  const KIVBaseUnknown_var ofRoot = ResolveFrom(bolt.Root(), "Publication:Seat!");
  ASSERT_TRUE(ofRoot);
  EXPECT_TRUE(ResolveFrom(bolt.Document(), "Publication:Seat!") == ofRoot);
  Reopen();
  EXPECT_TRUE(KIVISpecObject_var(Resolve(kToBolt + "Publication:Seat!"))->GetFather() ==
              line.Find("Pump.2/Bolt.1"));
}

TEST_F(Paths, AnApplicationWritesTheStepsThatItIsGivenFromItsOwnFirstStep) {
  const auto service = KIVInstantiate<KIVIPrdTechnoLinksObject>("KIVPrdTLObject");
  KIVListPtrKIVITechnoLinkable* list = nullptr;
  KIVBaseUnknown_var pointed;
  KIVUnicodeString anyName;
  int levels = 0;
  Must(service->GetStepsToGeometry(line.Root(), line.Find("Pump.2/Bolt.1"), anyName, Face("Face.4"),
                                   &list, &pointed.Out(), &levels));
  KIVTechnoSteps steps;
  // The list belongs to the caller. Its steps are copied before the unique_ptr deletes it at the
  // end of this statement, and the pointer must not be used again until the next call sets it.
  steps.Append(*std::unique_ptr<KIVListPtrKIVITechnoLinkable>(list));
  EXPECT_EQ(levels, 2);
  // The steps begin behind the product, and the link puts its own "CtorToProd:Product!" in front
  // of them.
  EXPECT_EQ(Written([&](KIVWChar** text, int&) {
              return KIVITechnoLinkableCtorToProd_var(link)->GetPathName(steps, pointed, text);
            }),
            kToBolt + StepsTo("Face.4") + "!");

  EXPECT_EQ(service->GetStepsToPublication(line.Root(), line.Root(), "None", &list, &pointed.Out()),
            E_FAIL);
  // A failing call also hands out a list, an empty one, which the caller has to release.
  EXPECT_TRUE(std::unique_ptr<KIVListPtrKIVITechnoLinkable>(list)->IsEmpty());
  EXPECT_FALSE(pointed);
}

TEST_F(Paths, NoTextCrashesOrNamesAWrongObject) {
  std::string deep = "CtorToProd:Product!";
  // Makes a text of 19 + 10000 * 18 = 180019 characters. The line has a Pump.1, but that holds no
  // Pump.1 itself, so the path has to end without an object and without exhausting the stack.
  for (int i = 0; i < 10000; ++i) deep += "Components:Pump.1!";
  for (const std::string& text :
       {std::string(), std::string("!"), std::string("CtorToProd:!"),
        std::string("CtorToProd:product!"), std::string("CtorToProd:Product!Components:!"),
        std::string("CtorToProd:Product!Components:pump.1!"),
        std::string("CtorToProd:Product!Nothing:Pump.1!"),
        std::string("CtorToProd:Product!VirtualCtor:"),
        std::string("CtorToProd:Product!VirtualCtor:!"), std::string("TimeStamp:"),
        std::string("TimeStamp:1!TimeStamp:1!CtorToProd:Product!"), kToBolt + "Publication:!",
        kToBolt + "ProdToRep:Default!RepToShape:!", deep}) {
    EXPECT_FALSE(Resolve(text)) << text.substr(0, 80);
  }

  // A text that is cut inside a name leads nowhere, one cut behind a name to an object on the way.
  const std::string whole = kToBolt + StepsTo("Face.3") + "!";
  for (std::size_t length = 0; length < whole.size(); ++length) {
    // Skips the cuts that end with a whole name, with or without its mark: "CtorToProd:Product"
    // and "CtorToProd:Product!" are skipped, "CtorToProd:Produc" is checked.
    if (whole[length] == '!' || (length > 0 && whole[length - 1] == '!')) continue;
    const std::string cut = whole.substr(0, length);
    if (!cut.ends_with("ProdToRep:")) {  // no name stands for the default representation
      EXPECT_FALSE(Resolve(cut)) << cut;
    }
  }

  std::string nested = "CtorToProd:Product!";
  for (int i = 0; i < 10000; ++i) nested += "VirtualCtor:";
  const KIVIConnector_var connector = Resolve(nested + "__");
  // Either no connector or one that refers to nothing will do. What matters is that 10000 nested
  // steps neither crash nor yield an object.
  EXPECT_FALSE(connector && connector->GiveReferenceObject());
}

}  // namespace
