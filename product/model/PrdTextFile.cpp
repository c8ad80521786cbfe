#include "product/model/PrdTextFile.h"

#include "platform/document/KIVDocumentServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVTextWidth.h"

HRESULT PrdWriteLines(const KIVUnicodeString& path, const KIVListValKIVUnicodeString& lines) {
  if (KIVDocumentServices::GetDocumentInSession(path)) return E_FAIL;
  std::string text;
  for (const KIVUnicodeString& line : lines) text.append(line.ConvertToChar()).append(" \n");
  return KIVWriteFile(KIVToPath(path), text);
}

KIVUnicodeString PrdDecimal(long long number) { return std::to_string(number).c_str(); }

KIVUnicodeString PrdResized(KIVUnicodeString text, int width, KIVWChar fill) {
  const int units = KIVUnitsWithin(text, width);
  text.ReSize(units);
  text.ReSize(units + std::max(width - KIVTextWidth(text), 0), fill);
  return text;
}

KIVUnicodeString PrdOnOneLine(KIVUnicodeString text) {
  const std::u16string_view characters(text.ConvertToWChar(), text.GetLengthInChar());
  if (characters.find_first_of(u"\r\n\t") == characters.npos) return text;
  for (const char* gap : {"\r\n", "\n", "\r", "\t"}) text.ReplaceAll(gap, " ");
  return text;
}
