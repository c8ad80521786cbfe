#pragma once

// Names the interfaces that many headers mention, with their handles (`…_var`) and list types. To
// call one, include its own header. A new interface needs no line here: nearly every source
// includes this file.

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVAsmDocumentCalls)
KIV_DECLARE(KIVIAProduct)
KIV_DECLARE(KIVIAProducts)
KIV_DECLARE(KIVIBlockMovable)
KIV_DECLARE(KIVICollectionAlias)
KIV_DECLARE(KIVIIconProvider)
KIV_DECLARE(KIVIManageProgressBar)
KIV_DECLARE(KIVIMovable)
KIV_DECLARE(KIVINameServer)
KIV_DECLARE(KIVIPDMId)
KIV_DECLARE(KIVIPrdConnection)
KIV_DECLARE(KIVIPrdConnections)
KIV_DECLARE(KIVIPrdContextInput)
KIV_DECLARE(KIVIPrdDiscipline)
KIV_DECLARE(KIVIPrdGeoSynchronize)
KIV_DECLARE(KIVIPrdGhost)
KIV_DECLARE(KIVIPrdGhostInSession)
KIV_DECLARE(KIVIPrdGraphDecode)
KIV_DECLARE(KIVIPrdInput)
KIV_DECLARE(KIVIPrdInverseLink)
KIV_DECLARE(KIVIPrdLink)
KIV_DECLARE(KIVIPrdLinks)
KIV_DECLARE(KIVIPrdObjectPublisher)
KIV_DECLARE(KIVIPrdPublication)
KIV_DECLARE(KIVIPrdTempoInverseLink)
KIV_DECLARE(KIVIPrdVisualizationMode)
KIV_DECLARE(KIVIProduct)
KIV_DECLARE(KIVIProductFileSelection)
KIV_DECLARE(KIVIProductInSession)
KIV_DECLARE(KIVIPSCoordinateSystem)
