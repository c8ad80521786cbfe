#pragma once

// Functions that several node classes of this folder use.

#include "platform/tree/KIVIGraphNode.h"
#include "platform/tree/KIVNodeExtension.h"

class KIVNavigController;

inline constexpr char kPrdBrokenProductIcon[] = "I_UnreferenceProduct";

/// The place of a mask on its icon.
struct PrdMaskPlace {
  int first, second;
};
inline constexpr PrdMaskPlace kPrdOverIcon{0, 0};

/// Adds a mask to the node. Does nothing for a name that is empty or invalid.
void PrdAddMask(KIVIGraphNode& node, const KIVUnicodeString& name, PrdMaskPlace place);

/// Removes the mark of the active object from a node whose object cannot be edited in place.
void PrdClearActiveMark(const KIVIGraphNode_var& node);

/// The controller of the tree or container that has the node. Null when the node was removed from
/// its tree.
KIVNavigController* PrdControllerAbove(KIVNodeExtension& node);

/// Stops a node from expanding all levels below it, unless the user has asked for that. A limited
/// depth stays.
void PrdStopEndlessExpansion(KIVNodeExtension& node);

/// The text of a grouping node, from the catalog "KIVPrdNavigNls", as a new list.
KIVListValKIVUnicodeString* PrdNewGroupText(const char* key);
