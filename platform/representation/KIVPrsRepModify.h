#pragma once

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVList.h"

/// Tells that a shape is leaving a representation. Dispatched on the model events of the
/// representation, it takes the shape out of the view.
class KIVPrsRepModify : public KIVNotification {
  KIV_CLASS(KIVPrsRepModify)

 public:
  /// `before` and `after` list the shapes before and after the removal; in `after`, the entry of
  /// the removed one is empty. Both lists are copied.
  KIVPrsRepModify(KIVBaseUnknown* representation, const KIVListValKIVBaseUnknown_var* before,
                  const KIVListValKIVBaseUnknown_var* after);

  KIVBaseUnknown* GetRepresentation() const { return m_representation; }
  const KIVListValKIVBaseUnknown_var& GetBefore() const { return m_before; }
  const KIVListValKIVBaseUnknown_var& GetAfter() const { return m_after; }

 private:
  KIVBaseUnknown_var m_representation;
  KIVListValKIVBaseUnknown_var m_before, m_after;
};
