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

  KIVBaseUnknown* GetRepresentation() const { return representation_; }
  const KIVListValKIVBaseUnknown_var& GetBefore() const { return before_; }
  const KIVListValKIVBaseUnknown_var& GetAfter() const { return after_; }

 private:
  KIVBaseUnknown_var representation_;
  KIVListValKIVBaseUnknown_var before_, after_;
};
