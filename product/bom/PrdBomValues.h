#pragma once

// What bills and reports ask of one product.

#include <optional>
#include <unordered_set>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIPrsRep)

/// Whether the component counts in the bill.
bool PrdIsInBill(const KIVIProduct_var& component);

/// What a bill calls the product: its part number, or PrdNotFoundText for want of a file.
KIVUnicodeString PrdBillNameOf(const KIVIProduct_var& product);

/// "Not found: " and the path of the product's file, or of the model file when the user wants
/// those.
KIVUnicodeString PrdNotFoundText(const KIVIProduct_var& product);

/// Tells apart what has one name, such as assemblies that differ in a component that is left out,
/// or parts that are local to two documents.
class PrdDistinctNames {
 public:
  /// The name, if it is free; else with as much of the product's place as makes it another one:
  /// "Frame (Line.2/Frame.1)".
  KIVUnicodeString Take(const KIVUnicodeString& name, const KIVIProduct_var& product);

 private:
  std::unordered_set<KIVUnicodeString> m_taken;
};

/// "Assembly" or "Part", as the user reads it.
KIVUnicodeString PrdTypeNameOf(const KIVIProduct_var& product);

/// The label that the numbering gave it.
std::optional<KIVUnicodeString> PrdNumberOf(const KIVBaseUnknown_var& product);

/// The text of the attribute that the user knows under this name. With `definitionOfReference`,
/// an instance answers "Definition" from its reference.
std::optional<KIVUnicodeString> PrdAttributeOf(const KIVIProduct_var& product,
                                               const KIVUnicodeString& displayName,
                                               bool definitionOfReference);

/// The first file that the reference's default representation shows, when that is a legacy model
/// and the user wants those named; else empty.
KIVUnicodeString PrdShownModelFile(const KIVIProduct_var& product);

/// False when a file of such a representation cannot be found from that document, which may be
/// null.
bool AreModelDocumentsRetrievable(const KIVIProduct_var& product, const KIVDocument* from);
