#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIProduct)
KIV_DECLARE(KIVISpecObject)

/// When something has changed, and whose change that is. One update gives all parts of a machine
/// the same time, the second in which it runs, and an import does so with their places. So only
/// `whose` tells a part from another one that has taken its place or its name.
struct PrdStamp {
  static constexpr int kUnknown = -1;

  /// The latest update of the feature.
  static PrdStamp OfUpdate(const KIVISpecObject_var& feature);
  /// For `whose`: each component, publication and face has a number of its own. Others have 1.
  static int NumberOf(const KIVBaseUnknown* feature);
  /// Made of the numbers of `product` and of the products between it and `top`. For what lies in
  /// the product: add it to `whose`.
  static unsigned NumberBetween(KIVIProduct_var product, const KIVIProduct_var& top);
  /// Gives the copy the number of its source: in what is pasted as new, all is as up to date as
  /// before.
  static void NoteCopy(const KIVISpecObject_var& source, const KIVISpecObject_var& copy);
  /// Call this for a component that takes the place of another, or gets another reference itself.
  static void NoteExchange(const KIVISpecObject_var& successor);

  /// An unknown `whose` fits any.
  bool IsOf(int number) const { return whose == number || whose == 0 || number == 0; }
  bool Fits(PrdStamp other) const { return time == other.time && IsOf(other.whose); }

  int time = kUnknown;
  int whose = 0;  ///< 0: unknown.
};

/// What a link, input, publication or connection has seen of the things that it depends on, at its
/// last update. It is stored, and tells after an open whether any of them has changed meanwhile.
///
/// "_ModifiersTS" holds the times, and "_ModifiersOf" tells whose they are. Releases up to 0.2.0
/// know only the times. Where one of them has written these, `whose` is unknown.
class PrdSeenStamps : public KIVListVal<PrdStamp> {
 public:
  using KIVListVal::KIVListVal;

  /// Empty while the feature has never had a target.
  static PrdSeenStamps Of(const KIVBaseUnknown* feature);
  HRESULT StoreIn(const KIVISpecObject_var& feature) const;
  static void RemoveFrom(const KIVISpecObject_var& feature);

  KIVRawCollint Times() const;
  bool TellWhose() const;
  bool Fit(const PrdSeenStamps& others) const;
};
