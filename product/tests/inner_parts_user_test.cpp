// A user imports assemblies whose parts all lie inside one document, and takes them apart. He knows
// what he has made without asking the library: which triangles each occurrence shows, who shares
// them, where each pointer leads, and in which file all that must lie.

#include <gtest/gtest.h>

#include <optional>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/testing/ForEachSeed.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/model/PrdLists.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

// Work counts the steps from 1 to this number. Take seeds the random numbers anew for a step, so
// its random draws do not depend on how many the steps before it took.
constexpr int kStepsOfASeed = 25;
// AnyAssembly offers nothing once the plant has this many occurrences, itself included, which
// holds back pasting, publishing and joining. The test comes before the paste, so one pasted
// assembly can still carry the plant past the limit.
constexpr std::size_t kMostOccurrences = 60;

// What the user knows. All numbers are his own; none is used twice.

/// A face of a part, seen from the assembly that points at it.
struct End {
  std::vector<int> components;  ///< from that assembly down to the part
  // The id of the part's design, and a face number from 1 to 6. Knowledge::Describe compares the
  // design as well as the components, so an end on a component that has since been given another
  // design leads nowhere.
  int part = 0, face = 0;
  /// Only of a published face, which is found by these two instead of the above: the path of the
  /// product that publishes it, and the public name. So when another component gets the name of a
  /// lost one, the end leads into that.
  std::string publisher = {}, name = {};
};

// The constraint is an id as well. A component that is used twice shows the same constraint twice,
// while CopyAsNew gives the copied joint a new one; Describe makes that visible with "held as in".
struct Joint {
  std::string name;
  int constraint = 0;
  End first, second;
};

// One use of a design inside an assembly. Ends point at the id and not at the name, so a pasted
// copy needs a new id, or joints on the original would lead into the copy too.
struct Component {
  int id = 0;
  std::string name;
  int place = 0, color = 0, design = 0;
  std::set<std::pair<int, bool>> former = {};  ///< OriginsBelow of the designs before this one
};

// What all uses of a part or assembly have in common, the counterpart of a reference product. A
// design whose home is its own id is the root of a document; any other lies inside the document of
// its home.
struct Design {
  std::string number;
  int home = 0;   ///< the design that is the root of its document
  int shape = 0;  ///< 0 for an assembly
  std::vector<Component> components;
  std::map<std::string, End> publications;
  std::vector<Joint> joints;
};

// One place in the tree as seen from the top of a walk. It is a snapshot: path and index hold
// until the names or the component list of its father change, so a step reads what it needs from
// it before it erases anything.
struct Occurrence {
  std::string path;  ///< from the plant
  std::vector<int> components;
  int father = 0;  ///< the design that the component belongs to; 0 for the plant itself
  std::size_t index = 0;
  int design = 0;
  int place = 0;  ///< in the plant
};

// The user's model of the documents, held wholly in values. A plain copy is therefore a complete
// state, which Take uses to go back after a refusal and Go uses for undo and redo. Its Describe
// must give letter for letter the text that the free Describe reads from the library.
class Knowledge {
 public:
  int New() { return ++s_last; }

  // Walks breadth first, with the result itself as the queue. The free Describe walks in the same
  // order, which the comparison of the two texts needs. Places add up on the way: a pump at 3 with
  // a head at 4 in it puts the head at 7. A design inside itself would make this endless;
  // MayContain keeps that out.
  std::vector<Occurrence> OccurrencesBelow(int top) const {
    std::vector<Occurrence> all{{"", {}, 0, 0, top, 0}};
    for (std::size_t next = 0; next < all.size(); ++next) {
      // A copy, since push_back below may move the elements of the vector.
      const Occurrence above = all[next];
      const Design& design = designs.at(above.design);
      for (std::size_t i = 0; i < design.components.size(); ++i) {
        const Component& component = design.components[i];
        all.push_back({above.path + (above.path.empty() ? "" : "/") + component.name,
                       above.components, above.design, i, component.design,
                       above.place + component.place});
        all.back().components.push_back(component.id);
      }
    }
    return all;
  }

  // The top itself is among them. MayContain relies on this to refuse an assembly inside itself.
  std::set<int> DesignsBelow(int top) const {
    std::set<int> below;
    for (const Occurrence& each : OccurrencesBelow(top)) below.insert(each.design);
    return below;
  }

  /// With `top`, those that lie in its document and nowhere but in it.
  std::set<int> LocalBelow(int top) const {
    std::set<int> local{top};
    const int home = designs.at(top).home;
    std::vector<int> open{top};
    while (!open.empty()) {
      const Design& design = designs.at(open.back());
      open.pop_back();
      for (const Component& each : design.components) {
        // The root of the document has that home too but is no inner part, so it is excluded by
        // its id.
        const bool isLocal = designs.at(each.design).home == home && each.design != home;
        // Only a design that is new in the set is walked further, so one that is used by several
        // assemblies is opened once.
        if (isLocal && local.insert(each.design).second) open.push_back(each.design);
      }
    }
    return local;
  }

  /// Whether something else also uses a design that lies in the same document below this one.
  bool SharesWhatIsBelow(int top) const {
    const std::set<int> inner = LocalBelow(top);
    // Uses of the top itself do not count, as they can follow it into a new document. MotorPump
    // may stand twice in Motor and still be split off; but if Motor also used MotorBolt directly,
    // the pump could not take the bolt along.
    return std::ranges::any_of(designs, [&](const auto& each) {
      return !inner.contains(each.first) &&
             std::ranges::any_of(each.second.components, [&](const Component& one) {
               return one.design != top && inner.contains(one.design);
             });
    });
  }

  /// The shapes in there, each told by the one that it was copied from. True for the shape of the
  /// design itself, false for those of parts inside an assembly.
  std::set<std::pair<int, bool>> OriginsBelow(int top) const {
    std::set<std::pair<int, bool>> origins;
    for (const int each : DesignsBelow(top)) {
      // An assembly has shape 0 and adds nothing itself. For a bolt with shape 12 this gives (12,
      // true) when asked of the bolt, and (12, false) when asked of the head around it.
      if (const int shape = designs.at(each).shape) origins.emplace(OriginOf(shape), each == top);
    }
    return origins;
  }
  // One look is enough, because Move and CopyAsNew enter the origin of the source and not the
  // source itself. If 30 is copied from 12, and 41 from 30, then 41 stands here with 12.
  int OriginOf(int shape) const {
    const auto found = copied.find(shape);
    return found == copied.end() ? shape : found->second;
  }

