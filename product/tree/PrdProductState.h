#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// What the icon and the masks of a product's node tell. Read from the product when it is made.
struct PrdProductState {
  explicit PrdProductState(const KIVIProduct_var& product);

  enum class Reference {
    kInternal,  ///< one that lies inside a document
    kRoot,      ///< the root of a document
    kUnknown    ///< what would tell is out of reach
  };
  enum class Link { kSound, kBroken, kNotLoaded };
  /// Where its reference was designed in context.
  enum class Context { kNone, kHere, kInAnOriginalOfThis, kElsewhere };
  enum class Shape { kNone, kActive, kInactive };

  Reference reference = Reference::kUnknown;
  Link link = Link::kSound;
  Context context = Context::kNone;
  Shape shape = Shape::kNone;
  bool isFlexible = false;
  bool isDeactivated = false;
};
