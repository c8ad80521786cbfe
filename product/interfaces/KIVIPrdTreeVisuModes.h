#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by products of applications that take part in the filter of the tree.
KIV_INTERFACE(KIVIPrdTreeVisuModes, "{5F127298-2156-46DF-8BE7-2F935CDC9111}")
class KIVIPrdTreeVisuModes : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetStatus(unsigned char& status) = 0;
  virtual unsigned char IsInFilter() = 0;
};
