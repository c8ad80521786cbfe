#pragma once

#include "product/model/KIVPrdSessionScope.h"

/// Lives while an undo record replays a change in the views. Outside programs ask through
/// KIVPrdPrivateServices::AreWeInUndoRedoContext.
class KIVPrdReplayScope : public KIVPrdSessionScope<KIVPrdReplayScope> {};
