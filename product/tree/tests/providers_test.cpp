// The registry of providers: which providers it keeps, in which other documents it registers them,
// and in which order they are asked.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVPrdProviderFunctorBase.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/TestAssembly.h"
#include "product/tree/PrdProviders.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

/// Records the class of each provider, and answers E_FAIL for "B".
struct Recorder final : KIVPrdProviderFunctorBase {
  using KIVPrdProviderFunctorBase::KIVPrdProviderFunctorBase;

  HRESULT operator()(KIVBaseUnknown* provider) override {
    classes.push_back(provider->IsA());
    return classes.back() == "B" ? E_FAIL : S_OK;
  }

  std::vector<std::string> classes;
};

// SetLateType gives each object its class name at run time, so IsA returns "A" or "B" and one C++
// type can stand for many provider classes.
struct Provider final : KIVBaseUnknown {
  explicit Provider(const char* type) { SetLateType(type); }
};

// The returned handle is one reference of its own. A test that drops it leaves the provider to the
// registry, which matters wherever reference counts are compared.
KIVBaseUnknown_var Register(const TestDocument& document, const char* type,
                            const IID& iid = IID_KIVICtxMenuProvider) {
  const KIVBaseUnknown_var provider = KIVNew<Provider>(type);
  Must(KIVIProviders_var(document.Document())->AddProvider(iid, provider));
  return provider;
}

// The result of the visit is dropped because Recorder answers E_FAIL as soon as a "B" is listed;
// only the recorded classes count here.
std::vector<std::string> Listed(const TestDocument& document,
                                const IID& iid = IID_KIVICtxMenuProvider) {
  Recorder recorder(iid);
  (void)KIVProvidersServices::ForEachProvider(KIVIProviders_var(document.Document()), recorder);
  return recorder.classes;
}

TEST(Providers, ReachEveryAssemblyAboveOneOfEachClass) {
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  // Registered before bolt has a parent, so "A" can reach line only through the two insertions
  // that follow, the upper one made first.
  const KIVBaseUnknown_var first = Register(bolt, "A");
  line.Add(line.Root(), pump);
  pump.Add(pump.Root(), bolt);
  Register(pump, "B");
  // A second "B" in the same document is accepted without an error but not kept: the count of 1 is
  // the temporary handle alone.
  EXPECT_EQ(Register(pump, "B")->GetReferenceCount(), 1u);
  EXPECT_THAT(Listed(line), ElementsAre("A", "B"));
  // Providers travel upwards only, so the "B" of pump doesn't show in bolt.
  EXPECT_THAT(Listed(bolt), ElementsAre("A"));
  EXPECT_THAT(Listed(line, IID_KIVITechnoObjProvider), IsEmpty());

  // The provider came from bolt but is withdrawn in pump, and line above must lose it as well.
  Must(KIVIProviders_var(pump.Document())->RemoveProvider(IID_KIVICtxMenuProvider, first));
  EXPECT_THAT(Listed(pump), ElementsAre("B"));
  EXPECT_THAT(Listed(line), ElementsAre("B"));

  line.Add(line.Root(), bolt);
  Register(bolt, "B");
  // The list belongs to the test, and AddPointedProviders fills it through the pointer. Pump and
  // bolt both registered a "B", yet two entries are expected.
  KIVListPtrKIVBaseUnknown gathered, *list = &gathered;
  Must(AddPointedProviders(IID_KIVICtxMenuProvider, line.Document(), &list));
  EXPECT_EQ(gathered.Size(), 2);

  CloseAllDocuments();
  EXPECT_EQ(first->GetReferenceCount(), 1u);
}

