// Adds the copies of a paste to the structure. They already lie in the right container, and the
// documents that they use are linked.

#include "product/clipboard/ObjectCCP_ASM.h"
#include "product/pointing/PrdPointing.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVIAlias.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/exchange/KIVWBSServices.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVIProperty.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"
#include "product/clipboard/PrdCCPChecks.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/context/PrdContextRepositories.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVNameServerModification.h"
#include "product/naming/PrdNameServers.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

void ForgetInstanceDescriptions(const PrdObjects& objects) {
  constexpr int kMoved = KIVCCPCut | KIVCCPDragAndDrop;
  if (!KIVPrdSettings::UnsetInstDesc() || !KIVIsEnvSetOnce("PS_Unset_Instance_Description") ||
      (KIVCCP_Actor::GetCCPType() & kMoved) == kMoved) {
    return;
  }
  for (const KIVIPrdProperties_var properties : objects) {
    if (properties) (void)properties->SetDescriptionInst("");  // data management may forbid it
  }
}

/// Pastes those of the objects that are breakdowns of the product (KIVIPCORoot). Answers the ones
/// that the target has accepted.
PrdObjects PasteBreakdowns(const PrdObjects& objects, const KIVIProduct_var& target) {
  PrdObjects taken;
  const KIVIPCOManager_var manager(target);
  if (!manager || !KIVPrdIsItARootProduct(target)) return taken;
  for (const KIVIPCORoot_var root : objects) {
    const KIVISpecObject_var feature(root);
    if (!feature || feature->GetFather()) continue;
    KIVUnicodeString name;
    (void)root->GetName(name);
    if (FAILED(manager->AddPCO(name, root))) continue;
    taken.Append(KIVBaseUnknown_var(root));
    KIVIRedrawEvent_var(manager)->Redraw();
  }
  return taken;
}

/// Removes properties that identify the source in a database. There must be only one object with
/// them.
void RemoveExcludedProperties(const PrdObjects& pasted) {
  for (const KIVIProperty_var properties : pasted) {
    if (SUCCEEDED(KIVIProduct_var(properties)->IsReference())) continue;
    for (const char* const name : {"mxid", "PointedFileName"}) {
      if (properties->is_property_defined(name)) properties->delete_property(name);
    }
  }
}

/// One paste into one target, whose reference is loaded.
class Placement {
 public:
  Placement(const KIVIProduct_var& target, const KIVFormat* format)
      : m_target(target), m_father(target->GetReferenceProduct()), m_format(format) {
    (void)KIVPrdCCPLocalDataProvider::SharedProvider(m_records.Out());
  }

  /// Products that return to the place from which they were cut are pasted first. Otherwise another
  /// product of the same name could take their name, and with it all that is joined to them.
  void PutReturningFirst(PrdObjects& objects) {
    std::stable_partition(objects.begin(), objects.end(), [&](const KIVBaseUnknown_var& object) {
      return m_records->RecordOf(m_format, object).ComesBackBelow(m_target);
    });
  }

  PrdObjects PasteLinked(const PrdObjects& objects) {
    KIVICkeSignature_var insert, inserted;
    (void)KIVPrdPrivateServices::GetKnowledgeEvent("Insert", insert.Out());
    (void)KIVPrdPrivateServices::GetKnowledgeEvent("Inserted", inserted.Out());

    PrdObjects pasted;
    for (const KIVIProduct_var product : objects) {
      if (!product || KIVISpecObject_var(product)->GetFather()) continue;
      Plug(product);
      ForEachBelow(product, [&](const KIVIProduct_var&, const KIVIProduct_var& recorded) {
        (void)m_records->PasteApplicativeData(m_format, recorded, m_target);
      });
      pasted.Append(product);
      PrdAnnounceOne(m_father, KIVNew<KIVPrdProductAddedNotification>(m_father, product));
      if (insert) KIVPrdPrivateServices::SendKnowledgeEvent(m_father, product, insert);
      if (inserted) {
        KIVPrdPrivateServices::SendKnowledgeEvent(product->GetReferenceProduct(), product,
                                                  inserted);
      }
    }
    m_records->MoveContextsTo(m_format, pasted, m_target);
    RemoveExcludedProperties(pasted);
    return pasted;
  }

