#pragma once

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

class KIVCallbackManager;
class KIVNotification;

/// A counted publisher of callbacks: the base of the application, of event dispatchers and of
/// dialogs. It needs neither a father nor a name, nor an application.
class KIVCommand : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCommand)

 public:
  explicit KIVCommand(KIVCommand* father = nullptr, const char* name = nullptr);
  KIVCommand(const KIVCommand&) = delete;
  KIVCommand& operator=(const KIVCommand&) = delete;
  /// Ends its watches, those on it, and its subscriptions at the main application.
  ~KIVCommand() override;

  KIVCommand* GetFather() const { return father_; }
  const KIVString& GetName() const { return name_; }
  KIVCallbackManager* GetCallbackManager();

  /// Calls a method of this command each time `sender` sends that very notification object, as
  /// the buttons of a dialog do. Answers the identifier for `UnwatchNotification`.
  template <class T>
  int WatchNotification(KIVCommand* sender, KIVNotification* notification,
                        void (T::*method)(KIVCommand* sender, KIVNotification*, void* data),
                        void* data = nullptr) {
    T* const watcher = static_cast<T*>(this);
    return AddWatch(sender, notification, [=] { (watcher->*method)(sender, notification, data); });
  }
  void UnwatchNotification(int id);
  /// Tells those who watch this command for it. They may end watches, or this command, meanwhile.
  void SendNotification(KIVNotification* notification);

 private:
  int AddWatch(KIVCommand* sender, KIVNotification* notification, std::function<void()> call);

  KIVCommand* const father_;
  const KIVString name_;
  bool hasWatches_ = false;  ///< as watcher or as sender
};