  // Counts the entries in component lists, not occurrences in the plant: a pump that stands twice
  // in Line counts as two even if Line itself is used three times.
  int CountUses(int design) const {
    int count = 0;
    for (const auto& [id, each] : designs) {
      count += std::ranges::count(each.components, design, &Component::design);
    }
    return count;
  }

  /// Whether the design would have another's number as the root of a document below `assembly`. The
  /// number must be free in each open document that contains the assembly, also in one that has
  /// left the plant. A document knows the numbers of its inner parts and of all documents below it.
  bool HasRival(int design, int assembly) const {
    for (const auto& [top, document] : designs) {
      // Only roots of documents are looked at from here on, as numbers are compared within what
      // one document knows.
      if (document.home != top) continue;
      const std::set<int> below = DesignsBelow(top);
      if (!below.contains(designs.at(assembly).home)) continue;
      for (const int id : below) {
        const Design& other = designs.at(id);
        // The root of a document below is known here, but not the inner parts of that document. So
        // Line and Motor may both have an inner part numbered X, while two documents below the
        // plant may not share a number.
        const bool isKnown = other.home == id || other.home == top;
        if (isKnown && id != design && other.number == designs.at(design).number) return true;
      }
    }
    return false;
  }
  /// Whether a document below the design, or its own, would be refused there for that reason.
  bool Clashes(int design, int assembly) const {
    // Inner designs are passed over: they have no document of their own that could be refused. The
    // design itself counts when it is a root.
    return std::ranges::any_of(DesignsBelow(design), [&](int each) {
      return designs.at(each).home == each && HasRival(each, assembly);
    });
  }

  /// These go into the file of `home`. A shape that others show too stays, and they get a copy.
  void Move(const std::set<int>& moved, int home) {
    // Maps a shape that stays behind to its copy, so that two moved designs which shared it share
    // the copy as well.
    std::map<int, int> shapes;
    for (const int each : moved) designs.at(each).home = home;
    for (const int each : moved) {
      int& shape = designs.at(each).shape;
      // Shape 0 is that of an assembly and is never taken for shared. Designs that move along do
      // not count as others.
      const bool isShared = std::ranges::any_of(designs, [&](const auto& other) {
        return shape && other.second.shape == shape && !moved.contains(other.first);
      });
      // This has to be asked first. When the second of two moved designs comes by, the one that
      // stays still shows the old shape, so isShared is true again and would lead to a second
      // copy.
      if (shapes.contains(shape)) {
        shape = shapes[shape];
      } else if (isShared) {
        const int copy = New();
        sizes[copy] = sizes[shape];
        copied[copy] = OriginOf(shape);
        // The inner assignment enters the copy under the old id before the outer one overwrites
        // it. If Case leaves and Foot stays, Case gets the new shape with the same size, and Foot
        // keeps the old one.
        shape = shapes[shape] = copy;
      }
    }
  }

  /// New designs for `original` and all that lies in the same document below it.
  int CopyAsNew(int original, int home) {
    // One map serves for designs, shapes and components, because New gives no number twice. It
    // must be complete before the first design is copied, since a component may refer to a design
    // that comes later in the loop.
    std::map<int, int> copies;
    for (const int each : LocalBelow(original)) copies[each] = New();
    for (const int source : LocalBelow(original)) {
      // With try_emplace, a second design with the same shape finds the id already chosen, so the
      // copies share a shape just as the originals do.
      if (designs.at(source).shape) copies.try_emplace(designs.at(source).shape, New());
      for (const Component& each : designs.at(source).components) copies[each.id] = New();
    }
    // An id that is not in the map is left alone. That keeps designs in other documents shared,
    // and the components inside them.
    const auto renew = [&](int& id) {
      if (const auto found = copies.find(id); found != copies.end()) id = found->second;
    };
    const auto renewEnd = [&](End& end) {
      for (int& each : end.components) renew(each);
      renew(end.part);
    };
    const bool isRoot = designs.at(original).home == original;
    for (const int source : LocalBelow(original)) {
      Design copy = designs.at(source);
      // The copy of a root becomes the root of a new document, and its inner parts go with it;
      // then the home that was passed in has no effect. The copy of an inner part lies in the
      // document that receives it.
      copy.home = isRoot ? copies[original] : home;
      if (copy.shape) {
        // Size and origin are entered while copy.shape still has the old id; the renewal follows
        // below.
        sizes[copies[copy.shape]] = sizes[copy.shape];
        copied[copies[copy.shape]] = OriginOf(copy.shape);
      }
      renew(copy.shape);
      for (Component& each : copy.components) renew(each.id), renew(each.design);
      // Publisher paths and public names stay as they are, since components inside the copy keep
      // their names.
      for (auto& [name, end] : copy.publications) renewEnd(end);
      for (Joint& joint : copy.joints) {
        joint.constraint = New();
        renewEnd(joint.first), renewEnd(joint.second);
      }
      designs[copies[source]] = copy;
    }
    return copies[original];
  }

  /// What no document shows any more is in no file. A document that leaves the plant stays open.
  void Forget() {
    std::set<int> used;
    for (const auto& [id, each] : designs) {
      // Starts from the roots of documents, so an inner design survives only while its own
      // document still reaches it.
      if (each.home == id) used.merge(LocalBelow(id));
    }
    KeepOnly(used);
  }
  void KeepOnly(const std::set<int>& kept) {
    // The entries in sizes and copied remain. Nothing runs through those two maps, and ids are not
    // given out again, so they cannot be taken for something else.
    std::erase_if(designs, [&](const auto& each) { return !kept.contains(each.first); });
  }

  /// " Head.1/Bolt.1 Face.2 of 17"; empty when it leads nowhere.
  std::string Describe(int assembly, const End& end) const {
    for (const Occurrence& each : OccurrencesBelow(assembly)) {
      const Design& design = designs.at(each.design);
      // An unpublished end must match in its chain of component ids and also in the design at the
      // end of it.
      if (end.name.empty() && each.components == end.components && each.design == end.part) {
        return " " + each.path + " Face." + std::to_string(end.face) + " of " +
               std::to_string(sizes.at(design.shape));
      }
      const auto published = design.publications.find(end.name);
      // The path has to match as well as the name, since copies made by CopyAsNew keep the public
      // names of their original.
      if (each.path != end.publisher || published == design.publications.end()) continue;
      const std::string face = Describe(each.design, published->second);
      // The inner text starts with a blank and is told from the publisher, so the blank goes and
      // the path comes before it: with the publisher at "LinePump.1", " LineHead.1/LineBolt.1
      // Face.2 of 17" becomes " LinePump.1/LineHead.1/LineBolt.1 Face.2 of 17".
      return face.empty() || each.path.empty() ? face : " " + each.path + "/" + face.substr(1);
    }
    return "";
  }

