#pragma once

// Short forms that the sources of this folder share.

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdScenes.h"
