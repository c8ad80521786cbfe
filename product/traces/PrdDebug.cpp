/*
 * Describes the callbacks, connectors, contexts, providers, links, position, publications and
 * update state of a product object as indented, tag-like lines. Most functions append to a list of
 * lines owned by the caller, and a depth sets the number of leading tabs. The larger dumps call
 * the smaller ones with depth + 1, and the lists of links all end in PrdDumpLinks. An interface
 * that the object lacks usually means that its part is left out, not that the call fails.
 */
#include "product/traces/PrdDebug.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVISpecUpdate.h"
#include "platform/feature/KIVIUpdateProvider.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "platform/visualization/KIVI3DVisuProvider.h"
#include "product/interfaces/KIVIContextualProduct.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/traces/KIVPrdTraceServices.h"

namespace {

using Lines = KIVListValKIVUnicodeString;
using Objects = KIVListValKIVBaseUnknown_var;

// One tab for each level; a negative depth counts as 0.
void Add(Lines& lines, int depth, const KIVUnicodeString& line) {
  lines.Append(std::string(std::max(0, depth), '\t').c_str() + line);
}

/// The lower half of the object's address. This is enough to distinguish the objects of a dump.
unsigned AddressOf(const KIVBaseUnknown_var& object) {
  // The cast keeps the low 32 bits, which fit the %-8x used by the dumps: 0x00007f1234567890
  // prints as 34567890.
  return static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(object.GetComponent()));
}

const char* ClassOf(const KIVBaseUnknown_var& object) {
  return object ? object->GetImpl()->IsA() : "Unknown??";
}

// The argument is converted to a feature on the way, so an object that is not one is named as a
// null feature would be.
KIVUnicodeString NameOf(const KIVBaseUnknown_var& object) {
  return KIVPrdTraceServices::PathAsSpecNameWithPrdContext(object);
}

KIVUnicodeString UpdateStateOf(KIVBaseUnknown* object) {
  KIVUnicodeString text;
  PrdDumpIsUptoDate(object, text);
  return text;
}

// The connector must not be null. Only a virtual connector with both a reference object and an
// associated connectable shows a name; the others show "None".
KIVUnicodeString TargetNameOf(const KIVIConnector_var& connector) {
  if (!connector->Answers<KIVIVirtualConnector>()) return "None";
  const KIVILinkableObject_var target = connector->GiveReferenceObject();
  return target && connector->GiveAssociatedConnectable() ? target->GetName(0) : "None";
}

void DumpConnector(const KIVIConnector_var& connector, Lines& lines, int depth) {
  const KIVUnicodeString state = UpdateStateOf(connector);
  Add(lines, depth,
      KIVFormatted("<Connector ( 0x%-8x ), name = %s, RefUnk = 0x%-8x , %s >", AddressOf(connector),
                   TargetNameOf(connector).ConvertToChar(),
                   AddressOf(connector->GiveAssociatedConnectable()), state.ConvertToChar()));
  // Written between the opening and closing lines, one level deeper, so that the links read as the
  // connector's content.
  PrdDumpInverseLinks(connector, lines, depth + 1);
  Add(lines, depth, "</Connector>");
}

// Pairs the number that selects the connectors in ListConnectors with the tags around them. The
// opening tag has no closing bracket because the count is added first, as in "<Connectors, count =
// 2 >".
struct ConnectorKind {
  int number;
  const char *opening, *closing;
};
constexpr ConnectorKind kVirtual{PrdVirtualConnectors, "< VirtualConnectors",
                                 "</VirtualConnectors>"};
constexpr ConnectorKind kStored{PrdRealConnectors, "<Connectors", "</Connectors>"};

int DumpConnectors(const KIVIPrdVConnectors_var& product, const ConnectorKind& kind, Lines& lines) {
  if (!product) return 0;
  Objects connectors;
  (void)product->ListConnectors(connectors, kind.number);
  // The count covers the whole list, but the loop skips elements that are not connectors, so fewer
  // entries may follow.
  lines.Append(KIVFormatted("%s, count = %d >", kind.opening, connectors.Size()));
  for (const KIVIConnector_var connector : connectors) {
    if (connector) DumpConnector(connector, lines, 1);
  }
  lines.Append(kind.closing);
  return 0;
}

/// Describes the links of a list, and deletes the list.
void DumpNewList(Objects* links, const char* kind, Lines& lines, int depth) {
  // Takes ownership before the dump, so the list is deleted on every way out. A null list is fine:
  // it is described as empty and there is nothing to delete.
  const std::unique_ptr<Objects> owner(links);
  PrdDumpLinks(links, kind, lines, depth);
}

}  // namespace

