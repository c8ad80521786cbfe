/*
 * Keeps the node of a product in step with its product, and decides what its short help says and
 * what its expansion loads. UpdateElem resets the node, then sets its look, the automatic
 * expansion and the mark of the edited product, in this order. The short help comes from a
 * provider of the document or else from the document's attributes. GetExpansionMode and
 * ProcessAfterExpand belong together: the first offers the expansion of a product of which only
 * the picture is loaded, and the second then loads its structure.
 */
#include "product/tree/KIVAsmProductMethod.h"

#include "platform/document/KIVDocument.h"
#include "platform/exchange/KIVOtherApplications.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIUIActivate.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/tree/KIVNavigInstance.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIReferenceDocument.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdSwitches.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

constexpr int kActiveDisplayCode = 245;

// The mark of the product that is being edited

/// Whether the edited object is the product itself, or lies right below it.
bool StaysActive(const KIVIProduct_var& product, const KIVPathElement& edited) {
  if (product != edited.FindElement(IID_KIVIProduct)) return false;
  // The element before the last one decides. If the product is an ASMPRODUCT, the path (product,
  // sketch) passes, but (product, part, sketch) does not when the part is none. A path of one
  // element has nothing above it and passes.
  return edited.GetSize() < 2 || (*(edited.end() - 2))->IsAKindOf("ASMPRODUCT");
}

// Clears the mark in whatever editor the document has, but sets it only when that editor is the
// current one.
void UpdateActiveMark(KIVIGraphNode& node, const KIVIProduct_var& product) {
  const KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(PrdDocumentOf(product));
  if (!editor) return node.SetUIActiveMark(0);
  const KIVPathElement& edited = editor->GetUIActiveObject();
  if (!StaysActive(product, edited)) node.SetUIActiveMark(0);

  if (editor != KIVFrmEditor::GetCurrentEditor()) return;
  KIVBaseUnknown* const inPlace = edited.FindElement(IID_KIVIUIActivate);
  if (!inPlace || product != edited.FindElement(IID_KIVIProduct)) return;
  // The activated object itself has to be a product to get the mark. When it is something inside
  // the product, only the fathers are redrawn.
  if (inPlace->Answers<KIVIProduct>() && !node.GetUIActiveMark()) {
    node.SetUIActiveMark(1);
    node.SetDisplayCode(kActiveDisplayCode);
  }
  // Starts with the father, so the product itself is not redrawn, and ends above the root, where
  // there is no father.
  for (KIVIProduct_var father = product; (father = father->GetFatherProduct());) {
    PrdRedraw(father);
  }
}

// Short help

bool ContainsOneOf(const KIVUnicodeString& name, const char* words) {
  for (KIVToken tokens(words); !tokens.IsAtEnd();) {
    const KIVUnicodeString word = tokens.GetNextToken(";");
    // A word may stand anywhere in the name: "Mass;Cost" finds "TotalCost" at position 5. Empty
    // words, as in "Mass;;Cost", are passed over.
    if (!word.IsEmpty() && name.SearchSubString(word) >= 0) return true;
  }
  return false;
}

// An unknown type or a value that cannot be read gives an empty text, so the attribute is still
// listed, as "name = ".
KIVUnicodeString ValueOf(KIVIOmbDocumentReadAttribute& attribute, int type) {
  KIVUnicodeString text;
  double real = 0;
  int integer = 0;
  if (type == tk_string) {
    (void)attribute.GetValue(text);
  } else if (type == tk_double && SUCCEEDED(attribute.GetValue(real))) {
    // By printf's rules this is ten significant digits with the trailing zeros kept: 2.5 becomes
    // 2.500000000.
    text.BuildFromNum(real, "%#6.10G");
  } else if (type == tk_integer && SUCCEEDED(attribute.GetValue(integer))) {
    text.BuildFromNum(integer);
  } else if (type == tk_boolean && SUCCEEDED(attribute.GetValue(integer))) {
    text = integer ? "TRUE" : "FALSE";
  }
  return text;
}

/// Lists the attributes whose names contain one of the words. Leaves the text alone when the
/// document has no attributes at all.
void GetAttributeShortHelp(const KIVIProduct_var& product, const char* words,
                           KIVUnicodeString& text) {
  const KIVIReferenceDocument_var designed(product);
  KIVDocument* const document = designed ? designed->GetDocument() : nullptr;
  // The reference document goes first; the document that holds the product is only the substitute
  // when there is none.
  const KIVIOmbPLMDocumentProperties_var properties = document ? document : PrdDocumentOf(product);
  KIVListValKIVBaseUnknown_var* list = nullptr;
  if (properties) (void)properties->ListAttributes(list);
  const auto attributes = TakeList(list);
  if (attributes.IsEmpty()) return;

  // From here on the text is replaced. If no attribute matches the words, it ends up empty.
  text = "";
  for (const KIVIOmbDocumentReadAttribute_var attribute : attributes) {
    int type = 0;
    KIVUnicodeString name;
    if (attribute && SUCCEEDED(attribute->GetType(type)) && type != 0 &&
        SUCCEEDED(attribute->GetName(name)) && ContainsOneOf(name, words)) {
      text += name + " = " + ValueOf(*attribute, type) + "\n";
    }
  }
}

