// Whatever is computed from a skeleton is right, or says that it is out of date. Another user
// designs parts that follow it, and each other, by inputs and formulas. See README.md.

#include <random>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/system/KIVTime.h"
#include "platform/testing/ForEachSeed.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

constexpr int kStepsOfASeed = 30;

// His application: the length of a part is computed from that of another, and the height of its box
// from this length and a face on which it stands. The box keeps the paths of both neighbours.

KIVBaseUnknown_var Published(const KIVIProduct_var& product, const char* name) {
  return KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(product)->GetPublishedObject(name));
}
KIVICkeParm_var LengthOf(const KIVIProduct_var& part) { return Published(part, "Length"); }
KIVISpecObject_var BoxOf(const KIVIProduct_var& part) {
  // The box is found through its published face, so this works only on parts that have been
  // through Fill.
  const KIVIConnector_var top(Published(part, "Top"));
  return KIVISpecObject_var(top->GiveReferenceObject())->GetFather();
}
double HeightOf(const KIVISpecObject_var& box) {
  // The third number is the z of the first corner. It equals the height because the top face is
  // level and the box is taken to begin at z 0.
  return KIVGeometry_var(KIVShapeServices::FindElement(box, "Face.6"))->GetTriangles()[2];
}
void SetHeight(const KIVISpecObject_var& box, double height) {
  const double size[] = {1, 1, height};
  Must(KIVShapeServices::ResizeBox(box, size));
}

KIVISpecObject_var Get(const KIVISpecObject_var& from, const char* name) {
  const KIVISpecAttribute_var attribute = from->GetAttribute(name);
  // A missing attribute gives null and no failure. WatchAll and both IsMine functions rest on this
  // difference between having the attribute and not.
  return attribute ? KIVISpecAttrAccess_var(from)->GetSpecObject(attribute->GetKey()) : nullptr;
}
void Set(const KIVISpecObject_var& from, const char* name, const KIVBaseUnknown_var& to) {
  const KIVISpecAttribute_var attribute = from->AddAttribute(name, tk_component, KIVAttrIn);
  Must(KIVISpecAttrAccess_var(from)->SetSpecObject(attribute->GetKey(), to));
}
std::string GetPath(const KIVISpecObject_var& box, const char* name) {
  const KIVISpecAttribute_var attribute = box->GetAttribute(name);
  // An empty path means that the part follows nobody, which ends the recursion in LengthWanted and
  // makes HeightWanted take the height as it is.
  if (!attribute) return "";
  return KIVISpecAttrAccess_var(box)->GetString(attribute->GetKey()).ConvertToChar();
}
void SetPath(const KIVISpecObject_var& box, const char* name, const char* path) {
  const KIVISpecAttribute_var attribute = box->AddAttribute(name, tk_string, 0);
  Must(KIVISpecAttrAccess_var(box)->SetString(attribute->GetKey(), path));
}

int UpdateIfNeeded(const KIVISpecObject_var& feature) {
  // Null counts as up to date, since a length without a formula has no driver. Anything but 0 is a
  // failure, which the callers pass on.
  return !feature || feature->IsUpToDate() ? 0 : feature->Update();
}
KIVISpecObject_var DriverOfOperand(const KIVISpecObject_var& formula) {
  const KIVISpecAttrAccess_var values(formula);
  const KIVICkeParm_var operand(values->GetSpecObject(values->GetAttrKey("Operands"), 1));
  return operand ? operand->Driver() : nullptr;
}

class Formula final : public KIVIBuild {
  KIV_CLASS(Formula)

 public:
  // The driver of the operand is updated before its value is read, so a chain is computed from its
  // source on. A skeleton length of 7 gives Left 8, Lid 9 and Cover 10.
  int Build() override {
    const KIVISpecAttrAccess_var values(this);
    const KIVICkeParm_var operand(values->GetSpecObject(values->GetAttrKey("Operands"), 1));
    if (!operand || UpdateIfNeeded(operand->Driver()) != 0) return 1;
    return FAILED(KIVICkeParm_var(Get(this, "Result"))->Valuate(operand->AsInteger() + 1));
  }
  // Only relations that got a Result from Read are built here; others stay with their usual
  // behaviour.
  static int IsMine(KIVBaseUnknown* relation) {
    return KIVISpecObject_var(relation)->GetAttribute("Result") != nullptr;
  }
};
KIV_DEFINE_CLASS(Formula, KIVBaseUnknown, KIVCodeExtension, "Relation")
KIV_TIE_IF(KIVIBuild, Formula, Formula::IsMine)

