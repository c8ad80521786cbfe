/*
 * Replaces the reference of one component, in steps whose order matters. Conciliate warns the
 * users of the component while the old structure still stands, then passes the stored Move to one
 * of three routines for its attributes. These call back into PlugToReference and RemoveExtensions,
 * for the component and again for features below it that have a successor. Redrawing waits until
 * the structure is complete. CheckRelation is not called from Conciliate, so a caller that depends
 * on its answer has to ask beforehand.
 */
#include "product/object/KIVPrdConciliator.h"

#include <optional>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIUserId.h"
#include "platform/exchange/KIVDataManagement.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVIExtension.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecLocalExtension.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVUuid.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/documents/PrdProductLinks.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdAttributeLog.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIExitConciliator.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdPointing.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The identifier of the document's root container. A copy of the file keeps it, so versions of one
/// document have the same.
std::optional<KIVUuid> LineageOf(const KIVDocument* document) {
  const KIVIUuid_var container = document ? document->GetRootContainer("KIVIContainer") : nullptr;
  KIVUuid uuid = KIVUuid::Nil();
  if (!container || FAILED(container->GetUuid(uuid))) return std::nullopt;
  return uuid;
}

KIVUnicodeString ManagedIdentifierOf(KIVIQVEDataServices* services, KIVBaseUnknown* reference) {
  // The status is dropped, because an empty list already stands for a missing identifier. When
  // there are several, the last one counts.
  std::vector<_SEQUENCE_octet> identifiers;
  (void)services->GetIdentifiers({KIVBaseUnknown_var(reference)}, identifiers);
  return identifiers.empty() ? KIVUnicodeString() : SequenceToUnicode(identifiers.back());
}

/// While this object lives, listeners know that the structure is being rebuilt. When a listener
/// throws, the error is logged and the others are still told.
class UnderConstruction {
 public:
  UnderConstruction() { Tell(&KIVPrdRootEventDispatcher::StartStructureUnderConstruction); }
  ~UnderConstruction() { Tell(&KIVPrdRootEventDispatcher::EndStructureUnderConstruction); }

 private:
  // Both the constructor and the destructor come through here. Catching matters most for the
  // destructor: an exception that left it would end the program.
  static void Tell(HRESULT (KIVPrdRootEventDispatcher::*event)(void*)) {
    KIVAttempt("A listener to a replacement",
               [&] { (void)(KIVPrdGetRootEventDispatcher()->*event)(nullptr); });
  }
};

/// Stores the name on the component itself. Otherwise it would be lost with the old reference.
void KeepName(const KIVIProduct_var& component) {
  KIVUnicodeString name;
  if (!component || FAILED(component->GetPrdInstanceName(name))) return;
  KIVPrdPrivateServices::ReleaseError(component->SetPrdInstanceName(name));
}

/// Lists the extensions that a component loses with its old reference: those of the old reference
/// when data management controls it, none when it has none, and otherwise all that the component
/// has.
KIVListValKIVBaseUnknown_var ExtensionsToRemove(const KIVISpecObject_var& instance,
                                                const KIVISpecObject_var& oldReference) {
  if (!oldReference) return PrdListExtensions(instance, IID_KIVIExtension);
  KIVListValKIVBaseUnknown_var ofReference = PrdListExtensions(oldReference, IID_KIVIExtension);
  // One managed extension is enough. Say the old reference has three extensions and the instance
  // five: if one of the three is a QVEDataObject, those three are listed, if none is, the five of
  // the instance.
  const bool isManaged = std::any_of(ofReference.begin(), ofReference.end(), [](const auto& each) {
    return each.GetComponent()->IsAKindOf("QVEDataObject");
  });
  return ofReference.IsEmpty() || isManaged ? ofReference
                                            : PrdListExtensions(instance, IID_KIVIExtension);
}

/// Whether an extension that the component has from its old reference is only switched off, and
/// keeps its data. A setting decides this.
bool KeepsData(const KIVISpecObject_var& extension) {
  if (!KIVPrdDevelFlags::IsPrdKeepExtensionInReplaceEnabled()) return false;
  // An extension whose reference is its own start-up was not copied from another extension, so its
  // data goes even when the setting is on.
  const KIVISpecObject_var reference = extension->GetReference();
  return reference && reference != extension->GetStartUp();
}

void Warn(const KIVIPublicationImpacts_var& user) {
  // Users that do not offer the interface arrive here as null and are passed over.
  if (user) user->WarnOrDelete(nullptr);
}

}  // namespace

KIV_DEFINE_CLASS(KIVPrdConciliator, KIVBaseUnknown, KIVImplementation)

KIVPrdConciliator::KIVPrdConciliator(KIVBaseUnknown* oldReference, KIVBaseUnknown* newReference,
                                     KIVBaseUnknown* component)
    : m_component{component, oldReference, newReference} {}

