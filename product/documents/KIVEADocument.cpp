#include "product/interfaces/KIVIADocument.h"

/// Marks every document with KIVIADocument, by which commands recognise one.
class KIVEADocument final : public KIVIADocument {
  KIV_CLASS(KIVEADocument)
};

KIV_DEFINE_CLASS(KIVEADocument, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIADocument, KIVEADocument)
