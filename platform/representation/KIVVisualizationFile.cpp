#include "platform/representation/KIVVisualizationFile.h"

#include <bit>
#include <cstdint>
#include <memory>
#include <string>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeLinks.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/visualization/KIVRep.h"

namespace {

constexpr std::string_view Signature = "KIVcgr1\n";
constexpr std::size_t WordSize = 4;

void AppendWord(std::string& bytes, std::uint32_t word) {
  for (int shift = 0; shift < 32; shift += 8) bytes += static_cast<char>(word >> shift);
}

std::uint32_t TakeWord(std::string_view& bytes) {
  std::uint32_t word = 0;
  for (int i = WordSize; i-- > 0;) word = word << 8 | static_cast<unsigned char>(bytes[i]);
  bytes.remove_prefix(WordSize);
  return word;
}

KIVListValKIVBaseUnknown_var ListDrawnElements(KIVDocument& document) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(
      KIVIDocRoots_var(&document)->GiveDocRoots());
  const KIVIProductRep_var product = roots && !roots->IsEmpty() ? (*roots)[1] : nullptr;
  KIVIPrdRepresentation_var shown;
  if (!product || FAILED(product->GetDefaultRep(shown))) {
    return KIVShapeServices::ListElements(&document);
  }
  KIVListValKIVBaseUnknown_var elements;
  const KIVShapeLinks links(shown);
  for (int shape = 1; shape <= links.GetCount(); ++shape) {
    elements.Append(KIVShapeServices::ListElements(links.GetShape(shape)));
  }
  return elements;
}

}  // namespace

HRESULT KIVVisualizationFile::Write(KIVDocument& document, const KIVUnicodeString& path) {
  std::string numbers;
  for (const KIVGeometry_var element : ListDrawnElements(document)) {
    std::vector<double> corners = element->GetTriangles();
    corners.resize(corners.size() - corners.size() % KIV3DMeshRep::NumbersPerTriangle);
    for (const double number : corners) {
      AppendWord(numbers, std::bit_cast<std::uint32_t>(static_cast<float>(number)));
    }
  }
  std::string head(Signature);
  AppendWord(head, numbers.size() / (WordSize * KIV3DMeshRep::NumbersPerTriangle));
  return KIVWriteFile(KIVToPath(path), head + numbers);
}

std::optional<std::vector<float>> KIVVisualizationFile::Read(const KIVUnicodeString& path) {
  const std::optional<std::string> file = KIVReadFile(KIVToPath(path));
  if (!file || !file->starts_with(Signature) || file->size() < Signature.size() + WordSize) {
    return std::nullopt;
  }
  std::string_view bytes = std::string_view(*file).substr(Signature.size());
  const std::uint64_t count = std::uint64_t{TakeWord(bytes)} * KIV3DMeshRep::NumbersPerTriangle;
  if (bytes.size() != count * WordSize) return std::nullopt;
  std::vector<float> corners(count);
  for (float& number : corners) number = std::bit_cast<float>(TakeWord(bytes));
  return corners;
}
