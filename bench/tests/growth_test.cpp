// What must not cost more in a larger assembly. Counted, not timed: requests of memory, which a
// search that grows nearly always makes.

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <atomic>
#include <filesystem>
#include <optional>

#include "bench/Allocations.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVSlabs.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/tree/KIVNavigBox.h"
#include "product/bom/KIVAsmBom.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIPrdWorkMode.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/testing/ShownRoot.h"
#include "product/testing/TestAssembly.h"

namespace {

// It is not set back to zero. Whoever measures takes the value before and after and subtracts.
// Being atomic, it also counts calls from other threads correctly.
std::atomic<int> s_looks = 0;

}  // namespace

/// In place of the system's own, which the library asks about files.
extern "C" int stat(const char* path, struct stat* answer) noexcept {
  // Counted before the answer is known, so a question about a file that does not exist counts as
  // well. LooksForLostParts depends on that.
  ++s_looks;
  // With AT_FDCWD and no flags this answers as stat does: relative paths start at the working
  // directory and symbolic links are followed. A call of stat here would only come back to this
  // function.
  return fstatat(AT_FDCWD, path, answer, 0);
}

namespace {

using Work = std::function<void()>;

// RequestsFor runs a work this often to warm up and as often again to count. A work that uses
// something up each time therefore needs twice as many of it, as in PlacedParts.
constexpr int kTimes = 10;

/// A root with so many components of one part.
struct Machine {
  // One transaction adds them all, so the bolts together are one step for Undo.
  explicit Machine(int size) {
    application.Do([&] {
      for (int i = 0; i < size; ++i) bolts.push_back(line.Add(line.Root(), bolt));
    });
  }
  // Runs before the members are destroyed, so the documents close while the application still
  // exists.
  ~Machine() { CloseAllDocuments(); }

  // With 40 bolts this is index 20. The list must not be empty. It is not updated by the works, so
  // after a replacement it still names the component that was there first.
  KIVIProduct_var Middle() const { return bolts[bolts.size() / 2]; }

  // Declared first, so it is there before the assembly and the parts are made and goes after them.
  TestApplication application;
  const TestAssembly line{"Line"};
  // The screw is not placed by the constructor. It is the other part for Replace, and the one
  // whose face changes in ChangeAGeometry.
  const TestPart bolt{"Bolt"}, screw{"Screw"};
  std::vector<KIVIProduct_var> bolts;
};

// Joins a base and a number: Name("New", 3) gives "New3".
KIVUnicodeString Name(const char* base, std::size_t i) {
  return (base + std::to_string(i)).c_str();
}

Work AddAndUndo(Machine& machine) {
  // The parameter is itself a reference, so the capture reaches the machine of the caller, which
  // must outlive the work. Adding and undoing leaves the assembly as it was, so each run meets the
  // same size.
  return [&] {
    machine.application.Do([&] { machine.line.Add(machine.line.Root(), machine.bolt); });
    machine.line.Undo();
  };
}

Work Replace(Machine& machine) {
  // The state lives in the lambda. present is what the last run put in, since the component before
  // it has gone, and isScrew makes the part alternate: the first run puts in a screw, the second a
  // bolt.
  return [&, present = KIVIAProduct_var(machine.Middle()), isScrew = false]() mutable {
    isScrew = !isScrew;
    const KIVIAProduct_var reference = (isScrew ? machine.screw : machine.bolt).Root();
    KIVIAProduct_var successor;
    machine.application.Do([&] {
      Must(KIVIAProducts_var(machine.line.Root())
               ->ReplaceProduct(present, reference, 0, successor.Out()));
    });
    // The next run has to replace this one.
    present = successor;
  };
}

/// Each component has had a link and a publication. Only the middle one is left.
void BreakLinks(Machine& machine) {
  // The part publishes "Body" first. Each component of it can then be asked for a publication of
  // that name.
  const KIVIProduct_var part = machine.bolt.Root();
  KIVIPrdObjectPublisher_var(part)->Publish("Body", part->AddConnector(part, nullptr));
  machine.application.Do([&] {
    const KIVIAsmPiecesFactory_var factory(machine.line.Container());
    for (const KIVIProduct_var& each : machine.bolts) {
      Must(KIVIPrdLink_var(factory->CreatePrdLink(""))->SetProductValue(each));
      const KIVISpecObject_var body = PrdFindPublication(each, "Body");
      // The name of the component serves as the name of the publication, which keeps the names in
      // the root apart.
      KIVIPrdObjectPublisher_var(machine.line.Root())->Publish(NameOf(each).c_str(), body);
    }
    for (const KIVIProduct_var& each : machine.bolts) {
      // Links and publications are not removed with their components. Among 40, the root keeps
      // those of 39 that have gone.
      if (each != machine.Middle()) machine.line.Remove(each);
    }
  });
}

Work ReplaceAmongBrokenLinks(Machine& machine) {
  // This happens while the work is prepared, so it is not counted.
  BreakLinks(machine);
  return Replace(machine);
}

Work RemoveAndUndoAmongBrokenLinks(Machine& machine) {
  BreakLinks(machine);
  return [&] {
    // The middle component is the one that BreakLinks spares. The Undo brings it back, so the next
    // run finds it again.
    machine.application.Do([&] { machine.line.Remove(machine.Middle()); });
    machine.line.Undo();
  };
}

/// An assembly above shows them all. It was closed when one that it had placed was removed.
Work UndoWhileAPlaceIsLost(Machine& machine) {
  // Shared with the work, so the files of the plant stay on the disk as long as the work can run.
  const auto folder = std::make_shared<TemporaryFolder>();
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), machine.line);
  // This place is given in the plant, to a bolt inside the line. It is the place that is lost when
  // that bolt goes.
  Place(plant.Find("Line.1/Bolt.1"), 1, 0, 0);
  plant.Save(*folder);
  // Read before the document is removed, because the plant is opened again by this path.
  const KIVUnicodeString file = plant.Path();
  Must(KIVDocumentServices::Remove(plant.Document()));
  // The first bolt goes while the plant is closed. The work moves the middle one, a different
  // component, so it can run although the first stays away.
  machine.application.Do([&] { machine.line.Remove(machine.bolts.front()); });
  (void)TestAssembly::Open(file).Dump();
  return [&machine, folder] {
    machine.application.Do([&] { Place(machine.Middle(), 1, 0, 0); });
    machine.line.Undo();
  };
}

