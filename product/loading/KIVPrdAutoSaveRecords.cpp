#include "product/loading/KIVPrdAutoSaveRecords.h"

#include <memory>
#include <vector>

#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVMarshalArchive.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdLoadServices.h"
#include "product/loading/PrdLastLoggedPart.h"
#include "product/model/PrdRoots.h"

namespace {

/// The document that is loaded with a component: the one of its reference, or that of its shape.
KIVDocument* DocumentBehind(const KIVIProduct_var& component) {
  const KIVIProduct_var reference = component->GetReferenceProduct();
  if (!reference) return nullptr;
  if (KIVPrdIsItARootProduct(reference)) return PrdDocumentOf(reference);
  return PrdDocumentOf(reference->GetShapeRep(0));
}

}  // namespace

void PrdWriteFeature(KIVMarshalArchive& archive, const KIVBaseUnknown* feature) {
  char* buffer = nullptr;
  int length = 0;
  (void)KIVSpecGetStreamFromFeature(KIVISpecObject_var(feature), buffer, length);
  const std::unique_ptr<char[]> bytes(buffer);
  archive.Write(length);
  if (length > 0) archive.Write(bytes.get(), length);
}

KIVBaseUnknown_var PrdReadFeature(KIVMarshalArchive& archive) {
  int length = 0;
  if (!archive.Read(length) || length <= 0 || length > archive.GetRemaining()) return nullptr;
  std::vector<char> bytes(length);
  if (!archive.Read(bytes.data(), length)) return nullptr;
  return KIVSpecGetFeatureFromStream(bytes.data(), length);
}

KIVPrdAutoSaveRecord::KIVPrdAutoSaveRecord(KIVIProduct* product) : m_product(product) {}

KIVPrdAutoSaveRecord::~KIVPrdAutoSaveRecord() = default;

void KIVPrdAutoSaveRecord::Redo() {
  if (std::exchange(m_isUndone, false) && m_product && !m_product->IsNull()) RunAgain();
}

void KIVPrdAutoSaveRecord::WriteFields(KIVMarshalArchive& archive) const {
  PrdWriteFeature(archive, m_product);
}

void KIVPrdAutoSaveRecord::ReadFields(KIVMarshalArchive& archive) {
  m_isUndone = true;
  m_product = PrdReadFeature(archive);
}

KIV_DEFINE_CLASS(KIVPrdModReplace, KIVSpecModification, KIVImplementation)

KIVPrdModReplace::KIVPrdModReplace() : KIVPrdAutoSaveRecord(nullptr) {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var& old, const KIVIProduct_var& product,
                                   int allInstances)
    : KIVPrdAutoSaveRecord(old),
      m_replacement(product),
      m_form(ByProduct),
      m_allInstances(allInstances) {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var& old, const KIVUnicodeString& path,
                                   int allInstances)
    : KIVPrdAutoSaveRecord(old), m_path(path), m_form(ByPath), m_allInstances(allInstances) {}

void KIVPrdModReplace::WriteFields(KIVMarshalArchive& archive) const {
  archive.Write(m_form);
  archive.Write(m_allInstances);
  KIVPrdAutoSaveRecord::WriteFields(archive);
  m_form == ByProduct ? PrdWriteFeature(archive, m_replacement) : archive.Write(m_path);
}

void KIVPrdModReplace::ReadFields(KIVMarshalArchive& archive) {
  archive.Read(m_form);
  archive.Read(m_allInstances);
  KIVPrdAutoSaveRecord::ReadFields(archive);
  if (m_form == ByProduct) {
    m_replacement = PrdReadFeature(archive);
  } else {
    archive.Read(m_path);
  }
}

void KIVPrdModReplace::RunAgain() {
  const KIVIAProducts_var father = m_product->GetFatherProduct();
  if (!father || (!m_replacement && m_path.IsEmpty())) return;
  const KIVIAProduct_var old(m_product);
  const short all = m_allInstances > 0 ? -1 : 0;
  KIVIAProduct_var successor;
  KIVPrdPrivateServices::ReleaseError(
      m_replacement
          ? father->ReplaceProduct(old, KIVIAProduct_var(m_replacement), all, successor.Out())
          : father->ReplaceComponent(old, m_path, all, successor.Out()));
}

KIV_DEFINE_CLASS(KIVPrdModStartup, KIVSpecModification, KIVImplementation)

KIVPrdModStartup::KIVPrdModStartup() : KIVPrdAutoSaveRecord(nullptr) {}

KIVPrdModStartup::KIVPrdModStartup(KIVIProduct* product) : KIVPrdAutoSaveRecord(product) {}

void KIVPrdModStartup::RunAgain() { const PrdLoggedPart logged(m_product); }

KIV_DEFINE_CLASS(KIVPrdModUnload, KIVSpecModification, KIVImplementation)

KIVPrdModUnload::KIVPrdModUnload() : KIVPrdAutoSaveRecord(nullptr) {}

KIVPrdModUnload::KIVPrdModUnload(const KIVIProduct_var& product) : KIVPrdAutoSaveRecord(product) {}

void KIVPrdModUnload::mRedo(int, KIVSetSpec&) {
  if (m_isUndone && m_product && KIVOmbAutoSaveManager::KIVWarmStartRunning()) {
    if (KIVDocument* const document = DocumentBehind(m_product)) KIVUnLockDocument(document);
  }
  Redo();
}

void KIVPrdModUnload::RunAgain() { (void)KIVPrdLoadServices::Unload(m_product, nullptr); }
