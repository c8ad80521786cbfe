#pragma once

#include <functional>
#include <thread>

/// A thread of the library's own, which works on bytes and touches no object. The program's signals
/// are not for it. Throws a std::system_error when the system gives no further thread.
std::thread KIVMakeThread(std::function<void()> work);

/// Whether most of this thread's stack is in use. Who follows the content of documents to any depth
/// asks before each level that takes much, and stops there: an overflow would end the program.
bool KIVIsStackShort();
