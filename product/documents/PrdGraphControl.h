#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Whether a graph must not merge components into this product: it is the root of a product
/// document or, with "KQ9_LOQ_FULLCONTROLBB" set, the data-management side keeps its structure.
bool PrdIsUnderControl(const KIVIProduct_var& product);
