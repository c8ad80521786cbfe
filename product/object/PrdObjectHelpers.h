#pragma once

// Headers that most sources of this folder need.

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdScenes.h"
