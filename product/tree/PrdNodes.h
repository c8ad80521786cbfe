#pragma once

// What the node classes of this folder share.

#include "platform/tree/KIVIGraphNode.h"
#include "platform/tree/KIVNodeExtension.h"

class KIVNavigController;

inline constexpr char kPrdBrokenProductIcon[] = "I_UnreferenceProduct";

/// Where a mask lies on its icon.
struct PrdMaskPlace {
  int first, second;
};
inline constexpr PrdMaskPlace kPrdOverIcon{0, 0};

/// Does nothing for a name that is empty or no valid one.
void PrdAddMask(KIVIGraphNode& node, const KIVUnicodeString& name, PrdMaskPlace place);

/// For the node of what cannot be edited in place: it never bears the mark of the active object.
void PrdClearActiveMark(const KIVIGraphNode_var& node);

/// The controller of what holds the node; null once the node has left its tree.
KIVNavigController* PrdControllerAbove(KIVNodeExtension& node);

/// Unless the user has asked for automatic expansion, the container that holds the node no longer
/// expands all levels. A limited depth stays.
void PrdStopEndlessExpansion(KIVNodeExtension& node);

/// The text of a grouping node, from the catalog "KIVPrdNavigNls", as a new list.
KIVListValKIVUnicodeString* PrdNewGroupText(const char* key);
