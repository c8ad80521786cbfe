#include "product/interfaces/KIVAsmBomLine.h"

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVParmDictionary.h"

KIV_DEFINE_CLASS(KIVAsmBomLine, KIVBaseUnknown, KIVImplementation)

const KIVUnicodeString BomHeaderTag = "";
const KIVUnicodeString BomTitleTag = "Title";
const KIVUnicodeString BomRecapTitleTag = "TitleRecap";
const KIVUnicodeString BomFrameHeaderTag = "FrameHeader";
const KIVUnicodeString BomFrameLineTag = "LineInFrame";
const KIVUnicodeString BomFrameLineWithHrefTag = "HRef";
const KIVUnicodeString BomRecapHeaderTag = "RecapHeader";
const KIVUnicodeString BomRecapLineTag = "LineInRecap";
const KIVUnicodeString BomEndTag = "ENDBOM";

int KIVAsmBomLine::operator!=(const KIVAsmBomLine& other) const {
  return m_type != other.m_type || !std::equal(m_elements.begin(), m_elements.end(),
                                               other.m_elements.begin(), other.m_elements.end());
}

void KIVAsmBomLine::AddOneElement(const KIVUnicodeString& text) {
  static const KIVUnicodeString kName = "pipo";
  m_elements.Append(KIVParmDictionary::GetVolatileFactory()->CreateString(kName, text));
}

KIVUnicodeString KIVAsmBomLine::GetElement(int position) const {
  const KIVICkeParm_var parameter(m_elements[position]);
  return parameter ? parameter->AsString() : "";
}

bool KIVAsmBomLine::IsData() const {
  return m_type == BomFrameLineTag || m_type == BomFrameLineWithHrefTag ||
         m_type == BomRecapLineTag;
}

KIVUnicodeString KIVAsmBomLine::ConvertToString() const {
  KIVUnicodeString text;
  for (int position = 1; position <= Size(); ++position) text += GetElement(position);
  return text;
}
