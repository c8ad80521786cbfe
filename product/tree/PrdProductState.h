#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// The state of a product as its icon and masks show it. Read from the product when this object is
/// made.
struct PrdProductState {
  explicit PrdProductState(const KIVIProduct_var& product);

  enum class Reference {
    kInternal,  ///< a product that lies inside a document, and is not its root
    kRoot,      ///< the root of a document
    kUnknown    ///< the file that would tell this is out of reach
  };
  enum class Link { kSound, kBroken, kNotLoaded };
  /// The instance in whose surroundings the reference of the product was designed: none, this
  /// product, one of which this product is a copy, or another instance.
  enum class Context { kNone, kHere, kInAnOriginalOfThis, kElsewhere };
  enum class Shape { kNone, kActive, kInactive };

  Reference reference = Reference::kUnknown;
  Link link = Link::kSound;
  Context context = Context::kNone;
  Shape shape = Shape::kNone;
  bool isFlexible = false;
  bool isDeactivated = false;
};
