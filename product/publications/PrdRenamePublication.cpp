// Renaming a publication, and all paths that end at it.

#include "platform/document/KIVDocument.h"
#include "platform/exchange/KIVOtherApplications.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/KIVPrdPublicationExt.h"
#include "product/publications/KIVPrdPublisher.h"
#include "product/publications/KIVPrsPubImpacts.h"
#include "product/publications/PrdPublicationFeature.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/publications/PrdPublishNotifications.h"
#include "product/publications/PrdPublisher.h"

namespace {

/// The publication of the reference, which has to be renamed: all instances show its name. Empty
/// when it cannot have the new name.
KIVISpecObject_var RenamableOf(const KIVISpecObject_var& publication,
                               const KIVUnicodeString& newName) {
  const KIVIProduct_var product = publication->GetFather();
  const KIVISpecObject_var holder = PrdFindPublication(product, newName);
  const bool isTaken = holder && holder != publication;
  if (isTaken || !PrdIsPublicName(newName)) {
    PrdRefusePublication(isTaken ? "ProductERR_828" : "ProductERR_827", product, newName);
    return nullptr;
  }
  const KIVISpecObject_var renamable = PrdReferencePublication(publication);
  // Objects can wait for this publication since before the product was loaded. After the rename
  // they would not find the name any more, so they look now.
  if (renamable) PrdWakeWaiting(renamable->GetFather());
  return renamable;
}

KIVISpecObject_var FindRenamable(const KIVIPrdObjectPublisher_var& product,
                                 const KIVUnicodeString& oldName, const KIVUnicodeString& newName) {
  (void)PrdLoadedReferenceOf(product);
  const KIVISpecObject_var publication = PrdFindPublication(product, oldName);
  if (publication) return RenamableOf(publication, newName);
  PrdRefusePublication("ProductERR_835", product, oldName);
  return nullptr;
}

/// Appends to `objects` what points at the publication or at one of its instances, and for each
/// object, to `holders`, the publication or instance at which it points. Answers the publication
/// and its instances.
KIVListValKIVBaseUnknown_var CollectUsers(const KIVISpecObject_var& publication,
                                          KIVListValKIVBaseUnknown_var& objects,
                                          KIVListValKIVBaseUnknown_var& holders) {
  KIVListValKIVBaseUnknown_var instances;
  PrdForEachInstance(publication, [&](const KIVBaseUnknown_var& instance) {
    instances.Append(instance);
    for (const KIVBaseUnknown_var& object : PrdListPointing(instance)) {
      objects.Append(object);
      holders.Append(instance);
    }
  });
  return instances;
}

/// The input stops listening now. After the rename, its path no longer leads to the object that it
/// listens to.
void StopWatching(const KIVIPrdContextInput_var& input) {
  if (const KIVPrdRelayUserUpdate_var update = input) update->ResetForUpdate();
}

/// Undo record for renaming a publication. After the rename, the user may have pointed more objects
/// at the publication, by its new name. After an undo, that name means another publication or none,
/// so this record makes these objects follow their paths again.
class PublicNameReturn final : public KIVPrdSmallRecord {
 public:
  explicit PublicNameReturn(KIVBaseUnknown_var publication)
      : m_publication(std::move(publication)) {}

  void Redo() override { PrdForEachInstance(m_publication, PrdFollowPathsAtReplayed); }
  void Refuse() override { PrdForEachInstance(m_publication, PrdFollowPathsAtReplayed); }

