// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/object/KIVPrdConciliator.h"

KIV_DEFINE_CLASS(KIVPrdConciliator, KIVBaseUnknown, KIVImplementation)

KIVPrdConciliator::KIVPrdConciliator(KIVBaseUnknown*, KIVBaseUnknown*, KIVBaseUnknown*) {}

HRESULT KIVPrdConciliator::CheckRelation() { return E_NOTIMPL; }

HRESULT KIVPrdConciliator::Conciliate(unsigned char) { return E_NOTIMPL; }
