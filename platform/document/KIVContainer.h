#pragma once

// Internal to the document library.

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIStoredProjectFlag.h"
#include "platform/document/KIVIUserId.h"
#include "platform/document/KIVLinkableAdapter.h"
#include "platform/system/KIVUuid.h"

KIV_DECLARE(KIVContainer)

/// The component behind every container. Its features lie in the document's store.
class KIVContainer final : public KIVIContainer,
                           public KIVIUserId,
                           public KIVIUuid,
                           public KIVIStoredProjectFlag,
                           public KIVLinkableAdapter {
  KIV_CLASS(KIVContainer)

 public:
  /// What the file keeps of a container.
  struct Description {
    KIVUnicodeString identifier;
    KIVString type;
    KIVString superType;
    KIVUuid uuid = {};
    KIVListValKIVUnicodeString storedFlags = {};

    /// Whether both late types may be those of a container. Late types belong to the whole process,
    /// so a container must not give another meaning to the name of a class, a start-up or a
    /// document type.
    bool HasFittingTypes() const;
  };

  KIVContainer(KIVDocument& document, Description description);

  const Description& Describe() const { return m_description; }
  void SetStoredFlags(const KIVListValKIVUnicodeString& flags) {
    m_description.storedFlags = flags;
  }
  /// Call this when its document has closed: the container is a null object from now on.
  void Detach();

  int IsNull() const override { return !m_document; }

  void VisitMembers(const char* interfaceName,
                    const std::function<bool(KIVBaseUnknown*)>& visit) const override;

  KIVUnicodeString GetUserId() override { return m_description.identifier; }
  void SetUserId(const KIVUnicodeString& identifier) override;
  HRESULT GetUuid(KIVUuid& out) override;
  HRESULT GetStoredFlags(KIVListValKIVUnicodeString& flags) override;

  KIVUnicodeString GetName(int) override { return m_description.identifier; }
  _SEQUENCE_octet GetName_B(int) override;
  KIVDocument* GetDocument() override { return m_document; }

 private:
  void VisitApplicativeContainers(const char* interfaceName,
                                  const std::function<bool(KIVBaseUnknown*)>& visit) const;

  KIVDocument* m_document;
  Description m_description;
};