Work MoveInView(Machine& machine) {
  // The work holds the view, so it stays open through all runs. It is shared because std::function
  // needs something that can be copied.
  const auto view = std::make_shared<ShownRoot>(machine.line.Root());
  return [&, view, x = 0]() mutable {
    machine.application.Do([&] { Place(machine.Middle(), ++x, 0, 0); });  // the view hears then
  };
}

Work AskWhetherUpToDate(Machine& machine) {
  return [&] { (void)KIVISpecObject_var(machine.Middle())->IsUpToDate(); };
}

Work ResolvePath(Machine& machine) {
  // The path is put together once, when the work is prepared, so only the resolving is counted. It
  // names the middle component between "Components:" and "!".
  return [&, path = "Components:" + KIVUnicodeString(NameOf(machine.Middle()).c_str()) + "!"] {
    KIVBaseUnknown_var found;
    Must(KIVITechnoLinkableComponents_var(machine.line.Root())
             ->GetObject(path.ConvertToWChar(), IID_KIVIProduct, &found.Out()));
  };
}

Work ListChildrenOfOne(Machine& machine) {
  return [&] {
    // The caller owns the list that GetChildren returns. The pointer deletes it at the end of each
    // run.
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> children(
        KIVINavigateObject_var(machine.Middle())->GetChildren());
  };
}

Work InsertADocument(Machine& machine) {
  // Each call makes a new part with the next number in its name and places it.
  const auto insert = [&, count = 0]() mutable {
    machine.application.Do(
        [&] { machine.line.Add(machine.line.Root(), TestPart(Name("New", ++count))); });
  };
  // A copy with a count of its own, and it is this copy that is returned. After 40 calls here the
  // work goes on with "New41", so no name comes twice.
  auto next = insert;
  // The assembly has to hold many documents, not just many places of one bolt, for the work to run
  // among them.
  for (std::size_t i = 0; i < machine.bolts.size(); ++i) next();
  return next;
}

Work AddAndRemoveAnInput(Machine& machine) {
  const KIVIProduct_var context = machine.line.Add(machine.line.Root(), "Bracket");
  const KIVIProduct_var pump = machine.bolt.Root();
  KIVIPrdObjectPublisher_var(pump)->Publish("Body", pump->AddConnector(pump, nullptr));
  // Captures by value, since it is used in the returned work when the locals of this function are
  // gone.
  const auto add = [=, neighbour = machine.Middle()] {
    const auto target = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Body"));
    // The path names the component whose context it is first, then the neighbour that the input
    // comes from.
    KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())
             ->CreateInput(&path, target, input.Out()));
    return input;
  };
  // These inputs stay, so the context has as many as there are bolts before anything is counted.
  // The work removes what it adds, and the number remains.
  for (std::size_t i = 0; i < machine.bolts.size(); ++i) add();
  return [=] {
    Must(KIVIContextualLinkManager_var(context->GetReferenceProduct())->RemoveInput(add()));
  };
}

/// One of a chain of connected components is of the part that changes.
Work ChangeAGeometry(Machine& machine) {
  // Adds a box to the part and gives one face of it, so the connectors below have a geometry to
  // refer to.
  const auto faceOf = [](const TestPart& part) {
    return KIVShapeServices::FindElement(part.AddBox(1, 1, 1), "Face.1");
  };
  // All bolts share the first face. The second belongs to the screw, which is placed once, so just
  // one connector refers to the geometry that changes.
  const KIVISpecObject_var face = faceOf(machine.bolt), changed = faceOf(machine.screw);
  const KIVIPrdDiscipline_var discipline = machine.line.Root()->GetDiscipline("ASMGEOMETRY", true);
  // The chain starts at the screw. Each bolt is then connected to the one before it, so 40 bolts
  // give 40 connections, and only the first of them uses the changed face.
  KIVIConnector_var previous =
      machine.line.Add(machine.line.Root(), machine.screw)->AddConnector(changed, nullptr);
  for (const KIVIProduct_var& each : machine.bolts) {
    const KIVIConnector_var next = each->AddConnector(face, nullptr);
    const KIVIConnection_var connection = discipline->CreateConnection("", nullptr, nullptr);
    connection->AddConnector(previous, "First");
    connection->AddConnector(next, "Second");
    previous = next;
  }
  return [&, changed, shift = 1.0]() mutable {
    // One triangle with the corners (shift, 0, 0), (0, 1, 0) and (0, 0, 1). The shift is 2 in the
    // first run and 3 in the second, so each run really changes the geometry.
    const double corners[] = {++shift, 0, 0, 0, 1, 0, 0, 0, 1};
    machine.application.Do([&] { Must(KIVShapeServices::SetTriangles(changed, corners)); });
  };
}

// Each run renames another publication: "Old0" to "New0", then "Old1" to "New1". The 20 runs of a
// measurement need at least 20 names, so the machine must have that many bolts.
Work RenameAPublication(Machine& machine) {
  const KIVIPrdObjectPublisher_var publisher = machine.bolt.Root();
  for (std::size_t i = 0; i < machine.bolts.size(); ++i)
    publisher->Publish(Name("Old", i), nullptr);
  return [&, publisher, count = 0]() mutable {
    machine.application.Do(
        [&] { publisher->RenamePublication(Name("Old", count), Name("New", count)); });
    ++count;
  };
}

/// As many parts as a measurement takes, placed in the assembly and saved.
struct PlacedParts {
  explicit PlacedParts(const TestAssembly& line) {
    // Ten runs to warm up and ten that are counted use up one part each, which makes 20.
    for (int i = 0; i < 2 * kTimes; ++i) {
      const TestPart part(Name("Part", i));
      components.push_back(line.Add(line.Root(), part));
      documents.Append(part.Document());
    }
    // The parts must be on the disk before they can be unloaded and opened again.
    line.Save(*folder);
  }

  // Copies of a work share this folder, and the files last until the final copy is gone.
  std::shared_ptr<TemporaryFolder> folder = std::make_shared<TemporaryFolder>();
  std::vector<KIVIProduct_var> components;
  // Runs beside components, but counts from one: components[0] lies in documents[1].
  KIVListPtrKIVDocument documents;
};

