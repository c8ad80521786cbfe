#pragma once

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// Makes the feature own all that it showed, elements cloned, and takes its reference away.
void BecomeStartUp(Feature& feature);

}  // namespace kiv_feature
