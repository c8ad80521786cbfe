#pragma once

#include "platform/exchange/KIVDataManagementHooks.h"

/// The name of a publication that a connector family uses and that the publisher does not have.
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