struct UnloadedParts : PlacedParts {
  explicit UnloadedParts(const TestAssembly& line) : PlacedParts(line) {
    // The names are read while the documents are still loaded. Afterwards the files are the way to
    // them.
    for (const KIVDocument* const each : documents) files.push_back(each->StorageName());
    Must(KIVDocumentServices::Unload(documents));
  }

  std::vector<KIVUnicodeString> files;
};

// Gives each bolt a link, a publication in the root and a connection, so that three kinds of paths
// lead through each place.
void AddPathsOfEveryKind(Machine& machine) {
  const TestAssembly& line = machine.line;
  const KIVILinkableObject_var face =
      KIVShapeServices::FindElement(machine.bolt.AddBox(1, 1, 1), "Face.1");
  KIVIPrdObjectPublisher_var(machine.bolt.Root())
      ->Publish("Head", machine.bolt.Root()->AddConnector(face, nullptr));
  const KIVIPrdDiscipline_var discipline = line.Root()->GetDiscipline("ASMGEOMETRY", true);
  for (std::size_t i = 0; i < machine.bolts.size(); ++i) {
    const KIVIProduct_var& bolt = machine.bolts[i];
    Must(KIVIPrdLink_var(KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink(""))
             ->SetProductValue(bolt));
    // Asked of the component and not of the part, so what is published and connected belongs to
    // this one place.
    const auto head =
        KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(bolt)->GetPublishedObject("Head"));
    KIVIPrdObjectPublisher_var(line.Root())->Publish(Name("Top", i), head);
    discipline->CreateConnection("", nullptr, nullptr)->AddConnector(head, "First");
  }
}

/// One part after another that was unloaded, while the paths lead to others.
Work OpenAPartThatIsPlaced(Machine& machine) {
  // Comes before the parts are placed, so these paths lead to the bolts and none to a part that is
  // opened or unloaded.
  AddPathsOfEveryKind(machine);
  return [away = UnloadedParts(machine.line)]() mutable {
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::Open(away.files.back(), document));
    // The next run must open another part, since this one is now loaded. The 20 files are just
    // enough for the 20 runs.
    away.files.pop_back();
  };
}

Work UnloadAPart(Machine& machine) {
  AddPathsOfEveryKind(machine);
  return [placed = PlacedParts(machine.line)]() mutable {
    // The list counts from one, so the entry at Size() is the last: of 20 documents the first run
    // unloads number 20. It is then taken off the list, so its pointer is not used again.
    Must(KIVDocumentServices::Unload({placed.documents[placed.documents.Size()]}));
    placed.documents.RemovePosition(placed.documents.Size());
  };
}

/// Among as many others, each of a product of its own.
Work LoadAComponent(Machine& machine) {
  // Adding by a name and not by a part makes a new product in the document of the assembly,
  // instead of one more place of the same product.
  for (std::size_t i = 0; i < machine.bolts.size(); ++i) {
    machine.line.Add(machine.line.Root(), Name("Local", i));
  }
  return [away = UnloadedParts(machine.line)]() mutable {
    // Takes the components from the back, one for each run, as each can be loaded from its
    // unloaded state only once.
    Must(KIVPrdLoadServices::Load(away.components.back()));
    away.components.pop_back();
  };
}

/// One cell of joined parts among others that hold the same parts, all on view and drawn by the
/// cache. Each counts as a place of the work.
class Plant {
 public:
  explicit Plant(Machine& machine) {
    const TestAssembly plant("Plant"), cell("Cell"), other("Other");
    const KIVIPrdDiscipline_var discipline = cell.Root()->GetDiscipline("ASMGEOMETRY", true);
    // The cell gets each part twice, with a joint between the two, which makes four components and
    // two joints. The other assembly gets each part once and no joint.
    for (const TestPart& part : {machine.bolt, machine.screw}) {
      const KIVILinkableObject_var face =
          KIVShapeServices::FindElement(part.AddBox(1, 1, 1), "Face.1");
      const KIVIConnection_var joint = discipline->CreateConnection("", nullptr, nullptr);
      for (const char* const end : {"First", "Second"}) {
        joint->AddConnector(cell.Add(cell.Root(), part)->AddConnector(face, nullptr), end);
      }
      other.Add(other.Root(), part);
    }
    plant.Add(plant.Root(), cell);
    for (std::size_t i = 0; i < machine.bolts.size(); ++i) {
      // One cell is already there, as the "Cell.1" that is worked on. Of 40 further places, 20 are
      // cells and 20 are others, so the same parts are shown in many places besides.
      plant.Add(plant.Root(), i % 2 ? other : cell);
    }
    plant.Save(m_folder);
    // All is closed and opened again, because the cache is to draw what was just built and loaded.
    // It is switched on between the two, before the open that shall use it.
    CloseAllDocuments();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    TestAssembly::Open(plant.Path());
    // The view can be made only now, when the plant is open again, and not in the list of
    // initializers. That is why it is optional.
    m_view.emplace(plant.Root());
    m_cell = plant.Find("Cell.1");
  }

  // Ends in "VisuMode" again, so each run starts from the state that the last one left. The mode
  // between decides whether the cell is only loaded or also edited.
  void LoadTheCellAndLetItGo(const char* mode = "ProdMode") {
    Must(KIVPrdLoadServices::Load(m_cell));
    Must(KIVIPrdWorkMode_var(m_cell)->ChangeWorkMode(mode));
    Must(KIVIPrdWorkMode_var(m_cell)->ChangeWorkMode("VisuMode"));
  }

 private:
  // Declared first and so destroyed last: the files are there as long as the view and the cell
  // are.
  const TemporaryFolder m_folder;
  std::optional<ShownRoot> m_view;
  KIVIProduct_var m_cell;
};

Work LoadACellAndLetItGo(Machine& machine) {
  // The plant is built once, when the work is made. It is shared because a view cannot be expected
  // to be copied with the std::function.
  return [plant = std::make_shared<Plant>(machine)] { plant->LoadTheCellAndLetItGo(); };
}

Work EditACellAndLetItGo(Machine& machine) {
  return [plant = std::make_shared<Plant>(machine)] { plant->LoadTheCellAndLetItGo("EditMode"); };
}