HRESULT KIVPrdDebugServices::ListAllInstances(const KIVIProduct_var& product, Objects*& instances) {
  KIVSpecIterator* walk = nullptr;
  const HRESULT result = KIVPrdServices::GetAllInstances(KIVISpecObject_var(product), walk);
  // The caller's pointer must be null or point to a list. A null one receives a new list that the
  // caller must delete, even when the search failed; an existing list is added to, not emptied.
  if (!instances) instances = new Objects;
  for (const KIVBaseUnknown_var& instance : TakeAll(walk)) instances->Append(instance);
  return result;
}

int KIVPrdDebugServices::SpecTag(const KIVISpecObject_var& feature) {
  // -1 marks a null feature.
  return feature ? KIVSpecObjServices::GetTag(feature) : -1;
}

int PrdDebugShowCallbacks(KIVBaseUnknown* object, Lines& lines) {
  if (!object) return 0;
  int count = 0;
  char** names = nullptr;
  HRESULT result = KIVSysGetSubscribedEvents(object, count, names);
  // The array of names and each name in it are separate allocations. This line takes over the
  // array, and the next takes over the strings, so neither may be freed by hand.
  const std::unique_ptr<char*[]> array(names);
  const std::vector<std::unique_ptr<char[]>> events(names, names + count);

  for (const auto& event : events) {
    lines.Append(KIVFormatted("Callback Event: name = %s ", event.get()));
    KIVListPtrKIVBaseUnknown subscribers;
    // Overwrites the earlier result, so the function returns the code of the last event's query,
    // or that of the first call when there are no events.
    result = KIVSysGetSubscribers(object, event.get(), subscribers);
    for (int i = 1; i <= subscribers.Size(); ++i) {
      Add(lines, 1,
          KIVFormatted("<Subscriber %d : ( 0x%-8x ), name = %s >", i, AddressOf(subscribers[i]),
                       NameOf(subscribers[i]).ConvertToChar()));
    }
  }
  return result;
}

int PrdDebugShowConnectors(KIVBaseUnknown* object, Lines& lines) {
  return DumpConnectors(object, kStored, lines);
}

int PrdDebugShowVirtualConnectors(KIVBaseUnknown* object, Lines& lines) {
  return DumpConnectors(object, kVirtual, lines);
}

int PrdDebugShowContextuality(KIVBaseUnknown* object, Lines& lines) {
  const KIVIContextualProduct_var product(object);
  // Contexts are numbered from 1. An object that is not a contextual product has a count of 0 and
  // adds no lines.
  for (int i = 1, count = product ? product->GetContextCount() : 0; i <= count; ++i) {
    // Declared inside the loop so that a context which can't be read shows as null and not as the
    // one before it. The same holds for `inputs` below.
    KIVIProduct_var context;
    (void)product->GetContext(i, context.Out());
    lines.Append(KIVFormatted("<Context %d : ( 0x%-8x ), name = %s >", i, AddressOf(context),
                              NameOf(context).ConvertToChar()));
    Objects* inputs = nullptr;
    (void)product->GetObjectsFromContext(i, inputs);
    // Deletes the list once it is described.
    DumpNewList(inputs, "PRDCTXINPUT", lines, 1);
    lines.Append("</Context>");
  }
  return 0;
}

