/*
 * Fills the process-wide cache of attribute keys and counts its users. Extract looks up each key
 * that has entered itself in `m_keys`, then the start-up that ValidProduct compares with. Users
 * are counted only while the cache is filled, so AddRef has to follow StaticExtract.
 */
#include "product/model/KIVPrdModelAccess.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/model/PrdStartUpNames.h"

namespace {

KIVISpecAttrAccess_var FindStartUp(const KIVUnicodeString& name) {
  return KIVOsmSUHandler(name, "", kPrdModelCatalog).RetrieveSU();
}

KIVISpecAttrKey_var RetrieveProductModelAttrKey(const char* startUp, const char* attribute) {
  const KIVISpecAttrAccess_var access = FindStartUp(startUp);
  return access ? access->GetAttrKey(attribute) : nullptr;
}

}  // namespace

// A global object: catalogs and their keys last as long as the process, and not only for a session.
KIVPrdModelAccess KIVPrdModelAccess::_MA;

void KIVPrdModelAccess::StaticExtract(const KIVIContainer_var& container) {
  _MA.Extract(container);
}

void KIVPrdModelAccess::Extract(const KIVIContainer_var&) {
  if (m_productStartUp) return;
  for (Key* const key : m_keys) *key = RetrieveProductModelAttrKey(key->startUp, key->attribute);
  m_productStartUp = FindStartUp(ASMPRODUCT);
  m_filled = true;
}

void KIVPrdModelAccess::Unset() {
  m_productStartUp = nullptr;
  m_filled = false;
}

void KIVPrdModelAccess::AddRef() {
  if (_MA.m_filled) ++_MA.m_users;
}

void KIVPrdModelAccess::Release() {
  // With two users, the first Release leaves 1 and changes nothing, and the second reaches 0 and
  // calls Unset. At 0 a further Release is ignored.
  if (_MA.m_filled && _MA.m_users > 0 && --_MA.m_users == 0) _MA.Unset();
}

unsigned char KIVPrdModelAccess::ValidProduct(const KIVBaseUnknown* object) {
  return object && !object->IsEqual(m_productStartUp);
}
