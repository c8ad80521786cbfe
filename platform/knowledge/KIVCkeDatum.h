#pragma once

#include <optional>
#include <variant>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)
class KIVCkeType;

/// The value of a parameter: unset, a text, an integer or Boolean, a real, an object.
using KIVCkeDatum = std::variant<std::monostate, KIVUnicodeString, int, double, KIVBaseUnknown_var>;

/// Converts the datum to a value of the type; none when the type cannot hold it.
std::optional<KIVCkeDatum> KIVCkeConvert(const KIVCkeDatum& datum, KIVCkeType& type);
/// A value of the type as the user sees it.
KIVUnicodeString KIVCkeDisplay(const KIVCkeDatum& datum, KIVCkeType& type);

/// These two read and write a single attribute of a feature as a datum.
KIVCkeDatum KIVCkeReadAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key);
HRESULT KIVCkeWriteAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key,
                             const KIVCkeDatum& datum);
