#include "platform/knowledge/KIVInstanceListeners.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

struct Event {
  KIVUnicodeString name;  ///< Empty for the listeners that hear all events.
  int listeners = 0;
};

/// The events for which the process has, or had, a listener. There are few, and every command asks
/// for some, so they are compared one by one. Kept in no session state, since listeners may outlast
/// the session.
std::vector<Event>& Heard() {
  static auto& heard = *new std::vector<Event>;
  return heard;
}

/// Counts a listener of the event that has come (1) or left (-1).
void Count(const KIVUnicodeString& event, int change) {
  auto heard = std::ranges::find(Heard(), event, &Event::name);
  if (heard == Heard().end()) heard = Heard().insert(heard, {event});
  heard->listeners += change;
}

}  // namespace

HRESULT KIVInstanceListeners::Add(KIVIInstanceListener* listener) {
  if (!listener) return E_POINTER;
  if (m_listeners.Locate(listener)) return S_OK;
  m_listeners.Append(listener);
  Count(listener->OnlyEvent(), 1);
  return S_OK;
}

HRESULT KIVInstanceListeners::Remove(KIVIInstanceListener* listener) {
  const KIVIInstanceListener_var keep(listener);
  if (!m_listeners.RemoveValue(listener)) return E_FAIL;
  Count(listener->OnlyEvent(), -1);
  return S_OK;
}

void KIVInstanceListeners::Clear() {
  const KIVListValKIVIInstanceListener_var leaving = std::exchange(m_listeners, {});
  for (const KIVIInstanceListener_var& listener : leaving) Count(listener->OnlyEvent(), -1);
}

int KIVInstanceListeners::CountHearing(const KIVUnicodeString& event) {
  int count = 0;
  for (const Event& heard : Heard()) {
    if (heard.name.IsEmpty() || heard.name == event) count += heard.listeners;
  }
  return count;
}
