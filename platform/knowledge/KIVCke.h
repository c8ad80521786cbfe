#pragma once

#include "platform/knowledge/KIVICkeParm.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)

/// Attributes of features seen as parameters.
struct KIVCke {
  enum Boolean { False, True, Unknown };

  /// The parameter bound to a single text, number or Boolean attribute; empty when the feature has
  /// no such attribute. One object for each feature and attribute while anybody holds it; with
  /// `create` 0 only that one is answered. Constant time, and no change of the document.
  static KIVICkeParm_var GetParm(const KIVISpecAttrAccess_var& feature,
                                 const KIVISpecAttrKey_var& key, int create = 1);
  /// The feature that holds the attribute of a bound parameter, or owns a stored one.
  static KIVBaseUnknown_var GetFather(const KIVICkeParm_var& parameter);
};

/// The same as `KIVCke::GetParm`.
KIVICkeParm_var KIVCke_GetParm(const KIVISpecAttrAccess_var& feature,
                               const KIVISpecAttrKey_var& key, int create = 1);
