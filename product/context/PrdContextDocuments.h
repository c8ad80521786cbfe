#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// The document (borrowed) of a product's context `n`, counted from 1; null when there is none.
KIVDocument* GetDocumentPointedByNthCtxRepo(int n, KIVBaseUnknown* product);
