/*
 * Holds a publisher, a publication name and a family from construction on, and hands them out;
 * callers may pass null for the family.
 */
#include "product/connectors/KIVEPrdPDMMissingPub.h"

KIV_DEFINE_CLASS(KIVEPrdPDMMissingPub, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPDMMissingPub, KIVEPrdPDMMissingPub)

HRESULT KIVEPrdPDMMissingPub::GetMissingPub(KIVBaseUnknown_var& publisher, KIVUnicodeString& name,
                                            KIVUnicodeString* family) {
  publisher = m_publisher;
  name = m_name;
  if (family) *family = m_family;
  return S_OK;
}
