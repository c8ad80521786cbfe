// An electrician wires devices by their pins, while names are given, exchanged and passed on, and
// devices replaced. He knows himself which pin each wire was meant to reach.
//
// So that an undo needs no book-keeping, what he knows of a device stands in its description, and
// goes with it: "D3 r8 r11" is his third device, in which he has replaced the part twice. A pin is
// known by the face that it publishes.

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <optional>
#include <random>
#include <set>
#include <sstream>

#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/testing/ForEachSeed.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdLinks.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/testing/TestAssembly.h"

namespace {

using Names = std::vector<std::string>;
using Faces = std::set<std::string>;
using Pins =
    std::map<std::string, std::string>;  ///< The face that each pin publishes, by its name.
using Products = std::vector<KIVIProduct_var>;

struct Wire {
  Names way;          ///< The devices down to the one that it reaches: "C1", "D3".
  std::string label;  ///< The description of that one when the wire was made.
  std::string face;
};

std::string LabelOf(const KIVIProduct_var& component) {
  KIVUnicodeString text;
  (void)KIVIAProduct_var(component)->GetDescriptionInst(text);
  return text.ConvertToChar();
}

void Label(const KIVIProduct_var& component, const std::string& text) {
  Must(KIVIAProduct_var(component)->SetDescriptionInst(text.c_str()));
}

std::string IdIn(const std::string& label) { return label.substr(0, label.find(' ')); }

/// The components that carry a label. Cells start with "C", devices with "D".
Products Below(const KIVIProduct_var& assembly, const char* start = "") {
  Products products = ChildrenOf(assembly);
  std::erase_if(products, [&](const KIVIProduct_var& each) {
    const std::string label = LabelOf(each);
    return label.empty() || !label.starts_with(start);
  });
  return products;
}

KIVIPrdDiscipline_var WiringOf(const KIVIProduct_var& assembly) {
  KIVIPrdDiscipline_var wiring = assembly->GetDiscipline("ASMELECTRICAL", 0);
  if (!wiring) {
    const KIVOsmSUHandler kind("ASMELECTRICAL", "", "ProductModel.feat");
    Must(assembly->AddDiscipline("Wiring", kind.RetrieveSU(), wiring));
  }
  return wiring;
}

KIVIPrdLink_var EndOf(const KIVIPrdConnection_var& wire) {
  KIVIPrdLinks_var ends;
  KIVIPrdLink_var end;
  Must(wire->GetLinksManager(ends.Out(), 1));
  if (FAILED(ends->GetPrdLink("Pin", end.Out()))) Must(ends->SetPrdLink("Pin", end.Out(), 0));
  return end;
}

Pins PinsOf(const KIVIProduct_var& device) {
  const KIVIPrdObjectPublisher_var publisher(device->GetReferenceProduct());
  KIVListValKIVUnicodeString* names = nullptr;
  publisher->ListPublicationNames(names);
  Pins pins;
  for (const KIVUnicodeString& name : TakeList(names)) {
    const KIVIConnector_var pin = PrdPublishedObject(publisher, name);
    const KIVISpecObject_var face = pin->GiveReferenceObject();
    pins[name.ConvertToChar()] = face->GetName().ConvertToChar();
  }
  return pins;
}

/// Hall > Line > cells > devices. The cells are made in the line, and can get files of their own.
class Electrician {
 public:
  explicit Electrician(unsigned seed) : m_random(seed) {
    for (const TestPart& part : m_parts) {
      const KIVISpecObject_var box = part.AddBox(1, 1, 1);
      const KIVIPrdObjectPublisher_var publisher(part.Root());
      for (const std::string pin : {"1", "2", "3"}) {
        const auto face = KIVShapeServices::FindElement(box, ("Face." + pin).c_str());
        publisher->Publish(pin.c_str(), part.Root()->AddConnector(face, nullptr));
      }
    }
    m_application.Do([&] {
      const KIVIProduct_var cell = TestAssembly::Add(m_line.Root(), "Cell");
      Label(cell, NewId("C"));
      for (int i = 0; i < 4; ++i) {
        Label(TestAssembly::Add(cell->GetReferenceProduct(), Any(m_parts)), NewId("D"));
      }
      // So that all parts share the history of the line.
      for (const TestPart& part : m_parts) TestAssembly::Add(m_line.Root(), part);
      Label(TestAssembly::Add(m_hall.Root(), m_line), "L");
    });
    m_line.Document()->EmptyUndo();
    if (Chance(3, 4)) Save(m_hall);
  }
  ~Electrician() { CloseAllDocuments(); }

