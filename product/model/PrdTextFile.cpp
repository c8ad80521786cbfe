#include "product/model/PrdTextFile.h"

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVFailToWrite.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVTextWidth.h"

HRESULT PrdWriteLines(const KIVUnicodeString& path, const KIVListValKIVUnicodeString& lines) {
  if (KIVDocumentServices::GetDocumentInSession(path)) return KIVFailToWrite(path);
  std::string text;
  for (const KIVUnicodeString& line : lines) text.append(line.ConvertToChar()).append(" \n");
  return SUCCEEDED(KIVWriteFile(KIVToPath(path), text)) ? S_OK : KIVFailToWrite(path);
}

KIVUnicodeString PrdDecimal(long long number) { return std::to_string(number).c_str(); }

KIVUnicodeString PrdResized(KIVUnicodeString text, int width, KIVWChar fill) {
  const int units = KIVUnitsWithin(text, width);
  text.ReSize(units);
  text.ReSize(units + std::max(width - KIVTextWidth(text), 0), fill);
  return text;
}
