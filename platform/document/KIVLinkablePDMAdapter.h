#pragma once

#include "platform/document/KIVLinkableAdapter.h"

/// The linkable side of a feature. Every feature has it, unless an extension derived from this
/// class takes its place. Holds no data.
class KIVLinkablePDMAdapter : public KIVLinkableAdapter {
  KIV_CLASS(KIVLinkablePDMAdapter)

 public:
  KIVUnicodeString GetName(int kind) override;
  _SEQUENCE_octet GetName_B(int kind) override;
  KIVDocument* GetDocument() override;
  _SEQUENCE_octet GetLastModificationId() override;
};
