/*
 * Answers the undo/redo question by asking whether a replay scope is open.
 */
#include "product/services/KIVPrdReplayScope.h"

#include "product/services/KIVPrdPrivateServices.h"

unsigned char KIVPrdPrivateServices::AreWeInUndoRedoContext() {
  return KIVPrdReplayScope::IsOpen();
}
