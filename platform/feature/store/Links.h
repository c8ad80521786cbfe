#pragma once

// References and pointers that lead into other documents.
//
// While both documents are open they are plain pointers like any other. Otherwise they lead to a
// stand-in: a Feature without type that holds the link. Binding moves instances and pointers from
// the stand-in to the feature, and unloading moves them back.

#include "platform/feature/store/Life.h"
#include "platform/feature/store/Store.h"

namespace kiv_feature {

/// The one stand-in of the store for that link.
Feature& StandInFor(Store& holder, const KIVFeatureLink& link);
/// The stand-in for a feature that is about to go.
Feature& StandInFor(Store& holder, Feature& target, Cause cause);
/// The one stand-in for all deleted features that no link names.
Feature& DeletedStandIn();
/// The stand-in for the entry's document as a whole; null when nothing points there.
const Feature* StandInForWhole(const Store& holder, KIVPointedDocument* entry);
inline StandIn& StandInOf(const Feature& standIn) { return *standIn.rare->standIn; }

KIVFeatureAddress AddressOf(const Feature& feature);
/// How the holder names a feature or stand-in; without a document when it cannot.
KIVFeatureLink LinkTo(Store& holder, const Feature& target);
/// The same as bytes, also for a start-up; empty when there is no link.
_SEQUENCE_octet LinkBytes(Store& holder, const Feature& target);
_SEQUENCE_octet StartUpLink(const StartUp& type);
/// What the bytes name: a feature in session or a stand-in. Null for damaged ones. Loads nothing.
Feature* TargetOf(Store& holder, const _SEQUENCE_octet& link);
/// The same for any linkable object.
Feature* TargetOf(Store& holder, KIVBaseUnknown& object);
/// A target of one store as another one may hold it: stand-ins belong to one store.
Feature* Transfer(Store& from, Feature* target, Store& to);
/// The feature with that address, in whatever state; null when there is none.
Feature* FindFeature(const Store& store, const KIVFeatureAddress& address, int flavor);

/// Tries to bring a stand-in or a dormant copy within reach. May load documents, and so run any
/// code. The instances of a stand-in, and the pointers at it, lead to the feature afterwards.
void Reach(Store& holder, Feature& target, int flavor);
/// What a stand-in whose link names no feature leads to.
KIVBaseUnknown_var ObjectBehind(Store& holder, Feature& standIn, bool asFeature, int flavor);

/// Whether the target of one of the holder's pointers has gone, although all that is needed to find
/// it is loaded: then no load can bring it back.
bool IsLost(Store& holder, const Feature& target);

Feature* ReachReference(Feature& feature, int flavor);
/// Its live reference, or null. Along a chain the first flavor that is not the default one holds,
/// so `flavor` is passed on from level to level.
inline Feature* Reference(Feature& feature, int& flavor) {
  if (flavor == DEFAULT_PRIORITY) flavor = feature.Flavor();
  Feature* const reference = feature.reference;
  return !reference || reference->IsAlive() ? reference : ReachReference(feature, flavor);
}
void SetFlavor(Feature& feature, int flavor);
/// The last live feature in its chain of references.
Feature& EndOfChain(Feature& feature, int flavor = DEFAULT_PRIORITY);

/// What the feature shows, or would show, for that origin; makes the copies on the way.
Feature* ElementByOrigin(Feature& holder, KIVFeatureId origin);

void BindLinks(Store& holder, KIVPointedDocument* entry);
/// The holder's references and pointers into the target fall back to stand-ins. Null: those of all.
void Unbind(Store& target, Store* holder);
void RedirectLinks(Store& holder, KIVPointedDocument* from, KIVPointedDocument* to);
/// At the end of a store, when it has no features left.
void DropLinks(Store& store);

}  // namespace kiv_feature
