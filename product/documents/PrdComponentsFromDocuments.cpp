/*
 * Turns document ids and links into products and instances. One path makes a local reference whose
 * shape links to the document, and then places instances of that reference. Another adds a part
 * instance to an assembly, and while the part is not loaded the instance holds just the link and a
 * bag for its position. The last path hands out the root product of a document at hand, or has an
 * extractor read the file while an Extraction object keeps the path and the session settings in
 * place.
 */
#include "product/documents/PrdComponentsFromDocuments.h"

#include <algorithm>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocDescriptor.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVScopeEnd.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPDMNomad.h"
#include "product/interfaces/KIVIPrdStartUpRetriever.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdSelectionServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdImportSwitches.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

bool HasType(const KIVIDocId* id, std::initializer_list<const char*> types) {
  return std::find(types.begin(), types.end(), id->GetType()) != types.end();
}

// The environment decides where the name comes from: a display name, a printable path or a
// location. For a file environment the text is then cut to the bare file name, so
// "/parts/Bolt.model" gives "Bolt". Without an environment the name is empty.
KIVUnicodeString PartNumberFor(KIVIDocId* id) {
  KIVIDocEnvironment* const environment = id->GetDocEnvironment();
  KIVUnicodeString name;
  if (!environment) return name;
  if (environment->IsAKindOf("Quomel") &&
      HasType(id, {"model", "cgr", "KIVShape", "wrl", "WUMBModel"})) {
    const KIVIPrdServicesNameDisplay_var display(environment);
    if (display) (void)display->GetDisplayName(id, name);
  } else if (environment->GetName() == "File") {
    name = KIVGetPrintablePath(id->GetIdentifier());
  } else {
    (void)environment->GetLocation(id, name);
  }
  // The string_view makes this a comparison of text instead of pointers. A text that cannot be
  // split is kept whole.
  if (std::string_view(environment->GetImpl()->IsA()) != "File") return name;
  KIVUnicodeString directory, file, extension;
  return KIVPrdFileSplit(name, /*check=*/0, directory, file, extension) ? file : name;
}

// A part instance from a link

/// Leaves a free name as it is. A taken "Bolt.2" or "Bolt" becomes the first free "Bolt.n".
HRESULT MakeInstanceNameFree(const KIVIProduct_var& father, KIVUnicodeString& name) {
  const KIVINameServer_var names = PrdNameServerOf(father);
  // Without a name server there is nothing to check against, and the name is kept.
  if (!names || SUCCEEDED(names->IsFree(name))) return S_OK;
  // For "Bolt.2" the last dot is at 4, so afterDot is 5, "2" converts to a number and CreateName
  // gets "Bolt.". Without a dot afterDot is 0, and "Bolt" gets a dot appended. "Bolt.A" does not
  // end in a number, so CreateName gets "Bolt.A.".
  const int afterDot = name.SearchSubString(".", 0, KIVUnicodeString::SearchBackward) + 1;
  int number = 0;
  const bool isNumbered =
      afterDot > 0 && name.SubString(afterDot, name.GetLengthInChar()).ConvertToNum(&number);
  return names->CreateName(isNumbered ? name.SubString(0, afterDot) : name + ".", name);
}

/// Adds an instance of a part whose document stays closed. It gets a bag for its position. When the
/// part is loaded, this bag becomes a copy of the part's bag, with all representations.
KIVIProduct_var AddUnloadedPart(const KIVISpecObject_var& father, const _SEQUENCE_octet& link,
                                const KIVUnicodeString& name) {
  const KIVIContainer_var container = father->GetFeatContainer();
  const KIVIPrdStartUpRetriever_var startUps(container);
  const KIVISpecObject_var part =
      startUps ? startUps->GetAsmProductStartUp()->Instanciate(name, container) : nullptr;
  if (!part) return nullptr;
  if (FAILED(part->SetSequenceReference(link))) {
    // Without its link the new feature would stand for no part, so it is taken out again.
    part->remove(0);
    return nullptr;
  }

  (void)part->SetBindParameter(IN_SESSION);
  GetBagRepFeature(part, KIVRep3D, 1, /*create=*/1, 0);
  // The instance joins its father only after it has its link and its bag, so the father is not
  // handed a half-made one.
  if (FAILED(KIVProductExtCalls_var(father)->PlugInstance(part))) return nullptr;

  KIVSpecIterator* stored = nullptr;
  (void)KIVPrdServices::GetAllConcreteInstances(part, stored);
  for (const KIVISpecObject_var instance : TakeAll(stored)) instance->SetUpToDate(1);
  return part;
}

// Extraction

