#pragma once

// A part number has to be unique in its document and in all documents that include it.

#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVIAlias)
KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIContainer)

class KIVPrdServicesOptimized {
 public:
  /// Sets the part number of a reference. An unsaved document whose root that is gets a file name
  /// after it, unless somebody has chosen one. `direct` writes the attribute without its parameter.
  /// E_INVALIDARG for an empty text or one with "!" or ":".
  static HRESULT SetPartNumberOnOpen(const KIVIProduct_var& product,
                                     const KIVUnicodeString& partNumber, unsigned char direct,
                                     unsigned char unused);
};

/// The default name of a new product or part, without a number.
KIVUnicodeString KIVPrdCreatePieceName(KIVAsmPieceType type, unsigned char unused);

/// Splits a path into the directory, the name of the file and its extension. Returns 1. With
/// `check`, returns 0 and splits nothing when there is no such file.
int KIVPrdFileSplit(const KIVUnicodeString& path, int check, KIVUnicodeString& directory,
                    KIVUnicodeString& name, KIVUnicodeString& extension);

/// Splits a path with the KIVICustomName of a site, or else with KIVPrdFileSplit. Returns 1 when it
/// was split.
int KIVPrdComputePath(const KIVUnicodeString& path, KIVUnicodeString& directory,
                      KIVUnicodeString& name, KIVUnicodeString& extension);

/// Replaces each symbol that CheckForbiddenSymbols refuses by "_". For names from outside, such as
/// file names.
KIVUnicodeString PrdWithoutForbiddenSymbols(KIVUnicodeString name);

/// Adds a property editor to those that products offer, unless it is there already.
void AddEditorProperties(const KIVString& editorName);

/// Whether part numbers have to be unique.
unsigned char PrdPartNumberCheck();

/// 1 when `product` may take the part number and it is free in the document of `root`. Either
/// product may be empty.
unsigned char PrdTestUniquePartNumber(const KIVIProduct_var& product,
                                      const KIVUnicodeString& candidate,
                                      const KIVIProduct_var& root);

/// Names the document of a new component after its part number, as "M8_16.KIVPart". Where no file
/// can have that name, it is the one with which the document is shown, so that it can be saved.
void PrdNameNewDocument(KIVDocument* document, const KIVUnicodeString& partNumber);

/// Whether a file of this name, which a closed assembly may need, lies in the folder where a new
/// document for a component of `user` will be saved. That is the folder of `user` or, while `user`
/// has no file, of the documents that use it.
bool PrdHasFileBeside(KIVDocument* user, const KIVUnicodeString& fileName);

/// Gives a new reference this part number. When another reference in its document or in an assembly
/// above has the number, it becomes "Copy (n) of" the number.
void PrdTakePartNumber(const KIVIProduct_var& reference, const KIVUnicodeString& wanted);
/// Gives a reference that comes back into its document its former part number, unless another
/// reference in this document has the number now. One in an assembly above may have the same
/// number.
void PrdTakePartNumberAgain(const KIVIProduct_var& reference, const KIVUnicodeString& former);

/// S_OK when the part number is free in the container, or when part numbers need not be unique.
HRESULT PrdTestUniquePartNumberInContainer(KIVIContainer* container,
                                           const KIVUnicodeString& candidate);

/// S_OK when the name is free; else a failure with a KIVNameConflictError pending.
HRESULT PrdDetectPartNumberConflicts(const KIVUnicodeString& name,
                                     const KIVUnicodeString& modelPath, KIVIContainer* container);

/// Tells the user that two products have the same part number, and in which files they lie. Does
/// nothing while a script runs, or when part numbers need not be unique.
void PrdReportPartNumberConflict(const KIVUnicodeString& partNumber, const KIVUnicodeString& file,
                                 const KIVUnicodeString& otherFile);

/// The reference product with that part number in the container itself, or null. The caller
/// releases it.
KIVIProduct* PrdGetRefProductByNameInContainer(KIVIContainer* container,
                                               const KIVUnicodeString& partNumber);
