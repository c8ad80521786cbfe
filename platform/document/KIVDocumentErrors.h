#pragma once

// Internal to the document library.

#include <functional>
#include <initializer_list>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

namespace kiv_document {

// Keys of the catalog "KIVFMSaveLoadError".
inline constexpr const char* kMissing = "ERR_2001";
inline constexpr const char* kStranger = "ERR_2009";
inline constexpr const char* kUnreadable = "ERR_2002";
inline constexpr const char* kNoDocument = "ERR_2003";
inline constexpr const char* kDamaged = "ERR_2005";
inline constexpr const char* kOtherFile = "ERR_2006";
inline constexpr const char* kUnwritable = "ERR_2007";
inline constexpr const char* kElsewhere = "ERR_2008";
inline constexpr const char* kTooDeep = "ERR_2010";
inline constexpr const char* kLostObject = "ERR_2011";
inline constexpr const char* kNoFolder = "ERR_2014";
inline constexpr const char* kOtherEnding = "ERR_2015";
inline constexpr const char* kNoSuchExport = "ERR_2016";
inline constexpr const char* kNoSuchType = "ERR_2017";
inline constexpr const char* kOpenAlready = "ERR_2018";
inline constexpr const char* kNoMemory = "ERR_2019";
inline constexpr const char* kNoName = "ERR_2020";
inline constexpr const char* kNeverSaved = "ERR_2021";
inline constexpr const char* kInUse = "ERR_2022";
inline constexpr const char* kNoUndoNow = "ERR_2023";
inline constexpr const char* kNoMemoryToSave = "ERR_2024";
inline constexpr const char* kStrangerHere = "ERR_2025";
inline constexpr const char* kFoundElsewhere = "ERR_2026";
inline constexpr const char* kReadOnly = "ERR_2028";

using Parameters = std::initializer_list<KIVUnicodeString>;  ///< of a message: first the path

/// Sets the error with this key as last error, and answers E_FAIL.
HRESULT Fail(const char* key, Parameters parameters);
inline HRESULT Fail(const char* key, const KIVUnicodeString& path) { return Fail(key, {path}); }
/// Why the system refuses to write there: kNoFolder or kUnwritable.
const char* WhyUnwritable(const KIVUnicodeString& path);
/// Adds the last error of a failure to the session's list, and leaves it pending. Gives the code.
HRESULT Listed(HRESULT result);

/// Lists that the document of a link was not found. `places` is where it was looked for, best
/// first; the message names the first.
void ReportMissing(const KIVUnicodeString& path, const std::vector<KIVUnicodeString>& places);
/// Lists that the document is there, but not the object that a link names.
void ReportLostObject(const KIVUnicodeString& path);
/// Warns that a link uses the document at `used`, because it is missing where the link expects it,
/// or another one lies there.
void ReportElsewhere(const KIVUnicodeString& missingAt, const KIVUnicodeString& used);
/// Warns that the search order has led to the document at `used`. One message for all documents of
/// both folders: a library can have thousands.
void ReportFound(const KIVUnicodeString& missingAt, const KIVUnicodeString& used);
/// Lists that a link was not followed, because the chain of documents that use each other is too
/// long.
void ReportTooDeep(const KIVUnicodeString& path);
/// Takes the last error of a failed open and lists it.
void ReportNotOpened(HRESULT result);

/// Calls code of other libraries. A thrown error becomes the last error and gives E_FAIL, a lack of
/// memory E_OUTOFMEMORY; any other exception is logged and gives E_UNEXPECTED.
HRESULT Guarded(const std::function<void()>& work);

}  // namespace kiv_document
