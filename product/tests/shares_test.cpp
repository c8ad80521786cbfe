// What a machine consists of belongs to several people: a library that one keeps, a sub-assembly at
// which a colleague works, too. Nobody loses anything, and each part is the right one or named.

#include <gtest/gtest.h>

#include <filesystem>
#include <map>

#include "platform/system/KIVSettingRepository.h"
#include "platform/testing/NewProcess.h"
#include "product/KIVProductStructure.h"
#include "product/testing/ShownRoot.h"

namespace {

namespace fs = std::filesystem;

/// What the session tells the user; empties its lists.
std::string Told() {
  std::string text;
  // Both lists count from 1 and are cleared once read, so the next call gives only what was told
  // since. ExpectPartsRightOrNamed needs this to hold messages against the project just opened.
  const auto take = [&](const auto& list) {
    for (int i = 1; i <= list->GetCount(); ++i) {
      text += list->GetError(i)->GetNLSMessage().ConvertToChar() + std::string("\n");
    }
    list->Clear();
  };
  take(KIVISaveLoadError_var(KIVSession::GetPtrSession()));
  take(KIVIReporter_var(KIVSession::GetPtrSession()));
  return text;
}

/// Two projects that use the parts of a library.
class Library {
 public:
  // Motor 80 begins as the file of Motor 71, so two different parts share the file name
  // Motor.KIVPart and differ by folder and part number. Both projects then get the same three
  // parts.
  Library() {
    Make("library/71/Motor.KIVPart", "Motor 71");
    Copy("library/71/Motor.KIVPart", "library/80/Motor.KIVPart", "Motor 80");
    Make("library/screws/Screw.KIVPart", "Screw");
    for (const char* const project : {"projects/Press", "projects/Crane"}) {
      // Skips the nine characters of "projects/", so the machines are called Press and Crane.
      const TestAssembly machine(project + 9);
      for (const auto& [number, file] : m_files) Insert(machine, file);
      Must(KIVDocumentServices::SaveAs(machine.Document(), PathOf(project)));
      CloseAllDocuments();
    }
    // Read after the last save, so these bytes are what later rounds are compared with. Parts that
    // a case makes afterwards come into m_files, but not in here.
    for (const auto& [number, file] : m_files) m_contents[number] = folder.Read(file);
  }

  // Takes a folder or a single file. m_files keeps the former place, because
  // ExpectPartsRightOrNamed looks for the folder that the projects knew, not for the new one.
  void Move(const char* from, const std::string& to) const {
    fs::rename(folder.Path() / from, folder.File(to).ConvertToChar());
  }

  void Make(const std::string& file, const char* partNumber) {
    const TestPart part(partNumber);
    part.AddBox(1, 1, 1);
    Must(KIVDocumentServices::SaveAs(part.Document(), folder.File(file)));
    CloseAllDocuments();
    m_files.emplace(partNumber, file);
  }

  /// A part that begins as a copy of another one, as the next size does, keeps its identity.
  void Copy(const std::string& from, const std::string& to, const char* partNumber) {
    KIVDocument* part = nullptr;
    Must(KIVDocumentServices::Open(folder.Write(to, folder.Read(from)), part));
    const KIVIPrdProperties_var properties(PrdGiveDocRootProduct(part));
    Must(properties->SetPartNumber(partNumber));
    // The Screw for the trials is given the number it had already, so the revision is what tells
    // it from the original when bytes are compared.
    Must(properties->SetRevision("B"));
    Must(KIVDocumentServices::Save(part));
    CloseAllDocuments();
    // An existing entry stays: a second Screw in trials/screws does not replace
    // library/screws/Screw.KIVPart as the wanted file.
    m_files.emplace(partNumber, to);
  }