/// A part has been changed, so each of its places has shown the part itself until it was saved.
Work LoadACellWhosePartsWereSaved(Machine& machine) {
  // The plant comes first, since its constructor saves and closes everything and switches the
  // cache on. The change below is then made to a part that the cache was drawing.
  const auto plant = std::make_shared<Plant>(machine);
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(machine.bolt.Path(), part));
  machine.application.Do([&] { machine.bolt.AddBox(2, 2, 2); });
  Must(KIVDocumentServices::Save(part));
  return [=] { plant->LoadTheCellAndLetItGo(); };
}

/// It shows its edits wherever it is, and stays loaded.
Work LoadACellWithAnEditedPart(Machine& machine) {
  // As in LoadACellWhosePartsWereSaved, but without the save, so the part keeps its edits while
  // the cell comes and goes.
  const auto plant = std::make_shared<Plant>(machine);
  KIVDocument* part = nullptr;
  Must(KIVDocumentServices::Open(machine.bolt.Path(), part));
  machine.application.Do([&] { machine.bolt.AddBox(2, 2, 2); });
  return [=] { plant->LoadTheCellAndLetItGo(); };
}

Work LoadACellWhileAProgramListens(Machine& machine) {
  // The work keeps the listener, so it is subscribed through all runs.
  const auto listener = std::make_shared<KIVEventSubscriber>();
  for (const char* const news :
       {"KIVPrdProductAddedNotification", "KIVPrdProductRemovedNotification",
        "KIVPrdSetWorkModeNotification"}) {
    // The callback does nothing. It is there so that the events have somebody to go to.
    AddCallback(&*listener, KIVPrdGetRootEventDispatcher(), news, [](auto...) {});
  }
  return [&, listener, plant = std::make_shared<Plant>(machine)] {
    // The loading happens inside a transaction here, which it does not in LoadACellAndLetItGo.
    machine.application.Do([&] { plant->LoadTheCellAndLetItGo(); });
  };
}

double RequestsFor(const Work& work) {
  // Adds the requests made to the heap and the blocks taken from the slabs, so that neither way of
  // getting memory escapes the count. Memory that is given back is not subtracted.
  const auto count = [] { return AllocationCount() + KIVSlabs::BlocksTaken(); };
  const std::size_t before = count();
  work();
  return static_cast<double>(count() - before);
}

double RequestsFor(Work (*prepare)(Machine&), int size) {
  Machine machine(size);
  // Declared after the machine and so destroyed before it. Views and folders that the work holds
  // are gone when the machine closes its documents.
  const Work work = prepare(machine);
  const auto repeat = [&] {
    for (int i = 0; i < kTimes; ++i) work();
  };
  // The first ten runs are not counted. They fill what is filled only once, so the ten after them
  // show the lasting cost.
  repeat();
  return RequestsFor(repeat) / kTimes;
}

/// Parts in documents of their own, each designed in the context of the assembly.
struct Team {
  explicit Team(int size) {
    // The skeleton publishes an axis, and each part below takes that axis as an input in the
    // context of the line.
    const KIVIProduct_var skeleton = line.Add(line.Root(), "Skeleton");
    const KIVIProduct_var design = skeleton->GetReferenceProduct();
    KIVIPrdObjectPublisher_var(design)->Publish("Axis", design->AddConnector(design, nullptr));
    const auto axis =
        KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(skeleton)->GetPublishedObject("Axis"));
    for (int i = 0; i < size; ++i) {
      const TestPart part(Name("Part", i));
      components.Append(line.Add(line.Root(), part));
      parts.Append(part.Document());
      // The lists count from one, so the component just appended for i = 0 is components[1]. The
      // path goes from the part to the skeleton that it reads from.
      KIVListPtrIUnknown path{components[i + 1].GetComponent(), skeleton.GetComponent()};
      KIVBaseUnknown_var input;
      Must(KIVIContextualLinkManager_var(part.Root())->CreateInput(&path, axis, input.Out()));
    }
  }
  ~Team() { CloseAllDocuments(); }

  TestApplication application;
  const TemporaryFolder folder;
  const TestAssembly line{"Line"};
  KIVListPtrKIVDocument parts;
  KIVListValKIVBaseUnknown_var components;
};

Work UnloadAll(Team& team) {
  team.line.Save(team.folder);
  // Empties the history after the save, so no step of building the team can still be undone when
  // the parts are unloaded.
  team.line.Document()->EmptyUndo();
  return [&] { Must(KIVDocumentServices::Unload(team.parts)); };
}

Work LoadAllThatTheCacheShows(Team& team) {
  team.line.Save(team.folder);
  CloseAllDocuments();
  // The save and the close come first, so the open below starts from files with the cache in use.
  // Only the loading is left to the work.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  TestAssembly::Open(team.line.Path());
  return [&] {
    KIVIProduct_var root = team.line.Root();
    Must(KIVPrdLoadServices::Load(root));
  };
}

/// Ten of one part in each of many assemblies, and on view.
Work LoadOnePartEverywhere(Team& team) {
  const TestPart bolt("Bolt");
  bolt.AddBox(1, 1, 1);
  for (int i = 0; i < team.parts.Size(); ++i) {
    const TestAssembly cell(Name("Cell", i));
    // A team of 15 has 15 cells with 10 bolts each, so one document is to be loaded for 150
    // places.
    for (int each = 0; each < 10; ++each) cell.Add(cell.Root(), bolt);
    team.line.Add(team.line.Root(), cell);
  }
  team.line.Save(team.folder);
  CloseAllDocuments();
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  TestAssembly::Open(team.line.Path());
  // The work holds the view, so the loading has to bring all places on view up to date as well.
  return [&team, view = std::make_shared<ShownRoot>(team.line.Root())] {
    KIVIProduct_var root = team.line.Root();
    Must(KIVPrdLoadServices::Load(root));
  };
}

Work PasteAllAsNew(Team& team) {
  team.line.Save(team.folder);
  // Copying is part of the preparation. The work counts the paste alone.
  Must(KIVSpecClipboard::Copy(team.components));
  return [&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(team.line.Root(), "KIVSpecBreakLink", pasted));
  };
}

