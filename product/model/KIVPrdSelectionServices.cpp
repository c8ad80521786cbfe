#include "product/model/KIVPrdSelectionServices.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/model/PrdLists.h"

namespace {

constexpr int kMostFileTypes = 1000;  // Of one catalog.

struct FileType {
  KIVUnicodeString method;  ///< Empty: for the extractor alone, not offered to the user.
  KIVUnicodeString description;
  KIVUnicodeString extension;
  KIVString extractor;  ///< The late type of the extractor.
  bool isExposed = false;
};

using Column = KIVUnicodeString FileType::*;

/// The entries of an extractor's catalog that apply to this system. Their "Version" has no effect.
std::vector<FileType> ReadCatalog(const KIVString& extractor) {
  const char* const catalog = extractor.c_str();
  KIVUnicodeString text;
  int count = 0;
  if (KIVRscCatalog::GetResource(catalog, "ExtensionCount", text)) text.ConvertToNum(&count);

  std::vector<FileType> types;
  for (int entry = 0; entry < std::min(count, kMostFileTypes); ++entry) {
    const std::string number = std::to_string(entry + 1);
    const auto read = [&](const char* suffix, KIVUnicodeString& value) {
      return KIVRscCatalog::GetResource(catalog, (number + suffix).c_str(), value) != 0;
    };
    FileType type;
    if (!read(".Extension", type.extension) || (read(".OS", text) && text == "UNIX")) continue;
    read(".Method", type.method);
    type.description = KIVMsgCatalog::BuildMessage(catalog, number.c_str());
    type.extractor = extractor;
    type.isExposed = read(".Exposed", text);
    types.push_back(std::move(type));
  }
  return types;
}

/// With a setting of the site, JT files are read by the extractor of a partner.
void RedirectToPartner(FileType& type, const KIVListValKIVString& extractors) {
  const char* const wish = KIVGetEnv("NONYOLP_VOQ_JT_PARTNER");
  if (!wish || std::string_view(wish) != "1") return;
  if (type.method != "JT Files" || type.extension != "jt" || !extractors.Locate("jtfile")) return;
  type.extractor = "jtfile";
  std::printf("\n*** NONYOLP_VOQ_JT_PARTNER enabled execution ***\n");
}

/// The file types of all extractors. When two extractors offer the same method, the first by name
/// is used.
class KIVPrdFileSelectionTypes {
 public:
  KIVPrdFileSelectionTypes() {
    const KIVListValKIVString extractors =
        KIVMetaClass::ListOfSupportedClass("KIVIProductFileSelection");
    for (const KIVString& extractor : extractors) {
      const KIVListValKIVUnicodeString takenMethods = List(&FileType::method, false);
      for (FileType& type : ReadCatalog(extractor)) {
        if (type.method.IsEmpty() || takenMethods.Locate(type.method)) continue;
        const FileType* const namesake = Find(&FileType::description, type.description);
        if (namesake && namesake->extension == type.extension) continue;
        RedirectToPartner(type, extractors);
        m_types.push_back(std::move(type));
      }
    }
  }

  const std::vector<FileType>& All() const { return m_types; }

  KIVListValKIVUnicodeString List(Column column, bool exposedOnly) const {
    KIVListValKIVUnicodeString values;
    for (const FileType& type : m_types) {
      if (type.isExposed || !exposedOnly) values.Append(type.*column);
    }
    return values;
  }

  /// The first file type that has this value in the column; null when there is none.
  const FileType* Find(Column column, const KIVUnicodeString& value) const {
    const auto found = std::find_if(m_types.begin(), m_types.end(),
                                    [&](const FileType& type) { return type.*column == value; });
    return found == m_types.end() ? nullptr : &*found;
  }

  /// The extractor that reads files of this type, made at first use and kept.
  KIVIProductFileSelection_var ExtractorOf(const FileType& type) {
    KIVIProductFileSelection_var& extractor = m_extractors[type.extractor];
    if (!extractor) extractor = KIVNew<KIVObject>(type.extractor.c_str());
    return extractor;
  }

 private:
  std::vector<FileType> m_types;
  std::unordered_map<KIVString, KIVIProductFileSelection_var> m_extractors;
};

KIVPrdFileSelectionTypes& Types() { return KIVSessionState<KIVPrdFileSelectionTypes>(); }

HRESULT AppendColumn(Column column, bool exposedOnly, KIVListValKIVUnicodeString*& list) {
  PrdListAt(list).Append(Types().List(column, exposedOnly));
  return S_OK;
}

}  // namespace

HRESULT KIVPrdSelectionServices::GetAllMethods(KIVListValKIVUnicodeString*& methods) {
  return AppendColumn(&FileType::method, /*exposedOnly=*/false, methods);
}

HRESULT KIVPrdSelectionServices::GetAllDescriptions(KIVListValKIVUnicodeString*& descriptions) {
  return AppendColumn(&FileType::description, /*exposedOnly=*/false, descriptions);
}

HRESULT KIVPrdSelectionServices::GetPathExtensions(KIVListValKIVUnicodeString*& extensions) {
  return AppendColumn(&FileType::extension, /*exposedOnly=*/false, extensions);
}

HRESULT KIVPrdSelectionServices::GetAllDescriptionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*& descriptions) {
  return AppendColumn(&FileType::description, /*exposedOnly=*/true, descriptions);
}

HRESULT KIVPrdSelectionServices::GetPathExtensionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*& extensions) {
  return AppendColumn(&FileType::extension, /*exposedOnly=*/true, extensions);
}

HRESULT KIVPrdSelectionServices::GetMethod(const KIVUnicodeString& description,
                                           const KIVUnicodeString& extension,
                                           KIVUnicodeString& method) {
  for (const FileType& type : Types().All()) {
    if (type.description != description || type.extension != extension) continue;
    method = type.method;
    return S_OK;
  }
  return E_FAIL;
}

HRESULT KIVPrdSelectionServices::GetExtractor(const KIVUnicodeString& methodOrExtension,
                                              KIVIProductFileSelection*& extractor) {
  extractor = nullptr;
  const FileType* type = Types().Find(&FileType::method, methodOrExtension);
  if (!type) type = Types().Find(&FileType::extension, methodOrExtension);
  if (!type) return E_FAIL;
  extractor = Types().ExtractorOf(*type).Detach();
  return extractor ? S_OK : E_NOINTERFACE;
}

HRESULT KIVPrdSelectionServices::InitTypesList(const KIVString& catalog,
                                               KIVListValKIVUnicodeString*& extensions) {
  extensions = new KIVListValKIVUnicodeString;
  for (const FileType& type : ReadCatalog(catalog)) extensions->Append(type.extension);
  return S_OK;
}
