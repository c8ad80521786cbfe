// A bill as framed text:
//
//     =============================  border
//     = Bill Of Material: Pump    =
//     =============================
//     +--------+------------------+  rule
//     ! Qty    ! Part Number      !  column titles
//     +--------+------------------+
//     ! 2      ! Bolt             !

#include "platform/system/KIVTextWidth.h"
#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/model/PrdTextFile.h"

namespace {

KIVUnicodeString Filled(const KIVUnicodeString& text, int width, const KIVUnicodeString& fill) {
  return PrdResized(KIVOnOneLine(text), width, fill.ConvertToWChar()[0]);
}

KIVUnicodeString Cell(const KIVUnicodeString& text, int width) {
  const PrdBomTexts& t = PrdBomTexts::Get();
  return t.blank + Filled(text, width, t.blank) + t.blank + t.vertical;
}

KIVUnicodeString DataLine(const KIVAsmBomLine& row, const KIVRawCollint& widths) {
  KIVUnicodeString line = PrdBomTexts::Get().vertical;
  for (int column = 1; column <= std::min(row.Size(), widths.Size()); ++column) {
    line += Cell(row.GetElement(column), widths[column]);
  }
  return line;
}

/// Appends a title, in as many lines as it needs.
void AppendTitle(KIVListValKIVUnicodeString& text, const KIVUnicodeString& title, int width) {
  const PrdBomTexts& t = PrdBomTexts::Get();
  const int room = width - 4;
  KIVUnicodeString rest = KIVOnOneLine(title);
  int taken = 0;
  do {
    text.Append(t.border + t.blank + Filled(rest, room, t.blank) + t.blank + t.border);
    taken = KIVUnitsWithin(rest, room);
    rest.Erase(0, taken);
  } while (taken > 0 && !rest.IsEmpty());
}

/// Appends empty lines, which only the spacious layout has.
void AppendSpace(KIVListValKIVUnicodeString& text, int lines) {
  for (; lines > 0 && !PrdBomTexts::Get().isCompact; --lines) text.Append("");
}

}  // namespace

KIVRawCollint KIVAsmBom::WidthsInText(const KIVListValKIVUnicodeString& columns,
                                      KIVRawCollint widths) const {
  const PrdBomTexts& t = PrdBomTexts::Get();
  for (const KIVUnicodeString& whole : {t.quantity, t.partNumber, t.revision}) {
    const int shown = columns.Locate(whole);
    if (!shown) continue;
    int filled = GetProperties().Locate(whole);
    for (const KIVAsmBomLine& row : m_rows) {
      if (row.GetLineType() == BomRecapHeaderTag) filled = GetPropertiesRecap().Locate(whole);
      if (!row.IsData() || !filled) continue;
      widths[shown] = std::max(widths[shown], KIVTextWidth(KIVOnOneLine(row.GetElement(filled))));
    }
  }
  return widths;
}

KIVAsmBom::Layout KIVAsmBom::LayOutText(const KIVListValKIVUnicodeString& names,
                                        const KIVRawCollint& lengths) {
  const PrdBomTexts& t = PrdBomTexts::Get();
  Layout layout{.lengths = lengths, .border = "", .rule = t.crossing, .columnTitles = t.vertical};
  for (int column = 1; column <= names.Size(); ++column) {
    const int width = lengths[column];
    layout.width += width + 3;
    layout.columnTitles += Cell(names[column], width);
    layout.rule += t.horizontal + Filled("", width, t.horizontal) + t.horizontal + t.crossing;
  }
  return layout;
}

void KIVAsmBom::InitTxt() {
  const PrdBomTexts& t = PrdBomTexts::Get();
  m_isXls = false;
  m_text = {t.generated + m_date, ""};
  if (GetBomOption() == 1) {
    m_text.Append(m_searchOrder.IsEmpty() ? t.searchOrder + "[" + t.none + "]" : t.searchOrder);
    for (int rank = 1; rank <= m_searchOrder.Size(); ++rank) {
      m_text.Append(Filled(PrdDecimal(rank), 2, t.blank) + ": " + m_searchOrder[rank]);
    }
  }

  constexpr int kNarrowestFrame = 12;
  m_frame = LayOutText(FrameColumnNames(), WidthsInText(GetProperties(), GetPropertiesLength()));
  m_frame.width = std::max({m_frame.width, KIVTextWidth(t.title) + 3, kNarrowestFrame});
  m_recap = LayOutText(RecapColumnNames(),
                       WidthsInText(GetPropertiesRecap(), GetPropertiesRecapLength()));
  for (Layout* const layout : {&m_frame, &m_recap}) {
    layout->border = Filled(t.border, layout->width, t.border);
  }
}

void KIVAsmBom::ConvertFromGenericToTxt() {
  const Layout* layout = &m_frame;
  for (int position = kFirstBodyRow; position <= m_rows.Size(); ++position) {
    const KIVAsmBomLine& row = m_rows[position];
    const KIVUnicodeString& type = row.GetLineType();
    KIVUnicodeString line = PrdBomTexts::Get().vertical;
    if (type == BomFrameHeaderTag) {
      if (position > kFirstBodyRow) GenerateFrameEndTxt();
      if (row.Size() > 0) {
        GenerateFrameHeaderTxt(row.GetElement(1));
        line = m_frame.rule;
      }
    } else if (type == BomRecapHeaderTag) {
      layout = &m_recap;
      GenerateFrameEndTxt();
      GenerateRecapHeaderTxt(row);
      line = m_recap.rule;
    } else if (type == BomEndTag) {
      line = m_recap.rule;
    } else if (row.IsData()) {
      line = DataLine(row, layout->lengths);
    }
    m_text.Append(line);
  }
}

void KIVAsmBom::GenerateFrameHeaderTxt(const KIVUnicodeString& title) {
  m_text.Append({"", m_frame.border});
  AppendTitle(m_text, title, m_frame.width);
  m_text.Append(m_frame.border);
  AppendSpace(m_text, 1);
  m_text.Append({m_frame.rule, m_frame.columnTitles});
}

void KIVAsmBom::GenerateFrameEndTxt() {
  m_text.Append({m_frame.rule, ""});
  AppendSpace(m_text, 2);
}

void KIVAsmBom::GenerateRecapHeaderTxt(const KIVAsmBomLine& row) {
  m_text.Append({"", m_recap.border});
  for (int element = 1; element <= row.Size(); ++element) {
    AppendTitle(m_text, row.GetElement(element), m_recap.width);
  }
  m_text.Append(m_recap.border);
  AppendSpace(m_text, 1);
  m_text.Append({m_recap.rule, m_recap.columnTitles});
}
