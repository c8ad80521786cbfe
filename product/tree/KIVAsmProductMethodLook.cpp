/*
 * Chooses the icon of a product node and lays masks over it that show the product's state.
 * UpdateIconAndMask reads the state and the wishes of applications once, and Masks combines the
 * two according to the kind of reference. GetCustoIcon reduces all icon extensions to one icon and
 * a set of permissions. The masks of applications follow the standard ones, and the icon providers
 * come after those, so an icon from a provider replaces the one chosen before.
 */
#include <memory>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/tree/KIVNavigInstance.h"
#include "product/interfaces/KIVICustoIconProduct.h"
#include "product/interfaces/KIVICustoIconProductCentralMask.h"
#include "product/interfaces/KIVICustoIconProductDocumentMask.h"
#include "product/interfaces/KIVICustoIconProductPDMObjectMask.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/tree/KIVAsmProductMethod.h"
#include "product/tree/PrdProductState.h"

namespace {

using State = PrdProductState;

constexpr PrdMaskPlace kInset{2, 2}, kCentre{3, 3}, kDocumentCorner{12, 12}, kShapeCorner{12, 0};

/// The icon that applications have chosen for a product, and the masks that they allow on it.
struct Custom {
  KIVUnicodeString icon;
  // All masks are allowed until an extension forbids them; GetCustoIcon only ever clears these
  // flags.
  bool gears = true, broken = true, shape = true, context = true, flexible = true;
};

/// The extensions of the product that choose an icon. When it has none, those of its reference.
KIVListValKIVBaseUnknown_var IconExtensionsOf(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var found;
  // Each call overwrites `found`, so the result holds the extensions of the last object asked,
  // never a mixture.
  const auto ask = [&](const KIVIProduct_var& feature) {
    KIVListValKIVBaseUnknown_var* own = nullptr;
    if (const KIVIOsmExtendable_var other = feature) {
      (void)other->ListExtensions(IID_KIVICustoIconProduct, own);
    }
    found = own ? TakeList(own) : PrdListExtensions(feature, IID_KIVICustoIconProduct);
    return !found.IsEmpty();
  };
  // The conditions stop at the first object that has extensions. The first instance is asked only
  // when product and reference have none and the flag is on.
  if (!ask(product) && !ask(product->GetReferenceProduct()) &&
      KIVPrdDevelFlags::PS_ExtensionMasking()) {
    ask(KIVPrdPrivateServices::PrdGiveFirstInstance(product));
  }
  return found;
}

/// Of several extensions with an icon, the first in the list wins. The last one with an icon, and
/// all that stand before it, may forbid masks.
Custom GetCustoIcon(const KIVIProduct_var& product, bool isRoot) {
  Custom custom;
  const auto extensions = IconExtensionsOf(product);
  // Goes from the last extension to the first, so that an earlier icon overwrites a later one.
  // Take A with an icon, B without, C with an icon and D without: D is skipped, C sets its icon, B
  // may forbid masks, and A's icon wins.
  for (int position = extensions.Size(); position >= 1; --position) {
    const KIVICustoIconProduct_var wish = extensions[position];
    if (!wish) continue;
    KIVUnicodeString icon;
    const HRESULT result = isRoot ? wish->GetIconForProduct(icon) : wish->GetIconForComponent(icon);
    if (result == S_OK && !icon.IsEmpty()) custom.icon = icon;
    if (custom.icon.IsEmpty()) continue;

    // An answer other than 0 forbids the mask, although the method's name suggests the opposite.
    if (wish->IsPossibleToAddDocMask() != 0) custom.broken = false;
    if (wish->IsPossibleToAddRepMask() != 0) custom.shape = false;
    // The context and flexible masks can be forbidden only together with the gears. An extension
    // that allows the gears is not asked about them.
    if (wish->IsPossibleToAddGearsMask() == 0) continue;
    custom.gears = false;
    if (wish->IsPossibleToAddContextDesignMask() != 0) custom.context = false;
    if (wish->IsPossibleToAddFlexibleDesignMask() != 0) custom.flexible = false;
  }
  return custom;
}

/// The icon or mask that the object wants through this interface; empty when it wants none.
template <class Interface>
KIVUnicodeString MaskOf(const KIV_var<Interface>& object) {
  KIVUnicodeString name;
  // A name counts only with S_OK; with any other result it is dropped, even if it was filled in.
  return object && object->GetMask(name) == S_OK ? name : "";
}

/// The standard masks of one node, for each kind of reference.
struct Masks {
  void AddForRootRef() const {
    if (state.link == State::Link::kBroken) {
      // Takes the corner that the document mask has otherwise, so a broken link shows no document
      // mask.
      if (allowed.broken) Add("I_PRDBrokenMask", kDocumentCorner);
      if (allowed.gears) Add("I_PRDBrokenGearsMask");
    } else {
      if (allowed.gears) Add("I_PRDGearsMask");
      Add(documentMask, kDocumentCorner);
    }

    // Deactivation hides the masks for shape, context and flexibility.
    if (state.isDeactivated) {
      Add("I_MaskInactive");
    } else if (state.link == State::Link::kSound) {
      ApplyRepMask();
      ApplyCtxMask();
      if (state.isFlexible && allowed.flexible) Add("I_IsSoft");
    } else if (state.link == State::Link::kNotLoaded) {
      // A visible shape matters more than the missing link. The link mask appears only when there
      // is no active shape or its mask is forbidden.
      if (state.shape == State::Shape::kActive && allowed.shape) return ApplyRepMask();
      if (allowed.broken) Add("I_MaskLinkNotLoaded", kDocumentCorner);
    }
  }

