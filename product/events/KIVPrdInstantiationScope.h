#pragma once

#include "product/model/KIVPrdSessionScope.h"

/// An object of this class exists while a new instance gets its colours and its active
/// representation from its reference. The user has not made these changes, so they are neither
/// logged nor do they change time stamps.
class KIVPrdInstantiationScope : public KIVPrdSessionScope<KIVPrdInstantiationScope> {};
