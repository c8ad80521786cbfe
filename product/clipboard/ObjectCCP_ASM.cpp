/*
 * Carries out copy, update and deletion for one product, on top of the general feature behaviour
 * of ObjectCCP_SPEC. BoundaryExtract settles what is copied, and Create then makes either a linked
 * instance or a copy as new reference and notes the pair in the associations. Update relies on
 * those pairs to find the source of a copy again, completes the copy and checks it against the
 * target. For a deletion, BoundaryRemove asks the providers for consent, and Remove takes the
 * component out of the reference of its father.
 */
#include "product/clipboard/ObjectCCP_ASM.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICutAndPastable.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/document/clipboard/ObjectCCP_SPEC.h"
#include "platform/exchange/KIVWBSServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmNotify.h"
#include "platform/system/KIVAssert.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVVariant.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/clipboard/PrdCCPFormats.h"
#include "product/clipboard/PrdCCPProviders.h"
#include "product/clipboard/PrdCCPSession.h"
#include "product/documents/PrdInsertionRules.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdCopyServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

KIV_DEFINE_CLASS(ObjectCCP_ASM, ObjectCCP_SPEC, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVICutAndPastable, ObjectCCP_ASM)

namespace {

// Null when no editor is current. Both callers go on only when PrdGiveDocRootProduct finds a root
// product for the result.
KIVDocument* CurrentDocument() {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  return editor ? editor->GetDocument() : nullptr;
}

void RefreshBreakdownNodes() {
  KIVDocument* const document = CurrentDocument();
  KIVIContainer_var container;
  if (!PrdGiveDocRootProduct(document)) return;
  if (FAILED(KIVWBSServices::GetPCOContainer(document, container))) return;
  for (const KIVIRedrawEvent_var node : container->ListMembersHere("KIVIBasicPCO")) {
    if (node) node->Refresh();
  }
}

void RedrawBreakdownRoots() {
  const KIVIPCOManager_var manager = PrdGiveDocRootProduct(CurrentDocument());
  if (!manager) return;
  for (const KIVIRedrawEvent_var root : manager->ListRoots()) {
    if (root) root->Redraw();
  }
}

// Notes the pair first and then lets KIVSpecMapComponents pair what lies below the two. Returns 0
// without a copy, and otherwise the result of that mapping, which callers take as success when it
// is not 0.
int Associate(const KIVISpecObject_var& source, const KIVISpecObject_var& copy,
              KIVBaseUnknown_Associations& associations) {
  if (!copy) return 0;
  associations.AddAssociation(source, copy);
  int mapped = 0;
  return KIVSpecMapComponents(source, copy, associations, mapped);
}

void CheckTarget(const KIVIProduct_var& copy, const KIVBaseUnknown_Associations& associations,
                 const KIVFormat* format, const PrdObjects& targets) {
  // More than one target is refused before anything else is looked at. The list counts from 1, so
  // the single target is targets[1].
  if (targets.Size() > 1) PrdNewError("ProductERR_1003")->raise();
  const KIV_var<KIVPathElement> path(targets.IsEmpty() ? nullptr : targets[1]);
  const KIVIProduct_var target = path ? path->FindElement(IID_KIVIProduct) : nullptr;
  // A copy that lies below another copied product is not checked against the target itself.
  if (!target || HasCopiedAncestor(associations, copy)) return;

  const KIVIProduct_var father = target->GetReferenceProduct();
  const KIVIProduct_var reference = copy->GetReferenceProduct();
  KIVError_var error;
  // The order matters: both references must exist before the insertion rules can compare them. The
  // first objection found is the one that is raised.
  if (!father) {
    error = PrdNewError("ProductERR_802", {}, {PrdInstanceNameOf(target)});
  } else if (!reference) {
    // The link rules apply when the copy will use an existing reference. That is so for a linked
    // paste, for a root product whose document is not duplicated, and for a local reference that
    // was not copied along. For example, a component pasted as new whose local reference has no
    // source in the associations is checked as a link, while one whose reference was cloned with
    // it goes on to the rules for new references.
    error = PrdNewError("ProductERR_803", {}, {PrdInstanceNameOf(copy)});
  } else if (!IsBreakLink(format) ||
             (KIVPrdIsItARootProduct(reference) ? !PrdDuplicatesDocuments(format)
                                                : !associations.WasAssociatedTo(reference))) {
    error = PrdObjectionToLink(target, reference);
  } else if (!KIVSpecWithoutCCPBreakLink()) {
    error = PrdObjectionToNewReference(target, reference, PrdLatestCopyAsNew().isMove);
  }
  if (!error) return;
  // Must come before raise(), which leaves the function; otherwise the refused products would stay
  // in the structure.
  RemoveListedProducts(associations.GetIsAssociatedTo());
  error->raise();
}

/// The clone may have been asked whether it is a reference before its own reference was set. Makes
/// it find out again.
void CompleteNewReference(const KIVIProduct_var& copy, const KIVFormat* format) {
  const KIVISpecObject_var feature(copy);
  const KIVIProduct_var model = feature->GetReference();
  if (!model) return;
  KIVProductExtCalls_var(model)->ResetReferenceFlag();
  // A model that is itself a reference has no component state to hand over, so the copy is
  // complete here.
  if (SUCCEEDED(model->IsReference())) return;

  // When nothing was recorded for the copy, it takes over the activation, the active representation
  // and the colours of the component from which it was made.
  KIV_var<KIVPrdCCPLocalDataProvider> records;
  (void)KIVPrdCCPLocalDataProvider::SharedProvider(records.Out());
  // Compared with S_OK and not tested with SUCCEEDED, because S_FALSE would pass that test as
  // well.
  if (records->IsThereARecordForMe(format, copy, KIVIPrdCCPProvider::StepAny) != S_OK) {
    (void)KIVPrdServices::PrdCopyVolatileData(model, copy, 1, /*withGraphics=*/1);
  }
}

// Removal

bool IsContextOfItsReference(const KIVIProduct_var& product) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  // Contexts count from 1. Without a reference the count is 0 and the loop does not run, so the
  // answer is false.
  for (int i = reference ? reference->GetContextCount() : 0; i >= 1; --i) {
    KIVIProduct_var context;
    if (SUCCEEDED(reference->GetContext(i, context.Out())) && context == product) return true;
  }
  return false;
}

