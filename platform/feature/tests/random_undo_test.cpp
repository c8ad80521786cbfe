// Seeded random changes of every kind over three documents. KIV_SOAK_SECONDS makes each of these
// tests go on for that long; KIV_SEED repeats one seed.

#include <map>
#include <random>
#include <regex>
#include <set>

#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVPointedDocuments.h"
#include "platform/feature/KIVFeatureRecord.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/tests/Model.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ForEachSeed.h"

namespace {

// Drives a feature store with reproducible random edits and checks it against remembered text
// snapshots, recounted links and a save and reopen. Workshop owns the random generator and the
// document list. Change picks a node and hands it to one of several mutators, while Snapshot,
// Recount and ExpectSameAfterReopening judge the result. The first test chains the documents for
// undo and keeps a list of expected states with an index into it. The second edits with and
// without transactions and unloads documents midway, so it checks consistency instead of exact
// states. Both finish with the reopening check, which replaces the document pointers.
constexpr int kDocuments = 3;

class Workshop {
 public:
  // Odd seeds look often, even ones do not. Each document has to be in the list before
  // NewReference runs, since that indexes the list to find where its assembly goes.
  explicit Workshop(unsigned seed) : m_random(seed), m_looksOften(seed % 2) {
    for (int i = 0; i < kDocuments; ++i) {
      documents.push_back(NewDocument(PathOf(i)));
      NewReference(i);
    }
  }

  // Gives 0 to count - 1, so count must be positive: callers check for an empty list or size
  // first. Random choices here and in the tests draw from this one generator, so adding or
  // dropping a call shifts everything that a seed does afterwards.
  int Below(int count) { return int(m_random() % count); }
  KIVUnicodeString PathOf(int index) const {
    return m_folder.File("d" + std::to_string(index) + ".KIVProcess");
  }

  // One random edit in the home document. Pointer changes and growth have two cases each, so they
  // come up in 2 of 11 draws, the other kinds in 1 of 11. A document without members gets a new
  // reference instead, and the mutators can therefore count on a node that is not null.
  void Change() {
    const int home = Below(kDocuments);
    const Node node = Pick(home);
    if (!node) return NewReference(home);
    switch (Below(11)) {
      case 0:
        return ChangePlainValue(node);
      case 1:
      case 2:
        return ChangePointer(node, home);
      case 3:
      case 4:
        return Grow(node, home);
      case 5:
        return Rearrange(node, home);
      case 6:
        return ChangeTheRest(node);
      case 7:
        return ChangeReference(node, home);
      case 8:
        return BecomeCopy(home);
      case 9:
        return ChangeWholeValue(node, home);
      default:
        return ChangeStamps(node);
    }
  }

  /// Writes a text that is there already.
  void ChangeNothing() {
    const Node node = Pick(Below(kDocuments));
    if (!node) return;
    // The check for a local value matters: writing a text that is merely inherited could give the
    // node a value of its own, which would be a change.
    if (node.IsLocal("text") == S_OK) (void)node.SetText("text", node.Text("text").c_str());
  }

  /// The dumps of all documents and, for half of the seeds, what callers see of the features.
  /// Reading that makes copies, which must make no difference to the rest.
  std::string Snapshot() const {
    std::string text;
    for (KIVDocument* document : documents) text += KIVDumpDocument(document);
    return m_looksOften ? text + View() : text;
  }

  // Starts at the members without a father, so that a feature stored below another one does not
  // get an entry of its own here.
  std::string View() const {
    std::string view;
    for (KIVDocument* document : documents) {
      for (const Node& member : MembersOf(document)) {
        if (!member->GetFather()) view += ViewOf(member);
      }
    }
    return view;
  }

