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