  /// The same face by its uppermost public name, if it has one.
  End Published(int assembly, const End& end) const {
    // The walk goes level by level, so the shallowest publication is found first; within one
    // design the order of the names decides. Two ends are the same face when their descriptions
    // are equal, which also follows a publication that leads through another.
    for (const Occurrence& each : OccurrencesBelow(assembly)) {
      for (const auto& [name, target] : designs.at(each.design).publications) {
        const End published{{}, 0, 0, each.path, name};
        if (Describe(assembly, published) == Describe(assembly, end)) return published;
      }
    }
    return end;
  }

  std::string Describe(int top) const {
    std::string text;
    // Ids of shapes and constraints do not overlap, so one map can hold both. The first occurrence
    // names itself.
    std::map<int, std::string> first;  // where a shape or constraint was met
    for (const Occurrence& each : OccurrencesBelow(top)) {
      const Design& design = designs.at(each.design);
      text += each.path + " is " + design.number;
      // The top of the walk is no component, so it has neither place nor color. The free Describe
      // leaves them out there, too.
      if (each.father) {
        const Component& component = designs.at(each.father).components[each.index];
        text +=
            " at " + std::to_string(component.place) + " color " + std::to_string(component.color);
      }
      if (design.shape) {
        text += " size " + std::to_string(sizes.at(design.shape)) + " shared with " +
                first.try_emplace(design.shape, each.path).first->second;
      }
      for (const auto& [name, end] : design.publications) {
        text += "\n  " + name + ":" + Describe(each.design, end);
      }
      for (const Joint& joint : design.joints) {
        text += "\n  " + joint.name + " held as in " +
                first.try_emplace(joint.constraint, each.path).first->second + ":" +
                Describe(each.design, joint.first) + Describe(each.design, joint.second);
      }
      text += "\n";
    }
    return text;
  }

  std::map<int, Design> designs;
  std::map<int, int> sizes;   ///< of the shapes
  std::map<int, int> copied;  ///< shapes, and where they come from

 private:
  // Shared by all copies of the model, so that going back to an older one in undo does not bring
  // back numbers that were given out since.
  static inline int s_last = 0;
};

// The same, read from the library.

int SizeOf(const KIVISpecObject_var& shape) {
  // The boxes are made with edges 1 and 2 besides the long one, which is above 100. The largest
  // coordinate of the triangles is therefore the number that the model keeps in sizes. No shape
  // gives 0.
  if (!shape) return 0;
  double size = 0;
  for (const KIVGeometry_var face : KIVShapeServices::ListElements(shape)) {
    for (const double value : face->GetTriangles()) size = std::max(size, value);
  }
  return int(size);
}

/// Whether a part below the product shows the shape.
bool IsShownBelow(const KIVIProduct_var& product, const KIVISpecObject_var& shape) {
  return std::ranges::any_of(ChildrenOf(product), [&](const KIVIProduct_var& each) {
    return KIVISpecObject_var(each->GetShapeRep(0)) == shape || IsShownBelow(each, shape);
  });
}

// Tells where a pointer really leads, in the words of Knowledge::Describe. A missing connector,
// face or part gives the empty text with which the model describes a lost end.
std::string Describe(const KIVIProduct_var& publisher, const KIVIConnector_var& connector) {
  const KIVISpecObject_var face = connector ? connector->GiveReferenceObject() : nullptr;
  const KIVIProduct_var part = face ? connector->GiveAssociatedConnectable() : nullptr;
  if (!part) return "";
  const bool isShown = face->GetFather() == KIVISpecObject_var(part->GetShapeRep(0));
  // He joins faces of the component itself. When an assembly has taken its place, the connector
  // also finds the face of a part inside that. To him this is a gap; see README.md.
  if (!isShown && IsShownBelow(part, face->GetFather())) return "";
  // Built from the part upwards, with names put in front. For a bolt in a head it is first
  // "/Bolt.1 " and then " Head.1/Bolt.1 "; the topmost name gets the blank in place of the slash.
  std::string path = " ";
  for (KIVIProduct_var each = part; each && each != publisher; each = each->GetFatherProduct()) {
    path = (each->GetFatherProduct() == publisher ? " " : "/") + NameOf(each) + path;
  }
  // The model has no words like the addition at the end, so a pointer to a face that its part does
  // not show makes the texts differ.
  return path + face->GetName().ConvertToChar() + " of " +
         std::to_string(SizeOf(face->GetFather())) + (isShown ? "" : ", which is not shown");
}

// The library's side of the comparison. Order matters throughout: level by level as in
// OccurrencesBelow, because "shared with" names the first product met, and with children, joints
// and their ends in the order in which the model keeps them.
std::string Describe(const KIVIProduct_var& top) {
  std::string text;
  std::map<KIVBaseUnknown*, std::string> first;
  std::vector<std::pair<KIVIProduct_var, std::string>> open{{top, ""}};
  for (std::size_t next = 0; next < open.size(); ++next) {
    // Copies, as emplace_back at the end of the loop may move what is in the vector.
    const auto [product, path] = open[next];
    text += path + " is " + product->GetPartNumber().ConvertToChar();
    if (product != top) {
      KIVMathVector place;
      KIVIMovable_var(product)->GetPosition(nullptr).GetVector(place);
      KIVVisPropertiesValues look;
      (void)KIVIVisProperties_var(product)->GetPropertiesAtt(look, KIVVisColor, KIVVisLook);
      // Stays 0 where no color was set, which is also what a new component has in the model.
      unsigned color = 0;
      (void)look.GetValue(KIVVisColor, color);
      text += " at " + std::to_string(int(place.GetX())) + " color " + std::to_string(color);
    }
    if (const KIVISpecObject_var shape = product->GetShapeRep(0)) {
      text += " size " + std::to_string(SizeOf(shape)) + " shared with " +
              first.try_emplace(shape.GetComponent(), path).first->second;
    }
    std::vector<KIVUnicodeString> names = PublicNamesOf(product);
    // The model keeps publications in a map, hence sorted by name.
    std::ranges::sort(names);
    for (const KIVUnicodeString& name : names) {
      const auto target =
          KIVBaseUnknown_var::Adopt(KIVIPrdObjectPublisher_var(product)->GetPublishedObject(name));
      text += std::string("\n  ") + name.ConvertToChar() + ":" + Describe(product, target);
    }
    for (const KIVIConnection_var joint : ConnectionsOf(product)) {
      KIVISpecObject_var constraint;
      (void)FromConnectionToShape(joint, constraint);
      // The address of the constraint stands for its identity, as the one of a shape does above.
      // The model uses ids for the same purpose, and only the paths reach the text.
      text += std::string("\n  ") + KIVISpecObject_var(joint)->GetName().ConvertToChar() +
              " held as in " + first.try_emplace(constraint.GetComponent(), path).first->second +
              ":";
      for (const KIVIConnector_var end : TakeList(joint->ListConnectors(nullptr))) {
        text += Describe(product, end);
      }
    }
    text += "\n";
    for (const KIVIProduct_var& child : ChildrenOf(product)) {
      open.emplace_back(child, path + (path.empty() ? "" : "/") + NameOf(child));
    }
  }
  return text;
}

