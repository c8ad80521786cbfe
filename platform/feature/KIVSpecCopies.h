#pragma once

#include <functional>

#include "platform/feature/KIVISpecObject.h"

/// An instance shows a *copy* of everything that its reference owns. A copy is made when it is
/// first asked for, keeps its identity from then on, and takes no room in the file until it has
/// something of its own or its document points at it. Use these instead of searching among the
/// instances of an element.
struct KIVSpecCopies {
  /// The copy of the element below the father, in constant time; made when missing. Empty when the
  /// father does not show the element. The element may be that of any of the father's references.
  static KIVISpecObject_var GetCopy(KIVISpecObject* father, KIVISpecObject* element);
  /// The feature that stands for `inner` in the ancestor, when `inner` is one of the ancestor's
  /// references or lies below one. `inner` itself when it lies below the ancestor; empty for a
  /// foreign one.
  static KIVISpecObject_var GetCounterpart(KIVISpecObject* ancestor, KIVISpecObject* inner);
  /// Whether the feature is a copy.
  static bool IsCopy(KIVISpecObject* feature);
  /// Whether the instance, or what it is a copy of, lies below the very feature that it is made
  /// from. Files that were edited apart may say so; the copies below it then go on without end.
  static bool LiesInItsReference(KIVISpecObject* instance);
  /// The copies directly below the father that exist, in the order of their making; makes none.
  static KIVListValKIVISpecObject_var ListExisting(KIVISpecObject* father);
  /// The copies in one attribute of the father that exist; makes none.
  static KIVListValKIVISpecObject_var ListExisting(const KIVBaseUnknown* father,
                                                   KIVISpecAttrKey* key);
  /// Of the copies in one attribute, those that have something of their own, or that have such
  /// copies below them. In no order.
  static KIVListValKIVISpecObject_var ListStored(const KIVBaseUnknown* father,
                                                 KIVISpecAttrKey* key);
  /// Call this when a program holds something for this copy that is not stored, such as the shape
  /// that the user has chosen for the session. ListTelling lists the copy from then on. If the copy
  /// was made from another copy, in an assembly further down, that one counts as noted, too.
  static void Note(KIVISpecObject* copy);
  /// Call this when a program has to tell this copy of something that it need not tell most others.
  /// KIVSpecListAllSingledOut gives the copy from then on.
  static void SingleOut(KIVISpecObject* copy);
  /// Ends SingleOut for those copies made from the feature, at any level, for which `isNeeded` is
  /// false. It must change no feature. Copies that have anything of their own are not asked about,
  /// and stay singled out. Costs by those that were.
  static void KeepSingledOut(KIVISpecObject* feature,
                             const std::function<bool(const KIVBaseUnknown_var&)>& isNeeded);
  /// Whether KIVSpecListAllSingledOut gives the copy.
  static bool IsSingledOut(const KIVBaseUnknown* copy);
  /// The father's own elements, and those copies that have anything of their own, stored or noted
  /// (see Note), at any level below them. A view makes many other copies, which are left out.
  static KIVListValKIVISpecObject_var ListTelling(const KIVBaseUnknown* father,
                                                  KIVISpecAttrKey* key = nullptr);
  /// Takes the attribute's own value away from those copies in the ancestor's list, and at any
  /// level below it, that are stored but unseen, because their element is not loaded, not made yet
  /// or removed in its document. Undoable.
  static void ResetUnseen(KIVISpecObject* ancestor, KIVISpecAttrKey* list, KIVISpecAttrKey* key);
  /// The father's own elements and the existing copies, in all its attributes or in one: all that
  /// can differ from what another instance shows.
  static KIVListValKIVISpecObject_var ListPresent(const KIVBaseUnknown* father,
                                                  KIVISpecAttrKey* key = nullptr);
  /// What ListPresent gives, at every level below the father, fathers first.
  static KIVListValKIVISpecObject_var ListPresentTree(const KIVBaseUnknown* father);
};
