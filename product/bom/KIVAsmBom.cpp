/*
 * Collects a bill of materials as typed rows and turns them into lines for a dialog or a file. The
 * building methods append to m_rows in the order of the calls, and AddRow fills one cell for each
 * column of the settings. A conversion reads m_rows and leaves its result in m_text, so one bill
 * can be converted again to another form. PrintBom writes m_text, or a sheet when m_isXls is set.
 * The frame count runs along with the rows: it ends up in the end row, and NumberOf uses it to
 * choose how far it searches for an item number.
 */
#include "product/bom/KIVAsmBom.h"

#include <charconv>

#include "platform/document/KIVDocLocatorManager.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/knowledge/KIVIInstance.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVTextWidth.h"
#include "platform/system/KIVTime.h"
#include "product/bom/PrdBomSettings.h"
#include "product/bom/PrdBomValues.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdIterators.h"
#include "product/model/PrdTextFile.h"
#include "product/naming/PrdProperties.h"

namespace {

KIVAsmBomLine Row(const KIVUnicodeString& type, const KIVListValKIVUnicodeString& texts) {
  KIVAsmBomLine row(type);
  for (const KIVUnicodeString& text : texts) row.AddOneElement(text);
  return row;
}

/// The cells of a row with bars between them: "3 ! 0815". Without the bar, 3 of part 0815 would
/// look like 30 of part 815.
KIVUnicodeString DialogLine(const KIVAsmBomLine& row) {
  const PrdBomTexts& texts = PrdBomTexts::Get();
  KIVUnicodeString line;
  for (int position = 1; position <= row.Size(); ++position) {
    if (position > 1) line += texts.blank + texts.vertical + texts.blank;
    line += row.GetElement(position);
  }
  return line;
}

/// Whether the text is a unit, such as "mm", "m2" or "pieces", but not "x40mm" or ",5mm".
bool IsUnit(std::string_view text) {
  // One leading space may stand before the unit, as in "5 mm". Only the digit of "m2" or "m3" is
  // taken off, because the search below refuses digits: "mm2" becomes "mm" and passes. An empty
  // rest passes too, so a plain "12.5" counts as a measure.
  if (text.starts_with(' ')) text.remove_prefix(1);
  if (text.ends_with("m2") || text.ends_with("m3")) text.remove_suffix(1);
  return text.find_first_of(" .,:;/*+-'0123456789") == text.npos;
}

/// "12.5mm" three times is "37.5mm". Nothing for a text that is not a number with a unit.
std::optional<KIVUnicodeString> Multiplied(const KIVUnicodeString& measure, int times) {
  const std::string_view text = measure.ToUtf8();
  const char* const end = text.data() + text.size();
  double value = 0;
  // The fixed format reads no exponent: of "1e3mm" it takes 1, and IsUnit refuses the rest "e3mm"
  // for its digit. In the same way "1,5mm" stops at the comma and is refused. The text "inf" is
  // read as a number, which is why the value must also be finite.
  const auto read = std::from_chars(text.data(), end, value, std::chars_format::fixed);
  if (read.ec != std::errc() || !std::isfinite(value) || !IsUnit({read.ptr, end})) return {};
  KIVUnicodeString product;
  // Fifteen significant digits hide the binary rounding: 0.1 three times is 0.30000000000000004 as
  // a double, but prints as "0.3".
  product.BuildFromNum(value * times, "%.15g");
  return product + read.ptr;
}

/// The quantity of a row. For material that is bought by length, this is the total length.
KIVUnicodeString QuantityText(const KIVIInstanceAttributes_var& product, int quantity) {
  if (!product || !KIVIsEnvSetOnce("SetQuantityToLength")) return PrdDecimal(quantity);
  for (const KIVUnicodeString& name : KIVAsmBom::GetQuantityFormat()) {
    const KIVIValue_var value = product->GetValue(name);
    const KIVUnicodeString measure = value ? value->AsString() : "";
    // The first property with a text decides, and later names are not tried. With a quantity of 3,
    // "12.5mm" gives "37.5mm", while "x40mm" cannot be multiplied and gives the plain count "3".
    if (!measure.IsEmpty()) return Multiplied(measure, quantity).value_or(PrdDecimal(quantity));
  }
  return PrdDecimal(quantity);
}

/// The value of a property in a row; empty when the product has none.
KIVUnicodeString PropertyText(const KIVIProduct_var& product, PrdAttributeValues& values,
                              const KIVUnicodeString& column) {
  const PrdBomTexts& texts = PrdBomTexts::Get();
  if (column == texts.type) return PrdTypeNameOf(product);
  // The result of PrdSourceOf is used as an index without a check, so texts.sources needs an entry
  // for each value that it can return.
  if (column == texts.source) return texts.sources[PrdSourceOf(product)];
  return values.Of(column);
}

// Reads the names back from the heading row that InitMotif added, so that they are the ones with
// which the bill was begun, even if the settings have changed since. The type is checked because a
// bill without InitMotif has other rows at this position. Cells beyond `count` are ignored.
KIVListValKIVUnicodeString ColumnNames(const KIVListValKIVAsmBomLine& rows, int position,
                                       const KIVUnicodeString& type, int count) {
  KIVListValKIVUnicodeString names;
  if (rows.Size() < position) return names;
  const KIVAsmBomLine& row = rows[position];
  if (row.GetLineType() != type || row.Size() < count) return names;
  for (int column = 1; column <= count; ++column) names.Append(row.GetElement(column));
  return names;
}

}  // namespace

