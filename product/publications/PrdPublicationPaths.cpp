/*
 * Writes, reads and rewrites the texts that lead from one product to a publication or to geometry
 * elsewhere in the assembly. A path is a row of elements divided by "!": ".." climbs to the
 * father, other steps go down, and the last element is the public name. Reading cuts the text with
 * Split or SplitOffName and walks the products with StepDown, which translates stored names into
 * present ones. Writing uses ListWay to find the nearest common ancestor. Rewriting works on the
 * text alone, without touching products. The functions differ in whether their result ends with a
 * separator and in whether positions count from 0 or 1.
 */
#include "product/publications/PrdPublicationPaths.h"

#include <algorithm>

#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVVariant.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublisher.h"

// Has to stay a single character: ForEachElement steps over it with + 1, and other functions erase
// one character to drop it from the end.
const KIVUnicodeString Separator("!");
const KIVUnicodeString Retour("..");

namespace {

using Elements = KIVSlabVector<KIVUnicodeString>;

constexpr std::u16string_view kComponentStep = u"Components:";

/// Calls `visit` for each element of a path. An empty element ends the path.
template <class Visit>
void ForEachElement(const KIVUnicodeString& path, const Visit& visit) {
  std::u16string_view rest = path.View();
  // "A!B!" gives A and B, while "A!!B" gives only A, since the rest then starts with a separator.
  while (!rest.empty() && !rest.starts_with(Separator.View())) {
    const std::u16string_view element = rest.substr(0, rest.find(Separator.View()));
    visit(element);
    // The last element may have no separator behind it. The minimum keeps the cut within the text.
    rest.remove_prefix(std::min(element.size() + 1, rest.size()));
  }
}

Elements Split(const KIVUnicodeString& path) {
  Elements elements;
  elements.reserve(4);  // enough for most
  ForEachElement(path, [&](std::u16string_view element) { elements.emplace_back(element); });
  return elements;
}

/// Splits a path into the public name at its end and the elements before it, which are answered.
/// Without any, the name is the whole text.
Elements SplitOffName(const KIVUnicodeString& path, KIVUnicodeString& name) {
  Elements steps = Split(path);
  // "A!B!Axis" gives the steps A and B and the name "Axis"; "Axis" gives no steps. With a single
  // element the text is taken as it stands, so "Axis!" keeps its separator in the name.
  name = steps.size() > 1 ? steps.back() : path;
  if (!steps.empty()) steps.pop_back();
  return steps;
}

/// Takes the ".." elements out and answers them as the beginning of a path.
KIVUnicodeString TakeClimbs(Elements& elements) {
  KIVUnicodeString climbs;
  // "..!..!A!Axis" answers "..!..!" and leaves A and Axis. Callers put the climbs in front again,
  // so the positions they work with do not count them.
  for (auto count = std::erase(elements, Retour); count > 0; --count) climbs += Retour + Separator;
  return climbs;
}

/// Makes a path of the elements, each with the separator behind it.
KIVUnicodeString Join(const Elements& elements) {
  KIVUnicodeString text;
  for (const KIVUnicodeString& element : elements) text += element + Separator;
  return text;
}

KIVUnicodeString TypeOf(const KIVUnicodeString& element) {
  // "Components:A" gives "Components". Without a colon the whole element comes back, and
  // FromPathToDepth recognises an untyped step by that.
  return KIVUnicodeString(element.View().substr(0, element.View().find(u':')));
}

bool IsComponentStep(const KIVUnicodeString& element) {
  return element.View().starts_with(kComponentStep);
}

KIVUnicodeString ComponentStep(const KIVUnicodeString& name) {
  return KIVUnicodeString(kComponentStep) + name;
}

/// The present name of the component or publication that a path calls `name`, below `product`. The
/// first step of a path has a name that is used in the reference of `start`, which stores the path.
/// For deeper steps, the assembly can know a component by another name than its reference does.
KIVUnicodeString PresentName(const KIVIProduct_var& product, const KIVIProduct_var& start,
                             PrdNamed kind, const KIVUnicodeString& name) {
  return PrdPresentName(product == start ? start->GetReferenceProduct() : product, kind, name);
}

// Replaces `product` by the child with this name. When there is no such child, `product` becomes
// null, so a caller must check before it goes on.
HRESULT StepDown(KIVIProduct_var& product, const KIVIProduct_var& start,
                 const KIVUnicodeString& instanceName) {
  KIVIAProduct_var child;
  const KIVUnicodeString name = PresentName(product, start, PrdNamed::Component, instanceName);
  const HRESULT result = KIVIAProducts_var(product)->Item(name, child.Out());
  if (child) {
    PrdNotePassedComponent(child);
  } else {
    // Both the name in the path and its present form are noted, as the two can differ.
    PrdNoteMissingComponent(instanceName);
    PrdNoteMissingComponent(name);
  }
  product = child;
  return result;
}

/// Lists the products from `from` up to the nearest common ancestor, and from there down to `to`.
/// Answers the position of the ancestor. Answers 0 and no list when there is no common ancestor,
/// and when `from` is a root.
int ListWay(KIVIProduct_var from, KIVIProduct_var to, KIVListValKIVBaseUnknown_var*& products) {
  // The list belongs to `way` until the end, so the early return frees it and leaves `products`
  // null.
  std::unique_ptr<KIVListValKIVBaseUnknown_var> way(&PrdListAt(products));
  products = nullptr;
  for (; from; from = from->GetFatherProduct()) way->Append(from);
  KIVSlabVector<KIVBaseUnknown_var> descent;
  for (; to; to = to->GetFatherProduct()) descent.push_back(to);
  // Positions in the list start at 1, so the last entry is the root. Different roots mean that the
  // two products share no ancestor, and a single entry means that `from` is a root.
  if (way->Size() < 2 || descent.empty() || descent.back() != (*way)[way->Size()]) return 0;

  // Both lists end with the fathers of the nearest common ancestor. They are removed.
  descent.pop_back();
  // For P in A in R and C in Q in A in R, the lists are P, A, R and C, Q, A, R. R is taken off the
  // descent, then A matches and R leaves the way. Q differs from P, so the loop stops with P, A
  // and the answer 2. Appending the descent backwards gives P, A, Q, C. At least one entry stays,
  // which covers a `from` that is itself the ancestor.
  while (way->Size() > 1 && !descent.empty() && descent.back() == (*way)[way->Size() - 1]) {
    way->RemovePosition(way->Size());
    descent.pop_back();
  }
  const int ancestor = way->Size();
  for (; !descent.empty(); descent.pop_back()) way->Append(descent.back());
  products = way.release();
  return ancestor;
}

}  // namespace

