#pragma once

#include "platform/exchange/KIVDataManagementHooks.h"

/// A publication that a connector family needs and its publisher lacks.
class KIVEPrdPDMMissingPub final : public KIVIPDMMissingPub {
  KIV_CLASS(KIVEPrdPDMMissingPub)

 public:
  KIVEPrdPDMMissingPub(const KIVBaseUnknown_var& publisher, const KIVUnicodeString& name,
                       const KIVUnicodeString& family)
      : m_publisher(publisher), m_name(name), m_family(family) {}

  HRESULT GetMissingPub(KIVBaseUnknown_var& publisher, KIVUnicodeString& name,
                        KIVUnicodeString* family) override;

 private:
  const KIVBaseUnknown_var m_publisher;
  const KIVUnicodeString m_name;
  const KIVUnicodeString m_family;
};
