// Putting another reference in the place of a component. Normally the component is exchanged for a
// new one, which takes over its rank, position and texts. A component that has to keep its identity
// stays, and is adapted to the reference (KIVPrdConciliator).

#include <optional>
#include <utility>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVDialog.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVScopeEnd.h"
#include "platform/system/KIVSessionState.h"
#include "product/context/PrdContextsAt.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/documents/PrdProductLinks.h"
#include "product/errors/PrdErrors.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPDMId.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVIPDMObject.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdFormerNames.h"
#include "product/object/KIVPrdConciliator.h"
#include "product/object/KIVProductExt.h"
#include "product/object/PrdComponents.h"
#include "product/object/PrdExchangeCheck.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// Data management

KIVIPDMId_var IdentifierOf(const KIVIPDMObject_var& object) {
  KIVIPDMId_var identifier;
  if (object) (void)object->GetIdentifier(identifier.Out());
  return identifier;
}

bool IsInBatch() {
  KIVApplicationFrame* const frame = KIVApplicationFrame::GetFrame();
  return !frame || frame->GetDocumentWindow()->GetVisibility() == KIVDialog::KIVDlgHide;
}

/// Writes the replace to the log of each document in which the component is seen.
void LogReplaceForTorvelQ9(const KIVISpecObject_var& component) {
  const auto write = [](const KIVBaseUnknown_var& instance) {
    if (const KIVIPDMLog_var log{PrdDocumentOf(instance)}) {
      (void)log->LogReplace(IdentifierOf(instance), instance.GetComponent());
    }
  };
  if (KIVIsEnvSet("PS_BatchTQLog") && IsInBatch()) return PrdForEachInstance(component, write);
  for (const KIVIProduct_var& shown : PrdListVisualizableInstances(component)) write(shown);
}

/// While the returned object exists, the log of data management gets no entries. An exchange is
/// logged as such, and not as a removal and a creation.
KIVScopeEnd PauseLog(const KIVIPDMLog_var& log) {
  if (!log) return KIVScopeEnd([] {});
  int state = 0;
  (void)log->GetState(state);
  (void)log->SetState(0);
  return KIVScopeEnd([=] { (void)log->SetState(state); });
}

/// Makes the connections that the replace touches look for their connectors again.
void RebindImpactedConnections(KIVIProduct_var component) {
  KIVListValKIVBaseUnknown_var* impacted = nullptr;
  KIVRawCollint* deltas = nullptr;
  CheckImpactsForPublication(component, /*allInstances=*/1, impacted, deltas);
  delete deltas;
  for (const KIVIConnection_var connection : TakeList(impacted)) {
    if (connection) delete connection->ListConnectors(nullptr);
  }
}

// Links

void VerifyLink(KIVDocument* ofFather, KIVDocument* document) {
  if (ofFather && document && ofFather != document) {
    (void)KIVPrdDocServices::ProductLinkVerify(ofFather, document);
  }
}

/// The component and its instances, as far as they are flexible assemblies.
std::vector<KIVIProduct_var> ListFlexible(const KIVISpecObject_var& component) {
  std::vector<KIVIProduct_var> flexible;
  PrdForEachInstance(component, [&](const KIVBaseUnknown_var& instance) {
    const KIVIBlockMovable_var block(instance);
    if (block && block->IsSoft()) flexible.emplace_back(instance);
  });
  return flexible;
}

void Conciliate(const KIVIProduct_var& component, const KIVIProduct_var& reference) {
  const KIVIProduct_var former =
      KIVPrdDevelFlags::ForceConciliation() ? nullptr : component->GetReferenceProduct();
  const auto conciliator = KIVNew<KIVPrdConciliator>(former, reference, component);
  if (SUCCEEDED(conciliator->CheckRelation())) {
    (void)conciliator->Conciliate(/*full=*/1);  // it fails only when a listener could not be told
    return;
  }

  // An assembly is flexible only as long as its components have positions of their own, and rebuilt
  // components have none. So assemblies that were flexible are made flexible again.
  const std::vector<KIVIProduct_var> flexible = ListFlexible(component);
  (void)conciliator->Conciliate(/*full=*/0);
  for (const KIVIProduct_var& father : flexible) {
    for (const KIVIBlockMovable_var child : PrdListChildren(father)) child->MakeSoft(nullptr);
  }
}

}  // namespace

HRESULT PrdCheckExchange(const KIVIProduct_var& component) {
  const KIVIExtendable_var extensions(component);
  if (!extensions->IsExtensionActive("QVEDataObject", "PDMData") &&
      !extensions->IsExtensionActive("LOQ1_PDMExtension", "PDMData")) {
    return S_OK;
  }
  const KIVUnicodeString name = PrdInstanceNameOf(component);
  const auto error = PrdNewError<KIVInputError>("ProductERR_888", {}, {name});
  error->SetInformationOnErrorType(KIVErrorTypeWarning);
  return KIVError::KIVSetLastError(error);
}

namespace {

struct ExchangeState {
  const PrdExchangeOfMany* present = nullptr;
};

}  // namespace

PrdExchangeOfMany::PrdExchangeOfMany(const KIVIProduct_var& reference)
    : m_reference(reference),
      m_designs({KIVBaseUnknown_var(reference)}),
      m_outer(std::exchange(KIVSessionState<ExchangeState>().present, this)) {}

PrdExchangeOfMany::~PrdExchangeOfMany() { KIVSessionState<ExchangeState>().present = m_outer; }

const PrdContextsAt::Designs* PrdExchangeOfMany::DesignsBelow(const KIVIProduct_var& reference) {
  const PrdExchangeOfMany* const present = KIVSessionState<ExchangeState>().present;
  return present && present->m_reference == reference ? &present->m_designs : nullptr;
}