void WarnOfDeletedContext(const KIVUnicodeString& document, const KIVUnicodeString& component) {
  // Remove passes an empty name when the product was no context or its reference has no document;
  // there is nothing to report then.
  if (document.IsEmpty()) return;
  const auto warning = PrdNewError<KIVInputError>("ProductERR_807", {document}, {component});
  warning->SetInformationOnErrorType(KIVErrorTypeWarning);
  KIVNew<KIVFrmNotify>(KIVApplicationFrame::GetMainWindow(), "CtxCompDeletionWarn", 0x8140200)
      ->DisplayBlocked(warning->GetNLSMessage(), "Warning Message");
}

/// Deletes a component that is listed by its father, but not by the father's reference.
void RemoveFromFatherAlone(const KIVIProduct_var& product, const KIVIProduct_var& father) {
  // The list is synchronized before the product is taken out of it. Both results are ignored,
  // since Remove judges the outcome by whether the product still exists.
  KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
  (void)KIVSpecSynchronizeAttribute(KIVISpecObject_var(father), components);
  (void)KIVISpecAttrAccess_var(father)->RemoveSpecObject(components, product);
  KIVIRedrawEvent_var(father)->Redraw();
}

}  // namespace

int ObjectCCP_ASM::BoundaryExtract(PrdObjects& boundary, const PrdObjects* selection,
                                   const KIVFormat* format) const {
  if (!format) return 0;
  const int result = ObjectCCP_SPEC::BoundaryExtract(boundary, selection, format);
  if (format->IsNamed(kPrdLightCopyFormat)) RefreshBreakdownNodes();
  // The remaining step concerns copies as new reference whose source lies outside the clipboard.
  // In all other cases the result of the base class stands.
  if (!IsBreakLink(format) || KIVSpecWithoutCCPBreakLink() || IsNull() || LiesInClipboard(this)) {
    return result;
  }

  const KIVIProduct_var product(this);
  // The product may be shown by an assembly above, while the first instance is the stored
  // component behind it. When the two differ, the providers are told that this component stands
  // for the product, provided that they have a copy record for the product or no ancestor of it is
  // in the boundary.
  const KIVIProduct_var first = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
  if (first && first != product &&
      (SUCCEEDED(HasCopyRecordOnProviders(format, product, KIVIPrdCCPProvider::StepSource)) ||
       AncestorPositionInList(boundary, product) == 0)) {
    (void)SetCloneOnProviders(format, product, first, KIVIPrdCCPProvider::StepBoundary);
  }
  // Counted again here instead of returning the earlier result.
  return boundary.Size();
}

int ObjectCCP_ASM::Create(KIVBaseUnknown_Associations& associations, const KIVFormat* format) {
  if (!format) return 0;
  // A product can be reached more than once in a copy. The existing pair counts as success, so no
  // second copy is made.
  if (associations.IsAssociatedTo(this)) return 1;
  if (!IsBreakLink(format)) return CreateLinked(associations);
  if (KIVSpecWithoutCCPBreakLink()) return 0;

  return CreateAsNew(associations, format);
}

int ObjectCCP_ASM::CreateLinked(KIVBaseUnknown_Associations& associations) {
  const KIVISpecObject_var source(this);
  const KIVIContainer_var vSourceCont = source->GetFeatContainer();
  KIV_ASSERT(!!vSourceCont);
  // The caller must have paired the containers before the products, because the new instance is
  // created in the container found here.
  const KIVIContainer_var vTargetCont = associations.IsAssociatedTo(vSourceCont);
  KIV_ASSERT(!!vTargetCont);

  const KIVISpecObject_var reference = KIVIProduct_var(this)->GetReferenceProduct();
  // Without a reference there is nothing to make an instance of, so no pair is noted and the copy
  // counts as failed.
  if (!reference) return 0;
  return Associate(source, LoggedInstance(reference, source, vTargetCont), associations);
}

