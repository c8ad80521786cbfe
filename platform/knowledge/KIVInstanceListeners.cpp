#include "platform/knowledge/KIVInstanceListeners.h"

#include <unordered_map>
#include <utility>

namespace {

/// How many listeners of the process hear each event; those that hear all events are counted under
/// the empty name. Kept in no session state, since listeners may outlast the session.
std::unordered_map<KIVUnicodeString, int>& Heard() {
  static auto& heard = *new std::unordered_map<KIVUnicodeString, int>;
  return heard;
}

void Leave(const KIVUnicodeString& event) {
  const auto heard = Heard().find(event);
  if (heard != Heard().end() && --heard->second == 0) Heard().erase(heard);
}

}  // namespace

HRESULT KIVInstanceListeners::Add(KIVIInstanceListener* listener) {
  if (!listener) return E_POINTER;
  if (m_listeners.Locate(listener)) return S_OK;
  m_listeners.Append(listener);
  ++Heard()[listener->OnlyEvent()];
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
  static const KIVUnicodeString kAll;
  int count = 0;
  for (const KIVUnicodeString* const name : {&event, &kAll}) {
    const auto heard = Heard().find(*name);
    if (heard != Heard().end()) count += heard->second;
  }
  return count;
}