using Tallies = std::map<std::string, std::pair<int, int>>;

// Does each thing twice, in the library and in the model, and compares the two after every step.
// An edit predicts from the model whether the library must refuse, carries it out, and brings the
// model up to date; m_history keeps one model for each state that undo can reach.
class Dismantler {
 public:
  Dismantler(unsigned seed, Tallies& tallies) : m_seed(seed), m_tallies(tallies) {}

  void Work() {
    try {
      Import();
      Check();
      for (int step = 1; step <= kStepsOfASeed; ++step) {
        if (IsWanted(step)) Take(step);
      }
      // What the last steps did has to pass through the files as well.
      m_story += "\nat last";
      Reopen();
      Check();
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what() << "\nafter" << m_story;
    }
  }

  struct Step {
    const char* name;
    /// False when there was nothing to do, or it had to be refused. Then nothing has changed.
    bool (Dismantler::*run)();
    // An edit runs inside one command and becomes one entry in the history. The others must not:
    // they move through the history, start it afresh or, like Unload, leave it alone.
    bool isEdit = true;
  };
  static const std::vector<Step> kSteps;

 private:
  // The count must not be 0. Those who draw from a list that may be empty ask for that first.
  unsigned Below(std::size_t count) { return m_random() % count; }
  void Note(const std::string& words) { m_story += " " + words; }

  KIVIProduct_var Real(const std::string& path) const { return m_plant.Find(path); }
  KIVIProduct_var ReferenceOf(const std::string& path) const {
    return Real(path)->GetReferenceProduct();
  }

  template <class Fits>
  std::optional<Occurrence> Any(Fits fits) {
    // Chooses among occurrences, so a design that is used four times is four times as likely. When
    // none fits, no random number is drawn.
    std::vector<Occurrence> all = m_known.OccurrencesBelow(m_top);
    std::erase_if(all, [&](const Occurrence& each) { return !fits(each); });
    if (all.empty()) return std::nullopt;
    const Occurrence chosen = all[Below(all.size())];
    Note(chosen.path.empty() ? "Plant" : chosen.path);
    return chosen;
  }
  std::optional<Occurrence> AnyComponent() {
    return Any([](const Occurrence& each) { return each.father != 0; });
  }
  std::optional<Occurrence> AnyAssembly() {
    const bool hasRoom = m_known.OccurrencesBelow(m_top).size() < kMostOccurrences;
    return Any([&](const Occurrence& each) { return hasRoom && !DesignAt(each).shape; });
  }
  Design& DesignAt(const Occurrence& each) { return m_known.designs.at(each.design); }
  // Not for the plant itself, whose father 0 is no design. The reference is good until the
  // father's component list changes.
  Component& ComponentAt(const Occurrence& each) {
    return m_known.designs.at(each.father).components[each.index];
  }
  bool IsLocal(int design) const { return m_known.designs.at(design).home != design; }
  // Also false when the two are the same, because DesignsBelow includes its top.
  bool MayContain(int assembly, int design) const {
    return !m_known.DesignsBelow(design).contains(assembly);
  }

  /// Whether the same design can be used there too.
  bool Fits(int design, int assembly) const {
    // An inner part can be used again only within its own document. The root of a document can go
    // anywhere its number, and those of the documents below it, are still free.
    return (!IsLocal(design) ||
            m_known.designs.at(design).home == m_known.designs.at(assembly).home) &&
           !m_known.Clashes(design, assembly);
  }

  // Before the first step

  int Know(const char* number, int home) {
    // Home 0 means a document of its own, which takes the new id as home.
    const int design = m_known.New();
    m_known.designs[design] = {number, home ? home : design, 0, {}, {}, {}};
    return design;
  }
  void KnowComponent(int father, int design, const std::string& name) {
    m_known.designs.at(father).components.push_back({m_known.New(), name, 0, 0, design});
  }

