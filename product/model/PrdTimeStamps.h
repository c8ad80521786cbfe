#pragma once

// One number for a whole structure. When it changes, a drawing of the structure is out of date.
// Only compare whether two stamps are equal: a later one can be smaller. An empty handle gives 0.
// The overloads differ in `int` and `unsigned char`, so pass arguments of the exact type.

#include "product/interfaces/KIVPrdTypes.h"

/// The stamp of the product's structure and of its parts. With `addInstance` the product's own
/// position counts too; with `activeOnly` inactive parts do not count.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, unsigned char addInstance,
                                         unsigned char activeOnly);

/// The stamp of the product's structure and of its parts. With level 1 the product's own position
/// counts too, with level 2 also those of its fathers.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product, int level,
                                         unsigned char activeOnly);

/// The overloads of PrdGetUpdateStampForDrawing with a `mode`. It chooses whether changes of the
/// components count, or of the representations that are shown.
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, unsigned char addInstance,
                                         unsigned char activeOnly);
unsigned int PrdGetUpdateStampForDrawing(const KIVIProduct_var& product,
                                         PrdDrawingUpdateStamp_Mode mode, int level,
                                         unsigned char activeOnly);

/// A stamp made from the times of the documents that are drawn. For a closed document, the file
/// system or data management tells the time.
unsigned int PrdGetUpdateStampForDrawingFromDatabase(const KIVIProduct_var& product, int level,
                                                     unsigned char addOwnDocument);
