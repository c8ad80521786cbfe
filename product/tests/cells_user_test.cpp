// Another user loads, edits and leaves single cells of a plant whose cells share their parts. A
// load passes over the places that go on showing the picture of a part, so each must show it.

#include <gtest/gtest.h>

#include <array>
#include <filesystem>
#include <optional>
#include <random>
#include <set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/ForEachSeed.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/tree/KIVRedrawObject.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/PrdPictures.h"
#include "product/model/PrdBags.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

namespace {

// A box has six faces of two triangles each, so a part with two boxes must draw 2 * 12 = 24
// triangles.
constexpr int kStepsOfASeed = 60, kTrianglesOfABox = 12;

// Sums the triangles of the meshes in the bag and in bags nested within it. A representation that
// is neither mesh nor bag counts as 0, which Check() takes for a blank place.
int TrianglesIn(const KIVRep& rep) {
  if (const auto* const mesh = dynamic_cast<const KIV3DMeshRep*>(&rep))
    return mesh->GetNbTriangles();
  int count = 0;
  if (const auto* const bag = dynamic_cast<const KIV3DBagRep*>(&rep)) {
    bag->ForEachChild([&](const KIVRep& child) { count += TrianglesIn(child); });
  }
  return count;
}

// Takes random steps on the plant and keeps beside it what each place ought to show: m_saved for
// the boxes in the files, m_simple for the chosen shapes and m_hasLostPictures for pictures that
// may be missing. Check() compares this with what is drawn, so a step that changes one of these
// must keep the record in line.
class CellsUser {
 public:
  explicit CellsUser(unsigned seed) : m_random(seed) {
    const TestAssembly unit("Unit"), cell("Cell"), other("Other");
    for (const TestPart& part : m_parts) {
      part.AddBox(1, 1, 1);
      AddSimpleShape(part);
      unit.Add(unit.Root(), part);
      cell.Add(cell.Root(), part);
    }
    cell.Add(cell.Root(), unit);
    other.Add(other.Root(), unit);
    other.Add(other.Root(), m_parts[0]);
    // A cell holds three parts and a unit of three more, the other assembly a unit and one part.
    // Three of each make 3 * (6 + 4) = 30 places for only three parts.
    for (int i = 0; i < 3; ++i) {
      m_plant.Add(m_plant.Root(), cell);
      m_plant.Add(m_plant.Root(), other);
    }
    m_plant.Save(m_folder);
    CloseAllDocuments();
    // Set while no document is open, so that Open() already loads the plant under this mode.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    Open();
  }
  ~CellsUser() {
    // Members die only after this body, so the tree and the view have to go by hand before their
    // documents are closed.
    m_tree.reset();
    m_view.reset();
    CloseAllDocuments();
  }

  void Work() {
    // A failed ASSERT leaves only Check(), so the other places of that step are still checked;
    // this condition then ends the walk before the next step.
    for (int step = 0; step < kStepsOfASeed && !testing::Test::HasFailure(); ++step) {
      Step();
      // About one step in three goes unchecked, so that its effects meet those of the next step.
      if (Below(3) == 0) continue;
      // What was edited outside a transaction is drawn at the next end of one.
      m_application.Do([] {});
      for (const KIVIProduct_var& place : Places()) Check(place);
    }
  }

 private:
  using Products = std::vector<KIVIProduct_var>;

  void Open() {
    TestAssembly::Open(m_plant.Path());  // makes lost visualization files again
    m_hasLostPictures = false;
    m_view.emplace(m_plant.Root());
  }

