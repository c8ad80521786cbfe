#pragma once

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIProduct.h"

KIV_DECLARE(KIVPrdConciliator)

/// Moves a component over to another reference while it keeps its identity, and brings what it
/// holds into line with that reference. Undoable. One object serves one replace.
///
/// The feature modeler does the bulk: once an instance is plugged to its new reference and
/// synchronized with it, it has copies of what that reference owns (components, bags, connectors),
/// and has lost its copies from the old reference. Before that, this class saves each copy whose
/// original in the old reference has a successor in the new one: it plugs the copy to the
/// successor.
///
/// Pump.1 is flexible, and its bolt was moved there. It gets version 2 of Pump.KIVProduct, which
/// has that bolt, too. The bolt that Pump.1 shows is a copy of the one in version 1. This class
/// makes it a copy of the one in version 2, so it keeps its position.
class KIVPrdConciliator : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdConciliator)

 public:
  /// `oldReference` is null when it is not loaded.
  KIVPrdConciliator(KIVBaseUnknown* oldReference, KIVBaseUnknown* newReference,
                    KIVBaseUnknown* component);

  /// Whether features of the two references can be matched. S_OK when both are roots of versions of
  /// one document, when both are the same local reference, and when there is no old reference.
  HRESULT CheckRelation();

  /// Moves the component to the new reference. With `full`, the features that the component holds
  /// are matched with those of the new reference, and keep their own values; otherwise they are
  /// rebuilt. Without an old reference they are paired by position. A step that fails does not stop
  /// the others.
  HRESULT Conciliate(unsigned char full);

 private:
  /// An instance that gets another reference: the component itself, or an instance below it.
  struct Move {
    KIVISpecObject_var instance;
    /// The old reference; empty when unknown.
    KIVISpecObject_var from;
    KIVISpecObject_var to;
  };

  // KIVPrdConciliator.cpp

  static void PlugToReference(const Move& move);
  /// Takes away the extension features that other applications hung on the instance.
  static void RemoveExtensions(const Move& move);
  static void WarnPointingObjects(const KIVISpecObject_var& object);
  void Redraw(bool full) const;

  // KIVPrdConciliatorAttributes.cpp. Each of these plugs the instance to its new reference, and
  // synchronizes it. They differ in which features of the old reference have a successor.

  /// A feature of the old reference is succeeded by the one with the same identifier in the new
  /// reference, if both are active or both are inactive.
  static void ConciliateAttributes(const Move& move);
  static void ConciliatePair(const Move& move);
  /// Only the main bag, which has the position, has a successor in the new reference.
  static void RebuildAttributes(const Move& move);
  /// A feature is succeeded by the one that has the same rank in the same attribute of the new
  /// reference.
  static void ConciliateByPosition(const Move& move);

  // KIVPrdConciliatorConnectors.cpp. Each of these is called for an instance that shows its new
  // reference, and handles the instances made from it too.

  /// Makes the connectors point at the same geometry in the document of the new reference.
  static void RetargetInstanceConnectors(const Move& move);
  static void RetargetConnectorsByPosition(const Move& move);
  /// Removes the links of the connectors to their geometry.
  static void ReleaseOldConnectors(const Move& move);

  const Move m_component;
};
