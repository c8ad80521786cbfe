// Writes a bill as a sheet. Quantities, item numbers and numeric properties are written as numbers,
// so that the sheet can calculate with them. Everything else is text, as the user typed it. The
// name of a column contains the unit of its property.

#include <charconv>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVFailToWrite.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSheet.h"
#include "platform/knowledge/KIVICkeUnit.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVIType.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/LifeCycleObject.h"
#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPassingParts.h"
#include "product/model/PrdRoots.h"

namespace {

/// A numeric property that the user has added to a product, and its unit when it has one.
struct Measure {
  KIVICkeParm_var parameter;
  KIVICkeUnit_var unit;

  KIVUnicodeString Name() const { return KIVISpecObject_var(parameter)->GetName(); }
  KIVUnicodeString Symbol() const { return unit ? unit->Symbol() : ""; }
  double Value() const { return unit ? unit->Convert(parameter->AsReal()) : parameter->AsReal(); }
};

bool HoldsNumbers(KIVIType_var type) {
  for (; type; type = type->SuperType()) {
    const KIVUnicodeString name = type->Name();
    if (name == KIVParmDictionary::RealType || name == KIVParmDictionary::IntegerType) return true;
  }
  return false;
}

/// The numeric properties of the row's product. Reads them without making a set of properties.
std::vector<Measure> MeasuresOf(const KIVAsmBomLine& row) {
  const KIVIProduct_var product(row.GetProduct());
  const KIVIPrdProperties_var properties = product ? product->GetReferenceProduct() : nullptr;
  KIVIParmPublisher_var publisher;
  if (!properties || FAILED(properties->GetUserProperties(publisher.Out(), 0)) || !publisher) {
    return {};
  }

  KIVListValKIVISpecObject_var parameters;
  publisher->GetDirectChildren("KIVICkeParm", parameters);
  std::vector<Measure> measures;
  for (const KIVICkeParm_var parameter : parameters) {
    if (!HoldsNumbers(parameter->Type())) continue;
    const KIVICkeMagnitude_var magnitude = parameter->Type();
    measures.push_back({parameter, magnitude ? magnitude->CurrentUnit() : nullptr});
  }
  return measures;
}

/// The number that the text is, such as "12". Nothing for "A" or "37.5mm".
std::optional<double> PlainNumber(const KIVUnicodeString& text) {
  const std::string_view digits = text.ToUtf8();
  const char* const end = digits.data() + digits.size();
  double number = 0;
  const auto read = std::from_chars(digits.data(), end, number);
  if (read.ec != std::errc() || read.ptr != end) return {};
  return number;
}

/// The number in this cell, when it can be written as one. All numbers of a column have the same
/// unit. A value in another unit stays a text with its unit.
std::optional<double> NumberIn(const KIVUnicodeString& cell, const KIVUnicodeString& column,
                               const KIVUnicodeString& unitOfColumn,
                               const std::vector<Measure>& measures) {
  const PrdBomTexts& texts = PrdBomTexts::Get();
  if (column == texts.quantity || column == texts.number) return PlainNumber(cell);
  for (const Measure& measure : measures) {
    if (measure.Symbol() == unitOfColumn && measure.Name() == column &&
        measure.parameter->AsString() == cell) {
      return measure.Value();
    }
  }
  return {};
}

HRESULT Fail(KIVBomError error) {
  KIVAsmBom::SetBomError(error);
  return PrdFailure();
}

/// The sheet is made in the product's document for a short time. Afterwards the document counts as
/// unchanged again.
class SheetScope {
 public:
  SheetScope(KIVICkeSheet_var& sheet, const KIVICkeParmFactory_var& factory, KIVDocument* document)
      : m_sheet(sheet), m_cleanDocument(document && !document->GetDirty() ? document : nullptr) {
    m_sheet = factory->CreateSheet("", 1);
  }
  ~SheetScope() {
    if (const LifeCycleObject_var sheet = std::exchange(m_sheet, nullptr)) sheet->remove(0);
    if (m_cleanDocument) m_cleanDocument->SetDirty(0);
  }

 private:
  KIVICkeSheet_var& m_sheet;
  KIVDocument* const m_cleanDocument;
};

}  // namespace

void KIVAsmBom::InitXls() { m_isXls = true; }

