#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

class KIVCallbackManager;
class KIVNotification;

/// Base of the application, of event dispatchers and of dialogs: an object that publishes
/// callbacks. Father and name may be missing, and it needs no application.
class KIVCommand : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCommand)

 public:
  explicit KIVCommand(KIVCommand* father = nullptr, const char* name = nullptr);
  KIVCommand(const KIVCommand&) = delete;
  KIVCommand& operator=(const KIVCommand&) = delete;
  /// Ends the watches that this command has made, those that others have on it, and its
  /// subscriptions at applications.
  ~KIVCommand() override;

  KIVCommand* GetFather() const { return m_father; }
  const KIVString& GetName() const { return m_name; }
  KIVCallbackManager* GetCallbackManager();

  /// Calls a method of this command each time `sender` sends this `notification` object. The
  /// buttons of a dialog are listened to in this way. Returns the identifier for
  /// `UnwatchNotification`.
  template <class T>
  int WatchNotification(KIVCommand* sender, KIVNotification* notification,
                        void (T::*method)(KIVCommand* sender, KIVNotification*, void* data),
                        void* data = nullptr) {
    T* const watcher = static_cast<T*>(this);
    return AddWatch(sender, notification, [=] { (watcher->*method)(sender, notification, data); });
  }
  void UnwatchNotification(int id);
  /// Calls those who watch this command for this notification. They may end watches, or this
  /// command, meanwhile.
  void SendNotification(KIVNotification* notification);

 private:
  int AddWatch(KIVCommand* sender, KIVNotification* notification, std::function<void()> call);

  KIVCommand* const m_father;
  const KIVString m_name;
  bool m_hasWatches = false;  ///< whether it watches or is watched
};
