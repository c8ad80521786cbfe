#pragma once

// Links to the files from which a document is drawn. There is one class for each work mode.

#include "platform/representation/KIVILinkToVisu.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVILinkableObject)

KIV_DECLARE(KIVELinkToBrepMode)

/// Shows a document in "BRepMode", from its root container.
class KIVELinkToBrepMode : public KIVILinkToVisu {
  KIV_CLASS(KIVELinkToBrepMode)

 public:
  explicit KIVELinkToBrepMode(KIVBaseUnknown* object) : m_object(object) {}

  // KIVILinkToVisu
  HRESULT GetVisuObject(KIVI3DGeoVisu_var& object) override;
  HRESULT GetLinkableObject(KIVILinkableObject_var& object) override;
  HRESULT Lock() override { return S_OK; }
  HRESULT Unlock() override { return S_OK; }
  HRESULT IsDesignMode() override { return S_FALSE; }

 private:
  const KIVBaseUnknown_var m_object;
};

KIV_DECLARE(KIVELinkToDesignMode)

/// Shows a document in "EditMode"; the external link of `source` is resolved on demand.
class KIVELinkToDesignMode : public KIVILinkToVisu {
  KIV_CLASS(KIVELinkToDesignMode)

 public:
  KIVELinkToDesignMode(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& linkKey,
                       int linkIndex);

  // KIVILinkToVisu
  HRESULT GetVisuObject(KIVI3DGeoVisu_var& object) override;
  HRESULT GetLinkableObject(KIVILinkableObject_var& object) override;
  HRESULT Lock() override;
  HRESULT Unlock() override;
  HRESULT IsDesignMode() override { return S_OK; }

 private:
  /// The feature to which the link leads. Null when it leads to something else or is not loaded.
  KIVBaseUnknown* TargetInSession() const;
  KIVISpecObject_var ConcreteReference() const;

  const KIVBaseUnknown_var m_source;
  const KIVBaseUnknown_var m_linkKey;
  const int m_linkIndex;
};

KIV_DECLARE(KIVELinkToVisuMode)

/// Shows a document from its cache file, which the link keeps open.
class KIVELinkToVisuMode : public KIVILinkToVisu {
  KIV_CLASS(KIVELinkToVisuMode)

 public:
  explicit KIVELinkToVisuMode(const KIVUnicodeString& documentName);

  // KIVILinkToVisu
  HRESULT GetVisuObject(KIVI3DGeoVisu_var& object) override;
  HRESULT GetLinkableObject(KIVILinkableObject_var& object) override;
  HRESULT Lock() override;
  HRESULT Unlock() override;
  HRESULT IsDesignMode() override { return E_FAIL; }

 private:
  KIVDocument_var m_document;  ///< Empty when it can be neither found nor opened.
};
