#pragma once

#include "platform/document/KIVLinkableAdapter.h"

/// Answers KIVILinkableObject on every feature for which no class derived from this one does. Holds
/// no data.
class KIVLinkablePDMAdapter : public KIVLinkableAdapter {
  KIV_CLASS(KIVLinkablePDMAdapter)

 public:
  KIVUnicodeString GetName(int kind) override;
  _SEQUENCE_octet GetName_B(int kind) override;
  KIVDocument* GetDocument() override;
  _SEQUENCE_octet GetLastModificationId() override;
};
