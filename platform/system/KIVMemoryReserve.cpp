#include "platform/system/KIVMemoryReserve.h"

#include <sys/mman.h>

#include <atomic>
#include <new>
#include <utility>

#include "platform/system/KIVError.h"

namespace {

/// Addresses of memory that is never touched.
class Part {
 public:
  /// False when the system refuses; the part is then as before.
  bool GrowTo(std::size_t size) {
    if (m_size >= size) return true;
    void* const memory =
        m_size ? mremap(m_memory, m_size, size, MREMAP_MAYMOVE)
               : mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return false;
    m_memory = memory;
    m_size = size;
    return true;
  }

  void ShrinkTo(std::size_t size) {
    if (m_size <= size) return;
    munmap(static_cast<char*>(m_memory) + size, m_size - size);
    m_size = size;
  }

  bool Give() { return m_size != 0 && munmap(m_memory, std::exchange(m_size, 0)) == 0; }

 private:
  void* m_memory = nullptr;
  std::size_t m_size = 0;
};

/// The first is for finishing what is under way, the second for taking a step back.
constinit Part forTheEnd, forTheWayBack;

constinit int openScopes = 0;
constinit bool hasRefused = false;
constinit thread_local bool isStepThread = false;
constinit std::atomic<std::new_handler> programsHandler = nullptr;

constexpr std::size_t kLeast = std::size_t(32) << 20;

bool LayAside(std::size_t changes) {
  // With a tree and a view open, it takes up to 420 bytes to take a change back.
  constexpr std::size_t kChanges = kLeast / 512;
  return forTheEnd.GrowTo(kLeast) && forTheWayBack.GrowTo(kLeast * (1 + changes / kChanges));
}

void FindMemory();

// Each step begins with this, so it writes as little as it can: an atomic write takes as long as
// fifty plain ones.
void TakeOverFromProgram() {
  const std::new_handler present = std::get_new_handler();
  if (present == FindMemory) return;
  if (programsHandler != present) programsHandler = present;
  std::set_new_handler(FindMemory);
}

/// The std::new_handler of the process while a scope is open.
void FindMemory() {
  bool hasFound = false;
  if (const std::new_handler program = programsHandler) {
    try {
      program();
      hasFound = true;
    } catch (const std::bad_alloc&) {
    }
    // It may have chosen another one, on any thread. Once the step has ended this does no harm:
    // without a reserve to give, it is the program's handler that answers.
    TakeOverFromProgram();
  }
  if (!hasFound && !KIVMemoryReserve::Give()) throw std::bad_alloc();
}

}  // namespace

KIVMemoryReserve::KIVMemoryReserve() {
  LayAside(0);
  TakeOverFromProgram();
  if (openScopes++ > 0) return;
  hasRefused = false;
  isStepThread = true;
}

KIVMemoryReserve::~KIVMemoryReserve() {
  if (--openScopes > 0) return;
  isStepThread = false;
  forTheWayBack.ShrinkTo(kLeast);
  if (std::get_new_handler() == FindMemory) std::set_new_handler(programsHandler);
}

bool KIVMemoryReserve::IsWhole(std::size_t changes) const { return LayAside(changes); }

void KIVMemoryReserve::Require(std::size_t changes) {
  if (openScopes == 0 || LayAside(changes)) return;
  hasRefused = true;
  throw std::bad_alloc();
}

bool KIVMemoryReserve::HasRefused() { return hasRefused; }

bool KIVMemoryReserve::Give() { return isStepThread && (forTheEnd.Give() || forTheWayBack.Give()); }

HRESULT KIVRefuseForMemory() try {
  return KIVError::KIVSetLastError(KIVNew<KIVError>("MemoryERR_1", "KIVMemory"), nullptr,
                                   E_OUTOFMEMORY);
} catch (const std::bad_alloc&) {
  return E_OUTOFMEMORY;
}
