/*
 * Replays the change of one object's name in a name server, in either direction. Redo and Refuse
 * both run Move, with the two names exchanged. mRedo and mRefuse then redraw the product's nodes,
 * unless the object has ended up without a name.
 */
#include "product/naming/KIVAliasModification.h"

#include "platform/document/KIVDocument.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/PrdPartNumbers.h"

KIV_DEFINE_CLASS(KIVAliasModification, KIVSpecModification, KIVImplementation)

KIVAliasModification::KIVAliasModification(KIVBasicNameServer* server,
                                           const KIVUnicodeString& oldName,
                                           const KIVUnicodeString& newName, KIVIAlias* object)
    : m_object(object), m_server(server), m_oldName(oldName), m_newName(newName) {}

HRESULT KIVAliasModification::GetModifiedObject(KIVIAlias*& object) {
  object = KIVIAlias_var(m_object.Get()).Detach();
  return object ? S_OK : E_FAIL;
}

void KIVAliasModification::mRedo(int, KIVSetSpec&) {
  Redo();
  if (!m_newName.IsEmpty()) RedrawObject();
}

void KIVAliasModification::mRefuse(KIVSetSpec&) {
  Refuse();
  if (!m_oldName.IsEmpty()) RedrawObject();
}

void KIVAliasModification::Move(const KIVUnicodeString& from, const KIVUnicodeString& to) {
  // The old name is given up even when no new one follows, so that an object waiting for it
  // becomes its holder.
  if (!from.IsEmpty()) (void)m_server->Remove(from, m_object);
  if (to.IsEmpty()) return;
  // Tells the user when an assembly that was opened after the rename has another product of this
  // part number.
  const KIVHybridNameServer_var partNumbers(m_server.Get());
  if (partNumbers && KIVPrdIsItARootProduct(KIVIProduct_var(m_object.Get()))) {
    // The rival is looked up before the object is entered, and is only reported. AddObject runs in
    // either case; for a taken name it records the object as waiting, so its failure is ignored.
    const auto rival = partNumbers->FindRival(to, m_object);
    if (rival) {
      PrdReportPartNumberConflict(to, PrdDocumentOf(m_object)->StorageName(), rival.file);
    }
  }
  (void)m_server->AddObject(to, m_object);
}

void KIVAliasModification::RedrawObject() const {
  if (const KIVIProduct_var product = m_object.Get()) {
    (void)PrdRedrawShapeNode(product);
    PrdRedrawNodes(product);
  }
}
