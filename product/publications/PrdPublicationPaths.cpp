#include "product/publications/PrdPublicationPaths.h"

const KIVUnicodeString Separator("!");
const KIVUnicodeString Retour("..");
