// One small project as each release has saved it, in releases/. It reads alike, and goes on alike
// when it is edited.

#include <gmock/gmock.h>

#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/ExpectCase.h"
#include "platform/testing/NewProcess.h"
#include "product/tests/Checks.h"

namespace {

// The test walks this folder, takes each subfolder for one saved release and passes over plain
// files, so the expected texts opened.txt, edited.txt and saved.txt can stand beside the releases.
const std::filesystem::path kReleases =
    std::filesystem::path(KIV_SOURCE_DIR) / "product/tests/releases";
// The order matters: OpenAll returns the documents in it, Show takes the first one as the root of
// the project, and Edit reads the indices 0, 1 and 2 as press, frame and ram. A new file belongs
// at the end.
constexpr const char* kFiles[] = {"Press.KIVProduct", "Frame.KIVProduct", "Ram.KIVPart",
                                  "Foot.KIVPart"};

// The project: a press with two frames, a ram in each, and feet that follow the first ram. What is
// called here is there in each release.

void Publish(const TestPart& ram) {
  // The first two sizes, 10 and 20, stay as they are in Resize. The height goes from 30 to 35 in
  // SaveProject and to 40 in Edit.
  const KIVISpecObject_var box = ram.AddBox(10, 20, 30);
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, "Face.2");
  const KIVICkeParm_var load = KIVICkeParmFactory_var(ram.Container())->CreateInteger("Load", 100);
  KIVIParmPublisher_var(ram.Root())->Append(load);
  const KIVIPrdObjectPublisher_var publisher = ram.Root();
  publisher->Publish("Seat", ram.Root()->AddConnector(face, nullptr));
  // SaveProject and Edit fetch the parameter again by this public name, so the name is part of
  // what a saved release has to keep.
  publisher->Publish("Load", load);
}

// Designs the foot beside another component. The path names the component of the foot first and
// the target second, and the input then refers to the "Seat" that the target publishes. It is
// updated at once and handed back, so that the caller can still take its context away.
KIVIPrdContextInput_var Follow(const TestPart& foot, const KIVIProduct_var& component,
                               const KIVIProduct_var& target) {
  // Adds one more box on each call, so two calls leave two in the foot. Join takes the first of
  // them.
  foot.AddBox(1, 1, 1);
  const auto seat =
      KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(target)->GetPublishedObject("Seat"));
  KIVListPtrIUnknown path{component.GetComponent(), target.GetComponent()};
  KIVBaseUnknown_var input;
  Must(KIVIContextualLinkManager_var(foot.Root())->CreateInput(&path, seat, input.Out()));
  KIVISpecObject_var(input)->Update();
  return input;
}

// Joins one face of each of two components. The box is looked up in the reference part, which all
// instances share, but the connector is made through the component, so it means this one
// occurrence.
void Join(const TestAssembly& press, const char* first, const char* second) {
  const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                            .Instanciate("Contact", press.Container());
  const KIVIConnection_var joint =
      KIVIPrdDiscipline_var(press.Root()->GetDiscipline("ASMGEOMETRY", true))
          ->CreateConnection("Joint", constraint, nullptr);
  for (const char* const path : {first, second}) {
    const KIVIProduct_var part = press.Find(path);
    // These lists count from 1, so this is the first box of the part.
    const KIVISpecObject_var box =
        KIVShapeServices::ListShapes(PrdDocumentOf(part->GetReferenceProduct()))[1];
    joint->AddConnector(part->AddConnector(KIVShapeServices::FindElement(box, "Face.2"), nullptr),
                        path);
  }
}

void Resize(const TestDocument& part, double height) {
  const double size[] = {10, 20, height};
  const KIVISpecObject_var box = KIVShapeServices::ListShapes(part.Document())[1];
  Must(KIVShapeServices::ResizeBox(box, size));
}

