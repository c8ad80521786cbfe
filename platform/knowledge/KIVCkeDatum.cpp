/*
 * Converts parameter values between the datum variant, an attribute of a feature and the text a
 * user sees. KIVCkeConvert goes by what the type holds: texts and objects pass unchanged or are
 * refused, while other kinds go through a double and are then narrowed. Reading an attribute
 * chooses by the type of its key, writing one mainly by the alternative in the datum. An unset
 * datum stands for an attribute without a value in both directions, but KIVCkeConvert refuses it
 * for every type.
 */
#include "platform/knowledge/KIVCkeDatum.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/knowledge/KIVCkeType.h"

namespace {

constexpr const char* kFalse = "false";
constexpr const char* kTrue = "true";

/// Reads the whole text as a number, in internal units. The text may end with the symbol of the
/// unit.
std::optional<double> ReadNumber(const KIVUnicodeString& text, const KIVCkeUnit* unit) {
  const std::string_view all = text.ToUtf8();
  double number = 0;
  // from_chars skips no leading space and takes no plus sign, so " 5" and "+5" are refused. It
  // stops at the first character that is not part of the number: "12mm" leaves "mm" as the symbol.
  const auto [end, error] = std::from_chars(all.data(), all.data() + all.size(), number);
  if (error != std::errc()) return {};

  const std::string_view symbol = all.substr(end - all.data());
  if (!symbol.empty() && (!unit || symbol != unit->symbol)) return {};
  // A bare number counts in the unit too: with a unit of size 25.4, "2" gives 50.8, with or
  // without the symbol behind it.
  return unit ? number * unit->size : number;
}

std::optional<double> NumberOf(const KIVCkeDatum& datum, const KIVCkeType& type) {
  // Numbers that are not text are taken to be in internal units already, so no unit is applied to
  // them.
  if (const int* integer = std::get_if<int>(&datum)) return *integer;
  if (const double* real = std::get_if<double>(&datum)) return *real;
  const auto* text = std::get_if<KIVUnicodeString>(&datum);
  if (!text) return {};
  if (type.Holds() != KIVCkeType::Boolean) return ReadNumber(*text, type.Unit());
  if (*text == kTrue || *text == kFalse) return *text == kTrue ? 1 : 0;
  return {};
}

bool IsInteger(double number) {
  // The range is tested before KIVCkeConvert casts, because casting a double that does not fit an
  // int is undefined. 2.0 passes, 2.5 does not.
  return number >= std::numeric_limits<int>::min() && number <= std::numeric_limits<int>::max() &&
         number == std::trunc(number);
}

}  // namespace

std::optional<KIVCkeDatum> KIVCkeConvert(const KIVCkeDatum& datum, KIVCkeType& type) {
  if (type.Holds() == KIVCkeType::Text) {
    const auto* text = std::get_if<KIVUnicodeString>(&datum);
    if (text && type.Allows(*text)) return datum;
    return {};
  }
  if (type.Holds() == KIVCkeType::Object) {
    if (std::holds_alternative<KIVBaseUnknown_var>(datum)) return datum;
    return {};
  }
  const std::optional<double> number = NumberOf(datum, type);
  // from_chars also accepts "inf" and "nan", and multiplying by the unit can overflow, so the
  // result must be tested here.
  if (!number || !std::isfinite(*number)) return {};
  if (type.Holds() == KIVCkeType::Real) return *number;
  const bool fits =
      type.Holds() == KIVCkeType::Boolean ? *number == 0 || *number == 1 : IsInteger(*number);
  if (fits) return static_cast<int>(*number);
  return {};
}

KIVUnicodeString KIVCkeDisplay(const KIVCkeDatum& datum, KIVCkeType& type) {
  if (const auto* text = std::get_if<KIVUnicodeString>(&datum)) return *text;
  if (const int* integer = std::get_if<int>(&datum)) {
    // Booleans and integers share the int alternative; only the type tells them apart.
    if (type.Holds() == KIVCkeType::Boolean) return *integer ? kTrue : kFalse;
    return std::to_string(*integer);
  }
  if (const double* real = std::get_if<double>(&datum)) {
    const KIVICkeUnit_var unit = type.CurrentUnit();
    return KIVCkeNumbersDisplay::DoubleToString(unit ? unit->Convert(*real) : *real, unit,
                                                KIVCkeNumbersDisplay::WithSymbol);
  }
  if (const auto* object = std::get_if<KIVBaseUnknown_var>(&datum)) {
    if (const KIVIAlias_var alias(*object); alias) return alias->GetAlias();
  }
  return {};
}

KIVCkeDatum KIVCkeReadAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key) {
  if (!feature.HasValue(key)) return {};
  switch (key->GetType()) {
    case tk_string:
      return feature.GetString(key);
    case tk_boolean:
      return feature.GetBoolean(key) ? 1 : 0;
    case tk_integer:
      return feature.GetInteger(key);
    case tk_double:
      return feature.GetDouble(key);
    default:
      // Any other attribute type is tried as an object, and an empty object reads as unset.
      if (const KIVBaseUnknown_var object = feature.GetObject(key)) return object;
      return {};
  }
}

HRESULT KIVCkeWriteAttribute(KIVISpecAttrAccess& feature, KIVISpecAttrKey* key,
                             const KIVCkeDatum& datum) {
  if (!key) return E_FAIL;
  if (const auto* text = std::get_if<KIVUnicodeString>(&datum)) {
    return feature.SetString(key, *text);
  }
  if (const int* integer = std::get_if<int>(&datum)) {
    // Nothing is converted to suit the key here, so the datum should already have passed
    // KIVCkeConvert, as in KIVCkeParm::Assign.
    return key->GetType() == tk_boolean ? feature.SetBoolean(key, *integer != 0)
                                        : feature.SetInteger(key, *integer);
  }
  if (const double* real = std::get_if<double>(&datum)) return feature.SetDouble(key, *real);
  if (const auto* object = std::get_if<KIVBaseUnknown_var>(&datum)) {
    return feature.SetSpecObject(key, *object);
  }
  return feature.Unset(key);
}
