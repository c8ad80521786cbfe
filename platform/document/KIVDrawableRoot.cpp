/*
 * Makes the root of a foreign document linkable: its late type is derived from the document's on
 * construction, and its binary name and identifier are those that the document itself answers.
 */
#include "platform/document/KIVDrawableRoot.h"

#include "platform/system/KIVMetaClass.h"

KIV_DEFINE_CLASS(KIVDrawableRoot, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkableObject, KIVDrawableRoot)

KIVDrawableRoot::KIVDrawableRoot(KIVDocument& document) : m_document(&document) {
  SetLateType((document.IsA() + KIVString("Root")).c_str());
}

_SEQUENCE_octet KIVDrawableRoot::GetName_B(int kind) {
  return KIVILinkableObject_var(m_document)->GetName_B(kind);
}

HRESULT KIVDrawableRoot::GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) {
  return KIVILinkableObject_var(m_document)->GetIdentifier(identifier, foreign);
}
