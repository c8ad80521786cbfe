#include "product/services/PrdTextFile.h"

#include "platform/system/KIVFiles.h"

HRESULT PrdWriteLines(const KIVUnicodeString& path, const KIVListValKIVUnicodeString& lines) {
  std::string text;
  for (const KIVUnicodeString& line : lines) text.append(line.ConvertToChar()).append(" \n");
  return KIVWriteFile(KIVToPath(path), text);
}

KIVUnicodeString PrdDecimal(long long number) { return std::to_string(number).c_str(); }

KIVUnicodeString PrdResized(KIVUnicodeString text, int width, KIVWChar fill) {
  text.ReSize(std::max(width, 0), fill);
  return text;
}
