#pragma once

// Reads the values of one product for bills and reports.

#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Whether the component counts in the bill.
bool PrdIsInBill(const KIVIProduct_var& component);

/// The name of the product in a bill: its part number, or PrdNotFoundText when its file is missing.
KIVUnicodeString PrdBillNameOf(const KIVIProduct_var& product);

/// "Not found: " and the path of the product's file, or of the model file when the user wants
/// those.
KIVUnicodeString PrdNotFoundText(const KIVIProduct_var& product);

/// Gives each frame of a bill another title. Two assemblies of one part number can differ in a
/// component that is left out, or be local to two documents.
class PrdDistinctNames {
 public:
  /// Returns the name when no product has taken it. Otherwise adds the place of the product, as far
  /// as needed: "Frame (Line.2/Frame.1)".
  KIVUnicodeString Take(const KIVUnicodeString& name, const KIVIProduct_var& product);

 private:
  std::unordered_set<KIVUnicodeString> m_taken;
};

/// "Assembly" or "Part", as the user reads it.
KIVUnicodeString PrdTypeNameOf(const KIVIProduct_var& product);

/// The number of the product in the assembly, when it was numbered.
std::optional<KIVUnicodeString> PrdNumberOf(const KIVBaseUnknown_var& product);

/// Reads attributes of one product by the names that the user sees. Lists them once for all columns
/// of a row, at the first that is asked.
class PrdAttributeValues {
 public:
  /// With `definitionOfReference`, "Definition" is read from the reference of an instance.
  PrdAttributeValues(const KIVIProduct_var& product, const KIVListValKIVUnicodeString& columns,
                     bool definitionOfReference)
      : m_product(product), m_columns(columns), m_definitionOfReference(definitionOfReference) {}

  /// Empty when the product has no such attribute.
  KIVUnicodeString Of(const KIVUnicodeString& column);

 private:
  void List();

  const KIVIProduct_var m_product;
  const KIVListValKIVUnicodeString& m_columns;
  const bool m_definitionOfReference;
  bool m_isListed = false;
  KIVListValKIVAttributeInfos m_attributes;
  std::unordered_map<KIVUnicodeString, KIVICkeParm_var> m_ofUser;
};

/// The first file of the reference's default representation. Empty unless it is a legacy model, and
/// the user wants the names of these files.
KIVUnicodeString PrdShownModelFile(const KIVIProduct_var& product);

/// False when the default representation is a legacy model and one of its files cannot be found,
/// searched from the document `from`, which may be null.
bool AreModelDocumentsRetrievable(const KIVIProduct_var& product, const KIVDocument* from);
