/*
 * Describes the text properties of products in one table and reads their values, attribute keys
 * and displayed names through it. Code that walks or searches the table needs no case for a single
 * property. The source of a product is no text, so it has functions of its own.
 */
#include "product/naming/PrdProperties.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVMsgCatalog.h"

namespace {

using Keys = KIVPrdModelAccess;
using Properties = KIVIPrdProperties;

constexpr const char* kEditorCatalog = "KIVEditorProduct";

// Each attribute has to begin with one extra character, because Name() drops the first. Places
// above 0 must differ, or the parameter provider loses a row.
constexpr PrdTextProperty kProperties[] = {
    {"_PartNumber", 1, &Properties::GetPartNumber, &Keys::ASMPRODUCT_PartNumber},
    {"_Revision", 3, &Properties::GetRevision, &Keys::ASMPRODUCT_Revision},
    {"_Definition", 5, &Properties::GetDefinition, &Keys::ASMPRODUCT_Definition},
    {"_Nomenclature", 2, &Properties::GetNomenclature, &Keys::ASMPRODUCT_Nomenclature},
    {"_DescriptionRef", 4, &Properties::GetDescriptionRef, &Keys::ASMPRODUCT_DescriptionRef},
    {"_DescriptionInst", 0, &Properties::GetDescriptionInst, &Keys::ASMPRODUCT_DescriptionInst},
};

KIVUnicodeString Message(const KIVString& key, const char* fallback) {
  // An empty message counts as missing, so the user still gets a readable text.
  const KIVUnicodeString text = KIVMsgCatalog::BuildMessage(kEditorCatalog, key.c_str());
  return text.IsEmpty() ? fallback : text;
}

}  // namespace

KIVISpecAttrKey_var PrdTextProperty::KeyOf(const KIVISpecAttrAccess_var& product) const {
  // The fixed key needs no product; only the lookup by name does.
  if (key) return kPrdKeys.*key;
  return product ? product->GetAttrKey(attribute) : nullptr;
}

HRESULT PrdTextProperty::Read(const KIVIPrdProperties_var& product, KIVUnicodeString& text) const {
  // Calls through the raw pointer, so `product` must not be null.
  if (get) return (product.Get()->*get)(text);
  const KIVISpecAttrAccess_var values(product);
  text = values->GetString(KeyOf(values));
  return S_OK;
}

std::span<const PrdTextProperty> PrdTextProperties() { return kProperties; }

const PrdTextProperty* PrdFindTextProperty(const KIVUnicodeString& name) {
  for (const PrdTextProperty& property : kProperties) {
    if (name == property.Name()) return &property;
  }
  return nullptr;
}

KIVUnicodeString PrdPropertyName(const char* attribute, const char* fallback) {
  // "_Revision" is looked up as "KIVEditorProduct._Revision".
  return Message(KIVString("KIVEditorProduct.") + attribute, fallback);
}

KivProductSource PrdSourceOf(const KIVIPrdProperties_var& product) {
  // Set beforehand because the result of GetSource is ignored.
  KivProductSource source = KivProductSourceUnknown;
  (void)product->GetSource(source);
  return source;
}

KIVUnicodeString PrdSourceText(KivProductSource source) {
  switch (source) {
    case KivProductSourceUnknown:
      return Message("FrameProduct.sourceCombo.Unknown", "Unknown");
    case KivProductSourceMade:
      return Message("FrameProduct.sourceCombo.Made", "Made");
    case KivProductSourceBought:
      return Message("FrameProduct.sourceCombo.Bought", "Bought");
  }
  // Reached by a number converted to the enum that matches no case.
  return {};
}
