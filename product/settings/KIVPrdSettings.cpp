/*
 * Turns stored numbers and texts into the answers that the rest of the module asks for, mostly
 * through PrdReadSetting, where the preset decides what an absent key means. The questions about
 * constraint, parameter and relation nodes take one of two ways: with
 * KIVPrdDevelFlags::OrderingTree they ask the order of the tree, otherwise an older option. What
 * no repository holds, such as the progress bar and the visualization object, lives in one session
 * state behind Held(). The cache mode decides whether a visualization object is made and which
 * work and representation modes are the default.
 */
#include "product/settings/KIVPrdSettings.h"

#include <utility>

#include "platform/command/KIVRecord.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVICafTreeSettingAtt.h"
#include "product/interfaces/KIVIManageProgressBar.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/PrdReadSetting.h"

namespace {

constexpr char kNodes[] = "NodeCustomize";
constexpr char kVisualization[] = "VisuCustomize";
constexpr char kInterop[] = "KIVTorvelYUFInterop";
// Serves twice: as the preset when no type is stored, and as the second try when no object can be
// made from the stored type.
constexpr char kDefaultVisuMode[] = "PrdLocalCacheSimpleProcess";

struct HeldWithSettings {
  unsigned char forceNoDefaultShapes = 0;
  KIVFrequentSetting graphOnly{kVisualization, "TreeGraphOnly", -1};
  KIVIManageProgressBar_var progressBar;
  KIVIPrdVisualizationMode_var visualizationMode;
};

HeldWithSettings& Held() { return KIVSessionState<HeldWithSettings>(); }

/// Most options are the position of a radio button, of which the first, 0, says yes.
bool IsChosen(const char* key) { return PrdReadSetting(kPrdSettingRepository, key, -1) == 0; }

// The by-value parameter is both input and output: GetActivationState leaves it alone for an
// unknown provider, so the caller's preset then decides. Hidden (0) and without a place (3) both
// answer no.
bool IsProviderShown(const char* provider, int presetState) {
  KIVPrdSettings::GetActivationState(provider, presetState);
  return presetState == 1;
}

}  // namespace

// Nodes of the tree

bool KIVPrdSettings::ConstraintsOption() {
  // Here 1 says yes and is also the preset, so an absent key shows the constraints, whereas
  // IsChosen takes 0 as yes and an absent key as no.
  return PrdReadSetting(kPrdSettingRepository, "TreeCst", 1) == 1;
}
bool KIVPrdSettings::ParametersOption() { return IsChosen("TreeParm"); }
bool KIVPrdSettings::RelationsOption() { return IsChosen("TreeRel"); }

unsigned char KIVPrdSettings::ConstraintsNode() {
  if (!KIVPrdDevelFlags::OrderingTree()) return ConstraintsOption();
  // The preset 1 shows the constraints even when their provider is unknown; the -1 of the
  // parameters and relations hides them in that case.
  return IsProviderShown("KIVAsmCstsProvider", 1);
}

unsigned char KIVPrdSettings::ParametersNode() {
  if (!KIVPrdDevelFlags::OrderingTree()) return ParametersOption();
  return IsProviderShown("KIVPrdParametersProvider", -1);
}

unsigned char KIVPrdSettings::RelationsNode() {
  if (!KIVPrdDevelFlags::OrderingTree()) return RelationsOption();
  return IsProviderShown("KIVPrdRelationsProvider", -1);
}

unsigned char KIVPrdSettings::ProductsNode() { return IsChosen("TreeProductsNode"); }
unsigned char KIVPrdSettings::LowLight() { return IsChosen("TreeLowLight"); }

unsigned char KIVPrdSettings::AutomaticExpand() {
  KIVICafTreeSettingAtt_var tree;
  unsigned char on = 0;
  // The chain stops at the first failure, so `tree` is used only after it was obtained, and a
  // failure answers no.
  return SUCCEEDED(GetKIVCafTreeSettingCtrl(IID_KIVICafTreeSettingAtt, tree.OutVoid())) &&
         SUCCEEDED(tree->GetAutomaticExpand(on)) && on;
}

// Texts of the nodes

unsigned char KIVPrdSettings::DefaultDisplay() {
  return PrdReadSetting(kNodes, "defaultFormat", 1) != 0;
}
unsigned char KIVPrdSettings::Get_InstRefLoadDisplay() {
  return PrdReadSetting(kNodes, "InstRefLoadDisplay", 1) != 0;
}
unsigned char KIVPrdSettings::Get_InstRefUnloadDisplay() {
  return PrdReadSetting(kNodes, "InstRefUnloadDisplay", 1) != 0;
}
unsigned char KIVPrdSettings::Get_PrdRefDisplay() {
  return PrdReadSetting(kNodes, "PrdRefDisplay", 1) != 0;
}