// Writing

HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIConnector* connector,
                           KIVListValKIVBaseUnknown_var*& products, int* ancestorDepth) {
  if (!pointing || !connector) return E_FAIL;
  // A connector stands for the product it belongs to, so the way ends at that product.
  const int ancestor = ListWay(pointing, connector->GiveAssociatedConnectable(), products);
  if (ancestor == 0) return E_FAIL;
  if (ancestorDepth) *ancestorDepth = ancestor;
  return S_OK;
}

HRESULT FromElementsToPath(KIVIProduct* pointing, KIVIPrdObjectPublisher* publisher,
                           KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& path) {
  if (!pointing || !publisher) return E_FAIL;
  const int ancestor = ListWay(pointing, publisher, products);
  if (ancestor == 0) return E_FAIL;
  // The first entry is the pointing product itself and gets no element. For P, A, Q, C with the
  // ancestor at 2 the text is "..!Q!C!". It is appended to what `path` already holds, and its
  // closing separator leaves room for a public name.
  for (int i = 2; i <= products->Size(); ++i) {
    path += i <= ancestor ? Retour : PrdNameInPaths((*products)[i]);
    path += Separator;
  }
  return S_OK;
}

HRESULT BuildLowerPublicationPath(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                                  KIVIPrdObjectPublisher* lower, const KIVUnicodeString& lowerName,
                                  KIVUnicodeString& path, int& depth) {
  path = "";
  depth = 0;
  const KIVIProduct_var top(publisher);
  KIVIProduct_var product(lower);
  if (!top || !product) return E_FAIL;
  if (product == top) {
    if (lowerName == name) path = lowerName;
    return S_OK;
  }

  // Go up from the lower product to any instance of the publisher's reference. Only references are
  // compared, and not public names: a product on the way may publish the same name.
  const KIVIProduct_var reference = top->GetReferenceProduct();
  Elements steps;
  // The lower product's own name is taken before the first comparison, so it becomes a step even
  // when it has the same reference as the publisher.
  do {
    steps.push_back(PrdNameInPaths(product));
    product = product->GetFatherProduct();
  } while (product && product->GetReferenceProduct() != reference);

  // No instance of the publisher lies above. The path is then just the lower name with depth 0,
  // still with S_OK.
  if (!product) steps.clear();
  // The names were collected from the bottom up. For B in A below the publisher, B and A become
  // "A!B!" before the public name, with depth 2.
  std::reverse(steps.begin(), steps.end());
  path = Join(steps) + PrdNameInPaths(lower, PrdNamed::Publication, lowerName);
  depth = static_cast<int>(steps.size());
  return S_OK;
}

