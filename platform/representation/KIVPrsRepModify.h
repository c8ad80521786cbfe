#pragma once

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVList.h"

/// A shape is leaving a representation. Dispatched on the representation's model events, it takes
/// the shape out of the view.
class KIVPrsRepModify : public KIVNotification {
  KIV_CLASS(KIVPrsRepModify)

 public:
  /// The shapes before and after, the one that leaves as an empty entry. Both lists are copied.
  KIVPrsRepModify(KIVBaseUnknown* representation, const KIVListValKIVBaseUnknown_var* before,
                  const KIVListValKIVBaseUnknown_var* after);

  KIVBaseUnknown* GetRepresentation() const { return representation_; }
  const KIVListValKIVBaseUnknown_var& GetBefore() const { return before_; }
  const KIVListValKIVBaseUnknown_var& GetAfter() const { return after_; }

 private:
  KIVBaseUnknown_var representation_;
  KIVListValKIVBaseUnknown_var before_, after_;
};
