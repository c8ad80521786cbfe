#pragma once

#include <unordered_map>

#include "product/interfaces/KIVIPrdVCtorsMngr.h"
#include "product/interfaces/KIVITechnoLinkableSteps.h"
#include "product/paths/KIVPrdStep.h"
#include "product/paths/KIVPrdVConnector.h"

/// Keeps the virtual connectors of a product by name, and is its "VirtualCtor" step. For each name
/// in a path there is a connector, also when its target is not loaded.
class KIVEPrdVCtorsMngr final : public KIVPrdStep,
                                public KIVITechnoLinkableVirtualCtor,
                                public KIVIPrdVCtorsMngr {
  KIV_CLASS(KIVEPrdVCtorsMngr)

 public:
  /// Renames a virtual connector, and changes the paths that end at it. When the new name leads
  /// nowhere, the connector is removed instead, and the paths stay.
  HRESULT RenameVirtualConnector(KIVPrdVConnector* connector, const KIVUnicodeString& name);

  // KIVIPrdVConnectors
  HRESULT RetrieveConnector(KIVIConnector*& connector, KIVILinkableObject* object,
                            int mode) override;
  HRESULT ListConnectors(KIVListValKIVBaseUnknown_var& list, int kind) override;
  HRESULT RemoveVirtualConnectors() override;
  HRESULT ManageCBModifGeo(int mode) override;

  // The "VirtualCtor" step. It takes the whole rest of a path as one name.
  HRESULT GetName(IUnknown* object, KIVWChar** name) override;
  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override;
  HRESULT GetObject(const KIVWChar* text, GUID iid, IUnknown** object) override {
    return GetNamedObject(text, iid, object);
  }
  HRESULT GetPathObject(const KIVWChar* text, GUID iid, KIVListPtrKIVITechnoLinkable&,
                        IUnknown** object) override {
    return GetNamedObject(text, iid, object);
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  std::u16string_view Protocol() const override { return u"VirtualCtor"; }

  KIVPrdVConnector_var Find(const KIVUnicodeString& name) const;
  /// The newest virtual connector that has the object as its target.
  KIVPrdVConnector_var FindOn(KIVILinkableObject* object) const;
  KIVPrdVConnector_var Make(const KIVUnicodeString& name);
  /// Adds a virtual connector. Does nothing when there is one of the same name.
  void Insert(const KIVPrdVConnector_var& connector);
  void TakeOut(const KIVPrdVConnector_var& connector);

  KIVListValKIVPrdVConnector_var m_connectors;  ///< Oldest first.
  std::unordered_map<KIVUnicodeString, KIVPrdVConnector*> m_byName;
};