  /// A further shape of the part, of a single triangle.
  static void AddSimpleShape(const TestPart& part) {
    const double corners[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
    KIVISpecObject_var shape, face;
    Must(KIVShapeServices::MakeShape(part.Container(), "Triangle", shape));
    Must(KIVShapeServices::AddElement(shape, "Face.1", corners, face));
    part.Root()->AddShapeRepresentation(KIVILinkableObject_var(shape), "Simple");
  }

  void Step() {
    // The ranges below are weights out of 29: 5 for loading, 10 for changing the mode, 4 for
    // choosing a shape, 1 for reopening. A new step needs a larger total.
    const unsigned lot = Below(29);
    const KIVIProduct_var place = AnyOf(Places()), cell = AnyOf(ChildrenOf(m_plant.Root()));
    KIVIProduct_var chosen = Below(3) ? cell : place;
    const std::size_t part = Below(m_parts.size());
    if (lot < 5) {
      Note("load " + NameOf(chosen));
      Must(KIVPrdLoadServices::Load(chosen));
    } else if (lot < 15) {
      const char* const modes[] = {"VisuMode", "VisuMode", "VisuMode", "ProdMode",
                                   "EditMode", "EditMode", "BRepMode"};
      const char* const mode = modes[Below(std::size(modes))];
      // The inner parentheses make a std::string first; two plain character pointers could not be
      // added.
      Note(mode + (" for " + NameOf(chosen)));
      Must(KIVIPrdWorkMode_var(chosen)->ChangeWorkMode(mode));
    } else if (lot < 17) {
      Note("edit " + std::to_string(part));
      KIVDocument* document = nullptr;
      Must(KIVDocumentServices::Open(m_parts[part].Path(), document));
      const auto edit = [&] { m_parts[part].AddBox(2, 2, 2); };
      if (Below(3) == 0) {
        Note("outside a transaction");
        // Nothing is drawn for this edit until a transaction ends: the empty one in Work(), or one
        // of a later step if the check is skipped.
        edit();
        return;
      }
      m_application.Do(edit);
      if (Below(3) == 0) {
        Note("and undo that");
        // No record needs mending here, since Check() counts the boxes of an open part in its
        // document.
        m_parts[part].Undo();
      }
    } else if (lot < 19) {
      Note("save");
      Save();
    } else if (lot == 19) {
      Note("ask for the shape of " + NameOf(place));
      (void)PrdActiveRepOf(place);
    } else if (lot == 20) {
      Note(m_tree ? "close the tree" : "show the tree");
      if (m_tree) return m_tree.reset();
      m_tree.emplace();
      m_tree->GetController()->SetDepth(-1);
      m_tree->AddRoot(cell);
    } else if (lot == 21) {
      Note("somebody else saves " + std::to_string(part));
      SaveElsewhere(part);
    } else if (lot == 22) {
      Note("look again");
      m_view.reset();
      m_view.emplace(m_plant.Root());
    } else if (lot == 23) {
      Note("lose the visualization files");
      // Stays set until Open(), as places whose part is not open may be blank from now on.
      m_hasLostPictures = true;
      for (const auto& file : std::filesystem::directory_iterator(m_folder.Path())) {
        if (file.path().extension() == ".cgr") std::filesystem::remove(file.path());
      }
    } else if (lot < 28) {
      Choose(place, Below(3) ? "Simple" : "Default");
    } else {
      Note("save and reopen");
      // Saving comes before closing, so that earlier edits reach the files and m_saved counts
      // them.
      Save();
      m_tree.reset();
      m_view.reset();
      CloseAllDocuments();
      Open();
    }
  }

  /// Chooses a shape for the place, for the component that it shows, or for all places of that.
  void Choose(const KIVIProduct_var& place, const std::string& shape) {
    KIVISpecObject_var component(place);
    while (KIVSpecCopies::IsCopy(component)) component = component->GetReference();
    const unsigned lot = Below(3);
    const bool isForAll = lot == 0, isForDesign = lot == 1;
    Note("choose \"" + shape + "\" for " + PathOf(place) +
         (isForAll      ? " and all like it"
          : isForDesign ? " in its assembly alone"
                        : ""));
    const KIVIProductInSession_var chooser(lot < 2 ? component : KIVISpecObject_var(place));
    m_application.Do([&] {
      Must(chooser->SetActiveShapeRep(shape.c_str(), 1, isForAll, KIVRep3D, 1, /*persist=*/1));
    });
    for (const KIVIProduct_var& each : Places()) {
      // A choice for the assembly alone is meant for no place, so m_simple stays as it was and
      // Check() expects no change.
      const bool isMeant = isForAll ? KIVSpecObjServices::IsMadeFrom(each, component)
                                    : !isForDesign && each == place;
      if (!isMeant) continue;
      // The casts give both branches one type, as insert and erase return different ones.
      shape == "Simple" ? (void)m_simple.insert(PathOf(each)) : (void)m_simple.erase(PathOf(each));
    }
  }

  void Save() {
    if (m_plant.Document()) Must(KIVDocumentServices::Save(m_plant.Document()));
    for (const TestPart& part : m_parts) {
      // A part that is not open keeps its earlier count in m_saved, for its file does not change.
      if (!part.Document()) continue;
      m_saved[&part - &m_parts[0]] = BoxesOf(part);
      Must(KIVDocumentServices::Save(part.Document()));
    }
  }

  /// While the plant is closed here.
  void SaveElsewhere(std::size_t part) {
    // Keeps the edits made so far; the second Save() below records the added box in m_saved.
    Save();
    m_tree.reset();
    m_view.reset();
    CloseAllDocuments();
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::Open(m_parts[part].Path(), document));
    m_parts[part].AddBox(3, 3, 3);
    Save();
    CloseAllDocuments();
    Open();
  }

