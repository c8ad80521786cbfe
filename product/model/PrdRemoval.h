#pragma once

#include "product/interfaces/KIVPrdForward.h"
#include "product/model/KIVPrdSessionScope.h"

KIV_DECLARE(KIVIContainer)

/// The root product of a document cannot be deleted, except while an object of this class exists.
class KIVPrdRootReplacement : public KIVPrdSessionScope<KIVPrdRootReplacement> {};

/// Deletes the references in the container that have `used` below them, at any depth, and of which
/// no component is left. They have stayed only because the clipboard had an instance.
void PrdRemoveUnplacedUsers(const KIVIContainer_var& container, const KIVIProduct_var& used);

/// Call it when a document is opened. Deletes the references that were saved only because the
/// clipboard needed them. In the session that saved them, an undo could have brought their
/// components back.
void PrdRemoveLeftBehind(const KIVListValKIVIProduct_var& references);