// The date and the search order are taken here, once, so each later conversion of the same bill
// shows the same ones.
KIVAsmBom::KIVAsmBom(const KIVUnicodeString& title)
    : m_title(title),
      m_date(KIVTime().ConvertToString("%c")),
      m_searchOrder(KIVGetSearchOrderDirectories()) {}

// These must be the first rows, and be added once: the column names are looked up at positions 2
// and 3, and the HTML conversion starts its body at kFirstBodyRow, which is 4.
void KIVAsmBom::InitMotif() {
  m_rows.Append(Row(BomHeaderTag, {m_title}));
  m_rows.Append(Row(BomTitleTag, GetProperties()));
  m_rows.Append(Row(BomRecapTitleTag, GetPropertiesRecap()));
}

// Replaces an earlier set. Call it before the rows are added, since NumberOf looks into the set
// while AddRow builds a row.
void KIVAsmBom::SetNoNumber(KIVListValKIVBaseUnknown_var& products) {
  m_noNumber = std::unordered_set<KIVBaseUnknown_var>(products.begin(), products.end());
}

void KIVAsmBom::GenerateFrameHeader(const KIVUnicodeString& title, const KIVUnicodeString& frame) {
  ++m_frameCount;
  // The row carries two names: its frame is what links lead to, and its first cell is the title
  // that is shown. They differ when two assemblies have the same part number.
  KIVAsmBomLine header(BomFrameHeaderTag, nullptr, frame.IsEmpty() ? title : frame);
  header.AddOneElement(PrdBomTexts::Get().title + title);
  m_rows.Append(header);
}

void KIVAsmBom::AddOneLineInFrame(KIVIProduct_var product, int kind, int quantity,
                                  const KIVUnicodeString& name, const KIVUnicodeString& frame) {
  if (!product) return;
  // Only kind 1 gets the tag that later becomes a link. Kinds 0 and -1 have no frame to which a
  // link could lead.
  AddRow(kind == 1 ? BomFrameLineWithHrefTag : BomFrameLineTag, product, GetProperties(), quantity,
         nullptr, name.IsEmpty() ? PrdBillNameOf(product) : name, frame);
}

void KIVAsmBom::AppendBom(const KIVListValKIVAsmBomLine& lines) {
  const int last = lines.Size();
  // The end row holds the number of frames of the appended bill. A bill with 2 frames that takes
  // in one ending in "3" goes on with 5. The loop below stops before the last row, so that the
  // bill gets its only end row from EndBom.
  if (last > 0 && lines[last].GetLineType() == BomEndTag && lines[last].Size() > 0) {
    int frames = 0;
    lines[last].GetElement(1).ConvertToNum(&frames);
    m_frameCount += frames;
  }
  for (int position = 1; position < last; ++position) m_rows.Append(lines[position]);
}

// Call this before GenerateRecapitulation, with the occurrences in the order of its `parts`. The
// list may be shorter: parts beyond its end get no first occurrence.
void KIVAsmBom::GenerateInstanceList(KIVListValKIVISpecObject_var& instances) {
  m_firstInstances = instances;
}

void KIVAsmBom::GenerateRecapitulation(KIVListValKIVISpecObject_var parts, KIVRawCollint counts) {
  // The recapitulation counts as a frame, and it is counted before its rows are added. NumberOf
  // relies on that.
  ++m_frameCount;
  // A part without a count gets no row, though it is still among the different parts in the
  // header.
  const int known = std::min(parts.Size(), counts.Size());
  // The sum is wider than the counts, because two counts near the limit of int would already
  // overflow an int.
  long long total = 0;
  for (int part = 1; part <= known; ++part) total += counts[part];
  const PrdBomTexts& texts = PrdBomTexts::Get();
  m_rows.Append(Row(BomRecapHeaderTag,
                    {texts.recap + m_title, texts.differentParts + PrdDecimal(parts.Size()),
                     texts.totalParts + PrdDecimal(total)}));

  const KIVListValKIVUnicodeString columns = GetPropertiesRecap();
  // Without columns only the header row is written.
  for (int part = 1; part <= known && !columns.IsEmpty(); ++part) {
    const KIVIProduct_var product(parts[part]);
    if (!product) continue;
    const KIVISpecObject_var first =
        part <= m_firstInstances.Size() ? m_firstInstances[part] : nullptr;
    // A row of the recapitulation links to no frame: a part has none, and neither has an assembly
    // that counts as a part.
    AddRow(BomRecapLineTag, product, columns, counts[part], first, PrdBillNameOf(product));
  }
}

