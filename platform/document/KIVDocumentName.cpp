/*
 * Leads from what a link has stored about a document to the open document or the file that it
 * means. InSession looks among the open documents, while Find tries the stored places and then the
 * search order, both by way of Seek, which compares UUIDs so that another document at the same
 * path is not taken. Tell reports on the outcome of Find and has to get the same `first`. MayLoad
 * decides whether a link may load at all, and for that reads a counter in the session state that
 * the no-load scopes share. Encode and Decode turn a link into bytes and back.
 */
#include "platform/document/KIVDocumentName.h"

#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <functional>
#include <map>

#include "platform/document/KIVDocLocatorManager.h"
#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/system/KIVFiles.h"

namespace {

// A counter rather than a flag, because scopes can be nested: loading is allowed again when the
// last one ends.
struct NoLoad {
  int scopes = 0;
};

KIVString AddressText(const KIVFeatureAddress& address) {
  KIVString text;
  for (const KIVFeatureId& id : address) {
    if (!text.empty()) text += '/';
    text += std::to_string(id.number) + ':' + std::to_string(id.birth);
  }
  return text;
}

/// Cuts a number off the front of the text, and the separator behind it. At the end of the text
/// there need be no separator.
bool TakeNumber(std::string_view& text, std::uint32_t& number, char separator) {
  // from_chars takes no sign for an unsigned number and fails above 4294967295, so such texts
  // count as damaged.
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc()) return false;
  text.remove_prefix(end - text.data());
  if (text.empty()) return true;
  // A separator must have something behind it: "12:345" gives 12 and leaves "345", but "12:" is
  // refused.
  const bool fits = text.front() == separator && text.size() > 1;
  text.remove_prefix(1);
  return fits;
}

// An empty text is an address without elements and succeeds. A number without its partner, as in
// "12", fails, since the second TakeNumber finds no digits.
bool ParseAddress(std::string_view text, KIVFeatureAddress& address) {
  while (!text.empty()) {
    KIVFeatureId& id = address.emplace_back();
    if (!TakeNumber(text, id.number, ':') || !TakeNumber(text, id.birth, '/')) return false;
  }
  return true;
}

/// How many names at the end of both paths are equal.
std::ptrdiff_t EqualEnd(std::string_view a, std::string_view b) {
  // Compares from the back and counts the slashes in the common end, so a name that is equal in
  // part does not count. "/a/71/Motor.KIVPart" and "/b/71/Motor.KIVPart" share
  // "/71/Motor.KIVPart", which gives 2; with "/b/80/Motor.KIVPart" it is 1.
  const auto end = std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first;
  return std::count(a.rbegin(), end, '/');
}

/// The first of the places that has this document; empty when none has. The first file that cannot
/// be read is noted in `unreadable`.
KIVUnicodeString Seek(const KIVDocumentName& name, const std::vector<KIVUnicodeString>& places,
                      KIVDocumentFile::ReadAhead* ahead, KIVUnicodeString& unreadable) {
  for (const KIVUnicodeString& each : places) {
    const KIVUnicodeString place = KIVDocId::FullPath(each);
    // An open document speaks for its path, whatever the file there holds. If its UUID does not
    // fit, the file is not looked at.
    if (const KIVDocument* const open = KIVDocumentTable::Get().Find(place, false)) {
      if (name.Fits(open->State().uuid)) return open->StorageName();
      continue;
    }
    KIVDocumentFileHeader header;
    // Without a UUID there is nothing to compare, so the header is not read and a regular file at
    // the place is enough.
    if (!name.uuid.IsNil() && SUCCEEDED(ahead ? ahead->ReadHeader(place, header)
                                              : KIVDocumentFile::ReadHeader(place, header))) {
      if (name.Fits(header.uuid)) return place;
      continue;
    }
    std::error_code error;
    if (!std::filesystem::is_regular_file(KIVToPath(place), error)) continue;
    if (name.uuid.IsNil()) return place;
    // The file exists but its header could not be read. The search goes on, as a later place may
    // still have the document.
    if (unreadable.IsEmpty()) unreadable = place;
  }
  return "";
}

}  // namespace

KIVNoLoadScope::KIVNoLoadScope() { ++KIVSessionState<NoLoad>().scopes; }

KIVNoLoadScope::~KIVNoLoadScope() {
  // A scope that lies in a session state may end after the state that holds the counter.
  NoLoad* const state = KIVExistingSessionState<NoLoad>();
  if (state && state->scopes > 0) --state->scopes;
}

int KIVNoLoadScope::IsActive() { return KIVSessionState<NoLoad>().scopes > 0; }

KIVDocumentName KIVDocumentName::Of(KIVDocument& document) {
  const KIVDocumentState& state = document.State();
  return {document.IsA(), document.GetDocEnvironment()->GetName().ConvertToChar(), state.uuid,
          state.id->LinkName()};
}

KIVDocumentName KIVDocumentName::Of(const KIVIDocId& id) {
  const KIVDocId& own = *KIVDocId::Of(&id);
  // An open document also supplies its UUID and environment. Otherwise the UUID stays nil, and the
  // name fits whatever document has that path.
  if (own.Document()) return Of(*own.Document());
  return {.type = own.GetType().ConvertToChar(), .path = own.LinkName()};
}

KIVDocument* KIVDocumentName::InSession() const {
  KIVDocument* const document = KIVDocId::ForName(path, type).Document();
  return document && Fits(document->State().uuid) ? document : nullptr;
}

