/*
 * Builds error objects from a catalog key and parameters and delivers them in one of two ways.
 * Fail makes the error the last error of a failing call, while the Report functions add it to the
 * session's list and let the work go on. Listed does both for an error that is already pending.
 * Guarded brings exceptions from other libraries into the same scheme of result codes.
 */
#include "platform/document/KIVDocumentErrors.h"

#include <algorithm>
#include <filesystem>
#include <new>

#include "platform/document/KIVDocId.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVFailToWrite.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMemoryReserve.h"

namespace kiv_document {
namespace {

// Callers pass KIVErrorTypeWarning for messages about links that still found a document; the
// default of 0 serves the failures.
KIVError_var MakeError(const char* key, Parameters parameters, int severity = 0) {
  const auto error = KIVNew<KIVSaveLoadError>(severity, key, "KIVFMSaveLoadError");
  error->SetNLSRequestParams(std::ssize(parameters), parameters.begin());
  return error;
}

void List(KIVError* error) { KIVISaveLoadError_var(KIVSession::GetPtrSession())->AddError(error); }

}  // namespace

HRESULT Fail(const char* key, Parameters parameters) {
  return KIVError::KIVSetLastError(MakeError(key, parameters));
}

const char* WhyUnwritable(const KIVUnicodeString& path) {
  std::error_code isNone;
  const std::filesystem::path folder =
      std::filesystem::path(KIVResolveLinks(KIVToPath(path))).parent_path();
  return std::filesystem::is_directory(folder, isNone) ? kUnwritable : kNoFolder;
}

HRESULT Listed(HRESULT result) {
  if (SUCCEEDED(result)) return result;
  const KIVError_var error = KIVError::KIVGetLastError(result);
  // A failure without a pending error has nothing to list, and its code passes through.
  if (!error) return result;
  List(error);
  // Puts the error back for the caller under the original code, so that E_OUTOFMEMORY, for
  // instance, does not turn into E_FAIL.
  return KIVError::KIVSetLastError(error, nullptr, result);
}

void ReportMissing(const KIVUnicodeString& path, const std::vector<KIVUnicodeString>& places) {
  // A file at one of these places must be another document: otherwise the link would have found it.
  const auto other = std::ranges::find_if(places, [](const KIVUnicodeString& place) {
    std::error_code isNone;
    return std::filesystem::exists(KIVToPath(place), isNone);
  });
  // An existing file wins over the order of the places: if only the second one exists, the message
  // names the second. When none exists it names the first, or `path` if no place was given.
  if (other != places.end()) return List(MakeError(kStranger, {*other}));
  List(MakeError(kMissing, {places.empty() ? path : places.front()}));
}

void ReportElsewhere(const KIVUnicodeString& missingAt, const KIVUnicodeString& used) {
  std::error_code isNone;
  const bool isTaken = std::filesystem::exists(KIVToPath(missingAt), isNone);
  List(MakeError(isTaken ? kStrangerHere : kElsewhere, {missingAt, used}, KIVErrorTypeWarning));
}

void ReportFound(const KIVUnicodeString& missingAt, const KIVUnicodeString& used) {
  // Only the folders go into the message, so /a/x and /a/y, both found in /b, give the same text.
  List(MakeError(kFoundElsewhere, {KIVDocId::FolderOf(missingAt), KIVDocId::FolderOf(used)},
                 KIVErrorTypeWarning));
}

void ReportLostObject(const KIVUnicodeString& path) { List(MakeError(kLostObject, {path})); }

void ReportTooDeep(const KIVUnicodeString& path) { List(MakeError(kTooDeep, {path})); }

void ReportNotOpened(HRESULT result) { List(KIVError::KIVGetLastError(result)); }

// The order of the handlers matters: bad_alloc is a std::exception, so it has to be caught before
// the general case to keep its own result code.
HRESULT Guarded(const std::function<void()>& work) {
  try {
    work();
    return S_OK;
  } catch (const KIVThrownError& thrown) {
    return KIVError::KIVSetLastError(thrown.Error());
  } catch (const std::bad_alloc&) {
    return KIVRefuseForMemory();
  } catch (const std::exception& exception) {
    KIVSysLogAbend(exception.what());
  } catch (...) {
    KIVSysLogAbend("unknown exception");
  }
  // Reached only after an unexpected exception. It clears the last error, so that an older one is
  // not taken for the reason of this failure.
  KIVError::KIVCleanLastError();
  return E_UNEXPECTED;
}

}  // namespace kiv_document

HRESULT KIVFailToWrite(const KIVUnicodeString& path) {
  using namespace kiv_document;
  // An open document with this path decides the key before the folder is looked at.
  const bool isDocument = KIVDocumentServices::GetDocumentInSession(path) != nullptr;
  return Fail(isDocument ? kOtherFile : WhyUnwritable(path), path);
}