  void Step() {
    static constexpr std::pair<int, void (Electrician::*)()> kWork[] = {
        {4, &Electrician::RenameDevices}, {4, &Electrician::RenamePins},
        {3, &Electrician::Connect},       {2, &Electrician::Replace},
        {1, &Electrician::CopyDevice},    {1, &Electrician::CopyCell},
        {1, &Electrician::SplitOff},      {2, &Electrician::Undo},
        {1, &Electrician::SaveInPart},    {1, &Electrician::CloseHall},
        {1, &Electrician::Reopen},
    };
    NoteNames(/*isSaved=*/false);
    int lot = Choose(21);
    for (const auto& [share, work] : kWork) {
      if ((lot -= share) < 0) return (this->*work)();
    }
  }

  /// The wires that do not reach their pins, with all that he has done.
  std::string Check() const {
    std::string faults;
    for (const KIVIProduct_var& holder : ListHolders()) {
      const KIVIPrdDiscipline_var wiring = holder->GetDiscipline("ASMELECTRICAL", 0);
      KIVListValKIVBaseUnknown_var* wires = nullptr;
      if (!wiring || FAILED(wiring->ListConnections(wires, "KIVIPrdConnection"))) continue;
      for (const KIVIPrdConnection_var wire : TakeList(wires)) faults += Judge(holder, wire);
    }
    return faults.empty() ? "" : m_log + "\n" + faults;
  }

 private:
  int Choose(std::size_t count) { return static_cast<int>(m_random() % count); }
  bool Chance(int part, int whole) { return Choose(whole) < part; }
  template <class List>
  std::ranges::range_value_t<List> Any(const List& list) {
    return list[Choose(std::size(list))];
  }
  std::string NewId(const char* start) { return start + std::to_string(++m_ids); }

  void Note(const std::string& what) { m_log += "\n  " + what; }
  void Do(const std::string& what, const std::function<void()>& work) {
    Note(what);
    m_application.Do(work);
  }

  void NoteNames(bool isSaved) {
    for (const TestPart& part : m_parts) {
      for (const auto& [name, face] : PinsOf(part.Root())) {
        m_names[NameOf(part.Root()) + face][name] |= isSaved;
      }
    }
  }

  /// All that can hold wires.
  Products ListHolders() const {
    Products holders{m_line.Root()};
    if (m_hall.Document()) holders.push_back(m_hall.Root());
    for (const KIVIProduct_var& cell : Below(m_line.Root(), "C")) {
      holders.push_back(cell->GetReferenceProduct());
    }
    return holders;
  }

  KIVIProduct_var AnyCell() { return Any(Below(m_line.Root(), "C"))->GetReferenceProduct(); }

  /// One of these gets another name, perhaps that of a second one, which then gets the name of the
  /// first, or a new one. In one command, or in several.
  void PassOn(const std::string& where, const Names& names, const Names& others,
              const std::function<void(const std::string&, const std::string&)>& rename) {
    const std::string one = Any(names), wanted = Any(Chance(1, 2) ? names : others);
    if (one == wanted) return;
    std::vector<std::pair<std::string, std::string>> renames{{one, wanted}};
    if (std::ranges::count(names, wanted)) {
      const std::string free = "N" + std::to_string(++m_ids);
      renames = {{wanted, free}, {one, wanted}};
      if (Chance(1, 2)) renames.emplace_back(free, one);
    }
    const bool isOne = Chance(1, 2);
    std::string text = where;
    for (const auto& each : renames) {
      text += (isOne ? " " : ", ") + each.first + ">" + each.second;
      if (!isOne) m_application.Do([&] { rename(each.first, each.second); });
    }
    Note(text);
    if (!isOne) return;
    m_application.Do([&] {
      for (const auto& [from, to] : renames) rename(from, to);
    });
  }

  void RenameDevices() {
    const KIVIProduct_var cell = AnyCell();
    const Names others{"X1", "X2", "Plug.1", "Lamp.1"};
    PassOn(NameOf(cell), ChildNamesOf(cell), others, [&](const auto& from, const auto& to) {
      Must(KIVIAProduct_var(FindBelow(cell, from))->SetName(to.c_str()));
    });
  }

  void RenamePins() {
    const KIVIPrdObjectPublisher_var part = Any(m_parts).Root();
    Names names;
    for (const auto& [name, face] : PinsOf(part)) names.push_back(name);
    PassOn(NameOf(part), names, {"A", "B", "1", "2"}, [&](const auto& from, const auto& to) {
      EXPECT_TRUE(part->RenamePublication(from.c_str(), to.c_str()));
    });
  }

