#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// 1 when inserting one product below the other would make a structure contain itself. With
/// `partNumbers`, equal part numbers count as the same product.
unsigned char PrdTestCycle(const KIVIProduct_var& target, const KIVIProduct_var& inserted,
                           unsigned char partNumbers);

/// How many products a walk through the structure meets a second time. `flag` has no effect.
int PrdCycleRefence(KIVIProduct* product, int flag);
