#pragma once

// The rules for what may be placed below what. All commands that make components ask here or in
// KIVPrdDocServices: for files, copies, graphs and the clipboard.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVError)

/// Whether the product can get components. A part cannot, nor can a product whose reference is not
/// loaded.
bool PrdTakesComponents(const KIVIProduct_var& father);

/// Call it when PrdTakesComponents has answered false. Returns a failure, with the reason pending.
HRESULT PrdRefuseComponents(const KIVIProduct_var& father);

/// The rules that hold for every operation of the model. Throws when the component would lie in a
/// document where it may not lie (PrdPlacement.h), and when the reference contains the father.
void PrdCheckNewComponent(const KIVIProduct_var& reference, const KIVIProduct_var& father);

/// Does what KIVPrdDocServices::IsInsertPossible does, for a root whose document will be
/// duplicated. The duplicate is a new reference, but uses the same documents as the original.
HRESULT PrdIsInsertPossibleAsDuplicate(const KIVIProduct_var& father, const KIVIProduct_var& root);

// Two functions for the clipboard. Each answers the error that tells the user why a paste is
// refused, and an empty handle when it is allowed.

/// The reason why an instance of `reference` may not be pasted below `target`. The copied product
/// uses this reference too. `target` may be an instance whose reference lies in another document.
KIVError_var PrdObjectionToLink(const KIVIProduct_var& target, const KIVIProduct_var& reference);

/// The reason why `reference`, which the paste has made, may not stay below `target`. With
/// `isMove`, it takes the place of a reference that was cut, and may keep its part number although
/// an assembly above has the same.
KIVError_var PrdObjectionToNewReference(const KIVIProduct_var& target,
                                        const KIVIProduct_var& reference, bool isMove);
