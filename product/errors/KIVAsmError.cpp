/*
 * Turns numbered messages from a catalog into errors, and keeps the raised ones in a list until
 * they are queried or emptied. Raising copies a catalog entry, fills its placeholders and appends
 * it; a query then returns a copy and, depending on the mode, calls the handler, removes the error
 * or ends the process. The catalog is loaded at the first search. Where no catalog entry or raised
 * error can be found, the queries answer with a built-in error instead.
 */
#include "product/errors/KIVAsmError.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"

namespace {

constexpr char kCatalog[] = "PRDCmdWorkshop";
constexpr KIVAsmErrorId kBuiltInId = 41;  // The catalog has the numbers below it.
constexpr int kFatalExitCode = 100;
constexpr char kPlaceholder[] = "%%";
constexpr int kPlaceholderLength = 2;

struct AsmErrors {
  std::vector<KIVAsmError> catalog;                  // By number.
  std::vector<std::unique_ptr<KIVAsmError>> raised;  // Oldest first.
  KIVAsmErrorHandler handler = nullptr;
};

AsmErrors& Errors() { return KIVSessionState<AsmErrors>(); }

// Builds the key from catalog, kind and number: ".ERRSev" and 7 give "PRDCmdWorkshop.ERRSev7".
KIVUnicodeString CatalogText(const char* kind, KIVAsmErrorId id) {
  const std::string key = std::string(kCatalog) + kind + std::to_string(id);
  return KIVMsgCatalog::BuildMessage(kCatalog, key.c_str());
}

KIVAsmErrorSeverity CatalogSeverity(KIVAsmErrorId id) {
  int severity = KIVAsmErrorInformation;
  CatalogText(".ERRSev", id).ConvertToNum(&severity);
  const bool known = severity >= KIVAsmErrorInformation && severity <= KIVAsmErrorSevere;
  // A number outside the known range counts as the gravest severity.
  return known ? static_cast<KIVAsmErrorSeverity>(severity) : KIVAsmErrorSevere;
}

}  // namespace

KIVAsmErrorParam::KIVAsmErrorParam(int number) : m_text("*********") {
  constexpr int kBillion = 1'000'000'000;
  // The asterisks stay for numbers outside -999999999 to 1000000000.
  if (number > -kBillion && number <= kBillion) m_text.BuildFromNum(number);
}

void KIVAsmErrorDefaultHandler(KIVAsmError*) {}

// One error

KIVAsmError::KIVAsmError(KIVAsmErrorId id, KIVAsmErrorSeverity severity,
                         const KIVUnicodeString& shortMessage, const KIVUnicodeString& longMessage)
    : m_id(id), m_severity(severity), m_short{shortMessage, {}}, m_long{longMessage, {}} {}

KIVAsmError KIVAsmError::BuiltIn() {
  return {kBuiltInId, KIVAsmErrorSevere, "Error in loading message file ",
          "Assembly error management is not avalaible"};
}

int KIVAsmError::Set() {
  m_short.FindPlaceholders();
  m_long.FindPlaceholders();
  return m_short.placeholders.Size() + m_long.placeholders.Size();
}

void KIVAsmError::SetParam(size_t count, const KIVAsmErrorParam* params) {
  if (!params) return;
  // The short message takes its parameters first, and the long one gets what is left. With one
  // placeholder in the short message and two in the long, two parameters leave the last "%%"
  // standing.
  const size_t taken = m_short.Fill(count, params);
  m_long.Fill(count - taken, params + taken);
}

void KIVAsmError::Message::FindPlaceholders() {
  placeholders.RemoveAll();
  for (int at = text.SearchSubString(kPlaceholder); at >= 0;
       at = text.SearchSubString(kPlaceholder, at + kPlaceholderLength)) {
    placeholders.Append(at);
  }
}

