#include "product/interfaces/KIVIADocument.h"

/// Gives every document the mark by which commands know one.
class KIVEADocument final : public KIVIADocument {
  KIV_CLASS(KIVEADocument)
};

KIV_DEFINE_CLASS(KIVEADocument, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIADocument, KIVEADocument)