  void SearchIn(const std::vector<const char*>& folders) const {
    std::vector<KIVUnicodeString> paths;
    for (const char* const each : folders) paths.push_back((folder.Path() / each).c_str());
    KIVSettingRepository::GetRepository("DocumentSearchOrder")
        ->StoreSetting("Directories", paths.data(), std::ssize(paths));
  }

  /// Opens both projects, each with a window.
  void ExpectPartsRightOrNamed() const {
    for (const char* const project : {"projects/Press", "projects/Crane"}) {
      SCOPED_TRACE(project);
      const TestAssembly machine = TestAssembly::Open(PathOf(project));
      const ShownRoot window(machine.Root());
      // Asked once the window is there, so messages from showing the parts count as well as those
      // from opening.
      const std::string told = Told();
      const std::vector<KIVIProduct_var> components = ChildrenOf(machine.Root());
      EXPECT_EQ(components.size(), m_contents.size());
      for (const KIVIProduct_var& each : components) {
        // The instance name without its last suffix is the key of both maps: "Motor 80.1" gives
        // "Motor 80".
        const std::string name = NameOf(each), number = name.substr(0, name.rfind('.'));
        const fs::path used = KIVPrdReferencePath(each).ConvertToChar();
        const std::string content = folder.Read(fs::relative(used, folder.Path()));
        const fs::path wanted = folder.Path() / m_files.at(number);
        // A part is right by its bytes, not by its name or number. The Screw in trials/screws has
        // revision B, so if it is used, the user must have been told the folder library/screws,
        // where the right one was.
        EXPECT_TRUE(content == m_contents.at(number) ||
                    told.find(wanted.parent_path()) != told.npos)
            << name << " is " << used << ", and the user is told: " << told;
      }
    }
    CloseAllDocuments();
  }

 private:
  KIVUnicodeString PathOf(const std::string& project) const {
    return folder.File(project + "/Machine.KIVProduct");
  }
  void Insert(const TestAssembly& machine, const std::string& file) const {
    KIVDocument* part = nullptr;
    KIVIAProduct_var component;
    Must(KIVDocumentServices::Open(folder.File(file), part));
    const KIVIAProduct_var reference(PrdGiveDocRootProduct(part));
    Must(KIVIAProducts_var(machine.Root())->AddComponent(reference, component.Out()));
  }