class Box final : public KIVIBuild {
  KIV_CLASS(Box)

 public:
  // The height is the neighbour's z as seen from here, plus its height, plus the own length: 10,
  // 120 and 8 give 138. The formula is updated first, because its result goes into the sum. The
  // neighbour's box is not updated but taken as it stands. A box with an Input needs a Formula
  // too, so Build calls Read before Stand.
  int Build() override {
    const KIVIPrdContextInput_var input(Get(this, "Input"));
    KIVISpecObject_var(input)->Update();
    const KIVISpecObject_var formula = Get(this, "Formula");
    KIVBaseUnknown_var target;
    KIVIProduct_var here;
    if (UpdateIfNeeded(formula) != 0 || FAILED(input->GetObject(target.Out())) ||
        FAILED(input->GetContext(here.Out()))) {
      return 1;
    }
    const KIVIConnector_var top(target);
    const KIVISpecObject_var face(top->GiveReferenceObject());
    KIVMathVector there;
    // The position is relative to the product in whose context the part was designed, so moving
    // either of the two changes the height.
    KIVIMovable_var(top->GiveAssociatedConnectable())->GetPosition(here).GetVector(there);
    SetHeight(this, there.GetZ() + HeightOf(face->GetFather()) +
                        KIVICkeParm_var(Get(formula, "Result"))->AsInteger());
    return 0;
  }
  // The cover reads a length but stands on nothing. It has no Input, so its box is left alone.
  static int IsMine(KIVBaseUnknown* shape) {
    return KIVISpecObject_var(shape)->GetAttribute("Input") != nullptr;
  }
};
KIV_DEFINE_CLASS(Box, KIVBaseUnknown, KIVCodeExtension, "SHAPE")
KIV_TIE_IF(KIVIBuild, Box, Box::IsMine)

/// After each open and paste, as docs/extending.md tells.
void WatchAll() {
  // Makes result depend on source again and marks it out of date if it may have missed a change:
  // either the source is itself out of date, or its stamp is the later one, as after a colleague
  // has saved it alone.
  const auto watch = [](const KIVISpecObject_var& result, const KIVISpecObject_var& source) {
    if (!source) return;
    result->AddINObject(source);
    if (!source->IsUpToDate() ||
        KIVSpecIsLater(source->GetUpdateStamp(), result->GetUpdateStamp())) {
      result->SetUpToDate(0);
    }
  };
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    for (const KIVISpecObject_var box : KIVShapeServices::ListShapes(document)) {
      const KIVISpecObject_var formula = Get(box, "Formula");
      if (!formula) continue;
      // The formula comes before the box, so that a formula marked out of date here is already
      // seen as such when the box is compared with it.
      watch(formula, DriverOfOperand(formula));
      if (!Box::IsMine(box.GetComponent())) continue;
      watch(box, Get(box, "Input"));
      watch(box, formula);
    }
  }
}

/// Machine > Frame.1, Left.1, Right.1, Lid.1, Cover.1; Frame > Skeleton.1, Arm.1. Left and Right
/// stand on the skeleton, and the lid on the arm, which is another instance of one of them. The
/// cover and the first skeleton have no documents of their own.
class Designer {
 public:
  explicit Designer(unsigned seed) : m_seed(seed), m_random(seed) {
    // Stamps thus follow m_now, which Work moves on by 10 at each step, so results of different
    // steps can be told apart by their time.
    KIVSetClock([this] { return m_now; });  // a command takes less than a second
    m_application.Do([&] { Build(); });
    Must(KIVDocumentServices::SaveAs(m_machine.Document(), m_folder.File("Machine.KIVProduct")));
    Save(/*all=*/true);
    CloseAllDocuments();
    // Registered before the machine is opened again, so this first opening is watched like the
    // later ones. Update then gives the steps a state in which nothing is out of date.
    AddCallback(&m_watcher, KIVSession::GetPtrSession(), KIVSession::END_OPEN,
                [](auto...) { WatchAll(); });
    (void)TestAssembly::Open(m_machine.Path());
    Update();
  }
  // The clock refers to this object, so it must be taken back before the object is gone.
  ~Designer() { KIVSetClock({}); }

