// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/bom/KIVAsmBom.h"
#include "product/interfaces/KIVAsmBomLine.h"

KIV_DEFINE_CLASS(KIVAsmBomLine, KIVBaseUnknown, KIVImplementation)

KIVAsmBomLine::KIVAsmBomLine() {}

// The text is not kept: a line made from it is the same as one from the default constructor.
KIVAsmBomLine::KIVAsmBomLine(const KIVUnicodeString&) {}

// Copies member by member, so whatever the members share when they are copied is shared between
// the two lines.
KIVAsmBomLine::KIVAsmBomLine(const KIVAsmBomLine&) = default;

KIVAsmBomLine& KIVAsmBomLine::operator=(const KIVAsmBomLine&) = default;

// Answers 0 for each pair of lines, so a caller that tests with != takes them all for equal.
int KIVAsmBomLine::operator!=(const KIVAsmBomLine&) const { return 0; }

void KIVAsmBomLine::AddOneElement(const KIVUnicodeString&) {}

void KIVAsmBomLine::Append(const KIVBaseUnknown_var&) {}

void KIVAsmBomLine::AddOneLine(const KIVAsmBomLine&) {}

void KIVAsmBomLine::RemoveOneElement(int) {}

// Accepts any index, also 0 or a negative one, and gives an empty text for it.
KIVUnicodeString KIVAsmBomLine::GetElement(int) { return {}; }

// The result is an empty handle, so a caller has to test it before using it.
KIVBaseUnknown_var KIVAsmBomLine::operator[](int) { return {}; }

KIVUnicodeString KIVAsmBomLine::GetLineType() { return {}; }

// With 0 a loop from 1 to Size() makes no pass, which fits the empty results of GetElement and
// operator[].
int KIVAsmBomLine::Size() { return 0; }

KIVUnicodeString KIVAsmBomLine::ConvertToString() { return {}; }

KIVAsmBom::KIVAsmBom(const KIVUnicodeString&) {}

KIVAsmBom::KIVAsmBom(const KIVAsmBom&) = default;

KIVAsmBom& KIVAsmBom::operator=(const KIVAsmBom&) = default;

KIVAsmBom::~KIVAsmBom() = default;

void KIVAsmBom::InitMotif() {}

// The list comes by reference but is left as the caller filled it.
void KIVAsmBom::SetNoNumber(KIVListValKIVBaseUnknown_var&) {}

void KIVAsmBom::GenerateFrameHeader(const KIVUnicodeString&) {}

void KIVAsmBom::AddOneLineInFrame(KIVIProduct_var, int, int) {}

void KIVAsmBom::AppendBom(const KIVListValKIVAsmBomLine&) {}

void KIVAsmBom::GenerateInstanceList(KIVListValKIVISpecObject_var&) {}

void KIVAsmBom::GenerateRecapitulation(KIVListValKIVISpecObject_var, KIVRawCollint) {}

void KIVAsmBom::EndBom() {}

KIVListValKIVUnicodeString KIVAsmBom::GetBom() { return {}; }

KIVListValKIVAsmBomLine KIVAsmBom::GetBomLine() { return {}; }

void KIVAsmBom::ConvertFromGenericToMotif() {}

void KIVAsmBom::InitTxt() {}

void KIVAsmBom::ConvertFromGenericToTxt() {}

void KIVAsmBom::GenerateFrameHeaderTxt(const KIVUnicodeString&) {}

void KIVAsmBom::GenerateFrameEndTxt() {}

void KIVAsmBom::InitHtml() {}

void KIVAsmBom::ConvertFromGenericToHtml() {}

void KIVAsmBom::GenerateFrameHeaderHtml(const KIVUnicodeString&) {}

void KIVAsmBom::GenerateFrameEndHtml() {}

void KIVAsmBom::InitXls() {}

// Leaves the caller's int as it was; the other Xls bodies that take an int& do the same, so a
// value handed through them comes out unchanged.
void KIVAsmBom::ConvertFromGenericToXls(int&) {}

void KIVAsmBom::GenerateFrameHeaderXls(const KIVUnicodeString&, int&) {}

void KIVAsmBom::GenerateRecapXls(int&) {}

void KIVAsmBom::GenerateFrameEndXls(int&) {}

// E_NOTIMPL is a failure code, so FAILED tells the caller that nothing was printed. The steps
// above return void and give no such sign.
HRESULT KIVAsmBom::PrintBom(const KIVUnicodeString&, KIVBaseUnknown*) { return E_NOTIMPL; }

KIVListValKIVUnicodeString KIVAsmBom::GetProperties() { return {}; }

KIVListValKIVUnicodeString KIVAsmBom::GetPropertiesRecap() { return {}; }

KIVListValKIVUnicodeString KIVAsmBom::GetPropertiesReport() { return {}; }

KIVListValKIVUnicodeString KIVAsmBom::GetQuantityFormat() { return {}; }

void KIVAsmBom::SetProperties(const KIVListValKIVUnicodeString&) {}

void KIVAsmBom::SetPropertiesRecap(const KIVListValKIVUnicodeString&) {}

void KIVAsmBom::SetPropertiesReport(const KIVListValKIVUnicodeString&) {}

void KIVAsmBom::SetQuantityFormat(const KIVListValKIVUnicodeString&) {}

KIVRawCollint KIVAsmBom::GetPropertiesLength() { return {}; }

KIVRawCollint KIVAsmBom::GetPropertiesRecapLength() { return {}; }

int KIVAsmBom::GetBomOption() { return 0; }

int KIVAsmBom::GetReportOption() { return 0; }

void KIVAsmBom::SetBomOption(int) {}

void KIVAsmBom::SetReportOption(int) {}

KIVBomError KIVAsmBom::GetBomError() { return {}; }

void KIVAsmBom::SetBomError(KIVBomError) {}
