#pragma once

#include "platform/knowledge/KIVICkeParm.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)

/// Gives attributes of features as parameters (KIVICkeParm).
struct KIVCke {
  enum Boolean { False, True, Unknown };

  /// The parameter that reads and writes a single text, number or Boolean attribute; empty when the
  /// feature has no such attribute. As long as somebody holds it, every call returns the same
  /// object. With `create` 0, only a parameter that somebody holds is returned. Takes constant time
  /// and changes no document.
  static KIVICkeParm_var GetParm(const KIVISpecAttrAccess_var& feature,
                                 const KIVISpecAttrKey_var& key, int create = 1);
  /// The feature that holds the attribute of a bound parameter, or that owns a stored one.
  static KIVBaseUnknown_var GetFather(const KIVICkeParm_var& parameter);
};

/// Does what `KIVCke::GetParm` does.
KIVICkeParm_var KIVCke_GetParm(const KIVISpecAttrAccess_var& feature,
                               const KIVISpecAttrKey_var& key, int create = 1);
