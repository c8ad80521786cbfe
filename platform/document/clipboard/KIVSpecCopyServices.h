#pragma once

// Building blocks for clipboard adapters.

#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecObject)

/// 1 when the feature has a reference.
int KIVSpecInstRefSaveLink(KIVISpecObject* feature);

/// Joins the copies to each other. Where the reference of a copied feature was copied too, the copy
/// becomes an instance of the copied reference; where its father was copied, it goes below the
/// copied father. Runs after KIVICutAndPastable::Create; an adapter that needs it earlier may call
/// it, too.
void KIVSpecJoinCopies(const KIVBaseUnknown_Associations& associations);

/// Associates the features below the source with those in the same places below the copy, level by
/// level. Copies without anything of their own are left out (KIVSpecCopies::ListTelling).
/// `mapped` is the number of new pairs; the result counts the pair of source and copy too, and is 0
/// when one of them is missing.
int KIVSpecMapComponents(KIVISpecObject* source, KIVISpecObject* copy,
                         KIVBaseUnknown_Associations& associations, int& mapped);

/// Makes an instance of `reference` with all that `model` has of its own: values, elements and
/// extensions. When `model` is an instance of an instance of `reference`, it also gets what the
/// features between the two have. Without a name it has the model's, and none when `model` is
/// `reference` itself. Empty on failure.
KIVISpecObject_var InstanciateAs(KIVISpecObject* reference, KIVISpecObject* model,
                                 const KIVUnicodeString& name, KIVIContainer* container);

/// Calls InstanciateAs with `source` as the model, and without a name. Returns 1 when the instance
/// was made; `clone` then comes with a reference for the caller.
int CloneWithData(KIVISpecObject* newReference, KIVIContainer* container, KIVISpecObject* source,
                  KIVISpecObject*& clone);
