#include "platform/system/KIVThread.h"

#include <csignal>
#include <memory>

std::thread KIVMakeThread(std::function<void()> work) {
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);  // A new thread takes over this mask.
  const auto restore = [](const sigset_t* mask) { pthread_sigmask(SIG_SETMASK, mask, nullptr); };
  const std::unique_ptr<const sigset_t, decltype(restore)> atEnd(&before, restore);
  return std::thread(std::move(work));
}

bool KIVIsStackShort() {
  struct Stack {
    void* lowest = nullptr;
    std::size_t size = 0;
  };
  thread_local const Stack stack = [] {
    Stack own;
    pthread_attr_t attributes;
    if (pthread_getattr_np(pthread_self(), &attributes) != 0) return own;
    pthread_attr_getstack(&attributes, &own.lowest, &own.size);
    pthread_attr_destroy(&attributes);
    return own;
  }();
  const auto* const here = static_cast<const char*>(__builtin_frame_address(0));
  const auto* const lowest = static_cast<const char*>(stack.lowest);
  // The program may run on a stack that it has made itself, whose size is not known here. Then
  // `here` lies outside these bounds, and the answer is that the stack is not short.
  return here >= lowest && here < lowest + stack.size / 4;
}