void Paint(const KIVIVisProperties_var& product, unsigned color) {
  KIVVisPropertiesValues look;
  look.SetValue(KIVVisColor, color);
  Must(product->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
}

// Writes the project in six commands, at times from 1700000000 to 1700000300. The commands are
// kept apart on purpose: the saved files then hold results that were computed at different times,
// and a new name that the press has not seen.
void SaveProject(const TemporaryFolder& folder) {
  // It is static because the clock below captures nothing and could not read a local variable
  // otherwise.
  static long long now = 1700000000;  // seconds, which a command takes less than
  KIVSetClock([] { return now; });
  TestApplication application;
  // Runs the work as one command and moves the clock on only afterwards, so whatever is changed
  // within one command bears the same time, and the next command is a minute later.
  const auto edit = [&](const std::function<void()>& work) {
    application.Do(work);
    now += 60;
  };
  const TestAssembly press("Press"), frame("Frame");
  const TestPart ram("Ram"), foot("Foot");
  edit([&] {
    Publish(ram);
    const KIVIProduct_var inner = frame.Add(frame.Root(), ram);
    const KIVIPrdObjectPublisher_var publisher = frame.Root();
    // The name is first published with nothing behind it. The next line leads it on to the "Seat"
    // of the ram inside, so a foot can follow the frame without naming the ram.
    publisher->Publish("Seat", nullptr);
    publisher->PublishLowerPublication("Seat", KIVIPrdObjectPublisher_var(inner), "Seat");
    // The second ram stands one level deeper, in the reference of "Guides". That makes it
    // "Guides.1/Ram.1" in both frames of the press.
    frame.Add(frame.Add(frame.Root(), "Guides")->GetReferenceProduct(), ram);

    // The frames stand at 0 and 100 on the first axis, the feet at 0, 50 and 100 on the second.
    for (int i = 0; i < 2; ++i) Place(press.Add(press.Root(), frame), 100 * i, 0, 0);
    for (int i = 0; i < 3; ++i) Place(press.Add(press.Root(), foot), 0, 50 * i, 0);
    // The second frame becomes flexible before its ram is raised by 7. The place is given through
    // the path from the press, so it concerns this frame and not the first one.
    KIVIBlockMovable_var(press.Find("Frame.2"))->SetSoft(true);
    Place(press.Find("Frame.2/Ram.1"), 0, 0, 7);
    Paint(press.Find("Frame.1/Guides.1/Ram.1"), 0x336699);
    Must(KIVIPrdGhost_var(press.Find("Foot.3"))->Deactivate());
    Must(KIVIPrdProperties_var(ram.Root())->SetNomenclature("Ram 100"));
  });
  edit([&] {
    Follow(foot, press.Find("Foot.1"), press.Find("Frame.1"));
    // The second input loses its context right after it was made, so the foot is saved with one
    // input of either kind.
    Must(Follow(foot, press.Find("Foot.1"), press.Find("Frame.2"))->UnsetContext());
    Join(press, "Frame.1/Ram.1", "Foot.1");
    KIVUnicodeString name = "Seat";
    const KIVIPrdLink_var link = KIVIAsmPiecesFactory_var(press.Container())->CreatePrdLink("Link");
    Must(link->SetValue(KIVIPrdObjectPublisher_var(press.Find("Frame.2")), name));
    const KIVICkeParm_var load = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(ram.Root())->GetPublishedObject("Load"));
    // The formula stands in the press but reads a parameter of the ram, so it depends on another
    // document.
    const KIVISpecObject_var total =
        KIVICkeParmFactory_var(press.Container())->CreateRelation("Total", {load});
    KIVIParmPublisher_var(press.Root())->Append(total);
  });
  const auto updateAll = [&] {
    // Goes from the press down to the ram. Within each document the inputs come first, then links
    // and formulas, and the root product last.
    for (const TestDocument& document : std::vector<TestDocument>{press, frame, foot, ram}) {
      for (const char* const sort : {"KIVIPrdContextInput", "KIVIPrdLink", "KIVICkeRelation"}) {
        for (const KIVISpecObject_var each : document.Container()->ListMembersHere(sort)) {
          each->Update();
        }
      }
      KIVISpecObject_var(document.Root())->Update();
    }
  };
  // Kept apart from updateAll, so that the joints can be solved on their own after the resize
  // below.
  const auto solve = [&] {
    for (const KIVISpecObject_var joint : ConnectionsOf(press.Root())) joint->Update();
  };
  edit([&] {
    updateAll();
    solve();
  });
  edit([&] {
    // Only the joints are solved for the new height of 35 in this command. Inputs, links and
    // formulas follow in the next one, which in turn leaves the joints alone.
    Resize(ram, 35);
    solve();
  });
  edit(updateAll);
  press.Save(folder);

  // The press learns of a new name only when it is opened.
  const KIVUnicodeString path = frame.Path();
  CloseAllDocuments();
  (void)TestAssembly::Open(path);
  edit([&] { Must(frame.Find("Ram.1")->SetPrdInstanceName("Upper ram")); });
  // Only the frame is written here. The file of the press still holds the former name "Ram.1" and
  // meets "Upper ram" when the project is opened.
  Must(KIVDocumentServices::Save(frame.Document()));
  CloseAllDocuments();
}

// What a user sees of it

