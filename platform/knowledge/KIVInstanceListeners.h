#pragma once

#include "platform/knowledge/KIVIInstance.h"

/// Those who listen to an instance, or to all of a type. They are counted for the whole process by
/// what they hear, so that an event that nobody hears need not look for listeners.
class KIVInstanceListeners {
 public:
  KIVInstanceListeners() = default;
  KIVInstanceListeners(const KIVInstanceListeners&) = delete;
  KIVInstanceListeners& operator=(const KIVInstanceListeners&) = delete;
  ~KIVInstanceListeners() { Clear(); }

  /// A second call for the same listener changes nothing. E_POINTER for null.
  HRESULT Add(KIVIInstanceListener* listener);
  /// E_FAIL when it does not listen.
  HRESULT Remove(KIVIInstanceListener* listener);
  void Clear();
  const KIVListValKIVIInstanceListener_var& List() const { return m_listeners; }

  /// How many in the process hear this event; who listens to several objects counts for each.
  static int CountHearing(const KIVUnicodeString& event);

 private:
  KIVListValKIVIInstanceListener_var m_listeners;
};