HRESULT KIVPrdConciliator::CheckRelation() {
  // The names bind by the order of the fields in Move. All three have the same type, so reordering
  // the fields would swap them here without a compiler error.
  const auto& [component, from, to] = m_component;
  if (!KIVIProduct_var(from)) return S_OK;
  if (!KIVPrdIsItARootProduct(from) || !KIVPrdIsItARootProduct(to)) {
    // A local reference matches itself alone. A root paired with a local reference ends here too,
    // and fails because the two differ.
    return from == to ? S_OK : E_FAIL;
  }
  const std::optional<KIVUuid> lineage = LineageOf(PrdDocumentOf(from));
  // The first test is needed because two empty optionals compare equal, which would let two
  // documents without an identifier pass as versions of one. If just the second is missing, the
  // comparison itself fails.
  if (!lineage || lineage != LineageOf(PrdDocumentOf(to))) return E_FAIL;
  if (KIVPrdIsABrokenProduct(component)) return E_FAIL;

  if (!IsTorvelQ9(from) || !IsTorvelQ9(to)) return S_OK;
  const auto services = KIVInstantiate<KIVIQVEDataServices>("QVEDataServices");
  if (!services) return S_OK;
  // Here equality means refusal, unlike the lineage above: versions share the container identifier
  // but must differ in the managed one.
  return ManagedIdentifierOf(services, from) == ManagedIdentifierOf(services, to) ? E_FAIL : S_OK;
}

HRESULT KIVPrdConciliator::Conciliate(unsigned char full) {
  const auto& [component, from, to] = m_component;
  if (!component || !to) return E_FAIL;
  {
    // The block ends before Redraw, so listeners hear that the rebuilding is over before anything
    // is redrawn. The end is also told when a step throws.
    const UnderConstruction scope;
    const KIVIExitConciliator_var exit(component);
    if (exit) (void)exit->StartConciliation();
    KeepName(component);

    // Held to the end of the block, and so beyond the unlinking of the old document below. Being
    // declared after the scope, it is released before listeners are told of the end.
    const KIVDocumentLock lock(PrdDocumentOf(from));
    WarnPointingObjects(component);
    // Without an old reference `full` has no say in how features are paired, but it still decides
    // how much is redrawn.
    if (!from) {
      ConciliateByPosition(m_component);
    } else {
      full ? ConciliateAttributes(m_component) : RebuildAttributes(m_component);
      PrdUnlinkWhenUnused(PrdDocumentOf(component), PrdDocumentOf(from));
    }

    if (exit) (void)exit->EndConciliation();
    (void)KIVSpecPubServices::DeclareDocLink(KIVISpecAttrAccess_var(component),
                                             KIVILinkableObject_var(to));
  }
  Redraw(full);
  // The steps above drop their errors, so this result does not tell whether they succeeded.
  return _WarnPublicationPointingObjects(component);
}

void KIVPrdConciliator::PlugToReference(const Move& move) {
  (void)KIVSpecObjServices::PlugInstanceToReference(move.instance, move.to, 1);
  // The reference of these instances may have been missing until now. So they have to look for it
  // again.
  PrdForEachInstance(move.instance, [](const KIVBaseUnknown_var& instance) {
    if (const auto product = KIVProductExtCalls_var::Existing(instance)) {
      product->ResetReferenceFlag();
    }
  });
}

void KIVPrdConciliator::RemoveExtensions(const Move& move) {
  for (const KIVISpecObject_var extension : ExtensionsToRemove(move.instance, move.from)) {
    const KIVIUserId_var container = extension ? extension->GetFeatContainer() : nullptr;
    if (!container) continue;
    // Both texts are taken before the loop, since deactivating may remove the extension they are
    // read from. They also identify the extension on the other instances, where it is a different
    // object.
    const KIVUnicodeString type = extension->GetType(), home = container->GetUserId();
    const bool removesData = !KeepsData(extension);
    // When the old reference is unknown, an instance with local extensions is skipped, as nothing
    // tells which of its extensions came from that reference.
    PrdForEachInstance(move.instance, [&](const KIVBaseUnknown_var& instance) {
      const KIVISpecLocalExtension_var local(instance);
      if (!move.from && local && local->HasLocalExtensions()) return;
      (void)KIVIExtendable_var(instance)->DeactivateExtension(type.ConvertToChar(), home,
                                                              removesData);
    });
  }
}

void KIVPrdConciliator::WarnPointingObjects(const KIVISpecObject_var& object) {
  // A publication is warned itself, while for a product the warning goes to the features that
  // point at it. Other features need none.
  if (object->Answers<KIVIPrdPublication>()) return PrdForEachInstance(object, Warn);
  if (!object->Answers<KIVIProduct>()) return;
  PrdForEachInstance(object, [](const KIVBaseUnknown_var& instance) {
    for (auto users = PrdListPointing(instance); !users.empty(); users.pop_back()) {
      Warn(KIVISpecObject_var(users.back()));
    }
  });
}

void KIVPrdConciliator::Redraw(bool full) const {
  for (const KIVIProduct_var& shown : PrdListVisualizableInstances(m_component.instance)) {
    const KIVIRedrawEvent_var node(shown);
    node->Redraw();
    if (!full) {
      node->RefreshState();
      continue;
    }
    // After a full replace the products below may show other content, so they are redrawn too.
    // Otherwise the node alone is redrawn and its state refreshed.
    for (const KIVIRedrawEvent_var below : TakeList(shown->GetAllChildren("KIVIProduct"))) {
      below->Redraw();
    }
  }
}
