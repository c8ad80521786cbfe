#pragma once

#include <functional>
#include <map>

#include "platform/command/KIVCommand.h"

/// The events of a transaction, in the order in which they come.
enum KIVTransactionEvent {
  KIVTransactionBegin = 0,      ///< before the command's work runs
  KIVTransactionTakenBack = 3,  ///< after an error: the changes are taken back
  KIVTransactionEnd = 1,        ///< what subscribers change now still belongs to it
  KIVTransactionClosed = 2,     ///< it is one step of undo now
};

/// Runs the user's commands as transactions. A program or a test makes one object of this class,
/// and it is the main application until its scope ends. An application that is made while a command
/// runs does not become the main one. Everything also works without an application, but then
/// nothing is recorded for undo, and queued events wait for an explicit dispatch.
class KIVApplication : public KIVCommand {
  KIV_CLASS(KIVApplication)

 public:
  using Subscriber = void (*)(KIVCommand* who, int event, void* data);

  /// With a static object of this type, a library has `join` called for every application that is
  /// made, so that it can subscribe before anybody else. The undo engine does so.
  struct Hook {
    explicit Hook(void (*join)(KIVApplication&));
  };

  explicit KIVApplication(const char* name);
  ~KIVApplication() override;

  /// The main application; null when there is none.
  static KIVApplication* MainApplication();

  /// Has `call` called at each `KIVTransactionEvent` of that kind. Subscribers are called in the
  /// order in which they subscribed, once for each event; those that subscribe during the event are
  /// called, too. When that does not settle, the rest waits for the next event. A second
  /// subscription of `who` to an event takes the place of the first. When `who` is null, the
  /// subscription lasts as long as the application.
  void Subscribe(int event, KIVCommand* who, void* data, Subscriber call);
  /// Ends a subscription; does nothing when there is none. May be called by the subscriber itself.
  void RemoveSubscribe(int event, KIVCommand* who);

  /// Runs one command of the user. It becomes one step of undo, or none when it changes nothing,
  /// and queued events are delivered once, at its end.
  ///
  /// An exception takes all its changes back and is logged. A KIVThrownError then becomes the last
  /// error and gives E_FAIL; any other exception gives E_UNEXPECTED. An exception from a subscriber
  /// of `KIVTransactionClosed` is only logged: the changes stay.
  ///
  /// E_OUTOFMEMORY: there is too little memory. `work` has not run, or all was taken back.
  ///
  /// Inside another transaction, also of another application, this only calls `work`, and
  /// exceptions go on to the outer transaction.
  HRESULT Transaction(const std::function<void()>& work);
  /// Sends KIVTransactionEnd without a transaction: for changes made outside `Transaction`, and
  /// after undo and redo.
  void EndTransaction();
  /// Whether a transaction of any application is running: from before its begin event until after
  /// its closed event.
  static bool IsInTransaction() { return m_inTransaction; }

 private:
  friend class KIVCommand;

  using Serial = unsigned long long;
  struct Subscription {
    KIVCommand* who;
    void* data;
    Subscriber call;
  };

  void Announce(KIVTransactionEvent event);
  static void Forget(KIVCommand* who);

  static bool m_inTransaction;

  KIVApplication* const m_outer;
  const bool m_isMadeInCommand;
  std::map<std::pair<int, Serial>, Subscription> m_subscriptions;  ///< by event, in their order
  std::map<std::pair<KIVCommand*, int>, Serial> m_serials;         ///< by subscriber and event
  Serial m_lastSerial = 0;
  bool m_ending = false;
};

/// Whether the program is still starting. Always 0, since an application is ready as soon as it is
/// made.
inline int KIVApplicationStartMode() { return 0; }
