#pragma once

#include <type_traits>
#include <utility>

namespace kiv_detail {

struct SessionSlot {
  void* state;
  void* (*make)();
  void (*prepareEnd)(void*);
  void (*end)(void*);
  bool isBeingMade = false;
};

void* MakeSessionState(SessionSlot& slot);

template <class T>
struct SessionStateOf {
  static void* Make() { return new T(); }
  static void PrepareEnd([[maybe_unused]] void* state) {
    if constexpr (requires(T & t) { t.BeforeSessionEnds(); }) {
      static_cast<T*>(state)->BeforeSessionEnds();
    }
  }
  static void End(void* state) { delete static_cast<T*>(state); }

  static inline constinit SessionSlot slot{nullptr, Make, PrepareEnd, End};
};

}  // namespace kiv_detail

/// The one object of type T of the session, made by its default constructor at first use, also
/// before main. Singletons, switches and answers that are read once live in such objects, never in
/// loose statics. Access is as fast as to a static.
template <class T>
T& KIVSessionState() {
  kiv_detail::SessionSlot& slot = kiv_detail::SessionStateOf<T>::slot;
  return *static_cast<T*>(slot.state ? slot.state : kiv_detail::MakeSessionState(slot));
}

/// The object of type T of the session, or null when KIVSessionState has not made it yet.
template <class T>
T* KIVExistingSessionState() {
  return static_cast<T*>(kiv_detail::SessionStateOf<T>::slot.state);
}

/// Ends all session states, so that what follows starts as after the load of the library.
///
/// First calls `void BeforeSessionEnds()` of each state that has it, while all states still exist:
/// the place to close documents. Then destroys the states, last made first. A state can still be
/// reached during its own destructor. When a destructor asks for a state that has ended, that one
/// is made anew, and ended again. When the process exits, states are not ended.
void KIVResetSession();

/// Sets a switch and puts the old value back at the end of the scope, also when a call throws.
template <class T>
class [[nodiscard]] KIVScopedValue {
 public:
  KIVScopedValue(T& variable, std::type_identity_t<T> value)
      : m_variable(variable), m_old(std::exchange(variable, std::move(value))) {}
  KIVScopedValue(const KIVScopedValue&) = delete;
  KIVScopedValue& operator=(const KIVScopedValue&) = delete;
  ~KIVScopedValue() { m_variable = std::move(m_old); }

 private:
  T& m_variable;
  T m_old;
};
