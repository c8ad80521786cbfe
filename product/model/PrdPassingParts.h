#pragma once

#include <optional>
#include <vector>

#include "platform/document/KIVOpenScope.h"
#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// For a question about all components of some products, at all levels, as a bill of materials.
///
/// With the visualization cache on, most parts are only shown. While this object lives, the parts
/// below the products are loaded, and each component has its reference. Then these parts are
/// unloaded again. All this happens within one open, and only the end of an open tells the views
/// which parts have arrived. So they are not told of these parts, which a plant may show in a
/// million places. Parts that were loaded before stay.
///
/// A command that changes or points at the parts calls PrdLoadStructureOf instead (PrdPresence.h).
class PrdPassingParts {
 public:
  explicit PrdPassingParts(const KIVListValKIVBaseUnknown_var& products);
  ~PrdPassingParts();
  PrdPassingParts(const PrdPassingParts&) = delete;
  PrdPassingParts& operator=(const PrdPassingParts&) = delete;

 private:
  std::optional<KIVOpenScope> m_open;
  std::vector<KIVDocument_var> m_parts;
};