  static int BoxesOf(const TestPart& part) {
    return KIVShapeServices::ListShapes(part.Document()).Size() - 1;  // without the simple one
  }

  // The root gives "", so a path looks like "/Cell.1/Part1.1". Names repeat between cells but
  // paths do not, and as text they outlast closing the documents.
  static std::string PathOf(const KIVIProduct_var& place) {
    const KIVIProduct_var father = place->GetFatherProduct();
    return father ? PathOf(father) + "/" + NameOf(place) : "";
  }

  /// All places of parts.
  Products Places() const {
    Products places;
    const std::function<void(const KIVIProduct_var&)> add = [&](const KIVIProduct_var& product) {
      const Products below = ChildrenOf(product);
      if (below.empty()) places.push_back(product);
      for (const KIVIProduct_var& each : below) add(each);
    };
    add(m_plant.Root());
    return places;
  }

  void Check(const KIVIProduct_var& place) const {
    const std::string name = PathOf(place);
    // Reads a single digit, so the parts must be named "Part" and 0 to 9, matching their index in
    // m_parts.
    const std::size_t part = NameOf(place)[4] - '0';  // "Part1.1"
    // An open part shows its unsaved edits too, a closed one only what its file holds.
    const int boxes = m_parts[part].Document() ? BoxesOf(m_parts[part]) : m_saved[part];
    const KIVRep* const drawn = KIVI3DGeoVisu_var(place)->GiveRep();
    ASSERT_TRUE(drawn) << name << m_story;
    const int triangles = TrianglesIn(*drawn);
    // Zero triangles pass only if files were lost and the part is not open to draw from; a wrong
    // count other than zero always fails.
    const bool mayBeBlank = m_hasLostPictures && !m_parts[part].Document();
    if (triangles != 0 || !mayBeBlank) {
      ASSERT_EQ(triangles, m_simple.contains(name) ? 1 : boxes * kTrianglesOfABox)
          << name << m_story;
    }
    // A place that no longer shows the picture, or whose component is in a tree, must be singled
    // out.
    const bool isLikeOthers =
        PrdShowsPicture(place) && !KIVRedrawObject::IsInTree(place.GetComponent());
    ASSERT_TRUE(KIVSpecCopies::IsSingledOut(place) || isLikeOthers)
        << "nobody has told that " << name << " differs from its picture" << m_story;
  }

  // The count must not be 0, so AnyOf() needs a list with something in it.
  unsigned Below(std::size_t count) { return m_random() % count; }
  KIVIProduct_var AnyOf(const Products& products) { return products[Below(products.size())]; }
  void Note(const std::string& words) { m_story += "\n" + words; }

  std::mt19937 m_random;
  std::string m_story = "\nafter the steps";
  const TemporaryFolder m_folder;
  // Declared before the parts and the plant, so it is built before them and destroyed after them.
  TestApplication m_application;
  const std::array<TestPart, 3> m_parts{TestPart("Part0"), TestPart("Part1"), TestPart("Part2")};
  std::array<int, 3> m_saved{1, 1, 1};  ///< How many boxes the file of each part has.
  std::set<std::string> m_simple;       ///< The places that show the simple shape.
  const TestAssembly m_plant{"Plant"};
  bool m_hasLostPictures = false;
  std::optional<ShownRoot> m_view;
  std::optional<KIVNavigBox> m_tree;
};

TEST(CellsUser, SeesEachPartAsItIsWhereverItIs) {
  // Each seed gets a plant of its own, whose destructor closes the documents before the next
  // begins.
  ForEachSeed(6, [](unsigned seed) { CellsUser(seed).Work(); });
}

}  // namespace
