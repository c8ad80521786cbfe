#pragma once

#include <span>

#include "product/interfaces/KIVIPrdProperties.h"
#include "product/model/KIVPrdModelAccess.h"

KIV_DECLARE(KIVISpecAttrAccess)

/// A text that every product has. A row of the table makes it an attribute of the knowledge types,
/// and with that a column of bills and a part of node texts, and a parameter of references.
struct PrdTextProperty {
  using Getter = HRESULT (KIVIPrdProperties::*)(KIVUnicodeString&);

  /// "_Revision": the attribute in ProductModel.feat, and the key of the name that the user reads.
  const char* attribute;
  int parameter;  ///< Its place among the parameters of a reference; 0 for a text of instances.
  Getter get = nullptr;  ///< Null for one that is read from its attribute.
  KIVISpecAttrKey_var KIVPrdModelAccess::*key = nullptr;  ///< Null: looked up by name each time.

  /// "Revision": what formulas, scripts and formats of node texts call it.
  const char* Name() const { return attribute + 1; }
  KIVISpecAttrKey_var KeyOf(const KIVISpecAttrAccess_var& product) const;
  /// The text stays as it was after a failure.
  HRESULT Read(const KIVIPrdProperties_var& product, KIVUnicodeString& text) const;
};

std::span<const PrdTextProperty> PrdTextProperties();

/// Null when there is none of that Name().
const PrdTextProperty* PrdFindTextProperty(const KIVUnicodeString& name);

/// What the user reads for an attribute: "Part Number" for "_PartNumber".
KIVUnicodeString PrdPropertyName(const char* attribute, const char* fallback = "");

/// Where a product comes from; KivProductSourceUnknown when that is not set.
KivProductSource PrdSourceOf(const KIVIPrdProperties_var& product);

/// Its text, as the user reads it: "Made". Empty for a value that is no source.
KIVUnicodeString PrdSourceText(KivProductSource source);
