/*
 * Converts between positions and labels made of one repeated capital letter, and tells integer
 * counters from labels.
 */
#include "product/naming/PrdNumberingLabels.h"

#include "platform/knowledge/KIVICkeParm.h"
#include "product/model/PrdTextFile.h"

namespace {

constexpr int kLetters = 26;

}  // namespace

HRESULT CheckThatLabelIsAuthorized(const KIVUnicodeString& label) {
  const std::string_view text = label.ConvertToChar();
  const bool isCapital = !text.empty() && text[0] >= 'A' && text[0] <= 'Z';
  return isCapital && text.find_first_not_of(text[0]) == text.npos ? S_OK : E_FAIL;
}

int ComputeIndexFromLabel(const KIVUnicodeString& label) {
  if (FAILED(CheckThatLabelIsAuthorized(label))) return -1;
  // "BB" gives 1 + 26 * 1 = 27.
  return label.ConvertToChar()[0] - 'A' + kLetters * (label.GetLengthInChar() - 1);
}

void ComputeLabelFromIndex(int index, KIVUnicodeString& label) {
  constexpr std::u16string_view kEasilyMisread = u"IOQX";
  label = "";
  if (index < 0) return;
  KIVWChar letter = static_cast<KIVWChar>('A' + index % kLetters);
  // One step is enough, because J, P, R and Y are not in the set, and it never passes Z.
  if (kEasilyMisread.find(letter) != kEasilyMisread.npos) ++letter;
  label = PrdResized("", index / kLetters + 1, letter);
}

int IsInIntegerMode(const KIVICkeParm_var& counter) {
  const KIVUnicodeString text = counter ? counter->AsString() : "";
  int number = 0;
  // Digits sort before "A", so the comparison turns letters away before any conversion.
  return text < "A" && text.ConvertToNum(&number);
}
