#pragma once

// References and pointers that lead into other documents.
//
// While both documents are open they are plain pointers like any other. Otherwise they lead to a
// stand-in: a Feature without type that holds the link. Binding moves instances and pointers from
// the stand-in to the feature, and unloading moves them back.

#include "platform/feature/store/Life.h"
#include "platform/feature/store/Store.h"

namespace kiv_feature {

/// The stand-in of the store for that link, made when missing.
Feature& StandInFor(Store& holder, const KIVFeatureLink& link);
/// The holder's stand-in for `target`, a feature that is about to be deleted or unloaded.
Feature& StandInFor(Store& holder, Feature& target, Cause cause);
/// The one stand-in for all deleted features that no link names.
Feature& DeletedStandIn();
/// The stand-in for the entry's document as a whole; null when nothing points there.
const Feature* StandInForWhole(const Store& holder, KIVPointedDocument* entry);
inline StandIn& StandInOf(const Feature& standIn) { return *standIn.rare->standIn; }

KIVFeatureAddress AddressOf(const Feature& feature);
/// The link by which `holder` names the feature or stand-in. It has no document when the holder
/// cannot name that.
KIVFeatureLink LinkTo(Store& holder, const Feature& target);
/// As LinkTo, but as bytes, and also for a start-up; empty when there is no link.
_SEQUENCE_octet LinkBytes(Store& holder, const Feature& target);
_SEQUENCE_octet StartUpLink(const StartUp& type);
/// The feature in session that the link names, or a stand-in. Null for damaged bytes. Loads
/// nothing.
Feature* TargetOf(Store& holder, const _SEQUENCE_octet& link);
/// What a pointer at a linkable object leads to: the object itself or, when that is no feature, a
/// stand-in.
Feature* TargetOf(Store& holder, KIVBaseUnknown& object);
/// `target` in the form in which a pointer of the store `to` can lead to it. A stand-in belongs to
/// one store: for one of `from`, this gives the corresponding one of `to`.
Feature* Transfer(Store& from, Feature* target, Store& to);
/// The feature with that address, in whatever state; null when there is none.
Feature* FindFeature(const Store& store, const KIVFeatureAddress& address, int flavor);

/// Tries to load what `target` lacks: the object of a stand-in, or the element of a copy. May load
/// documents, and so run any code. The instances of a stand-in, and the pointers at it, lead to the
/// feature afterwards.
void Reach(Store& holder, Feature& target, int flavor);
/// What a stand-in whose link names no feature leads to.
KIVBaseUnknown_var ObjectBehind(Store& holder, Feature& standIn, bool asFeature, int flavor);

/// Whether the target of a pointer has gone, although all that is needed to find it is loaded: then
/// no load can bring it back.
bool IsLost(const Feature& target);
/// Whether a pointer leads to nothing, or to something that was deleted.
bool IsDead(const Feature* target);

Feature* ReachReference(Feature& feature, int flavor);
/// The live reference of the feature, or null. Loads it if `flavor`, a KIVFlavorParam, allows that.
/// A walk up the chain passes `flavor` on from level to level: the first feature that has another
/// one than DEFAULT_PRIORITY decides for the rest of the chain.
inline Feature* Reference(Feature& feature, int& flavor) {
  if (flavor == DEFAULT_PRIORITY) flavor = feature.Flavor();
  Feature* const reference = feature.reference;
  return !reference || reference->IsAlive() ? reference : ReachReference(feature, flavor);
}
void SetFlavor(Feature& feature, int flavor);
/// The last live feature in its chain of references.
Feature& EndOfChain(Feature& feature, int flavor = DEFAULT_PRIORITY);

/// The feature directly below `holder` that has this origin; a copy is made when missing. The
/// feature may be removed.
Feature* ElementByOrigin(Feature& holder, KIVFeatureId origin);

void BindLinks(Store& holder, KIVPointedDocument* entry);
/// The references and pointers of `holder` (null: of all documents) that lead into `target` lead to
/// stand-ins from now on.
void Unbind(Store& target, Store* holder);
void RedirectLinks(Store& holder, KIVPointedDocument* from, KIVPointedDocument* to);
/// Ends all links of a store that closes. Call it when the store has no features left.
void DropLinks(Store& store);

}  // namespace kiv_feature
