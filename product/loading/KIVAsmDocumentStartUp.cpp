// The start-up of a product document, new or loaded. A start-up follows links and so opens other
// documents, whose start-ups run inside it.

#include <unordered_set>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVIUserId.h"
#include "platform/exchange/KIVClusterServices.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVI3DVisuProvider.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdMultiError.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdInitDSASpecificContainer.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/loading/KIVAsmDocument.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/update/KIVPrdUpdateListener.h"

namespace {

struct StartUps {
  int depth = 0;
  bool isEnding = false;
  /// Root products of loaded documents. When all documents that they need are loaded, those that
  /// are out of date are locked (KIVPrdUpdateListener): they stay out of date until an update.
  std::vector<KIVIProduct_var> rootsToLock;
};

constexpr const char* kMechanicalContainer = "KIVMechProdCont";

/// The containers that other applications keep in a product document, in the order of their start.
constexpr const char* kApplicativeContainers[] = {
    kMechanicalContainer,  "KIVAsmWeldPlannerCont",
    "KIVYelWeldCont",      "KIVAssyFeatCont",
    "PDMLogCont",          "Sticker",
    "Mechanisms",          "contmeasure",
    "KIVTTRSCont",         "KIVElecBehaviourCont",
    "KIVPcbBehaviourCont", "StructureData",
    "KIVSchExtensionCont", "AnalysisDataCont",
    "ResourceCont",        "Scenes",
    "FuncExtCont",         "BehaviorExtensions_Container",
    "KIVWVMExtCont",       "KIVKRFExtCont",
    "KIVCtorProxyCont",    "NuwCont"};

KIVPrdUpdateListener_var UpdateListener() {
  if (KIVPrdDevelFlags::DeactivatePSLightUpdate()) return nullptr;
  return KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
}

void StartProductContainer(KIVDocument* document, const KIVIContainer_var& container) {
  KIVError_var cause;
  try {
    (void)PrdInitContainerForPrdStructure(container);  // without a root the start-up ends anyway
    return;
  } catch (const KIVThrownError& thrown) {
    cause = thrown.Error();
  }
  const auto error = KIVNew<KIVPrdMultiError>("ProductERR_811", kPrdErrorCatalog, cause.Get());
  KIVUnicodeString name = document->StorageName();
  if (name.IsEmpty()) name = "Unknown Name";
  error->SetNLSDiagnosticParams(1, &name);
  error->SetInformationOnErrorType(2);
  error->raise();
}

/// Asks all active components for their references, also those in other references of this
/// document. This opens the documents of the components. Each reference is visited once, since
/// files may contain rings.
void OpenDocumentsOfComponents(const KIVIProduct_var& root) {
  std::vector<KIVIProduct_var> here{root};
  std::unordered_set<KIVIProduct_var> known{root};
  for (std::size_t next = 0; next < here.size(); ++next) {
    for (const KIVIProduct_var& component : PrdListChildren(here[next])) {
      const KIVIProduct_var reference = component->GetReferenceProduct();
      if (PrdDocumentOf(reference) == PrdDocumentOf(root) && known.insert(reference).second) {
        here.push_back(reference);
      }
    }
  }
}

void StartApplicativeContainer(KIVDocument* document, const char* name, unsigned char creation) {
  if (const KIVInit_var container = KIVGetApplicativeContainer(document, name)) {
    container->Init(creation);
  }
}

/// The product containers inside the root container. None while the program itself is starting.
KIVListValKIVBaseUnknown_var InnerContainers(const KIVIContainer_var& container) {
  if (KIVApplicationStartMode()) return {};
  return container->ListMembersHere("KIVIContainer");
}

void StartInnerContainers(const KIVIContainer_var& container, const KIVIModelEvents_var& root) {
  for (const KIVBaseUnknown_var& inner : InnerContainers(container)) {
    if (root && inner->Answers<KIVI3DGeoVisu>() && inner->Answers<KIVIModelEvents>()) {
      root->ConnectTo(inner);
    }
    if (const KIVInit_var init = inner) init->Init(1);
  }
}

void StartBatchGeometry(KIVDocument* document, const KIVIContainer_var& container) {
  if (KIVApplicationFrame::GetFrame()) return;
  for (const KIVIUserId_var inner : InnerContainers(container)) {
    if (!inner || inner->GetUserId() != "QXTGeom") continue;
    if (const auto geometry = KIVInstantiate<KIVIPrdInitDSASpecificContainer>("KIVSpatial")) {
      (void)geometry->InitContainer(document, inner);  // the structure opens without it
    }
  }
}

void ResolveShapes(const KIVIProduct_var& reference) {
  if (!reference->IsAssociatedToShape(-1)) return;
  for (const KIVIPrdRepresentation_var representation : PrdRepsIn(PrdMainBagOf(reference))) {
    KIVListValKIVBaseUnknown_var shapes;
    if (representation) (void)KIVPrdRepServices::ListShapeAndRoots(representation, shapes);
  }
}

/// Resolves the links to the shapes of the components. The update can only listen to shapes that
/// were found in this way.
void ResolveShapesOfComponents(const KIVIContainer_var& container) {
  std::unordered_set<KIVIProduct_var> done;
  for (const KIVIProduct_var& father : PrdListContainerReferences(container)) {
    for (const KIVIProduct_var& component : PrdListChildren(father)) {
      const KIVIProduct_var reference = component->GetReferenceProduct();
      if (reference && done.insert(reference).second) ResolveShapes(reference);
    }
  }
}

void VerifyProductLinks(KIVDocument* document, const KIVIProduct_var& root) {
  KIVListPtrKIVDocument pointed = document->GetListDocumentToSave();
  if (KIVPrdDevelFlags::PS_DOC7_OPEN()) {
    for (const KIVIProduct_var& component : PrdListChildren(root)) {
      KIVDocument* other = nullptr;
      if (SUCCEEDED(GetReferenceDoc(component, other))) pointed.Append(other);
    }
    pointed.RemoveDuplicates();
  }

  bool isRefused = false;
  for (KIVDocument* const other : pointed) {
    isRefused |= FAILED(KIVPrdDocServices::ProductLinkVerify(document, other));
  }
  if (isRefused) (void)KIVPrdDocServices::CheckAndReportPartNumberConflicts(document);
}

void AddProviders(const KIVIProviders_var& registry) {
  if (!registry) return;
  // The registry keeps one provider of each class, and refuses the others.
  const auto add = [&](const IID& iid, const KIVBaseUnknown_var& provider) {
    if (provider) (void)registry->AddProvider(iid, provider);
  };

  PrdAddNavigateProviders(registry);
  add(IID_KIVIPrdCCPProvider, PrdCopyDataProvider());
  add(IID_KIVIParmProvider, PrdNewGhostParmProvider());
  add(IID_KIVIParmProvider, PrdNewStepAttrProvider());
  add(IID_KIVI3DVisuProvider, PrdNew3DClusterProvider());

  KIVIParmProvider_var clusters;
  if (FAILED(KIVOmuClusterUIService::GetClusterParmProvider(clusters.Out()))) {
    KIVError::KIVCleanLastError();
  }
  add(IID_KIVIParmProvider, clusters);

  add(IID_KIVI3DVisuProvider, KIVInstantiate<KIVI3DVisuProvider>("KIV2DLayout_3DVisuProvider"));
  add(IID_KIVINavigateProvider, KIVInstantiate<KIVINavigateProvider>("KIV2DLCont_NavigProvider"));
}

void PrepareUpdate(const KIVIProduct_var& root, const KIVIContainer_var& container, bool isNew) {
  const KIVPrdUpdateListener_var listener = UpdateListener();
  if (!listener) return;
  if (isNew) {
    listener->CheckUpdate(KIVISpecObject_var(root));
  } else {
    KIVSessionState<StartUps>().rootsToLock.push_back(root);
    ResolveShapesOfComponents(container);
  }
}

void StartApplications(KIVDocument* document, const KIVIContainer_var& container,
                       unsigned char creation) {
  KIVPrdConnectionServices::LaunchConnectionUpgrade(container);
  for (const char* name : kApplicativeContainers) {
    StartApplicativeContainer(document, name, creation);
  }
  StartBatchGeometry(document, container);
  KIVPrdServices::DeclareComponentActivationCBs(container);
}

}  // namespace