// Expansion

bool HasOnlyItsPicture(KIVIProduct_var product) {
  // While the reference is not loaded, its representations are unknown.
  if (product->GetReferenceProduct() && !PrdDefaultRepOf(product)) return false;
  // If the mode cannot be found out, the product does not count as a mere picture, and nothing is
  // loaded for it.
  KIVUnicodeString mode;
  return SUCCEEDED(KIVPrdWorkModeServices::CurrentWorkMode(mode, product)) && mode == kPrdVisuMode;
}

}  // namespace

KIV_DEFINE_CLASS(KIVAsmProductMethod, KIVNodeExtension, KIVDataExtension, "ASMPRODUCT_node")
KIV_TIE(KIVINavigElement, KIVAsmProductMethod)
KIV_TIE(KIVINavigModify, KIVAsmProductMethod)
KIV_TIE(KIVINavigNodeCtrl, KIVAsmProductMethod)

void KIVAsmProductMethod::UpdateElem(KIVNavigInstance* instance) {
  const KIVIGraphNode_var node(this);
  if (!Get_PrdDoRedraw() || !node) return;
  // UpdateIconAndMask only adds masks and takes none away, so the node has to be reset before it.
  node->Reset();
  const KIVIProduct_var product(instance ? instance->GetReference() : nullptr);
  if (!product) return;
  UpdateIconAndMask(instance);
  if (!KIVPrdIsItARootProduct(product)) FollowAutomaticExpand();
  UpdateActiveMark(*node, product);
}

HRESULT KIVAsmProductMethod::ModifyShortHelp(KIVUnicodeString& text) {
  // A provider has the last word even if its text is empty, because GetShortHelpFromPDM ignores
  // what the provider returns.
  if (GetShortHelpFromPDM(text) == S_OK) return S_OK;
  const char* const words = KIVGetEnv("ENABLE_ATTRIBUTE_SHOW");
  if (words && *words) GetAttributeShortHelp(Product(), words, text);
  return S_OK;
}

HRESULT KIVAsmProductMethod::GetShortHelpFromPDM(KIVUnicodeString& text) {
  const KIVIProduct_var product = Product();
  const auto providers =
      PrdProvidersOf(KIVIProviders_var(PrdDocumentOf(product)), IID_KIVIPrdNodeShortHelpProvider);
  // Two or more providers count as none, since nothing says which of them should win.
  const KIVIPrdNodeShortHelpProvider_var provider =
      providers.size() == 1 ? providers[0].Get() : nullptr;
  if (!provider) return E_FAIL;
  (void)provider->GetShortHelp(product.GetComponent(), text);
  return S_OK;
}

void KIVAsmProductMethod::ProcessAfterExpand() {
  if (const KIVIProduct_var product = Product()) {
    // Asks for the mode first, so a product that already has its structure is not switched again.
    if (!KIVPrdDevelFlags::OldPartialLoadErgo() && HasOnlyItsPicture(product)) {
      PrdTryWorkMode(kPrdProdMode, product, product);
    }
    PrdRedraw(product);
  }
  // The base class comes last, after the structure was requested, and also runs when the node has
  // no product.
  KIVNodeExtension::ProcessAfterExpand();
}

HRESULT KIVAsmProductMethod::GetExpansionMode(ExpansionMode& mode) {
  const KIVIProduct_var product = Product();
  if (KIVPrdDevelFlags::OldPartialLoadErgo() || !product ||
      (FAILED(product->IsAssociatedToShape("Any")) && !HasOnlyItsPicture(product))) {
    return KIVNodeExtension::GetExpansionMode(mode);
  }
  // Offers the expansion even while the children are still unknown; ProcessAfterExpand loads them.
  mode = Always;
  return S_OK;
}

KIVIProduct_var KIVAsmProductMethod::Product() {
  const KIVNavigInstance* const instance = GetAssociatedInstance();
  return instance ? instance->GetReference() : nullptr;
}

void KIVAsmProductMethod::FollowAutomaticExpand() {
  // With the setting off, the node gets no depth from here.
  if (!KIVPrdSettings::AutomaticExpand()) return PrdStopEndlessExpansion(*this);
  if (KIVNavigController* const controller = PrdControllerAbove(*this)) {
    controller->SetDepth(KIVIsEnvSet("PS_ZYN13_RI403936") ? 0 : -1);
  }
}
