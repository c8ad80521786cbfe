#pragma once

#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVISpecObject)

/// Writes a change to the data-management log of each document that holds the feature or an
/// instance of it.
void KIVPrdLogModifAllInstances(const KIVISpecObject_var& feature, KIVPDMModType type,
                                const KIVUnicodeString& text);
