#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Whether `outer` is the same reference as `inner` or contains it, at any depth, also through
/// documents that are closed. False for an empty handle.
bool PrdContains(const KIVIProduct_var& outer, const KIVIProduct_var& inner);

/// 1 when inserting one product below the other would make a structure contain itself. With
/// `partNumbers`, equal part numbers count as the same product.
unsigned char PrdTestCycle(const KIVIProduct_var& target, const KIVIProduct_var& inserted,
                           unsigned char partNumbers);

/// How many products a walk through the structure meets a second time. `flag` has no effect.
int PrdCycleRefence(KIVIProduct* product, int flag);
