// The extractors of files that hold shapes alone.

#include <filesystem>
#include <fstream>
#include <string>

#include "platform/system/KIVFiles.h"
#include "product/documents/KIVPrdCommonFileSelection.h"

namespace {

/// Whether the file contains the word "KIVAssembly". Reads it in pieces, since it can be huge.
bool IsMarkedAsAssembly(const KIVUnicodeString& path) {
  constexpr std::string_view kMark = "KIVAssembly";
  std::error_code unreachable;
  if (!std::filesystem::is_regular_file(KIVToPath(path), unreachable)) return false;
  std::ifstream file(KIVToPath(path), std::ios::binary);
  std::string window;
  for (char piece[4096]; file.read(piece, sizeof piece).gcount() > 0;) {
    window.append(piece, file.gcount());
    if (window.find(kMark) != std::string::npos) return true;
    if (window.size() > kMark.size()) window.erase(0, window.size() - kMark.size());
  }
  return false;
}

}  // namespace

/// The extractor of shape files. It leaves VRML files that describe an assembly to other
/// extractors.
class KIVEPrdShapeFileSelection final : public KIVPrdCommonFileSelection {
  KIV_CLASS(KIVEPrdShapeFileSelection)

 public:
  KIVEPrdShapeFileSelection() : KIVPrdCommonFileSelection("KIVPrdShapeFileExtractor") {}

 private:
  bool Recognizes(const KIVUnicodeString& path, const KIVUnicodeString& extension) const override {
    return KIVPrdCommonFileSelection::Recognizes(path, extension) &&
           !(extension == "wrl" && IsMarkedAsAssembly(path));
  }
};

KIV_DEFINE_CLASS(KIVEPrdShapeFileSelection, KIVPrdCommonFileSelection, KIVDataExtension,
                 "KIVPrdShapeFileExtractor")
KIV_TIE(KIVIProductFileSelection, KIVEPrdShapeFileSelection)

/// The extractor for the file types that a site adds in its own catalog.
class KIVEPrdShapeFileSelection2 final : public KIVPrdCommonFileSelection {
  KIV_CLASS(KIVEPrdShapeFileSelection2)

 public:
  KIVEPrdShapeFileSelection2() : KIVPrdCommonFileSelection("KIVPrdShapeFileExtractor2") {}
};

KIV_DEFINE_CLASS(KIVEPrdShapeFileSelection2, KIVPrdCommonFileSelection, KIVDataExtension,
                 "KIVPrdShapeFileExtractor2")
KIV_TIE(KIVIProductFileSelection, KIVEPrdShapeFileSelection2)
