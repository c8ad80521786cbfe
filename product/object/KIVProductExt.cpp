/*
 * Holds the small session state of a product and ties the class to its interfaces. The ties at the
 * end name the interfaces under which an "ASMPRODUCT" feature reaches this extension, and Of
 * relies on one of them.
 */
#include "product/object/KIVProductExt.h"

KIVProductExt_var KIVProductExt::Of(const KIVBaseUnknown* product) {
  return KIVIProduct_var(product);  // the query makes the extension
}

HRESULT KIVProductExt::ChangeComponentState(int from, int to, const void* context) {
  if (from == KIVComponentRemoved && to == KIVComponentLive) m_mayHaveMissedShapes = true;
  // A merely removed component keeps its representations, since it can become live again; only a
  // gone one drops them.
  if (to == KIVComponentGone) {
    m_activeReps.RemoveAll();
    m_virtualRep = nullptr;
  }
  return KIVSpecObjectExt::ChangeComponentState(from, to, context);
}

unsigned char KIVProductExt::GetStatus() { return m_isHandled; }

// Only the lowest bit counts: 3 stores true, but 2 stores false.
void KIVProductExt::SetStatus(unsigned char handled) { m_isHandled = handled & 1; }

unsigned char KIVProductExt::ForceCompoundVisualization() { return m_forcesCompoundVisualization; }

void KIVProductExt::ForceCompoundVisualization(unsigned char force) {
  m_forcesCompoundVisualization = force;
}

void KIVProductExt::SetScanId(FilterMode, const GUID&) {}

// Same answer for each mode, whatever SetScanId was given.
GUID KIVProductExt::GetScanId(FilterMode) { return IID_KIVIProduct; }

KIV_DEFINE_CLASS(KIVProductExt, KIVSpecObjectExt, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIProduct, KIVProductExt)
KIV_TIE(KIVIProductInSession, KIVProductExt)
KIV_TIE(KIVIProductContext, KIVProductExt)
KIV_TIE(KIVIReferenceDocument, KIVProductExt)
KIV_TIE(KIVIPrdActivation, KIVProductExt)
KIV_TIE(KIVIPrd3DVisuRepresentations, KIVProductExt)
KIV_TIE(KIVIProductRep, KIVProductExt)
KIV_TIE(KIVProductExtCalls, KIVProductExt)
