/*
 * Turns bytes from data management into an open document, and gives the texts for status and UUId
 * kinds. The bytes are either content, written to a file when it differs from what is there, or
 * the path of a file, which may be renamed first. Both ways end in Open with the type given to the
 * constructor, and both refuse to change the content under an open document.
 */
#include "product/documents/KIVPSLoqBlobData.h"

#include <filesystem>
#include <iterator>

#include "platform/document/KIVDocumentServices.h"
#include "platform/system/KIVFiles.h"

namespace {

/// Data management hands parts over under the first of these endings.
constexpr char kHandedEnding[] = "-.kivproduct";
constexpr char kPartEnding[] = "-.KIVPart";

/// Whether the file belongs to an open document. Such a file is not replaced: the document would go
/// on showing its old content, and save it.
bool IsOpen(const KIVUnicodeString& path) {
  return KIVDocumentServices::GetDocumentInSession(path) != nullptr;
}

}  // namespace

KIVPSLoqBlobData::KIVPSLoqBlobData(const void* bytes, int size, const KIVUnicodeString& type)
    : m_type(type) {
  // A negative size must not reach assign, which would take it as a huge length.
  if (bytes && size > 0) m_bytes.assign(static_cast<const char*>(bytes), size);
}

KIVDocument* KIVPSLoqBlobData::BuildDocument(KIVUnicodeString& name, int mode) {
  // In mode 0 the type becomes part of the file name, where a separator would lead to another
  // directory.
  if (m_type.View().find_first_of(u"/\\") != std::u16string_view::npos) return nullptr;
  if (mode == 0) {
    // The name "bolt" and the type "KIVPart" give "bolt.KIVPart"; `name` itself stays as it was.
    const KIVUnicodeString path = name + "." + m_type;
    const std::filesystem::path file = KIVToPath(path);
    // A file that already has this content is not written, so its document can be opened again
    // even while it is in the session.
    if (KIVReadFile(file) != m_bytes) {
      if (IsOpen(path) || FAILED(KIVWriteFile(file, m_bytes))) return nullptr;
    }
    return Open(path);
  }

  const KIVUnicodeString handed{std::string_view(m_bytes)};
  // Set before the checks below, so `name` is filled even when the result is null.
  name = handed;
  if (handed.SearchSubString(kHandedEnding) > 0) {
    name.ReplaceSubString(kHandedEnding, kPartEnding);
    const std::filesystem::path file = KIVToPath(handed), part = KIVToPath(name);
    const bool isOpen = IsOpen(name);
    // If the open part has the same content, the handed file is superfluous and is just removed.
    // If not, both files stay as they are.
    if (isOpen && KIVReadFile(file) != KIVReadFile(part)) return nullptr;
    std::error_code error;
    isOpen ? (void)std::filesystem::remove(file, error)
           : std::filesystem::rename(file, part, error);
    if (error) return nullptr;  // an older file of the new name must not be opened instead
  }
  return Open(name);
}

KIVDocument* KIVPSLoqBlobData::Open(const KIVUnicodeString& path) const {
  KIVDocument* document = nullptr;
  return SUCCEEDED(KIVDocumentServices::Open(path, document, m_type.ConvertToChar())) ? document
                                                                                      : nullptr;
}

KIVUnicodeString PrintStatus(KIVPSLoqStatus status) {
  // Indexed by the status value, from 0 to 11, so the order must follow the enumeration.
  static constexpr const char* kTexts[] = {"Status: Initial State of LOQ/Q9 Object.",
                                           "Status: New LOQ/Q9 Object created by Q9.",
                                           "Status: LOQ/Q9 Object modified by LOQ.",
                                           "Status: LOQ/Q9 Object modified by Q9.",
                                           "Status: LOQ/Q9 Object deleted by Q9.",
                                           "Status: LOQ/Q9 Object deleted by LOQ.",
                                           "Status: LOQ/Q9 Object ready to commit.",
                                           "Status: LOQ/Q9 Object instance position modified.",
                                           "Status: LOQ/Q9 Object instance Id modified",
                                           "Status: LOQ/Q9 Object Corresponding to a new AR",
                                           "Status: LOQ/Q9 Object Corresponding to an existing AR",
                                           "Status: LOQ/Q9 Object no more used"};
  // A negative value becomes a huge index, so the one comparison below catches both ends.
  const auto index = static_cast<std::size_t>(status);
  return index < std::size(kTexts) ? kTexts[index] : "";
}

KIVUnicodeString PrintUUIdKind(KIVUUIdKind kind) {
  return kind == 1 ? "LOQ UUId" : kind == 2 ? "Q9 UUId " : "";
}
