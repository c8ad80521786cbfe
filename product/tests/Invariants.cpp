// What holds after every step, whatever it was.

#include <gtest/gtest.h>

#include <regex>
#include <unordered_set>

#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/visualization/KIVI3DGeoVisu.h"

#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdNameServers.h"
#include "product/tests/Checks.h"

namespace {

void NamesLeadToTheirComponents(Workshop& shop) {
  for (const KIVIProduct_var& product : shop.AllProducts()) {
    const KIVIProduct_var father = product->GetFatherProduct();
    Require(!father || FindBelow(father, NameOf(product)) == product, PathOf(product));
  }
}

/// A reference may outlive its last component, when the clipboard held another instance then.
Products ReferencesBeside(const KIVIProduct_var& root) {
  const auto references = PrdListContainerReferences(KIVISpecObject_var(root)->GetFeatContainer());
  return Products(references.begin(), references.end());
}

/// With the cache on, those that are not loaded are there as their part numbers: also one whose
/// file is away, as long as the cache has its picture.
void AddRootsUsedBy(const KIVIProduct_var& root, std::unordered_set<KIVIProduct_var>& roots,
                    std::unordered_set<std::string>& shown) {
  if (!roots.insert(root).second) return;
  for (const KIVIProduct_var& father : ReferencesBeside(root)) {
    for (const KIVIProduct_var& product : AllBelow(father)) {
      const KIVIProduct_var reference = product->GetReferenceProduct();
      if (reference && KIVPrdIsItARootProduct(reference)) AddRootsUsedBy(reference, roots, shown);
      KIVIDocId_var id;
      if (reference || !KIVPrdNewVisuMode()) continue;
      (void)KIVSpecLinkServices::GetReferenceDocId(KIVISpecObject_var(product), id.Out());
      const auto* const picture = KIVVisualizationFile::GetHead(id);
      if (picture) shown.insert(picture->partNumber.ConvertToChar());
    }
  }
}

/// Two assemblies can come to contain each other when steps are taken back in several windows.
bool HasRing(const Workshop& shop) {
  return shop.hasRing || std::ranges::any_of(shop.OpenDocuments(), [](const TestDocument& each) {
           return PrdReferencesBelow(each.Root()).contains(each.Root());
         });
}

/// A document knows the part numbers of its own references and of the roots below, and no others.
void PartNumbersAreExact(Workshop& shop) {
  if (HasRing(shop)) return;  // one of its links is refused, which the user is told
  for (const TestDocument& document : shop.OpenDocuments()) {
    std::unordered_set<KIVIProduct_var> known;
    std::unordered_set<std::string> names;
    AddRootsUsedBy(document.Root(), known, names);
    for (const KIVIProduct_var& own : ReferencesBeside(document.Root())) known.insert(own);
    const KIVHybridNameServer_var server = PrdPartNumberServerOf(document.Root());
    for (const KIVIProduct_var& reference : known) {
      const KIVIProduct_var holder = PrdHolderOf(server, reference->GetPartNumber());
      Require(known.contains(holder) && NameOf(holder) == NameOf(reference),
              NameOf(document.Root()) + " does not know " + NameOf(reference));
      names.insert(NameOf(reference));
    }
    shop.partNumbers.insert(names.begin(), names.end());
    for (const std::string& name : shop.partNumbers) {
      Require(names.contains(name) == FAILED(server->IsFree(name.c_str(), 0)),
              NameOf(document.Root()) +
                  (names.contains(name) ? " has forgotten " : " still knows ") + name);
    }
  }
}

/// Read before any link is asked for its target, which would enter it again.
void InverseLinksAreExact(Workshop& shop) {
  const std::size_t openDocuments = shop.OpenDocuments().size();
  std::unordered_map<KIVBaseUnknown_var, Products> listedAt;
  for (const KIVIProduct_var& product : shop.AllProducts()) {
    for (const KIVIPrdLink_var link :
         TakeList(KIVIPrdInverseLink_var(product)->GetInverseLinks())) {
      if (link && !link->IsNull()) listedAt[link].push_back(product);
    }
  }
  const std::vector<Pointer> pointers = ListPointers(shop);
  // The first look at a document whose file is back loads it.
  if (shop.OpenDocuments().size() != openDocuments) return;
  for (const Pointer& pointer : pointers) {
    const KIVIPrdLink_var link(pointer.feature);
    if (!link || link->GetLinkType() != PRDLinkProduct || pointer.targets.empty()) continue;
    std::string places;
    for (const KIVIProduct_var& product : listedAt[link]) places += " " + PathOf(product);
    const KIVIProduct_var target = pointer.targets[0].first;
    Require(listedAt[link] == Products{target}, pointer.name + " is listed at:" + places);
  }
}

/// How many entries of the document's attributes name the object.
int CountUses(const TestDocument& document, const KIVBaseUnknown_var& object) {
  int uses = 0;
  for (const KIVISpecAttrAccess_var owner : MembersOf(document, "KIVISpecObject")) {
    if (IsCopy(owner)) continue;
    for (const KIVISpecAttrKey_var& key : TakeList(owner->ListAttrKeys())) {
      const int kind = key->GetType() == tk_list ? key->GetListType() : key->GetType();
      if (kind != tk_component && kind != tk_external) continue;
      for (int position = owner->GetListSize(key); position >= 1; --position) {
        uses += owner->GetObject(key, position, /*readMode: in session*/ 2) == object;
      }
    }
  }
  return uses;
}

/// Each proxy is held as often as an attribute names it, and at least once.
void ProxiesAreCounted(Workshop& shop) {
  for (const TestDocument& document : shop.OpenDocuments()) {
    for (const KIVISpecAttrAccess_var proxy : MembersOf(document, "KIVIProxyObject")) {
      const int uses = CountUses(document, proxy);
      const int holds = proxy->GetInteger(proxy->GetAttrKey("Holds"), 1);
      Require(holds == uses && uses > 0, "a proxy of " + NameOf(document.Root()) + " has " +
                                             std::to_string(holds) + " holds and " +
                                             std::to_string(uses) + " uses");
    }
  }
}

/// The mask of a publication is found when its node is drawn; nobody tells it of its target. What
/// is edited is marked while its editor is the current one, and stays marked.
std::string WithoutPassingMarks(KIVUnicodeString tree) {
  tree.ReplaceAll("I_Publication I_MaskUnresolved(0,0)", "I_Publication");
  tree.ReplaceAll(" active(245)", "");
  return tree.ConvertToChar();
}

/// Only a change of mode exchanges a shape from the cache for that of the design, and only for the
/// components that are there. A part that comes in another way goes on being drawn as it was. From
/// the cache, all shapes of a part are drawn as one.
std::string WithoutSources(const std::string& scene) {
  const std::string drawn =
      std::regex_replace(scene, std::regex("cgr triangles\\([0-9]+\\)"), "Box");
  const std::string shapes = std::regex_replace(drawn, std::regex("KIVShape\n *Box"), "Box");
  return std::regex_replace(shapes, std::regex("(KIVVirtualRep|Shape 1)\n *Box"), "Box");
}

/// Those of which there is something to see.
std::vector<std::unique_ptr<Window>*> WindowsOnAProduct(Workshop& shop) {
  auto windows = shop.Windows();
  std::erase_if(windows, [](const auto* each) { return (*each)->root->IsNull(); });
  return windows;
}

/// A product on view draws the representation that it calls active, and no other.
void ActiveShapesAreDrawn(Workshop& shop) {
  Products shown;
  for (const auto* const window : WindowsOnAProduct(shop)) {
    std::ranges::copy(AllBelow((*window)->root), std::back_inserter(shown));
  }
  for (const KIVIProduct_var& product : shown) {
    const auto* const bag = dynamic_cast<KIV3DBagRep*>(KIVI3DGeoVisu_var(product)->GiveRep());
    if (!bag || !KIVIPrdGhost_var(product)->IsActiveInStructure()) continue;
    std::vector<KIVIPrdRepresentation_var> active(1), drawn;
    if (FAILED(KIVIProductRep_var(product)->GetActiveRep(active[0]))) active.clear();
    bag->ForEachChild([&](const KIVRep& child) {
      const KIVIPrdRepresentation_var representation(child.GetModelObject());
      if (representation) drawn.push_back(representation);
    });
    Require(drawn == active, PathOf(product) + " draws " + std::to_string(drawn.size()) +
                                 " shapes, and not the active one alone");
  }
}

constexpr Invariant kInvariants[] = {
    {"inverse links", InverseLinksAreExact}, {"instance names", NamesLeadToTheirComponents},
    {"part numbers", PartNumbersAreExact},   {"proxies", ProxiesAreCounted},
    {"kept tree", RequireFreshTrees},        {"kept scene", RequireFreshScenes},
    {"active shapes", ActiveShapesAreDrawn},
};

std::vector<std::string> LinesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) lines.push_back(line);
  return lines;
}

}  // namespace

