/*
 * Keeps a search setting in the session's state, where it starts at 0 and the getter returns
 * whatever byte the setter last stored.
 */
#include "product/publications/KIVPrdCtorAndPubCheckServices.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct PublicationSearch {
  unsigned char stopAtFirstPubFound = 0;
};

}  // namespace

unsigned char KIVPrdCtorAndPubCheckServices::GetCheckOnePub() {
  return KIVSessionState<PublicationSearch>().stopAtFirstPubFound;
}

void KIVPrdCtorAndPubCheckServices::SetCheckOnePub(unsigned char on) {
  KIVSessionState<PublicationSearch>().stopAtFirstPubFound = on;
}