void KIVAsmBom::EndBom() { m_rows.Append(Row(BomEndTag, {PrdDecimal(m_frameCount)})); }

KIVListValKIVUnicodeString KIVAsmBom::GetBom() { return m_text; }

KIVListValKIVAsmBomLine KIVAsmBom::GetBomLine() { return m_listedRows; }

void KIVAsmBom::ConvertFromGenericToMotif() {
  // The rows are copied, so what is appended later does not show in GetBomLine before the next
  // call.
  m_listedRows = m_rows;
  m_text.RemoveAll();
  for (const KIVAsmBomLine& row : m_rows) m_text.Append(KIVOnOneLine(DialogLine(row)));
}

HRESULT KIVAsmBom::PrintBom(const KIVUnicodeString& path, KIVBaseUnknown* productFeature) {
  // The exchange clears the flag, so one InitXls serves for one sheet and the print after it
  // writes m_text. The path is tested first: with an empty path the flag stays set and the error
  // is BomNoPath.
  if (!path.IsEmpty() && std::exchange(m_isXls, false)) return PrintSheet(path, productFeature);
  if (path.IsEmpty() || m_text.IsEmpty()) {
    SetBomError(path.IsEmpty() ? BomNoPath : BomNoLines);
    return PrdFailure();
  }
  const HRESULT result = PrdWriteLines(path, m_text);
  if (FAILED(result)) SetBomError(BomNotWritten);
  return result;
}

void KIVAsmBom::AddRow(const KIVUnicodeString& type, const KIVIProduct_var& product,
                       const KIVListValKIVUnicodeString& columns, int quantity,
                       const KIVBaseUnknown_var& first, const KIVUnicodeString& name,
                       const KIVUnicodeString& frame) {
  const PrdBomTexts& texts = PrdBomTexts::Get();
  // The reference of a part may leave the session before the row is written to a sheet.
  KIVAsmBomLine row(type, first ? first : KIVBaseUnknown_var(product), frame);
  PrdAttributeValues values(product, columns, /*definitionOfReference=*/true);
  for (const KIVUnicodeString& column : columns) {
    if (column == texts.quantity) {
      row.AddOneElement(QuantityText(product, quantity));
    } else if (column == texts.number) {
      row.AddOneElement(NumberOf(product, first));
    } else {
      // The part number comes from the caller and not from the property, so that the cell agrees
      // with the title of the frame to which it leads.
      const KIVUnicodeString text =
          column == texts.partNumber ? name : PropertyText(product, values, column);
      // An empty value becomes the blank text, which the HTML conversion recognizes and writes as
      // a non-breaking space.
      row.AddOneElement(text.IsEmpty() ? texts.blank : text);
    }
  }
  m_rows.Append(row);
}

// The document of the assembly stores the numbers. So only an occurrence in that document has one.
// Occurrences in sub-assemblies can have numbers from there, which mean something else.
KIVUnicodeString KIVAsmBom::NumberOf(const KIVIProduct_var& product,
                                     const KIVBaseUnknown_var& first) const {
  const auto numberOf = [&](const KIVBaseUnknown_var& occurrence) {
    // A product of m_noNumber answers " ", which counts as a number that was found. It therefore
    // ends the search below instead of letting another occurrence supply a number.
    return m_noNumber.contains(occurrence) ? " " : PrdNumberOf(occurrence);
  };
  if (first) {
    // Only the recapitulation passes `first`, and it has already counted itself. A count of 2 thus
    // means a single assembly frame before it. Then the first occurrence alone decides, and the
    // cell stays empty if it has no number.
    const bool followsOneFrame = m_frameCount == 2;
    if (const auto number = numberOf(first); number || followsOneFrame) return number.value_or("");
  }
  if (!product->GetReferenceProduct()) return "";

  KIVPrdAllInstancesIterator instances(product,
                                       KIVSpecListAllInstances(KIVISpecObject_var(product)));
  // The first occurrence with a number decides, in the order of the iterator. Those without one
  // are passed over.
  for (KIVBaseUnknown_var next; SUCCEEDED(instances.Next(next));) {
    if (const auto number = numberOf(next)) return *number;
  }
  return "";
}

KIVListValKIVUnicodeString KIVAsmBom::FrameColumnNames() const {
  // The number of names comes from the widths that are set now. If there are more of them than
  // cells in the row, the list is empty and the tables get no column titles.
  return ColumnNames(m_rows, 2, BomTitleTag, GetPropertiesLength().Size());
}

KIVListValKIVUnicodeString KIVAsmBom::RecapColumnNames() const {
  return ColumnNames(m_rows, 3, BomRecapTitleTag, GetPropertiesRecapLength().Size());
}
