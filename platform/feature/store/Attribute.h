#pragma once

#include "platform/feature/store/Feature.h"

namespace kiv_feature {

/// The object for one attribute of the feature or of its base; empty when both lack it.
KIVISpecAttribute_var AttributeNamed(Feature& feature, const KIVUnicodeString& name);

}  // namespace kiv_feature