  /// Compares the lists and counts that the store keeps with what a search through all features
  /// finds.
  void Recount() const {
    // The links are read from the stored records, so this part runs for every seed. What follows
    // walks the component trees and would make copies, hence the return for seeds that do not
    // look.
    for (KIVDocument* document : documents) RecountLinks(document);
    if (!m_looksOften) return;
    std::vector<Node> all;
    for (KIVDocument* document : documents) CollectTrees(document, all);
    std::map<KIVBaseUnknown*, int> instances;
    std::map<KIVBaseUnknown*, std::set<KIVBaseUnknown*>> pointing;
    // Gathers the expected values in one pass over all nodes and compares them in a second one,
    // because an instance or a reader may come later in the list than the feature it refers to.
    for (const Node& node : all) {
      if (const Node reference = node->GetReference()) ++instances[reference->GetImpl()];
      for (const Node& target : node.All("many")) {
        if (target) pointing[target->GetImpl()].insert(node->GetImpl());
      }
      if (const Node father = node->GetFather()) ExpectFatherHolds(father, node);
    }
    for (const Node& node : all) {
      EXPECT_EQ(node->GetNumberOfInstances(), int(PathsOf(KIVSpecListInstances(node)).size()));
      // A lower bound, not an equality: the walk leaves out trees whose top has no "many", so the
      // store may know of more instances than were met here.
      EXPECT_GE(node->GetNumberOfInstances(), instances[node->GetImpl()]) << node.Path();
      ExpectPointing(node, pointing[node->GetImpl()]);
    }
  }

  void SaveAll() const {
    // Goes from the last document to the first, since PickReference takes references from the same
    // or a later document. The documents that hold the references are thus written before those
    // that use them.
    for (int i = kDocuments - 1; i >= 0; --i) ASSERT_OK(KIVDocumentServices::Save(documents[i]));
  }

  // Compares what the documents show before and after a fresh session. Settling and both saves
  // come before the first text is taken, as synchronizing and emptying the undo may themselves
  // change the dump. The view is added for each seed here, also for those whose Snapshot leaves it
  // out.
  void ExpectSameAfterReopening() {
    Settle();
    SaveAll();
    // An undo may keep removed features in the file.
    for (KIVDocument* document : documents) document->EmptyUndo();
    SaveAll();
    const std::string before = Snapshot() + View();
    // From here until the loop below has reopened them, the entries of documents are stale, so the
    // text for the comparison must be complete by now.
    KIVResetSession();
    const int first = Below(kDocuments);
    for (int i = 0; i < kDocuments; ++i) {
      // Starts at a random document and wraps around: with first = 2 the order is 2, 0, 1. The
      // outcome must not depend on which document is loaded first.
      const int index = (first + i) % kDocuments;
      ASSERT_TRUE(documents[index] = OpenDocument(PathOf(index)));
    }
    // Runs before the texts are compared, so the lists and counts are checked as the load left
    // them.
    Recount();
    EXPECT_EQ(WithoutLostTargets(Snapshot() + View()), WithoutLostTargets(before));
  }

  // Plain pointers that this class does not delete. Unloading a document or resetting the session
  // makes its entry stale, and whoever does so must store the reopened document in the same place.
  std::vector<KIVDocument*> documents;

 private:
  /// The dump without the copies whose element was removed. These are only kept for an undo of that
  /// removal: nobody sees them, and any load may drop them, with what lies below them and the
  /// pointers at them.
  static std::string WithoutWhatWaits(std::string document) {
    // Matches a feature line with two spaces of indent that is marked as left-over copy or lies in
    // null, together with the lines below it that have four spaces. Group 1 is the feature's
    // number with its #.
    static const std::regex waiting(
        R"(\n  (#\d+) (?:[^\n]* copy of [^\n]* left-over|[^\n]* in null\b[^\n]*)(?:\n    [^\n]*)*)");
    // Each pass cuts one block and turns the other mentions of its number into null. A feature
    // that was "in #7" then reads "in null" and is itself cut by a later pass, so whole subtrees
    // vanish. The word boundary keeps #7 from matching the start of #71.
    for (std::smatch found; std::regex_search(document, found, waiting);) {
      // Leaves "copy of #n" alone: there, n is the number of the origin, maybe in another document.
      const std::regex user("([^f] |\\[)" + found.str(1) + "\\b");
      document = std::regex_replace(found.prefix().str() + found.suffix().str(), user, "$1null");
    }
    return std::regex_replace(document, std::regex("\ncontainer [^\n]*"), "");
  }

  /// The dumps without the pointers to deleted features of other documents: after a load, such a
  /// link counts as a value again.
  static std::string WithoutLostTargets(const std::string& all) {
    std::string text;
    for (std::size_t from = 0, to = 0; from < all.size(); from = to) {
      // Cuts the text where a new document begins, because feature numbers repeat between
      // documents and a number removed in one must not be replaced in another. Searching from from
      // + 1 skips the heading of the current piece; without a further heading, the piece runs to
      // the end.
      to = std::min(all.find("\ndocument ", from + 1), all.size());
      text += WithoutWhatWaits(all.substr(from, to - from));
    }
    for (const std::string lost : {" one=-", " pinned=-", " self=-", " extra=-"}) {
      for (std::size_t at; (at = text.find(lost)) != text.npos;) text.erase(at, lost.size());
    }
    return text;
  }