TEST(Providers, OfADocumentItselfStandBeforeThoseOfItsComponents) {
  const TestAssembly line("Line"), pump("Pump"), fan("Fan");
  line.Add(line.Root(), pump);
  line.Add(line.Root(), fan);
  // Returns the provider that is asked first, or null when there is none. The list counts from 1,
  // so all[1] is its first element.
  const auto asked = [&] {
    KIVListPtrKIVBaseUnknown* providers = nullptr;
    (void)KIVIProviders_var(line.Document())->ListProviders(IID_KIVICtxMenuProvider, providers);
    const KIVListPtrKIVBaseUnknown all = TakeList(providers);
    return all.IsEmpty() ? nullptr : all[1];
  };
  const auto takeBack = [](const TestDocument& document, const KIVBaseUnknown_var& provider) {
    Must(KIVIProviders_var(document.Document())->RemoveProvider(IID_KIVICtxMenuProvider, provider));
  };
  const KIVBaseUnknown_var ofPump = Register(pump, "A"), ofFan = Register(fan, "A");
  EXPECT_EQ(asked(), ofPump.Get());
  // Fan's "A" was hidden behind pump's of the same class and has to move up once that one goes.
  takeBack(pump, ofPump);
  EXPECT_EQ(asked(), ofFan.Get());
  const KIVBaseUnknown_var own = Register(line, "A");
  EXPECT_EQ(asked(), own.Get());
  takeBack(fan, ofFan);
  EXPECT_EQ(asked(), own.Get());

  // Pump offers an "A" again while line still has its own. Once line withdraws its own, pump's
  // must not take the place, unlike fan's above. The "B" has to go too, or asked() would return it
  // instead of null.
  Register(pump, "A");
  const KIVBaseUnknown_var another = Register(pump, "B");
  takeBack(line, own);
  takeBack(pump, another);
  EXPECT_EQ(asked(), nullptr) << "the assembly has taken that class back";
}

TEST(Providers, LeaveAnAssemblyWithTheLastComponentThatBringsThem) {
  TestApplication application;
  const TestAssembly plant("Plant"), line("Line"), pump("Pump");
  plant.Add(plant.Root(), line);
  // Two instances of one document: pump's provider must stay in line and plant until the second
  // instance is removed.
  const KIVIProduct_var first = line.Add(line.Root(), pump), second = line.Add(line.Root(), pump);
  const KIVBaseUnknown_var provider = Register(pump, "A");
  application.Do([&] { TestAssembly::Remove(first); });
  EXPECT_THAT(Listed(plant), ElementsAre("A"));
  application.Do([&] { TestAssembly::Remove(second); });
  EXPECT_THAT(Listed(line), IsEmpty());
  EXPECT_THAT(Listed(plant), IsEmpty());

  // Undo brings a pump back into line, and its provider must reappear two levels up, in plant.
  Must(line.Document()->Undo());
  EXPECT_THAT(Listed(plant), ElementsAre("A"));
  Must(line.Document()->Redo());
  // After Redo, pump is outside line again, so this withdrawal reaches only pump. A count of 1
  // then proves that line and plant kept no reference.
  Must(KIVIProviders_var(pump.Document())->RemoveProvider(IID_KIVICtxMenuProvider, provider));
  EXPECT_EQ(provider->GetReferenceCount(), 1u) << "nobody asks it any more";
}

TEST(Providers, OfAComponentThatIsUnloadedAreAskedNoMore) {
  const TestAssembly plant("Plant"), line("Line"), pump("Pump");
  const TestPart bolt("Bolt");
  plant.Add(plant.Root(), line);
  line.Add(line.Root(), pump);
  line.Add(line.Root(), bolt);
  Register(pump, "A");
  Register(bolt, "A");
  Register(bolt, "B");
  Must(KIVDocumentServices::Remove(pump.Document(), 1));
  // The "A" of pump is replaced by that of bolt, which may then stand after "B", so the order is
  // left open.
  EXPECT_THAT(Listed(plant), UnorderedElementsAre("A", "B")) << "the bolt has both";
  Must(KIVDocumentServices::Remove(bolt.Document(), 1));
  EXPECT_THAT(Listed(plant), IsEmpty());
}

