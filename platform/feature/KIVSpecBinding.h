#pragma once

// How references and pointers into other documents are followed.

#include "platform/feature/KIVISpecObject.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)

/// Gives the flavor LINK_PRIORITY to the feature, to its references and to what these own.
void SetBindParameter_rec(KIVISpecObject* feature);
/// Gives the flavor LINK_PRIORITY to several features, to their references and to what these own.
/// Visits a reference once, even when several of the features share it.
void SetBindParameter_rec(const KIVListValKIVBaseUnknown_var& features);
/// Gives DEFAULT_PRIORITY back to every feature whose flavor was changed.
void RestoreBindParameters();

/// Gives a feature a KIVFlavorParam for one scope.
class [[nodiscard]] KIVBindFlavorScope {
 public:
  KIVBindFlavorScope(KIVISpecObject* feature, int flavor);
  ~KIVBindFlavorScope();
  KIVBindFlavorScope(const KIVBindFlavorScope&) = delete;
  KIVBindFlavorScope& operator=(const KIVBindFlavorScope&) = delete;

 private:
  KIVISpecObject_var m_feature;
  int m_before = 0;
};

/// Base of the hooks that KIVSpecUpdateStartUpFromReference calls when the reference is there.
class KIVSpecAfterUpdateStartUp {
 public:
  virtual ~KIVSpecAfterUpdateStartUp() = default;
  virtual HRESULT AfterUpdate(KIVBaseUnknown* /*updated*/) { return S_OK; }
};

/// Tries to load what is missing in the instance's chain of references. If the chain is whole then,
/// calls the hook, which may be null, and answers S_OK; else E_FAIL.
HRESULT KIVSpecUpdateStartUpFromReference(KIVISpecObject* instance,
                                          KIVSpecAfterUpdateStartUp* hook);

/// Whether the target of a pointer was deleted or is no longer in its document, so that no load can
/// bring it. In a list the position counts from 1. Loads nothing.
bool KIVSpecLeadsNowhere(KIVBaseUnknown* holder, KIVISpecAttrKey* key, int position = 1);

/// The features that point at an open document as a whole through that attribute.
KIVListValKIVISpecObject_var KIVSpecListPointingAtWhole(KIVDocument* document,
                                                        KIVISpecAttrKey* through);

/// 1 while the visualization cache is on: part documents are then not loaded by default, and their
/// components are drawn from the cache.
int KIVPrdNewVisuMode();
/// 1 when the reference of the feature is missing only because the visualization cache is on, and
/// the link to it is sound.
int IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject* feature, void* = nullptr);

class KIVSpecLinkServices {
 public:
  /// The document of its reference, loaded or not, with a reference. Loads nothing.
  static HRESULT GetReferenceDocId(KIVISpecObject* feature, KIVIDocId*& id);
  /// The feature with the same identifier in a copy of its file, with a reference; else E_FAIL.
  static HRESULT GetSameObjectInDocument(KIVISpecObject* feature, KIVDocument* document, int,
                                         KIVISpecObject*& found);
};

class KIVSpecPubServices {
 public:
  /// Does nothing and answers S_OK: a feature that points into another document links the two by
  /// that.
  static HRESULT DeclareDocLink(KIVISpecAttrAccess* holder, KIVILinkableObject* pointed);
};
