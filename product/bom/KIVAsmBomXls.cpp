// A bill as a sheet. A user property with a unit shows its number in the cell and its unit in the
// name of the column, so that the sheet can compute with it.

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
#include "platform/system/LifeCycleObject.h"
#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdErrors.h"
#include "product/model/PrdRoots.h"

namespace {

struct Dimension {
  KIVICkeParm_var parameter;
  KIVICkeUnit_var unit;
};

/// Those among the user properties of the row's product. Printing makes no set of properties.
std::vector<Dimension> DimensionsOf(const KIVAsmBomLine& row) {
  const KIVIProduct_var product(row.GetProduct());
  const KIVIPrdProperties_var properties = product ? product->GetReferenceProduct() : nullptr;
  KIVIParmPublisher_var publisher;
  if (!properties || FAILED(properties->GetUserProperties(publisher.Out(), 0)) || !publisher) {
    return {};
  }

  KIVListValKIVISpecObject_var parameters;
  publisher->GetDirectChildren("KIVICkeParm", parameters);
  std::vector<Dimension> dimensions;
  for (const KIVICkeParm_var parameter : parameters) {
    const KIVICkeMagnitude_var type = parameter->Type();
    if (type) dimensions.push_back({parameter, type->CurrentUnit()});
  }
  return dimensions;
}

KIVUnicodeString NameOf(const KIVISpecObject_var& parameter) { return parameter->GetName(); }

/// The number alone, when the cell shows the property that its column is named after, in the unit
/// that the column's name tells.
KIVUnicodeString WithoutUnit(const KIVUnicodeString& cell, const KIVUnicodeString& column,
                             const KIVUnicodeString& unitOfColumn,
                             const std::vector<Dimension>& dimensions) {
  for (const auto& [parameter, unit] : dimensions) {
    if (unit->Symbol() == unitOfColumn && NameOf(parameter) == column &&
        parameter->AsString() == cell) {
      return KIVCkeNumbersDisplay::DoubleToString(unit->Convert(parameter->AsReal()), unit,
                                                  KIVCkeNumbersDisplay::NumberOnly);
    }
  }
  return cell;
}

HRESULT Fail(KIVBomError error) {
  KIVAsmBom::SetBomError(error);
  return PrdFailure();
}

/// The sheet is a guest in the product's document: when it has left, there is nothing new to save.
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
  m_unitOfColumn.clear();
  for (const KIVAsmBomLine& line : m_rows) {
    for (const auto& [parameter, unit] : DimensionsOf(line)) {
      m_unitOfColumn.try_emplace(NameOf(parameter), unit->Symbol());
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
      const std::vector<Dimension> dimensions = DimensionsOf(line);
      for (int column = 1; column <= std::min(line.Size(), columns); ++column) {
        const KIVUnicodeString name = column <= names.Size() ? names[column] : "";
        WriteCell(row, column,
                  WithoutUnit(line.GetElement(column), name, m_unitOfColumn[name], dimensions));
      }
    }
  }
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

// A cell that fails makes the closing one fail.
void KIVAsmBom::WriteCell(int row, int column, const KIVUnicodeString& text) {
  if (m_sheet) (void)m_sheet->SetCell(row, column, text, KIVCke::False, KIVCke::False);
}