  // Appends each top feature that has "many" and the components of its tree. The returned list
  // belongs to the caller, counts from 1 and may be null. Nodes that are already present are
  // skipped, so that Recount does not count an instance twice.
  static void CollectTrees(KIVDocument* document, std::vector<Node>& all) {
    for (const Node& member : MembersOf(document)) {
      if (member->GetFather() || !member.Key("many")) continue;
      all.push_back(member);
      const std::unique_ptr<KIVListValKIVBaseUnknown_var> tree(member->ListComponentsTree(nullptr));
      for (int i = 1; tree && i <= tree->Size(); ++i) {
        const Node node = (*tree)[i];
        if (std::find(all.begin(), all.end(), node) == all.end()) all.push_back(node);
      }
    }
  }

  // The father must hold the node in exactly one of the five roles. Position 0 means that the role
  // does not contain it, and reading the element back at the position found must give the same
  // node.
  static void ExpectFatherHolds(const Node& father, const Node& node) {
    int found = 0;
    for (const char* role : {"children", "places", "ports", "note", "notes"}) {
      const int position = father.Values()->GetPosition(father.Key(role), node);
      found += position > 0 && father.At(role, position) == node;
    }
    EXPECT_EQ(found, 1) << node.Path();
  }

  /// Whether the holder points at the target through a pointer of its own, or one that was re-aimed
  /// at every level on its way to the holder.
  static bool PointsItself(const Node& holder, const Node& target) {
    // Ends the recursion: a holder or target that has run out of references cannot point by
    // itself.
    if (!holder || !target) return false;
    const auto reads = [&](const Node& node) {
      return node.Values()->GetPosition(holder.Key("many"), target) > 0;
    };
    if (!reads(holder)) return false;
    if (holder.IsLocal("many") == S_OK) return true;
    const Node reference = holder->GetReference();
    // For an inherited value, the reference must not show this very target, but must itself point
    // at the target's reference. Say P2 is an instance of P1, B2 of B1, and P1 has a local pointer
    // at B1: P2 showing B2 was re-aimed and counts. If P1 showed B2 as well, P2 would merely
    // inherit the pointer and would not count.
    return !reads(reference) && PointsItself(reference, target->GetReference());
  }

  // Checks both directions, with unequal strictness. A reader that points by itself must be
  // listed, while one that merely inherits the pointer may be missing. Whatever is listed must
  // really show the node in its "many". A null list is fine as long as no reader had to be in it.
  static void ExpectPointing(const Node& node, const std::set<KIVBaseUnknown*>& readers) {
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> listed(
        node.Values()->ListPointingObjects(nullptr, node.Key("many")));
    for (KIVBaseUnknown* reader : readers) {
      const Node holder = reader;
      EXPECT_TRUE(!PointsItself(holder, node) || (listed && listed->Locate(reader)))
          << holder.Path();
    }
    for (int i = 1; listed && i <= listed->Size(); ++i) {
      const Node holder = (*listed)[i];
      EXPECT_GT(holder.Values()->GetPosition(node.Key("many"), node), 0) << holder.Path();
    }
  }

  void RecountLinks(KIVDocument* document) const {
    KIVRecordWriter writer(*KIVFeatureStore::Of(document));
    // Pointers without a link, and links into a document that is a holder, are left out of the
    // count.
    const auto leaves = [](const KIVRecordPointer& pointer) {
      return pointer.link && !pointer.link->document->IsHolder();
    };
    int stored = 0;
    KIVFeatureRecord record;
    // Goes on behind the number of the record just found, so gaps between the numbers do no harm.
    for (unsigned number = 1; writer.WriteFrom(number, record); number = record.id.number + 1) {
      stored += leaves(record.reference);
      for (const KIVRecordPointer& pointer : record.pointers) stored += leaves(pointer);
    }
    int counted = 0;
    for (KIVDocument* other : documents) {
      // The documents include this one, so links that stay within it are part of the sum, just as
      // they are among the stored ones.
      counted += KIVIPointedSymbols_var(document)->GetLinkCount(other->GetDocId());
    }
    EXPECT_EQ(counted, stored) << KIVDumpDocument(document);
  }

