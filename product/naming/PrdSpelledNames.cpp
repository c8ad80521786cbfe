/*
 * Converts names between three spellings: the plain name, the key that marks a publication by a
 * leading colon, and the step that "_Renames" stores. A number after the sign tells later holders
 * of a name from the first. PrdTextOfRenames and PrdReadRenames are counterparts over a text of
 * pairs, "former!present!".
 */
#include "product/naming/PrdSpelledNames.h"

#include <algorithm>

namespace {

constexpr std::size_t kMostHolders = 1'000'000;  // a damaged file may have any number

// The attribute "_Renames" stores a key like the step of a path: "Components:Bolt.1" or
// "Publication:Head".

constexpr std::u16string_view kComponentStep = u"Components:";

// The key of a publication brings its own colon: ":Head" becomes "Publication:Head".
KIVUnicodeString StepOf(const KIVUnicodeString& key) {
  return (key.View().starts_with(u':') ? "Publication" : KIVUnicodeString(kComponentStep)) + key;
}

// Keeps the colon of a publication: in "Publication:Head" it is at 11, which gives ":Head". A step
// without a colon gives an empty key, as min keeps substr within its range.
KIVUnicodeString KeyIn(std::u16string_view step) {
  const bool isComponent = step.starts_with(kComponentStep);
  const std::size_t start = isComponent ? kComponentStep.size() : step.find(u':');
  return KIVUnicodeString(step.substr(std::min(start, step.size())));
}

}  // namespace

KIVUnicodeString PrdKeyOfName(PrdNamed kind, const KIVUnicodeString& name) {
  return kind == PrdNamed::Component || name.IsEmpty() ? name : ":" + name;
}

KIVUnicodeString PrdNameOfKey(const KIVUnicodeString& key) {
  return key.View().starts_with(u':') ? KIVUnicodeString(key.View().substr(1)) : key;
}

PrdNumberedName PrdReadName(const KIVUnicodeString& spelled) {
  const std::u16string_view text = spelled.View();
  const std::size_t sign = text.rfind(kPrdNumberSign);
  // A sign at the very end is part of the name. For an empty text size() - 1 wraps to npos, and
  // the comparison is false as well.
  const bool hasNumber = sign < text.size() - 1 &&  // false also without a sign
                         text.find_first_not_of(u"0123456789", sign + 1) == text.npos;
  if (!hasNumber) return {spelled};
  std::size_t holder = 0;
  for (const char16_t digit : text.substr(sign + 1)) {
    // The limit applies after each digit, so a long number cannot overflow.
    holder = std::min(holder * 10 + (digit - u'0'), kMostHolders);
  }
  return {KIVUnicodeString(text.substr(0, sign)), std::max<std::size_t>(holder, 1)};
}

KIVUnicodeString PrdWithoutNumber(const KIVUnicodeString& spelled) {
  return PrdReadName(spelled).name;
}

// "A␟2" as the first holder becomes "A␟2␟1": PrdReadName splits at the last sign and gets "A␟2"
// and 1 back.
KIVUnicodeString PrdSpellName(const KIVUnicodeString& name, std::size_t holder) {
  if (holder == 1 && PrdWithoutNumber(name) == name) return name;
  return name + KIVUnicodeString({&kPrdNumberSign, 1}) + std::to_string(holder).c_str();
}

KIVUnicodeString PrdTextOfRenames(const PrdRenames& renames) {
  std::map<KIVUnicodeString, KIVUnicodeString> steps;
  for (const auto& [former, present] : renames) steps[StepOf(former)] = StepOf(present);
  KIVUnicodeString text;
  for (const auto& [former, present] : steps) {
    // A name from an older file may contain the separator "!". Paths cannot contain such a name.
    const bool canBeInPaths = (former + present).View().find(u'!') == std::u16string_view::npos;
    if (canBeInPaths && former != present) text += former + "!" + present + "!";
  }
  return text;
}

std::vector<std::pair<KIVUnicodeString, KIVUnicodeString>> PrdReadRenames(
    const KIVUnicodeString& text) {
  std::vector<std::pair<KIVUnicodeString, KIVUnicodeString>> renames;
  std::u16string_view rest = text.View();
  const auto take = [&rest] {
    const std::size_t end = rest.find(u'!');
    const KIVUnicodeString key = KeyIn(rest.substr(0, end));
    rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
    return key;
  };
  while (!rest.empty()) {
    // A statement of its own, because C++ does not fix the order in which two take() arguments
    // would run. After an odd last step, the second take() gives an empty key.
    const KIVUnicodeString former = take();
    renames.emplace_back(former, take());
  }
  return renames;
}
