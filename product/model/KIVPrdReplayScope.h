#pragma once

#include "product/model/KIVPrdSessionScope.h"

/// An object of this class exists while an undo record replays a change in the views. Outside
/// programs ask through KIVPrdPrivateServices::AreWeInUndoRedoContext.
class KIVPrdReplayScope : public KIVPrdSessionScope<KIVPrdReplayScope> {};
