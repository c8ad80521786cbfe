// Activation through the parameter, with what depends on the component; the modes that it asks for.

#include <gtest/gtest.h>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/feature/KIVIStructureAnalyse.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmProvider.h"
#include "platform/representation/KIVCacheSetting.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/testing/TestAssembly.h"

/// A component that, like a real one, knows what depends on it only while it is active.
class TestDependedOn final : public KIVIPrdGhost, public KIVIStructureAnalyse {
  KIV_CLASS(TestDependedOn)

 public:
  // The comma stores the state first and then yields S_OK.
  HRESULT Deactivate() override { return m_isActive = false, S_OK; }
  HRESULT Activate() override { return m_isActive = true, S_OK; }
  unsigned char IsActiveInStructure() override { return m_isActive; }
  unsigned char IsActive() override { return m_isActive; }
  HRESULT ListChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_FAIL;
  }
  HRESULT ListAllChildren(unsigned char, const char*, KIVListValKIVBaseUnknown_var*&) override {
    return E_FAIL;
  }

  void Reserved0() override {}
  void Reserved1() override {}
  // The list is made only while the component is active; otherwise the caller's pointer stays as
  // it was. Whoever deactivates the component with its dependents therefore has to ask for them
  // first, and whoever activates it has to ask afterwards. The new list is not remembered here.
  void ListDependents(const char*, KIVListValKIVBaseUnknown_var*& list) override {
    if (m_isActive) list = new KIVListValKIVBaseUnknown_var{dependent};
  }
  void ListDependents2(const char*, KIVListValKIVBaseUnknown_var*&) override {}

  KIVIPrdGhost_var dependent;

 private:
  bool m_isActive = true;
};
KIV_DEFINE_CLASS(TestDependedOn, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdGhost, TestDependedOn)
KIV_TIE(KIVIStructureAnalyse, TestDependedOn)

namespace {

class ActivationParameter : public testing::Test {
 protected:
  // Makes Pump.1 below the root and Bolt.1 below that. The application is declared before the
  // line, so it exists first and goes last.
  ActivationParameter() { line.Add(line.Add(line.Root(), "Pump"), "Bolt"); }

  // The parameter is fetched outside the transaction and only its value is set inside, so one Undo
  // takes back one call of Edit.
  void Edit(const char* path, int isActive) {
    KIVICkeParm_var parameter;
    Must(KIVPrdGhostServices::GetComponentActivationParm(line.Find(path), parameter));
    application.Do([&] { Must(parameter->Valuate(isActive)); });
  }

  // Asks for the state within the structure, so a component whose father is inactive counts as
  // inactive too.
  bool IsActive(const char* path) {
    return KIVIPrdGhost_var(line.Find(path))->IsActiveInStructure();
  }

