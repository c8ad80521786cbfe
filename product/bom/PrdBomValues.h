#pragma once

// What bills and reports ask of one product.

#include <optional>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIPrsRep)

/// Whether the component counts in the bill; nothing when that cannot be read.
std::optional<bool> PrdBomFlagOf(const KIVIProduct_var& component);

/// The label that the numbering gave it.
std::optional<KIVUnicodeString> PrdNumberOf(const KIVBaseUnknown_var& product);

/// The text of the attribute that the user knows under this name. With `definitionOfReference`,
/// an instance answers "Definition" from its reference.
std::optional<KIVUnicodeString> PrdAttributeOf(const KIVIProduct_var& product,
                                               const KIVUnicodeString& displayName,
                                               bool definitionOfReference);

/// The first file of its default representation, when that is a legacy model.
std::optional<KIVUnicodeString> PrdModelFileOf(const KIVIProduct_var& product);

/// False when a file of such a representation cannot be found from that document, which may be
/// null.
bool AreModelDocumentsRetrievable(const KIVIProduct_var& product, const KIVDocument* from);

/// Has a component that is only drawn from the cache load its structure.
void PrdLoadStructureOf(const KIVBaseUnknown_var& product);
