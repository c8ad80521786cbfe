#pragma once

// Data that one call of the clipboard engine leaves for the next.

#include <utility>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLasting.h"

class KIVFormat;

/// About the latest copy as new references.
struct PrdCopyAsNew {
  /// The last root product that was copied with its whole document. Empty when there was none.
  KIVIProduct_var root;
  /// The user has cut the last instance of a local reference. The clipboard can then only be pasted
  /// as new references. References in other documents are still shared, as after any other cut.
  bool isMove = false;
  /// For a move: each local reference in the clipboard, and each shape or constraint that belongs
  /// to one, with the original from which it was cloned.
  std::vector<std::pair<KIVISpecObject_var, PrdLasting<KIVISpecObject>>> references = {};
};
PrdCopyAsNew& PrdLatestCopyAsNew();
/// Whether a paste in this format duplicates the documents whose root products were copied.
bool PrdDuplicatesDocuments(const KIVFormat* format);

/// A removal begins: the warning about a deleted design context may be shown once more.
void MarkEmptyRemoveBoundary();
/// Whether the warning about a deleted design context may be shown. True once after each
/// MarkEmptyRemoveBoundary.
bool TakeEmptyRemoveBoundaryFlag();

/// Whether dragging a product makes a new reference, as it does when the setting
/// "DragAndDropFormat" is "Breaklink". The setting is read once.
bool IsDragAndDropBreakLink();