Work PasteOnePartAsNew(Team& team) {
  const TestPart bolt("Bolt");
  KIVListValKIVBaseUnknown_var bolts;
  // All places are of one part here, whereas PasteAllAsNew copies components that each have a part
  // of their own.
  for (int i = 0; i < team.parts.Size(); ++i) bolts.Append(team.line.Add(team.line.Root(), bolt));
  team.line.Save(team.folder);
  Must(KIVSpecClipboard::Copy(bolts));
  return [&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(team.line.Root(), "KIVSpecBreakLink", pasted));
  };
}

/// Somebody reads the joints, and what the assembly publishes of their components, while these are
/// cut.
Work PasteJoinedOnesBack(Team& team) {
  const KIVIPrdDiscipline_var discipline = team.line.Root()->GetDiscipline("ASMGEOMETRY", true);
  const KIVIPrdObjectPublisher_var publisher = team.line.Root();
  KIVListValKIVBaseUnknown_var bolts;
  std::vector<KIVIConnection_var> joints;
  const TestPart bolt("Bolt");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(bolt.AddBox(1, 1, 1), "Face.1");
  KIVIPrdObjectPublisher_var(bolt.Root())
      ->Publish("Head", bolt.Root()->AddConnector(face, nullptr));
  for (int i = 0; i < team.parts.Size(); ++i) {
    bolts.Append(team.line.Add(team.line.Root(), bolt));
    joints.push_back(discipline->CreateConnection("", nullptr, nullptr));
    // One end is the face as the bolt publishes it, the other a connector to the same face without
    // the publication. Each joint thus reaches its bolt in two ways, and the paste has both to
    // restore.
    joints.back()->AddConnector(
        KIVBaseUnknown_var::Adopt(
            KIVIPrdObjectPublisher_var(bolts[i + 1])->GetPublishedObject("Head")),
        "First");
    KIVIConnector_var connector;
    Must(KIVIPrdVConnectors_var(bolts[i + 1])->RetrieveConnector(connector.Out(), face, 4));
    joints.back()->AddConnector(connector, "Second");
    // The name is published empty first. The next call then ties it to "Head" of this bolt.
    publisher->Publish(Name("Head", i), nullptr);
    publisher->PublishLowerPublication(Name("Head", i), KIVIPrdObjectPublisher_var(bolts[i + 1]),
                                       "Head");
  }
  Must(KIVSpecClipboard::Cut(bolts));
  // Reading after the cut makes joints and publications answer for a state without the bolts, so
  // the paste has to correct an answer that was already given.
  for (const KIVIConnection_var& joint : joints) {
    (void)TakeList(joint->ListConnectors(nullptr));
    (void)KIVISpecObject_var(joint)->IsUpToDate();
  }
  for (const KIVISpecObject_var publication :
       team.line.Container()->ListMembersHere("KIVIPrdPublication")) {
    (void)publication->IsUpToDate();
  }
  return [&team] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Paste(team.line.Root(), nullptr, pasted));
  };
}

/// The face of a bolt, which the assembly publishes again for each place of that. The work joins
/// something to each, and renames the face.
Work JoinAndRenameWhatIsPublishedAgain(Team& team) {
  const TestPart bolt("Bolt");
  const KIVILinkableObject_var face = KIVShapeServices::FindElement(bolt.AddBox(1, 1, 1), "Face.1");
  KIVIPrdObjectPublisher_var(bolt.Root())->Publish("Head", face);
  std::vector<KIVIProduct_var> bolts;
  for (int i = 0; i < team.parts.Size(); ++i) {
    bolts.push_back(team.line.Add(team.line.Root(), bolt));
    KIVIPrdObjectPublisher_var(team.line.Root())
        ->Publish(Name("Seat", i), PrdFindPublication(bolts.back(), "Head"));
  }
  // The part, the face and the places are captured by value, because the locals of this function
  // are gone when the work runs.
  return [&team, bolt, face, bolts] {
    const KIVIPrdDiscipline_var discipline = team.line.Root()->GetDiscipline("ASMGEOMETRY", true);
    for (const KIVIProduct_var& each : bolts) {
      discipline->CreateConnection("", nullptr, nullptr)
          ->AddConnector(each->AddConnector(face, nullptr), "First");
    }
    team.application.Do([&] {
      // Can succeed just once, as there is no "Head" left afterwards. The test runs each work of a
      // team a single time.
      EXPECT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->RenamePublication("Head", "Top"), 1);
    });
  };
}

/// Cells of pumps of bolts, all in the document of the assembly. The work gives each a document.
Work SplitIntoDocuments(Team& team) {
  const KIVIProduct_var hall = team.line.Add(team.line.Root(), "Hall");
  KIVIProduct_var father = hall->GetReferenceProduct();
  for (const char* const name : {"Cell", "Pump", "Bolt"}) {
    const KIVIProduct_var first = team.line.Add(father, name);
    // The first place made the product, so the count starts at 1. A team of 15 gets 15 places of
    // one product on each of three levels: 45 components, which show 15 * 15 * 15 = 3375 bolts.
    for (int i = 1; i < team.parts.Size(); ++i) team.line.Add(father, first);
    // The next level goes into the product of this one, so all places of it get the same content.
    father = first->GetReferenceProduct();
  }
  return [hall] {
    KIVListValKIVBaseUnknown_var roots;
    Must(KIVIPrdReferenceDocStatus_var(hall)->ExternalizeAll(roots));
  };
}

/// Of one part, with a column for each property that the user has added to it.
Work ListPropertiesInABill(Team& team) {
  const TestAssembly house("House");
  const KIVIPrdProperties_var door = house.Add(house.Root(), "Door")->GetReferenceProduct();
  KIVIParmPublisher_var properties;
  Must(door->GetUserProperties(properties.Out(), /*create=*/1));
  KIVListValKIVUnicodeString columns;
  for (int i = 0; i < team.parts.Size(); ++i) {
    columns.Append(Name("Property", i));
    // The list counts from one, so columns[i + 1] is the name that was just appended. Each
    // property has its own column this way.
    properties->Append(KIVICkeParmFactory_var(house.Container())->CreateString(columns[i + 1], ""));
  }
  return [house, columns] {
    // The columns belong to KIVAsmBom and not to this assembly. They are put back at the end, so
    // that later bills have the usual ones.
    const KIVListValKIVUnicodeString usual = KIVAsmBom::GetProperties();
    KIVAsmBom::SetProperties(columns);
    EXPECT_EQ(KIVIAsmBom_var(house.Root())->ComputeBom(nullptr), BomComputed);
    KIVAsmBom::SetProperties(usual);
  };
}

