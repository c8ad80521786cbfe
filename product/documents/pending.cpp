// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "platform/math/KIVMathTransformation.h"
#include "product/documents/KIVAsmGraphAnd3DWindow.h"
#include "product/documents/KIVPSCmdAvailabilityService.h"
#include "product/documents/KIVPSPlixorServices.h"
#include "product/documents/KIVPSPlixorServicesHWD.h"
#include "product/documents/KIVPrdCommonFileSelection.h"
#include "product/documents/KIVPrdCompoAdditionError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/documents/KIVPrdConflictNameCheckServerice.h"
#include "product/documents/KIVPrdDocListener.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/documents/KIVPrdPNCBManager.h"
#include "product/documents/KIVPrdVirtualController.h"
#include "product/documents/PrdDocumentConditions.h"
#include "product/documents/PrdLegacyImport.h"

int KIVPrdWRL_Condition(KIVBaseUnknown*) { return 0; }
