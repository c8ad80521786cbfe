#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Makes the features of the product model; answered by a product container. Each new feature lies
/// in that container and has no father yet. An empty handle means that nothing was made.
KIV_INTERFACE(KIVIAsmPiecesFactory, "")
class KIVIAsmPiecesFactory : public virtual KIVBaseUnknown {
 public:
  /// Does nothing and answers an empty handle, as do ReservedPiece2 and ReservedPiece3.
  virtual KIVISpecObject_var ReservedPiece1() = 0;

  /// A reference product with its main bag, entered in the container's part numbers. An empty part
  /// number takes the default name; with `uniqueName`, a name that is taken gets a number.
  /// `prototype` is the feature to make it from, normally null.
  virtual KIVISpecObject_var CreateReferenceProduct(const KIVUnicodeString& partNumber,
                                                    unsigned char uniqueName,
                                                    KIVISpecObject* prototype) = 0;

  virtual KIVISpecObject_var CreateConnection(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateConnector(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateConnectorsFamily(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateDiscipline(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateGeometry(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateBagRep(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateRep(const KIVUnicodeString& name) = 0;

  /// The caller releases a feature that it gets through an argument.
  virtual HRESULT CreateCtxInput(KIVISpecObject*& feature) = 0;
  virtual HRESULT CreateCtxRepository(KIVISpecObject*& feature) = 0;

  virtual KIVISpecObject_var CreatePrdConnection(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var ReservedPiece2() = 0;
  virtual KIVISpecObject_var ReservedPiece3() = 0;
  virtual KIVISpecObject_var CreatePrdLink(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateCxLink(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateCxLinks(const KIVUnicodeString& name) = 0;
  virtual HRESULT CreateInput(KIVISpecObject*& feature) = 0;
};
