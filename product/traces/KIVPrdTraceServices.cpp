/*
 * Turns values, features, products, documents and lists into short texts for traces. Single-object
 * functions test for null first and answer with a marker text, so a caller can print the result
 * without checking it. Path functions hand a single-name function to PrdNamePath, and most list
 * functions run one of the single-object functions over every element through ConvertEach. The
 * connector functions instead build up a text passed by the caller, calling one another from
 * product to connector to technological link. No state is kept between calls.
 */
#include "product/traces/KIVPrdTraceServices.h"

#include <cstdint>
#include <string>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVTime.h"
#include "platform/techno/KIVISpecAttrTechno.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdNamePath.h"
#include "product/model/PrdRoots.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

using Texts = KIVListValKIVUnicodeString;

// Stands for a value out of range or a call that gave no usable answer, while kNullText stands for
// a null object. Keeping them apart tells the reader of a trace which of the two happened.
constexpr char kErrorText[] = "!!! INTERNAL ERROR !!!";
constexpr char kNullText[] = "##_NULL_POINTER_##";

// The value is the index into the list, so the names must stand in the order of the enumerators,
// starting at 0 and without gaps. With the three repMode names, 2 gives "RM_DESIGN", while 3 and
// -1 both give the error text.
KIVUnicodeString NameAt(int value, std::initializer_list<const char*> names) {
  return value >= 0 && value < int(names.size()) ? names.begin()[value] : kErrorText;
}

// Calls the conversion once for each element, in list order, and appends one text each time.
// Prefix depends on this to number its texts.
template <class List, class Conversion>
Texts ConvertEach(const List& objects, Conversion convert) {
  Texts texts;
  for (const auto& object : objects) texts.Append(convert(object));
  return texts;
}

// Adds nothing when the feature lacks one of the two interfaces, has no such attribute, or gives
// no path for it.
void AppendTechnoLink(const KIVISpecObject_var& feature, const char* attribute,
                      KIVUnicodeString& text) {
  const KIVISpecAttrAccess_var values(feature);
  const KIVISpecAttrTechno_var paths(feature);
  // Testing both interfaces here lets the next condition check the key alone: a key that is not
  // null implies that `paths` is set too.
  KIVISpecAttrKey* const key = values && paths ? values->GetAttrKey(attribute) : nullptr;
  if (KIVUnicodeString path; key && SUCCEEDED(paths->GetPath(key, path))) {
    text += " pointing on : " + path + "\n";
  }
}

// The by-value parameter makes the caller's feature convert to the context input interface; a
// feature without it arrives here as null and gets its own message.
KIVUnicodeString ContextText(KIVIPrdContextInput_var input) {
  if (!input) return "##unable to QI on KIVIPrdContextInput##";
  KIVIProduct_var context;
  if (const HRESULT result = input->GetContext(context.Out()); FAILED(result)) {
    return "KIVIPrdContextInput::GetContext returns " +
           KIVPrdTraceServices::StrConvertionAsHRESULT(result) + " ";
  }
  if (!context) return kNullText;
  KIVUnicodeString path;
  PrdGiveCtxInputPath(input, path);
  // The brackets are unbalanced on purpose, because PathAsSpecNameWithPrdContext opens the first
  // and closes the last. Context A\B with path p gives "A\B] - Path=[p" here and "{Contexte=[A\B]
  // - Path=[p]}" there.
  return KIVPrdTraceServices::PathAsSpecName(context) + "] - Path=[" + path;
}

}  // namespace

// Values