  /// Synchronizes all features. A load does that for instances that were plugged to another
  /// reference, so it must be done before documents are compared across a load.
  void Settle() const {
    // Later documents come first because they hold the references of earlier ones. The second
    // round reaches features that were synchronized before something they depend on had changed.
    for (int round = 0; round < 2; ++round) {
      for (int i = kDocuments - 1; i >= 0; --i) {
        for (const Node& member : MembersOf(documents[i])) (void)member->Synchronize(nullptr);
      }
    }
  }

  // Gives n1, n2 and so on. The counter is not set back by an undo, so a name is not handed out
  // twice by one Workshop.
  std::string NewName() { return "n" + std::to_string(++m_lastName); }

  void NewReference(int home) {
    const Node assembly = NewAssembly(documents[home], NewName());
    assembly.Add("ports", StartUp("Port"), NewName());
  }

  // Each entry has the same chance, so naming a role twice doubles its weight: in Pick, "children"
  // has 2 of 5.
  const char* OneOf(std::initializer_list<const char*> names) {
    return names.begin()[Below(int(names.size()))];
  }

  /// A stored feature of the document, or something that it shows below it.
  Node Pick(int home) {
    const std::vector<Node> members = MembersOf(documents[home]);
    Node node = members.empty() ? Node() : members[Below(int(members.size()))];
    // Each pass goes on with a chance of 2 in 3, which makes two attempts to descend on average.
    // An empty role uses up its attempt and leaves the node where it is.
    while (node && Below(3) > 0) {
      const char* const role = OneOf({"children", "children", "places", "ports", "note"});
      if (node.Size(role) > 0) node = node.At(role, 1 + Below(node.Size(role)));
    }
    return node;
  }

  /// Instances are made only from references of later documents, or from earlier ones of the same
  /// document, so that nothing comes to lie within itself.
  Node PickReference(int home, const Node& user) {
    // With home = 0 this can be any of the three documents, with home = 2 just the last one.
    const int other = home + Below(kDocuments - home);
    std::vector<Node> references;
    for (const Node& member : MembersOf(documents[other])) {
      const bool isReference = !member->GetFather() && member->GetStartUp() == member.Get();
      // A reference is a top feature that is its own start-up. Within the home document its Id
      // must also lie below that of the user's root: under a root with Id 5, 3 is allowed but 5
      // and 8 are not. The result is null when nothing fits, and callers check for that.
      if (isReference && (other != home || member.Id() < Node(user->GetRootFather()).Id())) {
        references.push_back(member);
      }
    }
    return references.empty() ? Node() : references[Below(int(references.size()))];
  }

  // The picked node may lack the attribute, and a rank may lie outside the list, so refusals are
  // normal and the results are dropped. Whether the store coped shows in the snapshots and
  // recounts.
  void ChangePlainValue(const Node& node) {
    const KIVISpecAttrAccess_var values = node.Values();
    const double position[] = {double(Below(9)), 2};
    switch (Below(7)) {
      case 0:
        return (void)values->SetString(node.Key(OneOf({"text", "texts", "path"})), NewName(),
                                       Below(3));
      case 1:
        return (void)values->SetInteger(node.Key(OneOf({"count", "counts"})), Below(9), Below(3));
      case 2:
        return (void)values->SetDoubleList(node.Key("position"), position, Below(3));
      case 3:
        return (void)values->SetBoolean(node.Key("flag"), Below(2));
      case 4:
        return (void)values->RemoveElement(node.Key(OneOf({"texts", "counts"})), 1);
      case 5:
        return (void)values->Unset(node.Key(OneOf({"text", "count", "many", "ports", "note"})));
      default:
        (void)KIVSpecReset(node,
                           node.Key(OneOf({"text", "position", "many", "ports", "children"})));
    }
  }

  void ChangePointer(const Node& node, int home) {
    const char* const name = OneOf({"one", "many", "many", "many", "pinned", "outside", "extra"});
    // The target comes from home in 7 of 9 draws: 2/3 directly, and a third of the remaining 1/3.
    // It is null if the document drawn has no members.
    const Node target = Pick(Below(3) ? home : Below(kDocuments));
    switch (Below(6)) {
      case 0:
        return (void)node.Values()->RemoveElement(node.Key(name), 1 + Below(2));
      case 1:
        return (void)node.Values()->InsertSpecObject(node.Key(name), target, 1);
      case 2:
        return (void)node.Values()->RemoveDeadValues(node.Key(name));
      default:
        (void)node.Put(name, target, Below(2));
    }
  }