/// Each reads a parameter of its own in another part. No open assembly shows both parts.
Work SaveFormulas(Team& team) {
  const TestPart table("Table"), shelf("Shelf");
  for (int i = 0; i < team.parts.Size(); ++i) {
    const KIVICkeParm_var size = KIVICkeParmFactory_var(table.Container())
                                     ->CreateInteger(Name("Height above the floor ", i), i);
    KIVIParmPublisher_var(table.Root())->Append(size);
    // Formula i reads the parameter i of the table, so there are as many links between the two
    // parts as formulas.
    KIVIParmPublisher_var(shelf.Root())
        ->Append(KIVICkeParmFactory_var(shelf.Container())->CreateRelation("Formula", {size}));
  }
  return [&team, shelf] { shelf.Save(team.folder); };
}

/// Two assemblies above have placed what is in the one that goes.
Work ReplaceThePlaced(Team& team) {
  const TestAssembly hall("Hall"), plant("Plant"), site("Site"), other("Other");
  hall.Add(hall.Root(), team.line);
  plant.Add(plant.Root(), hall);
  site.Add(site.Root(), plant);
  for (const KIVIProduct_var& line :
       {plant.Find("Hall.1/Line.1"), site.Find("Plant.1/Hall.1/Line.1")}) {
    // Moves each child of the line once as seen from the plant and once as seen from the site.
    // Both assemblies then keep places for components two or three levels down.
    for (const KIVIProduct_var& each : ChildrenOf(line)) Place(each, 1, 0, 0);
  }
  return [&team, hall, other] {
    team.application.Do([&] {
      KIVIProduct_var successor;
      (void)hall.Root()->ReplaceProduct(hall.Find("Line.1"), other.Root(), successor);
    });
    // Undo and redo belong to the work. The places have to come back with the line and to go with
    // it again.
    hall.Undo();
    hall.Redo();
  };
}

TEST(Growth, OneChangeCostsTheSameAmongMany) {
  constexpr int kFew = 40, kMany = 800;
  const struct {
    const char* what;
    Work (*prepare)(Machine&);
  } operations[] = {
      {"add a component and undo that", AddAndUndo},
      {"replace a component", Replace},
      {"replace one while links to others are broken", ReplaceAmongBrokenLinks},
      {"remove one then, and undo", RemoveAndUndoAmongBrokenLinks},
      {"undo a move while the place of another is lost", UndoWhileAPlaceIsLost},
      {"move one in the 3D view", MoveInView},
      {"ask whether one is up to date", AskWhetherUpToDate},
      {"resolve a path", ResolvePath},
      {"list the children of one node", ListChildrenOfOne},
      {"insert one more document", InsertADocument},
      {"add and remove an input of a context", AddAndRemoveAnInput},
      {"change a geometry that connections use", ChangeAGeometry},
      {"rename a publication", RenameAPublication},
      {"open a part that is placed", OpenAPartThatIsPlaced},
      {"unload a part", UnloadAPart},
      {"load a component", LoadAComponent},
      {"load a cell and let it go", LoadACellAndLetItGo},
      {"edit a cell and let it go", EditACellAndLetItGo},
      {"load a cell whose parts were saved", LoadACellWhosePartsWereSaved},
      {"load a cell with an edited part", LoadACellWithAnEditedPart},
      {"load a cell while a program listens", LoadACellWhileAProgramListens},
  };
  for (const auto& [what, prepare] : operations) {
    // If few is 100, many may be 120. One request for each other component would add 760 at 800
    // components, so a search through all of them shows clearly.
    const double few = RequestsFor(prepare, kFew), many = RequestsFor(prepare, kMany);
    // A list that becomes longer moves now and then.
    EXPECT_LE(many, 1.1 * few + 10) << what << ", which takes " << few << " among " << kFew;
  }
}

TEST(Growth, TheSameForAllCostsTheSameForEach) {
  constexpr int kFew = 15, kMany = 60;
  const struct {
    const char* what;
    Work (*prepare)(Team&);
  } operations[] = {
      {"unload", UnloadAll},
      {"paste as new", PasteAllAsNew},
      {"paste one part as new", PasteOnePartAsNew},
      {"paste joined ones back", PasteJoinedOnesBack},
      {"join what is published again, and rename it", JoinAndRenameWhatIsPublishedAgain},
      {"give parts documents of their own", SplitIntoDocuments},
      {"list the properties of a part in a bill", ListPropertiesInABill},
      {"load what the cache shows", LoadAllThatTheCacheShows},
      {"load one part in many assemblies on view", LoadOnePartEverywhere},
      {"save formulas", SaveFormulas},
      {"replace the assembly of what is placed", ReplaceThePlaced},
  };
  for (const auto& [what, prepare] : operations) {
    // The binding is copied into a variable of its own, since lambdas of C++17 cannot capture a
    // structured binding.
    const auto forEach = [&, prepare = prepare](int size) {
      Team team(size);
      // The argument is evaluated first, so the preparation is not counted. The work runs once and
      // without a warm-up, because a team can be unloaded or renamed only once.
      return RequestsFor(prepare(team)) / size;
    };
    const double few = forEach(kFew), many = forEach(kMany);
    // A cost that grew with the square of the size would be four times as high for each at 60 as
    // at 15, far above the tenth that is allowed.
    EXPECT_LE(many, 1.1 * few) << what << ", which takes " << few << " among " << kFew;
  }
}

