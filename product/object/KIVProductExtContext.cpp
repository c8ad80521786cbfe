// The work mode of a structure, the visit of its components, and design contexts. These operations
// only pass calls on to the folders `model` and `context`.

#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/object/KIVProductExt.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

/// The work mode that WM_DEFAULT stands for. It is read once, from the environment.
struct DefaultWorkMode {
  DefaultWorkMode() {
    const char* const wish = KIVGetEnv("PrdSetNewDefaultMode");
    if (wish) name = wish;
    if (name != "ProdMode" && name != "BRepMode") name = "";
  }

  KIVUnicodeString name;
};

KIVUnicodeString NameOf(workMode mode) {
  switch (mode) {
    case WM_DESIGN:
      return "EditMode";
    case WM_VISUALIZATION:
      return "VisuMode";
    case WM_DEFAULT:
      return KIVSessionState<DefaultWorkMode>().name;
  }
  return "";
}

}  // namespace

workMode KIVProductExt::GetWorkMode() {
  if (!KIVPrdSettings::IsCacheOn()) return WM_DESIGN;
  KIVUnicodeString lowest;
  const bool isKnown = SUCCEEDED(KIVPrdWorkModeServices::MinimalWorkMode(lowest, this));
  return isKnown && lowest == "EditMode" ? WM_DESIGN : WM_VISUALIZATION;
}

void KIVProductExt::SetWorkMode(workMode mode, unsigned char) {
  PrdTryWorkMode(NameOf(mode), this);
}

void KIVProductExt::VisitChildren(KIVIVisitor* visitor) {
  if (!visitor) return;
  for (const KIVBaseUnknown_var& child : TakeList(GetChildren("KIVIProduct"))) {
    if (visitor->Visit(child) == E_OUTOFMEMORY) return;
  }
}

int KIVProductExt::GetContextCount() {
  return KIVIPrdOldContextualProduct_var(this)->GetContextCount();
}

HRESULT KIVProductExt::GetContext(int index, KIVIProduct*& context) {
  return KIVIPrdOldContextualProduct_var(this)->GetContext(index, context);
}

HRESULT KIVProductExt::AddContext(KIVIProduct* context, int& index) {
  return KIVIPrdOldContextualProduct_var(this)->AddContext(context, index);
}

HRESULT KIVProductExt::RemoveContext(int index) {
  return KIVIPrdOldContextualProduct_var(this)->RemoveContext(index);
}

HRESULT KIVProductExt::AddObjectToContext(int index, KIVBaseUnknown* object) {
  return KIVIPrdOldContextualProduct_var(this)->AddObjectToContext(index, object);
}

HRESULT KIVProductExt::RemoveObjectFromContext(int index, KIVBaseUnknown* object) {
  return KIVIPrdOldContextualProduct_var(this)->RemoveObjectFromContext(index, object);
}

HRESULT KIVProductExt::GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) {
  return KIVIPrdOldContextualProduct_var(this)->GetObjectsFromContext(index, objects);
}
