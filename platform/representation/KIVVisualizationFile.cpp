#include "platform/representation/KIVVisualizationFile.h"

#include <bit>
#include <charconv>
#include <cstdint>
#include <fstream>
#include <memory>
#include <string>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVIUnload.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVShapeLinks.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVScopeEnd.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVRep.h"

namespace fs = std::filesystem;

namespace {

using Head = KIVVisualizationFile::Head;
using Source = KIVVisualizationFile::Source;

constexpr std::string_view Signature = "KIVcgr3\n", SignatureWithoutSums = "KIVcgr2\n",
                           SignatureWithoutHead = "KIVcgr1\n";
constexpr std::size_t WordSize = 4;

void AppendWord(std::string& bytes, std::uint32_t word) {
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(word >> shift);
}

/// Cuts the first four bytes off `bytes` and returns them as a number; 0 when there are fewer.
std::uint32_t TakeWord(std::string_view& bytes) {
  if (bytes.size() < WordSize) return 0;
  std::uint32_t word = 0;
  for (int i = WordSize; i-- > 0;) word = word << 8 | static_cast<unsigned char>(bytes[i]);
  bytes.remove_prefix(WordSize);
  return word;
}

template <class Number>
Number TakeNumber(std::string_view& text) {
  Number number = 0;
  const char* const end = std::from_chars(text.data(), text.data() + text.size(), number).ptr;
  text.remove_prefix(std::min<std::size_t>(end - text.data() + 1, text.size()));
  return number;
}

// The head of a visualization file. It names the other documents whose shapes the file holds by
// their paths from the file's folder, so that all can be moved together.

constexpr std::string_view From = "From", Other = "Other", Former = "Former",
                           PartNumber = "PartNumber", Look = "Look";

std::string EncodeHead(const Head& head, const fs::path& folder) {
  std::string bytes;
  const auto put = [&](std::string_view name, std::string_view value) {
    ((bytes += name) += '\0') += value;
    bytes += '\0';
  };
  for (const Source& source : head.sources) {
    const fs::path path = KIVToPath(source.path), near = path.lexically_relative(folder);
    put(From, std::to_string(source.stamp.GetTimeInSeconds()) + ' ' +
                  (near.empty() ? path : near).string());
  }
  for (const KIVListValKIVUnicodeString& names : head.others) {
    for (int i = 1; i <= names.Size(); ++i) put(i == 1 ? Other : Former, names[i].ToUtf8());
  }
  if (!head.partNumber.IsEmpty()) put(PartNumber, head.partNumber.ToUtf8());
  std::string look;
  for (int type = 0; type < KIVVisAll; ++type) {
    if (unsigned value = 0; SUCCEEDED(head.look.GetValue(KIVVisPropertyType{type}, value))) {
      look += std::to_string(type) + ' ' + std::to_string(value) + ' ';
    }
  }
  if (!look.empty()) put(Look, look);
  return bytes;
}

Head DecodeHead(std::string_view bytes, const fs::path& folder) {
  const auto take = [&] {
    const std::string_view text = bytes.substr(0, bytes.find('\0'));
    bytes.remove_prefix(std::min(text.size() + 1, bytes.size()));
    return text;
  };
  Head head;
  while (!bytes.empty()) {
    const std::string_view name = take();
    std::string_view value = take();
    if (name == From) {
      const KIVTime stamp(TakeNumber<long long>(value));
      head.sources.push_back({KIVFromPath((folder / value).lexically_normal()), stamp});
    } else if (name == Other) {
      head.others.push_back({KIVUnicodeString(value)});
    } else if (name == Former && !head.others.empty()) {
      head.others.back().Append(KIVUnicodeString(value));
    } else if (name == PartNumber) {
      head.partNumber = KIVUnicodeString(value);
    } else if (name == Look) {
      while (!value.empty()) {
        const KIVVisPropertyType type{TakeNumber<int>(value)};
        head.look.SetValue(type, TakeNumber<unsigned>(value));
      }
    }
  }
  return head;
}

/// A checksum: FNV-1a over words instead of bytes, so that it keeps up with the disk. The last word
/// is filled up with zeros.
std::uint32_t SumOf(std::string_view bytes) {
  std::uint64_t sum = 0xCBF29CE484222325;
  const auto add = [&sum](std::string_view& rest) { sum = (sum ^ TakeWord(rest)) * 0x100000001B3; };
  while (bytes.size() >= WordSize) add(bytes);
  std::string last(bytes);
  last.resize(WordSize);
  add(bytes = last);
  return static_cast<std::uint32_t>(sum ^ sum >> 32);
}

/// What the first bytes of a file tell.
struct Start {
  bool hasHead = true;
  bool hasSums = true;
  std::uint32_t ofHead = 0, ofTriangles = 0;
  std::size_t length = 0;  ///< Of the head, which follows.

