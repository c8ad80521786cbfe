#pragma once

// What stored records must keep to. The reader refuses a file that does not; the writer tells of
// it, so that no such file takes the place of a good one.

#include "platform/feature/KIVFeatureRecord.h"

namespace kiv_feature {

/// The highest number of a stored feature. As many numbers again are left for the features that are
/// made after the load.
constexpr std::uint32_t kHighestNumber = INT32_MAX;
/// The most features in a chain of fathers or of references, for these are walked recursively.
constexpr int kLongestChain = 4096;

bool HasSoundFlags(const KIVFeatureRecord& record);
bool IsSound(const KIVRecordValue& value);

}  // namespace kiv_feature