  // Looks neither at the link nor at the context, unlike AddForRootRef.
  void AddForInternalRef() const {
    if (allowed.gears) Add("I_PRDGearsMask", kInset);
    Add(documentMask, kDocumentCorner);
    if (state.isDeactivated) return Add("I_MaskInactive");
    ApplyRepMask();
    if (state.isFlexible && allowed.flexible) Add("I_IsSoft2");
  }

  // Ignores the permissions of applications, just as UpdateIconAndMask ignores their icon in this
  // case.
  void AddForUnknownRef() const {
    Add("I_PRDGearsMask", kInset);
    Add("I_MaskUnresolved");
    Add(documentMask, kDocumentCorner);
  }

  void ApplyRepMask() const {
    if (!allowed.shape || state.shape == State::Shape::kNone) return;
    Add(state.shape == State::Shape::kActive ? "I_HasRepresentations" : "I_InactiveRep",
        kShapeCorner);
  }

  void ApplyCtxMask() const {
    // Every context state has two pictures, one of them for icons without gears. For kElsewhere
    // with the gears forbidden, it is "I_IsContextual2NoGears".
    if (!allowed.context) return;
    switch (state.context) {
      case State::Context::kNone:
        return;
      case State::Context::kHere:
        return Add(allowed.gears ? "I_IsContextual" : "I_IsContextualNoGears");
      case State::Context::kInAnOriginalOfThis:
        return Add(allowed.gears ? "I_MaskInstanceContext" : "I_MaskInstanceContextNoGears");
      case State::Context::kElsewhere:
        return Add(allowed.gears ? "I_IsContextual2" : "I_IsContextual2NoGears");
    }
  }

  void Add(const KIVUnicodeString& name, PrdMaskPlace place = kPrdOverIcon) const {
    PrdAddMask(node, name, place);
  }

  // The struct only refers to the node, the state and the permissions, so it must not outlive the
  // locals of UpdateIconAndMask.
  KIVIGraphNode& node;
  const State& state;
  const Custom& allowed;
  const KIVUnicodeString documentMask;
};

/// Sets the icon and the masks that a provider has for the product.
void AskIconProvider(KIVIIconProvider& provider, KIVBaseUnknown* product, KIVIGraphNode& node) {
  KIVUnicodeString icon;
  (void)provider.GetIcon(product, icon);
  // Without an icon from the provider, the node keeps the one it has.
  if (!icon.IsEmpty()) node.SetIcon(icon);

  KIVListValKIVUnicodeString names;
  int** array = nullptr;
  (void)provider.GetMasks(product, names, array);
  // The array and each record in it are taken over here and freed with `delete[]`, so a provider
  // must allocate them with `new[]`.
  const std::unique_ptr<int*[]> records(array);
  for (int i = 1; records && i <= names.Size(); ++i) {
    // Names count from 1 and records from 0. The record is taken over before the name is checked,
    // so it is freed even when the mask is skipped. There must be a record, or null, for each
    // name, and a record needs at least three numbers.
    const std::unique_ptr<int[]> record(records[i - 1]);
    KIVUnicodeString name;
    if (record && KIVGraphNode::isPixmapNameValid(names[i], name)) {
      node.AddMask(name, record[0], record[1], record[2]);
    }
  }
}

void AskIconProviders(const KIVIProduct_var& product, KIVIGraphNode& node) {
  const KIVIProviders_var registry = PrdDocumentOf(product);
  // Providers are asked in the order of the list, so the last one that has an icon decides it.
  for (KIVBaseUnknown* const each : PrdProvidersOf(registry, IID_KIVIIconProvider)) {
    const KIVIIconProvider_var provider(each);
    if (provider) PrdAskProvider([&] { AskIconProvider(*provider, product.GetComponent(), node); });
  }
}

}  // namespace

void KIVAsmProductMethod::UpdateIconAndMask(KIVNavigInstance* instance) {
  const KIVIGraphNode_var node(this);
  const KIVIProduct_var product(instance ? instance->GetReference() : nullptr);
  if (!node || !product) return;

  const State state(product);
  // Only a root reference asks for the product icon; the other kinds ask for the component icon.
  const Custom custom = GetCustoIcon(product, state.reference == State::Reference::kRoot);
  const KIVDocument* const document = PrdDocumentOf(product);
  KIVIDocEnvironment* const environment = document ? document->GetDocEnvironment() : nullptr;
  // Without an environment, the document mask is empty.
  const Masks masks{*node, state, custom, MaskOf<KIVICustoIconProductDocumentMask>(environment)};
  switch (state.reference) {
    case State::Reference::kRoot:
      node->SetIcon(custom.icon.IsEmpty() ? GetProductIconName() : custom.icon);
      masks.AddForRootRef();
      break;
    case State::Reference::kInternal:
      node->SetIcon(custom.icon.IsEmpty() ? GetComponentIconName() : custom.icon);
      masks.AddForInternalRef();
      break;
    case State::Reference::kUnknown:
      node->SetIcon(GetComponentIconName());
      masks.AddForUnknownRef();
      break;
  }
  // The product itself gives the central mask, while the PDM mask comes from the document's
  // environment.
  masks.Add(MaskOf<KIVICustoIconProductCentralMask>(product), kCentre);
  masks.Add(MaskOf<KIVICustoIconProductPDMObjectMask>(environment));
  AskIconProviders(product, *node);

  if (!state.isDeactivated) return;
  if (PrdIsKeptIn(PrdReferenceDocumentOf(product), "LOQ1")) {
    // The standard masks leave this corner free for a deactivated root or internal reference,
    // because they skip the shape mask.
    masks.Add("I_MaskInactive", kShapeCorner);
  }
}
