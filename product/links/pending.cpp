// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/links/KIVPrdLinkUndoRedo.h"

KIV_DEFINE_CLASS(KIVPrdLinkUndoRedo, KIVSpecModification, KIVImplementation)

KIVPrdLinkUndoRedo::KIVPrdLinkUndoRedo(KIVISpecObject_var) {}