 private:
  const KIVBaseUnknown_var m_publication;
};

/// Gives the publication its new name. The data-management log names `addressed`, which is the
/// publication or a copy of it.
void WriteName(const KIVISpecObject_var& publication, const KIVUnicodeString& name,
               KIVBaseUnknown* addressed) {
  PrdRenameListed(publication, name);
  (void)publication->SetName(name);
  PrdRecordForUndo<PublicNameReturn>(publication, publication);
  PrdWakeWaiting(publication->GetFather());
  PrdLogChange(publication, addressed, PdmName);
}

/// Renames the publication and the paths of the objects that point at it. With `asks`, a dialog
/// lets the user choose which of them follow.
void RenameWithUsers(const KIVISpecObject_var& publication, const KIVUnicodeString& newName,
                     KIVBaseUnknown* addressed, bool asks) {
  const KIVUnicodeString oldName = PrdPublicNameOf(publication);
  if (newName == oldName) return;
  auto objects = std::make_unique<KIVListValKIVBaseUnknown_var>();
  auto holders = std::make_unique<KIVListValKIVBaseUnknown_var>();
  KIVListValKIVBaseUnknown_var instances = CollectUsers(publication, *objects, *holders);
  for (const KIVBaseUnknown_var& object : *objects) StopWatching(object);

  WriteName(publication, newName, addressed);

  KIVIProduct_var product = publication->GetFather();
  const KIVIPartGraph_var graph =
      KIVPrdIsAProductFromKIVPart(product) ? PrdDocumentOf(product) : nullptr;
  if (graph) graph->Refresh();
  for (const KIVBaseUnknown_var& instance : instances) {
    if (!graph) PrdRedraw(instance);
  }
  PrdRecordRedraw(publication);

  if (asks && !objects->IsEmpty()) {
    new KIVPrsPubImpacts(product, objects.release(), newName, oldName, holders.release());
  } else {
    ReconnectElementsAfterNameChange(product, objects.get(), newName, oldName, holders.get());
  }
  WarnTemporaryPointingObjects(instances);
}

}  // namespace

int KIVPrdPublisher::RenamePublication(const KIVUnicodeString& oldName,
                                       const KIVUnicodeString& newName) {
  const KIVISpecObject_var publication = FindRenamable(this, oldName, newName);
  if (!publication) return 0;
  RenameWithUsers(publication, newName, publication, KIVApplicationFrame::GetFrame() != nullptr);
  return 1;
}

void KIVPrdPublicationExt::Rename(const KIVUnicodeString& name) {
  const KIVISpecObject_var addressed(this);
  (void)PrdLoadedReferenceOf(addressed->GetFather());  // loads the original of the publication
  // Passes on the publication itself, and not its name. In files of older versions it can have no
  // name, or the name of another one.
  const KIVISpecObject_var publication = RenamableOf(addressed, name);
  if (publication) RenameWithUsers(publication, name, this, /*asks=*/false);
}

int RenamePubObject(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                    const KIVUnicodeString& newName, KIVListValKIVBaseUnknown_var* objects,
                    KIVListValKIVBaseUnknown_var* holders) {
  const KIVISpecObject_var publication = FindRenamable(product, oldName, newName);
  if (!publication || !objects || !holders) return 0;
  WriteName(publication, newName, publication);

  PrdRecordRedraw(publication);
  for (const KIVBaseUnknown_var& instance : CollectUsers(publication, *objects, *holders)) {
    PrdRedraw(instance);
    KIVPrdRenamePubNotification notification(newName);
    if (KIVDocument* const document = PrdDocumentOf(instance)) {
      DispatchCallbacks(document, KIVPrdRenamePubCBEvent, &notification);
    }
  }
  return 1;
}

int WarnTemporaryPointingObjects(KIVListValKIVBaseUnknown_var& publications) {
  for (const KIVBaseUnknown_var& publication : publications) {
    if (!publication || !publication->Answers<KIVIPrdPublication>()) continue;
    const KIVISpecObject_var product = KIVISpecObject_var(publication)->GetFather();
    for (const KIVBaseUnknown_var& object : PrdListWaitingForNames(product)) {
      if (object->IsNull()) continue;
      if (const KIVIPublicationImpacts_var user = object) user->Reconnect();
      if (const KIVICstChanged_var user = object) user->OnGeometryChanged(nullptr, nullptr);
    }
  }
  return 0;
}