  TestApplication application;
  TestAssembly line{"Line"};
};

// The pump is switched and the bolt below it is asked, which shows that the state reaches the
// whole branch, also through Undo and Redo.
TEST_F(ActivationParameter, SwitchesTheComponentInOneStepOfUndo) {
  ASSERT_TRUE(IsActive("Pump.1/Bolt.1"));
  Edit("Pump.1", 0);
  EXPECT_FALSE(IsActive("Pump.1/Bolt.1"));
  line.Undo();
  EXPECT_TRUE(IsActive("Pump.1/Bolt.1"));
  line.Redo();
  EXPECT_FALSE(IsActive("Pump.1/Bolt.1"));
  Edit("Pump.1", 1);
  EXPECT_TRUE(IsActive("Pump.1/Bolt.1"));
}

TEST_F(ActivationParameter, SwitchesADeepComponentWhereverItsFatherIsPlaced) {
  // A second instance of the same pump. Both share one reference product and thus one Bolt.1, so
  // an edit by the path through Pump.1 must show through Pump.2 as well.
  line.Add(line.Root(), line.Find("Pump.1"));
  for (const int isActive : {0, 1}) {
    Edit("Pump.1/Bolt.1", isActive);
    EXPECT_EQ(IsActive("Pump.1/Bolt.1"), isActive);
    EXPECT_EQ(IsActive("Pump.2/Bolt.1"), isActive);
  }
}

TEST_F(ActivationParameter, IsUndoneAlsoWhenNobodyHadAskedForTheState) {
  const TemporaryFolder folder;
  line.Add(line.Root(), "Valve");
  line.Reopen(folder);
  // The state must not be queried between the reopening and the edits, as this test is about a
  // state that nobody has asked for. The pump is active already and is set to 1 all the same,
  // which gives the second Undo a step to take back.
  Edit("Pump.1", 1);
  Edit("Valve.1", 0);
  // An inactive component is not counted: of Pump.1 and Valve.1 only the pump is left until the
  // edits are undone.
  EXPECT_EQ(line.Root()->GetChildrenCount(), 1);
  line.Undo();
  line.Undo();
  EXPECT_EQ(line.Root()->GetChildrenCount(), 2);
}

TEST_F(ActivationParameter, IsWatchedUntilTheCallbackGoesAndAgainAfterTheUndoOfARemoval) {
  // The component is removed in two ways, by the assembly's command and directly as an object.
  // Each round ends with an Undo that makes the pump active again, as the next round needs it.
  for (const bool isByCommand : {true, false}) {
    application.Do([&] {
      const KIVIProduct_var pump = line.Find("Pump.1");
      isByCommand ? line.Remove(pump) : KIVISpecObject_var(pump)->remove(0);
    });
    line.Undo();
    ASSERT_TRUE(IsActive("Pump.1"));
    Edit("Pump.1", 0);
    EXPECT_FALSE(IsActive("Pump.1"));
    line.Undo();
  }

  // Without its callback the parameter still takes the value, but the component no longer follows
  // and stays active.
  KIVPrdGhostCBManager::RemoveGhostCB(line.Find("Pump.1"));
  Edit("Pump.1", 0);
  EXPECT_TRUE(IsActive("Pump.1"));
}

TEST_F(ActivationParameter, IsListedOnceItHasBeenSet) {
  const KIVIParmProvider_var provider = PrdNewGhostParmProvider();
  const KIVIProduct_var bolt = line.Find("Pump.1/Bolt.1");
  KIVListValKIVBaseUnknown_var parameters;
  // Before the state has been set there is no parameter to list, and the provider answers with a
  // failure and not with an empty list.
  EXPECT_EQ(provider->GetDirectChildren("KIVICkeParm", &parameters, bolt), E_FAIL);

  Must(KIVIPrdGhost_var(bolt)->Deactivate());
  Must(provider->GetDirectChildren("KIVICkeParm", &parameters, bolt));
  // The list counts from 1. Setting the value through the listed parameter must reach the
  // component, which proves that it is the real one.
  Must(KIVICkeParm_var(parameters[1])->Valuate(1));
  EXPECT_TRUE(IsActive("Pump.1/Bolt.1"));
}

TEST_F(ActivationParameter, TakesTheDependentsAlongWhenAsked) {
  const auto component = KIVNew<TestDependedOn>();
  component->dependent = line.Find("Pump.1");
  // The steps build on each other. The component goes off and on alone while Pump.1 stays active;
  // then it goes off and on again and takes Pump.1 along both times.
  const struct {
    bool deactivate, withDependents, isDependentActive;
  } steps[] = {{true, false, true}, {false, false, true}, {true, true, false}, {false, true, true}};
  for (const auto& step : steps) {
    Must(KIVPrdGhostServices::ChangeComponentActivation(component, step.deactivate,
                                                        step.withDependents));
    EXPECT_EQ(component->IsActive(), !step.deactivate);
    EXPECT_EQ(IsActive("Pump.1"), step.isDependentActive);
  }
}

TEST_F(ActivationParameter, UsedByARelationHasTheNextLoadActivateTheDependentsOnce) {
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  const TestPart part("Nut");
  // Two instances of one part, both activated below. The relation on the parameter of the first is
  // the only difference between them.
  KIVIProduct_var driven = line.Add(line.Root(), part), plain = line.Add(line.Root(), part);
  KIVICkeParm_var parameter;
  Must(KIVPrdGhostServices::GetComponentActivationParm(driven, parameter));
  ASSERT_TRUE(KIVICkeParmFactory_var(line.Container())->CreateRelation("Rule", {parameter}));
  Edit("Nut.1", 1);
  Edit("Nut.2", 1);

  // In kPrdProdMode the check finds nothing to do. Only the load in kPrdEditMode counts, and only
  // for the driven instance: it answers 1 once and 0 when asked again, so the order of these
  // checks matters.
  Must(KIVILoadMode_var(part.Document())->SetLoadMode(kPrdProdMode));
  EXPECT_EQ(KIVPrdGhostServices::CheckContextAfterLoad(driven), 0);
  Must(KIVILoadMode_var(part.Document())->SetLoadMode(kPrdEditMode));
  EXPECT_EQ(KIVPrdGhostServices::CheckContextAfterLoad(plain), 0);
  EXPECT_EQ(KIVPrdGhostServices::CheckContextAfterLoad(driven), 1);
  EXPECT_EQ(KIVPrdGhostServices::CheckContextAfterLoad(driven), 0);
  EXPECT_EQ(KIVPrdGhostServices::DoGetContextAfterActRun(), S_FALSE);
}

TEST(WorkModes, TheLowerOfTwo) {
  // Each row holds two modes and the expected result. Among the named modes, EditMode is the
  // highest, followed by BRepMode, ProdMode and VisuMode. BRepMode with ProdMode gives ProdMode,
  // for example, and ProdMode with VisuMode gives VisuMode.
  const char* const cases[][3] = {
      {"", "EditMode", "EditMode"},         {"EditMode", "", ""},
      {"ProdMode", "", "ProdMode"},         {"BRepMode", "ProdMode", "ProdMode"},
      {"ProdMode", "BRepMode", "ProdMode"}, {"BRepMode", "EditMode", "BRepMode"},
      {"ProdMode", "VisuMode", "VisuMode"}, {"VisuMode", "EditMode", "VisuMode"}};
  for (const auto& [first, second, lower] : cases) {
    EXPECT_EQ(KIVPrdWorkModeServices::MinimumWorkMode(first, second), lower) << first << second;
  }
}

TEST(WorkModes, TheLowestOfAStructureCountsWhileTheCacheIsOn) {
  const TestAssembly line("Line");
  const TestPart bolt("Bolt"), nut("Nut");
  const auto lowest = [&] {
    KIVUnicodeString mode;
    return SUCCEEDED(KIVPrdWorkModeServices::MinimalWorkMode(mode, line.Root())) ? mode : "none";
  };
  const auto isAbove = [&](const char* mode) {
    // Starts with a value that is neither answer. If the call did not write to it, it would read
    // as true and the checks for false would fail.
    unsigned char above = 2;
    Must(KIVPrdWorkModeServices::IsMinimalWorkModeStrictlyGreaterThan(line.Root(), mode, above));
    return above != 0;
  };
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
  // A structure without parts has no lowest mode, and the query fails.
  EXPECT_EQ(lowest(), "none");

  line.Add(line.Root(), bolt);
  // The nut lies one level deeper than the bolt, so finding its mode takes a walk through the
  // whole structure.
  line.Add(line.Add(line.Root(), "Pump"), nut);
  Must(KIVILoadMode_var(nut.Document())->SetLoadMode(kPrdProdMode));
  EXPECT_EQ(lowest(), kPrdProdMode);
  EXPECT_TRUE(isAbove(kPrdVisuMode));
  EXPECT_FALSE(isAbove(kPrdProdMode));

  // With the cache off, the answer is kPrdEditMode although the nut's load mode is still the one
  // set above.
  KIVCacheSetting::CreateCacheSetting()->SetActivationMode(0);
  EXPECT_EQ(lowest(), kPrdEditMode);
  EXPECT_TRUE(isAbove(kPrdBRepMode));
  EXPECT_FALSE(isAbove(kPrdEditMode));
}

}  // namespace
