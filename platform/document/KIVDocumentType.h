#pragma once

// Internal to the document library.

#include "platform/system/KIVUnicodeString.h"

/// What this library does for the documents of one late type and of its sub-types.
struct KIVDocumentType {
  enum class Content {
    Product,   ///< features below one root product
    Features,  ///< features; those without a father are the roots
    Foreign,   ///< a file that is only drawn, and never written
    Clipboard
  };

  const char* name;
  Content content;
  const char* rootContainer;  ///< Its late type.

  bool HasFile() const { return content == Content::Product || content == Content::Features; }

  /// The KIVDocumentType of that late type; null for a name that is no kind of "KIVDocument".
  static const KIVDocumentType* Find(const char* lateType);
  /// The late type that a caller means: "Product" is "KIVProduct", and no type at all is the one
  /// that the suffix of the path names, in any letter case.
  static KIVString Resolve(const char* type, const KIVUnicodeString& path);
};
