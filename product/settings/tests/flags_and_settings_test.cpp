/*
 * Checks the development flags, the record level, the user's options and the order of the tree
 * through their public functions. Each test sets up its input in the ways a user or a session
 * would: by stored settings, environment variables, or a KIVRecord that captures or replays. Where
 * a value is held for the session, KIVResetSession starts a new one so that the change can be
 * seen. The tests of the tree order register their own provider classes, write a choice with
 * Choose and read the result with PresentOrder.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "platform/command/KIVRecord.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVICafTreeSettingAtt.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVPrdVersioningServices.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/settings/PrdReadSetting.h"

namespace {

using Flags = KIVPrdDevelFlags;
using Settings = KIVPrdSettings;
using testing::ElementsAre;
using testing::Pair;

// The type of `value` decides which type is stored, so it must be the one that the setting is read
// with: int for the options, KIVUnicodeString for the formats. A failed ASSERT leaves only this
// helper; the test itself goes on.
template <class Value>
void Store(const char* repository, const char* key, const Value& value) {
  ASSERT_EQ(KIVSettingRepository::GetRepository(repository)->StoreSetting(key, &value), 1);
}

TEST(KIVPrdDevelFlags, FollowTheirVariableAsTheSessionFirstSawIt) {
  // The rows also pin down how values are compared. "yes" does not do for "YES", nor "GKR " with a
  // blank for "GKR", while an empty PRD_BACKGROUND counts as defined. CHECK_EXTERNAL_REF switches
  // on RattrapNullUpdateStamp but not UpdatePositionTS. Improvement 7 is on until its variable is
  // defined, and 9 stays off even then.
  const struct {
    unsigned char (*flag)();
    const char *variable, *value;
    bool byDefault, whenDefined;
  } cases[] = {
      {Flags::Background, "PRD_BACKGROUND", "", false, true},
      {Flags::OrderingTree, "OrderingTree", "0", true, false},
      {Flags::DisableMultiCtx, "DisableMultiCtx", "YES", true, true},
      {Flags::DisableMultiCtx, "DisableMultiCtx", "yes", true, false},
      {Flags::NoInitInvLinksOnConnections, "NoInitInvLinksOnConnections", "YESS", true, false},
      {Flags::MultiActivation, "PRD_ACTIVATION_MODE", "GKR", false, true},
      {Flags::MultiActivation, "PRD_ACTIVATION_MODE", "GKR ", false, false},
      {Flags::RattrapNullUpdateStamp, "UpdatePositionTS", "1", false, true},
      {Flags::RattrapNullUpdateStamp, "CHECK_EXTERNAL_REF", "1", false, true},
      {Flags::UpdatePositionTS, "CHECK_EXTERNAL_REF", "1", false, false},
      {Flags::SynchronizeCtorInProduct, "ATT_14EnhancedForQuardine", "1", false, true},
      {[] { return Flags::PerformancesImprovment(1); }, "PRD_PERFOS_1", "1", false, true},
      {[] { return Flags::PerformancesImprovment(7); }, "PRD_PERFOS_7", "1", true, false},
      {[] { return Flags::PerformancesImprovment(8); }, "PRD_PERFOS_8", "1", false, true},
      {[] { return Flags::PerformancesImprovment(9); }, "PRD_PERFOS_9", "1", false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string(c.variable) + "=" + c.value);
    // Each row needs its own session, since several rows ask the same flag and would otherwise see
    // the value held from the row before.
    KIVResetSession();
    EXPECT_EQ(c.flag(), c.byDefault);
    const ScopedEnv defined(c.variable, c.value);
    // The variable is defined by now, but the session has already read the flag, so the default
    // must still come.
    EXPECT_EQ(c.flag(), c.byDefault);
    KIVResetSession();
    // Only the new session sees the variable, which `defined` keeps set until the end of this
    // pass.
    EXPECT_EQ(c.flag(), c.whenDefined);
  }
}

TEST(KIVPrdDevelFlags, OneIsReadAtEachCallAndOneFromTheSettings) {
  EXPECT_FALSE(Flags::ProductRenameImpactBatchMode());
  const ScopedEnv defined("ProductRenameImpactBatchMode", "1");
  // No new session is started in between, which shows that this flag is read at each call.
  EXPECT_TRUE(Flags::ProductRenameImpactBatchMode());

  Store("RZ8", "RZ8IntegrationMode", -1);  // undecided, so read again next time
  EXPECT_FALSE(Flags::EnableWX4_PS());
  Store("RZ8", "RZ8IntegrationMode", 1);
  EXPECT_TRUE(Flags::EnableWX4_PS());
  Store("RZ8", "RZ8IntegrationMode", 0);
  // The 1 read before was a decision and is held, so the 0 stored afterwards has no effect.
  EXPECT_TRUE(Flags::EnableWX4_PS());
}

TEST(KIVPrdDevelFlags, VariablesOverruleAReplayInChoosingTheDocumentChooser) {
  // The record lives until the lambda returns, so the flag is asked while the replay is running,
  // and the replay is over before the next call.
  const auto inNewSession = [](bool replay) {
    KIVResetSession();
    const auto record = replay ? std::make_unique<KIVRecord>(1) : nullptr;
    return Flags::PS_DocChooserInInsertExisting();
  };
  EXPECT_EQ(inNewSession(false), 2);
  EXPECT_EQ(inNewSession(true), 0);
  const ScopedEnv forced("PS_DocChooser_In_Insert_Existing_FromODT", "1");
  // The variables add up, as each ScopedEnv lasts to the end of the test. Here the forced chooser
  // turns the 0 of a replay into 2; below, NewImportPanel gives 1 although the first variable is
  // still set.
  EXPECT_EQ(inNewSession(true), 2);
  const ScopedEnv newPanel("NewImportPanel", "1");
  EXPECT_EQ(inNewSession(true), 1);
}

TEST(KIVPrdVersioningServices, AReplayHasTheLevelOfItsCapture) {
  // Without a record the answer is no, even for level 0.
  EXPECT_FALSE(KIVPrdVersioningServices::IsRecordGE(0));
  int level = 0;
  {
    KIVResetSession();
    const KIVRecord capture(0);
    EXPECT_TRUE(KIVPrdVersioningServices::IsRecordGE(1));
    // Together with the line above, this fixes the level of a new capture at 1. That level is kept
    // in `level` for the replay below.
    EXPECT_FALSE(KIVPrdVersioningServices::IsRecordGE(2));
    ASSERT_EQ(capture.GetSoftwareRecordLevel("PSRecordLevel", level), S_OK);
  }
  // A replay without a stored level stands for a capture that had none, so it must not reach level
  // 1. With the level of the capture it does.
  for (const bool hasLevel : {false, true}) {
    KIVResetSession();
    KIVRecord replay(1);
    if (hasLevel) (void)replay.SetSoftwareRecordLevel("PSRecordLevel", level);
    EXPECT_EQ(KIVPrdVersioningServices::IsRecordGE(1), hasLevel);
  }
}

TEST(KIVPrdSettings, FollowTheirRepositoryAtEachCall) {
  // Defining the variable turns the flag off, so that the three node questions below read the
  // older options and not the order of the tree.
  const ScopedEnv olderOptions("OrderingTree", "1");
  const struct {
    unsigned char (*read)();
    const char *repository, *key;
    bool byDefault;
    // The stored number that says yes: 0 for the radio buttons, 1 for the others. The opposite is
    // therefore 1 - on.
    int on;
  } cases[] = {
      {Settings::ConstraintsNode, kPrdSettingRepository, "TreeCst", true, 1},
      {Settings::ParametersNode, kPrdSettingRepository, "TreeParm", false, 0},
      {Settings::RelationsNode, kPrdSettingRepository, "TreeRel", false, 0},
      {Settings::LowLight, kPrdSettingRepository, "TreeLowLight", false, 0},
      {Settings::ModelInBOM, kPrdSettingRepository, "TreeModelInBOM", false, 0},
      {Settings::ProductsNode, kPrdSettingRepository, "TreeProductsNode", false, 0},
      {Settings::UnsetInstDesc, kPrdSettingRepository, "TreeInstDesc", false, 0},
      {Settings::PersistencyMode, kPrdSettingRepository, "PersistencyMode", false, 0},
      {Settings::DefaultDisplay, "NodeCustomize", "defaultFormat", true, 1},
      {Settings::Get_InstRefLoadDisplay, "NodeCustomize", "InstRefLoadDisplay", true, 1},
      {Settings::Get_InstRefUnloadDisplay, "NodeCustomize", "InstRefUnloadDisplay", true, 1},
      {Settings::Get_PrdRefDisplay, "NodeCustomize", "PrdRefDisplay", true, 1},
      {Settings::NoDefaultShapesOnOpen, "VisuCustomize", "TreeGraphOnly", false, 0},
      {Settings::PersistencySettingsWarningDisplay, "KIVTorvelYUFInterop", "WarningDisplay", false,
       1},
      {Settings::StructureExposed, "KIVTorvelYUFInterop", "StructExp", false, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.key);
    // Has to come before the first Store, while the key is still absent.
    EXPECT_EQ(c.read(), c.byDefault);
    Store(c.repository, c.key, c.on);
    EXPECT_TRUE(c.read());
    Store(c.repository, c.key, 1 - c.on);
    EXPECT_FALSE(c.read());
  }
  // The loop left "TreeGraphOnly" at 1, which says no, so the yes expected here can come only from
  // the forced flag.
  Settings::ForceNoDefaultShapesOnOpen(1);
  EXPECT_TRUE(Settings::NoDefaultShapesOnOpen());

  EXPECT_FALSE(Settings::AutomaticExpand());
  KIVICafTreeSettingAtt_var tree;
  ASSERT_EQ(GetKIVCafTreeSettingCtrl(IID_KIVICafTreeSettingAtt, tree.OutVoid()), S_OK);
  ASSERT_EQ(tree->SetAutomaticExpand(1), S_OK);
  EXPECT_TRUE(Settings::AutomaticExpand());
}

TEST(KIVPrdSettings, OnlyLoadedInstancesFallBackOnTheGeneralNodeFormat) {
  // The old content shows that an absent format empties the caller's string and does not leave it
  // as it was.
  KIVUnicodeString loaded, unloaded = "stale";
  Store("NodeCustomize", "editorFormat", KIVUnicodeString("#PN#"));
  Settings::Get_InstRefLoadFormat(loaded);
  Settings::Get_InstRefUnloadFormat(unloaded);
  EXPECT_EQ(loaded, "#PN#");
  EXPECT_EQ(unloaded, "");
  Store("NodeCustomize", "InstRefLoadFormat", KIVUnicodeString("#IN#"));
  Settings::Get_InstRefLoadFormat(loaded);
  // The general "#PN#" is still stored, so this shows that the specific format goes first.
  EXPECT_EQ(loaded, "#IN#");
}

TEST(KIVPrdSettings, AReplayTakesAnAbsentManualInputAsYes) {
  // Asks modes 0, 1 and 2 together, so that each expectation shows which modes a change affects.
  const auto byMode = [] {
    return std::vector<int>{Settings::ManualInput(0), Settings::ManualInput(1),
                            Settings::ManualInput(2)};
  };
  EXPECT_THAT(byMode(), ElementsAre(0, 0, 0));
  const KIVRecord replay(1);
  EXPECT_THAT(byMode(), ElementsAre(0, 1, 0));
  Store(kPrdSettingRepository, "IdentType", 0);
  // During the same replay a stored 0 overrules the yes that mode 1 gives for an absent option.
  EXPECT_THAT(byMode(), ElementsAre(0, 0, 0));
  Store(kPrdSettingRepository, "IdentType", 1);
  // Mode 2 stays at no, as it never reads the option.
  EXPECT_THAT(byMode(), ElementsAre(1, 1, 0));
}

TEST(KIVPrdSettings, TheDefaultModesFollowTheCache) {
  EXPECT_EQ(KIVIProductContext_defaultWorkMode(), WM_DESIGN);
  EXPECT_EQ(KIVIPrdRepresentation_dftRepMode(), RM_DESIGN);
  // With the cache off no object is made, and the handle comes back empty.
  EXPECT_FALSE(Settings::GetVisualizationMode());
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  EXPECT_EQ(KIVIProductContext_defaultWorkMode(), WM_VISUALIZATION);
  EXPECT_EQ(KIVIPrdRepresentation_dftRepMode(), RM_VISUALIZATION);
}

// The order of the tree

#define PROVIDERS                                                                  \
  "KIVProductsNodeProvider", "KIVPrdRepsNavigProvider", "KIVPrdMaterialProvider",  \
      "KIVPrdParametersProvider", "KIVPrdRelationsProvider", "KIVAsmCstsProvider", \
      "KIVGOWNavigateProvider", "KIVPrdPublicProvider", "AnApplicationProvider"

/// Registers a provider class for each name in PROVIDERS, so that the order does not depend on the
/// providers of the module.
class StandInProvider final : public KIVINavigateProvider {
  KIV_CLASS(StandInProvider)

 public:
  HRESULT GetChildren(KIVBaseUnknown*, KIVListPtrKIVBaseUnknown**) override { return E_FAIL; }
};
// PROVIDERS expands to nine class names, two more than the seven needed before an order is built.
// The tie below lets them be found as classes that support KIVINavigateProvider.
KIV_DEFINE_CLASS(StandInProvider, KIVBaseUnknown, KIVCodeExtension, PROVIDERS)
KIV_TIE(KIVINavigateProvider, StandInProvider)

using Order = std::vector<std::pair<std::string, int>>;

Order PresentOrder() {
  KIVListValKIVString names;
  KIVRawCollint states;
  Settings::GetCustomizedOrder(names, states);
  // Filters out other providers that the program may have registered. "Uninstalled" is let through
  // on purpose, so that a test fails if the order keeps it.
  const std::set<std::string> known{PROVIDERS, "Uninstalled"};
  Order order;
  for (int i = 1; i <= names.Size(); ++i) {
    if (known.contains(names[i])) order.emplace_back(names[i], states[i]);
  }
  return order;
}

// `promisedCount` is separate from the number of entries, so that a test can store a count that
// does not match the arrays. An order already built does not change until ChangeOrder(1).
void Choose(const Order& order, int promisedCount) {
  std::vector<KIVUnicodeString> names;
  std::vector<int> states;
  for (const auto& [name, state] : order) {
    names.push_back(name);
    states.push_back(state);
  }
  KIVSettingRepository* const settings = KIVSettingRepository::GetRepository("TreeCustomize");
  settings->StoreSetting("sizeeditorMultiList", &promisedCount);
  settings->StoreSetting("editorMultiList", names.data(), std::ssize(names));
  settings->StoreSetting("editorMultiListActivation", states.data(), std::ssize(states));
}

TEST(TreeOrder, TheDefaultTakesOverTheOlderOptionsAndIsStored) {
  Store(kPrdSettingRepository, "TreeParm", 0);
  // An order with fewer than seven entries has no effect.
  Choose({{"KIVGOWNavigateProvider", 0}, {"KIVPrdMaterialProvider", 0}}, 8);
  const Order order = PresentOrder();
  // Parameters are shown because "TreeParm" is 0, relations hidden because "TreeRel" is absent,
  // and constraints shown because an absent "TreeCst" says yes. AnApplicationProvider has no
  // display name, so it keeps state 3 and stands behind KIVPrdPublicProvider.
  EXPECT_THAT(order,
              ElementsAre(Pair("KIVProductsNodeProvider", 2), Pair("KIVPrdRepsNavigProvider", 2),
                          Pair("KIVPrdMaterialProvider", 1), Pair("KIVPrdParametersProvider", 1),
                          Pair("KIVPrdRelationsProvider", 0), Pair("KIVAsmCstsProvider", 1),
                          Pair("KIVPrdPublicProvider", 2), Pair("AnApplicationProvider", 3),
                          Pair("KIVGOWNavigateProvider", 1)));
  EXPECT_TRUE(Settings::ParametersNode());
  EXPECT_FALSE(Settings::RelationsNode());

  Store(kPrdSettingRepository, "TreeParm", 1);
  Settings::ChangeOrder(1);
  // The option now says no, but the first build stored its order, and the rebuild takes that as
  // the user's choice.
  EXPECT_EQ(PresentOrder(), order);
}

TEST(TreeOrder, TheUsersChoiceLosesWhatIsGoneAndTakesInNewcomers) {
  // The order must be built before Choose, or the next question would build it from the new choice
  // and the comparison below would show nothing.
  const Order before = PresentOrder();
  Choose({{"KIVGOWNavigateProvider", 1},
          {"Uninstalled", 1},
          {"AnApplicationProvider", 3},
          {"KIVAsmCstsProvider", 0},
          {"KIVPrdRelationsProvider", 1},
          {"KIVAsmCstsProvider", 1},
          {"KIVPrdParametersProvider", 0},
          {"KIVPrdRepsNavigProvider", 2},
          {"KIVProductsNodeProvider", 2}},
         2'000'000'000);
  EXPECT_EQ(PresentOrder(), before);

  Settings::ChangeOrder(1);
  // Of the nine entries, "Uninstalled" and the second KIVAsmCstsProvider drop out, leaving seven.
  // The last one with state 3 is at position 2, so the two newcomers, material and public, go to
  // positions 3 and 4.
  EXPECT_THAT(PresentOrder(),
              ElementsAre(Pair("KIVGOWNavigateProvider", 1), Pair("AnApplicationProvider", 3),
                          Pair("KIVPrdMaterialProvider", 3), Pair("KIVPrdPublicProvider", 3),
                          Pair("KIVAsmCstsProvider", 0), Pair("KIVPrdRelationsProvider", 1),
                          Pair("KIVPrdParametersProvider", 0), Pair("KIVPrdRepsNavigProvider", 2),
                          Pair("KIVProductsNodeProvider", 2)));
  EXPECT_FALSE(Settings::OrderHasChanged());
  // The first entry of KIVAsmCstsProvider, with state 0, has won over the second with state 1.
  EXPECT_FALSE(Settings::ConstraintsNode());
  int state = 42;
  Settings::GetActivationState("Uninstalled", state);
  // An unknown provider leaves the caller's value alone; 42 is no state, so any write would show.
  EXPECT_EQ(state, 42);
}

}  // namespace