TEST(Providers, AreAllVisitedWhateverOneAnswers) {
  const TestAssembly line("Line");
  for (const char* type : {"A", "B", "C"}) Register(line, type);
  KIVIProviders_var registry;
  Must(KIVProvidersServices::GetProvidersFromFeature(line.Root(), registry.Out()));

  Recorder recorder(IID_KIVICtxMenuProvider);
  // "A" is visited last and answers S_OK, so E_FAIL shows that the failure of "B" is remembered
  // without ending the loop.
  EXPECT_EQ(KIVProvidersServices::ReverseLoop(registry, recorder), E_FAIL);
  EXPECT_THAT(recorder.classes, ElementsAre("C", "B", "A"));
  EXPECT_EQ(KIVProvidersServices::ForEachProvider(nullptr, recorder), E_POINTER);
}

/// Removes the next provider from the registry while the providers are being asked.
struct Withdrawer final : KIVPrdProviderFunctorBase {
  using KIVPrdProviderFunctorBase::KIVPrdProviderFunctorBase;

  HRESULT operator()(KIVBaseUnknown* provider) override {
    holders.push_back(provider->GetReferenceCount());
    // std::exchange clears next while passing it on, so only the first visit withdraws a provider.
    if (next) Must(registry->RemoveProvider(GetIID(), std::exchange(next, nullptr)));
    return S_OK;
  }

  KIVIProviders_var registry;
  // Not a counted reference: the registry keeps the provider alive until it is withdrawn.
  KIVBaseUnknown* next = nullptr;
  std::vector<unsigned long> holders;
};

TEST(Providers, StayAliveDuringAVisitThatWithdrawsThem) {
  const TestAssembly line("Line");
  Register(line, "A");
  Withdrawer withdraw(IID_KIVICtxMenuProvider);
  withdraw.registry = line.Document();
  withdraw.next = Register(line, "B");
  (void)KIVProvidersServices::ForEachProvider(withdraw.registry, withdraw);
  // "A" is held by the registry and the visit, which makes 2. "B" has left the registry by its
  // turn, so only the visit holds it, which makes 1.
  EXPECT_THAT(withdraw.holders, ElementsAre(2u, 1u)) << "the visit holds each of them";
  EXPECT_THAT(Listed(line), ElementsAre("A"));
}

TEST(Providers, OfTheTreeFollowTheUsersOrderInEveryDocument) {
  const TestAssembly line("Line"), pump("Pump");
  Register(line, "Stranger", IID_KIVINavigateProvider);
  std::vector<std::string> ofLine = Listed(line, IID_KIVINavigateProvider);
  std::vector<std::string> ofPump = Listed(pump, IID_KIVINavigateProvider);
  // Reversing fewer than two providers would change nothing and prove nothing.
  ASSERT_GT(ofPump.size(), 1u);
  EXPECT_EQ(ofLine.front(), "Stranger");

  KIVListValKIVString order;
  KIVRawCollint states;
  KIVPrdSettings::GetCustomizedOrder(order, states);
  std::vector<KIVUnicodeString> reversed(order.begin(), order.end());
  std::ranges::reverse(reversed);
  KIVSettingRepository::GetRepository("TreeCustomize")
      ->StoreSetting("editorMultiList", reversed.data(), order.Size());
  // Both documents are already open, so the stored order has to reach their existing registries.
  KIVPrdSettings::ChangeOrder(1);

  // "Stranger" keeps its place in front and only the rest is reversed: Stranger, X, Y becomes
  // Stranger, Y, X.
  std::reverse(ofLine.begin() + 1, ofLine.end());
  std::ranges::reverse(ofPump);
  EXPECT_EQ(Listed(line, IID_KIVINavigateProvider), ofLine);
  EXPECT_EQ(Listed(pump, IID_KIVINavigateProvider), ofPump);
}

}  // namespace
