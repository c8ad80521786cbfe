#pragma once

// What one call of the clipboard engine leaves for a later one.

#include "product/interfaces/KIVIProduct.h"

/// The last root product that the latest copy as new references took whole; may be empty.
KIVIProduct_var& PrdCopiedRoot();

/// A removal begins: the warning about a deleted design context may be shown once more.
void MarkEmptyRemoveBoundary();
/// Whether it may; true once for each removal.
bool TakeEmptyRemoveBoundaryFlag();

/// Whether dragging makes new references: "DragAndDropFormat" is "Breaklink". Read once.
bool IsDragAndDropBreakLink();