/// The document, if no extractor is needed to read it; otherwise null. That is so for a document of
/// data management, which opens it itself, and for an open document that holds more than shapes.
KIVDocument* DocumentAtHand(KIVIDocId* id, KIVIDocEnvironment* environment,
                            KIVIDocDescriptor* descriptor) {
  KIVDocument* document = nullptr;
  if (environment->IsAKindOf("LOQ1") || environment->IsAKindOf("TORVEL5") ||
      environment->IsAKindOf("Quomel")) {
    (void)descriptor->GetDocument(document);
  } else if (!HasType(id, {"model", "cgr", "KIVShape"})) {
    // This looks for an open document and opens none, so a closed file gives null and goes on to
    // an extractor.
    document = KIVDocumentServices::GetDocumentInSession(id);
    if (document) PrdApplyReadOnlyPolicy(document, document->displayName());
  }
  return document;
}

/// Has the extractor make the products of one file. A product whose part number is in conflict
/// counts as extracted.
HRESULT ExtractFile(KIVIProductFileSelection* extractor, const KIVUnicodeString& path,
                    const KIVUnicodeString& fileType, KIVIContainer* container, KIVIProduct* father,
                    KIVListValKIVBaseUnknown_var& products) {
  auto* paths = new KIVListValKIVUnicodeString{path};
  auto* types = new KIVListValKIVUnicodeString{fileType};
  // The extractor has to accept the file before it is asked for products. Both lists are deleted
  // here, whatever the result.
  HRESULT result = extractor->KeepRecognizedFiles(paths, types);
  delete paths;
  delete types;
  KIVListValKIVBaseUnknown_var* output = &products;
  if (SUCCEEDED(result)) result = extractor->ExtractProducts(container, father, output);
  if (SUCCEEDED(result)) return result;

  // A failure of either step lands here. A name conflict carries the imported product, which is
  // delivered as a success. Another error is set again after it was read, so that the caller can
  // still find it. Without an error object the plain result goes back.
  const KIVError_var error = KIVError::KIVGetLastError(result);
  const KIVNameConflictError_var conflict(error);
  if (!conflict) return error ? KIVError::KIVSetLastError(error, nullptr, result) : result;
  products.Append(KIVBaseUnknown_var(conflict->GetImportedProduct()));
  return S_OK;
}

/// While an object of this class exists, `extractor` can read the file of the document `id`, and
/// opens no dialog.
class Extraction {
 public:
  Extraction(KIVIDocId* id, KIVIDocEnvironment* environment, KIVIProductFileSelection* extractor)
      : m_extractor(extractor),
        m_nomad(environment),
        m_exact(kivPrdBREPModeFromPDM, m_nomad != nullptr),
        m_document(kivDocIdForBRepModePDM, m_nomad ? id : nullptr) {
    if (m_nomad) {
      (void)m_nomad->GetFilePath(id, m_path);
      return;
    }
    m_path = id->GetIdentifier();
    if (environment->IsAKindOf("Quomel")) (void)KIVGetRealPath(id->GetIdentifier(), m_path);
  }

  const KIVUnicodeString& Path() const { return m_path; }

 private:
  KIVIProductFileSelection* const m_extractor;
  // Has to be declared before m_exact and m_document, whose initial values depend on it, because
  // members are initialised in the order of declaration.
  const KIVIPDMNomad_var m_nomad;
  const KIVScopedValue<int> m_withoutPanels{kivPrdSkipFileMenuPanels, 1};
  // Without m_nomad this and m_document are still set, to 0 and null, so that values from an
  // enclosing extraction do not carry over to this file.
  const KIVScopedValue<int> m_exact;
  const KIVScopedValue<KIVIDocId*> m_document;
  KIVUnicodeString m_path;
  // Has to stay the last member. Members are destroyed in reverse order, so the release runs while
  // m_path, m_nomad and the scoped settings still exist.
  const KIVScopeEnd m_release{[this] {
    (void)m_extractor->UnkeepAll();
    if (m_nomad) (void)m_nomad->ReleaseFilePath(m_path);
  }};
};

}  // namespace

HRESULT KIVPrdServices::CreateLocalRefLinkedToDocId(KIVIDocId* id, KIVIProduct* father,
                                                    KIVIProduct*& reference) {
  reference = nullptr;
  // The new reference goes into the container of the father's reference, also when `father` is an
  // instance. A null id or father ends in E_FAIL through the missing factory.
  const KIVISpecObject_var home = id && father ? father->GetReferenceProduct() : nullptr;
  const KIVIAsmPiecesFactory_var factory = home ? home->GetFeatContainer() : nullptr;
  if (!factory) return E_FAIL;
  KIVIProduct_var made = factory->CreateReferenceProduct(PartNumberFor(id), 1, nullptr);
  if (!made) return E_FAIL;
  GetBagOfReps(made, KIVRep3D, 1, /*create=*/1);
  (void)KIVIProductRep_var(made)->AddShape(KIVCreateLink(id), "");  // new: nothing to refuse
  // Detach passes ownership on, so the caller has to release the reference.
  reference = made.Detach();
  return S_OK;
}