  std::string story;

  void Work() {
    for (int step = 1; step <= kStepsOfASeed; ++step) {
      // Seed 3 and step 7 give 3007. With fewer than 1000 steps no two steps of different seeds
      // share a number.
      m_random.seed(1000 * m_seed + step);  // the same without some of the others
      const Way& way = kWays[Below(std::size(kWays))];
      if (!IsWanted(step)) continue;
      Note("\n" + std::to_string(step) + " " + way.name);
      m_now += 10;
      (this->*way.run)();
      // One step in three goes unchecked, so that changes also pile up before anyone looks. The
      // Update at the end checks in any case.
      if (Below(3) != 0) Check();
    }
    Update();
  }

 private:
  struct Way {
    const char* name;
    void (Designer::*run)();
  };
  static const Way kWays[12];

  unsigned Below(std::size_t count) { return m_random() % count; }
  void Note(const std::string& words) { story += " " + words; }

  // Making

  void Build() {
    const TestPart low("Low"), high("High"), left("Left"), right("Right"), lid("Lid");
    for (const TestPart* const part : {&low, &high, &left, &right, &lid}) Fill(part->Root());
    // Low and High are not in the machine at first, so saving the machine would not write them.
    // Replace later takes them from these files.
    for (const TestPart* const part : {&low, &high}) {
      Must(KIVDocumentServices::SaveAs(part->Document(), m_folder.File(FileNameOf(part->Path()))));
    }
    Fill(m_frame.Add(m_frame.Root(), "Skeleton")->GetReferenceProduct());
    Must(KIVIAProduct_var(m_frame.Add(m_frame.Root(), left))->SetName("Arm.1"));
    m_machine.Add(m_machine.Root(), m_frame);
    for (const TestPart* const part : {&left, &right, &lid}) {
      m_machine.Add(m_machine.Root(), *part);
    }
    Fill(m_machine.Add(m_machine.Root(), "Cover")->GetReferenceProduct());

    for (const char* const side : {"Left.1", "Right.1"}) {
      Read(side, "Frame.1/Skeleton.1");
      Stand(side, "Frame.1/Skeleton.1");
    }
    // The lid takes its length from Left.1 but its face from Arm.1, an instance of the same part
    // in another place. A mistake between the two instances shows as a wrong height.
    Read("Lid.1", "Left.1");
    if (Below(2)) {  // The frame has a name for the face, too, and then the lid goes by that.
      const KIVIPrdObjectPublisher_var frame = m_frame.Root(), arm = m_frame.Find("Arm.1");
      Require(frame->Publish("Top", nullptr), "no name");
      // Has to follow the Publish above, which makes the name that is now led to the arm's own
      // Top.
      Require(frame->PublishLowerPublication("Top", arm, "Top"), "no top of the arm");
    }
    Stand("Lid.1", "Frame.1/Arm.1");
    Read("Cover.1", "Lid.1");
  }
  /// The part publishes a length, and the top of a box. Both are its own, but as old as others.
  void Fill(const KIVIProduct_var& part) {
    const KIVIContainer_var container = KIVISpecObject_var(part)->GetFeatContainer();
    KIVISpecObject_var box;
    // Heights run from 100 to 149 and lengths from 0 to 49, whole numbers throughout, so that
    // Check can compare integers.
    const double size[] = {1, 1, 100.0 + Below(50)};
    Must(KIVShapeServices::MakeBox(container, "Box", size, box));
    part->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
    const KIVICkeParm_var length =
        KIVICkeParmFactory_var(container)->CreateInteger("Length", Below(50));
    KIVIParmPublisher_var(part)->Append(length);
    const KIVILinkableObject_var top = KIVShapeServices::FindElement(box, "Face.6");
    const KIVIPrdObjectPublisher_var publisher = part;
    // BoxOf and LengthOf find their objects only through these two names, so both must be there
    // before Read or Stand is called.
    Require(publisher->Publish("Top", part->AddConnector(top, nullptr)), "no top");
    Require(publisher->Publish("Length", length), "no length");
  }
  void Read(const char* here, const char* other) {
    const KIVIProduct_var part = Find(here)->GetReferenceProduct();
    const KIVICkeParm_var length = LengthOf(part);
    const KIVISpecObject_var formula =
        KIVICkeParmFactory_var(KIVISpecObject_var(part)->GetFeatContainer())
            ->CreateRelation("Formula", {LengthOf(Find(other)->GetReferenceProduct())});
    KIVIParmPublisher_var(part)->Append(formula);
    Must(length->SetDriver(formula));
    // This attribute makes the relation one of ours, as Formula::IsMine tests for it.
    Set(formula, "Result", length);
    Set(BoxOf(part), "Formula", formula);
    // The path is kept as text beside the real link, so that Check can work out the expected value
    // without trusting the link it tests.
    SetPath(BoxOf(part), "Reads", other);
    // Nothing is computed yet; the mark makes the next update do it.
    formula->SetUpToDate(0);
  }
  void Stand(const char* here, const char* other) {
    const KIVIProduct_var place = Find(here), neighbour = Find(other);
    const KIVIProduct_var part = place->GetReferenceProduct();
    // The follower comes first and the neighbour second, both as instances. The input is created
    // in the follower's reference, and setting it below is what makes the box one for Box::Build.
    KIVListPtrIUnknown path{place.GetComponent(), neighbour.GetComponent()};
    KIVBaseUnknown_var input;
    Must(KIVIContextualLinkManager_var(part)->CreateInput(&path, Published(neighbour, "Top"),
                                                          input.Out()));
    const KIVISpecObject_var box = BoxOf(part);
    Set(box, "Input", input);
    SetPath(box, "StandsOn", other);
    box->SetUpToDate(0);
  }

