#pragma once

#include <optional>
#include <vector>

#include "platform/document/KIVOpenScope.h"
#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// For a question about all components of some products, at all levels, as a bill of materials.
///
/// With the visualization cache on, most parts are only shown. While this lives, those of the
/// products are loaded, and each component has its reference. Then they leave again. They come and
/// go within one open, so they never arrive: no place where they are shown hears of them, and a
/// plant may have a million. What the user has open stays.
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
