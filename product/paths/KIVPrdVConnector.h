#pragma once

#include <functional>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/pointing/PrdConnectionRelay.h"

KIV_DECLARE(KIVPrdVConnector)

/// Represents geometry, a parameter or the product itself inside a product, also while that target
/// is not loaded. Its name is the path from the product to the target. The connector follows the
/// path again whenever the target is missing, and tells the links that end here when the target
/// changes. KIVEPrdVCtorsMngr makes and keeps it; it is never stored.
class KIVPrdVConnector final : public KIVIConnector,
                               public PrdConnectorListener,
                               public KIVIPrdGhost,
                               public KIVIPrsConnectorAdv,
                               public KIVIVirtualConnector {
  KIV_CLASS(KIVPrdVConnector)

 public:
  KIVPrdVConnector(KIVIProduct_var product, KIVUnicodeString name, int number);

  /// The connector is a null object when its product is one.
  int IsNull() const override { return m_product->IsNull(); }
  bool IsAlive() { return IsActiveInStructure(); }

  const KIVUnicodeString& GetName() const { return m_name; }
  /// Only KIVEPrdVCtorsMngr calls this. Fails when the path in the new name leads nowhere.
  HRESULT SetName(const KIVUnicodeString& name);
  /// The last target that was found, also after it was lost; may be empty.
  const KIVILinkableObject_var& GetTarget() const { return m_target; }
  /// Whether the target is known and still valid. `reference` is the present reference of the
  /// product, which may have been replaced while the product was not loaded.
  bool HasTargetIn(const KIVIProduct_var& reference) const {
    return m_target && !m_target->IsNull() && (!reference || reference == m_reference);
  }

  /// Start and stop watching the target. Both warn the connections and inputs that end at this
  /// connector. E_UNEXPECTED when there is nothing to watch.
  HRESULT AddCBModifGeo();
  void RemoveCBModifGeo();
  /// Stops watching without a warning.
  void Unsubscribe();

  /// Call it before the product is removed or gets another reference. The connections, inputs and
  /// links that end at this connector then look for their target again.
  void WarnOfRemoval();

  // KIVIVirtualConnector
  unsigned char IsTargetLost() override { return m_isTargetLost; }
  HRESULT SetTargetLost(unsigned char lost) override;
  HRESULT ResolveTarget() override;
  void Reserved() override {}
  int GetNumber() override { return m_number; }

  // KIVIConnector
  KIVIConnectable_var GiveAssociatedConnectable() override;
  void SetConnectorElement(const KIVILinkableObject_var& element) override;
  KIVUnicodeString GiveConnectorType() override { return {}; }
  KIVListValKIVBaseUnknown_var* ListConnections() override;
  KIVListValKIVUnicodeString* ListFamilies() override { return nullptr; }
  KIVMathTransformation* GiveContext() override;
  KIVListValKIVBaseUnknown_var Evaluate(const char* interfaceName,
                                        KIVMathTransformation* context) override;
  KIVILinkableObject_var GiveReferenceObject() override;

  // KIVICstChanged: each is passed on to the connections, inputs and links that end here.
  void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) override;
  void PassOn(const PrdConnectorEvent& event) override;

  // KIVIPrdGhost. Active when its product is.
  unsigned char IsActiveInStructure() override;
  unsigned char IsActive() override;
  HRESULT Deactivate() override { return E_NOTIMPL; }
  HRESULT Activate() override { return E_NOTIMPL; }
  HRESULT ListChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_NOTIMPL;
  }
  HRESULT ListAllChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_NOTIMPL;
  }

  // KIVIPrsConnectorAdv
  void SetFrozen(unsigned char frozen) override { m_isFrozen = frozen; }
  unsigned char IsFrozen() override { return m_isFrozen; }
  unsigned char IsWatchful() override;
  HRESULT WatchGeometry(KIVILinkableObject*, unsigned char watch) override;
  void SendCBWarning() override;

 private:
  void SetTarget(const KIVILinkableObject_var& target);
  /// Whether the work mode lets geometry be reached.
  bool IsInDesignMode() const;
  HRESULT Subscribe();
  void OnTargetEvent(KIVNotification* notification);
  void TellUsers(const std::function<void(KIVICstChanged&)>& tell);

  const KIVIProduct_var m_product;
  KIVUnicodeString m_name;
  KIVILinkableObject_var m_target;
  KIVIProduct_var m_reference;  ///< The reference of the product when the target was searched.
  const int m_number;
  int m_subscription = 0;
  bool m_isTargetLost = true;
  bool m_isFrozen = false;
};

/// The objects in the KIVIDatedInverseLinks of a connector, as a list that the caller may change.
KIVListValKIVBaseUnknown_var PrdListDatedLinks(const KIVBaseUnknown* connector);
