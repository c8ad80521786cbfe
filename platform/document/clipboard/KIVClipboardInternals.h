#pragma once

// Internal to the clipboard engine.

#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/feature/KIVISpecObject.h"

namespace kiv_clipboard {

using Objects = KIVListValKIVBaseUnknown_var;

// KIVSpecClipboard.cpp

/// Makes a new container in the clipboard document. From now on, that is the clipboard's content in
/// this format.
KIVIContainer_var AddContainer(const char* lateType, const KIVFormat& format);
/// The leaf of a path, any other object itself.
KIVBaseUnknown_var LeafOf(KIVBaseUnknown* selected);

// KIVSpecCopyServices.cpp

/// The list that holds the format named after the container's type; registers that when needed.
KIVListPtrKIVFormat OwnFormatOf(const KIVBaseUnknown* container);
/// Whether the feature is stored, unlike a copy that has nothing of its own.
bool IsStored(KIVISpecObject* feature);
/// Associates each feature that the source owns directly, and that has no copy yet, with the
/// feature in the same place below `copy`.
void MapDirectComponents(KIVISpecObject* source, KIVISpecObject* copy,
                         KIVBaseUnknown_Associations& associations);
/// Puts a copy that has no father below the copy of its source's father, when there is one.
void AttachToCopiedFather(KIVISpecObject* source, KIVISpecObject* copy,
                          const KIVBaseUnknown_Associations& associations);
/// When the reference of a copied feature was copied too, makes `copy` an instance of the copied
/// reference.
void FollowClonedReference(KIVISpecObject* copy, const KIVBaseUnknown_Associations& associations);

}  // namespace kiv_clipboard
