#pragma once

#include <optional>
#include <variant>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)
class KIVCkeType;

/// The value of a parameter: unset, a text, an integer or Boolean, a real, an object.
using KIVCkeDatum = std::variant<std::monostate, KIVUnicodeString, int, double, KIVBaseUnknown_var>;

/// The datum as a value of the type; none when the type cannot hold it.
std::optional<KIVCkeDatum> KIVCkeConvert(const KIVCkeDatum& datum, KIVCkeType& type);
/// A value of the type as the user sees it.
KIVUnicodeString KIVCkeDisplay(const KIVCkeDatum& datum, KIVCkeType& type);

/// Between a datum and a single attribute of its kind.
KIVCkeDatum KIVCkeReadAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key);
HRESULT KIVCkeWriteAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key,
                             const KIVCkeDatum& datum);
