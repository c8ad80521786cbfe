#pragma once

#include "product/interfaces/KIVPrdForward.h"
#include "product/model/KIVPrdSessionScope.h"

KIV_DECLARE(KIVIContainer)

/// The root product of a document refuses to be deleted, except while one of these lives.
class KIVPrdRootReplacement : public KIVPrdSessionScope<KIVPrdRootReplacement> {};

/// Deletes the references of the container that no component shows, if `used` is used in them at
/// any depth. Such a reference is left when its last component goes while the clipboard holds a
/// copy.
void PrdRemoveUnplacedUsers(const KIVIContainer_var& container, const KIVIProduct_var& used);

/// For a document that opens: deletes those of its references that were kept for the clipboard
/// alone. Before, an undo could bring their components back.
void PrdRemoveLeftBehind(const KIVListValKIVIProduct_var& references);
