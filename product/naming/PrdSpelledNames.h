#pragma once

// How paths write the names of components and publications, and how the attribute "_Renames" does.

#include <map>
#include <utility>
#include <vector>

#include "product/naming/PrdFormerNames.h"

/// A component and a publication can have the same name, so the key of a publication starts with a
/// colon, which no name contains.
KIVUnicodeString PrdKeyOfName(PrdNamed kind, const KIVUnicodeString& name);
KIVUnicodeString PrdNameOfKey(const KIVUnicodeString& key);

/// A name or key as paths write it: the name, and who of those that have had it is meant.
struct PrdNumberedName {
  KIVUnicodeString name;
  std::size_t holder = 1;
};

constexpr char16_t kPrdNumberSign = u'\u241F';  // a unit separator that can be seen

PrdNumberedName PrdReadName(const KIVUnicodeString& spelled);
KIVUnicodeString PrdWithoutNumber(const KIVUnicodeString& spelled);

/// How paths write a name that several objects have had: "Bolt.1␟2" stands for the second of them.
/// The first one is written without a number, unless its name itself ends with such a number.
KIVUnicodeString PrdSpellName(const KIVUnicodeString& name, std::size_t holder);

/// Keys in paths, each with the one that has to replace it.
using PrdRenames = std::map<KIVUnicodeString, KIVUnicodeString>;

/// The value of the attribute "_Renames".
KIVUnicodeString PrdTextOfRenames(const PrdRenames& renames);
/// A damaged file may tell two things of one key.
std::vector<std::pair<KIVUnicodeString, KIVUnicodeString>> PrdReadRenames(
    const KIVUnicodeString& text);
