/*
 * Converts between the program's path texts and std::filesystem paths, checks names, and reads and
 * writes whole files. Paths bound for the system pass through TextForSystem, which settles the
 * separators. Both writers hand their bytes to ReplaceFile as a callback; it follows links to the
 * real target, then either fills a draft that takes the target's place or writes into the existing
 * file. System errors come back as return values.
 */
#include "platform/system/KIVFiles.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <iterator>
#include <system_error>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVSettingRepository.h"

namespace fs = std::filesystem;

namespace {

bool IsDeviceName(const KIVUnicodeString& name) {
  KIVUnicodeString upper = name;
  upper.ToUpper();
  const std::string_view whole = upper.ConvertToChar();
  // Only the part before the first dot counts, in any case: "con.txt" and "Com1.tar.gz" are device
  // names, "COM0" and "COM10" are not.
  const std::string_view stem = whole.substr(0, whole.find('.'));
  if (stem == "CON" || stem == "PRN" || stem == "AUX" || stem == "NUL") return true;
  return stem.size() == 4 && (stem.starts_with("COM") || stem.starts_with("LPT")) &&
         stem[3] >= '1' && stem[3] <= '9';
}

std::string TextForSystem(const KIVUnicodeString& path) {
  std::string text = path.ConvertToChar();
  std::replace(text.begin(), text.end(), '\\', '/');
  return text;
}

/// The folder of this library. Asked when the library is loaded, since a relative path may lead
/// elsewhere once the program has changed its working directory.
const fs::path& LibraryFolder() {
  static const fs::path folder = [] {
    Dl_info library{};
    // The address of any function in this library would do; dladdr tells which file it was loaded
    // from.
    dladdr(reinterpret_cast<void*>(&IsDeviceName), &library);
    std::error_code ignored;
    return fs::weakly_canonical(library.dli_fname ? library.dli_fname : "", ignored).parent_path();
  }();
  return folder;
}
// Initializing this reference is what makes the call happen at load time; later calls reuse the
// static.
[[maybe_unused]] const fs::path& folderAtLoad = LibraryFolder();

}  // namespace

fs::path KIVToPath(const KIVUnicodeString& path) { return TextForSystem(path); }

KIVUnicodeString KIVFromPath(const fs::path& path) { return path.c_str(); }

void KIVSplitPath(const KIVUnicodeString& path, KIVUnicodeString& folder, KIVUnicodeString& file) {
  const KIVUnicodeString whole = path;  // callers split a text into itself
  const int cut = std::max(whole.SearchSubString("/", 0, 2), whole.SearchSubString("\\", 0, 2));
  // With the cut at 0, "/x" gives "/" and "x". With -1, the folder is empty and the file is the
  // whole text.
  folder = whole.SubString(0, cut == 0 ? 1 : std::max(cut, 0));  // the root keeps its separator
  file = whole.SubString(cut + 1, whole.GetLengthInChar());
}

KIVUnicodeString KIVMakePath(const KIVUnicodeString& folder, const KIVUnicodeString& file) {
  // This must come first: back() below is undefined for an empty text.
  if (folder.IsEmpty()) return file;
  const char last = std::string_view(folder.ConvertToChar()).back();
  return last == '/' || last == '\\' ? folder + file : folder + "/" + file;
}

int CheckFileName(const KIVUnicodeString& name) {
  constexpr std::size_t kLongestName = 255;
  const std::string_view text = name.ConvertToChar();
  // The parameter is unsigned because bytes of non-ASCII letters would be negative in a signed
  // char and count as control characters.
  const auto isControl = [](unsigned char c) { return c < ' '; };
  // True, returned as 1, means that the name is refused. The test for emptiness must stay ahead of
  // the calls to back().
  return text.empty() || text.size() > kLongestName || text.back() == '.' || text.back() == ' ' ||
         text.find_first_of("/\\:*?\"<>|") != text.npos ||
         std::any_of(text.begin(), text.end(), isControl) || IsDeviceName(name);
}

HRESULT KIVGetRealPath(const KIVUnicodeString& path, KIVUnicodeString& real) {
  std::error_code error;
  const fs::path resolved = fs::canonical(KIVToPath(path), error);
  if (error) return E_FAIL;
  real = KIVFromPath(resolved);
  return S_OK;
}

