#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Whether a graph must not add components to this product. That is so for the root of a product
/// document. With the setting "KQ9_LOQ_FULLCONTROLBB" it is also so when data management keeps the
/// structure of the product.
bool PrdIsUnderControl(const KIVIProduct_var& product);
