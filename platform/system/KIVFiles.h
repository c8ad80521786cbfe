#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

// Paths are texts in which "/" and "\" both separate, so that stored ones open on any system. To
// copy, rename, delete or test a file, use std::filesystem with an error code.

std::filesystem::path KIVToPath(const KIVUnicodeString& path);
KIVUnicodeString KIVFromPath(const std::filesystem::path& path);
/// Splits at the last separator. The folder of a bare name is empty.
void KIVSplitPath(const KIVUnicodeString& path, KIVUnicodeString& folder, KIVUnicodeString& file);
/// Joins a folder and a file name. With an empty folder, the file name alone.
KIVUnicodeString KIVMakePath(const KIVUnicodeString& folder, const KIVUnicodeString& file);
/// Returns 0 when a file can have this name on every system.
int CheckFileName(const KIVUnicodeString& name);
/// The full path of an existing file, symbolic links resolved. A failure leaves `real` unchanged.
HRESULT KIVGetRealPath(const KIVUnicodeString& path, KIVUnicodeString& real);
/// Whether the path is that of a symbolic link. Quick: no path is taken apart for it.
bool KIVIsLink(const KIVUnicodeString& path);
/// Where the file that the path leads to lies, or would lie: absolute, with all symbolic links
/// followed. Two paths lead to one file when this is equal.
std::string KIVResolveLinks(const std::filesystem::path& path);
/// The path as the user writes it on this system.
KIVUnicodeString KIVGetPrintablePath(const KIVUnicodeString& path);
/// Gives the folder that the settings "DLNames" declare for a logical name, and returns 0. Returns
/// 1, and an empty folder, when they declare none.
int KIVGetDLName(const KIVUnicodeString& name, KIVUnicodeString& folder);

/// The folder of catalogs and shipped settings: the variable "KIVDataPath", else the one that was
/// built or installed with this library.
std::filesystem::path KIVGetDataFolder();

/// All bytes of a regular file; nothing when it cannot be read.
std::optional<std::string> KIVReadFile(const std::filesystem::path& path);
/// Replaces the content of a file, or makes the file. It is written as a KIVScratchFile first, so
/// after E_FAIL the earlier file is as it was. Links are followed, permissions kept; a file without
/// write access is refused. A device, and a file in a folder without write access, are written
/// directly.
HRESULT KIVWriteFile(const std::filesystem::path& path, std::string_view bytes);
/// Does what KIVWriteFile does, but returns before the bytes are on the disk. For files that can be
/// made again: after a power cut the file may hold anything, and its reader has to notice.
HRESULT KIVWriteFileSoon(const std::filesystem::path& path, std::string_view bytes);