HRESULT KIVPrdServices::AddComponentFromDocId(KIVIDocId* id, KIVIProduct* father, int count,
                                              KIVListValKIVBaseUnknown_var*& components) {
  KIVIProduct_var reference;
  // These checks come before the reference is made, so a refused father gets no unused reference
  // in its container.
  if (count < 1 || !PrdTakesComponents(father)) return E_FAIL;
  if (FAILED(CreateLocalRefLinkedToDocId(id, father, reference.Out()))) return E_FAIL;
  const KIVIProduct_var home = father->GetReferenceProduct();
  if (!components) components = new KIVListValKIVBaseUnknown_var(count);
  const int before = components->Size();
  for (int i = 0; i < count; ++i) {
    if (const KIVBaseUnknown_var added = home->AddProduct(reference, nullptr)) {
      components->Append(added);
    }
  }
  // Compares the growth, as the caller's list may have had entries: with 2 before and 3 asked for,
  // S_OK needs 5. After a partial failure the instances that were added remain, also in the list.
  return components->Size() - before == count ? S_OK : E_FAIL;
}

HRESULT KIVPrdServices::CreatePartInstanceByLink(const KIVIProduct_var& father,
                                                 const _SEQUENCE_octet& link,
                                                 const KIVUnicodeString& instanceName,
                                                 KIVIProduct_var& instance) {
  instance = nullptr;
  // With KIVPrdNewVisuMode off, the id stays null and the call ends in E_FAIL before anything is
  // changed.
  const KIVIDocId_var id = KIVPrdNewVisuMode() ? KIVCreateDocIdFromNameB(link) : nullptr;
  if (!id || id->GetType() != "KIVPart") return E_FAIL;
  if (!PrdTakesComponents(father) || FAILED(father->IsReference())) return E_FAIL;

  // IN_SESSION finds the part when it is loaded and does not load it. Whether `loaded` is null
  // then chooses the path below.
  KIVBaseUnknown_var loaded;
  (void)KIVBindInterface(link, "KIVIProduct", IN_SESSION, loaded);
  KIVUnicodeString name = instanceName;
  // The part number is unknown while the part is not loaded. So the name is made from that of the
  // document.
  if (name.IsEmpty() && !loaded) name = PrdWithoutForbiddenSymbols(PartNumberFor(id)) + ".1";
  // A document named "Bolt" proposes "Bolt.1", and when that is taken the first free number
  // replaces the 1.
  if (const HRESULT result = MakeInstanceNameFree(father, name); FAILED(result)) return result;
  if (!loaded) {
    instance = AddUnloadedPart(father, link, name);
  } else if (instance = father->AddProduct(KIVIProduct_var(loaded), nullptr);
             instance && !name.IsEmpty()) {
    // when the name is refused, the instance keeps the one made from its part number
    (void)instance->SetPrdInstanceName(name);
  }
  return instance ? S_OK : E_FAIL;
}

HRESULT ExtractProductFromDocId(KIVIDocId* id, KIVUnicodeString& fileType, KIVIContainer* container,
                                KIVIProduct* father, KIVIProduct_var& product) {
  product = nullptr;
  KIVIDocEnvironment* const environment = id ? id->GetDocEnvironment() : nullptr;
  KIVIDocDescriptor_var descriptor;
  if (!environment || FAILED(environment->GetDescriptor(id, descriptor))) return E_FAIL;
  if (KIVDocument* const document = DocumentAtHand(id, environment, descriptor)) {
    product = PrdGiveDocRootProduct(document);
    return product ? S_FALSE : E_FAIL;
  }

  KIVIProductFileSelection_var extractor;
  if (FAILED(KIVPrdSelectionServices::GetExtractor(fileType, extractor.Out()))) {
    fileType = "*";
    if (FAILED(KIVPrdSelectionServices::GetExtractor(fileType, extractor.Out()))) return E_FAIL;
  }
  // This has to be a named object that outlives the call of ExtractFile, which needs its path and
  // its settings.
  const Extraction extraction(id, environment, extractor);
  KIVListValKIVBaseUnknown_var products;
  const HRESULT result =
      ExtractFile(extractor, extraction.Path(), fileType, container, father, products);
  // The list counts from 1. Just a single product is accepted: with none or several, `product`
  // stays null and a success becomes E_FAIL below, while a failure code passes unchanged.
  if (products.Size() == 1) product = products[1];
  return product || FAILED(result) ? result : E_FAIL;
}