HRESULT KIVAsmBom::PrintSheet(const KIVUnicodeString& path, const KIVISpecObject_var& product) {
  if (!product) return Fail(BomNoFeature);
  const KIVIContainer_var container = product->GetFeatContainer();
  const KIVICkeParmFactory_var factory(container);
  if (!factory) return PrdFailure();

  const SheetScope scope(m_sheet, factory, PrdDocumentOf(product));
  if (!m_sheet) return Fail(BomNoSheet);
  if (m_sheet->CheckPath(path) != KIVCke::True || KIVDocumentServices::GetDocumentInSession(path)) {
    SetBomError(BomSheetRefused);
    return KIVFailToWrite(path);
  }
  const KIVICkeOleSheet_var linked(m_sheet);
  const KIVISpecObject_var file =
      linked ? KIVCreateOleLinkedObject(path, container, "KIVOleSite", "Literals.feat", 0, 1)
             : nullptr;
  if (!file) return Fail(BomNoSheet);
  linked->SetLinkedObject(file);

  m_sheetResult = E_FAIL;  // until the closing cell has written the file
  (void)m_sheet->SetCell(1, 1, m_date, KIVCke::True, KIVCke::False);
  int row = 3;
  if (GetBomOption() == 1) {
    WriteCell(row++, 1, PrdBomTexts::Get().searchOrder);
    for (const KIVUnicodeString& folder : m_searchOrder) WriteCell(row++, 1, folder);
    ++row;
  }
  ConvertFromGenericToXls(row);
  if (SUCCEEDED(m_sheetResult)) return S_OK;
  SetBomError(BomNotWritten);
  return KIVFailToWrite(path);
}

void KIVAsmBom::ConvertFromGenericToXls(int& row) {
  KIVListValKIVBaseUnknown_var products;
  for (const KIVAsmBomLine& line : m_rows) products.Append(line.GetProduct());
  const PrdPassingParts parts(products);  // loads the parts, whose properties tell the units
  m_unitOfColumn.clear();
  for (const KIVAsmBomLine& line : m_rows) {
    for (const Measure& measure : MeasuresOf(line)) {
      m_unitOfColumn.try_emplace(measure.Name(), measure.Symbol());
    }
  }

  const int recapColumns = GetPropertiesRecapLength().Size();
  int columns = GetPropertiesLength().IsEmpty() ? recapColumns : GetPropertiesLength().Size();
  KIVListValKIVUnicodeString names = FrameColumnNames();
  for (int position = kFirstBodyRow; position <= m_rows.Size(); ++position, ++row) {
    const KIVAsmBomLine& line = m_rows[position];
    const KIVUnicodeString& type = line.GetLineType();
    if (type == BomFrameHeaderTag) {
      if (position > kFirstBodyRow) GenerateFrameEndXls(row);
      if (line.Size() > 0) GenerateFrameHeaderXls(line.GetElement(1), row);
      if (position == kFirstBodyRow && m_sheet && IsTitleForAll()) (void)m_sheet->SetTitleRow(row);
    } else if (type == BomRecapHeaderTag) {
      columns = recapColumns;
      names = RecapColumnNames();
      GenerateFrameEndXls(row);
      for (int element = 1; element <= line.Size(); ++element) {
        WriteCell(row++, 1, line.GetElement(element));
      }
      GenerateRecapXls(row);
    } else if (type == BomEndTag) {
      if (m_sheet) m_sheetResult = m_sheet->SetCell(row, 1, "", KIVCke::False, KIVCke::True);
    } else if (line.IsData()) {
      const std::vector<Measure> measures = MeasuresOf(line);
      for (int column = 1; column <= std::min(line.Size(), columns); ++column) {
        const KIVUnicodeString text = line.GetElement(column);
        const KIVUnicodeString name = column <= names.Size() ? names[column] : "";
        const auto number = NumberIn(text, name, m_unitOfColumn[name], measures);
        if (!number) {
          WriteCell(row, column, text);
        } else if (m_sheet) {
          (void)m_sheet->SetNumber(row, column, *number);
        }
      }
    }
  }
}

// Whether the printer may repeat the column names of the frames above every page. The
// recapitulation can go on over several pages, so its columns must have the same names.
bool KIVAsmBom::IsTitleForAll() const {
  const KIVListValKIVUnicodeString frame = FrameColumnNames(), recap = RecapColumnNames();
  return recap.Size() <= frame.Size() && std::equal(recap.begin(), recap.end(), frame.begin());
}

void KIVAsmBom::GenerateFrameHeaderXls(const KIVUnicodeString& title, int& row) {
  WriteCell(row, 1, title);
  WriteColumnNames(FrameColumnNames(), ++row);
}

void KIVAsmBom::GenerateRecapXls(int& row) { WriteColumnNames(RecapColumnNames(), ++row); }

void KIVAsmBom::GenerateFrameEndXls(int& row) { ++row; }

void KIVAsmBom::WriteColumnNames(const KIVListValKIVUnicodeString& names, int row) {
  for (int column = 1; column <= names.Size(); ++column) {
    const KIVUnicodeString& unit = m_unitOfColumn[names[column]];
    WriteCell(row, column, unit.IsEmpty() ? names[column] : names[column] + " (" + unit + ")");
  }
}

// Errors are found at the end: when a cell fails, closing the sheet fails too.
void KIVAsmBom::WriteCell(int row, int column, const KIVUnicodeString& text) {
  if (m_sheet) (void)m_sheet->SetCell(row, column, text, KIVCke::False, KIVCke::False);
}
