/*
 * Defines the one nesting count that all callers share, at 0 before any constructor runs.
 */
#include "platform/representation/KIVConnectAndVisualizeCounter.h"

constinit int KIVConnectAndVisualizeCounter::_counter = 0;
