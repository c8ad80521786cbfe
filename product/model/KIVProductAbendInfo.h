#pragma once

#include "platform/system/KIVLog.h"

/// A line of the module in the abnormal-end report; keeps a copy of the text.
class KIVProductAbendInfo : public KIVAbendInfo {
 public:
  explicit KIVProductAbendInfo(const char* text);
  const char* Dump() override;
};
