#pragma once

// Internal to the document library.

#include <optional>
#include <vector>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/file/KIVDocumentFile.h"
#include "platform/feature/KIVFeatureLink.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUuid.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)

/// What a link knows of the document that it leads to.
struct KIVDocumentName {
  KIVString type;
  KIVString environment = "File";
  KIVUuid uuid = KIVUuid::Nil();  ///< Nil: whatever document has that path.
  KIVUnicodeString path = {};     ///< See KIVDocId::LinkName.

  static KIVDocumentName Of(KIVDocument& document);
  static KIVDocumentName Of(const KIVIDocId& id);

  /// Whether the UUIDs allow that both are one document.
  bool Fits(const KIVUuid& other) const { return uuid.IsNil() || other.IsNil() || uuid == other; }
  /// The open document of this path; null when there is none, or its UUID is another one.
  KIVDocument* InSession() const;

  struct Place {
    KIVUnicodeString path;  ///< Empty: the document is nowhere.
    bool isBySearchOrder = false;
  };
  /// Looks for the document at the place given (may be empty), at its path, and only then in the
  /// search order. A caller that is going to open it gives `ahead`, which keeps the content of the
  /// file that was found.
  Place Find(const KIVUnicodeString& first, KIVDocumentFile::ReadAhead* ahead = nullptr) const;
  /// The first of the places that has this document, open (its storage name then) or as a file;
  /// else the first with a file that cannot be read, whose opening will tell why; else empty.
  KIVUnicodeString FindAmong(const std::vector<KIVUnicodeString>& places,
                             KIVDocumentFile::ReadAhead* ahead = nullptr) const;
  /// Where Find looks first: at most two full paths.
  std::vector<KIVUnicodeString> StoredPlaces(const KIVUnicodeString& first) const;
  /// The files of its name in the directories of the search order, likeliest first. A copied file
  /// has the same UUID, as "71/Motor.KIVPart" and "80/Motor.KIVPart". So one whose folders are
  /// called as in the path goes first; else the order of the directories holds.
  std::vector<KIVUnicodeString> SearchOrderPlaces() const;
  /// Tells the user when Find, asked with the same `first`, has found nothing, or has needed the
  /// search order.
  void Tell(const Place& found, const KIVUnicodeString& first) const;
  /// Whether a link to this document, followed with that flavor, may load it now.
  bool MayLoad(KIVFlavorParam flavor) const;
};

/// A stored link, taken apart. Its bytes are texts that each end with a zero: type, environment,
/// UUID and path of the document, the KIVFeatureAddress of the object (the `number` and `birth` of
/// each KIVFeatureId, as "12:345/7:89"), then each of the `elements`.
struct KIVLinkName {
  KIVDocumentName document;
  KIVFeatureAddress object = {};  ///< Empty: the document as a whole.
  std::vector<KIVString> elements = {};

  _SEQUENCE_octet Encode() const;
  /// Nothing for damaged bytes.
  static std::optional<KIVLinkName> Decode(const _SEQUENCE_octet& bytes);
};
