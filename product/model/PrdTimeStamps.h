#pragma once

// One number over a whole structure, by which a drawing sees that something in it changed. Compare
// stamps for equality only: the sums wrap. An empty handle gives 0. The overloads differ in `int`
// against `unsigned char`, so pass typed arguments.

#include "product/interfaces/KIVPrdTypes.h"

/// `addInstance` counts the product's own position too; `activeOnly` leaves out inactive parts.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, unsigned char addInstance,
                                         unsigned char activeOnly);

/// Level 1 counts the product's own position, level 2 also those of its fathers.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, int level,
                                         unsigned char activeOnly);

/// The same two with a choice of the times that count.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, unsigned char addInstance,
                                         unsigned char activeOnly);
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, int level,
                                         unsigned char activeOnly);

/// Goes by the times of the shape documents as their environment knows them.
unsigned int PrdGetUpdateStampForDrawingFromDatabase(const KIVIProduct_var& product, int level,
                                                     unsigned char addOwnDocument);
