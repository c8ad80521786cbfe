#pragma once

#include "product/events/KIVPrdMultiError.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIAlias)
KIV_DECLARE(KIVNameConflictError)

/// The error for two products with the same part number. It keeps a reference on both.
class KIVNameConflictError : public KIVPrdMultiError {
  KIV_CLASS(KIVNameConflictError)

 public:
  explicit KIVNameConflictError(int number);
  KIVNameConflictError(int number, const char* key, const char* catalog);
  KIVNameConflictError(const char* key, const char* catalog);
  KIVNameConflictError(const char* key, const char* catalog, const KIVUnicodeString& name);

  /// The model at `modelPath` would take the name of `existing`.
  KIVNameConflictError(const char* key, const char* catalog, const KIVUnicodeString& modelPath,
                       KIVIAlias* existing, const KIVUnicodeString& name, int reconnectionPossible);

  /// Inserting `imported` would bring `inConflict` along, which has the name of `existing`.
  KIVNameConflictError(const char* key, const char* catalog, KIVIAlias* imported,
                       KIVIAlias* existing, KIVIAlias* inConflict, const KIVUnicodeString& name);

  /// Adds to the message where the existing product lies: `existing` is the path or display name of
  /// its document. Also names `assembly`, which would contain both products. The user may have that
  /// open in another window.
  void TellWhere(const KIVUnicodeString& existing, const KIVDocument* assembly);

  KIVUnicodeString GetConflictualName() { return m_name; }

  /// Borrowed.
  KIVIAlias* GetImportedProduct();

  /// The caller releases it.
  KIVIAlias* GetExistingProduct();

  /// Borrowed.
  KIVIAlias* GetProdInConflict();

  KIVUnicodeString GetModelPath() { return m_modelPath; }

  /// Whether the existing product could be used instead of the new one.
  int IsReconnectionPossible() { return m_isReconnectionPossible; }

  KIVError* CloneSelf() const override;

 private:
  KIVUnicodeString m_name;
  KIVUnicodeString m_modelPath;
  KIVIAlias_var m_imported;
  KIVIAlias_var m_existing;
  KIVIAlias_var m_inConflict;
  int m_isReconnectionPossible = 0;
};