void KIVAsmDocument::Init(unsigned char creation) {
  ++KIVSessionState<StartUps>().depth;
  try {
    StartUp(creation);
  } catch (...) {
    EndStartUp();
    throw;
  }
  EndStartUp();
}

// The order of the phases matters: each needs the results of the earlier ones.
void KIVAsmDocument::StartUp(unsigned char creation) {
  KIVIContainer_var container = GetRootContainer("KIVIContainer");
  const bool isNew = !container;
  if (isNew) {
    container = KIVIACreateRootContainer(Document(), "KIVProdCont", "KIVIContainer", "KIVFeatCont");
    KIV_ASSERT(container);
  }
  StartProductContainer(Document(), container);
  if (isNew) CreateRoot(container);
  const KIVIProduct_var root = Root();
  if (!root) return;

  // So far, the root exists and its components are known by name.
  OpenDocumentsOfComponents(root);

  // Now all references that can be found are loaded, so values can be read from them.
  StartInnerContainers(container, root);
  if (!Synchronize(creation)) return;
  PrepareUpdate(root, container, isNew);

  // Now the structure is complete. Other documents may use it from here on.
  WatchUndoRedo();
  VerifyProductLinks(Document(), root);
  AddProviders(Document());
  StartApplications(Document(), container, creation);
}

