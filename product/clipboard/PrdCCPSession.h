#pragma once

// Data that one call of the clipboard engine leaves for the next.

#include <memory>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCloning.h"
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
  /// For a move: a local reference in the clipboard, or a shape or constraint that belongs to one.
  struct Moved {
    KIVISpecObject_var clone;
    PrdLasting<KIVISpecObject> original;
    /// Hands what has pointed at the original to the first one that a paste makes of it.
    std::shared_ptr<const KIVSpecSuccession> succession;
  };
  std::vector<Moved> references = {};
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
