#pragma once

// The letter labels of numbered components: "A" to "Z", then "AA", "BB" and so on.

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVICkeParm)

/// S_OK for a capital letter that stands once or several times; otherwise E_FAIL.
HRESULT CheckThatLabelIsAuthorized(const KIVUnicodeString& label);

/// The position of a label in this order: 0 for "A", 26 for "AA"; -1 for a text that is no label.
int ComputeIndexFromLabel(const KIVUnicodeString& label);

void ComputeLabelFromIndex(int index, KIVUnicodeString& label);

/// Non-zero when the counter holds an integer rather than a label.
int IsInIntegerMode(const KIVICkeParm_var& counter);
