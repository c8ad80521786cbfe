#pragma once

// What one call of the clipboard engine leaves for a later one.

#include <utility>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLasting.h"

class KIVFormat;

/// About the latest copy as new references.
struct PrdCopyAsNew {
  /// The last root product that it took whole; may be empty.
  KIVIProduct_var root;
  /// It is a cut that offers nothing else, because a local reference goes. What comes from other
  /// documents then stays theirs, as in any other cut and paste.
  bool isMove = false;
  /// Of a move: each local reference in the clipboard, with the one that it was copied from.
  std::vector<std::pair<KIVISpecObject_var, PrdLasting<KIVISpecObject>>> references = {};
};
PrdCopyAsNew& PrdLatestCopyAsNew();
/// Whether a paste in this format duplicates the documents whose roots have been copied.
bool PrdDuplicatesDocuments(const KIVFormat* format);

/// A removal begins: the warning about a deleted design context may be shown once more.
void MarkEmptyRemoveBoundary();
/// Whether it may; true once for each removal.
bool TakeEmptyRemoveBoundaryFlag();

/// Whether dragging makes new references: "DragAndDropFormat" is "Breaklink". Read once.
bool IsDragAndDropBreakLink();
