#include "platform/feature/KIVISpecObject.h"
#include "platform/tree/KIVINavigateObject.h"

/// Shapes and their elements in the tree: the name, and below it what they own.
class KIVEShapeNavigation final : public KIVINavigateObject {
  KIV_CLASS(KIVEShapeNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{KIVISpecObject_var(this)->GetDisplayName()};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    return KIVISpecObject_var(this)->ListComponents("KIVINavigateObject");
  }
};

KIV_DEFINE_CLASS(KIVEShapeNavigation, KIVBaseUnknown, KIVCodeExtension, "SHAPE", "SHAPEELEMENT")
KIV_TIE(KIVINavigateObject, KIVEShapeNavigation)
