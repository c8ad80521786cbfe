// Whatever is computed from something else is right, or says that it is out of date. Another user
// edits, undoes and reopens, colleagues change single files, and version control sets them back.
// See README.md.

#include <array>
#include <map>
#include <random>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/ForEachSeed.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

constexpr int kStepsOfASeed = 40;
constexpr const char* kAway = "away";  ///< Switched off or not loaded: nobody can tell.
// Taken out of the structure. Unlike kAway this is an answer: Compute stores the word, and a
// result that says it is up to date must have it.
constexpr const char* kLost = "lost";

/// Something computed, what it was computed to, and what it should be.
struct Result {
  std::string name;
  KIVISpecObject_var feature;
  KIVISpecObject_var source;  ///< What it follows, where that has to be updated first.
  // Worked out from the present model when Results builds the list, without asking the feature.
  std::string value;

  /// An application keeps it with the feature.
  std::string Known() const {
    // Empty until Compute has stored something. No expected value is empty, so a feature that
    // claims to be up to date before its first Compute fails in Check.
    const KIVISpecAttribute_var attribute = feature->GetAttribute("Known");
    if (!attribute) return "";
    return KIVISpecAttrAccess_var(feature)->GetString(attribute->GetKey()).ConvertToChar();
  }
  // The source is updated first, and if it stays out of date nothing is computed from it. The
  // value is stored only once the feature says it is up to date. For kAway nothing is stored, so
  // what was known before stays.
  void Compute() const {
    if (source) source->Update();
    if (source && !source->IsUpToDate()) return;
    feature->Update();
    if (!feature->IsUpToDate() || value == kAway) return;
    KIVISpecAttribute_var attribute = feature->GetAttribute("Known");
    if (!attribute) attribute = feature->AddAttribute("Known", tk_string, 0);
    Must(KIVISpecAttrAccess_var(feature)->SetString(attribute->GetKey(), value.c_str()));
  }
};

/// Line > Pump.1, Bolt.1, Foot.1, Foot.2; Pump > Bolt.1. The bolt publishes a face as "Head" and a
/// parameter as "Length", and the pump those of its bolt.
class Follower {
 public:
  explicit Follower(unsigned seed) : m_seed(seed) {
    // The clock reads m_now through this object, so the destructor has to set another one before
    // the object is gone.
    KIVSetClock([this] { return m_now; });
    Build();
    // Saved before it is opened, since Open goes by the path of the line. Open also ties the
    // shapes to their inputs, which the first update needs.
    m_line.Save(m_folder);
    Open();
    Update();
    // A resize to the present size is no step, so the undo after it takes back an earlier one. That
    // must not be this first update: a shape that was never computed says that it is up to date.
    m_line.Document()->EmptyUndo();
  }
  ~Follower() { KIVSetClock({}); }

  std::string story;

  // Plays the steps of one seed. Random numbers are seeded anew for each step, with 3002 for seed
  // 2 and step 3, so a step draws the same numbers whichever others are left out. What breaks a
  // promise throws and ends the run.
  void Work() {
    for (int step = 1; step <= kStepsOfASeed; ++step) {
      m_random.seed(m_seed + 1000 * step);  // the same without some of the others
      m_now += 10;                          // versions of a file differ in their seconds
      const Way& way = kWays[Below(kWays.size())];
      // The clock has already moved on and the next step is seeded anew, so a step that is left
      // out shifts nothing in the later ones.
      if (!IsWanted(step)) continue;
      story += "\n" + std::to_string(step) + " " + way.name;
      (this->*way.run)();
      if (Below(3) == 0) continue;  // a look starts a watch, and may hide that there was none
      // Reached in about two of three steps, and the update after it in half of those. Between
      // updates several changes pile up on results that are already out of date.
      Check();
      if (Below(2) == 0) Update();
    }
  }

 private:
  struct Way {
    const char* name;
    void (Follower::*run)();
  };
  static const std::array<Way, 10> kWays;

