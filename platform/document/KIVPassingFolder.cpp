/*
 * Chains the living folders from the innermost outwards: the session holds the newest, and each
 * points to the one before. Holds walks this chain. They must end in reverse order, since each
 * destructor restores its m_outer.
 */
#include "platform/document/KIVPassingFolder.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct Innermost {
  const KIVPassingFolder* folder = nullptr;
};

}  // namespace

KIVPassingFolder::KIVPassingFolder(std::filesystem::path folder)
    : m_folder(std::move(folder)), m_outer(KIVSessionState<Innermost>().folder) {
  KIVSessionState<Innermost>().folder = this;
}

KIVPassingFolder::~KIVPassingFolder() { KIVSessionState<Innermost>().folder = m_outer; }

bool KIVPassingFolder::Holds(const std::filesystem::path& file) {
  const KIVPassingFolder* folder = KIVSessionState<Innermost>().folder;
  while (folder && folder->m_folder != file.parent_path()) folder = folder->m_outer;
  return folder != nullptr;
}