  const TemporaryFolder folder;
  std::map<std::string, std::string> m_files, m_contents;  // By part number.
};

TEST(Shares, APartOfALibraryIsTheRightOneOrNamedWhateverHappensToTheLibrary) {
  const struct {
    const char* what;
    std::function<void(Library&)> happens;
  } cases[] = {
      {"nothing", [](auto&) {}},
      {"a folder has moved", [](auto& library) { library.Move("library/80", "library/ac/80"); }},
      {"it has moved, and all folders are searched",
       [](auto& library) {
         library.Move("library", "standard");
         library.SearchIn({"standard/71", "standard/80", "standard/screws"});
       }},
      {"only the copy is left",
       [](auto& library) {
         // The search list now leads only to the Motor.KIVPart of Motor 71, which has the wanted
         // file name but is the wrong part for Motor 80.
         library.Move("library/80", "withdrawn");
         library.SearchIn({"library/71"});
       }},
      {"a copy with the same number is found first",
       [](auto& library) {
         library.Copy("library/screws/Screw.KIVPart", "trials/screws/Screw.KIVPart", "Screw");
         library.Move("library/screws", "standard/screws");
         library.SearchIn({"trials/screws", "standard/screws"});
       }},
      {"a part was withdrawn",
       [](auto& library) { library.Move("library/screws/Screw.KIVPart", "old/Screw.KIVPart"); }},
      {"another part has its name",
       [](auto& library) { library.Make("library/screws/Screw.KIVPart", "Screw A2"); }},
      {"the share is away", [](auto& library) { library.Move("library", "away"); }},
  };
  for (const bool hasCache : {false, true}) {
    for (const auto& c : cases) {
      SCOPED_TRACE(c.what + std::string(hasCache ? ", with the cache on" : ""));
      // A process for each pairing of case and cache mode keeps the session of one from reaching
      // the next. ASSERT_TRUE ends the test at the first pairing that fails.
      ASSERT_TRUE(InNewProcess([&] {
        Library library;
        KIVCacheSetting::CreateCacheSetting()->SetActivationMode(hasCache);
        // Nothing has been disturbed yet, so a failure here points to the setting up and not to
        // the case.
        library.ExpectPartsRightOrNamed();
        c.happens(library);
        library.ExpectPartsRightOrNamed();
      }));
    }
  }
}

/// Two people have one machine open, and change the same unit.
TEST(Shares, WhoDoesWhatARefusedSaveSaysHasTheWorkOfBoth) {
  const TemporaryFolder folder;
  {
    const TestAssembly machine("Machine"), unit("Unit");
    unit.Add(unit.Root(), "Bolt");
    machine.Add(machine.Root(), unit);
    // The link is kept in the machine but points at a product inside the unit, so the two files
    // have to fit together.
    const KIVIPrdLink_var link =
        KIVIAsmPiecesFactory_var(machine.Container())->CreatePrdLink("Link");
    Must(link->SetProductValue(machine.Find("Unit.1/Bolt.1")));
    machine.Save(folder);
    CloseAllDocuments();
  }
  TestApplication application;
  const auto open = [&](const char* name) {
    return TestAssembly::Open(folder.File(name + std::string(".KIVProduct")));
  };
  const auto rename = [&](const TestAssembly& machine) {
    const KIVIProduct_var unit = machine.Find("Unit.1")->GetReferenceProduct();
    application.Do([&] { Must(KIVIAProduct_var(FindBelow(unit, "Bolt.1"))->SetName("Screw")); });
    return PrdDocumentOf(unit);
  };

  const TestAssembly machine = open("Machine");
  // The colleague saves Unit while this session still holds the former one. From here on the file
  // has Washer.1, which the open unit lacks.
  ASSERT_TRUE(InNewProcess([&] {
    const TestAssembly unit = open("Unit");
    unit.Add(unit.Root(), "Washer");
    Must(KIVDocumentServices::SaveAll());
  }));
  KIVDocument* const unit = rename(machine);
  application.Do([&] { machine.Add(machine.Root(), "Cover"); });
  EXPECT_EQ(ErrorKeyOf(KIVDocumentServices::SaveAll()), "ERR_2027");
  const auto expectLinkLeadsTo = [&](const char* path) {
    const TestAssembly opened = open("Machine");
    const KIVIPrdLink_var link(opened.Container()->ListMembersHere("KIVIPrdLink")[1]);
    KIVIProduct_var target;
    (void)link->ResolveProduct(target.Out());
    EXPECT_EQ(target, opened.Find(path));
  };
  EXPECT_TRUE(InNewProcess([&] {
    CloseAllDocuments();
    expectLinkLeadsTo("Unit.1/Bolt.1");  // the machine has not been saved without its unit
  }));

  // The own unit is put aside under another name, and the machine is saved with its cover. After
  // closing, Unit comes from the colleague's file, and the rename is done again on that.
  Must(KIVDocumentServices::SaveCopy(unit, folder.File("My unit.KIVProduct")));
  Must(KIVDocumentServices::Save(machine.Document()));
  CloseAllDocuments();
  rename(open("Machine"));
  Must(KIVDocumentServices::SaveAll());
  CloseAllDocuments();
  expectLinkLeadsTo("Unit.1/Screw");
  // Screw is the renamed Bolt.1, Washer.1 comes from the colleague, and Cover.1 is the addition
  // that the refused SaveAll had not written.
  EXPECT_EQ(open("Machine").Dump(),
            "Machine\n  Unit.1\n    Screw (Bolt)\n    Washer.1\n  Cover.1\n");
}

}  // namespace