  // Gives 0 to count - 1. The count must not be 0, as it is the divisor.
  unsigned Below(std::size_t count) { return m_random() % count; }
  void Note(const std::string& words) { story += " " + words; }

  // Makes the documents and everything that is computed between them: two shapes in the foot, two
  // links, a formula and a joint in the line. Results finds these again by their order or by their
  // names, so both must be kept in step with it.
  void Build() {
    const KIVISpecObject_var box = m_bolt.AddBox(1, 1, 1);
    const auto face = [&](const char* name) { return KIVShapeServices::FindElement(box, name); };
    const KIVICkeParm_var length =
        KIVICkeParmFactory_var(m_bolt.Container())->CreateInteger("L", 10);
    KIVIParmPublisher_var(m_bolt.Root())->Append(length);
    const KIVIPrdObjectPublisher_var bolt = m_bolt.Root(), pump = m_pump.Root();
    bolt->Publish("Head",
                  m_bolt.Root()->AddConnector(KIVILinkableObject_var(face("Face.2")), nullptr));
    bolt->Publish("Length", length);
    const KIVIPrdObjectPublisher_var inner = m_pump.Add(m_pump.Root(), m_bolt);
    for (const char* name : {"Head", "Length"}) {
      // Published empty first, then led on to the publication of the bolt inside. A later change
      // of "Head" in the bolt thus reaches those who follow the pump.
      pump->Publish(name, nullptr);
      pump->PublishLowerPublication(name, inner, name);
    }
    m_line.Add(m_line.Root(), m_pump);
    m_line.Add(m_line.Root(), m_bolt);
    // Two instances of one part. The inputs below are made for Foot.1, and HeadOf measures from
    // there.
    for (int i = 0; i < 2; ++i) m_line.Add(m_line.Root(), m_foot);

    // Each target adds one box and one input to the foot, in the order of kTargets. Results relies
    // on it when it pairs box i + 1 with input i + 1.
    for (const char* target : kTargets) {
      const KIVIProduct_var neighbour = m_line.Find(target);
      m_foot.AddBox(1, 1, 1);
      KIVListPtrIUnknown path{m_line.Find("Foot.1").GetComponent(), neighbour.GetComponent()};
      const auto head = KIVBaseUnknown_var::Adopt(
          KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Head"));
      KIVBaseUnknown_var input;
      Must(KIVIContextualLinkManager_var(m_foot.Root())->CreateInput(&path, head, input.Out()));
      KIVUnicodeString name = "Head";
      // The link is named after its target, and Results reads the target back from that name.
      const KIVIPrdLink_var link =
          KIVIAsmPiecesFactory_var(m_line.Container())->CreatePrdLink(target);
      Must(link->SetValue(KIVIPrdObjectPublisher_var(neighbour), name));
    }
    KIVIParmPublisher_var(m_line.Root())
        ->Append(KIVICkeParmFactory_var(m_line.Container())->CreateRelation("Sum", {length}));
    const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                              .Instanciate("Contact", m_line.Container());
    const KIVIConnection_var joint =
        KIVIPrdDiscipline_var(m_line.Root()->GetDiscipline("ASMGEOMETRY", true))
            ->CreateConnection("Joint", constraint, nullptr);
    const auto join = [&](const char* target, const char* name) {
      const KIVILinkableObject_var element = face(name);
      joint->AddConnector(BoltOf(target)->AddConnector(element, nullptr), target);
    };
    // This end is expected to go on with whatever face "Head" publishes later, while the other end
    // stays on Face.3. JoinedFaces builds its text accordingly.
    join("Pump.1", "Face.2");  // as "Head"
    join("Bolt.1", "Face.3");
  }

  // What is computed, and from what

  static constexpr const char* kTargets[] = {"Pump.1", "Bolt.1"};

  // The distance along the first axis, which is the only one that Move uses. A product at 12 seen
  // from one at 5 gives " at 7".
  static std::string At(const KIVIProduct_var& product, const KIVIProduct_var& from) {
    KIVMathTransformation place, origin;
    Must(KIVIMovable_var(product)->GetAbsPosition(place));
    Must(KIVIMovable_var(from)->GetAbsPosition(origin));
    KIVMathVector to, start;
    place.GetVector(to);
    origin.GetVector(start);
    return " at " + std::to_string(int(to.GetX() - start.GetX()));
  }

  /// The bolt that a component of the line is or holds.
  KIVIProduct_var BoltOf(const std::string& component) const {
    return FindBelow(m_line.Root(), component == "Pump.1" ? "Pump.1/Bolt.1" : component);
  }
  /// Empty when that bolt is there.
  const char* WhyNot(const std::string& component) const {
    // When the bolt is not found, the component around it decides. If Pump.1 is there and active
    // but its bolt was removed, the answer is kLost. If the pump is switched off or not loaded,
    // nobody can tell whether it still holds the bolt, and the answer is kAway.
    const KIVIProduct_var outer = FindBelow(m_line.Root(), component), bolt = BoltOf(component);
    if (!outer) return kLost;
    const KIVIProduct_var& last = bolt ? bolt : outer;
    const bool isThere =
        KIVIPrdGhost_var(last)->IsActiveInStructure() && last->GetReferenceProduct();
    return !isThere ? kAway : !bolt ? kLost : "";
  }

  // Name and triangles together, so the text differs both after a resize and after another face
  // was published.
  static std::string Describe(const KIVISpecObject_var& face) {
    std::string text = face->GetName().ConvertToChar();
    for (const double each : KIVGeometry_var(face)->GetTriangles()) {
      text += " " + std::to_string(int(each));
    }
    return text;
  }
  KIVISpecObject_var Head() const {
    // Goes in two steps, from the publication to its connector and from there to the face, so it
    // gives the face that is published now.
    const KIVIConnector_var head = KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(m_bolt.Root())->GetPublishedObject("Head"));
    return head->GiveReferenceObject();
  }
  /// The present "Head" of that bolt, as it is seen from a component.
  std::string HeadOf(const std::string& component, const char* from) const {
    // The place is part of the text, so a move of the bolt or of the viewer makes the result
    // another one. The links pass an empty path and are seen from the line itself.
    const KIVIProduct_var viewer = FindBelow(m_line.Root(), from);
    if (!viewer) return kLost;
    if (const char* const reason = WhyNot(component); *reason) return reason;
    return Describe(Head()) + At(BoltOf(component), viewer);
  }
  /// It does not matter where the bolts stand.
  std::string JoinedFaces() const {
    for (const char* const component : kTargets) {
      if (const char* const reason = WhyNot(component); *reason) return reason;
    }
    return Describe(Head()) + Describe(KIVShapeServices::FindElement(Box(), "Face.3"));
  }
  KIVISpecObject_var Box() const { return KIVShapeServices::ListShapes(m_bolt.Document())[1]; }
  KIVICkeParm_var Length() const {
    return KIVBaseUnknown_var::Adopt(
        KIVIPrdObjectPublisher_var(m_bolt.Root())->GetPublishedObject("Length"));
  }

