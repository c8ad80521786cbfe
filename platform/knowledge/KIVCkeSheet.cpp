#include "platform/knowledge/KIVICkeSheet.h"

#include <optional>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeLiterals.h"
#include "platform/knowledge/KIVCkeWorkbook.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/LifeCycleObject.h"

class KIVCkeSheet final : public KIVICkeSheet, public KIVICkeOleSheet, public LifeCycleObject {
  KIV_CLASS(KIVCkeSheet)

 public:
  KIVCke::Boolean CheckPath(const KIVUnicodeString& path) override {
    return KIVCkeWorkbook::CanWrite(KIVToPath(path)) ? KIVCke::True : KIVCke::False;
  }

  HRESULT SetCell(int row, int column, const KIVUnicodeString& text, KIVCke::Boolean opening,
                  KIVCke::Boolean closing) override {
    if (opening == KIVCke::True) Open();
    if (!workbook_) return E_FAIL;
    HRESULT result = workbook_->Write(row, column, text);
    if (SUCCEEDED(result) && closing == KIVCke::True) result = workbook_->Close();
    if (FAILED(result) || closing == KIVCke::True) workbook_.reset();
    return result;
  }

  void SetLinkedObject(const KIVISpecObject_var& site) override { site_ = site; }

  void remove(int mode) override {
    workbook_.reset();
    const LifeCycleObject_var site(std::exchange(site_, nullptr));
    if (site && mode == 0) site->remove(0);
  }

 private:
  void Open() {
    workbook_.reset();
    if (!site_) return;
    const KIVUnicodeString path = site_->GetString(site_->GetAttrKey("Path"));
    if (!path.IsEmpty()) workbook_.emplace(KIVToPath(path));
  }

  KIVISpecAttrAccess_var site_;
  std::optional<KIVCkeWorkbook> workbook_;
};

KIV_DEFINE_CLASS(KIVCkeSheet, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICkeSheet, KIVCkeSheet)
KIV_TIE(KIVICkeOleSheet, KIVCkeSheet)
KIV_TIE(LifeCycleObject, KIVCkeSheet)

KIVICkeSheet_var KIVCkeNewSheet() { return KIVNew<KIVCkeSheet>(); }
