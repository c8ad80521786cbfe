/*
 * Defines two global switches and sets their values at start-up.
 */
#include "product/documents/PrdImportSwitches.h"

int kivPrdReadOnlyImportedDoc = -1;
int kivPrdUseGlobalSag = 0;