  // Built anew on each call, because undo, paste and reopening may leave other features than those
  // listed before.
  std::vector<Result> Results() const {
    std::vector<Result> results;
    const auto inputs = m_foot.Container()->ListMembersHere("KIVIPrdContextInput");
    const auto shapes = KIVShapeServices::ListShapes(m_foot.Document());
    for (std::size_t i = 0; i < std::size(kTargets); ++i) {
      const std::string target = kTargets[i];
      results.push_back(
          {"shape on " + target, shapes[int(i) + 1], inputs[int(i) + 1], HeadOf(target, "Foot.1")});
    }
    for (const KIVISpecObject_var link : m_line.Container()->ListMembersHere("KIVIPrdLink")) {
      if (IsFamily(link)) continue;
      const std::string target = link->GetName().ConvertToChar();
      results.push_back({"link to " + target, link, nullptr, HeadOf(target, "")});
    }
    for (const KIVISpecObject_var sum : m_line.Container()->ListMembersHere("KIVICkeRelation")) {
      results.push_back({"formula", sum, nullptr, std::to_string(Length()->AsInteger())});
    }
    for (const KIVISpecObject_var joint : ConnectionsOf(m_line.Root())) {
      results.push_back({"joint", joint, nullptr, JoinedFaces()});
    }
    return results;
  }

