/*
 * Serves the fixed texts and column widths of bills and reports, and keeps what the user has
 * chosen for them. Both live in session state: PrdBomTexts is filled from the catalogs when it is
 * built, and Choices holds the columns, options and last error behind the static accessors of
 * KIVAsmBom. Default column lists are filled in at the first request, because they are made of
 * translated names. Widths are looked up by those same names, so a column has to be spelled as the
 * user reads it.
 */
#include "product/bom/PrdBomSettings.h"

#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"
#include "product/bom/KIVAsmBom.h"
#include "product/naming/PrdProperties.h"

namespace {

constexpr const char* kCatalog = "KIVAsmBom";
const KIVString kPrefix = "KIVAsmBom.BOM.";
constexpr int kWidestColumn = 1000;

// The two pending flags tell a list that nobody has touched from one that was deliberately set
// empty. Without them an empty choice would turn back into the default columns.
struct Choices {
  KIVListValKIVUnicodeString columns, recapColumns, reportColumns, quantityFormat;
  bool defaultsPending = true, recapDefaultsPending = true;
  int bomOption = 0, reportOption = 0;
  KIVBomError error = BomOk;
};

Choices& Chosen() { return KIVSessionState<Choices>(); }

bool ReadResource(const char* name, KIVUnicodeString& value) {
  return KIVRscCatalog::GetResource(kCatalog, (kPrefix + name).c_str(), value);
}

// A resource that is missing counts as off. One that is present counts as on unless its value is
// "NO", so even an empty value switches it on.
bool IsResourceOn(const char* name) {
  KIVUnicodeString value;
  return ReadResource(name, value) && value != "NO";
}

// Gives one width for each column, in the order of the columns, so that both lists can be read by
// the same index.
KIVRawCollint WidthsOf(const KIVListValKIVUnicodeString& columns) {
  KIVRawCollint widths;
  for (const KIVUnicodeString& column : columns) widths.Append(PrdBomTexts::Get().WidthOf(column));
  return widths;
}

}  // namespace

// An empty message is treated like a missing one, so a catalog cannot blank out a text; the
// fallback then takes its place.
KIVUnicodeString PrdBomMessage(const char* name, const char* fallback) {
  const KIVUnicodeString text = KIVMsgCatalog::BuildMessage(kCatalog, (kPrefix + name).c_str());
  return text.IsEmpty() ? fallback : text;
}

const PrdBomTexts& PrdBomTexts::Get() { return KIVSessionState<PrdBomTexts>(); }

PrdBomTexts::PrdBomTexts() {
  // Each row holds a reference to a member, so the loop below fills the members although the table
  // is const. A row has two substitutes: `fallback` stands in when the catalog has no message,
  // `builtIn` when the resource DEFAULT is on. The quantity column is thus "Quantity" in the first
  // case and "Qty" in the second.
  const struct {
    KIVUnicodeString& text;
    KIVUnicodeString (*read)(const char*, const char*);
    const char *key, *fallback, *builtIn;
  } texts[] = {
      {blank, PrdBomMessage, "blank", " ", " "},
      {vertical, PrdBomMessage, "vsep", "!", "!"},
      {horizontal, PrdBomMessage, "hsep", "-", "-"},
      {crossing, PrdBomMessage, "csep", "+", "+"},
      {border, PrdBomMessage, "cframe", "=", "="},
      {generated, PrdBomMessage, "GeneratedDate", "Generated: ", "Generated: "},
      {searchOrder, PrdBomMessage, "UsedSearchOrder", "Search order: ", ""},
      {none, PrdBomMessage, "None", "none", ""},
      {title, PrdBomMessage, "TitleName", "Bill Of Material: ", "Bill Of Material: "},
      {recap, PrdBomMessage, "RecapName", "Recapitulation of: ", ""},
      {differentParts, PrdBomMessage, "DifferentParts", "Different Parts: ", "Different Parts: "},
      {totalParts, PrdBomMessage, "TotalParts", "Total Parts: ", "Total Parts: "},
      {notFound, PrdBomMessage, "Unretrieved", "Not found: ", "Not found: "},
      {quantity, PrdBomMessage, "QtyName", "Quantity", "Qty"},
      {type, PrdBomMessage, "TypeName", "Type", "Type"},
      {partNumber, PrdPropertyName, "_PartNumber", "Part number", "Part Number"},
      {nomenclature, PrdPropertyName, "_Nomenclature", "Nomenclature", "Nomenclature"},
      {revision, PrdPropertyName, "_Revision", "Revision", "Revision"},
      {source, PrdPropertyName, "_Source", "Source", "Source"},
      {description, PrdPropertyName, "_DescriptionRef", "Description", "Description"},
      {definition, PrdPropertyName, "_Definition", "Definition", "Definition"},
      {number, PrdPropertyName, "_Number", "Number", "Number"},
  };
  const bool builtInOnly = IsResourceOn("DEFAULT");
  for (const auto& row : texts)
    row.text = builtInOnly ? row.builtIn : row.read(row.key, row.fallback);
  // With built-in texts the loop makes no pass and the names of the sources stay empty.
  for (int value = 0; !builtInOnly && value < std::ssize(sources); ++value) {
    sources[value] = PrdSourceText(static_cast<KivProductSource>(value));
  }
  // A catalog that cannot be loaded gives the compact form, as does the resource Compact when it
  // is on.
  isCompact = FAILED(KIVRscCatalog::LoadRscCatalog(kCatalog)) || IsResourceOn("Compact");
  // Has to come after the loop over the texts: the widths are stored under the names of the
  // columns, which are empty until then.
  ReadWidths(builtInOnly);
}

