#pragma once

#include <cstdint>
#include <vector>

#include "platform/system/KIVBasicTypes.h"

class KIVPointedDocument;

/// Names a stored feature in its document. A number is not used twice, unless the document was
/// closed unsaved in between; the random birth tells the two apart then.
struct KIVFeatureId {
  std::uint32_t number = 0;
  std::uint32_t birth = 0;

  auto operator<=>(const KIVFeatureId&) const = default;
};

/// Names any feature of a document, also a copy that is not stored: first the nearest feature above
/// it that is no copy, then, for each copy on the way down, the feature that it is a copy of. For a
/// copy of a copy, that is the feature at the end of the chain, which is no copy itself.
///
/// Line.KIVProduct stores Skid.1, Skid.KIVProduct stores Pump.1, and Pump.KIVProduct stores Bolt.1.
/// The bolt that Line shows has the address {Skid.1, Pump.1, Bolt.1}, each by its number in its
/// file.
using KIVFeatureAddress = std::vector<KIVFeatureId>;

/// A link to an object of some document, in the form in which the document that holds the link
/// keeps it.
struct KIVFeatureLink {
  KIVPointedDocument* document = nullptr;  ///< The holder's entry for the object's document.
  KIVFeatureAddress object;                ///< Empty: the document as a whole.
  std::vector<KIVString> elements;         ///< Names that lead on, to a part of the object.

  bool operator==(const KIVFeatureLink&) const = default;
};