  // Looking

  KIVIProduct_var Find(const std::string& path) const { return m_machine.Find(path); }
  /// "Skeleton.1" or "Arm.1". The frame may be open alone.
  KIVIProduct_var FindInFrame(const std::string& name) const {
    // The machine has no document while a colleague has only the frame open, so the path then
    // starts at the frame.
    return m_machine.Document() ? Find("Frame.1/" + name) : m_frame.Find(name);
  }
  std::vector<KIVIProduct_var> Followers() const {
    // With the frame alone there are no followers, so loops over them do nothing. Copies pasted
    // into the machine count as followers too.
    if (!m_machine.Document()) return {};
    std::vector<KIVIProduct_var> components = ChildrenOf(m_machine.Root());
    std::erase_if(components, [](const auto& each) { return NameOf(each) == "Frame.1"; });
    return components;
  }
  KIVIProduct_var AnyOf(const std::vector<KIVIProduct_var>& products) {
    // The list must not be empty. Callers ensure this by including the skeleton, the arm or the
    // followers of an open machine.
    const KIVIProduct_var product = products[Below(products.size())];
    Note(NameOf(product));
    return product;
  }

  int LengthWanted(const KIVIProduct_var& place) const {
    const KIVIProduct_var part = place->GetReferenceProduct();
    const std::string other = GetPath(BoxOf(part), "Reads");
    // Goes back to the part that reads from nobody and adds 1 on each way back: 7 in the skeleton
    // gives 9 for the lid, by way of Left.1.
    return other.empty() ? LengthOf(part)->AsInteger() : LengthWanted(Find(other)) + 1;
  }
  static double ZOf(const KIVIProduct_var& place) {
    KIVMathTransformation position;
    Must(KIVIMovable_var(place)->GetAbsPosition(position));
    KIVMathVector origin;
    position.GetVector(origin);
    return origin.GetZ();
  }
  /// A box follows what there is: one that is itself out of date counts as it was computed last.
  double HeightWanted(const KIVIProduct_var& place) const {
    const KIVISpecObject_var box = BoxOf(place->GetReferenceProduct());
    const std::string other = GetPath(box, "StandsOn");
    if (other.empty()) return HeightOf(box);
    const KIVIProduct_var neighbour = Find(other);
    // With the arm at z 5 and 130 high, the lid at z 20 and its length 9, the result is 5 - 20 +
    // 130 + 9 = 124.
    return ZOf(neighbour) - ZOf(place) + HeightOf(BoxOf(neighbour->GetReferenceProduct())) +
           LengthWanted(place);
  }
  void Check() const {
    for (const KIVIProduct_var& place : Followers()) {
      const KIVIProduct_var part = place->GetReferenceProduct();
      const auto check = [&](const char* what, const KIVISpecObject_var& result, int is,
                             int wanted) {
        // A wrong value is allowed as long as its result admits to being out of date; wrong and up
        // to date is the failure. For a length it is the driving formula that has to admit it.
        Require(is == wanted || !result->IsUpToDate(),
                what + NameOf(place) + " is up to date with " + std::to_string(is) + " and not " +
                    std::to_string(wanted));
      };
      check("the length of ", LengthOf(part)->Driver(), LengthOf(part)->AsInteger(),
            LengthWanted(place));
      check("the box of ", BoxOf(part), int(HeightOf(BoxOf(part))), int(HeightWanted(place)));
    }
  }

