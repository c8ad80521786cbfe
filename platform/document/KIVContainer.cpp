/*
 * Creates the containers of a document, names them and walks through what they hold. Both creating
 * functions go through Create, which makes its checks and then has the document's state add the
 * container. A walk leads either to the list of containers in that state or to the store of
 * features, depending on which container is asked and for what. Once a container is detached, its
 * document pointer is null and the methods that need a document return early.
 */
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

// An unknown name is free to use. A known one must be a late type only, and neither a document
// type nor a kind of "KIVSpecObject"; "KIVContainer" itself, being an implementation, is refused.
bool MayNameContainers(const KIVString& name) {
  const KIVMetaClass* const type = KIVMetaClass::Find(name.c_str());
  return !type || (type->GetKind() == KIVLateTypeOnly && !KIVDocumentType::Find(name.c_str()) &&
                   !type->IsAKindOf(KIVMetaClass::Find("KIVSpecObject")));
}

/// Finds the late type that the description names, or declares it. A late type that is a kind of
/// "KIVFeatCont" already keeps its super type, whatever the description says.
const KIVMetaClass* LateTypeOf(const KIVContainer::Description& description) {
  const KIVMetaClass* const type = KIVMetaClass::Find(description.type.c_str());
  if (type && type->IsAKindOf(KIVMetaClass::Find("KIVFeatCont"))) return type;
  return KIVMetaClass::DeclareLateType(description.type.c_str(), description.superType.c_str());
}

/// Makes a container in the document. Null when the document is foreign or about to close, and when
/// a file with this container could not be opened again.
KIVContainer* Create(KIVDocument* document, const KIVUnicodeString& identifier, const char* type,
                     const char* superType, bool isRoot) {
  if (!document) return nullptr;
  KIVDocumentState& state = document->State();
  if (state.IsLeaving() || state.type.content == KIVDocumentType::Content::Foreign) return nullptr;
  // Null types become empty strings here, and HasFittingTypes then refuses an empty type.
  KIVContainer::Description description{identifier, type ? type : "", superType ? superType : ""};
  if (identifier.IsEmpty() || state.FindContainer(identifier) || !description.HasFittingTypes() ||
      (isRoot && state.hasRoot)) {
    return nullptr;
  }
  if (isRoot) description.uuid = state.uuid;
  // Comes after all refusals, so that a failed call does not mark the document as changed.
  state.MarkChanged();
  return &state.AddContainer(description, isRoot);
}

}  // namespace

bool KIVContainer::Description::HasFittingTypes() const {
  return *type.c_str() && MayNameContainers(type) && MayNameContainers(superType);
}

KIVContainer::KIVContainer(KIVDocument& document, Description description)
    : m_document(&document), m_description(std::move(description)) {
  // Reads the member, since the parameter has been moved from.
  SetLateType(LateTypeOf(m_description));
}

// The identifier, uuid and stored flags can still be read afterwards.
void KIVContainer::Detach() {
  m_document = nullptr;
  (void)ChangeComponentState(KIVComponentLive, KIVComponentGone, nullptr);
}

void KIVContainer::VisitMembers(const char* interfaceName,
                                const std::function<bool(KIVBaseUnknown*)>& visit) const {
  if (!m_document) return;
  const KIVDocumentState& state = m_document->State();
  const bool wantsContainers = interfaceName && std::string_view(interfaceName) == "KIVIContainer";
  // The compound lists the applicative containers for any interface. The root does so only when
  // asked for "KIVIContainer"; for other interfaces, or null, it gives its own features from the
  // store.
  if (this == state.compound.Get() || (wantsContainers && this == state.RootContainer())) {
    VisitApplicativeContainers(interfaceName, visit);
  } else {
    state.store.VisitMembers(this, interfaceName, visit);
  }
}

void KIVContainer::VisitApplicativeContainers(
    const char* interfaceName, const std::function<bool(KIVBaseUnknown*)>& visit) const {
  const KIVDocumentState& state = m_document->State();
  // The root, if there is one, comes first and is skipped: of three containers, those at 1 and 2
  // are visited. Index and handle keep the loop valid if a visit adds containers. The walk ends
  // when a visit returns false.
  for (std::size_t i = state.hasRoot ? 1 : 0; i < state.containers.size(); ++i) {
    const KIVContainer_var container = state.containers[i];
    if ((!interfaceName || container->Answers(interfaceName)) && !visit(container->GetImpl()))
      return;
  }
}

void KIVContainer::SetUserId(const KIVUnicodeString& identifier) {
  // The search also finds this container, so setting the identifier it already has does nothing
  // and does not mark the document as changed.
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

// Built anew from the present names at each call, so the result changes when the document or the
// container is renamed.
_SEQUENCE_octet KIVContainer::GetName_B(int) {
  if (!m_document) return {};
  return KIVLinkName{
      KIVDocumentName::Of(*m_document), {}, {m_description.identifier.ConvertToChar()}}
      .Encode();
}

KIVBaseUnknown_var KIVIACreateRootContainer(KIVDocument* document, const char* lateType,
                                            const char* interfaceName, const char* superType) {
  // The late type serves as the identifier of the root, too.
  const KIVContainer* const root = Create(document, lateType, lateType, superType, true);
  if (!root) return nullptr;
  // Runs only if the root answers to KIVInit, and after the state has taken it in, so that
  // start-up code can already find it in the document.
  if (const KIVInit_var init = root) init->Init(1);
  return document->GetRootContainer(interfaceName);
}

KIVIContainer_var KIVGetApplicativeContainer(KIVDocument* document,
                                             const KIVUnicodeString& identifier) {
  return document ? document->State().FindContainer(identifier) : nullptr;
}

KIVIContainer_var KIVCreateApplicativeContainer(KIVDocument* document, const char* lateType,
                                                const char* superType,
                                                const KIVUnicodeString& identifier) {
  return Create(document, identifier, lateType, superType, false);
}
