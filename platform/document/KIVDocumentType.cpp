/*
 * Ties late types of documents to the way this library treats them. The types are first declared
 * with their base, and a table then gives each its content and root container. Resolve turns a
 * caller's type or a path's suffix into a type name; Find takes such a name and gives the row that
 * applies.
 */
#include "platform/document/KIVDocumentType.h"

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVMetaClass.h"

KIV_LATE_TYPE("KIVProduct", "KIVDocument")
KIV_LATE_TYPE("KIVPart", "KIVDocument")
KIV_LATE_TYPE("KIVShape", "KIVDocument")
KIV_LATE_TYPE("KIVProcess", "KIVDocument")
KIV_LATE_TYPE("model", "KIVDocument")
KIV_LATE_TYPE("cgr", "KIVDocument")
KIV_LATE_TYPE("wrl", "KIVDocument")
KIV_LATE_TYPE("WUMBModel", "KIVDocument")
KIV_LATE_TYPE("KIVSpecClip", "KIVDocument")

KIV_LATE_TYPE("KIVProdCont", "KIVFeatCont")
KIV_LATE_TYPE("KIVShapeCont", "KIVFeatCont")
KIV_LATE_TYPE("KIVProcessCont", "KIVFeatCont")

namespace {

using Content = KIVDocumentType::Content;

// Find takes the first row that fits, so "KIVDocument" must stay last: the types above it are
// kinds of it too, and would otherwise be treated as Features.
constexpr KIVDocumentType kTypes[] = {
    {"KIVProduct", Content::Product, "KIVProdCont"},
    {"KIVPart", Content::Product, "KIVProdCont"},
    {"KIVShape", Content::Features, "KIVShapeCont"},
    {"KIVProcess", Content::Features, "KIVProcessCont"},
    {"model", Content::Foreign, nullptr},
    {"cgr", Content::Foreign, nullptr},
    {"wrl", Content::Foreign, nullptr},
    {"WUMBModel", Content::Foreign, nullptr},
    {"KIVSpecClip", Content::Clipboard, nullptr},
    {"KIVDocument", Content::Features, "KIVFeatCont"},  // whatever else an application declares
};

}  // namespace

const KIVDocumentType* KIVDocumentType::Find(const char* lateType) {
  const KIVMetaClass* const meta = KIVMetaClass::Find(lateType);
  if (!meta || meta->GetKind() != KIVLateTypeOnly) return nullptr;
  for (const KIVDocumentType& type : kTypes) {
    if (meta->IsAKindOf(KIVMetaClass::Find(type.name))) return &type;
  }
  return nullptr;
}

KIVString KIVDocumentType::Resolve(const char* type, const KIVUnicodeString& path) {
  // A given type wins over the suffix: "Part" with "/a/b.cgr" gives "KIVPart".
  if (type && *type) {
    const KIVString name = type;
    return name == "Product" || name == "Part" ? "KIV" + name : name;
  }
  const std::string_view text = path.ToUtf8();
  const std::size_t dot = text.find_last_of("./\\");
  // In "/a.b/c" the last separator found is the slash, so the folder's dot does not count and the
  // result is empty.
  if (dot == text.npos || text[dot] != '.') return {};
  const KIVUnicodeString suffix(text.substr(dot + 1));
  for (const KIVDocumentType& known : kTypes) {
    // Nonzero means a match here; the table's spelling is returned, not the path's.
    if (suffix.Compare(known.name) != 0) return known.name;
  }
  return suffix.ConvertToChar();
}
