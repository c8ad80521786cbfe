#pragma once

#include <functional>
#include <vector>

#include "platform/command/KIVCommand.h"

/// The moments of a transaction, in the order in which they can come.
enum KIVTransactionEvent {
  KIVTransactionBegin = 0,      ///< before the work
  KIVTransactionTakenBack = 3,  ///< after an error; the end follows
  KIVTransactionEnd = 1,        ///< still open: what subscribers change belongs to it
  KIVTransactionClosed = 2,     ///< it is one step of the history now
};

/// Runs the user's commands as transactions. A program or a test makes one, and it is the main
/// application until its scope ends; one that is made inside a command leaves that to the present
/// one. Everything works without one, but then nothing is recorded for undo and queued events wait
/// for an explicit dispatch.
class KIVApplication : public KIVCommand {
  KIV_CLASS(KIVApplication)

 public:
  using Subscriber = void (*)(KIVCommand* who, int event, void* data);

  /// A static object of this type lets a library subscribe at every application that is made,
  /// before anybody else can. The undo engine joins this way.
  struct Hook {
    explicit Hook(void (*join)(KIVApplication&));
  };

  explicit KIVApplication(const char* name);
  ~KIVApplication() override;

  /// Null when there is none.
  static KIVApplication* MainApplication();

  /// Subscribers of a `KIVTransactionEvent` are called in order, once each, also those that
  /// subscribe while the event is under way. A second subscription of `who` replaces the first
  /// in its place. `who` may be null for one that lasts as long as the application.
  void Subscribe(int event, KIVCommand* who, void* data, Subscriber call);
  /// Also from inside the call; nothing when there is no such subscription.
  void RemoveSubscribe(int event, KIVCommand* who);

  /// One command of the user: one step of undo, or none when it changes nothing, and one delivery
  /// of queued events. An exception takes all its changes back and is logged; a platform error
  /// becomes the last error and gives E_FAIL, anything else E_UNEXPECTED. Inside another
  /// transaction, of whichever application, it only runs the work, and errors pass on to the outer
  /// one. What a subscriber of `KIVTransactionClosed` throws is logged only: the changes stay.
  HRESULT Transaction(const std::function<void()>& work);
  /// Announces the end alone: for changes made outside `Transaction`, and after undo and redo.
  void EndTransaction();
  /// From the begin of a transaction until it is closed, of whichever application.
  static bool IsInTransaction() { return inTransaction_; }

 private:
  friend class KIVCommand;

  struct Subscription {
    unsigned long long serial;
    int event;
    KIVCommand* who;
    void* data;
    Subscriber call;
  };

  void Announce(KIVTransactionEvent event);
  static void Forget(KIVCommand* who);

  static bool inTransaction_;

  KIVApplication* const outer_;
  const bool isMadeInCommand_;
  std::vector<Subscription> subscriptions_;  ///< by rising serial
  unsigned long long lastSerial_ = 0;
  bool ending_ = false;
};

/// Not 0 while the program is still starting. An application of ours is ready once it is made.
inline int KIVApplicationStartMode() { return 0; }
