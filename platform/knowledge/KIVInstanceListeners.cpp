#include "platform/knowledge/KIVInstanceListeners.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Event {
  KIVUnicodeString name;  ///< Empty for the listeners that hear all events.
  int listeners = 0;
};

/// The events that somebody in the process hears. There are few, and every command asks for some,
/// so they are compared one by one. Kept in no session state, since listeners may outlast the
/// session.
std::vector<Event>& Heard() {
  static auto& heard = *new std::vector<Event>;
  return heard;
}

void Join(const KIVUnicodeString& event) {
  const auto heard = std::ranges::find(Heard(), event, &Event::name);
  heard != Heard().end() ? (void)++heard->listeners : Heard().push_back({event, 1});
}

void Leave(const KIVUnicodeString& event) {
  const auto heard = std::ranges::find(Heard(), event, &Event::name);
  if (heard != Heard().end() && --heard->listeners == 0) Heard().erase(heard);
}

}  // namespace

HRESULT KIVInstanceListeners::Add(KIVIInstanceListener* listener) {
  if (!listener) return E_POINTER;
  if (m_listeners.Locate(listener)) return S_OK;
  m_listeners.Append(listener);
  Join(listener->OnlyEvent());
  return S_OK;
}

HRESULT KIVInstanceListeners::Remove(KIVIInstanceListener* listener) {
  const KIVIInstanceListener_var keep(listener);
  if (!m_listeners.RemoveValue(listener)) return E_FAIL;
  Leave(listener->OnlyEvent());
  return S_OK;
}

void KIVInstanceListeners::Clear() {
  const KIVListValKIVIInstanceListener_var leaving = std::exchange(m_listeners, {});
  for (const KIVIInstanceListener_var& listener : leaving) Leave(listener->OnlyEvent());
}

int KIVInstanceListeners::CountHearing(const KIVUnicodeString& event) {
  int count = 0;
  for (const Event& heard : Heard()) {
    if (heard.name.IsEmpty() || heard.name == event) count += heard.listeners;
  }
  return count;
}