  void Grow(const Node& node, int home) {
    const char* const role = OneOf({"children", "children", "children", "ports", "note", "notes"});
    if (Below(8) == 0) return NewReference(home);
    const bool isChild = role == std::string("children");
    // Children must be instances of a permitted reference, so that no cycle arises. The other
    // roles get a plain Joint or Note, whether or not the role accepts it.
    const Node reference = isChild ? PickReference(home, node) : StartUp(OneOf({"Joint", "Note"}));
    if (!reference || !node.Key(role)) return;
    const Node made = reference->Instanciate(NewName(), node->GetFeatContainer());
    // A refused feature has been made already but has no father, so it is removed again.
    if (FAILED(node.Put(role, made, Below(4) ? 0 : 1))) made->remove(0);
  }

  void Rearrange(const Node& node, int home) {
    const char* const role = OneOf({"children", "ports"});
    const int size = node.Size(role);
    // Picked before the node can be removed. An empty role gives a null element, with which
    // removing the whole node is the one change still possible.
    const Node element = size > 0 ? node.At(role, 1 + Below(size)) : Node();
    if (Below(6) == 0) return node->remove(0);
    if (!element) return;
    switch (Below(5)) {
      case 0:
        return (void)node.Values()->RemoveSpecObject(node.Key(role), element);
      case 1:
        if (role == std::string("ports")) (void)element->ChangeFather(role, Pick(home), role);
        return;
      case 2:
        if (!KIVSpecCopies::IsCopy(element)) return;
        // Puts an independent instance of the same reference, with a name of its own, into the
        // role from which the copy was picked.
        return (void)node.Put(
            role, element->GetReference()->Instanciate(NewName(), node->GetFeatContainer()));
      default:
        (void)node.Values()->InsertSpecObject(node.Key(role), element, 1 + Below(size));
    }
  }

  void ChangeTheRest(const Node& node) {
    const KIVIProperty_var properties(node.Get());
    const KIVIExtendable_var extendable(node.Get());
    switch (Below(10)) {
      case 0:
        return (void)node->SetName(NewName());
      case 1:
        return node->SetDisplayName(NewName());
      case 2:
        return properties->define_property(OneOf({"a", "b"}), Below(2) ? CORBAAny(1) : "x");
      case 3:
        return properties->delete_property("a");
      case 4:
        // ChangePointer also writes to "extra", a name that can thus appear on a node and vanish
        // again between two pointer changes.
        return (void)node->AddAttribute("extra", tk_component, Below(2));
      case 5:
        return node->RemoveAttribute(node->GetAttribute("extra"));
      case 6:
        return (void)extendable->ActivateExtension("Tag@Nodes.feat", "Tags", 1);
      case 7:
        return (void)extendable->DeactivateExtension("Tag", "Tags", Below(2));
      case 8:
        return node->SetUpToDate(Below(3) == 0);
      default:
        node->Update();
    }
  }

  void ChangeReference(const Node& node, int home) {
    const Node reference = PickReference(home, node);
    const Node father = node->GetFather();
    // Copies are left out, so the cases that need a component act on features that were put into
    // their father explicitly.
    const bool isComponent = father && node.Key("children") && !KIVSpecCopies::IsCopy(node);
    switch (Below(8)) {
      case 0:
      case 1:
        if (!isComponent || !reference) return;
        EXPECT_OK(KIVSpecObjServices::PlugInstanceToReference(node, reference));
        // The first ports are plugged as well, so that the port follows its component to the new
        // reference. This may be refused, unlike the plug of the component itself.
        if (node.Size("ports") > 0 && reference.Size("ports") > 0) {
          (void)KIVSpecObjServices::PlugInstanceToReference(node.At("ports"),
                                                            reference.At("ports"));
        }
        // The notice is sent in two of three cases, so the new reference is also left without it
        // at times.
        if (Below(3)) {
          EXPECT_OK(reference.Values()->NotifyListChange(nullptr));
        }
        return;
      case 2:
        if (isComponent) (void)father.Put("children", KIVSpecClone(node, nullptr, nullptr));
        return;
      case 3:
        if (reference) {
          const Node derived = reference->Instanciate(NewName(), node->GetFeatContainer());
          EXPECT_OK(derived.Put("self", derived));
        }
        return;
      case 4:
        if (isComponent && reference) {
          EXPECT_OK(KIVSpecRebase(node, reference, nullptr));
        }
        return;
      case 5:
      case 6:
        return Exchange(home);
      default:
        EXPECT_OK(node->Synchronize(nullptr));
    }
  }

