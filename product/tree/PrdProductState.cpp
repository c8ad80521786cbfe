/*
 * Works out the facts on which the icon and masks of a product depend. The constructor first asks
 * for the reference product. When there is one, its kind and the context are read from it; when
 * there is none, ReadLink derives the kind and the link from the stored instance. Fields that no
 * branch sets keep the defaults of the header.
 */
#include "product/tree/PrdProductState.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIProductRefRef.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

using State = PrdProductState;

bool IsFlexible(const KIVIProduct_var& product, const KIVIProduct_var& reference) {
  const KIVIBlockMovable_var block(product);
  // A product needs a father to count as flexible, so the root of a tree gives false.
  if (!block || !product->GetFatherProduct() || !block->IsSoft()) return false;
  const KIVDocument* const document = PrdDocumentOf(reference);
  // A missing document does not rule flexibility out; a document of the kind KIVPart does.
  return !document || !document->IsAKindOf("KIVPart");
}

/// Whether the instance is a copy of `original`, directly or through other copies.
bool IsCopyOf(const KIVISpecObject_var& instance, const KIVIProduct_var& original) {
  // The step to the next reference is part of the condition, so the instance itself is not
  // compared, and a null reference ends the loop.
  for (KIVISpecObject_var each = instance; (each = each->GetReference());) {
    const KIVIProduct_var product(each);
    // At a reference the chain has left the instances, so `original` cannot follow as a copied
    // one.
    if (product && SUCCEEDED(product->IsReference())) return false;
    if (each == original) return true;
  }
  return false;
}

State::Context ContextOf(const KIVIProduct_var& product, const KIVIProduct_var& reference) {
  const int count = reference->GetContextCount();
  if (count <= 0) return State::Context::kNone;
  KIVPrdLinkType type = KIVPrdOrdinaryContext;
  if (const KIVIProductRefRef_var typed = reference; typed && KIVPrdDevelFlags::ProtoRefRef()) {
    (void)typed->GetGlobalTypeContext(type);
  }
  if (type != KIVPrdOrdinaryContext) return State::Context::kNone;

  // The contexts are looked up among what is loaded; choosing a mask must not open documents.
  const KIVNoLoadScope noLoad;
  State::Context found = State::Context::kElsewhere;
  for (int index = 1; index <= count; ++index) {
    KIVIProduct_var context;
    if (reference->GetContext(index, context.Out()) != S_OK || !context) continue;
    if (context == product) return State::Context::kHere;
    // A match through copies is remembered but does not end the loop, since a later context can be
    // the product itself. With the contexts {original, product} the result is kHere.
    if (IsCopyOf(product, context)) found = State::Context::kInAnOriginalOfThis;
  }
  return found;
}

/// Call it while the reference of the product is not loaded. Sets `reference` and `link` of the
/// state from the stored link to the reference. This link belongs to the stored instance: `product`
/// itself, or the one of which it is a copy.
void ReadLink(const KIVIProduct_var& product, State& state) {
  if (KIVPrdServices::KIVPrdIsItAProxyProduct(product->GetFatherProduct())) return;
  KIVISpecObject_var top(product);
  while (const KIVISpecObject_var above = top->GetReference()) top = above;
  const KIVIProduct_var stored(top);
  const KIVIProduct_var father = stored ? stored->GetFatherProduct() : nullptr;
  if (!father || FAILED(father->IsReference())) return;

  const bool isExternal = top->SymbolIsExternal();
  state.reference = isExternal ? State::Reference::kRoot : State::Reference::kInternal;
  // An internal reference lies in the same document, so there is no other file to load it from and
  // its link counts as broken.
  state.link =
      isExternal && top->CanGetReference() ? State::Link::kNotLoaded : State::Link::kBroken;
}

// The tests go from the representation in session to the stored association, and a product with
// neither gives kNone.
State::Shape ShapeOf(const KIVIProduct_var& product, bool isLoaded) {
  const KIVIProductInSession_var session(product);
  if (!session) return State::Shape::kNone;
  if (session->GetActiveShapeRep()) return State::Shape::kActive;
  if (FAILED(product->IsAssociatedToShape("Any"))) return State::Shape::kNone;
  // The shape's document can be closed while its visualization file is shown.
  return isLoaded && PrdActiveRepOf(product) ? State::Shape::kActive : State::Shape::kInactive;
}

}  // namespace

PrdProductState::PrdProductState(const KIVIProduct_var& product) {
  const KIVIProduct_var designed = product->GetReferenceProduct();
  const KIVIPrdGhost_var ghost(product);
  isFlexible = IsFlexible(product, designed);
  isDeactivated = ghost && !ghost->IsActive();
  if (designed) {
    reference = KIVPrdIsItARootProduct(designed) ? Reference::kRoot : Reference::kInternal;
    context = ContextOf(product, designed);
  } else {
    ReadLink(product, *this);
  }
  // A deactivated product keeps the shape kNone, whatever is associated with it.
  if (!isDeactivated) shape = ShapeOf(product, /*isLoaded=*/designed != nullptr);
}
