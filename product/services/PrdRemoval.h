#pragma once

#include "product/services/KIVPrdSessionScope.h"

/// The root product of a document refuses to be deleted, except while one of these lives.
class KIVPrdRootReplacement : public KIVPrdSessionScope<KIVPrdRootReplacement> {};
