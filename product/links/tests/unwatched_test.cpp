// Random edits while nobody looks at a link. A look enters the link at its target again, and so
// hides that it had lost its place there and would miss the next rename.

#include <gmock/gmock.h>

#include <random>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdQueries.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A line of two pumps with a bolt each. A link of every kind points at the bolt of the second one.
class Unwatched {
 public:
  // The pump goes into the line twice, so the target in Pump.2 has a twin in Pump.1, and a link
  // that slips to the twin counts as lost. The seed fixes all later draws, so a failing run can be
  // repeated.
  explicit Unwatched(unsigned seed) : m_random(seed) {
    m_pump.Add(m_pump.Root(), m_bolt);
    m_line.Add(m_line.Root(), m_pump);
    m_line.Add(m_line.Root(), m_pump);
    m_bolt.AddBox(1, 1, 1);
    const KIVIProduct_var target = m_line.Find("Pump.2/Bolt.1");
    m_application.Do([&] {
      // Face.2 gets a connector without a publication, Face.3 one published as Head, and Face.1
      // neither, so the three geometry links below start from different situations.
      m_bolt.Root()->AddConnector(Face("Face.2"), nullptr);
      const auto published = m_bolt.Root()->AddConnector(Face("Face.3"), nullptr);
      Publisher()->Publish("Head", published);

      Must(NewLink("Product")->SetProductValue(target));
      for (const char* face : {"Face.1", "Face.2", "Face.3"}) {
        KIVUnicodeString representation;
        Must(NewLink(face)->SetGeometryValue(target, representation, Face(face)));
      }
      Must(KIVIVirtualLink_var(NewLink("Virtual"))
               ->SetVirtualConnector(Face("Face.4"), KIVIConnectable_var(target), 0, nullptr,
                                     nullptr, nullptr));
    });
  }

  // Makes one random change and keeps the three name members in step with what stands afterwards,
  // because LostPaths compares the links with them. New names carry the step number, N1, N2 and so
  // on, so a rename never meets a name given earlier.
  void Step() {
    const std::string name = "N" + std::to_string(++m_steps);
    const KIVIProduct_var pump = m_line.Find(m_pumpName);
    const bool isLoaded = m_pump.Document() != nullptr;
    // Without the pump document only cases 0 to 3 can be drawn: they edit the line or load the
    // pump again. Edits inside the pump need Bolt(), which searches that document.
    switch (Below(isLoaded ? 11 : 4)) {
      case 0:
        if (Edit("rename pump", m_line, [&] { Rename(pump, name); })) m_pumpName = name;
        break;
      case 1:
        Edit("switch pump", m_line, [&] { Switch(pump); });
        break;
      case 2:
        Edit("move pump", m_line, [&] { Place(pump, m_steps, 0, 0); });
        break;
      case 3:
        isLoaded ? Unload(pump) : Load();
        break;
      case 4:
        if (Edit("rename bolt", m_pump, [&] { Rename(Bolt(), name); })) m_boltName = name;
        break;
      case 5:
        Edit("switch bolt", m_pump, [&] { Switch(Bolt()); });
        break;
      case 6:
        Edit("resize bolt", m_bolt, [&] {
          // The length follows the step, 1 + 7 = 8 at step 7, so each resize is a real change.
          const double size[] = {1.0 + m_steps, 1, 1};
          Must(KIVShapeServices::ResizeBox(Box(), size));
        });
        break;
      case 7:
        if (Edit("rename publication", m_bolt,
                 [&] { Publisher()->RenamePublication(m_publicName.c_str(), name.c_str()); })) {
          m_publicName = name;
        }
        break;
      case 8:
        PublishAgain();
        break;
      case 9:
        Edit("turn flexible or rigid", m_line, [&] {
          const KIVIBlockMovable_var assembly(pump);
          assembly->IsSoft() ? assembly->MakeRigidAssembly(nullptr)
                             : assembly->MakeSoftAssembly(nullptr);
        });
        break;
      case 10:
        m_log += "reopen; ";
        m_line.Reopen(m_folder);
    }
  }

