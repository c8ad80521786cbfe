#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVFrmLayout)
KIV_DECLARE(KIVFrmWindow)

/// The open windows of the frame; it holds a reference on each. The events of KIVFrmEditor are
/// published on it.
class KIVFrmLayout : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVFrmLayout)

 public:
  /// The layout of the frame; null when there is no frame.
  static KIVFrmLayout* GetCurrentLayout();

  /// The open windows, in the order in which they were opened.
  const KIVListPtrKIVFrmWindow& GetWindowList() const { return m_windows; }
  /// The window in front; null when there is none. A window that opens becomes the current one.
  KIVFrmWindow* GetCurrentWindow() const { return m_current; }
  /// Brings an open window to the front, which makes its editor the current one.
  void SetCurrentWindow(KIVFrmWindow* window);

 private:
  friend class KIVFrmWindow;
  void Add(KIVFrmWindow& window);
  void Remove(KIVFrmWindow& window);

  KIVListPtrKIVFrmWindow m_windows;
  KIVFrmWindow* m_current = nullptr;
};