  /// Replaces a component by an instance of another reference, or cuts it and pastes it again.
  void Exchange(int home) {
    std::vector<Node> components;
    for (const Node& member : MembersOf(documents[home])) {
      const bool isComponent = member->GetFather() && member.Key("children");
      if (isComponent && !KIVSpecCopies::IsCopy(member)) components.push_back(member);
    }
    if (components.empty()) return Grow(Pick(home), home);
    const Node component = components[Below(int(components.size()))];
    const Node father = component->GetFather();
    const Node reference = PickReference(home, component);
    const int rank = father.Values()->GetPosition(father.Key("children"), component);
    // The order counts: the successor takes the identity before it enters the father's list, and
    // the places once it is in there.
    const auto exchange = [&](const KIVSpecSuccession& succession) {
      succession.TakeIdentity();
      EXPECT_OK(father.Put("children", succession.Successor(), Below(2) ? 0 : 1));
      succession.TakePlaces();
    };
    if (reference && Below(2)) {
      // The succession is set up before the component leaves its father, while there is still
      // something to record.
      const KIVSpecSuccession succession(component, reference, {});
      EXPECT_OK(father.Values()->RemoveElement(father.Key("children"), rank));
      return exchange(succession);
    }
    // Cut and paste goes through a clone in a random document. What Keep recorded for that clone
    // is passed on to a second clone, made in the father's container. The first clone is the
    // source of the second, so it is removed last.
    const Node away = KIVSpecClone(component, nullptr, ContainerOf(documents[Below(kDocuments)]));
    const auto kept = KIVSpecSuccession::Keep(component, away, {});
    EXPECT_OK(father.Values()->RemoveElement(father.Key("children"), rank));
    exchange(*kept->PassOn(KIVSpecClone(away, nullptr, father->GetFeatContainer()), Below(2)));
    away->remove(0);
  }

  /// Makes a port with a name of its own the copy that an instance has of a port of its reference.
  /// That port must be older than the step, whose undo would remove it; when there is none, this
  /// makes one for later.
  void BecomeCopy(int home) {
    const std::vector<Node> members = MembersOf(documents[home]);
    std::vector<Node> instances;
    for (const Node& member : members) {
      const Node reference = member->GetReference();
      if (reference && reference.Key("ports") && reference.Size("ports") > 0) {
        instances.push_back(member);
      }
    }
    if (instances.empty()) return;
    const Node node = instances[Below(int(instances.size()))];
    const Node reference = node->GetReference();
    const Node port = reference.At("ports", 1 + Below(reference.Size("ports")));

    std::vector<Node> named;
    for (const Node& member : members) {
      // A port qualifies if it has no father or already belongs to the chosen instance, which
      // keeps the ports of other features from being taken away.
      const bool isAtHand = !member->GetFather() || member->GetFather() == node.Get();
      if (isAtHand && member->GetType() == port->GetType() && !KIVSpecCopies::IsCopy(member)) {
        named.push_back(member);
      }
    }
    // Half of the ports made here stay without a father, and a later call can then find them in
    // the list above.
    if (named.empty() || Below(3) == 0) {
      const Node made =
          (Below(2) ? port : StartUp("Port"))->Instanciate(NewName(), node->GetFeatContainer());
      if (made && Below(2)) (void)node.Put("ports", made);
      return;
    }
    const Node chosen = named[Below(int(named.size()))];
    switch (Below(3)) {
      case 0:
        // Three ways to the same end: naming the port as sequence reference, plugging to it, or
        // putting the chosen port into the instance's list.
        return (void)chosen->SetSequenceReference(KIVILinkableObject_var(port.Get())->GetName_B(0));
      case 1:
        return (void)KIVSpecObjServices::PlugInstanceToReference(chosen, port);
      default:
        (void)node.Put("ports", chosen, Below(3));
    }
  }

