#pragma once

#include <optional>
#include <string>

#include "platform/system/KIVLog.h"

/// A line of the module in the abnormal-end report; keeps a copy of the text.
class KIVProductAbendInfo : public KIVAbendInfo {
 public:
  explicit KIVProductAbendInfo(const char* text);

  /// The text of this information; null when it was made without one.
  const char* Dump() override;

 private:
  std::optional<std::string> m_text;
};