  static constexpr std::size_t MostBytes = Signature.size() + 3 * WordSize;
};

/// Cuts off what stands before the head of a visualization file (signature, sums and the length of
/// the head), and returns it; nothing for the bytes of another kind of file.
std::optional<Start> TakeStart(std::string_view& bytes) {
  Start start;
  start.hasSums = bytes.starts_with(Signature);
  start.hasHead = start.hasSums || bytes.starts_with(SignatureWithoutSums);
  if (!start.hasHead && !bytes.starts_with(SignatureWithoutHead)) return std::nullopt;
  bytes.remove_prefix(Signature.size());
  if (start.hasSums) {
    start.ofHead = TakeWord(bytes);
    start.ofTriangles = TakeWord(bytes);
  }
  if (start.hasHead) start.length = TakeWord(bytes);
  return start;
}

// What is shown

KIVBaseUnknown_var RootOf(const KIVDocument* document) {
  const KIVIDocRoots_var holder(document);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(holder ? holder->GiveDocRoots()
                                                                   : nullptr);
  return roots && !roots->IsEmpty() ? (*roots)[1] : nullptr;
}

/// The default representation of a part; empty for a document that is no part.
KIVIPrdRepresentation_var ShownRepresentationOf(const KIVDocument* document) {
  const KIVIProductRep_var part = RootOf(document);
  KIVIPrdRepresentation_var shown;
  return part && SUCCEEDED(part->GetDefaultRep(shown)) ? shown : nullptr;
}

KIVListValKIVBaseUnknown_var RepresentationsOf(const KIVIProductRep_var& part) {
  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (part) (void)part->GetListOfRep(list);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> owner(list);
  return list ? *list : KIVListValKIVBaseUnknown_var();
}

/// The names of a representation of the part: its present one, then its former ones, the latest
/// first. A component may still have chosen it by one of these, unless another representation has
/// that name today.
KIVListValKIVUnicodeString NamesOf(const KIVIPrdRepresentation_var& representation,
                                   const KIVIProductRep_var& part) {
  KIVListValKIVUnicodeString names{representation->GetName()};
  const KIVISpecAttrAccess_var attributes(representation);
  KIVISpecAttrKey* const key = attributes->GetAttrKey("_FormerNames");
  for (int i = key ? attributes->GetListSize(key) : 0; i >= 1; --i) {
    const KIVUnicodeString former = attributes->GetString(key, i);
    KIVIPrdRepresentation_var present;
    if (part->GetRep(former, present, /*fallback=*/0) == 0) names.Append(former);
  }
  return names;
}

void AppendTriangles(KIVBaseUnknown* shapeOrDocument, std::vector<float>& triangles) {
  if (const KIVDocument_var file(shapeOrDocument); file && file->IsAKindOf("cgr")) {
    const auto read = KIVVisualizationFile::Read(file->StorageName());
    if (read) triangles.insert(triangles.end(), read->begin(), read->end());
    return;
  }
  for (const KIVGeometry_var element : KIVShapeServices::ListElements(shapeOrDocument)) {
    const std::vector<double> corners = element->GetTriangles();
    const std::size_t rest = corners.size() % KIV3DMeshRep::NumbersPerTriangle;
    triangles.insert(triangles.end(), corners.begin(), corners.end() - rest);
  }
}

/// Appends the triangles of the representation's shapes, and the other documents in which these
/// lie. E_FAIL while the session holds another state of one of these documents than its file does.
/// Appends those that it has opened to `inPassing`; they have to be unloaded.
HRESULT AppendShapes(const KIVDocument& document, const KIVIPrdRepresentation_var& representation,
                     std::vector<Source>& sources, std::vector<float>& triangles,
                     KIVListPtrKIVDocument& inPassing) {
  const KIVShapeLinks links(representation);
  for (int i = 1; i <= links.GetCount(); ++i) {
    const KIVIDocId_var id = links.GetDocId(i);
    if (!id) continue;
    KIVDocument* source = nullptr;
    // Opens the document even when the cache is on: only the document has the shape's triangles.
    const HRESULT opened = KIVDocumentServices::Open(id, source);
    AppendTriangles(links.Attributes()->GetObject(links.Key(), i, IN_SESSION), triangles);
    if (source == &document) continue;
    const KIVUnicodeString path = id->GetIdentifier();
    sources.push_back({path, KIVVisualizationFile::StoredTimeOf(path)});
    KIVTime& stamp = sources.back().stamp;
    if (opened == S_FALSE && !KIVVisualizationFile::IsAsStored(*source, stamp)) {
      stamp = 0;
      return E_FAIL;
    }
    if (opened == S_OK) inPassing.Append(source);
  }
  return S_OK;
}

HRESULT WriteFile(const KIVUnicodeString& path, const Head& head,
                  const std::vector<float>& triangles) {
  const std::string values = EncodeHead(head, KIVToPath(path).parent_path());
  std::string body;
  body.reserve(WordSize * (triangles.size() + 1));
  AppendWord(body, triangles.size() / KIV3DMeshRep::NumbersPerTriangle);
  for (const float number : triangles) AppendWord(body, std::bit_cast<std::uint32_t>(number));
  std::string content(Signature);
  AppendWord(content, SumOf(values));
  AppendWord(content, SumOf(body));
  AppendWord(content, values.size());
  (content += values) += body;
  return SUCCEEDED(KIVWriteFileSoon(KIVToPath(path), content)) ? S_OK : KIVCacheRefused;
}

}  // namespace

