#pragma once

// Cloning features with their data, in two rounds: make all clones, then aim their pointers.

#include <functional>
#include <memory>

#include "platform/feature/KIVFeatureLink.h"
#include "platform/feature/KIVISpecObject.h"

/// Told of each clone with its source, fathers first.
using KIVClonedPair = std::function<void(KIVISpecObject* source, KIVISpecObject* clone)>;

/// A new feature without father in the container (null: the source's), with the name, properties,
/// added attributes, extensions and own values of the source. Its own elements are cloned, and the
/// own values of its copies are taken along. Pointers keep their targets. Undoable; empty on
/// failure.
///
/// The clone is as up to date as the source, with the stamps of its update and of its values, and
/// goes out of date with the same inputs. An instance, which follows its reference, has to be
/// linked with that anew.
///
/// `reference` is what the clone is made from:
/// - null: what the source was made from, loaded or not. The clone of a reference product is a
///   reference product, too.
/// - one from which the source was made in several steps: the clone also gets the values of the
///   features in between.
/// - any other: the source may have values of its own for elements of its reference. Each of them
///   goes to the element of `reference` that has the same origin, or else the same name.
KIVISpecObject_var KIVSpecClone(KIVISpecObject* source, KIVISpecObject* reference,
                                KIVIContainer* container, const KIVClonedPair& onPair = nullptr);

/// Aims each own pointer of the feature and its extensions whose target is a live feature at what
/// `replace` answers for that target; an empty answer leaves it. The inputs with which they go out
/// of date are exchanged likewise. Loads nothing. Undoable.
void KIVSpecReaim(KIVISpecObject* feature,
                  const std::function<KIVISpecObject_var(KIVISpecObject* target)>& replace);

/// Gives an instance another reference, and brings it in step with that. A copy below the instance
/// stays if the new reference has an element of the same origin or, as after a clone, if `replace`
/// gives the new element for the old one.
HRESULT KIVSpecRebase(KIVISpecObject* instance, KIVISpecObject* reference,
                      const std::function<KIVISpecObject_var(KIVISpecObject* element)>& replace);

/// For a clone in another document that takes the place of the source: the elements of the clone,
/// at every level, get the identities of those of the source. So links into the source lead to the
/// clone's elements. What lies in a copy is found by the identity of what that shows. So when other
/// references were cloned too, call it for all of them, and then once more.
void KIVSpecTakeIdentities(KIVISpecObject* clone, KIVISpecObject* source);

/// The identity of a feature, by which other documents, open or closed, name it. A feature that
/// replaces another one takes over its identity, and these documents then find the new feature.
class KIVSpecIdentity {
 public:
  KIVSpecIdentity() = default;
  explicit KIVSpecIdentity(KIVISpecObject* predecessor);

  /// Whether there is an identity to pass on: not when the predecessor was a copy, or no live
  /// feature.
  bool IsKnown() const { return m_id.number != 0; }

  /// The feature below the father that has the identity now; empty when there is none.
  KIVISpecObject_var FindBelow(KIVISpecObject* father) const;

  /// Gives the identity of the predecessor to the successor. Does nothing until the predecessor is
  /// removed. Undoable.
  void PassTo(KIVISpecObject* successor) const;

 private:
  KIVFeatureId m_id;
};

/// One feature takes the place of another. All that users have stored for the former one, in its
/// own document and in assemblies that show a copy of it, holds for the new one. Undoable.
///
///     const KIVSpecSuccession succession(valve, newReference, {});
///     // take the old one out of its father's list
///     succession.TakeIdentity();
///     // put succession.Successor() in
///     succession.TakePlaces();
class KIVSpecSuccession {
 public:
  /// Makes the successor, a feature without father, from the reference, with all that the
  /// predecessor has of its own: values, elements, extensions, and what lies in its copies, as far
  /// as the reference shows an element of the same origin or name. The attributes in `left` stay
  /// behind; the caller sees to pointers through them, and to those at features that they own. Each
  /// copy of the predecessor gets a successor in the same way. A copy in another document keeps all
  /// that it has, partly unseen, for the user may close the predecessor's document without a save.
  KIVSpecSuccession(KIVISpecObject* predecessor, KIVISpecObject* reference,
                    const KIVListValKIVISpecAttrKey_var& left);
  /// Deletes the successors of copies that TakePlaces has put nowhere.
  ~KIVSpecSuccession();
  KIVSpecSuccession(const KIVSpecSuccession&) = delete;

  /// For a component that the user cuts, and may paste again. `clone` is the predecessor's clone in
  /// the clipboard. Beside it, this keeps what the copies of the predecessor have; after a paste,
  /// PassOn hands that to the pasted feature. The clone and the pasted feature may be made from a
  /// clone of the predecessor's reference, rather than from that reference. The predecessor can
  /// also be such a reference, which goes with its last component: then this keeps what points at
  /// it.
  static std::unique_ptr<const KIVSpecSuccession> Keep(KIVISpecObject* predecessor,
                                                       KIVISpecObject* clone,
                                                       const KIVListValKIVISpecAttrKey_var& left);
  /// Gives the succession that makes `successor`, the feature that a paste has made from the clone,
  /// take the place of the predecessor. When the user has cut the component where a higher assembly
  /// shows it, the clone has the values of the copy there. With `asItWas` the successor gets those
  /// of the predecessor itself.
  std::unique_ptr<const KIVSpecSuccession> PassOn(KIVISpecObject* successor, bool asItWas) const;

  /// The new feature; empty when one of the constructor's arguments was no live feature.
  KIVISpecObject_var Successor() const;
  /// Gives the successor the identity of the predecessor, as KIVSpecIdentity::PassTo does.
  void TakeIdentity() const;
  /// Puts the successors of the copies where the copies stood. A pointer that led to the
  /// predecessor or to one of its copies now leads to the successor of that feature; one that led
  /// to something below them leads to the same thing below the successor, also from a closed
  /// document. A feature that was to go out of date with the former target is out of date, and goes
  /// out of date with the new one.
  void TakePlaces() const;

 private:
  struct State;
  explicit KIVSpecSuccession(std::unique_ptr<State> state);

  const std::unique_ptr<State> m_state;
};