void KIVPrdSettings::GetCustomizedFormat(KIVUnicodeString& format) {
  format = PrdReadSetting(kNodes, "editorFormat", "");
}
void KIVPrdSettings::Get_InstRefLoadFormat(KIVUnicodeString& format) {
  // The caller's string first takes the general text, which then is the preset for the specific
  // key. With "#PN#" under "editorFormat" and no "InstRefLoadFormat", the result is "#PN#".
  GetCustomizedFormat(format);
  format = PrdReadSetting(kNodes, "InstRefLoadFormat", format);
}
void KIVPrdSettings::Get_InstRefUnloadFormat(KIVUnicodeString& format) {
  format = PrdReadSetting(kNodes, "InstRefUnloadFormat", "");
}
void KIVPrdSettings::Get_PrdRefFormat(KIVUnicodeString& format) {
  format = PrdReadSetting(kNodes, "PrdRefFormat", "");
}

// Editing and data management

unsigned char KIVPrdSettings::ModelInBOM() { return IsChosen("TreeModelInBOM"); }
unsigned char KIVPrdSettings::UnsetInstDesc() { return IsChosen("TreeInstDesc"); }
unsigned char KIVPrdSettings::PersistencyMode() { return IsChosen("PersistencyMode"); }
int KIVPrdSettings::ReframeMode() {
  return PrdReadSetting(kPrdSettingRepository, "ReframeMode", -1);
}

unsigned char KIVPrdSettings::ManualInput(int mode) {
  if (mode != 0 && mode != 1) return 0;
  // The mode changes only the preset, so a stored value outranks it: in mode 1 during a recording,
  // an absent "IdentType" gives 1 and yes, a stored 0 gives no.
  const int preset = mode == 1 && KIVRecord::GetMain();
  return PrdReadSetting(kPrdSettingRepository, "IdentType", preset) > 0;
}

unsigned char KIVPrdSettings::PersistencySettingsWarningDisplay() {
  return PrdReadSetting(kInterop, "WarningDisplay", -1) == 1;
}
unsigned char KIVPrdSettings::StructureExposed() {
  return PrdReadSetting(kInterop, "StructExp", -1) == 1;
}

// Loading and visualization

unsigned char KIVPrdSettings::NoDefaultShapesOnOpen() {
  // The forced flag comes first and overrules the option, in which 0 says yes and the preset -1
  // says no.
  return Held().forceNoDefaultShapes || Held().graphOnly.Read() == 0;
}
void KIVPrdSettings::ForceNoDefaultShapesOnOpen(unsigned char on) {
  Held().forceNoDefaultShapes = on;
}
unsigned char KIVPrdSettings::GetForceNoDefaultShapesOnOpen() {
  return Held().forceNoDefaultShapes;
}

int KIVPrdSettings::IsCacheOn() {
  KIVCacheSetting* const cache = KIVCacheSetting::CreateCacheSetting();
  return cache ? cache->GetActivationMode() : -1;
}

void KIVPrdSettings::GetVisuModeType(KIVUnicodeString& lateType) {
  lateType = PrdReadSetting(kVisualization, "VisuModeType", kDefaultVisuMode);
}

KIVIPrdVisualizationMode_var KIVPrdSettings::GetVisualizationMode() {
  // This must be a reference into the session state; with a copy, each call would make a new
  // object. Once made, the object stays, even if the cache is turned off or another type is
  // stored.
  KIVIPrdVisualizationMode_var& mode = Held().visualizationMode;
  if (!mode && IsCacheOn()) {
    KIVUnicodeString lateType;
    GetVisuModeType(lateType);
    mode = KIVNew<KIVObject>(lateType.ConvertToChar());
    // When this fails too, the handle stays empty and the next call tries again.
    if (!mode) mode = KIVNew<KIVObject>(kDefaultVisuMode);
  }
  return mode;
}

KIVIManageProgressBar_var KIVPrdSettings::GetProgressBar() { return Held().progressBar; }

void KIVPrdSettings::SetProgressBar(KIVIManageProgressBar_var& bar) {
  // The exchange empties the caller's handle in the same step. An empty handle passed in clears
  // the bar held so far.
  Held().progressBar = std::exchange(bar, nullptr);
}

workMode KIVIProductContext_defaultWorkMode() {
  return KIVPrdSettings::IsCacheOn() ? WM_VISUALIZATION : WM_DESIGN;
}

repMode KIVIPrdRepresentation_dftRepMode() {
  // Derived from the work mode instead of the cache, so that the two defaults cannot disagree.
  return KIVIProductContext_defaultWorkMode() == WM_DESIGN ? RM_DESIGN : RM_VISUALIZATION;
}
