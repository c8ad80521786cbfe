#pragma once

// The functions with which a KIVICkeParmFactory makes stored parameters, relations and sheets. For
// the sources of this library alone.

#include "platform/knowledge/KIVCkeParm.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVICkeSheet)
KIV_DECLARE(KIVIContainer)

/// Makes a feature from a start-up of "Literals.feat"; empty on failure.
KIVISpecObject_var KIVCkeNewFeature(const char* startUp, const KIVUnicodeString& name,
                                    KIVIContainer* container);
/// Makes a stored parameter, without a value, in the container.
KIVCkeParm_var KIVCkeNewStoredParm(KIVCkeType& type, const KIVUnicodeString& name,
                                   KIVIContainer* container);
/// Makes a relation between parameters. Empty when one of them keeps its value in memory, and not
/// in an attribute.
KIVISpecObject_var KIVCkeNewRelation(const KIVUnicodeString& name,
                                     const KIVListValKIVICkeParm_var& operands,
                                     KIVIContainer* container);
KIVICkeSheet_var KIVCkeNewSheet();
