// Finds the path by which a product is selected.

#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/visualization/KIVIPathAccess.h"
#include "platform/visualization/KIVISelectShow.h"
#include "platform/visualization/KIVPathElement.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"

/// A product is selected, shown and hidden as itself, whatever the path.
class KIVPartAsmSelectShow final : public KIVISelectShow {
  KIV_CLASS(KIVPartAsmSelectShow)

 public:
  KIVBaseUnknown* GetObject(const KIVPathElement*) override { return GetImpl(); }

  // The path is not consulted, and the last argument keeps the value the caller gave it.
  HRESULT GetObjectToShow(const KIVPathElement*, KIVBaseUnknown*& object, int&) override {
    object = GetImpl();
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPartAsmSelectShow, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVISelectShow, KIVPartAsmSelectShow)

class KIVPrdPathAccess final : public KIVIPathAccess {
  KIV_CLASS(KIVPrdPathAccess)

 public:
  // Climbs from the product through its fathers and then turns the order round, so that the path
  // starts at the top. For a part P in an assembly A under a root R, the elements are added as P,
  // A, R and end as R, A, P. The caller receives the reference that Detach gives up.
  KIVPathElement* ExtractPathElement() override {
    auto path = KIVNew<KIVPathElement>();
    for (KIVISpecObject_var product(this); product; product = product->GetFather()) {
      path->AddChildElement(product);
    }
    path->Reverse();
    return path.Detach();
  }
};

KIV_DEFINE_CLASS(KIVPrdPathAccess, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVIPathAccess, KIVPrdPathAccess)

KIVListValKIVBaseUnknown_var* KIVPrdServices::GetCSOList(const char* interfaceName) {
  // The result is null both without a current editor and when nothing selected matches, so callers
  // never get an empty list. A list that is returned belongs to the caller.
  KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  if (!editor) return nullptr;

  auto objects = std::make_unique<KIVListValKIVBaseUnknown_var>();
  const KIVCSO& selection = *editor->GetCSO();
  for (int position = 1; position <= selection.GetSize(); ++position) {
    // Selected elements that are not paths, and paths without an element of the interface, are
    // passed over. Positions count from 1.
    const auto* const path = dynamic_cast<KIVPathElement*>(selection[position]);
    KIVBaseUnknown* const object = path ? path->FindElement(interfaceName) : nullptr;
    if (object) objects->Append(object);
  }
  return objects->Size() > 0 ? objects.release() : nullptr;
}

// A null selection gives an empty text. The list is only read and stays with the caller.
KIVUnicodeString KIVPrdServices::GetCSOListNames(KIVListValKIVBaseUnknown_var* selection) {
  KIVUnicodeString names;
  for (int position = 1; selection && position <= selection->Size(); ++position) {
    const KIVIProduct_var product((*selection)[position]);
    if (!product) continue;
    names += product->GetPartNumber();
    if (position < selection->Size()) names += ", ";
  }
  return names;
}
