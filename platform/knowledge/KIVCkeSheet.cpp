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
    HRESULT result = Write(row, column, text);
    if (SUCCEEDED(result) && closing == KIVCke::True) result = workbook_->Close();
    if (closing == KIVCke::True) workbook_.reset();
    return result;
  }

  HRESULT SetNumber(int row, int column, double number) override {
    return Write(row, column, number);
  }

  HRESULT SetTitleRow(int row) override { return workbook_ ? workbook_->RepeatRow(row) : E_FAIL; }

  void SetLinkedObject(const KIVISpecObject_var& site) override { site_ = site; }

  void remove(int mode) override {
    workbook_.reset();
    const LifeCycleObject_var site(std::exchange(site_, nullptr));
    if (site && mode == 0) site->remove(0);
  }

 private:
  template <class Value>
  HRESULT Write(int row, int column, const Value& value) {
    if (!workbook_) return E_FAIL;
    const HRESULT result = workbook_->Write(row, column, value);
    if (FAILED(result)) workbook_.reset();
    return result;
  }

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