HRESULT PrdDebugShowProviders(KIVBaseUnknown* object, int* count, ProviderInfo** providers) {
  // The order of the rows is the order of the result, since the interfaces are queried one after
  // another.
  static constexpr struct {
    const IID& iid;
    const char* name;
  } kInterfaces[] = {
      {IID_KIVIPrdCCPProvider, "KIVIPrdCCPProvider"},
      {IID_KIVIIconProvider, "KIVIIconProvider"},
      {IID_KIVI3DVisuProvider, "KIVI3DVisuProvider"},
      {IID_KIVINavigateProvider, "KIVINavigateProvider"},
      {IID_KIVICtxMenuProvider, "KIVICtxMenuProvider"},
      {IID_KIVIPrdDeleteProvider, "KIVIPrdDeleteProvider"},
      {IID_KIVIPrdPartNumberProvider, "KIVIPrdPartNumberProvider"},
      {IID_KIVIPrdSchematicInit, "KIVIPrdSchematicInit"},
      {IID_KIVIPrdTypeProvider, "KIVIPrdTypeProvider"},
      {IID_KIVITechnoObjProvider, "KIVITechnoObjProvider"},
      {IID_KIVIUpdateProvider, "KIVIUpdateProvider"},
  };
  // Checked before the outputs are reset to 0 and null, so after any later failure the caller
  // finds an empty result.
  if (!count || !providers) return E_INVALIDARG;
  *count = 0;
  *providers = nullptr;
  const KIVIProviders_var registry(PrdDocumentOf(object));
  // An object whose document keeps no providers gets the same error code as a bad argument.
  if (!registry) return E_INVALIDARG;

  std::vector<ProviderInfo> found;
  for (const auto& [iid, name] : kInterfaces) {
    // One interface can have several providers, and each gets its own entry under the same
    // interface name.
    for (KIVBaseUnknown* const provider : PrdProvidersOf(registry, iid)) {
      found.push_back({name, ClassOf(provider)});
    }
  }
  *count = static_cast<int>(found.size());
  *providers = new ProviderInfo[found.size()];
  // The array comes from new[], so the caller must release it with delete[]. This also holds when
  // nothing was found: the count is then 0, but the pointer is not null.
  std::copy(found.begin(), found.end(), *providers);
  return S_OK;
}

// The three kinds of links are independent: each block is written only if the object has the
// matching interface, so an object may show none or all of them.
int PrdDumpInverseLinks(const KIVBaseUnknown_var& object, Lines& lines, int depth) {
  if (const KIVIPrdInverseLink_var target = object) {
    // The count and the entries both come from this one list, so they agree.
    const Objects pointing = TakeList(target->GetInverseLinks());
    Add(lines, depth, KIVFormatted("< PrdInverseLinks, count = %d >", pointing.Size()));
    for (const KIVBaseUnknown_var& link : pointing) {
      Add(lines, depth + 1,
          KIVFormatted("<PrdInverseLink ( 0x%-8x ), type = %s , name = %s, depth = %d />",
                       AddressOf(link), ClassOf(link), NameOf(link).ConvertToChar(),
                       target->GetInverseLinkDepth(link)));
    }
    Add(lines, depth, "</PrdInverseLinks>");
  }
  if (const KIVISpecAttrAccess_var feature = object) {
    // No key is given, so the request is not limited to one attribute; PrdDumpPosition passes the
    // position's key instead.
    DumpNewList(feature->ListPointingObjects(nullptr), "SpecInverseLink", lines, depth);
  }
  if (const KIVIPrdTempoInverseLink_var awaited = object) {
    DumpNewList(awaited->GetTempoInverseLinks(), "TempoInverseLink", lines, depth);
  }
  return 0;
}

// Reads the list without deleting it; DumpNewList is the variant that does. A null list is written
// as an empty one with count 0.
int PrdDumpLinks(Objects* links, const char* kind, Lines& lines, int depth) {
  // The %s conversions below need a valid string.
  if (!kind) kind = "";
  const int count = links ? links->Size() : 0;
  // The second s makes the plural: kind "SpecInverseLink" with two links gives "<
  // SpecInverseLinks, count = 2 >".
  Add(lines, depth, KIVFormatted("< %ss, count = %d >", kind, count));
  for (int i = 1; i <= count; ++i) {
    const KIVBaseUnknown_var& link = (*links)[i];
    Add(lines, depth + 1,
        KIVFormatted("<%s ( 0x%-8x ), type = %s, name = %s />", kind, AddressOf(link),
                     ClassOf(link), NameOf(link).ConvertToChar()));
  }
  Add(lines, depth, KIVFormatted("</%ss>", kind));
  return 0;
}

