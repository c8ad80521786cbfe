#include "platform/tree/KIVINavigateObject.h"

#include "platform/feature/KIVISpecObject.h"

/// Parameters, relations and their sets in the tree. Sets have their members as children.
class KIVEKnowledgeNavigation final : public KIVINavigateObject {
  KIV_CLASS(KIVEKnowledgeNavigation)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{KIVISpecObject_var(this)->GetDisplayName()};
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    return KIVISpecObject_var(this)->ListComponents("KIVINavigateObject");
  }
};

KIV_DEFINE_CLASS(KIVEKnowledgeNavigation, KIVBaseUnknown, KIVCodeExtension, "ParameterSet",
                 "RelationSet", "Literal", "Relation")
KIV_TIE(KIVINavigateObject, KIVEKnowledgeNavigation)