  void PasteBreakLink(PrdObjects& objects) {
    PrdObjects pasted, others;
    std::vector<KIVIProduct_var> tops;
    m_new.insert(objects.begin(), objects.end());
    for (const KIVBaseUnknown_var& object : objects) {
      const KIVIProduct_var product(object);
      const KIVISpecObject_var feature(product);
      if (feature && feature->GetNumberOfInstances() > 0) continue;
      if (feature && !feature->GetFather()) {
        tops.push_back(product);
      } else {
        others.Append(object);
      }
    }

    for (const KIVIProduct_var& product : tops) {
      const KIVIProduct_var reference = ResolveReferenceProduct(product);
      if (!reference) continue;
      NameNewReferences(reference,
                        m_records->RecordOf(m_format, product).StaysInDocument(m_target));
      if (reference == product) {
        KIVIAProduct_var component;
        KIVPrdPrivateServices::ReleaseError(
            KIVIAProducts_var(m_father)->AddComponent(KIVIAProduct_var(product), component.Out()));
      } else {
        PasteInstanceOfNew(product);
      }
      pasted.Append(product);
    }
    m_records->MoveContextsTo(m_format, pasted, m_target);
    for (const KIVIPrdContextInput_var input : others) {
      if (input) LiftTarget(input);
    }
    RemoveExcludedProperties(pasted);
    pasted.Append(others);
    objects = std::move(pasted);
  }

 private:
  void Plug(const KIVIProduct_var& product) {
    const auto place =
        m_records->RecordOf(m_format, product).PlaceFor(KIVISpecObject_var(product), m_target);
    if (place) place->TakeIdentity();
    (void)KIVProductExtCalls_var(m_father)->PlugInstance(
        product);  // the father was asked before the copy
    if (place) place->TakePlaces();
    KIVPrdGhostCBManager::AddGhostCB(product);
    // Without a noted position the product stays where it is, and a provider that fails adds
    // nothing; neither is a reason to refuse the paste.
    (void)m_records->PastePosition(m_format, product, m_target);
    (void)PasteApplicativeDataOnProviders(m_format, product, m_target);
  }

  void PasteInstanceOfNew(const KIVIProduct_var& product) {
    Plug(product);
    if (!KIVPrdIsItARootProduct(product->GetReferenceProduct())) {
      const KIVUnicodeString name = PrdInstanceNameOf(product);
      (void)KIVISpecObject_var(product)->SetName(name);
    }
    for (const KIVIPrdDiscipline_var discipline : TakeList(product->ListDisciplines())) {
      PrdObjects* connections = nullptr;
      if (discipline) (void)discipline->ListConnections(connections, nullptr);
      for (const KIVBaseUnknown_var& connection : TakeList(connections)) {
        (void)PasteApplicativeDataOnProviders(m_format, connection, discipline);
      }
    }
    // The user has cut a product and pasted it back into the same assembly. Colours and places that
    // this assembly gives to components below the product are then restored in this assembly only.
    const bool isBack = m_records->RecordOf(m_format, product).ComesBackTo(m_target);
    ForEachBelow(product, [&](const KIVIProduct_var& child, const KIVIProduct_var& recorded) {
      (void)PasteApplicativeDataOnProviders(m_format, recorded,
                                            isBack ? m_target : child->GetFatherProduct());
    });
    PrdAnnounceOne(m_father, KIVNew<KIVPrdProductAddedNotification>(m_father, product));
  }

  /// A part and its neighbour were pasted together, and the part uses the neighbour. Its input
  /// points at the neighbour in the father's reference, but its context lies in the assembly. Makes
  /// the input point at the neighbour as the assembly shows it.
  void LiftTarget(const KIVIPrdContextInput_var& input) {
    KIVIProduct_var context;
    KIVBaseUnknown_var target;
    if (FAILED(input->GetContext(context.Out())) || FAILED(input->GetObject(target.Out()))) return;
    const KIVIConnector_var connector(target);
    const KIVIProduct_var neighbour = PrdGetProductOfConnector(connector);
    if (!neighbour || PrdTopOf(neighbour) == PrdTopOf(context)) return;
    if (const KIVIProduct_var shown = neighbour->FindInstance(m_target)) {
      // When the input refuses this target, it keeps the present one.
      (void)input->SetObject(PrdConnectorTarget(connector).ConnectTo(shown));
    }
  }

