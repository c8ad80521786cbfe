#include "platform/feature/KIVISpecObject.h"
#include "platform/tree/KIVINavigateObject.h"

/// Shapes, parameters, relations and their sets in the tree: the name, and below it what they own.
class KIVEFeatureNavigation final : public KIVINavigateObject {
  KIV_CLASS(KIVEFeatureNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{KIVISpecObject_var(this)->GetDisplayName()};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    return KIVISpecObject_var(this)->ListComponents("KIVINavigateObject");
  }
};

KIV_DEFINE_CLASS(KIVEFeatureNavigation, KIVBaseUnknown, KIVCodeExtension, "SHAPE", "SHAPEELEMENT",
                 "ParameterSet", "RelationSet", "Literal", "Relation")
KIV_TIE(KIVINavigateObject, KIVEFeatureNavigation)
