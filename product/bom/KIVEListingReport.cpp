#include "platform/document/KIVDocLocatorManager.h"
#include "platform/document/KIVDocument.h"
#include "platform/system/KIVTextWidth.h"
#include "platform/system/KIVTime.h"
#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/bom/PrdBomValues.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAsmListingReport.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdPassingParts.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdTextFile.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdProperties.h"

namespace {

KIVUnicodeString Indent(int depth) { return PrdResized("", 4 * depth); }

KIVUnicodeString PathOfReference(const KIVIProduct_var& product) {
  const KIVUnicodeString model = PrdShownModelFile(product);
  const KIVDocument* const document = PrdDocumentOf(product->GetReferenceProduct());
  return model.IsEmpty() && document ? document->StorageName() : model;
}

/// Writes a block of lines for each product, indented by its depth.
class ReportWriter {
 public:
  ReportWriter(KIVListValKIVUnicodeString& lines, bool listAll)
      : m_lines(lines), m_listAll(listAll) {}

  void WriteReportHeader() {
    m_lines.Append(
        {PrdBomMessage("GeneratedDate", "Generated: ") + KIVTime().ConvertToString("%c"), ""});
    if (KIVAsmBom::GetReportOption() != 1) return;

    const KIVUnicodeString label = PrdBomMessage("UsedSearchOrder", "Search order: ");
    const KIVUnicodeString none = PrdBomMessage("None", "none");
    const KIVListValKIVUnicodeString folders = KIVGetSearchOrderDirectories();
    m_lines.Append(folders.IsEmpty() ? label + "[" + none + "]" : label);
    for (int rank = 1; rank <= folders.Size(); ++rank) {
      const KIVUnicodeString number = PrdDecimal(rank) + (rank < 10 ? " " : "");
      m_lines.Append(number + (folders[rank].IsEmpty() ? none : folders[rank]));
    }
    m_lines.Append("");
  }

  void Write(const KIVIProduct_var& product, int depth) {
    if (!product->GetReferenceProduct()) return WriteUnretrievedLines(product, depth);  // unloaded
    WriteProductLines(product, depth);
    for (const KIVIProduct_var& component : PrdListChildren(product)) {
      if (KIVPrdIsABrokenProduct(component) ||
          !AreModelDocumentsRetrievable(component, PrdDocumentOf(product))) {
        WriteUnretrievedLines(component, depth + 1);
      } else if (m_listAll || PrdIsInBill(component)) {
        Write(component, depth + 1);
      }
    }
  }

 private:
  void WriteProductLines(const KIVIProduct_var& product, int depth) {
    m_lines.Append(Indent(depth) + PrdDecimal(depth) + " " +
                   KIVOnOneLine(product->GetPartNumber()) + "  ");
    PrdAttributeValues values(product, m_columns, /*definitionOfReference=*/false);
    for (const KIVUnicodeString& column : m_columns) {
      const KIVUnicodeString value = KIVOnOneLine(ValueOf(product, values, column));
      if (!value.IsEmpty()) m_lines.Append(Indent(depth + 1) + column + ": " + value);
    }
    m_lines.Append(Indent(depth + 1));
  }

  void WriteUnretrievedLines(const KIVIProduct_var& component, int depth) {
    m_lines.Append(Indent(depth) + PrdDecimal(depth) + " " + PrdNotFoundText(component));
    m_lines.Append(Indent(depth + 1));
  }

  KIVUnicodeString ValueOf(const KIVIProduct_var& product, PrdAttributeValues& values,
                           const KIVUnicodeString& column) const {
    if (column == m_path) return PathOfReference(product);
    if (column == m_type) return PrdTypeNameOf(product);
    if (column == m_source) return PrdSourceText(PrdSourceOf(product));
    if (column == m_instanceName) return PrdIsReference(product) ? "" : PrdInstanceNameOf(product);
    if (column == m_number) return PrdNumberOf(product).value_or("");
    return values.Of(column);
  }

  KIVListValKIVUnicodeString& m_lines;
  const bool m_listAll;
  const KIVListValKIVUnicodeString m_columns = KIVAsmBom::GetPropertiesReport();
  const KIVUnicodeString m_path = PrdBomMessage("PathName", "Path name");
  const KIVUnicodeString m_type = PrdBomMessage("TypeName", "Type");
  const KIVUnicodeString m_source = PrdPropertyName("_Source", "Source");
  const KIVUnicodeString m_instanceName = PrdPropertyName("_Name", "Instance name");
  const KIVUnicodeString m_number = PrdPropertyName("_Number", "Number");
};

}  // namespace

/// Stores the last report of a product.
class KIVEListingReport final : public KIVIAsmListingReport {
  KIV_CLASS(KIVEListingReport)

 public:
  int ComputeListingReport(unsigned char listAll,
                           KIVListValKIVBaseUnknown_var* selection) override {
    m_lines.RemoveAll();
    ReportWriter writer(m_lines, listAll);
    const KIVListValKIVBaseUnknown_var products =
        selection ? *selection : KIVListValKIVBaseUnknown_var{GetImpl()};
    const PrdPassingParts parts(products);
    for (const KIVIProduct_var product : products) {
      if (!product) return BomNotAProduct;
      if (m_lines.IsEmpty()) writer.WriteReportHeader();
      writer.Write(product, 0);
    }
    return BomComputed;
  }

  KIVListValKIVUnicodeString GetListingReport() override { return m_lines; }

  HRESULT PrintListingReport(const KIVUnicodeString& path) override {
    if (!path.IsEmpty() && !m_lines.IsEmpty()) return PrdWriteLines(path, m_lines);
    KIVAsmBom::SetBomError(path.IsEmpty() ? BomReportNoPath : BomReportNoLines);
    return PrdFailure();
  }

 private:
  KIVListValKIVUnicodeString m_lines;
};

KIV_DEFINE_CLASS(KIVEListingReport, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIAsmListingReport, KIVEListingReport)
