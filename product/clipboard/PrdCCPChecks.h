#pragma once

// Checks whether the user may copy, cut or paste.

#include "product/clipboard/PrdCCPFormats.h"
#include "product/interfaces/KIVIProduct.h"

/// Whether the reference of the product is loaded. Loads it where the settings allow this.
bool LoadProductForCopy(const KIVIProduct_var& product);
/// Throws, with their names, when the references of some products cannot be loaded.
void CheckProductsLoadedForCopy(const PrdObjects& products);
/// Throws when the references of some targets cannot be loaded. Materials can be pasted on any
/// product, and are not checked.
void CheckTargetReferencesPresent(const PrdObjects& targets, const KIVFormat* format);

/// S_OK when files can be pasted on the target, which must be a product without shape and
/// components. Else a failure, with the reason as the last error.
HRESULT CheckFilePasteTarget(const KIVIProduct_var& target);

/// Whether every product of the clipboard may go below every target. After a failure `offending` is
/// the reference that may not, and the last error may tell why. S_FALSE without targets.
HRESULT CheckPasteInsertions(const PrdObjects& pasted, const PrdObjects* targets,
                             KIVIProduct_var& offending, const KIVFormat* format);

/// Whether removing these products leaves some local reference without an instance. Instances in
/// the clipboard do not count.
bool SelectionHoldsAllInstances(const PrdObjects& products);
bool IsLastInstanceOfLocalReference(const KIVIProduct_var& product);

/// The last product whose shape exists only in a database, and would be lost if the product is cut.
/// Empty when there is none.
KIVIProduct_var FindDatabaseProductWithShape(const PrdObjects& boundary);

/// Whether the rules of data management ("safe save") let anything be pasted into these targets,
/// which may be null.
bool IsPasteAllowedOn(const PrdObjects* targets);