  /// Each with two pumps, each with a head. The parts are boxes; foot and case share one.
  void Import() {
    // The clock lies in a document of its own and is moved in every edit. So the undo list of that
    // document gets an entry for each edit, whichever other documents the edit touches, and Go can
    // undo through it alone.
    m_clock.Add(m_clock.Root(), "Clock");
    m_top = Know("Plant", 0);
    for (const char* const name : {"Line", "Motor"}) {
      const TestAssembly imported(name);
      const int root = Know(name, 0);
      // Adds one inner part on both sides. The name is known beforehand: the first component with
      // the number LinePump is LinePump.1.
      const auto add = [&](const KIVIProduct_var& father, int inside, const std::string& kind) {
        const std::string number = std::string(name) + kind;
        const int design = Know(number.c_str(), root);
        KnowComponent(inside, design, number + ".1");
        return std::pair(imported.Add(father, number.c_str()), design);
      };
      const auto [pump, pumpDesign] = add(imported.Root(), root, "Pump");
      const auto [head, headDesign] = add(pump->GetReferenceProduct(), pumpDesign, "Head");
      KIVISpecObject_var box;
      int shape = 0;
      // Foot must come right after Case, as it takes over the box and the shape id that are left
      // from the round before.
      for (const auto& [father, inside, kind] :
           {std::tuple{head, headDesign, "Bolt"}, std::tuple{head, headDesign, "Nut"},
            std::tuple{pump, pumpDesign, "Case"}, std::tuple{imported.Root(), root, "Foot"}}) {
        const auto [part, design] = add(father->GetReferenceProduct(), inside, kind);
        if (kind != std::string("Foot")) {  // that shares the one before
          shape = m_known.New();
          // The size contains the id of the shape, so that different shapes differ in the
          // description: shape 12 is 112 long.
          const double sizes[] = {1.0 * (m_known.sizes[shape] = 100 + shape), 1, 2};
          Must(KIVShapeServices::MakeBox(imported.Container(), "Body", sizes, box));
        }
        m_known.designs.at(design).shape = shape;
        part->GetReferenceProduct()->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
      }
      // The same design a second time, so its head, bolt, nut and case occur twice but exist once.
      imported.Add(imported.Root(), pump);
      KnowComponent(root, pumpDesign, std::string(name) + "Pump.2");
      m_plant.Add(m_plant.Root(), imported);
      KnowComponent(m_top, root, std::string(name) + ".1");
    }
    m_random.seed(m_seed);
    // Publishes and joins in turn, twice, starting with a publication, so that a joint may already
    // find a face with a public name.
    for (int i = 0; i < 4; ++i) m_application.Do([&] { i % 2 ? Join() : Publish(); });
    m_window = std::make_unique<Window>(m_plant.Root());
    // The import must not be undone: the model's history starts with the state after it, at index
    // 0.
    m_clock.Document()->EmptyUndo();
    m_history = {m_known};
  }

  // The steps

  void Take(int number) {
    // Step 7 of seed 3 draws from 3034. As the steps stay below 1009, no step of another seed gets
    // the same start.
    m_random.seed(m_seed * 1009 + number);
    m_number = number;
    const Step& step = kSteps[Below(kSteps.size())];
    m_story += "\n" + std::to_string(number) + ": " + step.name;
    const Knowledge before = m_known;
    bool isDone = false;
    if (step.isEdit) {
      // Thrown inside the command so that the whole of it is taken back, with the clock. The model
      // goes back to its copy, and Check then finds out whether the plant did as well.
      const auto refusal = std::runtime_error("refused");
      try {
        m_application.Do([&] {
          Place(m_clock.Find("Clock.1"), number, 0, 0);
          isDone = (this->*step.run)();
          if (!isDone) throw refusal;
        });
        m_known.Forget();
        // Drops what could have been redone. With five states and m_now at 2, the new length is 3,
        // the new state follows at index 3, and m_now is 3.
        m_history.resize(++m_now);
        m_history.push_back(m_known);
      } catch (const std::runtime_error& error) {
        // Any other runtime error, such as a failed requirement, goes on to Work.
        if (std::string(error.what()) != refusal.what()) throw;
        Note("(not done)");
        m_known = before;
      }
    } else {
      isDone = (this->*step.run)();
    }
    Check();
    auto& [done, tried] = m_tallies[step.name];
    ++tried, done += isDone;
  }

  bool SplitOff() {
    const auto part = Any([&](const Occurrence& each) { return IsLocal(each.design); });
    if (!part) return false;
    // The part becomes the root of a document, so its number must now be free in the documents
    // above it, which did not matter for the parts of another document before.
    const bool mayMove =
        !m_known.SharesWhatIsBelow(part->design) && !m_known.HasRival(part->design, part->design);
    KIVIProduct_var root;
    const HRESULT result = KIVIPrdReferenceDocStatus_var(Real(part->path))->Externalize(root);
    Require((result == S_OK) == mayMove, "splits off what nothing else needs");
    if (result != S_OK) return false;
    // The home of the moved designs is the part itself, which makes it a root.
    m_known.Move(m_known.LocalBelow(part->design), part->design);
    return true;
  }

  bool SplitAll() {
    const auto assembly = Any([&](const Occurrence& each) { return !DesignAt(each).shape; });
    KIVListValKIVBaseUnknown_var roots;
    const HRESULT result =
        KIVIPrdReferenceDocStatus_var(Real(assembly->path))->ExternalizeAll(roots);
    std::set<int> left, moved;
    // Fathers come before their children here, so the home of the father is settled when the child
    // needs it. Which parts have moved is read from the library; the model judges afterwards
    // whether those left behind had a reason. In Line.1 as imported none has, so pump, foot, head,
    // case, bolt and nut must all get documents.
    for (const Occurrence& each : m_known.OccurrencesBelow(assembly->design)) {
      if (each.father == 0 || moved.contains(each.design) || !IsLocal(each.design)) continue;
      const KIVIProduct_var real = FindBelow(Real(assembly->path), each.path);
      const bool hasMoved = KIVPrdIsItARootProduct(real->GetReferenceProduct());
      (hasMoved ? moved : left).insert(each.design);
      // What stays inside goes along with the assembly around it.
      const int home = hasMoved ? each.design : m_known.designs.at(each.father).home;
      // Moved one by one, so that a shape shared by two of them is copied for the first one that
      // leaves.
      if (DesignAt(each).home != home) m_known.Move({each.design}, home);
    }
    for (const int each : left) {
      // Asked only after all moves are entered, since a number can lose or gain a rival through
      // them.
      Require(m_known.HasRival(each, each) || m_known.SharesWhatIsBelow(each),
              "nothing keeps " + m_known.designs.at(each).number + " inside");
    }
    Require(SUCCEEDED(result) == left.empty(), "what stays inside is told");
    Require(roots.Size() == int(moved.size()), "each new document is listed");
    return !moved.empty();
  }

  /// What is new in a document has numbers that the user learns by looking. The copy of a document
  /// keeps those inside it.
  void LearnNumbers(int design, const KIVIProduct_var& product, bool areUnique = true) {
    ReadNumbers(design, product);
    // Only now: an assembly may get the number that a part inside it had before.
    for (const int each : m_known.LocalBelow(design)) {
      Require(!areUnique || !m_known.HasRival(each, each),
              "only one part is " + m_known.designs.at(each).number);
    }
  }
  void ReadNumbers(int design, const KIVIProduct_var& product) {
    Design& known = m_known.designs.at(design);
    known.number = product->GetPartNumber().ConvertToChar();
    for (const Component& each : known.components) {
      // Another document below is not new and keeps its number.
      if (IsLocal(each.design)) ReadNumbers(each.design, FindBelow(product, each.name));
    }
  }