  // What happens

  void Update() {
    m_application.Do([&] {
      for (const KIVIProduct_var& place : Followers()) {
        UpdateIfNeeded(LengthOf(place->GetReferenceProduct())->Driver());
      }
      KIVISpecObject_var(m_machine.Root())->Update();
    });
    // After a full update nobody may claim to be out of date. This takes away the excuse that
    // Check accepts, so its comparisons now demand the right numbers.
    for (const KIVIProduct_var& place : Followers()) {
      const KIVIProduct_var part = place->GetReferenceProduct();
      Require(KIVISpecObject_var(LengthOf(part)->Driver())->IsUpToDate(),
              "the length of " + NameOf(place) + " stays out of date");
      Require(BoxOf(part)->IsUpToDate(), "the box of " + NameOf(place) + " stays out of date");
    }
    Check();
  }

  void Resize() {
    m_application.Do([&] {
      SetHeight(BoxOf(FindInFrame("Skeleton.1")->GetReferenceProduct()), 100 + Below(50));
    });
  }
  void SetLength() {
    m_application.Do([&] {
      Must(LengthOf(FindInFrame("Skeleton.1")->GetReferenceProduct())->Valuate(int(Below(50))));
    });
  }
  void Move() {
    // The frame itself is among the children of the machine, so it can move with all it holds.
    // Only z changes, since the expected heights reckon with nothing else.
    std::vector<KIVIProduct_var> places{FindInFrame("Skeleton.1"), FindInFrame("Arm.1")};
    if (m_machine.Document()) {
      for (const KIVIProduct_var& each : ChildrenOf(m_machine.Root())) places.push_back(each);
    }
    const KIVIProduct_var place = AnyOf(places);
    m_application.Do([&] { Place(place, 0, 0, Below(40)); });
  }
  void Replace() {
    static constexpr const char* kParts[] = {"Low", "High", "Left", "Right"};
    // Lots 0 and 1 exchange the skeleton for Low or High, 2 and 3 the arm for Left or Right. The
    // skeleton must never become Left or Right: these read from Frame.1/Skeleton.1, so it would
    // follow itself and LengthWanted would not end.
    const unsigned lot = Below(4);
    const KIVIAProduct_var old = FindInFrame(lot < 2 ? "Skeleton.1" : "Arm.1");
    if (NameOf(KIVIProduct_var(old)->GetReferenceProduct()) == kParts[lot]) return;
    Note(std::string("by ") + kParts[lot]);
    m_application.Do([&] {
      KIVIAProduct_var added;
      Must(KIVIAProducts_var(KIVIProduct_var(old)->GetFatherProduct())
               ->ReplaceComponent(old, m_folder.File(std::string(kParts[lot]) + ".KIVPart"), 0,
                                  added.Out()));
    });
  }
  void CopyAsNew() {
    // The machine starts with four followers, and this keeps it at eight at most, so the steps do
    // not grow slower without end.
    if (Followers().size() > 7) return;
    const KIVIProduct_var place = AnyOf(Followers());
    m_application.Do([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Copy({place}));
      Must(KIVSpecClipboard::Paste(m_machine.Root(), "KIVSpecBreakLink", pasted));
    });
  }
  void CutAndPaste() {
    const KIVIProduct_var place = AnyOf({FindInFrame("Skeleton.1"), FindInFrame("Arm.1")});
    // Taken before the cut, while the place still has its father.
    const KIVIProduct_var frame = place->GetFatherProduct();
    m_application.Do([&] {
      KIVListValKIVBaseUnknown_var pasted;
      Must(KIVSpecClipboard::Cut({place}));
      Must(KIVSpecClipboard::Paste(frame, nullptr, pasted));
    });
  }
  /// Gives a part a document of its own.
  void SplitOff() {
    std::vector<KIVIProduct_var> places = Followers();
    places.push_back(FindInFrame("Skeleton.1"));
    const KIVIPrdReferenceDocStatus_var part = AnyOf(places);
    int status = 0;
    (void)part->GetStatus(&status);
    KIVIProduct_var root;
    // Parts with another status are left alone, so some draws change nothing.
    if (status == 2) m_application.Do([&] { Must(part->Externalize(root)); });
  }
  void Undo() {
    // Goes back 1 to 4 steps and forward again by at most as many. The results are ignored,
    // because the history may be shorter than that.
    const int steps = 1 + Below(4), back = Below(steps + 1);
    Note(std::to_string(steps) + ", redo " + std::to_string(back));
    for (int i = 0; i < steps; ++i) (void)m_machine.Document()->Undo();
    for (int i = 0; i < back; ++i) (void)m_machine.Document()->Redo();
  }

  void Save(bool all) {
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      // Without all, each changed document is saved or skipped by lot, so the files can come from
      // different moments.
      if (!document->GetDirty() || (!all && Below(2))) continue;
      Note(FileNameOf(document->StorageName()));
      Must(KIVDocumentServices::Save(document));
    }
  }
  void SaveSome() { Save(/*all=*/false); }
  void Reopen() {
    // Half of the time some changes may be lost on closing. The files read next may then not fit
    // each other, and what follows has to be marked out of date by WatchAll.
    Save(Below(2));
    CloseAllDocuments();
    (void)TestAssembly::Open(m_machine.Path());
  }
  /// He opens the frame alone.
  void ReopenAfterAColleague() {
    Save(Below(2));
    CloseAllDocuments();
    (void)TestAssembly::Open(m_frame.Path());
    // Only the first six ways can do without the machine.
    const Way& way = kWays[Below(6)];
    Note(way.name);
    (this->*way.run)();
    // Whether or not the colleague updates the frame, the followers in the machine know nothing of
    // his change until it is opened again.
    if (Below(2)) m_application.Do([&] { KIVISpecObject_var(m_frame.Root())->Update(); });
    Save(/*all=*/true);
    CloseAllDocuments();
    (void)TestAssembly::Open(m_machine.Path());
  }

  // Members are made in this order and destroyed in reverse: the application is there before the
  // assemblies, and the folder outlives them.
  KIVEventSubscriber m_watcher;
  const unsigned m_seed;
  std::mt19937 m_random;
  long long m_now = time(nullptr);
  TestApplication m_application;
  const TemporaryFolder m_folder;
  const TestAssembly m_machine{"Machine"}, m_frame{"Frame"};
};

// The first six entries must be ways that work with the frame alone, because ReopenAfterAColleague
// draws among them. Copying and undoing use the machine's own document and so have to stand
// further down.
const Designer::Way Designer::kWays[12]{
    {"resize", &Designer::Resize},
    {"set the length", &Designer::SetLength},
    {"move", &Designer::Move},
    {"replace", &Designer::Replace},
    {"split off", &Designer::SplitOff},
    {"cut and paste", &Designer::CutAndPaste},
    {"copy as new", &Designer::CopyAsNew},
    {"update", &Designer::Update},
    {"undo", &Designer::Undo},
    {"save", &Designer::SaveSome},
    {"reopen", &Designer::Reopen},
    {"a colleague", &Designer::ReopenAfterAColleague},
};

TEST(Skeleton, IsFollowedOrWhatDoesNotSaysSo) {
  ForEachSeed(10, [](unsigned seed) {
    // Made outside the try block, because the handler needs the story of the steps to report what
    // led to the failure.
    Designer user(seed);
    try {
      user.Work();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what() << "\nafter" << user.story;
    }
  });
}

}  // namespace
