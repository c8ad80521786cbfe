#pragma once

#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVISpecObject)

/// Enters a change in the log of data management, for each document that has the feature or one of
/// its instances.
void KIVPrdLogModifAllInstances(const KIVISpecObject_var& feature, KIVPDMModType type,
                                const KIVUnicodeString& text);