  /// A command inside a transaction may also refuse with an error.
  static bool IsRefused(const std::function<HRESULT()>& command) {
    try {
      return FAILED(command());
    } catch (const KIVThrownError&) {
      return true;
    }
  }

  /// Empty when it is refused.
  KIVIProduct_var Paste(const Occurrence& source, const Occurrence& target, const char* format,
                        Component component) {
    KIVListValKIVBaseUnknown_var pasted;
    const KIVIProduct_var receiver = Real(target.path);
    // The model is still untouched here. The caller compares the empty result with its own
    // prediction.
    if (IsRefused([&] { return KIVSpecClipboard::Paste(receiver, format, pasted); })) return {};
    Require(pasted.Size() == 1, "one component is pasted");
    // The receiver chooses the name of the new component, so it is read back.
    component.name = NameOf(pasted[1]);
    // Places are shifts along one axis, which is why a difference is enough: a part at 12 in the
    // plant, pasted into an assembly at 5, gets 7.
    component.place = source.place - target.place;  // it stays where it is in the plant
    m_known.designs.at(target.design).components.push_back(component);
    return pasted[1];
  }

  bool CopyAndPaste() {
    const auto source = AnyComponent(), target = AnyAssembly();
    if (!source || !target || !MayContain(target->design, source->design)) return false;
    const bool fits = Fits(source->design, target->design);
    Must(KIVSpecClipboard::Copy({Real(source->path)}));
    Component component = ComponentAt(*source);
    component.id = m_known.New();
    const bool isDone = Paste(*source, *target, "KIVProdCont", component) != nullptr;
    Require(isDone == fits, "pastes exactly where the part may be used");
    return isDone;
  }

  bool CopyAsNew() {
    const auto source = AnyComponent(), target = AnyAssembly();
    if (!source || !target) return false;
    // Inner parts are copied, so an assembly can even be pasted as new into itself. A document
    // that stays shared, however, must not contain the target.
    for (const int each : m_known.DesignsBelow(source->design)) {  // other documents stay shared
      const bool isShared = !m_known.LocalBelow(source->design).contains(each);
      if (isShared && !MayContain(target->design, each)) return false;
    }
    const bool isLocal = IsLocal(source->design);
    const std::set<int> copied = m_known.LocalBelow(source->design);
    // Asked before the model gets the copy. Only the documents that stay shared can clash, as the
    // copied designs get numbers that are read afterwards.
    const bool fits = std::ranges::none_of(m_known.DesignsBelow(source->design), [&](int each) {
      return !copied.contains(each) && m_known.Clashes(each, target->design);
    });
    Component component = ComponentAt(*source);
    component.id = m_known.New();
    component.design = m_known.CopyAsNew(source->design, DesignAt(*target).home);
    Must(KIVSpecClipboard::Copy({Real(source->path)}));
    const KIVIProduct_var pasted = Paste(*source, *target, "KIVSpecBreakLink", component);
    Require((pasted != nullptr) == fits, "a copy as new fits where the documents below it do");
    if (!fits) return false;
    // For a whole document the check for unique numbers is left out, since the copy keeps those of
    // its inner parts.
    LearnNumbers(component.design, pasted, isLocal);
    return true;
  }

  bool CutAndPaste() {
    const auto source = AnyComponent(), target = AnyAssembly();
    if (!source || !target || !MayContain(target->design, source->design)) return false;
    Component component = ComponentAt(*source);
    // Back in its assembly it is the same one for all that points at it.
    if (source->father != target->design) component.id = m_known.New();
    const int home = DesignAt(*target).home;
    // Counted while the source is still in its list; after the cut the last use would be 0.
    const bool isLast = m_known.CountUses(source->design) == 1;
    const bool moves = IsLocal(source->design) && DesignAt(*source).home != home;
    const KIVIProduct_var real = Real(target->path);  // a cut may rename the way to it
    Must(KIVSpecClipboard::Cut({Real(source->path)}));
    std::vector<Component>& former = m_known.designs.at(source->father).components;
    former.erase(former.begin() + source->index);
    if (moves && isLast) {
      // The part would have to take along something that its old document still needs. The cut has
      // already happened by now, and the refusal takes it back with the command.
      if (m_known.SharesWhatIsBelow(source->design)) return false;
      m_known.Move(m_known.LocalBelow(source->design), home);
    }
    // An inner part that is still used in its old document cannot lie in a second one. Rivals are
    // looked for after the cut, so the component that was cut out no longer counts.
    const bool fits = (isLast || !moves) && !m_known.Clashes(source->design, target->design);
    const KIVIProduct_var pasted = Paste(*source, *target, nullptr, component);
    Require((pasted != nullptr) == fits, "pastes exactly where the part may be used");
    if (moves && pasted) LearnNumbers(source->design, pasted);
    return fits;
  }

  bool Remove() {
    const auto component = AnyComponent();
    if (!component) return false;
    Must(KIVSpecClipboard::Delete({Real(component->path)}));
    std::vector<Component>& all = m_known.designs.at(component->father).components;
    // The design may now be unused. Take calls Forget after the step, which drops it then.
    all.erase(all.begin() + component->index);
    return true;
  }

  bool Replace() {
    const auto old = AnyComponent(), successor = AnyComponent();
    if (!old || !successor || old->design == successor->design) return false;
    if (!MayContain(old->father, successor->design)) return false;
    auto& former = ComponentAt(*old).former;
    // Adds up over all replacements at this place. A bolt with origin 12 leaves (12, true), which
    // bars its return and that of its copies; a head with the bolt inside brings (12, false) and
    // is let in.
    former.merge(m_known.OriginsBelow(old->design));
    for (const auto& each : m_known.OriginsBelow(successor->design)) {
      if (former.contains(each)) return false;  // see README.md
    }
    KIVOpenClipboard();  // it would keep the old part, with its number; see README.md
    // What leaves with the old part is no rival.
    ComponentAt(*old).design = successor->design;
    m_known.Forget();
    const bool fits = Fits(successor->design, old->father);
    const KIVIProduct_var component = Real(old->path);
    KIVIAProduct_var replaced;
    const KIVIAProducts_var father = component->GetFatherProduct();
    const KIVIAProduct_var reference = Real(successor->path);
    const bool isRefused = IsRefused([&] {
      return father->ReplaceProduct(KIVIAProduct_var(component), reference, 0, replaced.Out());
    });
    Require(isRefused == !fits, "replaces exactly where the part may be used");
    return fits;
  }

