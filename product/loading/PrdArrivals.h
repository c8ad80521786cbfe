#pragma once

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// The door: every document that comes or goes passes here, whoever opened or closed it. Nobody has
/// to wait for a document or to switch anything on: the platform knows who points at it.
class PrdArrivals {
 public:
  /// Listens to the session from now on. The first product container calls it.
  static void Watch();

  /// At the end of each open. Whoever was here before and uses the newcomers is connected to them,
  /// in this order: links between documents, paths, instances, watches, views. Loads nothing.
  static void Welcome(const KIVListPtrKIVDocument& arrived);

  /// For a change of mode, which has connected the parts among these itself before its open ends:
  /// their components had a picture. An assembly that came with them has yet to be shown.
  static void NoteWelcomed(const std::vector<KIVIProduct_var>& references);
};
