#pragma once

// References and pointers that lead into other documents.
//
// While both documents are open they are plain pointers like any other. Otherwise they lead to a
// stand-in: a Feature without type that holds the link. Binding moves instances and pointers from
// the stand-in to the feature, and unloading moves them back.

#include <set>

#include "platform/feature/store/Life.h"
#include "platform/feature/store/Store.h"

namespace kiv_feature {

/// The one stand-in of the store for that link.
Feature& StandInFor(Store& holder, const KIVFeatureLink& link);
/// That for a feature which is about to go.
Feature& StandInFor(Store& holder, Feature& target, Cause cause);
/// The one for all deleted features that are named by no link.
Feature& DeletedStandIn();
/// That for the entry's document as a whole; null when nothing points there.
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
/// In whatever state; null when there is none.
Feature* FindFeature(const Store& store, const KIVFeatureAddress& address, int flavor);

/// Tries to bring a stand-in or a dormant copy within reach. May load documents, and so run any
/// code; whoever led to a stand-in leads to the feature afterwards.
void Reach(Store& holder, Feature& target, int flavor);
/// What a stand-in whose link names no feature leads to.
KIVBaseUnknown_var ObjectBehind(Store& holder, Feature& standIn, bool asFeature, int flavor);

/// Whether the target of one of the holder's pointers has gone: all that is needed to find it is
/// there, so no load can bring it back.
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

/// A copy that has lost its element.
inline bool IsDetached(const Feature& copy) { return !copy.reference; }
/// Whether the copy's element has lost its identity to another one, rather than being merely
/// removed.
bool HasExchangedElement(const Feature& copy);
/// What the feature shows, or would show, for that origin; makes the copies on the way.
Feature* ElementByOrigin(Feature& holder, KIVFeatureId origin);
void AttachCopy(Feature& copy, Feature& element);
/// It loses its element, and so do the copies below it. Those that never had data go.
void Detach(Feature& copy);
/// The element was a copy, and has gone after its father got another reference. Should that never
/// be saved, it is back as that copy. So those in other documents wait for it under that identity.
void LeaveToFormer(const Feature& element);
/// After its reference has changed: the copies below it and below its instances look for their
/// elements again.
void Reattach(Feature& feature);
/// The same for one copy that has come, and for those that may have waited for it. Its neighbours
/// are left alone: often they come by the thousand.
void ReattachCopy(Feature& copy);
/// An undo, a redo or the start-up of a document may have brought elements that were away when
/// their copies were loaded.
void ReattachLostCopies();
/// The same for those of some elements, whose identities others have got.
void ReattachCopiesThatAwait(const std::set<KIVFeatureId>& origins);
/// It gives up the identity by which loads have found it for copies. These look for whoever has
/// that at the end of the undo.
void ReleaseLoadedCopies(Feature& element);
/// Which pointers are released: all, or only those that a link has led there.
enum class Release { All, Bound };
/// Pointers from other documents lead to whoever has the identity that their file names. Call this
/// before the element gives its own up, and FollowLooseLinks when everything is in its place again.
void ReleaseForeignPointers(Feature& element, Release which = Release::All);
void FollowLooseLinks();
/// Its origin has changed, and so has that of its copies.
void SpreadOrigin(Feature& element);

void BindLinks(Store& holder, KIVPointedDocument* entry);
/// The holder's references and pointers into the target fall back to stand-ins. Null: those of all.
void Unbind(Store& target, Store* holder);
void RedirectLinks(Store& holder, KIVPointedDocument* from, KIVPointedDocument* to);
/// At the end of a store, when it has no features left.
void DropLinks(Store& store);

}  // namespace kiv_feature
