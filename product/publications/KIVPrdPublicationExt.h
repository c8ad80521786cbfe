#pragma once

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/pointing/PrdInverseLinks.h"
#include "product/publications/PrdPathPlaces.h"

KIV_DECLARE(KIVPrdPublicationExt)

/// A publication. Its name and target are stored in attributes. The objects that point at it are
/// known for this session only.
class KIVPrdPublicationExt final : public KIVIPrdPublication,
                                   public PrdInverseLinks,
                                   public KIVIPublicationImpacts,
                                   public KIVPathKeeperCalls {
  KIV_CLASS(KIVPrdPublicationExt)

 public:
  /// Empty when the object is no publication.
  static KIVPrdPublicationExt_var Of(const KIVBaseUnknown* publication);

  // Name and target (KIVPrdPublicationExt.cpp)
  HRESULT Reserved1() override { return E_FAIL; }
  HRESULT Reserved2() override { return E_FAIL; }
  HRESULT SetObject(const KIVBaseUnknown_var& object) override;
  HRESULT SetPath(const KIVUnicodeString& path) override;
  void GetPublisher(KIVIPrdObjectPublisher_var& publisher) override;
  HRESULT UnsetObject() override;
  KIVUnicodeString GetName() override;
  KIVBaseUnknown* GetObject() override;
  HRESULT SetTechnoPath(const KIVUnicodeString& path) override;

  // PrdRenamePublication.cpp
  void Rename(const KIVUnicodeString& name) override;

  // KIVPrdPublicationExtLinks.cpp: the objects that point at this publication, and how it registers
  // with its own target
  void AddInverseLink(KIVBaseUnknown* pointing, int depth) override;
  void RemoveInverseLink(KIVBaseUnknown* pointing) override;

  void WarnOrDelete(KIVBaseUnknown* target) override;
  void ChangePath(const KIVBaseUnknown_var& product, int level) override;
  void Reconnect() override;
  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override;
  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                     const KIVUnicodeString& oldName) override;
  KIVBaseUnknown* GetPublication() override { return nullptr; }

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// Registers this publication with its target: the lower publication (or the product that does
  /// not publish that name yet), the connector or the parameter.
  void JoinTarget();
  void LeaveTarget();

  // KIVPathKeeperCalls. Copies of the publication that are in use follow their paths too.
  void FollowPath() override;
  void LeavePlaces() override { LeaveTarget(); }

 private:
  class TargetChange;

  void JoinPath();
  void RemoveFromInstances(KIVBaseUnknown* pointing);
  void FinishTargetChange(KIVBaseUnknown* addressed);

  // The lower publication that has this one in its m_pointing. The path of this one may lead to
  // another publication by now.
  KIVPrdPublicationExt_var m_lower;
  // Remembers the product at which this publication is registered: the last one that its path
  // reaches when it breaks off, or the component whose parameter is published.
  PrdPathPlaces m_places;
  // Publications of a damaged file can point at each other in a ring. This flag keeps WarnOrDelete
  // and Reconnect from going round it without end.
  bool m_isPassingOn = false;
};
