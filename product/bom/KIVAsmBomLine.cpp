#include "product/interfaces/KIVAsmBomLine.h"

const KIVUnicodeString BomHeaderTag("");
const KIVUnicodeString BomTitleTag("Title");
const KIVUnicodeString BomRecapTitleTag("TitleRecap");
const KIVUnicodeString BomFrameHeaderTag("FrameHeader");
const KIVUnicodeString BomFrameLineTag("LineInFrame");
const KIVUnicodeString BomFrameLineWithHrefTag("HRef");
const KIVUnicodeString BomRecapHeaderTag("RecapHeader");
const KIVUnicodeString BomRecapLineTag("LineInRecap");
const KIVUnicodeString BomEndTag("ENDBOM");