bool KIVIsLink(const KIVUnicodeString& path) {
  struct stat found {};
  return lstat(TextForSystem(path).c_str(), &found) == 0 && S_ISLNK(found.st_mode);
}

std::string KIVResolveLinks(const fs::path& path) {
  std::error_code error;
  fs::path file = fs::absolute(path, error);
  if (error) return path;
  // weakly_canonical does not follow a link to a file that doesn't exist yet, so it is followed
  // here.
  constexpr int kLongestChain = 40;
  // The limit ends a circle of links. Normally read_symlink ends the loop by failing on something
  // that is not a link.
  for (int links = 0; links < kLongestChain; ++links) {
    const fs::path target = fs::read_symlink(file, error);
    if (error) break;
    // A relative target counts from the link's folder: /a/link to ../b/f becomes /a/../b/f. An
    // absolute target replaces the whole path.
    file = file.parent_path() / target;
  }
  const fs::path resolved = fs::weakly_canonical(file, error);
  return error ? file : resolved;
}

KIVUnicodeString KIVGetPrintablePath(const KIVUnicodeString& path) {
  return KIVFromPath(KIVToPath(path));
}

int KIVGetDLName(const KIVUnicodeString& name, KIVUnicodeString& folder) {
  KIVUnicodeString declared;
  if (const auto* names = KIVSettingRepository::GetRepository("DLNames")) {
    names->ReadSetting(name.ConvertToChar(), &declared);
  }
  folder = declared;
  // 0 means that a folder was found, 1 that none is declared or its text is empty.
  return folder.IsEmpty();
}

fs::path KIVGetDataFolder() {
  if (const char* chosen = KIVGetEnv("KIVDataPath")) return chosen;
  // A library in /opt/app/lib leads to /opt/app/share/KIVProduct/data.
  return LibraryFolder().parent_path() / "share/KIVProduct/data";
}

std::optional<std::string> KIVReadFile(const fs::path& path) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(path, error);  // fails for all but regular files
  if (error) return std::nullopt;
  std::string bytes(size, '\0');
  std::ifstream file(path, std::ios::binary);
  // A file that has shrunk since its size was taken fails here; an empty file gives an empty
  // string, not nullopt.
  if (!file.read(bytes.data(), std::ssize(bytes))) return std::nullopt;
  return bytes;
}

namespace {

template <class Write>
HRESULT ReplaceFile(const fs::path& path, const Write& write) try {
  struct stat earlier {};
  const bool exists = stat(path.c_str(), &earlier) == 0;
  // A file that does not exist yet may be created, but any other reason for stat to fail ends the
  // attempt. errno is still that of stat, as nothing was called in between.
  if (exists ? access(path.c_str(), W_OK) != 0 : errno != ENOENT) return E_FAIL;
  const fs::path target = KIVResolveLinks(path);
  // Devices, pipes and files in a folder without write permission are written in place. O_TRUNC
  // empties a regular file before the new bytes arrive.
  if (exists && (!S_ISREG(earlier.st_mode) || access(target.parent_path().c_str(), W_OK) != 0)) {
    write(KIVOpenFile(path, O_WRONLY | O_TRUNC));
    return S_OK;
  }
  using Readers = KIVScratchFile::Readers;
  KIVScratchFile::RemoveAbandoned(target);
  KIVScratchFile draft(target, exists ? Readers::Owner : Readers::AsUsual);
  write(draft.File());
  // This comes last: when writing throws, the target has not been replaced and keeps its old
  // content.
  draft.ReplaceTarget();
  return S_OK;
} catch (const std::system_error&) {
  return E_FAIL;
}

}  // namespace

HRESULT KIVWriteFile(const fs::path& path, std::string_view bytes) {
  return ReplaceFile(path, [bytes](const KIVOpenFile& file) { file.Write(bytes); });
}

HRESULT KIVWriteFileSoon(const fs::path& path, std::string_view bytes) {
  return ReplaceFile(path, [bytes](const KIVOpenFile& file) { file.WriteSoon(bytes); });
}