/// So many cells of the same ten parts, each in so many places of a hall. The cache has the parts.
struct Hall {
  Hall(int cells, int places) {
    // Off while the files are made, since the setting outlasts a hall and the one before has left
    // it on.
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
    std::vector<TestPart> parts;
    for (int i = 0; i < 10; ++i) parts.emplace_back(Name("Part", i)).AddBox(1, 1, 1);
    for (int i = 0; i < cells; ++i) {
      const TestAssembly cell(Name("Cell", i));
      for (const TestPart& part : parts) Place(cell.Add(cell.Root(), part), 1, 0, 0);
      // All places are of the same cell, so more places mean no more documents.
      for (int place = 0; place < places; ++place) hall.Add(hall.Root(), cell);
    }
    hall.Save(folder);
    CloseAllDocuments();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    // Taken after all is saved and closed, so looks holds only the questions asked by the open.
    const int before = s_looks;
    TestAssembly::Open(hall.Path());
    looks = s_looks - before;
  }
  // Closes the documents before the folder, the last member, is destroyed.
  ~Hall() { CloseAllDocuments(); }

  int looks = 0;  ///< At files, for the open.
  TestApplication application;
  const TestAssembly hall{"Hall"};
  const TemporaryFolder folder;
};

/// To show the hall, to load a cell of it, to copy and to change one of its parts, and to let the
/// others go.
int LooksAtFiles(int places) {
  Hall hall(1, places);
  // The hall is open by now. What its constructor asked about files does not count.
  const int before = s_looks;
  const ShownRoot view(hall.hall.Root());
  KIVIProduct_var cell = hall.hall.Find("Cell0.1");
  Must(KIVPrdLoadServices::Load(cell));
  const KIVIProduct_var part = hall.hall.Find("Cell0.1/Part0.1");
  hall.application.Do([&] {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({part}));
    Must(KIVSpecClipboard::Paste(hall.hall.Root(), "KIVSpecBreakLink", pasted));
  });
  hall.application.Do([&] {
    const double size[] = {2, 2, 2};
    KIVISpecObject_var box;
    // The box goes into the reference product, so the change concerns each place of the part and
    // not just the one that was found.
    const KIVISpecObject_var reference(part->GetReferenceProduct());
    Must(KIVShapeServices::MakeBox(reference->GetFeatContainer(), "Hood", size, box));
    KIVIProduct_var(reference)->AddShapeRepresentation(KIVILinkableObject_var(box), "Hood");
  });
  Must(KIVIPrdWorkMode_var(cell)->ChangeWorkMode("VisuMode"));
  return s_looks - before;
}

/// To read the tree of the hall, with all cells expanded, after one of them was loaded.
int LooksToReadTheTree(int places) {
  const Hall hall(1, places);
  const ShownRoot view(hall.hall.Root());
  KIVNavigBox tree;
  tree.GetController()->SetDepth(1);
  tree.AddRoot(hall.hall.Root());
  // One node for each place of the cell, so with 100 places the tree shows 100 expanded cells.
  for (const KIVIProduct_var& cell : ChildrenOf(hall.hall.Root())) {
    KIVPathElement node(hall.hall.Root());
    node.AddChildElement(cell);
    Must(tree.Expand(node));
  }
  // Reads the whole tree once before the count starts. The second update then has only to deal
  // with the cell that was loaded in between.
  tree.Update();
  KIVIProduct_var cell = hall.hall.Find("Cell0.1");
  Must(KIVPrdLoadServices::Load(cell));
  const int before = s_looks;
  tree.Update();
  return s_looks - before;
}

/// To show the hall while its parts are gone from the disk.
int LooksForLostParts(int places) {
  const Hall hall(1, places);
  for (const auto& file : std::filesystem::directory_iterator(hall.folder.Path())) {
    // The products stay, and the hall is already open. Only the parts cannot be found when the
    // view wants to show them.
    if (file.path().extension() == ".KIVPart") std::filesystem::remove(file);
  }
  const int before = s_looks;
  const ShownRoot view(hall.hall.Root());
  return s_looks - before;
}

/// To open a line with so many sizes of a motor, whose library has moved. Each began as a copy of
/// the first, so they share a file name and an identity.
int LooksForMovedSizes(int sizes) {
  const TemporaryFolder folder;
  const auto fileOf = [](int size) { return std::to_string(size) + "/Motor.KIVPart"; };
  const TestAssembly line("Line");
  std::vector<KIVUnicodeString> directories;
  Must(KIVDocumentServices::SaveAs(TestPart("Motor").Document(), folder.File("old/" + fileOf(0))));
  const std::string first = folder.Read("old/" + fileOf(0));
  for (int i = 1; i <= sizes; ++i) {
    // The file is written as an exact copy of the first, then gets a part number of its own and is
    // saved. Size 3 lies in old/3/Motor.KIVPart.
    const TestAssembly motor = TestAssembly::Open(folder.Write("old/" + fileOf(i), first));
    Must(KIVIPrdProperties_var(motor.Root())->SetPartNumber(Name("Motor", i)));
    Must(KIVDocumentServices::Save(motor.Document()));
    line.Add(line.Root(), motor);
    // These directories do not exist yet. They appear when "old" is renamed to "new" below, after
    // the line was saved with the paths it had.
    directories.push_back((folder.Path() / "new" / std::to_string(i)).c_str());
  }
  Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("Line.KIVProduct")));
  const KIVUnicodeString path = line.Path();
  CloseAllDocuments();
  std::filesystem::rename(folder.Path() / "old", folder.Path() / "new");
  KIVSettingRepository::GetRepository("DocumentSearchOrder")
      ->StoreSetting("Directories", directories.data(), sizes);
  // The rename and the new search order are done, so the count holds the open and the close that
  // follows.
  const int before = s_looks;
  const TestAssembly opened = TestAssembly::Open(path);
  // A motor that was not found would make the count of looks meaningless, so all of them must be
  // there.
  EXPECT_EQ(opened.Document()->IsPointingAt().Size(), sizes);
  CloseAllDocuments();
  return s_looks - before;
}

/// To show the hall.
double BytesToShow(int places) {
  const Hall hall(1, places);
  const std::size_t before = HeapBytes();
  const ShownRoot view(hall.hall.Root());
  return double(HeapBytes() - before);
}

/// To load a cell of the hall that is on view, perhaps in a scene, and to let it go.
double RequestsToComeAndGo(int places, bool isInScene) {
  const Hall hall(1, places);
  KIVITransientModel_var scene;
  // The scene is opened before the view, so that the view shows the hall as it is in the scene.
  if (isInScene) Must(KIVTransientModelServices::OpenScene(hall.hall.Root(), scene));
  const ShownRoot view(hall.hall.Root());
  KIVIProduct_var cell = hall.hall.Find("Cell0.1");
  return RequestsFor([&] {
    Must(KIVPrdLoadServices::Load(cell));
    Must(KIVIPrdWorkMode_var(cell)->ChangeWorkMode("VisuMode"));
  });
}