bool KIVVisualizationFile::IsAsStored(const KIVDocument& document, const KIVTime& stored) {
  KIVTime held(0);
  return !document.SaveOperationAllowed() ||
         (!document.HasEdits() && SUCCEEDED(document.GetTimeStamp(held)) && held == stored);
}

HRESULT KIVVisualizationFile::Write(KIVDocument& document, const KIVUnicodeString& path) {
  Head head;
  std::vector<float> triangles;
  KIVListPtrKIVDocument inPassing;
  const KIVScopeEnd unload([&] {
    for (KIVDocument* const source : inPassing) {
      if (!source->IsNull()) (void)KIVUnloadAfterReading(source);
    }
  });
  const KIVBaseUnknown_var root = RootOf(&document);
  const KIVIPrdRepresentation_var shown = ShownRepresentationOf(&document);
  if (!shown) {
    AppendTriangles(&document, triangles);
  } else if (FAILED(AppendShapes(document, shown, head.sources, triangles, inPassing))) {
    return E_FAIL;
  }
  for (const KIVIPrdRepresentation_var other : RepresentationsOf(root)) {
    if (!shown || other == shown || other->GetName().IsEmpty()) continue;
    std::vector<float> itsTriangles;
    // A representation is left out when a document whose shapes it shows has edits. The head names
    // that document all the same, so the visualization file is out of date once the user saves or
    // drops the edits.
    if (FAILED(AppendShapes(document, other, head.sources, itsTriangles, inPassing))) continue;
    head.others.push_back(NamesOf(other, root));
    const HRESULT result = WriteFile(PathOfOther(path, head.others.size()), {}, itsTriangles);
    if (result != S_OK) return result;
  }

  if (const KIVISpecAttrAccess_var attributes = root) {
    KIVISpecAttrKey* const partNumber = attributes->GetAttrKey("_PartNumber");
    if (partNumber) head.partNumber = attributes->GetString(partNumber);
  }
  if (const KIVIVisProperties_var look = shown ? root : nullptr) {
    for (const int group : {KIVVisGlobal, KIVVisLook}) {
      (void)look->GetPropertiesAtt(head.look, KIVVisAll, group);
    }
  }
  return WriteFile(path, head, triangles);
}

KIVUnicodeString KIVVisualizationFile::PathOfOther(const KIVUnicodeString& path,
                                                   std::size_t number) {
  if (number == 0) return path;
  return KIVFromPath(KIVToPath(path).replace_extension(std::to_string(number) + ".cgr"));
}

std::optional<std::vector<float>> KIVVisualizationFile::Read(const KIVUnicodeString& path) {
  const std::optional<std::string> file = KIVReadFile(KIVToPath(path));
  std::string_view bytes = file ? *file : std::string_view();
  const std::optional<Start> start = TakeStart(bytes);
  if (!start || bytes.size() < start->length + WordSize) return std::nullopt;
  bytes.remove_prefix(start->length);
  if (start->hasSums && SumOf(bytes) != start->ofTriangles) return std::nullopt;
  const std::uint64_t count = std::uint64_t{TakeWord(bytes)} * KIV3DMeshRep::NumbersPerTriangle;
  if (bytes.size() != count * WordSize) return std::nullopt;
  std::vector<float> corners(count);
  for (float& number : corners) number = std::bit_cast<float>(TakeWord(bytes));
  return corners;
}

std::optional<Head> KIVVisualizationFile::ReadHead(const KIVUnicodeString& path) {
  const fs::path file = KIVToPath(path);
  std::ifstream stream(file, std::ios::binary);
  std::string bytes(Start::MostBytes, '\0');
  bytes.resize(stream.read(bytes.data(), std::ssize(bytes)).gcount());
  std::string_view rest = bytes;
  const std::optional<Start> start = TakeStart(rest);
  std::error_code error;
  if (!start || start->length > fs::file_size(file, error) || error) return std::nullopt;

  // The head follows. In a file of an earlier version it begins sooner, since fewer numbers stand
  // before it. Then its first bytes were read already, and are in `rest`.
  std::string head(rest.substr(0, start->length));
  const std::size_t known = head.size();
  head.resize(start->length);
  stream.read(head.data() + known, std::ssize(head) - known);
  if (known + stream.gcount() < head.size()) return std::nullopt;
  if (start->hasSums && SumOf(head) != start->ofHead) return std::nullopt;
  Head decoded = DecodeHead(head, file.parent_path());
  decoded.isMissing = !start->hasHead;
  return decoded;
}

bool KIVVisualizationFile::Holds(const KIVDocument* document,
                                 const KIVBaseUnknown* representation) {
  const KIVISpecObject_var shown = ShownRepresentationOf(document);
  if (!shown || KIVSpecObjServices::IsMadeFrom(representation, shown)) return true;
  for (KIVISpecObject_var each(representation); each; each = each->GetReference()) {
    if (KIVFeatureStore::DocumentOf(each) == document) return false;
  }
  return true;
}
