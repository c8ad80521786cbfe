/*
 * Collects names in conflict and their objects, each object once; the latest one becomes the
 * target, even when it is null.
 */
#include "product/naming/KIVNameConflict.h"

#include "platform/document/KIVIAlias.h"

KIV_DEFINE_CLASS(KIVNameConflict, KIVBaseUnknown, KIVImplementation)

HRESULT KIVNameConflict::AddConflict(KIVIAlias* object, const KIVUnicodeString& name) {
  m_target = object;
  if (object && !m_objects.Locate(m_target)) m_objects.Append(m_target);
  m_names.Append(name);
  return S_OK;
}

KIVIAlias* KIVNameConflict::GetTargetInConflict() { return m_target; }
