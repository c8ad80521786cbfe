/*
 * Plays an object's entry into a collection of names forwards and backwards: Redo adds the object,
 * Refuse removes it, and both drop the collection's answer.
 */
#include "product/naming/KIVNameServerModification.h"

#include "platform/document/KIVIAlias.h"
#include "product/interfaces/KIVICollectionAlias.h"

KIV_DEFINE_CLASS(KIVNameServerModification, KIVSpecModification, KIVImplementation)

KIVNameServerModification::KIVNameServerModification(KIVICollectionAlias* collection,
                                                     KIVIAlias* object)
    : m_object(object), m_collection(collection) {}

HRESULT KIVNameServerModification::GetModifiedObject(KIVIAlias*& object) {
  // A copy is detached, not the member, which Redo and Refuse still need.
  object = KIVIAlias_var(m_object).Detach();
  return object ? S_OK : E_FAIL;
}

// A conflict is recorded, not refused.
void KIVNameServerModification::Redo() { (void)m_collection->AddObject(m_object); }

void KIVNameServerModification::Refuse() { (void)m_collection->RemoveObject(m_object); }