KIVUnicodeString KIVPrdTraceServices::StrConvertion(const KIVTime& time) {
  // An invalid time still prints its date, with the remark added after it.
  return time.ConvertToString("%Y/%m/%d %H:%M:%S") +
         (time.GetStatus() ? "" : "(invalid KIVTime object)");
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(KIVFlavorParam flavor) {
  // Tested by name because NameAt can only cover a run of values that starts at 0.
  if (flavor == DONT_SOLVE) return "DONT_SOLVE";
  return NameAt(flavor,
                {"ANYWHERE", "LINK_PRIORITY", "IN_SESSION", "DEFAULT_PRIORITY", "DONT_BIND"});
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(repMode mode) {
  return NameAt(mode, {"RM_DEFAULT", "RM_VISUALIZATION", "RM_DESIGN"});
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(workMode mode) {
  return NameAt(mode, {"WM_DEFAULT", "WM_VISUALIZATION", "WM_DESIGN"});
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(PrdShapeStatus status) {
  return NameAt(status, {"Unset", "Inactive", "Active"});
}

// Serves flags held as unsigned char, where any value but 0 is true. A C++ bool does not come
// here: it promotes to int and prints as "1" or "0".
KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned char flag) {
  return flag ? "TRUE" : "FALSE";
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(int number) {
  return std::to_string(number).c_str();
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned int number) {
  return std::to_string(number).c_str();
}

// A plain long matches none of the integer overloads exactly and would make the call ambiguous, so
// a caller must cast it first, as StrConvertionAsHRESULT does.
KIVUnicodeString KIVPrdTraceServices::StrConvertion(long long number) {
  return std::to_string(number).c_str();
}

KIVUnicodeString KIVPrdTraceServices::StrConvertion(unsigned long long number) {
  return std::to_string(number).c_str();
}

KIVUnicodeString KIVPrdTraceServices::StrConvertionAsHRESULT(long code) {
  static constexpr struct {
    HRESULT code;
    const char* name;
  } kNames[] = {{S_OK, "S_OK"},
                {S_FALSE, "S_FALSE"},
                {E_FAIL, "E_FAIL"},
                {E_INVALIDARG, "E_INVALIDARG"},
                {E_NOTIMPL, "E_NOTIMPL"},
                {E_NOINTERFACE, "E_NOINTERFACE"},
                {E_UNEXPECTED, "E_UNEXPECTED"}};
  // Both sides are compared as int because long may have 64 bits. E_FAIL is 0x80004005 and may
  // arrive as a positive long or sign-extended to a negative one; the cast makes the two equal.
  const int number = static_cast<int>(code);
  for (const auto& known : kNames) {
    if (static_cast<int>(known.code) == number) return known.name;
  }
  // A code outside the table keeps its number, in signed decimal: 5 gives "!!! INTERNAL ERROR !!!
  // (5)".
  return KIVUnicodeString(kErrorText) + " (" + StrConvertion(number) + ")";
}

KIVUnicodeString KIVPrdTraceServices::StrConvertionAsPtrAdress(const void* pointer) {
  // The %j length modifier requires a uintmax_t argument, whatever the size of a pointer is.
  return KIVFormatted("0x%jx", std::uintmax_t{reinterpret_cast<std::uintptr_t>(pointer)});
}

// Flags run from 0 to 4 in the order of the list, so 3 gives "R4 Reference or R2/R3 StartUp" and 5
// gives the error text.
KIVUnicodeString KIVPrdTraceServices::StrConvertionAsRefFlag(int flag) {
  return NameAt(flag, {"R4 instance", "Not initialized, unloaded or broken        ",
                       "R2/R3 instance (its reference is a startup)",
                       "R4 Reference or R2/R3 StartUp", "Catalog StartUp"});
}

// Objects

KIVUnicodeString KIVPrdTraceServices::ProdAsInstanceName(const KIVIProduct_var& product) {
  if (!product) return kNullText;
  KIVUnicodeString name;
  return SUCCEEDED(product->GetPrdInstanceName(name)) ? name : kErrorText;
}

// Joins with a backslash; the update dumps build their own paths from the same names with a slash.
KIVUnicodeString KIVPrdTraceServices::PathAsProdInstanceName(const KIVIProduct_var& product) {
  return PrdNamePath(product, "\\", ProdAsInstanceName);
}

KIVUnicodeString KIVPrdTraceServices::SpecAsName(const KIVISpecObject_var& feature) {
  return feature ? feature->GetName() : kNullText;
}

KIVUnicodeString KIVPrdTraceServices::PathAsSpecName(const KIVISpecObject_var& feature) {
  return PrdNamePath(feature, "\\", SpecAsName);
}

KIVUnicodeString KIVPrdTraceServices::SpecAsAlias(const KIVISpecObject_var& feature) {
  if (!feature) return kNullText;
  const KIVIAlias_var alias(feature);
  // Without the alias interface the plain name is used, marked so that it can't be mistaken for an
  // alias.
  return alias ? alias->GetAlias() : "(Alias unavailable) " + feature->GetName();
}

KIVUnicodeString KIVPrdTraceServices::PathAsSpecAlias(const KIVISpecObject_var& feature) {
  return PrdNamePath(feature, "\\", SpecAsAlias);
}

KIVUnicodeString KIVPrdTraceServices::PathAsSpecNameWithPrdContext(
    const KIVISpecObject_var& feature) {
  // A null feature gets only the path text, since it has no context to describe.
  const KIVUnicodeString path = PathAsSpecName(feature);
  return feature ? path + " {Contexte=[" + ContextText(feature) + "]}" : path;
}

KIVUnicodeString KIVPrdTraceServices::SpecAsDocDisplayName(const KIVISpecObject_var& feature) {
  if (!feature) return kNullText;
  const KIVILinkableObject_var linkable(feature);
  return linkable ? LinkableAsDocDisplayName(linkable) : kErrorText;
}

KIVUnicodeString KIVPrdTraceServices::DocIdAsDocDisplayName(const KIVIDocId_var& id) {
  return id ? id->GetDisplayName() : kNullText;
}

// A missing document and a document without an identifier both end as the null text here, whereas
// LinkableAsDocDisplayName reports either as an error.
KIVUnicodeString KIVPrdTraceServices::DocAsDocDisplayName(KIVDocument* document) {
  return document ? DocIdAsDocDisplayName(document->GetDocId()) : kNullText;
}

KIVUnicodeString KIVPrdTraceServices::LinkableAsDocDisplayName(
    const KIVILinkableObject_var& object) {
  if (!object) return kNullText;
  const KIVDocument* const document = object->GetDocument();
  const KIVIDocId_var id = document ? document->GetDocId() : nullptr;
  return id ? id->GetDisplayName() : kErrorText;
}

// Unlike the other functions, a null argument is logged and gives an empty text instead of a
// marker.
KIVUnicodeString KIVPrdTraceServices::NameServerAsDump(const KIVINameServer_var& server) {
  if (!server) {
    KIVSysLogAbend("NameServerAsDump called with a NULL argument");
    return {};
  }
  KIVListPtrKIVIAlias aliases;
  // A failed dump is noted at the front, and whatever aliases were filled in still follow.
  KIVUnicodeString text = FAILED(server->Dump(aliases)) ? "(NameServer->Dump has failed) " : "";
  for (KIVIAlias* alias : aliases) text += alias->GetAlias() + "  ";
  return text;
}

// Lists

Texts KIVPrdTraceServices::AllInstancesAsInstanceName(const KIVIProduct_var& product) {
  if (!product) return {kNullText};
  // The search starts from the reference, so the argument may be any instance of it.
  const KIVISpecObject_var reference = product->GetReferenceProduct();
  KIVSpecIterator* walk = nullptr;
  // A success code alone is not enough: the iterator is also tested, because TakeAll needs one to
  // read.
  if (!reference || FAILED(KIVPrdServices::GetAllInstances(reference, walk)) || !walk) {
    return {kErrorText};
  }
  return ConvertEach(TakeAll(walk), [](const KIVIProduct_var& instance) -> KIVUnicodeString {
    // An element that is not a product still yields a text, so the result has as many entries as
    // the walk has objects.
    if (!instance) return kErrorText;
    const KIVDocument* const document = PrdDocumentOf(instance);
    // Instances held in a clipboard document are listed with the others, and the suffix tells them
    // apart.
    const bool isOnClipboard = document && document->IsAKindOf("KIVSpecClip");
    return PathAsProdInstanceName(instance) + (isOnClipboard ? " (ClipBoard)" : "");
  });
}

// Each element is converted to the interface that the text function takes. One that lacks it
// arrives as null, so it becomes a marker text and keeps its place in the list.
Texts KIVPrdTraceServices::ListAsDocIdsDisplayName(const KIVListValKIVBaseUnknown_var& objects) {
  return ConvertEach(objects, DocIdAsDocDisplayName);
}

Texts KIVPrdTraceServices::ListAsSpecsAlias(const KIVListValKIVBaseUnknown_var& objects) {
  return ConvertEach(objects, SpecAsAlias);
}

Texts KIVPrdTraceServices::ListAsSpecsAliasPath(const KIVListValKIVBaseUnknown_var& objects) {
  return ConvertEach(objects, PathAsSpecAlias);
}

Texts KIVPrdTraceServices::ListAsSpecsDocDisplayName(const KIVListValKIVBaseUnknown_var& objects) {
  return ConvertEach(objects, SpecAsDocDisplayName);
}

Texts KIVPrdTraceServices::ListAsSpecsAliasPath(const KIVListValKIVISpecObject_var& features) {
  return ConvertEach(features, PathAsSpecAlias);
}

// Unlike the list overloads, this one leaves out entries that are not features, so the result may
// be shorter than the table.
Texts KIVPrdTraceServices::ListAsSpecsAliasPath(KIVSysSimpleHashTable& objects) {
  Texts texts;
  for (void* object : objects) {
    // The table holds untyped pointers. The cast is right only if they were stored as
    // KIVBaseUnknown pointers; another base class could have a different address.
    const KIVISpecObject_var feature(static_cast<KIVBaseUnknown*>(object));
    if (feature) texts.Append(PathAsSpecAlias(feature));
  }
  return texts;
}

Texts KIVPrdTraceServices::Prefix(const Texts& texts, const KIVUnicodeString& prefix,
                                  bool numbered) {
  // Incremented before use, so numbering starts at 1. Prefix "Spec" with texts a and b gives
  // "Spec[1]=a" and "Spec[2]=b", or "Speca" and "Specb" when not numbered.
  int position = 0;
  return ConvertEach(texts, [&](const KIVUnicodeString& text) {
    return numbered ? prefix + "[" + StrConvertion(++position) + "]=" + text : prefix + text;
  });
}

// Connectors

void KIVPrdTraceServices::DumpCtorAttribute(const KIVIProduct_var& product,
                                            KIVUnicodeString& text) {
  const KIVISpecAttrAccess_var values(product);
  if (!values) return;
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_Connectors;
  // The attribute's list counts from 1, so the last index equals the count. An entry without an
  // object still gets its heading line.
  for (int i = 1, count = values->GetListSize(key); i <= count; ++i) {
    text += "Connector number " + StrConvertion(i) + " \n";
    if (const KIVISpecObject_var connector = values->GetSpecObject(key, i)) {
      DumpCtorObject(connector, text);
    }
  }
}

void KIVPrdTraceServices::DumpCtorObject(KIVISpecObject* connector, KIVUnicodeString& text) {
  // A null connector is not dereferenced; its reference simply counts as null too.
  const KIVISpecObject_var reference = connector ? connector->GetReference() : nullptr;
  text += PathAsSpecName(connector);
  // The link text ends with a line break when there is one, so the words about the reference then
  // start on a new line; otherwise they continue the connector's line.
  DumpCtorTechnoLinkAttr(connector, text);
  text += " which has for reference: " + PathAsSpecName(reference) + "\n";
  DumpCtorTechnoLinkAttr(reference, text);
}

void KIVPrdTraceServices::DumpCtorTechnoLinkAttr(KIVISpecObject* feature, KIVUnicodeString& text) {
  AppendTechnoLink(feature, "_TechnoLinkAttr", text);
}

void KIVPrdTraceServices::DumpPrdLinkTechnoLink(KIVISpecObject* feature, KIVUnicodeString& text) {
  AppendTechnoLink(feature, "_TechnoPath", text);
}

void KIVPrdTraceServices::DumpSpecConnectors(KIVBaseUnknown* object, KIVUnicodeString& text) {
  const KIVIProduct_var product(object);
  // Assignment drops the caller's earlier text, while the calls below only append to it.
  text = PathAsProdInstanceName(product) + " \n";
  if (!product) return;
  text += "+++++++++ Reference Connectors +++++++++++++++++\n";
  DumpCtorAttribute(product->GetReferenceProduct(), text);
  text += "+++++++++ Instance+ Reference Connectors +++++++++++++++++\n";
  DumpCtorAttribute(product, text);
}