size_t KIVAsmError::Message::Fill(size_t count, const KIVAsmErrorParam* params) {
  const size_t taken = std::min(count, placeholders.size());
  for (int i = static_cast<int>(taken); i >= 1; --i) {  // Backwards: earlier positions stay true.
    text.Erase(placeholders[i], kPlaceholderLength);
    text.Insert(placeholders[i], params[i - 1].GetText());
  }
  // After a replacement the stored positions no longer fit the text. Placeholders that are still
  // open need another Set before they can be filled.
  if (taken > 0) placeholders.RemoveAll();
  return taken;
}

// The catalog

void KIVAsmError::LoadCatalog() {
  if (FAILED(KIVMsgCatalog::LoadMsgCatalog(kCatalog))) return;
  // Entries are added in order from 0, so that a number is also its index in the vector.
  for (KIVAsmErrorId id = 0; id < kBuiltInId; ++id) {
    Errors().catalog.push_back(
        {id, CatalogSeverity(id), CatalogText(".ERRShort", id), CatalogText(".ERRLong", id)});
  }
}

KIVAsmError* KIVAsmError::SearchIntoCatalog(KIVAsmErrorId id) {
  std::vector<KIVAsmError>& catalog = Errors().catalog;
  // After a failed load or EmptyCatalog the vector is empty, so the next search loads again.
  if (catalog.empty()) LoadCatalog();
  return id >= 0 && id < std::ssize(catalog) ? &catalog[id] : nullptr;
}

void KIVAsmError::EmptyCatalog() { Errors().catalog.clear(); }

// The errors raised

KIVAsmError* KIVAsmError::Raise(KIVAsmErrorId id, size_t count, const KIVAsmErrorParam* params) {
  const KIVAsmError* const entry = SearchIntoCatalog(id);
  if (!entry) return nullptr;
  // Each error has its own allocation, so the returned pointer survives growth of the list. It
  // ends when the error is removed.
  KIVAsmError& error = *Errors().raised.emplace_back(std::make_unique<KIVAsmError>(*entry));
  error.Set();
  error.SetParam(count, params);
  return &error;
}

KIVAsmError KIVAsmError::RaiseAndQuery(KIVAsmErrorId id, KIVAsmErrorMode mode) {
  // The new error is the last in the list, which is what index 0 selects.
  return Raise(id, 0, nullptr) ? GetError(mode, 0) : BuiltIn();
}

// Index 0 means the newest error, and 1 the oldest. With three errors, 3 is also the newest, and 4
// gives the built-in error.
KIVAsmError KIVAsmError::GetError(KIVAsmErrorMode mode, size_t index) {
  AsmErrors& errors = Errors();
  if (errors.raised.empty() || index > errors.raised.size()) return BuiltIn();
  KIVAsmError* const selected =
      (index == 0 ? errors.raised.back() : errors.raised[index - 1]).get();
  // Copied before the handler runs, as the handler may remove the error. What it changes in the
  // error does not reach the caller.
  const KIVAsmError copy = *selected;
  if (mode == KIVAsmErrorModeKeep) return copy;

  if (mode != KIVAsmErrorModeRemove && errors.handler) errors.handler(selected);
  if (mode == KIVAsmErrorModeFatal) std::exit(kFatalExitCode);
  // Search the error again: the handler may have raised or removed errors, which changes the
  // indexes.
  std::erase_if(errors.raised, [&](const auto& error) { return error.get() == selected; });
  return copy;
}

KIVAsmErrorId KIVAsmError::Query(KIVAsmErrorMode mode, size_t index) {
  return GetError(mode, index).GetErrorId();
}

size_t KIVAsmError::Count() { return Errors().raised.size(); }

void KIVAsmError::Empty() { Errors().raised.clear(); }

void KIVAsmError::SetHandler(KIVAsmErrorHandler handler) { Errors().handler = handler; }

KIVAsmErrorHandler KIVAsmError::GetHandler() { return Errors().handler; }
