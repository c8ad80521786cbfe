// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/services/KIVPrdPrivateServices.h"
#include "product/services/KIVPrdRealPrivateServices.h"
#include "product/services/KIVPrdSelectionServices.h"
#include "product/services/KIVPrdServices.h"
#include "product/services/KIVProductLogError.h"
#include "product/services/KIVPrsPubImpacts.h"
#include "product/services/PrdBags.h"
#include "product/services/PrdComponents.h"
#include "product/services/PrdCopy.h"
#include "product/services/PrdErrors.h"
#include "product/services/PrdGeometry.h"
#include "product/services/PrdIterators.h"
#include "product/services/PrdMiscellaneous.h"
#include "product/services/PrdModificationLog.h"
#include "product/services/PrdPartNumbers.h"
#include "product/services/PrdRoots.h"
#include "product/services/PrdSwitches.h"
#include "product/services/PrdSynchronizationServices.h"
#include "product/services/PrdWalks.h"
#include "product/services/PrsServices.h"

unsigned char KIVPrdServices::LockForPrdGraph = 0;

unsigned char KIVPrdServices::UseFlexible = 0;

HRESULT KIVPrdSelectionServices::GetAllMethods(KIVListValKIVUnicodeString*&) { return E_NOTIMPL; }

HRESULT KIVPrdSelectionServices::GetAllDescriptions(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetPathExtensions(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetAllDescriptionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetPathExtensionsForVolatileExposedMode(
    KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetMethod(const KIVUnicodeString&, const KIVUnicodeString&,
                                           KIVUnicodeString&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::GetExtractor(const KIVUnicodeString&, KIVIProductFileSelection*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdSelectionServices::InitTypesList(const KIVString&, KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}