int ObjectCCP_ASM::CreateAsNew(KIVBaseUnknown_Associations& associations, const KIVFormat* format) {
  const KIVISpecObject_var source(this);
  const KIVIProduct_var product(this);
  const KIVIContainer_var container = associations.IsAssociatedTo(source->GetFeatContainer());
  if (!container) return 0;

  // This branch serves the copy into the clipboard. When the source already lies there, the paste
  // takes the general way below.
  if (KIVPrdIsItARootProduct(product) && !LiesInClipboard(source)) {
    const KIVISpecObject_var copy = CloneWithNewReference(source, source, container);
    if (!Associate(source, copy, associations)) return 0;
    // Called for its effect: with create set, the copy has its own bag for 3D representations from
    // the start.
    GetBagRepFeature(copy, KIVRep3D, /*inContext=*/1, /*create=*/1, /*ownOnly=*/0);
    return 1;
  }
  // The user has copied a component from deep in the structure. The fathers between it and its
  // reference are not copied, so the copy is linked to the reference directly.
  if (KIVSpecCopies::IsCopy(source) && !associations.IsAssociatedTo(source->GetFather())) {
    // Reduces the mapping result to 1 or 0, as the branch above answers.
    return CreateLinked(associations) != 0;
  }
  const int result = ObjectCCP_SPEC::Create(associations, format);
  // The base class notes the clone in the associations, so it is looked up there. Nothing is
  // logged when no clone was made.
  if (const KIVISpecObject_var copy = associations.IsAssociatedTo(this)) LogCreationOfCopy(copy);
  return result;
}

int ObjectCCP_ASM::Update(KIVBaseUnknown_Associations& associations, const KIVFormat* format,
                          PrdObjects* targets) {
  if (!format || IsNull()) return 0;
  // The base class goes first, since the steps below work on the references of the copy and need
  // them to be set.
  const int result = ObjectCCP_SPEC::Update(associations, format, targets);
  const KIVIProduct_var copy(this);
  const bool isInClipboard = LiesInClipboard(this);
  if (IsBreakLink(format) && !KIVSpecWithoutCCPBreakLink()) CompleteNewReference(copy, format);
  // For a copy outside the clipboard the handle is built from null, which skips this step. The
  // colours below use the same pattern.
  if (const KIVIProductPCO_var breakdown{isInClipboard ? copy : nullptr}) {
    breakdown->AfterClipboardUpdate();
  }
  // Gives the clone in the clipboard the colours that the user saw on its source. These can come
  // from a scene or from any assembly above, and the clone itself has only those of the topmost
  // one. A pasted product has the colours already.
  if (const KIVIProduct_var source{isInClipboard ? associations.WasAssociatedTo(copy) : nullptr}) {
    (void)KIVPrdCopyServices::PrdCopyGraphicProperties(source, copy, /*sendEvents=*/0, 1);
  }
  // Comes last because it may throw and delete the products of the paste. Without targets, as the
  // test shows, there is no place to check against.
  if (targets) CheckTarget(copy, associations, format, *targets);
  return result;
}

int ObjectCCP_ASM::BoundaryRemove(PrdObjects& boundary, const PrdObjects* selection,
                                  const KIVFormat* format) const {
  // Starts as true, so the removal goes ahead unless the providers clear it. After a refusal the
  // answer is 0 and the boundary is left as it was.
  bool mayRemove = true;
  (void)AskDeleteProviders(this, mayRemove);
  // A product whose reference is missing can be removed like any other.
  return mayRemove ? ObjectCCP_SPEC::BoundaryRemove(boundary, selection, format) : 0;
}

int ObjectCCP_ASM::Remove(PrdObjects&, const KIVFormat*) {
  const KIVIProduct_var product(this);
  const KIVIProduct_var father = product->GetFatherProduct();
  const KIVIProduct_var owner = father ? father->GetReferenceProduct() : nullptr;
  if (!owner) return 0;
  // The selected product may be a view from an assembly above. What has to go is the component
  // stored in the father's reference. If reference R holds component C and R is used twice,
  // removing C through either use removes it from both.
  const KIVIProduct_var component = product->FindInstance(owner);
  if (!component) {
    RemoveFromFatherAlone(product, father);
    return product->IsNull();
  }

  // Context, name and document are read now, because the product may no longer exist after the
  // removal and the warning still needs them.
  const bool wasContext = IsContextOfItsReference(product);
  const KIVUnicodeString name = KIVIAlias_var(product)->GetAlias();
  const KIVDocument* const design = PrdDocumentOf(product->GetReferenceProduct());
  const KIVUnicodeString designName = wasContext && design ? design->displayName() : "";
  const bool isRemoved = SUCCEEDED(KIVIAProducts_var(owner)->Remove(KIVVariant(component)));
  // Only a successful removal of a context leads to the warning, and the flag is not asked for
  // otherwise.
  if (isRemoved && wasContext && TakeEmptyRemoveBoundaryFlag()) {
    WarnOfDeletedContext(designName, name);
  }
  RedrawBreakdownRoots();
  return isRemoved;
}
