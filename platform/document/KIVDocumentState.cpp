#include "platform/document/KIVDocumentState.h"

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVTime.h"

KIVDocumentState::KIVDocumentState(KIVDocument& owner, const char* lateType)
    : document(owner), type(*KIVDocumentType::Find(lateType)) {
  if (type.content == KIVDocumentType::Content::Foreign) uuid = KIVUuid::Nil();
}

KIVContainer& KIVDocumentState::AddContainer(const KIVContainer::Description& description,
                                             bool isRoot) {
  const KIVContainer_var container = KIVNew<KIVContainer>(document, description);
  containers.insert(isRoot ? containers.begin() : containers.end(), container);
  if (isRoot) {
    hasRoot = true;
    uuid = description.uuid;
  }
  store.AddContainer(container);
  return *container;
}

KIVContainer* KIVDocumentState::FindContainer(const KIVUnicodeString& identifier) const {
  for (const KIVContainer_var& container : containers) {
    if (container->Describe().identifier == identifier) return container;
  }
  return nullptr;
}

void KIVDocumentState::MarkChanged() {
  // Changes during the start-up do not count: the next open makes them again, so the user need not
  // be asked to save them.
  if (stage != Stage::Open) return;
  // Each saved state has a time of its own, also when two are saved in the same second: whoever has
  // drawn or copied the former one tells by it that it is out of date.
  modified = std::max<long long>(KIVTime().GetTimeInSeconds(), modified + (dirty ? 0 : 1));
  dirty = 1;
  if (std::exchange(tellsOfEdit, false)) {
    DispatchCallbacks(KIVSession::GetPtrSession(), KIVSession::FIRST_EDIT, nullptr, &document);
  }
}

KIVPointedDocument* KIVDocumentState::GetEntry(KIVDocument* target) {
  return &pointed.For(*target);
}

KIVIDocId* KIVDocumentState::GetId(KIVPointedDocument* entry) { return &entry->Id(); }

void KIVDocumentState::CountLinks(KIVPointedDocument* entry, int change) {
  entry->CountLinks(change);
}

KIVDocument* KIVDocumentState::Follow(KIVPointedDocument* entry, int flavor) {
  return entry->Follow(static_cast<KIVFlavorParam>(flavor));
}

bool KIVDocumentState::CanFollow(KIVPointedDocument* entry) { return entry->CanFollow(); }

void KIVDocumentState::ForgetFailure(KIVPointedDocument* entry) { entry->ForgetFailure(); }

void KIVDocumentState::ReportLostObject(KIVPointedDocument* entry) {
  const bool isClosing = IsLeaving() || (entry->Target() && entry->Target()->State().IsLeaving());
  if (!isClosing && !IsClipboard()) kiv_document::ReportLostObject(entry->Id().GetIdentifier());
}

_SEQUENCE_octet KIVDocumentState::Encode(const KIVFeatureLink& link) {
  if (!link.document) return {};
  return KIVLinkName{link.document->Name(), link.object, link.elements}.Encode();
}

bool KIVDocumentState::Decode(const _SEQUENCE_octet& bytes, KIVFeatureLink& link) {
  std::optional<KIVLinkName> name = KIVLinkName::Decode(bytes);
  if (!name) return false;
  link = {&pointed.For(name->document), std::move(name->object), std::move(name->elements)};
  return true;
}
