#pragma once

// Internal to the document library.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVLinkableAdapter.h"

/// The one root of a foreign document, which stands for its whole content. Its late type is the
/// document's followed by "Root" ("cgrRoot"); extensions of "KIVDrawableRoot" reach all of them.
class KIVDrawableRoot final : public KIVLinkableAdapter {
  KIV_CLASS(KIVDrawableRoot)

 public:
  explicit KIVDrawableRoot(KIVDocument& document);

  int IsNull() const override { return m_document->IsNull(); }
  KIVUnicodeString GetName(int) override { return m_document->displayName(); }
  _SEQUENCE_octet GetName_B(int kind) override;
  HRESULT GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) override;
  KIVDocument* GetDocument() override { return IsNull() ? nullptr : m_document.Get(); }

 private:
  KIVDocument_var m_document;  // The document lets go of its root when it closes.
};
