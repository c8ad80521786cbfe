/*
 * Builds the error that reports a name conflict and carries the products involved. The
 * constructors that take a name all go through one that sets the message parameter and the
 * severity, and then add the products or the path that the caller knows. TellWhere can afterwards
 * extend the message with the place of the existing product.
 */
#include "product/naming/KIVNameConflictError.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIAlias.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/errors/PrdErrors.h"

KIV_DEFINE_CLASS(KIVNameConflictError, KIVPrdMultiError, KIVImplementation)

KIVNameConflictError::KIVNameConflictError(int number)
    : KIVPrdMultiError(static_cast<unsigned>(number)) {}

KIVNameConflictError::KIVNameConflictError(int number, const char* key, const char* catalog)
    : KIVPrdMultiError(static_cast<unsigned>(number), key, catalog) {}

KIVNameConflictError::KIVNameConflictError(const char* key, const char* catalog)
    : KIVPrdMultiError(key, catalog) {}

// Keeps the name as well as passing it on, since TellWhere has to set the parameters anew.
KIVNameConflictError::KIVNameConflictError(const char* key, const char* catalog,
                                           const KIVUnicodeString& name)
    : KIVPrdMultiError(key, catalog), m_name(name) {
  SetNLSDiagnosticParams(1, &name);
  SetInformationOnErrorType(KIVErrorTypeInformation);
}

KIVNameConflictError::KIVNameConflictError(const char* key, const char* catalog,
                                           const KIVUnicodeString& modelPath, KIVIAlias* existing,
                                           const KIVUnicodeString& name, int reconnectionPossible)
    : KIVNameConflictError(key, catalog, name) {
  m_modelPath = modelPath;
  m_existing = existing;
  m_isReconnectionPossible = reconnectionPossible;
}

KIVNameConflictError::KIVNameConflictError(const char* key, const char* catalog,
                                           KIVIAlias* imported, KIVIAlias* existing,
                                           KIVIAlias* inConflict, const KIVUnicodeString& name)
    : KIVNameConflictError(key, catalog, name) {
  m_imported = imported;
  m_existing = existing;
  m_inConflict = inConflict;
}

void KIVNameConflictError::TellWhere(const KIVUnicodeString& existing,
                                     const KIVDocument* assembly) {
  // Without both, the message stays as the constructor made it.
  if (existing.IsEmpty() || !assembly) return;
  KIVUnicodeString folder, file;
  KIVSplitPath(existing, folder, file);
  const KIVUnicodeString names[] = {file, assembly->displayName()};
  // For an existing "/parts/Bolt.x" and an assembly shown as "Car.y", the text is built from
  // "Bolt.x" and "Car.y".
  const KIVUnicodeString where =
      KIVMsgCatalog::BuildMessage(kPrdErrorCatalog, "ProductERR_34.Other", names, 2);
  // Replaces the single parameter of the constructor, so the name is given again. The second one
  // starts with a full stop to follow on from the sentence before it.
  SetNLSDiagnosticParams({m_name, ". " + where});
}

KIVIAlias* KIVNameConflictError::GetImportedProduct() { return m_imported; }

// Unlike the other two getters, this gives the caller a reference of its own, which has to be
// released.
KIVIAlias* KIVNameConflictError::GetExistingProduct() { return KIVIAlias_var(m_existing).Detach(); }

KIVIAlias* KIVNameConflictError::GetProdInConflict() { return m_inConflict; }

KIVError* KIVNameConflictError::CloneSelf() const { return new KIVNameConflictError(*this); }