  /// The paths that no longer lead to the bolt, by their names.
  std::string LostPaths() const {
    // With the pump renamed to N3 this is ":Product!Components:N3!Components:Bolt.1!". The closing
    // mark keeps Bolt.1 from matching Bolt.10.
    const std::string bolt =
        ":Product!Components:" + m_pumpName + "!Components:" + m_boltName + "!";
    std::string lost;
    for (const KIVISpecAttrAccess_var link : m_line.Container()->ListMembersHere("KIVIPrdLink")) {
      // The stored path is read as an attribute. Asking the link for its target would be a look,
      // which could hide the loss.
      const std::string path = link->GetString(link->GetAttrKey("_TechnoPath")).ConvertToChar();
      const bool isPublic = path.find("Publication:") != path.npos;
      // A path through a publication must also carry its current name directly after the bolt, at
      // first "Publication:Head!".
      if (path.find(bolt + (isPublic ? "Publication:" + m_publicName + "!" : "")) == path.npos) {
        lost += "\n" + path;
      }
    }
    return lost.empty() ? "" : m_log + lost;
  }

 private:
  // Gives 0 to limit - 1, so limit must be positive. Each call advances m_random, so an added draw
  // changes all later edits of a seed.
  int Below(int limit) { return static_cast<int>(m_random() % limit); }

  KIVIPrdLink_var NewLink(const char* name) {
    return KIVIAsmPiecesFactory_var(m_line.Container())->CreatePrdLink(name);
  }
  KIVIProduct_var Bolt() const { return m_pump.Find(m_boltName); }
  KIVIPrdObjectPublisher_var Publisher() const { return m_bolt.Root(); }
  KIVISpecObject_var Box() const { return KIVShapeServices::ListShapes(m_bolt.Document())[1]; }
  KIVILinkableObject_var Face(const char* name) const {
    return KIVShapeServices::FindElement(Box(), name);
  }

  static void Rename(const KIVIProduct_var& product, const std::string& name) {
    Must(KIVIAProduct_var(product)->SetName(name.c_str()));
  }
  static void Switch(const KIVIPrdGhost_var& product) {
    Must(product->IsActive() ? product->Deactivate() : product->Activate());
  }

  /// One command, which is kept, undone, or undone and redone. Answers whether it stands.
  bool Edit(const char* what, const TestDocument& document, const std::function<void()>& edit) {
    m_application.Do(edit);
    // 0 undoes the edit, 1 undoes and redoes it, 2 and 3 keep it.
    const int then = Below(4);
    if (then < 2) document.Undo();
    if (then == 1) document.Redo();
    m_log += std::string(what) + (then == 0 ? ", undone; " : then == 1 ? ", redone; " : "; ");
    // Callers take over a new name only on true, since after a plain undo the old one is in force
    // again.
    return then > 0;
  }

  void PublishAgain() {
    const KIVUnicodeString name = m_publicName.c_str();
    // The object must be fetched while it is still published under this name.
    const KIVBaseUnknown_var object = PrdPublishedObject(Publisher(), name);
    // If the unpublishing was undone, the publication is still there. Otherwise a second command
    // outside Edit restores it, so m_publicName is valid again after the step.
    if (Edit("publish again", m_bolt, [&] { Publisher()->Unpublish(name); })) {
      m_application.Do([&] { Publisher()->Publish(name, object); });
    }
  }

  void Unload(KIVIProduct_var pump) {
    m_log += "unload; ";
    // Load reads the pump from this folder, so it has to be saved before it is unloaded.
    m_line.Save(m_folder);
    m_line.Document()->EmptyUndo();
    m_application.Do([&] { Must(KIVPrdLoadServices::Unload(pump, nullptr)); });
  }

  void Load() {
    m_log += "load; ";
    TestAssembly::Open(m_folder.File("Pump.KIVProduct"));
  }

  std::mt19937 m_random;
  // Members are destroyed in reverse order, so the application and the folder outlive the
  // documents.
  TestApplication m_application;
  const TemporaryFolder m_folder;
  const TestAssembly m_line{"Line"}, m_pump{"Pump"};
  const TestPart m_bolt{"Bolt"};
  std::string m_pumpName = "Pump.2", m_boltName = "Bolt.1", m_publicName = "Head";
  std::string m_log;
  int m_steps = 0;
};

// The paths are checked after each of the 20 steps, so the first loss stops the test at the step
// that showed it, with the seed and the log of edits in the message.
TEST(UnwatchedLinks, FollowEveryRename) {
  for (unsigned seed = 0; seed < 30; ++seed) {
    SCOPED_TRACE(seed);
    Unwatched links(seed);
    for (int step = 0; step < 20; ++step) {
      links.Step();
      ASSERT_EQ(links.LostPaths(), "");
    }
    // The next seed makes documents with the same names again.
    CloseAllDocuments();
  }
}

}  // namespace