KIVDocumentName::Place KIVDocumentName::Find(const KIVUnicodeString& first,
                                             KIVDocumentFile::ReadAhead* ahead) const {
  // Shared by both searches: an unreadable file is the answer only when neither finds the
  // document, and one at a stored place goes before one from the search order.
  KIVUnicodeString unreadable;
  KIVUnicodeString found = Seek(*this, StoredPlaces(first), ahead, unreadable);
  if (!found.IsEmpty()) return {found};
  found = Seek(*this, SearchOrderPlaces(), ahead, unreadable);
  return found.IsEmpty() ? Place{unreadable} : Place{found, /*isBySearchOrder=*/true};
}

KIVUnicodeString KIVDocumentName::FindAmong(const std::vector<KIVUnicodeString>& places,
                                            KIVDocumentFile::ReadAhead* ahead) const {
  KIVUnicodeString unreadable;
  const KIVUnicodeString found = Seek(*this, places, ahead, unreadable);
  return found.IsEmpty() ? unreadable : found;
}

std::vector<KIVUnicodeString> KIVDocumentName::StoredPlaces(const KIVUnicodeString& first) const {
  std::vector<KIVUnicodeString> places;
  for (const KIVUnicodeString& place : {first, path}) {
    if (!KIVDocId::IsBareName(place)) places.push_back(place);
  }
  return places;
}

std::vector<KIVUnicodeString> KIVDocumentName::SearchOrderPlaces() const {
  // Sorted by falling likeness. A multimap keeps equal keys in the order of insertion, which
  // preserves the order of the directories among files that are equally like the stored path.
  std::multimap<std::ptrdiff_t, KIVUnicodeString, std::greater<>> byLikeness;
  const std::string stored = KIVToPath(path), file = KIVToPath(KIVDocId::FileOf(path));
  for (const KIVUnicodeString& directory : KIVGetSearchOrderDirectories()) {
    std::string place = KIVToPath(directory);
    if (!place.ends_with('/')) place += '/';
    place += file;
    if (access(place.c_str(), F_OK) != 0) continue;
    byLikeness.emplace(EqualEnd(place, stored), KIVFromPath(place));
  }
  std::vector<KIVUnicodeString> places;
  for (const auto& each : byLikeness) places.push_back(each.second);
  return places;
}

void KIVDocumentName::Tell(const Place& found, const KIVUnicodeString& first) const {
  if (found.isBySearchOrder) {
    // A copy has the same UUID, and may have become another part since. So the user has to know it.
    kiv_document::ReportFound(first.IsEmpty() ? path : first, found.path);
  }
  // A path that was not found by the search order needs no message here, even if its file is
  // unreadable: the opening reports that.
  if (!found.path.IsEmpty()) return;
  std::vector<KIVUnicodeString> places = StoredPlaces(first);
  std::ranges::copy(SearchOrderPlaces(), std::back_inserter(places));
  kiv_document::ReportMissing(path, places);
}

bool KIVDocumentName::MayLoad(KIVFlavorParam flavor) const {
  if (KIVNoLoadScope::IsActive()) return false;
  // By default a part is loaded except in the mode that KIVPrdNewVisuMode reports; documents of
  // other types are loaded in either mode.
  if (flavor == DEFAULT_PRIORITY) return type != "KIVPart" || !KIVPrdNewVisuMode();
  return flavor == ANYWHERE || flavor == LINK_PRIORITY;
}

_SEQUENCE_octet KIVLinkName::Encode() const {
  KIVString bytes;
  const auto put = [&](std::string_view field) { (bytes += field) += '\0'; };
  // The zero is appended even to an empty field, so that Decode can tell the fields by their
  // position.
  put(document.type);
  put(document.environment);
  put(document.uuid.IsNil() ? "" : document.uuid.ToString());
  put(document.path.ToUtf8());
  put(AddressText(object));
  for (const KIVString& element : elements) put(element);
  return KIVBytesOf(bytes);
}

std::optional<KIVLinkName> KIVLinkName::Decode(const _SEQUENCE_octet& bytes) {
  enum Field { kType, kEnvironment, kUuid, kPath, kObject, kElements };
  std::string_view rest = KIVViewOf(bytes);
  // With a zero at the very end, each find below has a hit, and the loop ends exactly at the end
  // of the bytes.
  if (!rest.ends_with('\0')) return std::nullopt;
  std::vector<std::string_view> fields;
  while (!rest.empty()) {
    fields.push_back(rest.substr(0, rest.find('\0')));
    rest.remove_prefix(fields.back().size() + 1);
  }
  // kElements is also the number of fixed fields. A link without elements has exactly these five,
  // and its UUID and object may be empty, but not its path.
  if (fields.size() < kElements || fields[kPath].empty()) return std::nullopt;

  KIVLinkName link{{.type = KIVString(fields[kType]),
                    .environment = KIVString(fields[kEnvironment]),
                    .path = KIVUnicodeString(fields[kPath])}};
  if (!fields[kUuid].empty() && FAILED(KIVUuid::FromString(fields[kUuid], link.document.uuid))) {
    return std::nullopt;
  }
  if (!ParseAddress(fields[kObject], link.object)) return std::nullopt;
  link.elements.assign(fields.begin() + kElements, fields.end());
  return link;
}