  void Connect() {
    const KIVIProduct_var holder = Any(ListHolders());
    Wire wire;
    KIVIProduct_var device = holder;
    while (!LabelOf(device).starts_with("D")) {
      device = Any(Below(device));
      wire.way.push_back(IdIn(LabelOf(device)));
    }
    wire.label = LabelOf(device);
    const auto pins = PinsOf(device);
    const auto chosen = std::next(pins.begin(), Choose(pins.size()));
    const std::string pin = chosen->first;
    wire.face = chosen->second;
    const std::string name = NewId("W");
    m_wires[name] = wire;
    Do(name + " from " + NameOf(holder) + " to " + NameOf(device) + ":" + pin, [&] {
      KIVUnicodeString text = pin.c_str();
      Must(EndOf(WiringOf(holder)->CreatePrdConnection(name.c_str(), nullptr, 1))
               ->SetValue(KIVIPrdObjectPublisher_var(device), text));
    });
  }

  /// A wire goes to the pin of the same name. Where there is none, it goes to a pin that has a name
  /// which the former one had in a file.
  void Replace() {
    const KIVIProduct_var cell = AnyCell(), device = Any(ChildrenOf(cell));
    const TestPart part = Any(m_parts);
    if (device->GetReferenceProduct() == part.Root()) return;
    const std::string event = NewId("r"), label = LabelOf(device);
    const Pins before = PinsOf(device), after = PinsOf(part.Root());
    for (const auto& [name, face] : before) {
      Faces& found = m_events[event][face];
      if (after.contains(name)) {
        found = {after.at(name)};
        continue;
      }
      found = ListThatWere(name, part.Root());
      // What was replaced before at this place has left its names here, too.
      if (!found.empty() || label != IdIn(label)) continue;
      bool isKnown = false;
      for (const auto& [former, isSaved] : m_names[NameOf(device->GetReferenceProduct()) + face]) {
        if (!after.contains(former) || before.contains(former)) continue;
        found.insert(after.at(former));
        isKnown |= isSaved;
      }
      if (!isKnown) found.clear();
    }
    Do(NameOf(device) + " becomes a " + NameOf(part.Root()), [&] {
      KIVIAProduct_var added;
      Must(KIVIAProducts_var(cell)->ReplaceProduct(KIVIAProduct_var(device),
                                                   KIVIAProduct_var(part.Root()), 0, added.Out()));
      Label(KIVIProduct_var(added), label + " " + event);
    });
  }

  /// The pins that once had this name, as far as a file knows of it.
  Faces ListThatWere(const std::string& name, const KIVIProduct_var& part) {
    Faces faces;
    bool isKnown = false;
    for (const auto& [present, face] : PinsOf(part)) {
      const auto& names = m_names[NameOf(part) + face];
      const auto had = names.find(name);
      if (had == names.end()) continue;
      faces.insert(face);
      isKnown |= had->second;
    }
    return isKnown ? faces : Faces();
  }

  KIVIProduct_var Copy(const KIVIProduct_var& component, const KIVIProduct_var& father,
                       const char* format) {
    KIVListValKIVBaseUnknown_var pasted;
    Must(KIVSpecClipboard::Copy({component}));
    Must(KIVSpecClipboard::Paste(father, format, pasted));
    return pasted[1];
  }

  void CopyDevice() {
    const KIVIProduct_var cell = AnyCell(), device = Any(ChildrenOf(cell));
    if (ChildrenOf(cell).size() > 5) return;
    std::string label = LabelOf(device);
    label.replace(0, IdIn(label).size(), NewId("D"));
    Do("copy of " + NameOf(device), [&] { Label(Copy(device, AnyCell(), "KIVProdCont"), label); });
  }

  void CopyCell() {
    const Products cells = Below(m_line.Root(), "C");
    if (cells.size() > 2) return;
    const KIVIProduct_var cell = Any(cells);
    Do("copy of " + NameOf(cell),
       [&] { Label(Copy(cell, m_line.Root(), "KIVSpecBreakLink"), NewId("C")); });
  }

  void SplitOff() {
    const KIVIProduct_var cell = Any(Below(m_line.Root(), "C"));
    if (PrdDocumentOf(cell->GetReferenceProduct()) != m_line.Document()) return;
    Do("a document for " + NameOf(cell), [&] {
      KIVIProduct_var root;
      Must(KIVIPrdReferenceDocStatus_var(cell)->Externalize(root));
    });
  }

