#include "platform/knowledge/KIVCkeType.h"

#include <charconv>

namespace {

int IsEnumerationType(KIVBaseUnknown* type) {
  return dynamic_cast<KIVCkeType&>(*type).IsEnumeration();
}

int IsDimensionType(KIVBaseUnknown* type) {
  return dynamic_cast<KIVCkeType&>(*type).Unit() != nullptr;
}

HRESULT FindAttribute(const KIVIAttributesDescription& description,
                      const KIVUnicodeString& (KIVAttributeInfos::*nameOf)() const,
                      const KIVUnicodeString& name, KIVAttributeInfos*& copy) {
  copy = nullptr;
  KIVListValKIVAttributeInfos attributes;
  if (const HRESULT result = description.List(&attributes); FAILED(result)) return result;
  for (const KIVAttributeInfos& attribute : attributes) {
    if ((attribute.*nameOf)() != name) continue;
    copy = new KIVAttributeInfos(attribute);
    return S_OK;
  }
  return E_FAIL;
}

}  // namespace

KIV_DEFINE_CLASS(KIVCkeUnit, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICkeUnit, KIVCkeUnit)

KIV_DEFINE_CLASS(KIVCkeType, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICkeType, KIVCkeType)
KIV_TIE(KIVIAttributesDescription, KIVCkeType)
KIV_TIE(KIVIListenedType, KIVCkeType)
KIV_TIE_IF(KIVIEnumereType, KIVCkeType, IsEnumerationType)
KIV_TIE_IF(KIVICkeMagnitude, KIVCkeType, IsDimensionType)

HRESULT KIVCkeType::List(KIVListValKIVAttributeInfos* attributes, unsigned char inherited) const {
  if (!attributes) return E_POINTER;
  if (inherited && m_definition.superType) {
    if (const HRESULT result = m_definition.superType->List(attributes, 1); FAILED(result)) {
      return result;
    }
  }
  // An instance lists a type and its super types into one list: each attribute must come once.
  for (const KIVAttributeInfos& own : m_definition.attributes) {
    if (!attributes->Locate(own)) attributes->Append(own);
  }
  return S_OK;
}

HRESULT KIVCkeType::AddInstanceListener(KIVIInstanceListener* listener) {
  return m_listeners.Add(listener);
}

KIVCkeType_var KIVCkeType::Derive(Definition definition) {
  definition.superType = this;
  definition.content = m_definition.content;
  definition.unit = m_definition.unit;
  definition.isEnumeration = m_definition.isEnumeration;
  return KIVNew<KIVCkeType>(std::move(definition));
}

HRESULT KIVIAttributesDescription::FindByName(const KIVUnicodeString& name,
                                              KIVAttributeInfos*& copy) const {
  return FindAttribute(*this, &KIVAttributeInfos::Name, name, copy);
}

HRESULT KIVIAttributesDescription::FindByNLSName(const KIVUnicodeString& name,
                                                 KIVAttributeInfos*& copy) const {
  return FindAttribute(*this, &KIVAttributeInfos::NLSName, name, copy);
}

KIVUnicodeString KIVCkeNumbersDisplay::DoubleToString(double value, const KIVICkeUnit_var& unit,
                                                      int mode) {
  char digits[32];
  char* const end =
      std::to_chars(digits, std::end(digits), value, std::chars_format::general, 15).ptr;
  const KIVUnicodeString number(std::string_view(digits, end - digits));
  return unit && mode == WithSymbol ? number + unit->Symbol() : number;
}