int FromPathToName(KIVListValKIVBaseUnknown_var* products, KIVUnicodeString& text) {
  text = "";
  if (!products || products->IsEmpty()) return 0;
  // Here each name has a separator behind it, also the last one.
  for (const KIVBaseUnknown_var& product : *products) text += PrdNameInPaths(product) + Separator;
  return 1;
}

int PrdMakePathFromRootToProduct(KIVIProduct_var& product, KIVUnicodeString& text) {
  text = "";
  if (!product) return 0;
  for (const KIVBaseUnknown_var& above : PrdGetAncestors(product)) {
    text += PrdInstanceNameOf(above) + Separator;
  }
  text += PrdInstanceNameOf(product) + Separator;
  return 1;
}

KIVUnicodeString PrdPathFromRoot(KIVIProduct_var product) {
  KIVUnicodeString path;
  // After success the text ends with a separator, so there is always a character to remove.
  if (PrdMakePathFromRootToProduct(product, path)) path.Erase(path.GetLengthInChar() - 1, 1);
  return path;
}

// Reading

int FromNameToPath(KIVIProduct_var& publishing, KIVUnicodeString& path,
                   KIVListValKIVBaseUnknown_var*& products, KIVUnicodeString& publicName,
                   int& depth) {
  products = nullptr;
  depth = 0;
  if (!publishing || path.IsEmpty()) return 0;
  // This function knows no climbs: a ".." would be looked up as a component. Paths that go up are
  // read by FromStringPathToPublicName.
  const Elements steps = SplitOffName(path, publicName);
  // Set before the walk, so `depth` holds the number of steps even when a component is missing and
  // `products` stays null.
  depth = static_cast<int>(steps.size());

  auto walked = std::make_unique<KIVListValKIVBaseUnknown_var>(depth);
  KIVIProduct_var product = publishing;
  // The publishing product is in the list only when the path has no steps. "A!B!Axis" lists A and
  // B, with depth 2.
  if (steps.empty()) walked->Append(product);
  for (const KIVUnicodeString& step : steps) {
    if (FAILED(StepDown(product, publishing, step))) return 0;
    walked->Append(product);
  }
  publicName = PresentName(product, publishing, PrdNamed::Publication, publicName);
  products = walked.release();
  return 1;
}