std::string StatesOf(const Products& products, const std::vector<TestDocument>& documents) {
  std::string text;
  const auto append = [&](const std::string& name, const KIVISpecObject_var& feature) {
    text += name + (feature->IsUpToDate() ? " is up to date\n" : " is out of date\n");
  };
  for (const KIVIProduct_var& product : products) append(PathOf(product), product);
  for (const Pointer& pointer : ListPointers(documents, products)) {
    // Publications are listed among the pointers, but no line about their state is written.
    if (!pointer.name.starts_with("publication")) append(pointer.name, pointer.feature);
  }
  for (const TestDocument& document : documents) {
    for (const KIVISpecObject_var formula : MembersOf(document, "KIVICkeRelation")) {
      append(std::string("formula ") + formula->GetName().ConvertToChar(), formula);
    }
  }
  return text;
}

// The bill is computed first, then turned into text, and its rows are read last. A failed
// expectation does not stop the function, so the text still shows how far it came.
std::string BillOf(const KIVIAsmBom_var& product) {
  EXPECT_EQ(product->ComputeBom(nullptr), BomComputed);
  EXPECT_EQ(product->ConvertToTxt(), BomConverted);
  std::string text;
  for (const KIVUnicodeString& row : product->GetBom()) {
    const std::string line = row.ConvertToChar();
    if (!line.starts_with("Generated")) text += line + "\n";  // at the present time
  }
  return text;
}

std::string Show(const std::vector<TestDocument>& documents) {
  const KIVIProduct_var press = documents.front().Root();
  // AllBelow gives what is below the press, so the press itself is appended as the last product.
  Products products = AllBelow(press);
  products.push_back(press);
  return Describe(documents, products) + StatesOf(products, documents) + BillOf(press);
}

std::vector<TestDocument> OpenAll(const TemporaryFolder& folder) {
  std::vector<TestDocument> documents;
  for (const char* const file : kFiles) {
    documents.push_back(TestAssembly::Open(folder.File(file)));
  }
  return documents;
}

/// A day's work: another size and load, another name, one part more and one less.
void Edit(TestApplication& application, const std::vector<TestDocument>& documents) {
  // The indices follow kFiles. The foot, at index 3, is reached through the press below.
  const TestDocument &press = documents[0], &frame = documents[1], &ram = documents[2];
  application.Do([&] {
    Resize(ram, 40);
    const KIVICkeParm_var load = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(ram.Root())->GetPublishedObject("Load"));
    Must(load->Valuate(120));
    Must(KIVIPrdProperties_var(press.Find("Frame.1"))->SetInstanceName("Left frame"));
    // Both frames of the press share this reference, so the one new ram appears in each of them.
    TestAssembly::Add(frame.Root(), ram);
    TestAssembly::Remove(press.Find("Foot.2"));
  });
}

// Takes three texts of the project: as opened, after the edit, and after it was saved and opened
// once more. The expected files are the same for each release, so an old file has to end up
// exactly like one that was written just now.
void ReadAndGoOn(const TemporaryFolder& folder) {
  // Each call gives a time ten seconds later than the one before, starting at 1800000010. That is
  // later than all times SaveProject used.
  KIVSetClock([now = 1800000000LL]() mutable { return now += 10; });
  TestApplication application;
  std::vector<TestDocument> documents = OpenAll(folder);
  ExpectCase(Show(documents), "product/tests/releases/opened.txt");
  Edit(application, documents);
  ExpectCase(Show(documents), "product/tests/releases/edited.txt");
  application.Do([&] { KIVISpecObject_var(documents[0].Root())->Update(); });
  documents[0].Save(folder);
  // Without this the last text could come from the documents in memory and would prove nothing
  // about the saved files.
  CloseAllDocuments();
  ExpectCase(Show(OpenAll(folder)), "product/tests/releases/saved.txt");
}

// First the project is written and read by the present code, then each stored release is read.
// Each run has a process of its own, so no open document, clock or name from one run reaches the
// next. A release that fails does not keep the others from being tried.
TEST(Releases, AProjectReadsAlikeAndGoesOnAlike) {
  EXPECT_TRUE(InNewProcess([] {
    const TemporaryFolder folder;
    SaveProject(folder);
    // With KIV_RENEW set, the fresh project is stored as the release of that name, and the loop
    // below reads it too. It must be copied before ReadAndGoOn, which saves the edited project
    // into the same folder. The copy replaces no existing files, so a name that is taken raises an
    // error.
    if (const char* const release = KIVGetEnv("KIV_RENEW")) {
      std::filesystem::copy(folder.Path(), kReleases / release);
    }
    ReadAndGoOn(folder);
  }));
  for (const auto& release : std::filesystem::directory_iterator(kReleases)) {
    if (!release.is_directory()) continue;
    SCOPED_TRACE(release.path().filename());
    EXPECT_TRUE(InNewProcess([&] {
      const TemporaryFolder folder;
      // The work is done on a copy, because ReadAndGoOn saves into its folder and would otherwise
      // change the stored release.
      std::filesystem::copy(release, folder.Path());
      ReadAndGoOn(folder);
    }));
  }
}

}  // namespace