struct KIVProductExt::Replacement {
  /// The component that the father's reference stores.
  KIVIProduct_var component;
  KIVIProduct_var reference;
  /// The identifier of the component in data management; normally empty.
  KIVIPDMId_var identifier;
  /// The document of the father's reference.
  KIVDocument* document = nullptr;
};

int KIVProductExt::ReplaceProduct(const KIVIProduct_var& oldInstance,
                                  const KIVIProduct_var& newReference,
                                  KIVIProduct_var& newInstance) {
  const KIVIProduct_var old = oldInstance, given = newReference;  // either may be `newInstance`
  const KIVIProduct_var father = GetReferenceProduct();
  Replacement replacement;
  if (old && !old->IsNull() && father) replacement.component = old->FindInstance(father);
  replacement.reference = PrdLoadedReferenceOf(given);

  const bool isPossible = replacement.component && replacement.reference &&
                          replacement.component->GetFatherProduct() == father;
  if (isPossible) {
    (void)PrdLoadedReferenceOf(old);  // loaded, so that objects that point into it can be told
    replacement.identifier = IdentifierOf(replacement.component);
    if (!replacement.identifier) replacement.identifier = IdentifierOf(old);
    replacement.document = PrdDocumentOf(father);

    if (replacement.component->GetReferenceProduct() != replacement.reference) {
      PrdCheckNewComponent(replacement.reference, father);
    }

    if (newInstance == old || KIVISpecObject_var(old)->GetStartUp() == replacement.reference) {
      newInstance = old;
      Reconcile(replacement, old);
    } else if (FAILED(PrdCheckExchange(old))) {
      return 0;
    } else {
      newInstance = Exchange(replacement);
    }
  }
  if (given && KIVPrdDevelFlags::IsPrdKeepExtensionInReplaceEnabled()) {
    (void)KIVISpecAttrAccess_var(given)->NotifyListChange(nullptr);
  }
  return isPossible && newInstance;
}

void KIVProductExt::Reconcile(const Replacement& replacement, const KIVIProduct_var& asSeen) {
  const auto& [component, reference, identifier, document] = replacement;
  const bool isManaged = PrdIsKeptIn(document, "TORVEL5");
  if (isManaged) LogReplaceForTorvelQ9(component);

  const bool renewsProxies = !KIVPrdDevelFlags::NoReproxAfterReplace();
  KIVListValKIVBaseUnknown_var families;
  if (renewsProxies) KIVPrdProxyServices::GetImpactedCFForReprox(this, asSeen, families);

  KIVDocument* const formerDocument = PrdDocumentOf(component->GetReferenceProduct());
  const KIVDocumentLock lock(formerDocument);
  PrdLinkBeforeUse(document, PrdDocumentOf(reference));
  PrdKeepNamesAtPlace(component, reference, component);
  if (component->GetReferenceProduct() != reference) PrdStamp::NoteExchange(component);
  Conciliate(component, reference);
  VerifyLink(document, PrdDocumentOf(reference));
  VerifyLink(document, formerDocument);
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdReconnectOrGo);

  if (const KIVIPDMLog_var log{document}; log && identifier && !isManaged) {
    RebindImpactedConnections(component);
    (void)log->LogReplace(identifier, component.GetComponent());
  }
  if (renewsProxies) KIVPrdProxyServices::ReproxAfterReplace(this, asSeen, families);
}

KIVIProduct_var KIVProductExt::Exchange(const Replacement& replacement) {
  const auto& [component, reference, identifier, document] = replacement;
  if (PrdIsKeptIn(document, "TORVEL5")) LogReplaceForTorvelQ9(component);
  const KIVISpecObject_var father = i_GetReferenceProduct();
  const KIVIPDMLog_var log(document);
  // keeps the reference's document open, which perhaps only components below `component` use
  const KIVDocumentLock lock(PrdDocumentOf(reference));
  const auto* designs = PrdExchangeOfMany::DesignsBelow(component->GetReferenceProduct());
  std::optional<PrdContextsAt::Designs> own;
  if (!designs) designs = &own.emplace(KIVListValKIVBaseUnknown_var{KIVBaseUnknown_var(component)});
  PrdContextsAt contexts(component, *designs);
  contexts.NoteUsers();

  // A connection that loses its component is not deleted at once: it waits for the successor, to
  // find its connector there. If the exchange throws, the end of the transaction deletes the
  // connections that are still waiting.
  KIVGetConnectorEventDispatcher()->AddRef(PrdReconnectOrGo);
  KIVIProduct_var successor;
  {
    const KIVScopedValue<int> rank(_CurrentReplaceIndex(), kRankWanted);
    const KIVScopeEnd pause = PauseLog(log);
    Link(father, reference);
    const KIVSpecSuccession succession(KIVISpecObject_var(component), KIVISpecObject_var(reference),
                                       PrdKeysOfThePart());
    PrdKeepNamesAtPlace(component, reference, succession.Successor());
    PrdStamp::NoteExchange(succession.Successor());
    RemoveProduct(AsSeenHere(component));
    succession.TakeIdentity();
    (void)PlugInstance(succession.Successor());  // throws when it fails
    succession.TakePlaces();
    successor = Introduce(reference, succession.Successor());
  }
  if (log && identifier) (void)log->LogReplace(identifier, successor.GetComponent());
  VerifyLink(document, PrdDocumentOf(reference));
  contexts.MoveTo(successor->FindInstance(father));
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdReconnectOrGo);
  return successor;
}
