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
    if (SUCCEEDED(result) && closing == KIVCke::True) result = m_workbook->Close();
    if (closing == KIVCke::True) m_workbook.reset();
    return result;
  }

  HRESULT SetNumber(int row, int column, double number) override {
    return Write(row, column, number);
  }

  HRESULT SetTitleRow(int row) override { return m_workbook ? m_workbook->RepeatRow(row) : E_FAIL; }

  void SetLinkedObject(const KIVISpecObject_var& site) override { m_site = site; }

  void remove(int mode) override {
    m_workbook.reset();
    const LifeCycleObject_var site(std::exchange(m_site, nullptr));
    if (site && mode == 0) site->remove(0);
  }

 private:
  template <class Value>
  HRESULT Write(int row, int column, const Value& value) {
    if (!m_workbook) return E_FAIL;
    const HRESULT result = m_workbook->Write(row, column, value);
    if (FAILED(result)) m_workbook.reset();
    return result;
  }

  void Open() {
    m_workbook.reset();
    if (!m_site) return;
    const KIVUnicodeString path = m_site->GetString(m_site->GetAttrKey("Path"));
    if (!path.IsEmpty()) m_workbook.emplace(KIVToPath(path));
  }

  KIVISpecAttrAccess_var m_site;
  std::optional<KIVCkeWorkbook> m_workbook;
};

KIV_DEFINE_CLASS(KIVCkeSheet, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICkeSheet, KIVCkeSheet)
KIV_TIE(KIVICkeOleSheet, KIVCkeSheet)
KIV_TIE(LifeCycleObject, KIVCkeSheet)

KIVICkeSheet_var KIVCkeNewSheet() { return KIVNew<KIVCkeSheet>(); }
