// The work mode of a structure, the visit of its components, and design contexts. These operations
// only pass calls on to the folders `model` and `context`.

#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdOldContextualProduct.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdScenes.h"
#include "product/object/KIVProductExt.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

/// The mode for WM_DEFAULT, which is read once.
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
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->GetContextCount() : 0;
}

HRESULT KIVProductExt::GetContext(int index, KIVIProduct*& context) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->GetContext(index, context) : E_FAIL;
}

HRESULT KIVProductExt::AddContext(KIVIProduct* context, int& index) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->AddContext(context, index) : E_FAIL;
}

HRESULT KIVProductExt::RemoveContext(int index) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->RemoveContext(index) : E_FAIL;
}

HRESULT KIVProductExt::AddObjectToContext(int index, KIVBaseUnknown* object) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->AddObjectToContext(index, object) : E_FAIL;
}

HRESULT KIVProductExt::RemoveObjectFromContext(int index, KIVBaseUnknown* object) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->RemoveObjectFromContext(index, object) : E_FAIL;
}

HRESULT KIVProductExt::GetObjectsFromContext(int index, KIVListValKIVBaseUnknown_var*& objects) {
  const KIVIPrdOldContextualProduct_var contexts(this);
  return contexts ? contexts->GetObjectsFromContext(index, objects) : E_FAIL;
}