  void Undo() {
    int undone = 0, redone = 0;
    const int steps = 1 + Choose(4), again = Choose(steps + 1);
    while (undone < steps && m_line.Document()->Undo() == S_OK) ++undone;
    Note("undo " + std::to_string(undone));
    if (Chance(1, 3)) Save(m_line);
    while (redone < std::min(undone, again) && m_line.Document()->Redo() == S_OK) ++redone;
    Note("redo " + std::to_string(redone));
  }

  void Save(const TestDocument& document) {
    Note("save " + NameOf(document.Root()));
    document.Save(m_folder);
    NoteNames(/*isSaved=*/true);
  }

  /// Only what lies below the hall, once that has a file.
  void SaveInPart() { Save(m_hall.Document() && !m_hall.Document()->IsSaved() ? m_hall : m_line); }

  /// What he has done in the hall since its last save is lost.
  void CloseHall() {
    if (!m_hall.Document()) return;
    SaveInPart();
    Note("close Hall");
    m_window.emplace(m_line.Document());
    Must(KIVDocumentServices::Remove(m_hall.Document()));
  }

  void Reopen() {
    if (m_hall.Document()) Save(m_hall);
    Save(m_line);
    CloseAllDocuments();
    const TestAssembly& top = Chance(2, 3) ? m_hall : m_line;
    Note("close all, open " + NameOf(TestAssembly::Open(top.Path()).Root()));
  }

  std::string Judge(const KIVIProduct_var& holder, const KIVIPrdConnection_var& connection) const {
    const std::string name = KIVISpecObject_var(connection)->GetName().ConvertToChar();
    const Wire& wire = m_wires.at(name);
    KIVIProduct_var device = holder;
    for (const std::string& id : wire.way) {
      const Products below = Below(device);
      const auto found =
          std::ranges::find(below, id, [](const auto& each) { return IdIn(LabelOf(each)); });
      if (found == below.end()) return "";  // it has been taken back
      device = *found;
    }
    const std::string label = LabelOf(device);
    if (!label.starts_with(wire.label))
      return "";  // it was made after a replacement that is undone
    Faces faces{wire.face};
    std::istringstream events(label.substr(wire.label.size()));
    for (std::string event; events >> event;) {
      Faces next;
      for (const std::string& face : faces) {
        const Faces& found = m_events.at(event).at(face);
        if (found.empty()) return "";
        next.insert(found.begin(), found.end());
      }
      faces = next;
    }

    KIVIPrdObjectPublisher_var reached;
    KIVUnicodeString pin;
    std::string found = "nothing", wanted = label;
    if (SUCCEEDED(EndOf(connection)->GetPublisher(reached.Out(), pin))) {
      const std::string face = PinsOf(reached)[pin.ConvertToChar()];
      if (LabelOf(reached) == label && faces.contains(face)) return "";
      found =
          LabelOf(reached) + " " + face + " (" + NameOf(reached) + ":" + pin.ConvertToChar() + ")";
    }
    for (const std::string& face : faces) wanted += " " + face;
    return name + " of " + NameOf(holder) + " reaches " + found + ", not " + wanted + " (" +
           NameOf(device) + ")\n";
  }

  std::mt19937 m_random;
  TestApplication m_application;
  const TemporaryFolder m_folder;
  const TestAssembly m_hall{"Hall"}, m_line{"Line"};
  const TestPart m_parts[3]{TestPart("Plug"), TestPart("Lamp"), TestPart("Diode")};
  std::map<std::string, Wire> m_wires;
  /// The names that pins have had, by part and face, and whether one is in a file.
  std::map<std::string, std::map<std::string, bool>> m_names;
  /// What has taken the place of each face of a part that was replaced. None: nobody can tell.
  std::map<std::string, std::map<std::string, Faces>> m_events;
  std::optional<KIVDocumentInUse> m_window;  ///< On the line, which then stays without the hall.
  std::string m_log;
  int m_ids = 0;
};

TEST(AnElectrician, FindsEachWireAtThePinThatItWasMeantToReach) {
  ForEachSeed(40, [](unsigned seed) {
    Electrician electrician(seed);
    for (int step = 0; step < 30; ++step) {
      electrician.Step();
      if (const std::string faults = electrician.Check(); !faults.empty()) FAIL() << faults;
    }
  });
}

}  // namespace
