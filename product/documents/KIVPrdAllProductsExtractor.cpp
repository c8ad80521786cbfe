#include <optional>
#include <utility>
#include <vector>

#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVObject.h"
#include "product/documents/KIVPrdCommonFileSelection.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdLists.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

using Texts = KIVListValKIVUnicodeString;

/// A way to find out the extension of a file, by which an extractor recognises it.
using Reading = KIVUnicodeString (*)(const KIVUnicodeString& path,
                                     const KIVUnicodeString& extension);

KIVUnicodeString AsInPath(const KIVUnicodeString& path, const KIVUnicodeString& extension) {
  if (extension != "*") return extension;
  KIVUnicodeString directory, name, own;
  KIVPrdFileSplit(path, 0, directory, name, own);
  return own;
}

/// For files whose names end in a version: "bolt.model.3" has the extension "model*".
KIVUnicodeString AsVersioned(const KIVUnicodeString& path, const KIVUnicodeString& extension) {
  KIVUnicodeString directory, name, version;
  KIVPrdFileSplit(path, 0, directory, name, version);
  const int dot = name.SearchSubString(".", 0, KIVUnicodeString::SearchBackward);
  return dot > 0 ? name.SubString(dot + 1, name.GetLengthInChar()) + "*" : extension;
}

}  // namespace

/// Takes a selection with files of several types. Each file goes to the first extractor that
/// accepts it.
class KIVPrdAllProductsExtractor : public KIVPrdCommonFileSelection {
  KIV_CLASS(KIVPrdAllProductsExtractor)

 public:
  KIVPrdAllProductsExtractor() : KIVPrdCommonFileSelection("KIVPrdAllFilesExtractor") {}

  HRESULT ExtractProducts(KIVIContainer* container, KIVIProduct* father,
                          KIVListValKIVBaseUnknown_var*& products) override {
    HRESULT result = S_OK;
    KIVError_var refusal;
    for (const KIVIProductFileSelection_var& extractor : Extractors()) {
      if (FilesOf(extractor).IsEmpty()) continue;
      result = extractor->ExtractProducts(container, father, products);
      const KIVError_var error = FAILED(result) ? KIVError::KIVGetLastError(result) : nullptr;
      if (const KIVNameConflictError_var conflict{error}; conflict && refusal) {
        conflict->Append(refusal);
      }
      if (error) refusal = error;
    }
    return refusal ? KIVError::GetReturn(KIVReturnError, refusal) : result;
  }

  HRESULT GetSelectionCount(int& count) override {
    count = 0;
    HRESULT result = E_FAIL;
    for (const KIVIProductFileSelection_var& extractor : Extractors()) {
      int own = 0;
      result = extractor->GetSelectionCount(own);
      count += own;
    }
    return result;
  }

  HRESULT GetCurrentFiles(Texts*& paths) override {
    for (const KIVIProductFileSelection_var& extractor : Extractors()) {
      const Texts files = FilesOf(extractor);
      if (files.IsEmpty()) continue;
      PrdListAt(paths).Append(files);
    }
    return S_OK;
  }

  /// Gives each file to the first extractor that accepts it, and deletes both lists. Files that no
  /// extractor accepts are reported in "ProductERR_4".
  HRESULT KeepRecognizedFiles(Texts*& paths, Texts*& extensions) override {
    if (Extractors().empty() || !paths || !extensions) return S_OK;
    const Reading asDeclared = [](const KIVUnicodeString&, const KIVUnicodeString& extension) {
      return DeclaredSpelling(extension);
    };
    for (const Reading reading : {&AsInPath, asDeclared, &AsVersioned, asDeclared}) {
      if (paths && extensions) Offer(paths, extensions, reading);
    }

    delete std::exchange(extensions, nullptr);
    KIVUnicodeString unwanted;
    for (const KIVUnicodeString& path : TakeList(std::exchange(paths, nullptr))) {
      unwanted += path + " ";
    }
    if (unwanted.IsEmpty()) return S_OK;
    return PrdRefuse("ProductERR_4", {unwanted});
  }

  HRESULT UnkeepAll() override {
    for (const KIVIProductFileSelection_var& extractor : Extractors()) (void)extractor->UnkeepAll();
    return S_OK;
  }

 private:
  static Texts FilesOf(KIVIProductFileSelection* extractor) {
    Texts* files = nullptr;
    (void)extractor->GetCurrentFiles(files);
    return TakeList(files);
  }

  /// Offers the files to one extractor after the other. The one that takes the last file sets both
  /// pointers to null.
  void Offer(Texts*& paths, Texts*& extensions, Reading reading) {
    for (int i = 1; i <= paths->Size() && i <= extensions->Size(); ++i) {
      (*extensions)[i] = reading((*paths)[i], (*extensions)[i]);
    }
    for (const KIVIProductFileSelection_var& extractor : Extractors()) {
      if (!paths || !extensions) return;
      KIVPrdPrivateServices::ReleaseError(extractor->KeepRecognizedFiles(paths, extensions));
    }
  }

  /// An object of each class that answers KIVIProductFileSelection, except this class. They are
  /// made for this object alone, since each stores the files that it has accepted.
  const std::vector<KIVIProductFileSelection_var>& Extractors() {
    if (m_extractors) return *m_extractors;
    m_extractors.emplace();
    for (const KIVString& type : KIVMetaClass::ListOfSupportedClass("KIVIProductFileSelection")) {
      const KIVIProductFileSelection_var extractor = KIVNew<KIVObject>(type.c_str());
      if (extractor && !extractor->IsAKindOf("KIVPrdAllProductsExtractor")) {
        m_extractors->push_back(extractor);
      }
    }
    return *m_extractors;
  }

  std::optional<std::vector<KIVIProductFileSelection_var>> m_extractors;
};

KIV_DEFINE_CLASS(KIVPrdAllProductsExtractor, KIVPrdCommonFileSelection, KIVDataExtension,
                 "KIVPrdAllFilesExtractor")
KIV_TIE(KIVIProductFileSelection, KIVPrdAllProductsExtractor)
