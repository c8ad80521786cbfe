/*
 * Turns an object into a link of octets and back, so that a caller can keep the link instead of
 * the object.
 */
#include "product/model/PrdLasting.h"

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"

_SEQUENCE_octet PrdLinkTo(const KIVBaseUnknown_var& object) {
  const KIVILinkableObject_var linkable(object);
  return linkable ? linkable->GetName_B(0) : _SEQUENCE_octet();
}

KIVBaseUnknown_var PrdFindByLink(const _SEQUENCE_octet& link) {
  // The result code is dropped, so the caller has only the handle to go by.
  KIVBaseUnknown_var found;
  (void)KIVBindInterface(link, "KIVBaseUnknown", IN_SESSION, found);
  return found;
}