  bool Resize() {
    const auto part = Any([&](const Occurrence& each) { return DesignAt(each).shape != 0; });
    if (!part) return false;
    // The size belongs to the shape and not to the design, so everything that shares the shape
    // grows with it: 112 becomes 1112 for Case and Foot alike.
    const double sizes[] = {1.0 * (m_known.sizes[DesignAt(*part).shape] += 1000), 1, 2};
    Must(KIVShapeServices::ResizeBox(KIVISpecObject_var(Real(part->path)->GetShapeRep(0)), sizes));
    return true;
  }

  // Finds the component in the reference of its father, so that a change to it holds for all
  // occurrences of that assembly and not for the one that was chosen. From "Line.1/LinePump.1" it
  // goes to "LinePump.1" in the reference of "Line.1"; without a slash the father is the plant.
  KIVIProduct_var InReference(const Occurrence& component) {
    const std::size_t slash = component.path.rfind('/');
    const std::string father = slash == std::string::npos ? "" : component.path.substr(0, slash);
    return FindBelow(ReferenceOf(father), ComponentAt(component).name);
  }

  bool MoveAndPaint() {
    const auto component = AnyComponent();
    if (!component) return false;
    const KIVIProduct_var real = InReference(*component);
    // The step number serves as the place, which makes it differ from the places set in other
    // steps.
    Place(real, ComponentAt(*component).place = m_number, 0, 0);
    KIVVisPropertiesValues look;
    // From 1 to 99, as 0 stands for no color.
    look.SetValue(KIVVisColor, ComponentAt(*component).color = 1 + Below(99));
    Must(KIVIVisProperties_var(real)->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
    return true;
  }

  /// On a part below the assembly.
  std::pair<KIVIConnector_var, End> AnyFace(const Occurrence& assembly) {
    // Taken from below the design of the assembly, so the component ids in the end start there,
    // whatever lies above it in the plant.
    std::vector<Occurrence> parts = m_known.OccurrencesBelow(assembly.design);
    std::erase_if(parts, [&](const Occurrence& each) { return !DesignAt(each).shape; });
    if (parts.empty()) return {};
    const Occurrence part = parts[Below(parts.size())];
    const End end{part.components, part.design, 1 + int(Below(6))};
    const std::string face = "Face." + std::to_string(end.face);
    Note(part.path + " " + face);
    const KIVIProduct_var real = FindBelow(ReferenceOf(assembly.path), part.path);
    const KIVISpecObject_var shape = real->GetShapeRep(0);
    // The model notes the uppermost public name if the face has one, because the end is then found
    // by that name and no longer by its components.
    return {real->AddConnector(KIVShapeServices::FindElement(shape, face.c_str()), nullptr),
            m_known.Published(assembly.design, end)};
  }
  std::string NewName(const char* kind) { return kind + std::to_string(m_known.New()); }

  bool Publish() {
    const auto assembly = AnyAssembly();
    if (!assembly) return false;
    const auto [connector, end] = AnyFace(*assembly);
    if (!connector) return false;
    const std::string name = NewName("Seat");
    const KIVIPrdObjectPublisher_var publisher = ReferenceOf(assembly->path);
    Require(publisher->Publish(name.c_str(), connector), "a face can be published");
    // Entered after AnyFace has worked out the end, so a publication cannot refer to itself.
    DesignAt(*assembly).publications[name] = end;
    return true;
  }

  bool Join() {
    const auto assembly = AnyAssembly();
    if (!assembly) return false;
    const auto [first, firstEnd] = AnyFace(*assembly);
    const auto [second, secondEnd] = AnyFace(*assembly);
    // The same face may be drawn twice and cannot be joined to itself. Asking for the first is
    // enough, since both are drawn from the same parts.
    if (!first || first == second) return false;
    const std::string name = NewName("Joint");
    const KIVIProduct_var reference = ReferenceOf(assembly->path);
    const KIVISpecObject_var constraint =
        KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
            .Instanciate("Contact", KIVISpecObject_var(reference)->GetFeatContainer());
    const KIVIConnection_var joint =
        KIVIPrdDiscipline_var(reference->GetDiscipline("ASMGEOMETRY", true))
            ->CreateConnection(name.c_str(), constraint, nullptr);
    // Describe tells the ends in this order, the first before the second.
    joint->AddConnector(first, "First");
    joint->AddConnector(second, "Second");
    DesignAt(*assembly).joints.push_back({name, m_known.New(), firstEnd, secondEnd});
    return true;
  }

  // These change nothing that he knows, or bring back what he knew.

  bool Undo() { return Go(-1); }
  bool Redo() { return Go(+1); }
  // Goes one to three edits back or forth, and stops at either end of the history: from state 1,
  // three undos make one step to state 0. The clock's document and m_now have to move together.
  bool Go(int direction) {
    int count = 1 + Below(3);
    const int former = m_now;
    for (; count > 0 && m_now + direction >= 0 && m_now + direction < int(m_history.size());
         --count) {
      direction < 0 ? m_clock.Undo() : m_clock.Redo();
      m_now += direction;
    }
    m_known = m_history[m_now];
    return m_now != former;
  }

  /// A part inside an assembly has nothing of its own to unload.
  bool Unload() {
    const auto part = Any([&](const Occurrence& each) { return IsLocal(each.design); });
    if (!part) return false;
    KIVIProduct_var real = Real(part->path);
    Require(FAILED(KIVPrdLoadServices::Unload(real, nullptr)), "an inner part is not unloaded");
    return true;
  }

  void Save() {
    KIVOpenClipboard();  // it may hold a part that nothing else needs
    KIVCloseClipboard();
    m_clock.Save(m_folder);
    m_plant.Save(m_folder);
    // Documents that have left the plant are not reached by the two saves above. One that has no
    // file yet is left out.
    for (KIVDocument* const left : KIVSession::GetPtrSession()->GetDocuments()) {
      if (left->IsSaved() && left->GetDirty()) Must(KIVDocumentServices::Save(left));
    }
  }
  void Close() {
    // The window shows the plant, so it goes before the documents are closed.
    m_window.reset();
    CloseAllDocuments();
  }
  void Open() {
    TestAssembly::Open(m_clock.Path());
    TestAssembly::Open(m_plant.Path());
    CheckFiles();
    m_window = std::make_unique<Window>(m_plant.Root());
    m_known.KeepOnly(m_known.DesignsBelow(m_top));  // what has left the plant is closed now
    // Opened documents have nothing to undo, so the history starts again with this state.
    m_history = {m_known};
    m_now = 0;
  }
  bool Reopen() {
    Save();
    Close();
    Open();
    return true;
  }

  /// One document in another folder, with only those that it uses.
  bool OpenAlone() {
    // The plant itself is the root of a document, so there is always one to choose.
    const auto root = Any([&](const Occurrence& each) { return !IsLocal(each.design); });
    Save();
    const TemporaryFolder elsewhere;
    std::string file;
    for (const Occurrence& each : m_known.OccurrencesBelow(m_top)) {
      if (IsLocal(each.design)) continue;
      const std::filesystem::path path =
          PrdDocumentOf(ReferenceOf(each.path))->StorageName().ConvertToChar();
      if (each.design == root->design) file = path.filename();
      if (!m_known.DesignsBelow(root->design).contains(each.design)) continue;
      // A document that occurs several times is met again in the loop and is copied only once.
      copy_file(path, elsewhere.Path() / path.filename(),
                std::filesystem::copy_options::skip_existing);
    }
    Close();
    const std::string away = m_folder.Path().string() + ".away";
    // With the folder renamed, a link cannot quietly lead back to the original files. The name
    // must be restored before Open, which needs it.
    std::filesystem::rename(m_folder.Path(), away);
    RequireEqual(m_known.Describe(root->design),
                 Describe(TestAssembly::Open(elsewhere.File(file)).Root()),
                 file + " with what it uses");
    CloseAllDocuments();
    std::filesystem::rename(away, m_folder.Path());
    Open();
    return true;
  }

  /// What has gone has left the files, too.
  void CheckFiles() {
    for (const Occurrence& each : m_known.OccurrencesBelow(m_top)) {
      if (IsLocal(each.design)) continue;
      std::set<int> shapes;
      std::size_t joints = 0, designs = 0;
      for (const int id : m_known.LocalBelow(each.design)) {
        const Design& design = m_known.designs.at(id);
        // A set, since a shape shared by two designs is in the file once.
        if (design.shape) shapes.insert(design.shape);
        joints += design.joints.size();
        ++designs;
      }
      KIVDocument* const document = PrdDocumentOf(ReferenceOf(each.path));
      const KIVIContainer_var container =
          KIVISpecObject_var(PrdGiveDocRootProduct(document))->GetFeatContainer();
      std::size_t constraints = 0, references = 0;
      for (const KIVISpecObject_var member : container->ListMembersHere("KIVISpecObject")) {
        // Only what stands at the top level of the container is counted; what lies inside another
        // feature belongs to that.
        if (member->GetFather()) continue;
        constraints += member->GetImpl()->IsAKindOf("ASMCONSTRAINT");
        references += member->GetImpl()->IsAKindOf("ASMPRODUCT");
      }
      const auto tell = [](std::size_t bodies, std::size_t held, std::size_t products) {
        return std::to_string(bodies) + " shapes, " + std::to_string(held) + " constraints, " +
               std::to_string(products) + " products";
      };
      RequireEqual(tell(shapes.size(), joints, designs),
                   tell(KIVShapeServices::ListShapes(document).Size(), constraints, references),
                   "the file of " + DesignAt(each).number);
    }
  }

  // Compares structure first and then what is drawn. The bodies are counted by occurrence: the
  // bolt of a pump that is used twice must be drawn twice.
  void Check() {
    RequireEqual(m_known.Describe(m_top), Describe(m_plant.Root()), "the plant");
    int drawn = 0;
    for (const Occurrence& each : m_known.OccurrencesBelow(m_top)) {
      drawn += DesignAt(each).shape != 0;
    }
    const std::string scene = m_window->Scene();
    int seen = 0;
    // The boxes are named "Body" in Import. Adding one before the next search keeps it from
    // finding the same place again.
    for (std::size_t at = 0; (at = scene.find("Body", at)) != scene.npos; ++at) ++seen;
    Require(seen == drawn,
            "all " + std::to_string(drawn) + " parts are drawn, not " + std::to_string(seen));
  }

  const unsigned m_seed;
  Tallies& m_tallies;
  const TemporaryFolder m_folder;
  TestApplication m_application;
  const TestAssembly m_clock{"Diary"}, m_plant{"Plant"};
  // Declared after the plant, so that it is destroyed before it.
  std::unique_ptr<Window> m_window;
  std::mt19937 m_random;
  int m_number = 0;
  int m_top = 0;
  Knowledge m_known;
  std::vector<Knowledge> m_history;
  // The index in m_history of the state that the plant is in; later entries are those that can be
  // redone.
  int m_now = 0;
  std::string m_story;
};

// A step that stands here twice is drawn twice as often, 2 times in 20. Both entries have the same
// name and so share one tally.
const std::vector<Dismantler::Step> Dismantler::kSteps = {
    {"split off", &Dismantler::SplitOff},
    {"split off", &Dismantler::SplitOff},
    {"split all", &Dismantler::SplitAll},
    {"copy and paste", &Dismantler::CopyAndPaste},
    {"copy and paste as new", &Dismantler::CopyAsNew},
    {"copy and paste as new", &Dismantler::CopyAsNew},
    {"cut and paste", &Dismantler::CutAndPaste},
    {"cut and paste", &Dismantler::CutAndPaste},
    {"remove", &Dismantler::Remove},
    {"replace", &Dismantler::Replace},
    {"resize", &Dismantler::Resize},
    {"move and paint", &Dismantler::MoveAndPaint},
    {"publish", &Dismantler::Publish},
    {"join", &Dismantler::Join},
    {"undo", &Dismantler::Undo, false},
    {"undo", &Dismantler::Undo, false},
    {"redo", &Dismantler::Redo, false},
    {"unload", &Dismantler::Unload, false},
    {"save and open", &Dismantler::Reopen, false},
    {"open alone elsewhere", &Dismantler::OpenAlone, false},
};

TEST(InnerPartsUser, LosesNothingOfWhatHeTakesApart) {
  // Shared by all seeds, because a single one has too few steps to carry out each kind.
  Tallies tallies;
  ForEachSeed(7, [&](unsigned seed) { Dismantler(seed, tallies).Work(); });
  if (HasFailure() || std::getenv("KIV_SEED")) return;  // a few seeds need not have every step
  for (const auto& [name, tally] : tallies) {
    std::printf("%-26s %6d of %6d\n", name.c_str(), tally.first, tally.second);
    EXPECT_GT(tally.first, 0) << name << " never took effect";
  }
}

}  // namespace