  /// Gives each new local reference, from `top` down, a part number that is free in its document,
  /// or its former number when `top` was cut from that document (`isBack`). The components in these
  /// references then follow their activation parameters. Links and inputs in them register with
  /// their targets, which then tell them of renames.
  void NameNewReferences(const KIVIProduct_var& top, bool isBack) {
    for (std::vector<KIVIProduct_var> open{top}; !open.empty();) {
      const KIVIProduct_var reference = std::move(open.back());
      open.pop_back();
      if (!m_new.contains(reference) || KIVPrdIsItARootProduct(reference)) continue;
      if (!m_named.emplace(reference).second) continue;
      if (isBack) {
        PrdTakePartNumberAgain(reference, reference->GetPartNumber());
      } else {
        (void)KIVPrdServices::ComputePartNumberForCCP(reference);
      }
      PrdRecordForUndo<KIVNameServerModification>(reference, PrdPartNumbersOf(reference),
                                                  KIVIAlias_var(reference));
      for (const KIVIProduct_var component : TakeList(KIVISpecAttrAccess_var(reference)->ListValues(
               kPrdKeys.ASMPRODUCT_Component, "KIVIProduct"))) {
        KIVPrdGhostCBManager::AddGhostCB(component);
        open.push_back(ResolveReferenceProduct(component));
      }
      for (const KIVISpecObject_var& object : KIVSpecCopies::ListPresentTree(reference)) {
        if (object->Answers<KIVIPublicationImpacts>()) PrdFollowPath(object);
      }
    }
  }

  /// Calls `visit` for all products below `product`, last to first. Its second argument is the
  /// product that has the record: the same one, or the stored component that it shows.
  template <class Visit>
  void ForEachBelow(const KIVIProduct_var& product, Visit visit) {
    // Providers of applications may have data for every product, so the copies (KIVSpecCopies) of
    // all products below are made. The module's own provider has data only for those that exist.
    const bool hasOwnAlone = ListCopyDataProviders(PrdDocumentOf(product)).size() <= 1;
    const PrdObjects below = hasOwnAlone ? PrdListPresentBelow(product) : PrdAllBelow(product);
    for (int i = below.Size(); i >= 1; --i) {
      const KIVIProduct_var child = below[i];
      const bool isOwn =
          m_records->IsThereARecordForMe(m_format, child, KIVIPrdCCPProvider::StepAny) == S_OK ||
          CountRootLevelsUpTo(product, child) > 0;
      visit(child, isOwn ? child : KIVPrdPrivateServices::PrdGiveFirstInstance(child));
    }
  }

  const KIVIProduct_var m_target, m_father;
  const KIVFormat* const m_format;
  KIV_var<KIVPrdCCPLocalDataProvider> m_records;
  std::unordered_set<KIVBaseUnknown_var> m_new, m_named;
};

}  // namespace

PrdObjects ObjectCCP_ASM::Paste(PrdObjects& objects, PrdObjects* targets, const KIVFormat* format) {
  HoldProxiesOfPastedObjects(objects);
  RebuildFamilyProxiesOfPastedObjects(objects);
  RepointPastedConnectors(objects);
  ForgetInstanceDescriptions(objects);
  if (!format || !IsPasteAllowedOn(targets)) return {};

  const KIVIProduct_var target(this);
  if (format->IsNamed(kPrdBreakdownFormat)) return PasteBreakdowns(objects, target);
  // Materials are not moved to another container.
  if (format->IsNamed(kPrdMaterialFormat)) return ObjectCCP_SPEC::Paste(objects, targets, format);
  if (!PrdTakesComponents(target)) {
    (void)PrdRefuseComponents(target);
    return {};
  }
  Placement placement(target, format);
  placement.PutReturningFirst(objects);
  if (!IsBreakLink(format)) return placement.PasteLinked(objects);
  if (!KIVSpecWithoutCCPBreakLink()) placement.PasteBreakLink(objects);
  return {};
}