  // The one promise under test. A result may say that it is out of date, but if it does not, what
  // it was computed to has to be the present value. When the length goes from 10 to 42, a formula
  // that still knows "10" must not say that it is up to date.
  void Check() const {
    for (const Result& each : Results()) {
      if (each.value == kAway || !each.feature->IsUpToDate()) continue;
      Require(each.Known() == each.value, "the " + each.name + " is up to date with \"" +
                                              each.Known() + "\" and not with \"" + each.value +
                                              "\"");
    }
  }

  // Computes everything in one command, then lists the results again to see how they stand.
  // Whatever can be computed has to be up to date now. Without that demand, features that are
  // always out of date would pass Check.
  void Update() {
    Note("(updated)");
    m_application.Do([&] {
      for (const Result& each : Results()) each.Compute();
    });
    for (const Result& each : Results()) {
      const bool canBe = each.value != kAway && each.value != kLost;
      Require(!canBe || each.feature->IsUpToDate(), "the " + each.name + " stays out of date");
    }
    Check();
  }

  // What happens

  void Edit(const std::function<void()>& edit) {
    // The change is one command. In one case of five it is undone, in one it is undone and redone,
    // and in three it stays.
    m_application.Do(edit);
    // While a colleague works, only the bolt is open and the line has no document, so the undo is
    // asked of the bolt.
    KIVDocument* const document = m_line.Document() ? m_line.Document() : m_bolt.Document();
    const unsigned then = Below(5);
    if (then < 2) Note("(undone)"), Must(document->Undo());
    if (then == 1) Note("(redone)"), Must(document->Redo());
  }
  // Gives null when that component was removed by an earlier step. The callers then do nothing,
  // though the path is already in the story.
  KIVIProduct_var Any() {
    static constexpr const char* kPaths[] = {"Pump.1", "Bolt.1", "Foot.1", "Pump.1/Bolt.1"};
    const char* const path = kPaths[Below(std::size(kPaths))];
    Note(path);
    return FindBelow(m_line.Root(), path);
  }

