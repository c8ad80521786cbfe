#pragma once

#include <span>

#include "product/interfaces/KIVIPrdProperties.h"
#include "product/model/KIVPrdModelAccess.h"

KIV_DECLARE(KIVISpecAttrAccess)

/// A text property that every product has. A row in PrdTextProperties() makes it an attribute of
/// the knowledge types, a column of bills, a part of node texts and a parameter of references.
struct PrdTextProperty {
  using Getter = HRESULT (KIVIPrdProperties::*)(KIVUnicodeString&);

  /// The attribute in ProductModel.feat, such as "_Revision". Also the key of the name that the
  /// user reads.
  const char* attribute;
  int parameter;  ///< Its place among the parameters of a reference; 0 for a text of instances.
  Getter get = nullptr;  ///< Null when the property is read from its attribute.
  KIVPrdModelAccess::Key KIVPrdModelAccess::*key = nullptr;  ///< Null: looked up by name each time.

  /// The name in formulas, scripts and formats of node texts, such as "Revision".
  const char* Name() const { return attribute + 1; }
  KIVISpecAttrKey_var KeyOf(const KIVISpecAttrAccess_var& product) const;
  /// Reads the text of this property. When that fails, `text` stays as it was.
  HRESULT Read(const KIVIPrdProperties_var& product, KIVUnicodeString& text) const;
};

std::span<const PrdTextProperty> PrdTextProperties();

/// The property with this Name(); null when there is none.
const PrdTextProperty* PrdFindTextProperty(const KIVUnicodeString& name);

/// The name that the user reads for an attribute: "Part Number" for "_PartNumber".
KIVUnicodeString PrdPropertyName(const char* attribute, const char* fallback = "");

/// Whether the product was made or bought; KivProductSourceUnknown when that is not set.
KivProductSource PrdSourceOf(const KIVIPrdProperties_var& product);

/// The source as the user reads it: "Made". Empty for a value that is no source.
KIVUnicodeString PrdSourceText(KivProductSource source);