  void ChangeWholeValue(const Node& node, int home) {
    const KIVISpecAttrAccess_var values = node.Values();
    const Node other = Pick(Below(3) ? home : Below(kDocuments));
    const char* const owned = OneOf({"ports", "children", "notes", "note", "places"});
    switch (Below(9)) {
      case 0:
        return node->Reset();
      case 1:
        if (node.Key(owned)) (void)values->RemoveAll(node.Key(owned));
        return;
      case 2:
        return (void)values->RemoveAll(node.Key(OneOf({"many", "texts", "counts", "outside"})));
      case 3:
        return (void)values->SetQuality(node.Key(OneOf({"text", "many", "ports"})), Below(2));
      case 4:
        return (void)values->SetSpecObject(node.Key("many"), nullptr, Below(3));
      case 5:
        if (!other) return;
        return (void)values->SetLink(node.Key(OneOf({"one", "many", "outside"})),
                                     KIVILinkableObject_var(other.Get())->GetName_B(0), 0);
      case 6:
        return KIVSpecReaim(node, [&](KIVISpecObject*) -> KIVISpecObject_var {
          // Drawn anew for each call, so one run may aim some pointers at the other node and clear
          // others.
          return Below(2) ? other.Get() : nullptr;
        });
      case 7: {
        const int ports = node.Key("ports") ? node.Size("ports") : 0;
        if (ports == 0) return;
        // The place may be one behind the last port: with 2 ports it is 1 to 3.
        return (void)KIVIDescendants_var(node.Get())
            ->InsertChild(node.At("ports", 1 + Below(ports)).Get(), 1 + Below(ports + 1));
      }
      default: {
        if (!other || other.Key("self") || other.Key("ports")) return;
        const Node clone = KIVSpecClone(other, nullptr, node->GetFeatContainer());
        // A clone that finds no place in "ports", because the node has no such role or refuses it,
        // is removed so that it does not stay behind without a father.
        if (clone && (!node.Key("ports") || FAILED(node.Put("ports", clone)))) clone->remove(0);
      }
    }
  }

