#pragma once

#include <functional>
#include <thread>

/// Starts a thread that works on bytes and touches no object. It receives none of the program's
/// signals. Throws a std::system_error when the system gives no further thread.
std::thread KIVMakeThread(std::function<void()> work);

/// Whether most of this thread's stack is in use. Code that recurses as deep as a document is
/// nested asks this before each level that needs much stack, and stops: an overflow would end the
/// program.
bool KIVIsStackShort();