HRESULT FromStringPathToPublicName(KIVIProduct_var& context, KIVUnicodeString& path,
                                   KIVUnicodeString& publicName,
                                   KIVListValKIVBaseUnknown_var*& products, int& depth) {
  if (!context) return E_FAIL;
  depth = 0;
  const Elements steps = SplitOffName(path, publicName);
  // The caller gets the list at once. When a step fails it holds the products reached so far and
  // still has to be released.
  products = new KIVListValKIVBaseUnknown_var(static_cast<int>(steps.size()) + 1);
  KIVIProduct_var product = context;
  // The context opens the list for a bare name or a path that starts by climbing. From P in A,
  // "..!Q!Axis" lists P, A and Q, and the depth is 1 because climbs are not counted.
  if (steps.empty() || steps.front() == Retour) products->Append(product);
  for (const KIVUnicodeString& step : steps) {
    if (step == Retour) {
      product = product->GetFatherProduct();
      // The path climbs above the root.
      if (!product) return E_FAIL;
    } else {
      if (const HRESULT result = StepDown(product, context, step); FAILED(result)) return result;
      ++depth;
    }
    products->Append(product);
  }
  publicName = PresentName(product, context, PrdNamed::Publication, publicName);
  return S_OK;
}

KIVUnicodeString PrdPathMeantToday(const KIVIProduct_var& from, const KIVUnicodeString& path,
                                   bool isStored) {
  KIVUnicodeString publicName;
  Elements steps = SplitOffName(path, publicName);
  KIVIProduct_var product = from;
  bool isChanged = false;
  const auto respell = [&](PrdNamed kind, KIVUnicodeString& name) {
    // As in PresentName, names used directly below the start are looked up in its reference.
    const KIVIProduct_var holder = product == from ? from->GetReferenceProduct() : product;
    // While the reference is not loaded, it is unknown which object has the name, and the name
    // stays.
    if (!holder || !holder->GetReferenceProduct()) return;
    // A stored name may be a former one and is translated first. A name that was not stored is
    // taken literally.
    const KIVUnicodeString wanted = isStored ? PrdPresentName(holder, kind, name) : name;
    const KIVUnicodeString spelled = PrdNameMeantToday(holder, kind, wanted);
    isChanged |= spelled != name;
    name = spelled;
  };
  for (KIVUnicodeString& step : steps) {
    if (step == Retour) {
      product = product->GetFatherProduct();
    } else {
      respell(PrdNamed::Component, step);
      // The walk has to go down with the step just respelled, because the next name is looked up
      // in the child.
      KIVIAProduct_var child;
      (void)KIVIAProducts_var(product)->Item(PresentName(product, from, PrdNamed::Component, step),
                                             child.Out());
      product = child;
    }
    // Once a product is not found, the later steps and the public name keep their spelling.
    if (!product) break;
  }
  if (product) respell(PrdNamed::Publication, publicName);
  // An unchanged path is answered as the original text, since rebuilding would alter details:
  // "A!Axis!" would lose its last separator.
  return isChanged ? Join(steps) + publicName : path;
}

HRESULT FromStringPathToStrings(KIVUnicodeString& path, KIVUnicodeString& last,
                                KIVListValKIVUnicodeString*& elements) {
  elements = new KIVListValKIVUnicodeString;
  // `last` is overwritten by each element and so ends as the final one, which is then taken off
  // the list: "A!B!C" gives the list A, B and the last element C.
  for (const KIVUnicodeString& element : Split(path)) elements->Append(last = element);
  elements->RemovePosition(elements->Size());
  return S_OK;
}

KIVUnicodeString PrdLastElement(const KIVUnicodeString& path) {
  // A view into `path`, copied into a text only at the end. It stays empty for a path without
  // elements.
  std::u16string_view last;
  ForEachElement(path, [&](std::u16string_view element) { last = element; });
  return KIVUnicodeString(last);
}

int PrdCountInstanceNames(const KIVUnicodeString& path) {
  int count = 0;
  bool isName = false;  // the last one is the public name
  ForEachElement(path, [&](std::u16string_view element) {
    // Each element adds what the one before it was, so the final element is never counted. In
    // "..!A!B!Axis", A adds 0 for "..", B adds 1 for A and Axis adds 1 for B, which makes 2.
    count += std::exchange(isName, element != Retour.View());
  });
  return count;
}