void PrdBomTexts::ReadWidths(bool builtInOnly) {
  const auto width = [&](const char* name, int builtIn) {
    KIVUnicodeString text;
    int chosen = builtIn;
    // `chosen` starts as the built-in width, which therefore stays when the resource is missing or
    // built-in values are wanted.
    if (!builtInOnly && ReadResource(name, text)) text.ConvertToNum(&chosen);
    // Keeps a width from the catalog between 0 and 1000: "5000" becomes 1000 and "-3" becomes 0.
    return std::clamp(chosen, 0, kWidestColumn);
  };
  m_widths = {{quantity, width("QtyLength", 6)},      {type, width("TypeLength", 5)},
              {partNumber, width("PNumLength", 40)},  {nomenclature, width("NomenLength", 19)},
              {revision, width("RevLength", 12)},     {source, width("SourceLength", 12)},
              {description, width("DescLength", 19)}, {definition, width("DefLength", 19)},
              {number, width("NumberLength", 25)}};
  // Passes the present value, 25 from the declaration, as the built-in one, so it must run before
  // anything else changes the member.
  m_otherWidth = width("OtherLength", m_otherWidth);
}

// The first entry of that name wins, should a translation give two columns the same name. Columns
// without an entry, such as a user's "Length", get the common width.
int PrdBomTexts::WidthOf(const KIVUnicodeString& column) const {
  for (const auto& [name, width] : m_widths) {
    if (name == column) return width;
  }
  return m_otherWidth;
}

KIVListValKIVUnicodeString KIVAsmBom::GetProperties() {
  // The exchange reads and clears the flag in one step, so the defaults are written at most once
  // and cannot overwrite a later choice.
  if (std::exchange(Chosen().defaultsPending, false)) {
    const PrdBomTexts& t = PrdBomTexts::Get();
    Chosen().columns = {t.quantity, t.partNumber, t.type, t.nomenclature, t.revision};
  }
  return Chosen().columns;
}

KIVListValKIVUnicodeString KIVAsmBom::GetPropertiesRecap() {
  if (std::exchange(Chosen().recapDefaultsPending, false)) {
    Chosen().recapColumns = {PrdBomTexts::Get().quantity, PrdBomTexts::Get().partNumber};
  }
  return Chosen().recapColumns;
}

// Ends the defaults of both lists, not just of this one. If the recapitulation had no columns yet,
// it stays without any until SetPropertiesRecap is called; columns it already had are kept.
void KIVAsmBom::SetProperties(const KIVListValKIVUnicodeString& list) {
  Chosen().columns = list;
  Chosen().defaultsPending = Chosen().recapDefaultsPending = false;
}

// Mirrors SetProperties: choosing columns for the recapitulation also stops the frames from
// getting default columns later.
void KIVAsmBom::SetPropertiesRecap(const KIVListValKIVUnicodeString& list) {
  Chosen().recapColumns = list;
  Chosen().defaultsPending = Chosen().recapDefaultsPending = false;
}

// Measures the list as it stands and does not fill in defaults. Call GetProperties first, or the
// result is empty as long as no columns were set; the same holds for the recapitulation below.
KIVRawCollint KIVAsmBom::GetPropertiesLength() { return WidthsOf(Chosen().columns); }
KIVRawCollint KIVAsmBom::GetPropertiesRecapLength() { return WidthsOf(Chosen().recapColumns); }

KIVListValKIVUnicodeString KIVAsmBom::GetPropertiesReport() { return Chosen().reportColumns; }
void KIVAsmBom::SetPropertiesReport(const KIVListValKIVUnicodeString& list) {
  Chosen().reportColumns = list;
}

KIVListValKIVUnicodeString KIVAsmBom::GetQuantityFormat() { return Chosen().quantityFormat; }
void KIVAsmBom::SetQuantityFormat(const KIVListValKIVUnicodeString& list) {
  Chosen().quantityFormat = list;
}

int KIVAsmBom::GetBomOption() { return Chosen().bomOption; }
void KIVAsmBom::SetBomOption(int option) { Chosen().bomOption = option; }

int KIVAsmBom::GetReportOption() { return Chosen().reportOption; }
void KIVAsmBom::SetReportOption(int option) { Chosen().reportOption = option; }

// The status stays until SetBomError replaces it; reading does not reset it. Whoever wants the
// status of one operation sets BomOk before it.
KIVBomError KIVAsmBom::GetBomError() { return Chosen().error; }
void KIVAsmBom::SetBomError(KIVBomError error) { Chosen().error = error; }
