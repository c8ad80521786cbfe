// Bodies for what this folder declares and nobody has written yet. Whoever writes one deletes it
// here; the file goes with the last.

#include "product/events/KIVPrdAutoSaveRecords.h"

KIV_DEFINE_CLASS(KIVPrdModReplace, KIVSpecModification, KIVImplementation)

KIVPrdModReplace::KIVPrdModReplace() {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var&, const KIVIProduct_var&, int) {}

KIVPrdModReplace::KIVPrdModReplace(const KIVIProduct_var&, const KIVUnicodeString&, int) {}

KIV_DEFINE_CLASS(KIVPrdModStartup, KIVSpecModification, KIVImplementation)

KIVPrdModStartup::KIVPrdModStartup() {}

KIVPrdModStartup::KIVPrdModStartup(KIVIProduct*) {}

KIV_DEFINE_CLASS(KIVPrdModUnload, KIVSpecModification, KIVImplementation)

KIVPrdModUnload::KIVPrdModUnload() {}

KIVPrdModUnload::KIVPrdModUnload(const KIVIProduct_var&) {}
