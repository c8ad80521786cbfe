// Writes a bill as an HTML page: one table for each frame, with links from sub-assemblies to their
// frames. Other programs read these pages, so the markup must not change, even where it is odd.

#include <algorithm>

#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/model/PrdTextFile.h"

namespace {

KIVUnicodeString Escaped(KIVUnicodeString text) {
  // The ampersand must come first. Replaced last, it would also change the entities made below,
  // and "<" would end up as "&amp;lt;".
  text.ReplaceAll("&", "&amp;");
  text.ReplaceAll("<", "&lt;");
  text.ReplaceAll(">", "&gt;");
  text.ReplaceAll("\"", "&quot;");
  return text;
}

KIVUnicodeString TwoDigits(int number) {
  return PrdResized(PrdDecimal(number), 2, PrdBomTexts::Get().blank.ConvertToWChar()[0]);
}

KIVUnicodeString ColumnTitles(const KIVListValKIVUnicodeString& names) {
  KIVUnicodeString line = "<tr> ";
  for (const KIVUnicodeString& name : names) line += "<th>" + Escaped(name) + "</th>";
  return line + "</tr>";
}

/// The cells of a row. The one in `linkColumn` links to the frame of the product.
KIVUnicodeString Cells(const KIVAsmBomLine& row, int linkColumn) {
  const PrdBomTexts& t = PrdBomTexts::Get();
  KIVUnicodeString cells;
  for (int column = 1; column <= row.Size(); ++column) {
    const KIVUnicodeString element = row.GetElement(column);
    // Only a cell that is exactly the blank text becomes a non-breaking space; an empty one stays
    // empty.
    KIVUnicodeString text = element == t.blank ? "&nbsp;" : Escaped(element);
    if (column == linkColumn) {
      // The target must match the anchor that ConvertFromGenericToHtml has written for the frame,
      // which is the title text followed by the frame name. A row without a frame name falls back
      // on the part number in the cell.
      const KIVUnicodeString& frame = row.GetFrame().IsEmpty() ? element : row.GetFrame();
      text = "<A HREF=\"#" + Escaped(t.title + frame) + "\">" + text + "</A>";
    }
    cells += "<td>" + text + "</td>";
  }
  return cells;
}

bool IsAscii(const KIVUnicodeString& line) {
  return std::ranges::all_of(line.View(), [](KIVWChar letter) { return letter < 128; });
}

/// The page does not name its encoding, and browsers guess it from the beginning. A byte order mark
/// is written when the page has other characters than ASCII.
void MarkEncoding(KIVListValKIVUnicodeString& page) {
  if (!std::all_of(page.begin(), page.end(), IsAscii)) page[1] = "\uFEFF" + page[1];
}

}  // namespace

// Must run before ConvertFromGenericToHtml, which appends to the text begun here and uses the
// column titles and borders set below. It also takes back an earlier InitXls, so the next PrintBom
// writes the page.
void KIVAsmBom::InitHtml() {
  const PrdBomTexts& t = PrdBomTexts::Get();
  m_isXls = false;
  m_text = {"<html> <head> <title>  " + Escaped(t.title + m_title) + " </title> </head>", "<dl>",
            Escaped(t.generated + m_date), "<p>"};
  if (GetBomOption() == 1) {
    const KIVUnicodeString none = m_searchOrder.IsEmpty() ? "[" + t.none + "]" : "";
    m_text.Append(Escaped(t.searchOrder + none) + "<br>");
    for (int rank = 1; rank <= m_searchOrder.Size(); ++rank) {
      const KIVUnicodeString folder = Escaped(m_searchOrder[rank]);
      m_text.Append(TwoDigits(rank) + ": <A HREF=\"file://" + folder + "\">" + folder + "</A><br>");
    }
    m_text.Append("<p>");
  }

  // For HTML only the number of widths matters: it is the number of columns that a frame's title
  // spans.
  m_frame.lengths = GetPropertiesLength();
  m_frame.border = "<TABLE border=3 width=\"100%\" cellpadding=5 >";
  m_frame.columnTitles = ColumnTitles(FrameColumnNames());
  m_recap.border = "<table border=3 WIDTH=\"100%\" CELLPADDING=5 >";
  m_recap.columnTitles = ColumnTitles(RecapColumnNames());
}

void KIVAsmBom::ConvertFromGenericToHtml() {
  const PrdBomTexts& t = PrdBomTexts::Get();
  // This is 0 when the part number is not among the columns. Since cells count from 1, no cell
  // then gets a link.
  const int linkColumn = GetProperties().Locate(t.partNumber);
  for (int position = kFirstBodyRow; position <= m_rows.Size(); ++position) {
    const KIVAsmBomLine& row = m_rows[position];
    const KIVUnicodeString& type = row.GetLineType();
    KIVUnicodeString line = "  <tr>";
    if (type == BomFrameHeaderTag) {
      // A frame header closes the table of the frame before it. The first one, at row 4, has none
      // to close. The last frame is closed by the header of the recapitulation, and the table of
      // that by the end row.
      if (position > kFirstBodyRow) GenerateFrameEndHtml();
      if (row.Size() > 0) {
        // The name gets the same title text in front that Cells puts into its links. Change both
        // together, or the links lead nowhere.
        GenerateFrameHeaderHtml(row.GetElement(1), t.title + row.GetFrame());
        line = m_frame.columnTitles;
      }
    } else if (type == BomRecapHeaderTag) {
      GenerateFrameEndHtml();
      m_text.Append({"<hr><h1>" + Escaped(row.GetElement(1)) + " </h1>",
                     "<b>" + Escaped(row.GetElement(2)) + "  <br>",
                     "<b>" + Escaped(row.GetElement(3)) + "  <br>", m_recap.border});
      line = m_recap.columnTitles;
    } else if (type == BomEndTag) {
      m_text.Append("</table>");
      line = "</html> ";
    } else if (row.IsData()) {
      // Rows of other kinds, such as assemblies without a frame and those of the recapitulation,
      // pass 0 and stay plain text.
      line += Cells(row, type == BomFrameLineWithHrefTag ? linkColumn : 0);
    }
    // Each row ends with the same closing tag, the column titles and the end row included.
    // Programs that read the page get it in this form.
    m_text.Append(line + " </tr>");
  }
  // This waits until all rows are in the page, since a single letter beyond ASCII in any of them
  // calls for the mark.
  MarkEncoding(m_text);
}

void KIVAsmBom::GenerateFrameHeaderHtml(const KIVUnicodeString& title,
                                        const KIVUnicodeString& frame) {
  // Without a name of its own the frame is reached by its title.
  m_text.Append({"<a name=\"" + Escaped(frame.IsEmpty() ? title : frame) + "\" ></A>",
                 m_frame.border,
                 "  <tr><th colspan=" + TwoDigits(m_frame.lengths.Size()) + "> <b>" +
                     Escaped(title) + " </tr></th>"});
}

void KIVAsmBom::GenerateFrameEndHtml() { m_text.Append("</table> <p> <p>"); }
