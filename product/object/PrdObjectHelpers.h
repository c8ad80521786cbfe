#pragma once

// Short forms that the sources of this folder share.

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/services/PrdLists.h"
#include "product/services/PrdScenes.h"
