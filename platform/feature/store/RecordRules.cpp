/*
 * Checks the flags of a record, and the state, kind and count of a single value, against each
 * other, without looking at other records.
 */
#include "platform/feature/store/RecordRules.h"

#include <bit>

#include "platform/feature/store/Feature.h"

namespace kiv_feature {
namespace {

using Record = KIVFeatureRecord;

bool HasOneReference(const Record& record) {
  const int kinds = std::popcount<unsigned>(
      record.flags & (Record::kCopy | Record::kFromStartUp | Record::kReferenceLost));
  // No reference at all passes. A copy that also has a reference number makes 1 + 1 = 2 and fails.
  return kinds + (record.reference.number != 0) + (record.reference.link != nullptr) <= 1;
}

}  // namespace

bool HasSoundFlags(const Record& record) {
  const bool isCopy = record.flags & Record::kCopy;
  if (isCopy && (!record.father || record.role.kind != tk_specobject)) return false;
  if (isCopy && record.role.name.empty()) return false;
  if (!isCopy && (record.flags & Record::kRemoved)) return false;
  return HasOneReference(record);
}

bool IsSound(const KIVRecordValue& value) {
  const KIVRecordAttribute& attribute = value.attribute;
  if (attribute.name.empty() || attribute.name.find('\0') != std::string_view::npos) return false;
  const bool owns = attribute.kind == tk_specobject;
  const bool hasValue = value.state & Slot::kHasValue;
  // 2 * 32 = 64, so the first test refuses bits above kFrozen.
  if (value.state >= 2 * Slot::kFrozen || (hasValue && (value.state & Slot::kUnset))) return false;
  if (attribute.name[0] == kPropertyPrefix) {
    const int kind = attribute.kind;
    if (attribute.isList ||
        (kind && kind != tk_integer && kind != tk_double && kind != tk_string)) {
      return false;
    }
    // A property without a kind may still carry state such as kUnset, but no values.
    if (kind == 0) return value.count == 0 && !(value.state & Slot::kFrozen);
  }
  if (!IsValueKind(attribute.kind)) return false;
  if (owns) return !hasValue;
  if (value.state & Slot::kFrozen) return false;
  // A list may have a value and yet no entries, while a single attribute with a value needs
  // exactly one.
  return hasValue ? attribute.isList || value.count == 1 : value.count == 0;
}

}  // namespace kiv_feature
