#include "platform/knowledge/KIVInstanceListeners.h"

#include <algorithm>
#include <vector>

namespace {

/// What each listener of the process hears: one event, or all under an empty name. It follows
/// objects, so it needs no reset with the session, and has to outlast them.
std::vector<KIVUnicodeString>& Heard() {
  static auto& heard = *new std::vector<KIVUnicodeString>;
  return heard;
}

void Leave(const KIVUnicodeString& event) {
  Heard().erase(std::find(Heard().begin(), Heard().end(), event));
}

}  // namespace

HRESULT KIVInstanceListeners::Add(KIVIInstanceListener* listener) {
  if (!listener) return E_POINTER;
  if (m_listeners.Locate(listener)) return S_OK;
  m_listeners.Append(listener);
  Heard().push_back(listener->OnlyEvent());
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

bool KIVInstanceListeners::AnyHears(const KIVUnicodeString& event) {
  return std::any_of(Heard().begin(), Heard().end(),
                     [&](const auto& heard) { return heard.IsEmpty() || heard == event; });
}
