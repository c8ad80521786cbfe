/*
 * Answers questions about classes, interfaces and late types from the one Dictionary, in which
 * DeclareLateType also enters new late types. Names are resolved to a KIVMetaClass first; the
 * tests for kinship and answers then work on the Type behind it.
 */
#include "platform/system/KIVMetaClass.h"

#include <algorithm>

#include "platform/system/KIVDictionary.h"

using kiv_detail::Answer;
using kiv_detail::Dictionary;
using kiv_detail::Type;

HRESULT KIVMetaClass::GetInterfaceId(const char* interfaceName, IID& out) {
  const KIVMetaClass* const meta = Find(interfaceName);
  // A class or late type of this name gets the zero identifier too, and so ends in E_FAIL like an
  // unknown name.
  out = meta && meta->GetKind() == KIVInterfaceKind ? Type::Of(*meta).identity : IID{};
  return out == IID{} ? E_FAIL : S_OK;
}

KIVListValKIVString KIVMetaClass::ListOfSupportedClass(const char* interfaceName) {
  KIVListValKIVString names;
  const KIVMetaClass* const interface = Find(interfaceName);
  for (const Type& type : Dictionary::Get().Types()) {
    const bool isOfComponents = type.m_kind == KIVLateTypeOnly || type.m_kind == KIVImplementation;
    if (isOfComponents && type.Answers(interface)) names.Append(type.m_name);
  }
  std::sort(names.begin(), names.end());
  return names;
}

KIVMetaClass* KIVMetaClass::DeclareLateType(const char* lateType, const char* superType) {
  if (!lateType) return nullptr;
  Dictionary& dictionary = Dictionary::Get();
  // This reference is used again after the second call of Named, so Named must not move types that
  // it has given out.
  Type& type = dictionary.Named(lateType);
  if (superType && kiv_detail::IsLateTypeName(superType)) {
    dictionary.SetSuperType(type, dictionary.Named(superType));
  }
  return &type;
}

int KIVMetaClass::IsAKindOf(const KIVMetaClass* other) const {
  const auto& lineage = Dictionary::Resolved(Type::Of(*this)).lineage;
  return std::find(lineage.begin(), lineage.end(), other) != lineage.end();
}

bool KIVMetaClass::Answers(const KIVMetaClass* interface) const {
  if (!interface) return false;
  // The root counts as answered by everything, so no tie is looked up for it.
  return interface == &Dictionary::Get().Root() ||
         Dictionary::FirstAnswer(Type::Of(*this), Type::Of(*interface));
}

// Looks along the chain for an answer with an extension and no condition. If the first has a
// condition and the second has none, the result is true: when the first refuses, the second steps
// in.
bool KIVMetaClass::AlwaysAnswers(const KIVMetaClass* interface) const {
  if (!interface) return false;
  const Answer* answer = Dictionary::FirstAnswer(Type::Of(*this), Type::Of(*interface));
  while (answer && (!answer->extension || answer->tie.condition)) answer = answer->next;
  return answer;
}
