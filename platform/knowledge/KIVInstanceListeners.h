#pragma once

#include "platform/knowledge/KIVIInstance.h"

/// The listeners of one instance, or of one type. The class also counts, for the whole process, how
/// many listeners hear each event, so that nobody searches for listeners when there are none.
class KIVInstanceListeners {
 public:
  KIVInstanceListeners() = default;
  KIVInstanceListeners(const KIVInstanceListeners&) = delete;
  KIVInstanceListeners& operator=(const KIVInstanceListeners&) = delete;
  ~KIVInstanceListeners() { Clear(); }

  /// Adds a listener; does nothing when it was added before. E_POINTER for null.
  HRESULT Add(KIVIInstanceListener* listener);
  /// Removes a listener; E_FAIL when it was not added.
  HRESULT Remove(KIVIInstanceListener* listener);
  void Clear();
  const KIVListValKIVIInstanceListener_var& List() const { return m_listeners; }

  /// How many listeners in the process hear this event. One that was added to several objects
  /// counts once for each.
  static int CountHearing(const KIVUnicodeString& event);

 private:
  KIVListValKIVIInstanceListener_var m_listeners;
};