/// Of the hall that is on view.
double RequestsForABill(int places) {
  const Hall hall(1, places);
  const ShownRoot view(hall.hall.Root());
  return RequestsFor(
      [&] { EXPECT_EQ(KIVIAsmBom_var(hall.hall.Root())->ComputeBom(nullptr), BomComputed); });
}

/// To end a scene in which the whole was loaded and moved, and its window closed and opened again.
double RequestsToEndAScene(int places) {
  const Hall hall(1, places);
  KIVIProduct_var root = hall.hall.Root();
  KIVITransientModel_var scene;
  Must(KIVTransientModelServices::OpenScene(root, scene));
  std::optional<ShownRoot> view(root);
  Must(KIVPrdLoadServices::Load(root));
  // The old view is closed before the new one is made. A plain emplace would do the same, but this
  // shows the two steps as a user takes them.
  view.reset();
  view.emplace(root);
  Place(root, 1, 0, 0);
  // Letting go of the handle is what ends the scene. The second view is still open, so bringing it
  // up to date counts too.
  return RequestsFor([&] { scene = nullptr; });
}

/// To rename a hall of so many cells that is on view, to copy it, to cut and paste it, and to
/// remove and add it.
struct HallOnView {
  explicit HallOnView(int cells) {
    TestApplication application;
    const TestAssembly plant("Plant"), hall("Hall"), cell("Cell");
    const TestPart bolt("Bolt");
    bolt.AddBox(1, 1, 1);
    application.Do([&] {
      // 20 bolts in each cell and two places of the hall: 5 cells give 200 bolts on view, 50 cells
      // give 2000.
      for (int i = 0; i < 20; ++i) cell.Add(cell.Root(), bolt);
      for (int i = 0; i < cells; ++i) hall.Add(hall.Root(), cell);
      plant.Add(plant.Root(), hall);
      plant.Add(plant.Root(), hall);
    });
    {
      const ShownRoot view(plant.Root());
      const KIVListValKIVBaseUnknown_var selection{plant.Find("Hall.1")};
      const auto setName = [&](const char* name) {
        application.Do([&] { Must(KIVIAProduct_var(selection[1])->SetName(name)); });
      };
      // The first renaming is not counted, so that what is built on first use is there. The
      // counted one gives the old name back.
      setName("First");
      rename = RequestsFor([&] { setName("Hall.1"); });
      // Copied once beforehand for the same reason. The second copy also has to replace what is on
      // the clipboard.
      Must(KIVSpecClipboard::Copy(selection));
      copy = RequestsFor([&] { Must(KIVSpecClipboard::Copy(selection)); });
      move = RequestsFor([&] {
        application.Do([&] { Must(KIVSpecClipboard::Cut(selection)); });
        KIVListValKIVBaseUnknown_var pasted;
        application.Do([&] { Must(KIVSpecClipboard::Paste(plant.Root(), nullptr, pasted)); });
      });
      // Removing one hall and adding another is the measure for cut and paste, since both take a
      // whole hall from the view and bring one back.
      exchange = RequestsFor([&] {
        application.Do([&] { plant.Remove(plant.Find("Hall.2")); });
        application.Do([&] { plant.Add(plant.Root(), hall); });
      });
    }
    CloseAllDocuments();
  }

  double rename, copy, move, exchange;
};

TEST(Growth, AnAssemblyOnViewIsRenamedAndCopiedAsIfNobodyHadLookedInside) {
  const HallOnView few(5), many(50);
  EXPECT_LE(many.rename, 1.1 * few.rename);
  EXPECT_LE(many.copy, 1.1 * few.copy);
  // Compares the growth from 5 to 50 cells and not the totals. A hall that leaves the view and
  // returns may cost more when it is larger, but moving it may grow at most twice as fast as the
  // exchange.
  EXPECT_LE(many.move - few.move, 2 * (many.exchange - few.exchange));
}

TEST(Growth, TheEndOfASceneCostsByWhatTheSceneHasChanged) {
  EXPECT_LE(RequestsToEndAScene(100), RequestsToEndAScene(10) + 10);
}

TEST(Growth, APartThatIsShownInManyPlacesCostsLittleForEach) {
  // The division drops the remainder, so up to 3099 looks for the 100 cells pass.
  EXPECT_LE(Hall(100, 1).looks / 100, 30) << "for a cell, whatever parts it shares with others";
  // 99 more places of a cell with ten parts are 990 more places of parts. A look for each would go
  // far beyond the 20 that are allowed.
  EXPECT_LE(LooksAtFiles(100), LooksAtFiles(1) + 20);
  EXPECT_LE(LooksToReadTheTree(100), LooksToReadTheTree(1) + 20);
  EXPECT_LE(LooksForLostParts(100), LooksForLostParts(1) + 20);
  EXPECT_LE(RequestsForABill(100), 1.1 * RequestsForABill(1));
  // 1000 more places of the cell show 10,000 more places of parts, so the difference is divided by
  // 1000 and by 10. Subtracting takes out what a hall costs whatever its size.
  EXPECT_LE((BytesToShow(1100) - BytesToShow(100)) / 1000 / 10, 1400) << "for each place of a part";
  for (const bool isInScene : {false, true}) {
    // 100 more places with ten parts each, so 1000 places of parts share the difference, which
    // allows 8000 requests in all.
    const double more = RequestsToComeAndGo(110, isInScene) - RequestsToComeAndGo(10, isInScene);
    EXPECT_LE(more / 100 / 10, 8) << "for each place of a part";
  }
}

TEST(Growth, AnotherSizeOfAPartIsFoundAsFastInAMovedLibrary) {
  // If motor i were found only after i directories, 15 motors would take 120 looks, or 8 each, and
  // 60 would take 1830, or 30 each. The limit would then be 8.8.
  EXPECT_LE(LooksForMovedSizes(60) / 60, 1.1 * LooksForMovedSizes(15) / 15);
}

}  // namespace
