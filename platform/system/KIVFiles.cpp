#include "platform/system/KIVFiles.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <iterator>

#include "platform/system/KIVEnvironment.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVUuid.h"

namespace fs = std::filesystem;

namespace {

bool IsDeviceName(const KIVUnicodeString& name) {
  KIVUnicodeString upper = name;
  upper.ToUpper();
  const std::string_view whole = upper.ConvertToChar();
  const std::string_view stem = whole.substr(0, whole.find('.'));
  if (stem == "CON" || stem == "PRN" || stem == "AUX" || stem == "NUL") return true;
  return stem.size() == 4 && (stem.starts_with("COM") || stem.starts_with("LPT")) &&
         stem[3] >= '1' && stem[3] <= '9';
}

/// Taken at load, while a relative name of the library still means what it meant to the loader.
const fs::path& LibraryFolder() {
  static const fs::path folder = [] {
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&IsDeviceName), &library);
    std::error_code ignored;
    return fs::weakly_canonical(library.dli_fname ? library.dli_fname : "", ignored).parent_path();
  }();
  return folder;
}
[[maybe_unused]] const fs::path& folderAtLoad = LibraryFolder();

/// The file that a chain of symbolic links ends in, whether it exists or not.
fs::path FollowLinks(fs::path path) {
  constexpr int kLongestChain = 40;
  for (int links = 0; links < kLongestChain; ++links) {
    std::error_code noLink;
    const fs::path target = fs::read_symlink(path, noLink);
    if (noLink) break;
    path = path.parent_path() / target;
  }
  return path;
}

bool WriteAndClose(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t count = write(file, bytes.data(), bytes.size());
    if (count > 0) {
      bytes.remove_prefix(count);
    } else if (count == 0 || errno != EINTR) {
      break;
    }
  }
  const bool stored = fsync(file) == 0 || errno == EINVAL || errno == EROFS;  // a device cannot
  return close(file) == 0 && stored && bytes.empty();
}

HRESULT WriteDirectly(const fs::path& path, std::string_view bytes) {
  const int file = open(path.c_str(), O_WRONLY | O_TRUNC | O_CLOEXEC);
  return file >= 0 && WriteAndClose(file, bytes) ? S_OK : E_FAIL;
}

}  // namespace

fs::path KIVToPath(const KIVUnicodeString& path) {
  std::string text = path.ConvertToChar();
  std::replace(text.begin(), text.end(), '\\', '/');
  return text;
}

KIVUnicodeString KIVFromPath(const fs::path& path) { return path.c_str(); }

void KIVSplitPath(const KIVUnicodeString& path, KIVUnicodeString& folder, KIVUnicodeString& file) {
  const KIVUnicodeString whole = path;  // callers split a text into itself
  const int cut = std::max(whole.SearchSubString("/", 0, 2), whole.SearchSubString("\\", 0, 2));
  folder = whole.SubString(0, cut == 0 ? 1 : std::max(cut, 0));  // the root keeps its separator
  file = whole.SubString(cut + 1, whole.GetLengthInChar());
}

KIVUnicodeString KIVMakePath(const KIVUnicodeString& folder, const KIVUnicodeString& file) {
  if (folder.IsEmpty()) return file;
  const char last = std::string_view(folder.ConvertToChar()).back();
  return last == '/' || last == '\\' ? folder + file : folder + "/" + file;
}

int CheckFileName(const KIVUnicodeString& name) {
  constexpr std::size_t kLongestName = 255;
  const std::string_view text = name.ConvertToChar();
  const auto isControl = [](unsigned char c) { return c < ' '; };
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

KIVUnicodeString KIVGetPrintablePath(const KIVUnicodeString& path) {
  return KIVFromPath(KIVToPath(path));
}

int KIVGetDLName(const KIVUnicodeString& name, KIVUnicodeString& folder) {
  KIVUnicodeString declared;
  if (const auto* names = KIVSettingRepository::GetRepository("DLNames")) {
    names->ReadSetting(name.ConvertToChar(), &declared);
  }
  folder = declared;
  return folder.IsEmpty();
}

fs::path KIVGetDataFolder() {
  if (const char* chosen = KIVGetEnv("KIVDataPath")) return chosen;
  return LibraryFolder().parent_path() / "share/KIVProduct/data";
}

std::optional<std::string> KIVReadFile(const fs::path& path) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(path, error);  // fails for all but regular files
  if (error) return std::nullopt;
  std::string bytes(size, '\0');
  std::ifstream file(path, std::ios::binary);
  if (!file.read(bytes.data(), std::ssize(bytes))) return std::nullopt;
  return bytes;
}

HRESULT KIVWriteFile(const fs::path& path, std::string_view bytes) {
  struct stat earlier {};
  const bool exists = stat(path.c_str(), &earlier) == 0;
  if (exists ? access(path.c_str(), W_OK) != 0 : errno != ENOENT) return E_FAIL;
  if (exists && !S_ISREG(earlier.st_mode)) return WriteDirectly(path, bytes);

  char unique[37];
  KIVUuid().UUID_to_chaine(unique);
  const fs::path target = FollowLinks(path);
  const fs::path draft = target.parent_path() / (std::string(".") + unique);
  const int file = open(draft.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file < 0) {
    const bool closedFolder = errno == EACCES || errno == EPERM || errno == EROFS;
    return exists && closedFolder ? WriteDirectly(path, bytes) : E_FAIL;
  }
  if (exists) fchmod(file, earlier.st_mode & 07777);
  if (WriteAndClose(file, bytes) && rename(draft.c_str(), target.c_str()) == 0) return S_OK;
  unlink(draft.c_str());
  return E_FAIL;
}
