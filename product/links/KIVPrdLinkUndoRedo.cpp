/*
 * Undo and redo both end in Replay, which does nothing when the feature does not answer
 * KIVEPrdLink.
 */
#include "product/links/KIVPrdLinkUndoRedo.h"

#include "product/links/KIVEPrdLink.h"

KIV_DEFINE_CLASS(KIVPrdLinkUndoRedo, KIVSpecModification, KIVImplementation)

KIVPrdLinkUndoRedo::KIVPrdLinkUndoRedo(KIVISpecObject_var link) : m_link(link) {}

void KIVPrdLinkUndoRedo::Replay() {
  if (const KIVEPrdLink_var link{m_link}) link->ResolveAfterReplay();
}
