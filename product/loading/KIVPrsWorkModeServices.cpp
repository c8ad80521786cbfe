/*
 * Converts between the mode names that the model services use and the numbers of WorkMode, through
 * the positions in one table.
 */
#include "product/loading/KIVPrsWorkModeServices.h"

#include <iterator>

#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdNewWorkModeServices.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// The names of the modes, by their numbers.
constexpr const char* kModeNames[] = {kPrdVisuMode, kPrdProdMode, kPrdBRepMode, kPrdEditMode};
constexpr int kModeCount = std::size(kModeNames);

}  // namespace

HRESULT KIVPrsWorkModeServices::GetWorkMode(const KIVIProduct_var& product, WorkMode& mode) {
  // Stays the answer when the name matches no entry, so check the result before relying on it.
  mode = VisuMode;
  KIVIProduct_var asked = product;
  if (!asked) return E_FAIL;
  KIVUnicodeString name;
  const HRESULT result = KIVPrdWorkModeServices::CurrentWorkMode(name, asked);
  for (int number = 0; number < kModeCount; ++number) {
    if (name == kModeNames[number]) mode = static_cast<WorkMode>(number);
  }
  return result;
}

HRESULT KIVPrsWorkModeServices::SetWorkMode(const KIVIProduct_var& product, WorkMode mode) {
  // The mode indexes the table below: 3 is the last number accepted, and 4 equals kModeCount and
  // is refused.
  if (!product || mode < 0 || mode >= kModeCount) return E_FAIL;
  const HRESULT result =
      KIVPrdDevelFlags::IsMemoryControlEnabledForVOQSetWorkmode()
          ? KIVPrdNewWorkModeServices::ChangeWorkModeWithMemoryControl(kModeNames[mode], product)
          : KIVPrdWorkModeServices::ChangeWorkMode(kModeNames[mode], product);
  // Sent even when the change failed.
  KIVPrdDispatchCurrentEvent(nullptr, 0, nullptr);
  return result;
}