// Each step is "type:name". A step of the same type as the one before may leave the type out.
int FromPathToDepth(KIVUnicodeString& technoPath) {
  KIVUnicodeString last;
  int depth = 0;
  for (const KIVUnicodeString& element : SplitOffName(technoPath, last)) {
    // Steps before the first component step are passed over; after it, a step of another type ends
    // the count. "..!Components:A!B!Publication:Axis" gives 2, as B takes over the type of A.
    if (IsComponentStep(element) || (depth > 0 && TypeOf(element) == element)) {
      ++depth;
    } else if (depth > 0) {
      break;
    }
  }
  return depth;
}

void IdentifyTechnoPath(KIVUnicodeString& technoPath, PRDLinkType& type) {
  Elements elements = Split(technoPath);
  // Climbs say nothing about the kind of link. A path made only of them counts as empty.
  std::erase(elements, Retour);
  const auto isVirtual = [](const auto& element) { return TypeOf(element).Compare("VirtualCtor"); };
  if (elements.empty()) {
    type = PRDLinkNone;
  } else if (std::any_of(elements.begin(), elements.end(), isVirtual)) {
    type = PRDLinkVirtualConnector;
  } else if (const KIVUnicodeString last = TypeOf(elements.back()); last.Compare("Publication")) {
    type = PRDLinkPublication;
  } else {
    type = last.Compare("Default") || last.Compare("Geometry") ? PRDLinkGeometry : PRDLinkProduct;
  }
}

// Rewriting

void ChangePubNameInOldPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                            KIVUnicodeString& newPath, int typed) {
  // For an empty path, `newPath` keeps what it held.
  if (oldPath.IsEmpty()) return;
  Elements elements = Split(oldPath);
  const KIVUnicodeString climbs = TakeClimbs(elements);
  if (!elements.empty()) elements.pop_back();
  // "..!A!Old" becomes "..!A!New", or "..!A!Publication:New!" when typed. Only the typed form ends
  // with a separator.
  newPath = climbs + Join(elements) + (typed ? "Publication:" + newName + Separator : newName);
}

void FromOldPathToNewPath(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                          KIVUnicodeString& newPath, int position, int keepFirst) {
  Elements elements = Split(oldPath);
  newPath = TakeClimbs(elements);
  // A position at or behind the end leaves only the climbs in `newPath`.
  if (elements.empty() || position >= std::ssize(elements)) return;

  if (position >= 1) {
    // With `keepFirst` the position counts from 0, so the first element is never replaced; without
    // it, from 1. For "..!A!B!Axis", position 1 and the name X, the results are "..!A!X!Axis!" and
    // "..!X!B!Axis".
    KIVUnicodeString& element = elements[keepFirst ? position : position - 1];
    element = keepFirst && IsComponentStep(element) ? ComponentStep(newName) : newName;
  }
  newPath += Join(elements);
  if (!keepFirst) newPath.Erase(newPath.GetLengthInChar() - 1, 1);
}

// Answers an empty text when the name is empty or the path has no such level. Level 2 of
// "A!B!Axis" with X gives "A!X!Axis".
KIVUnicodeString PrdWithInstanceName(KIVUnicodeString path, int level, KIVUnicodeString name) {
  KIVUnicodeString changed;
  // The public name is not among the counted names, so a level that passes this check always lies
  // before the end of the elements.
  if (!name.IsEmpty() && level >= 1 && level <= PrdCountInstanceNames(path)) {
    FromOldPathToNewPath(path, name, changed, level, /*keepFirst=*/0);
  }
  return changed;
}

void FromOldPathToNewPathProduct(KIVUnicodeString& oldPath, KIVUnicodeString& newName,
                                 KIVUnicodeString& newPath, int position) {
  if (oldPath.IsEmpty()) return;
  Elements elements = Split(oldPath);
  if (position >= std::ssize(elements)) {
    elements.clear();
  } else if (position >= 0) {
    // Climbs are not taken out here, and the position counts from 0 over all elements. Only
    // position 1 gets the type in front; later steps go without it: in "P!Components:A!B!", X at
    // position 2 gives "P!Components:A!X!".
    elements[position] = position == 1 ? ComponentStep(newName) : newName;
  }
  // Empty when the position lay behind the end. A negative position changes no element.
  newPath = Join(elements);
}