std::span<const Invariant> Invariants() { return kInvariants; }

void RequireFreshTrees(Workshop& shop) {
  for (const auto* const window : WindowsOnAProduct(shop)) {
    const std::string kept = WithoutPassingMarks((*window)->Tree());
    KIVNavigBox fresh;
    fresh.GetController()->SetDepth(-1);
    fresh.AddRoot((*window)->root);
    RequireEqual(WithoutPassingMarks(fresh.Print()), kept, "the tree");
  }
}

void RequireFreshScenes(Workshop& shop) {
  if (shop.seed % 2 && shop.story.size() % 8) return;
  const auto windows = WindowsOnAProduct(shop);
  std::vector<std::string> kept;
  std::vector<KIVIProduct_var> roots;
  for (const auto* const window : windows) {
    kept.push_back(WithoutSources((*window)->Scene()));
    roots.push_back((*window)->root);
  }
  const auto countDocuments = [] { return KIVSession::GetPtrSession()->GetDocuments().Size(); };
  const int before = countDocuments();
  for (auto* const window : windows) window->reset();
  for (std::size_t i = 0; i < windows.size(); ++i) {
    *windows[i] = std::make_unique<Window>(roots[i]);
  }
  // A new window may open the document of a shape that the user has unloaded.
  if (countDocuments() > before) return;
  for (std::size_t i = 0; i < windows.size(); ++i) {
    RequireEqual(WithoutSources((*windows[i])->Scene()), kept[i], "the scene");
  }
}

void Require(bool holds, const std::string& what) {
  if (!holds) throw std::runtime_error(what);
}

void RequireEqual(const std::string& expected, const std::string& actual, const std::string& what) {
  if (expected == actual) return;
  throw std::runtime_error(
      what + " differs (- expected, + found)\n" +
      testing::internal::edit_distance::CreateUnifiedDiff(LinesOf(expected), LinesOf(actual), 3));
}
