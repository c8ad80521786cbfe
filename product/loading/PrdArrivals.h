#pragma once

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Connects documents with the products that wait for them. It hears of every document that is
/// opened or closed, by whatever command. Products need not register, since the platform knows
/// which documents point at which.
class PrdArrivals {
 public:
  /// Starts to listen to the session. The first product container calls this.
  static void Watch();

  /// Called at the end of each open. Connects the new documents with the products that use them, in
  /// this order: links between documents, paths, instances, watches, views. Loads nothing.
  static void Welcome(const KIVListPtrKIVDocument& arrived);

  /// Call it when a change of work mode has connected the parts among these references itself, and
  /// the cache has drawn their components. Welcome then does not connect these parts again at the
  /// end of the open. It still connects assemblies.
  static void NoteWelcomed(const std::vector<KIVIProduct_var>& references);

  /// Call this when all places of a newcomer on view have been drawn before the end of its open.
  static void NoteDrawn(const KIVIProduct_var& reference);
  /// Whether NoteDrawn was called for the reference since the last end of an open.
  static bool IsDrawn(const KIVIProduct_var& reference);
};
