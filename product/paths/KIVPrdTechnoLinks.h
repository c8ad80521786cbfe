#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIConnector;
class KIVILinkableObject;
class KIVISpecObject;
KIV_DECLARE(KIVITechnoLinkable)

/// Writes paths into an assembly. A path is made with new[] and freed by the caller; `depth`
/// receives its number of instance steps.
class KIVPrdTechnoLinks {
 public:
  /// The path to geometry of `target`:
  /// "CtorToProd:Product!Components:…!ProdToRep:…!RepToShape:…!…".
  static HRESULT Compute3DLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                     KIVIProduct* target, KIVUnicodeString& repName,
                                     KIVILinkableObject* pointed, KIVWChar** path, int& depth);

  /// The path to geometry through a virtual connector:
  /// "TimeStamp:…!CtorToProd:Product!Components:…!VirtualCtor:…!".
  static HRESULT Compute3DVirtualLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                            KIVIProduct* target, KIVUnicodeString& repName,
                                            KIVILinkableObject* pointed, KIVWChar** path,
                                            int& depth);

  /// The path to a product: "CtorToProd:Product!Components:…!".
  static HRESULT ComputeProductString(KIVISpecObject* source, KIVIProduct* context,
                                      KIVIProduct* target, KIVWChar** path, int& depth);

  /// The path to a publication: "CtorToProd:Product!Components:…!Publication:…!".
  static HRESULT ComputeRelayLinkString(KIVBaseUnknown* source, KIVIProduct* context,
                                        KIVIPrdObjectPublisher* publisher,
                                        KIVUnicodeString& publicName, KIVWChar** path, int& depth);

  /// The path to a product, in the virtual form that ends with "VirtualCtor:__".
  static HRESULT ComputeVirtualProductString(KIVISpecObject* source, KIVIProduct* context,
                                             KIVIProduct* target, KIVWChar** path, int& depth);

  /// The path from a connector to geometry of its own product.
  static HRESULT ComputeConnectorString(KIVIConnector* connector, KIVILinkableObject* pointed,
                                        KIVWChar** path);

  /// The path from a publisher to geometry or a parameter in its shape.
  static HRESULT ComputePublicationString(KIVBaseUnknown* published,
                                          KIVIPrdObjectPublisher* publisher, KIVWChar** path);

  /// The path from a publisher to one of its own parameters.
  static HRESULT ComputePrdParameterPublication(KIVBaseUnknown* parameter,
                                                KIVIPrdObjectPublisher* publisher, KIVWChar** path);

  /// Only the name by which ComputePrdParameterPublication calls the parameter, without a path.
  static HRESULT ComputePrdParameterString(KIVBaseUnknown* parameter,
                                           KIVIPrdObjectPublisher* publisher, KIVWChar** path);

  /// Each of these functions appends the steps for one part of a path. The caller releases the
  /// steps.
  static HRESULT FromFirstInstanceToLast(KIVITechnoLinkable* root, GUID instanceStep, GUID lastStep,
                                         int count, KIVListValKIVBaseUnknown_var* instances,
                                         KIVListPtrKIVITechnoLinkable* steps);
  static HRESULT FromPrdToLast(KIVITechnoLinkable* product, KIVILinkableObject* pointed,
                               KIVUnicodeString& repName, GUID lastStep, GUID fallback,
                               KIVListPtrKIVITechnoLinkable* steps);
  static HRESULT FromRepToLast(KIVITechnoLinkable* representation, KIVILinkableObject* pointed,
                               GUID lastStep, GUID fallback, KIVListPtrKIVITechnoLinkable* steps);

  /// The path from a product down to geometry. Releases the steps of the list, also on failure.
  static HRESULT FromInstanceToGeometry(KIVIProduct* instance, KIVILinkableObject* geometry,
                                        KIVListPtrKIVITechnoLinkable* steps, KIVWChar** path);

  /// The text by which a path names the shape of an object. E_FAIL when the object has no document.
  static HRESULT GetShapeUUID(KIVILinkableObject* object, KIVUnicodeString& text);
};