int PrdDumpPosition(KIVBaseUnknown* object, Lines& lines, int depth) {
  if (!object) return 0;
  Add(lines, depth,
      KIVFormatted("Address ( 0x%-8x ), name = %s", AddressOf(object),
                   NameOf(object).ConvertToChar()));

  const KIVIProduct_var product(object);
  KIVISpecAttrAccess_var bag;
  KIVISpecAttrKey_var key;
  (void)KIVPrdModelServices::GetPositionAccess(product, bag, key);
  // The result of the lookup is ignored because `bag` tells whether the position attribute was
  // found. Without it the time stamps are left out, but the matrix below can still be written.
  if (bag) {
    Add(lines, depth, KIVFormatted("Adress = 0x%-8x", AddressOf(bag)));
    Add(lines, depth, KIVFormatted("Attr TS = %i", bag->GetAttrTimeStamp(key)));
    Add(lines, depth, KIVFormatted("Obj TS = %i", KIVISpecObject_var(bag)->GetObjectTimeStamp()));
    if (KIVISpecAttribute_var attribute;
        SUCCEEDED(KIVPrdModelServices::GetPositionAttr(product, attribute.Out()))) {
      Add(lines, depth, KIVFormatted("attr UpdateStamp = %i", attribute->GetStamp()));
    }
  }

  if (const KIVIMovable_var movable = object) {
    double c[KIVMathTransformation::kCoefficients];
    movable->GetPosition(nullptr).GetCoef(c);
    KIVUnicodeString line = "<Position ";
    // Takes three coefficients at a time, so their number must be a multiple of three or the last
    // group would read past the array.
    for (int i = 0; i < KIVMathTransformation::kCoefficients; i += 3) {
      line += KIVFormatted(" %.4f, %.4f, %.4f ", c[i], c[i + 1], c[i + 2]);
    }
    Add(lines, depth, line + " />");
  }
  // Asks only for the objects that point to the position attribute, so `key` must be the one found
  // together with `bag`.
  if (bag) DumpNewList(bag->ListPointingObjects(nullptr, key), "PositionInverseLink", lines, depth);
  return 0;
}

int PrdDumpPublication(const KIVIPrdPublication_var& publication, Lines& lines, int depth) {
  if (!publication) return 0;
  Add(lines, depth,
      KIVFormatted("<Publication ( 0x%-8x ), name = %s, %s >", AddressOf(publication),
                   publication->GetName().ConvertToChar(),
                   UpdateStateOf(publication).ConvertToChar()));
  PrdDumpInverseLinks(publication, lines, depth + 1);
  Add(lines, depth, "</Publication>");
  return 0;
}

int PrdDumpPublications(const KIVIPrdObjectPublisher_var& publisher, Lines& lines, int depth) {
  if (!publisher) return 0;
  // Created here for the publisher to fill, then handed to TakeList, which copes with its release.
  auto* listed = new KIVListValKIVUnicodeString;
  publisher->ListPublicationNames(listed);
  const KIVListValKIVUnicodeString names = TakeList(listed);

  Add(lines, depth, KIVFormatted("<Publications count = %d>", names.Size()));
  for (int i = 1; i <= names.Size(); ++i) {
    KIVISpecObject_var publication;
    // A separate variable keeps the loop counter out of the call, so the loop can't be disturbed
    // through that argument.
    int hint = i;
    publisher->GetPublication(names[i], publication.Out(), hint);
    // Writes nothing for a publication that wasn't found, so there may be fewer entries than the
    // count announces.
    PrdDumpPublication(publication, lines, depth + 1);
  }
  Add(lines, depth, "</Publications>");
  return 0;
}

int PrdDumpIsUptoDate(KIVBaseUnknown* object, KIVUnicodeString& text) {
  const KIVISpecObject_var feature(object);
  const KIVISpecUpdate_var update(object);
  // Returning here also covers a null object, which must not reach the Answers call below.
  if (!feature && !update) {
    text = "";
    return 0;
  }
  // The KIVISpecUpdate answer is used when the object is no feature or is a virtual connector. Any
  // other feature answers for itself, even if it has both interfaces.
  const bool isOwnAnswer = update && (!feature || object->Answers<KIVIVirtualConnector>());
  // The type matters: unsigned char selects the overload that prints TRUE or FALSE, while bool or
  // int would print a number.
  const unsigned char isUpToDate =
      isOwnAnswer ? update->IsUpToDate(nullptr) : feature->IsUpToDate();
  text = "IsUpToDate = " + KIVPrdTraceServices::StrConvertion(isUpToDate);
  return 0;
}

int PrdDumpUpdateStamp(KIVBaseUnknown* object, KIVUnicodeString& text) {
  // Leaves the caller's text as it was, whereas PrdDumpIsUptoDate empties it when it has no
  // answer.
  if (!object || object->Answers<KIVIVirtualConnector>()) return 0;
  const KIVISpecUpdate_var update(object);
  const KIVISpecObject_var feature(object);
  // The first number comes from KIVISpecUpdate and the second from the feature; 0 also stands for
  // an interface that the object lacks.
  text = KIVFormatted("Update Stamp %d, %d ", update ? update->GetUpdateStamp() : 0,
                      feature ? feature->GetUpdateStamp() : 0);
  return 0;
}