  void ChangeStamps(const Node& node) {
    KIVListValKIVISpecAttrKey_var keys;
    switch (Below(3)) {
      case 0:
        return (void)KIVSpecSetTimeStamp(node, 1000 + Below(100000));
      case 1:
        // Both values lie outside the 1000 to 100999 that the case above writes, one before and
        // one far behind.
        return KIVSpecSetSyncTimeStamp(node, Below(2) ? 0 : 2'000'000'000);
      default:
        keys.Append(node.Key(OneOf({"text", "many", "position"})));
        // The list counts from 1. Its entry is null when the node lacks the attribute, and then
        // nothing is synchronized.
        if (keys[1]) (void)KIVSpecSynchronize(node, keys, 0, 1);
    }
  }

  TemporaryFolder m_folder;
  std::mt19937 m_random;
  const bool m_looksOften;
  // Grows with each new name, also across undo and reopening.
  int m_lastName = 0;
};

TEST(RandomChanges, AreUndoneAndRedoneExactly) {
  ForEachSeed(12, [](unsigned seed) {
    KIVApplication application("test");
    Workshop shop(seed);
    KIVDocument& main = *shop.documents[0];
    // Links each document to the next one, so that a step covers all three and can be undone or
    // redone from any of them.
    for (int i = 1; i < kDocuments; ++i) shop.documents[i - 1]->AddDocForUndo(shop.documents[i]);
    // states[now] is what the documents must show at present. Entries before it can be reached by
    // undo, entries behind it by redo.
    std::vector<std::string> states = {shop.Snapshot()};
    std::size_t now = 0;

    // Asking for failures is needed because a failed ASSERT in a helper or lambda leaves just that
    // function, and the rounds would go on.
    for (int round = 0; round < 90 && !testing::Test::HasFailure(); ++round) {
      SCOPED_TRACE("round " + std::to_string(round));
      const int action = shop.Below(12);
      if (action < 7) {
        const bool fails = action == 0;
        const HRESULT result = application.Transaction([&] {
          for (int changes = 1 + shop.Below(5); changes > 0; --changes) {
            // One change in twelve is a save in the middle of the command, which must not disturb
            // the step being recorded.
            shop.Below(12) ? shop.Change() : shop.SaveAll();
          }
          // The write on "anchor" comes last: no change removes it, so every command leaves a step.
          Member(&main, "anchor")
              ? Member(&main, "anchor")->SetDisplayName(std::to_string(round))
              : (void)StartUp("Note")->Instanciate("anchor", ContainerOf(&main));
          // The exception must surface as E_UNEXPECTED and take back the whole command, so now and
          // states stay as they are and the comparison at the end of the round sees the old state.
          if (fails) throw std::runtime_error("on purpose");
        });
        ASSERT_EQ(result, fails ? E_UNEXPECTED : S_OK);
        if (!fails) {
          // A new step drops what could be redone. With 5 states and now = 2, now becomes 3, the
          // states 0 to 2 are kept, and the new one becomes states[3].
          states.resize(++now);
          states.push_back(shop.Snapshot());
        }
      } else if (action < 11) {
        const bool undoes = action < 9;
        for (int steps = 1 + shop.Below(4); steps > 0; --steps) {
          const bool isPossible = undoes ? now > 0 : now + 1 < states.size();
          KIVDocument& any = *shop.documents[shop.Below(kDocuments)];
          // Any document may be asked. At either end of the history the call must return S_FALSE
          // and leave the state alone.
          ASSERT_EQ(undoes ? any.Undo() : any.Redo(), isPossible ? S_OK : S_FALSE);
          if (isPossible) now += undoes ? -1 : 1;
          ASSERT_EQ(shop.Snapshot(), states[now]);
        }
      } else {
        shop.SaveAll();
        // Were a step recorded here, the next undo would take back nothing and no longer match
        // states[now - 1].
        ASSERT_OK(application.Transaction([&] { shop.ChangeNothing(); }));  // no step
      }
      ASSERT_EQ(shop.Snapshot(), states[now]);
      if (round % 10 == 0) shop.Recount();
    }

    for (; now > 0; --now) {
      ASSERT_EQ(shop.Snapshot(), states[now]);
      ASSERT_OK(main.Undo());
    }
    for (const std::string& state : states) {
      ASSERT_EQ(shop.Snapshot(), state);
      // There is one redo more than there are steps: with 4 states, three redos move on and the
      // fourth finds nothing. That is why S_FALSE is accepted here, and why the last state is
      // compared once more after the loop.
      ASSERT_TRUE(SUCCEEDED(main.Redo()));
    }
    ASSERT_EQ(shop.Snapshot(), states.back());
    shop.ExpectSameAfterReopening();
  });
}

// Without recorded steps, no exact state can be expected. But the store must stay sound, and save
// what it shows.
TEST(RandomChanges, OutsideTransactionsAndAcrossUnloadsLeaveTheStoreSound) {
  ForEachSeed(12, [](unsigned seed) {
    KIVApplication application("test");
    Workshop shop(seed);
    // Every document needs a file before the first round, since a reload may come without a save.
    shop.SaveAll();
    for (int round = 0; round < 250 && !testing::Test::HasFailure(); ++round) {
      SCOPED_TRACE("round " + std::to_string(round));
      const int index = shop.Below(kDocuments);
      // A reference to the entry itself, so that a reload puts the reopened document into the
      // Workshop.
      KIVDocument*& document = shop.documents[index];
      const int action = shop.Below(40);
      if (action < 20) {
        ASSERT_OK(application.Transaction([&] {
          for (int changes = 1 + shop.Below(3); changes > 0; --changes) shop.Change();
        }));
      } else if (action < 28) {
        shop.Change();
      } else if (action < 36) {
        // 28 to 32 undo and 33 to 35 redo. The documents are not linked here, and an empty history
        // is fine, so S_FALSE passes.
        ASSERT_TRUE(SUCCEEDED(action < 33 ? document->Undo() : document->Redo()));
      } else if (action < 37) {
        document->EmptyUndo();
      } else {
        const auto reload = [&] {
          // With 39 the document is unloaded without a save and comes back as its file has it, so
          // other documents may point at features that are gone.
          if (action < 39) {
            ASSERT_OK(KIVDocumentServices::Save(document));
          }
          ASSERT_OK(KIVIUnload_var(document)->Unload());
          ASSERT_TRUE(document = OpenDocument(shop.PathOf(index)));
        };
        // Changes before and after the reload within one command, so that the transaction holds
        // work from both sides of the unload.
        const auto reloadBetweenChanges = [&] {
          shop.Change();
          reload();
          shop.Change();
        };
        // The two lambdas have different types, so one is wrapped in std::function to give the
        // conditional a common type.
        ASSERT_OK(application.Transaction(shop.Below(2) ? std::function<void()>(reload)
                                                        : reloadBetweenChanges));
      }
      if (round % 25 == 0) shop.Recount();
    }
    shop.ExpectSameAfterReopening();
  });
}

}  // namespace
