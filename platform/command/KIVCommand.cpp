/*
 * Delivers notifications from one command to others. AddWatch files a closure in a table of the
 * session, SendNotification selects entries by sender and notification object and calls them, and
 * the destructor removes the entries on either side. The table holds plain pointers, so an entry
 * must not outlive its commands.
 */
#include "platform/command/KIVCommand.h"

#include <map>

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVSessionState.h"

namespace {

struct Watch {
  KIVCommand* watcher;
  KIVCommand* sender;
  KIVNotification* notification;
  std::function<void()> call;
};

/// All that KIVCommand::WatchNotification has been called for. There are few watches, mostly for
/// the buttons of open dialogs.
struct Watches {
  std::map<int, Watch> byId;
  int lastId = 0;
};

}  // namespace

KIV_DEFINE_CLASS(KIVCommand, KIVBaseUnknown, KIVImplementation, "KIVNull")

KIVCommand::KIVCommand(KIVCommand* father, const char* name)
    : m_father(father), m_name(name ? name : "") {}

KIVCommand::~KIVCommand() {
  KIVApplication::Forget(this);
  // The flag is set on both sides of a watch and stays set after UnwatchNotification. A command
  // without one skips the scan of the table.
  if (!m_hasWatches) return;
  std::erase_if(KIVSessionState<Watches>().byId, [this](const auto& entry) {
    return entry.second.watcher == this || entry.second.sender == this;
  });
}

KIVCallbackManager* KIVCommand::GetCallbackManager() { return GetDefaultCallbackManager(this); }

int KIVCommand::AddWatch(KIVCommand* sender, KIVNotification* notification,
                         std::function<void()> call) {
  if (!sender) return 0;
  m_hasWatches = sender->m_hasWatches = true;
  Watches& watches = KIVSessionState<Watches>();
  watches.byId.emplace(++watches.lastId, Watch{this, sender, notification, std::move(call)});
  return watches.lastId;
}

void KIVCommand::UnwatchNotification(int id) { KIVSessionState<Watches>().byId.erase(id); }

void KIVCommand::SendNotification(KIVNotification* notification) {
  Watches& watches = KIVSessionState<Watches>();
  // Identifiers are collected first, as a callee may erase entries or destroy this command. Hence
  // nothing below uses `this`, and a watch added meanwhile waits for the next sending.
  std::vector<int> concerned;
  for (const auto& [id, watch] : watches.byId) {
    if (watch.sender == this && watch.notification == notification) concerned.push_back(id);
  }
  for (const int id : concerned) {
    const auto found = watches.byId.find(id);
    if (found == watches.byId.end()) continue;
    const std::function<void()> call = found->second.call;  // it may end its own watch
    call();
  }
}
