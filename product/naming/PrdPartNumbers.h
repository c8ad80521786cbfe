#pragma once

// Part numbers are unique in a document and in all documents that include it.

#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIAlias)
KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)

class KIVPrdServicesOptimized {
 public:
  /// Sets the part number of a reference, and names an unsaved document after its root. `direct`
  /// writes the attribute without going through its parameter. E_INVALIDARG for an empty text or
  /// one with "!" or ":".
  static HRESULT SetPartNumberOnOpen(const KIVIProduct_var& product,
                                     const KIVUnicodeString& partNumber, unsigned char direct,
                                     unsigned char unused);
};

/// The default name of a new product or part, without a number.
KIVUnicodeString KIVPrdCreatePieceName(KIVAsmPieceType type, unsigned char unused);

/// 1 when the path was split. With `check`, 0 unless it names an existing file.
int KIVPrdFileSplit(const KIVUnicodeString& path, int check, KIVUnicodeString& directory,
                    KIVUnicodeString& name, KIVUnicodeString& extension);

/// Splits a path as a customer's KIVICustomName does, else as KIVPrdFileSplit. 1 when it was split.
int KIVPrdComputePath(const KIVUnicodeString& path, KIVUnicodeString& directory,
                      KIVUnicodeString& name, KIVUnicodeString& extension);

/// The name with "_" for each symbol that CheckForbiddenSymbols refuses. For names that come from
/// outside, such as that of a file.
KIVUnicodeString PrdWithoutForbiddenSymbols(KIVUnicodeString name);

/// Adds a property editor, once, to those that products offer.
void AddEditorProperties(const KIVString& editorName);

/// Whether uniqueness is enforced.
unsigned char PrdPartNumberCheck();

/// 1 when `product` may take the part number and it is free in the document of `root`. Either may
/// be empty.
unsigned char PrdTestUniquePartNumber(const KIVIProduct_var& product,
                                      const KIVUnicodeString& candidate,
                                      const KIVIProduct_var& root);

/// Whether a file of that name lies where a new document will be saved that this one uses: beside
/// it or, while it has no file, beside those that use it. An assembly that is not open may need it.
bool PrdHasFileBeside(KIVDocument* user, const KIVUnicodeString& fileName);

/// Gives a new reference this part number or, when another one in its document or in an assembly
/// above has it, "Copy (n) of" it.
void PrdTakePartNumber(const KIVIProduct_var& reference, const KIVUnicodeString& wanted);
/// For a reference that comes back into its document. It has its number again, although an assembly
/// above may use that for another part, unless it is taken in the document itself.
void PrdTakePartNumberAgain(const KIVIProduct_var& reference, const KIVUnicodeString& former);

/// S_OK when it is free there, or when uniqueness is not enforced.
HRESULT PrdTestUniquePartNumberInContainer(KIVIContainer* container,
                                           const KIVUnicodeString& candidate);

/// S_OK when the name is free; else a failure with a KIVNameConflictError pending.
HRESULT PrdDetectPartNumberConflicts(const KIVUnicodeString& name,
                                     const KIVUnicodeString& modelPath, KIVIContainer* container);

/// Tells the user that two products have the part number, where it has to be unique, and in which
/// files they lie. `other` may be null, for one that is not loaded.
void PrdReportPartNumberConflict(const KIVUnicodeString& partNumber, KIVIAlias* one,
                                 KIVIAlias* other);

/// The container's own reference of that part number, with a reference; or null.
KIVIProduct* PrdGetRefProductByNameInContainer(KIVIContainer* container,
                                               const KIVUnicodeString& partNumber);
