/*
 * Gives a viewer the object to draw and the object to link to, according to how the document is
 * worked on: from an object already at hand, through an external link of a feature, or from a
 * document opened by name. The getters fill their argument and report failure when nothing was
 * found, so a caller tests the result before using the object. Lock and Unlock belong in pairs,
 * and what they hold differs: nothing, a count on the link, or the document itself.
 */
#include "product/view/PrdVisuLinks.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrCountExternal.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVILinkToVisu.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdRoots.h"

KIV_DEFINE_CLASS(KIVELinkToBrepMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToBrepMode)

HRESULT KIVELinkToBrepMode::GetVisuObject(KIVI3DGeoVisu_var& object) {
  object = m_object;
  return m_object ? S_OK : E_FAIL;
}

HRESULT KIVELinkToBrepMode::GetLinkableObject(KIVILinkableObject_var& object) {
  object = m_object;
  return m_object ? S_OK : E_FAIL;
}

KIV_DEFINE_CLASS(KIVELinkToDesignMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToDesignMode)

KIVELinkToDesignMode::KIVELinkToDesignMode(const KIVBaseUnknown_var& source,
                                           const KIVBaseUnknown_var& linkKey, int linkIndex)
    : m_source(source), m_linkKey(linkKey), m_linkIndex(linkIndex) {}

KIVBaseUnknown* KIVELinkToDesignMode::TargetInSession() const {
  return KIVSpecStructure::TargetOf(m_source, KIVISpecAttrKey_var(m_linkKey), m_linkIndex);
}

// Tries three sources in turn: the target already in session, then the object that
// GetLinkableObject resolves, then, when that object has no 3D view but is a document with roots,
// the root object of the document.
HRESULT KIVELinkToDesignMode::GetVisuObject(KIVI3DGeoVisu_var& object) {
  object = TargetInSession();  // mostly a shape
  if (object) return S_OK;
  KIVILinkableObject_var target;
  if (FAILED(GetLinkableObject(target))) return E_FAIL;
  object = target;
  if (KIVIDocRoots_var document = object ? nullptr : target) {
    object = PrdGiveDocRootObject(document);
  }
  return object ? S_OK : E_FAIL;
}

// The target in session is taken first because that needs no access through the attribute.
// Otherwise the link is read from the source, for which both the source feature and the key must
// exist.
HRESULT KIVELinkToDesignMode::GetLinkableObject(KIVILinkableObject_var& object) {
  object = TargetInSession();
  if (object) return S_OK;
  const KIVISpecAttrKey_var key(m_linkKey);
  const KIVISpecObject_var source(m_source);
  if (!source || !key) return E_FAIL;
  int flavor = source->GetBindParameter();
  // The source's own bind parameter is kept unless it is IN_SESSION or DEFAULT_PRIORITY, or the
  // concrete reference is IN_SESSION. In these cases LINK_PRIORITY replaces it.
  if (flavor == IN_SESSION || flavor == DEFAULT_PRIORITY) {
    flavor = LINK_PRIORITY;
  } else if (const KIVISpecObject_var stored = ConcreteReference()) {
    if (stored->GetBindParameter() == IN_SESSION) flavor = LINK_PRIORITY;
  }
  object = KIVISpecAttrAccess_var(source)->GetObject(key, m_linkIndex, flavor);
  return object ? S_OK : E_FAIL;
}

HRESULT KIVELinkToDesignMode::Lock() {
  // The count is kept on the concrete reference and not on m_source. Unlock looks up the same
  // object, key and index, so that it takes back what was added here.
  const KIVISpecAttrCountExternal_var counts = ConcreteReference();
  return counts ? counts->AddExternalCount(KIVISpecAttrKey_var(m_linkKey), m_linkIndex) : E_FAIL;
}

HRESULT KIVELinkToDesignMode::Unlock() {
  const KIVISpecAttrCountExternal_var counts = ConcreteReference();
  return counts ? counts->RemoveExternalCount(KIVISpecAttrKey_var(m_linkKey), m_linkIndex, 1)
                : E_FAIL;
}

KIVISpecObject_var KIVELinkToDesignMode::ConcreteReference() const {
  KIVISpecObject_var stored;
  if (m_source) KIVPrdObjectServices::GetConcreteReferenceObject(m_source, stored);
  return stored;
}

KIV_DEFINE_CLASS(KIVELinkToVisuMode, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVILinkToVisu, KIVELinkToVisuMode)

KIVELinkToVisuMode::KIVELinkToVisuMode(const KIVUnicodeString& documentName) {
  KIVDocument* document = KIVDocumentServices::GetDocumentInSession(documentName);
  if (!document) {
    // The error of a failed opening is released here, because a constructor has no result to
    // return. The getters then report the failure through the empty m_document.
    KIVPrdPrivateServices::ReleaseError(KIVDocumentServices::Open(documentName, document));
  }
  m_document = document;
}

HRESULT KIVELinkToVisuMode::GetVisuObject(KIVI3DGeoVisu_var& object) {
  object = m_document;
  return object ? S_OK : E_FAIL;
}

HRESULT KIVELinkToVisuMode::GetLinkableObject(KIVILinkableObject_var& object) {
  object = m_document;
  return object ? S_OK : E_FAIL;
}

HRESULT KIVELinkToVisuMode::Lock() { return KIVLockDocument(m_document); }

HRESULT KIVELinkToVisuMode::Unlock() {
  // KIVUnLockDocument gives no result that is used here, so the empty document has to be caught
  // before the call.
  if (!m_document) return E_FAIL;
  KIVUnLockDocument(m_document);
  return S_OK;
}

HRESULT KIVPrdServices::CreateLinkToVisuMode(const char* documentName, KIVILinkToVisu_var& link) {
  // Tested before the name is converted to a string for the constructor. On this path the caller's
  // link stays as it was.
  if (!documentName) return E_FAIL;
  link = KIVNew<KIVELinkToVisuMode>(documentName);
  return S_OK;
}
