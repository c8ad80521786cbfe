#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVILinkableObject;

/// A stored path from a feature to a product, to geometry seen through a product, or to a
/// publication.
///
/// The path starts at a product, which GetRelay answers, and is resolved on demand. Setting a
/// target is undoable, and a refused target leaves the link as it was. The caller releases the
/// objects that it gets.
KIV_INTERFACE(KIVIPrdLink, "{C6C3E55A-E151-11D4-9F02-00508B675461}")
class KIVIPrdLink : public virtual KIVBaseUnknown {
 public:
  /// The product at which the path starts, or null.
  virtual KIVIProduct* GetRelay() = 0;

  /// The connection that holds the link, or null.
  virtual KIVIPrdConnection* GetConnection() = 0;

  virtual void UnsetValue() = 0;
  virtual PRDLinkType GetLinkType() = 0;

  /// Points at `object` in the representation `repName` of `product`.
  virtual HRESULT SetGeometryValue(KIVIProduct* product, KIVUnicodeString& repName,
                                   KIVILinkableObject* object) = 0;

  /// Points at a product. E_FAIL when GetRelay answers null.
  virtual HRESULT SetProductValue(KIVIProduct* product) = 0;

  /// Points at a publication. E_INVALIDARG for a null publisher. Always E_FAIL on a connector
  /// family, which answers this interface too.
  virtual HRESULT SetValue(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) = 0;

  /// The target, and the product that shows it. When the link points at a publication, this is the
  /// published object. The object may be set even with E_FAIL.
  virtual HRESULT GetPointedObject(KIVILinkableObject*& object, KIVIProduct*& product) = 0;

  /// The publication at which the link points: the product that publishes, and the public name.
  /// Fails when the link points at something else, or when the publication is not loaded.
  virtual HRESULT GetPublisher(KIVIPrdObjectPublisher*& publisher,
                               KIVUnicodeString& publicName) = 0;

  /// Looks the target up by the path, or takes it from a cache. E_FAIL when the target is gone.
  virtual HRESULT Resolve(KIVILinkableObject*& object, KIVIProduct*& product, int unused) = 0;

  /// The target of a link to a product.
  virtual HRESULT ResolveProduct(KIVIProduct*& product) = 0;
};
