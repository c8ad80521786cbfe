#include "platform/document/KIVContainer.h"

#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVInit.h"
#include "platform/system/KIVMetaClass.h"

KIV_DEFINE_CLASS(KIVContainer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIContainer, KIVContainer)
KIV_TIE(KIVIUserId, KIVContainer)
KIV_TIE(KIVIUuid, KIVContainer)
KIV_TIE(KIVIStoredProjectFlag, KIVContainer)
KIV_TIE(KIVILinkableObject, KIVContainer)

namespace {

/// Type names come from files too, and late types belong to the whole process: a name that means
/// something else already, such as a class, a start-up or a document type, is never redefined.
const KIVMetaClass* LateTypeOf(const KIVContainer::Description& description) {
  const auto isContainerType = [](const KIVMetaClass* type) {
    return type->GetKind() == KIVLateTypeOnly && !KIVDocumentType::Find(type->GetName()) &&
           !type->IsAKindOf(KIVMetaClass::Find("KIVSpecObject"));
  };
  const KIVMetaClass* const type = KIVMetaClass::Find(description.type.c_str());
  const KIVMetaClass* const superType = KIVMetaClass::Find(description.superType.c_str());
  const KIVMetaClass* const plain = KIVMetaClass::Find("KIVFeatCont");
  if ((type && !isContainerType(type)) || (superType && !isContainerType(superType))) return plain;
  if (type && type->IsAKindOf(plain)) return type;
  return KIVMetaClass::DeclareLateType(description.type.c_str(), description.superType.c_str());
}

bool CanHoldContainers(const KIVDocument* document, const char* lateType) {
  return document && !document->State().IsLeaving() && lateType && *lateType &&
         document->State().type.content != KIVDocumentType::Content::Foreign;
}

}  // namespace

KIVContainer::KIVContainer(KIVDocument& document, Description description)
    : m_document(&document), m_description(std::move(description)) {
  SetLateType(LateTypeOf(m_description));
}

void KIVContainer::Detach() {
  m_document = nullptr;
  (void)ChangeComponentState(KIVComponentLive, KIVComponentGone, nullptr);
}

KIVListValKIVBaseUnknown_var KIVContainer::ListMembersHere(const char* interfaceName) const {
  KIVListValKIVBaseUnknown_var members;
  VisitMembers(interfaceName, [&](KIVBaseUnknown* member) {
    members.Append(member);
    return true;
  });
  return members;
}

void KIVContainer::VisitMembers(const char* interfaceName,
                                const std::function<bool(KIVBaseUnknown*)>& visit) const {
  if (!m_document) return;
  const KIVDocumentState& state = m_document->State();
  const bool wantsContainers = interfaceName && std::string_view(interfaceName) == "KIVIContainer";
  if (this == state.compound.Get() || (wantsContainers && this == state.RootContainer())) {
    VisitApplicativeContainers(interfaceName, visit);
  } else {
    state.store.VisitMembers(this, interfaceName, visit);
  }
}

void KIVContainer::VisitApplicativeContainers(
    const char* interfaceName, const std::function<bool(KIVBaseUnknown*)>& visit) const {
  const KIVDocumentState& state = m_document->State();
  for (std::size_t i = state.hasRoot ? 1 : 0; i < state.containers.size(); ++i) {
    const KIVContainer_var container = state.containers[i];
    if ((!interfaceName || container->Answers(interfaceName)) && !visit(container->GetImpl()))
      return;
  }
}

void KIVContainer::SetUserId(const KIVUnicodeString& identifier) {
  if (!m_document || identifier.IsEmpty() || m_document->State().FindContainer(identifier)) return;
  m_description.identifier = identifier;
  m_document->State().MarkChanged();
}

HRESULT KIVContainer::GetUuid(KIVUuid& out) {
  out = m_description.uuid;
  return S_OK;
}

HRESULT KIVContainer::GetStoredFlags(KIVListValKIVUnicodeString& flags) {
  flags = m_description.storedFlags;
  return S_OK;
}

_SEQUENCE_octet KIVContainer::GetName_B(int) {
  if (!m_document) return {};
  return KIVLinkName{
      KIVDocumentName::Of(*m_document), {}, {m_description.identifier.ConvertToChar()}}
      .Encode();
}

KIVBaseUnknown_var KIVIACreateRootContainer(KIVDocument* document, const char* lateType,
                                            const char* interfaceName, const char* superType) {
  if (!CanHoldContainers(document, lateType) || document->State().hasRoot) return nullptr;
  KIVDocumentState& state = document->State();
  KIVContainer& root =
      state.AddContainer({lateType, lateType, superType ? superType : "", state.uuid}, true);
  state.MarkChanged();
  if (const KIVInit_var init = &root) init->Init(1);
  return document->GetRootContainer(interfaceName);
}

KIVIContainer_var KIVGetApplicativeContainer(KIVDocument* document,
                                             const KIVUnicodeString& identifier) {
  return document ? document->State().FindContainer(identifier) : nullptr;
}

KIVIContainer_var KIVCreateApplicativeContainer(KIVDocument* document, const char* lateType,
                                                const char* superType,
                                                const KIVUnicodeString& identifier) {
  if (!CanHoldContainers(document, lateType) || identifier.IsEmpty()) return nullptr;
  KIVDocumentState& state = document->State();
  if (state.FindContainer(identifier)) return nullptr;
  state.MarkChanged();
  return &state.AddContainer({identifier, lateType, superType ? superType : ""}, false);
}
