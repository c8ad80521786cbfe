#include "platform/system/KIVThread.h"

#include <csignal>
#include <memory>

std::thread KIVMakeThread(std::function<void()> work) {
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);  // A new thread starts with the mask of its maker.
  const auto restore = [](const sigset_t* mask) { pthread_sigmask(SIG_SETMASK, mask, nullptr); };
  const std::unique_ptr<const sigset_t, decltype(restore)> atEnd(&before, restore);
  return std::thread(std::move(work));
}