  void Resize() {
    const double size[] = {1.0 + Below(9), 1.0 + Below(9), 1.0 + Below(9)};
    Edit([&] { Must(KIVShapeServices::ResizeBox(Box(), size)); });
  }
  void SetLength() {
    Edit([&] { Must(Length()->Valuate(int(Below(99)))); });
  }
  void PublishAnother() {
    const std::string face = "Face." + std::to_string(1 + Below(6));
    Note(face);
    const KIVILinkableObject_var element = KIVShapeServices::FindElement(Box(), face.c_str());
    // The new connector and the change of the publication are one command, so one undo takes back
    // both.
    Edit([&] {
      const auto connector = m_bolt.Root()->AddConnector(element, nullptr);
      KIVIPrdObjectPublisher_var(m_bolt.Root())->SetPublishedObject("Head", connector);
    });
  }
  void Move() {
    const KIVIProduct_var component = Any();
    if (component) Edit([&] { Place(component, 1 + Below(50), 0, 0); });
  }
  void Switch() {
    const KIVIPrdGhost_var component = Any();
    if (!component) return;
    Edit([&] { Must(component->IsActive() ? component->Deactivate() : component->Activate()); });
  }
  void Remove() {
    const KIVIProduct_var component = Any();
    if (!component) return;
    m_application.Do([&] { TestAssembly::Remove(component); });
    // Two of three removals are undone at once, so later steps still find components to work on.
    if (Below(3)) Note("(undone)"), m_line.Undo();
  }
  void CutAndPaste() {
    const KIVIProduct_var component = Any();
    if (!component) return;
    // Asked before the cut, since a component that was taken out can no longer name the product it
    // stood in.
    const KIVIProduct_var father = component->GetFatherProduct();
    Edit([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({component}));
      Must(KIVSpecClipboard::Paste(father, nullptr, pasted));
    });
  }

  void Reopen() {
    Close();
    Open();
  }
  /// A colleague changes a part and updates it.
  void ReopenAfterAColleague() {
    // Only the bolt is opened, changed and saved, so the other files know nothing of the change
    // when they are opened again.
    Close();
    (void)TestAssembly::Open(m_bolt.Path());
    Below(2) ? Resize() : SetLength();
    Must(KIVDocumentServices::Save(m_bolt.Document()));
    CloseAllDocuments();
    Open();
  }
  /// To any version that the file ever had.
  void ReopenWithAnotherVersion() {
    // Closing comes first: it files the present contents, so there is at least one version to draw
    // from. The version is written over one file alone, and the other three keep what they last
    // learned of it. The draw may also hit the present version.
    Close();
    const std::string file = FileNameOf(Documents()[Below(4)]->Path());
    const std::vector<std::string>& versions = m_versions[file];
    const std::size_t version = Below(versions.size());
    Note(file + " " + std::to_string(version + 1) + " of " + std::to_string(versions.size()));
    m_folder.Write(file, versions[version]);
    Open();
  }

  std::array<const TestDocument*, 4> Documents() const {
    return {&m_line, &m_pump, &m_bolt, &m_foot};
  }
  // Saves everything and files a copy of each document whose content differs from its last copy.
  // Contents A, B and A again therefore make three versions. A colleague's change is filed at the
  // next close.
  void Close() {
    m_line.Save(m_folder);
    for (const TestDocument* const document : Documents()) {
      const std::string file = FileNameOf(document->Path());
      std::vector<std::string>& versions = m_versions[file];
      std::string content = m_folder.Read(file);
      if (versions.empty() || versions.back() != content) versions.push_back(std::move(content));
    }
    CloseAllDocuments();
  }
  /// A shape tells in each session what it is computed from.
  void Open() {
    (void)TestAssembly::Open(m_line.Path());
    for (const Result& each : Results()) {
      if (!each.source) continue;
      // Asking the input for its state right after this starts the watch on it, so changes from
      // here on reach the shape.
      each.feature->AddINObject(each.source);
      (void)each.source->IsUpToDate();
    }
  }

  // The members are made in this order and destroyed in reverse, so the documents go before the
  // folder and the application they were made in.
  const unsigned m_seed;
  std::mt19937 m_random;
  long long m_now = time(nullptr);
  TestApplication m_application;
  const TemporaryFolder m_folder;
  const TestAssembly m_line{"Line"}, m_pump{"Pump"};
  const TestPart m_bolt{"Bolt"}, m_foot{"Foot"};
  std::map<std::string, std::vector<std::string>> m_versions;  ///< Of each file.
};

// Work draws an index into this list, so another order or one more entry changes what each seed
// plays.
const std::array<Follower::Way, 10> Follower::kWays{{
    {"resize", &Follower::Resize},
    {"set the length", &Follower::SetLength},
    {"publish another face", &Follower::PublishAnother},
    {"move", &Follower::Move},
    {"switch", &Follower::Switch},
    {"remove", &Follower::Remove},
    {"cut and paste", &Follower::CutAndPaste},
    {"reopen", &Follower::Reopen},
    {"a colleague", &Follower::ReopenAfterAColleague},
    {"another version", &Follower::ReopenWithAnotherVersion},
}};

// Must and Require throw, which ends a seed at its first broken promise, and the story then tells
// the steps that led there. The user is made outside the try block, so what fails while the line
// is built is not caught here.
TEST(Results, AreRightOrSayThatTheyAreOutOfDate) {
  ForEachSeed(4, [](unsigned seed) {
    Follower user(seed);
    try {
      user.Work();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what() << "\nafter" << user.story;
    }
  });
}

}  // namespace