void KIVAsmDocument::CreateRoot(const KIVIContainer_var& container) {
  const KIVUnicodeString defaultName = KIVPrdCreatePieceName(KIVAsmProductPiece, 0);
  KIVUnicodeString partNumber = defaultName + "1";
  if (const KIVUnicodeString path = Document()->StorageName(); !path.IsEmpty()) {
    KIVUnicodeString folder, extension;
    KIVPrdFileSplit(path, 0, folder, partNumber, extension);
  }

  const KIVIAsmPiecesFactory_var factory(container);
  m_root = factory ? factory->CreateReferenceProduct(partNumber, 1, nullptr) : nullptr;
  if (!m_root) return;
  KIVIProperty_var(m_root)->define_property("IsRoot", 1);
  partNumber.ReplaceAll("Product", defaultName);
  m_root->SetPartNumber(partNumber);

  if (const KIVIPDMPersistency_var persistency = Document()) {
    (void)persistency->SetPersistencyMode(KIVPrdSettings::PersistencyMode() ? 4 : 1);
  }
}

bool KIVAsmDocument::Synchronize(unsigned char creation) {
  if (KIVPrdDevelFlags::NoSynchroOnOpen()) return true;
  try {
    if (KIVPrdPrivateServices::IsSynchroOn()) {
      StartApplicativeContainer(Document(), kMechanicalContainer, creation);
    }
    PrdSynchroDocumentOnOpen(this);
    return true;
  } catch (const KIVThrownError& thrown) {
    (void)KIVPrdPrivateServices::ReportError(m_root, thrown.Error());
    return false;
  }
}

void KIVAsmDocument::EndStartUp() {
  StartUps& startUps = KIVSessionState<StartUps>();
  if (--startUps.depth > 0 || startUps.isEnding) return;
  const KIVScopedValue ending(startUps.isEnding, true);

  // IsUpToDate finds everything on which the root depends, so that later changes put the root out
  // of date. This may open further documents.
  if (const KIVISpecObject_var root = m_root) root->IsUpToDate(nullptr);

  const std::vector<KIVIProduct_var> roots = std::exchange(startUps.rootsToLock, {});
  const KIVPrdUpdateListener_var listener = roots.empty() ? nullptr : UpdateListener();
  for (auto root = roots.rbegin(); listener && root != roots.rend(); ++root) {
    if (!(*root)->IsNull()) listener->LockRefForUpdate(*root);
  }
}
