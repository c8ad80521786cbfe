/*
 * Checks the component model: which class answers when a component is asked for an interface, how
 * long components and their extensions live, and what handles do with references. The classes at
 * the top form a small world of vehicles, in which a Machine takes any late type and extensions
 * are attached to these types by name. Many operations return the name of their class, so a test
 * reads from the text who answered. Destructors and state changes write to a shared list of
 * events, from which the tests read the order of things.
 */
#include <gmock/gmock.h>

#include <unordered_set>

#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Shared by the classes below and the tests. Several tests expect `events` to be empty at their
// start without clearing it.
struct Scene {
  std::vector<std::string> events;
  bool isHornAllowed = true;
};
Scene& TheScene() { return KIVSessionState<Scene>(); }

// Declared without a definition in this file, for the test that merely keeps handles of it.
KIV_DECLARE(INeverDefined)

KIV_INTERFACE(INamed, "{C6C3E55A-E151-11D4-9F02-00508B67546f}")
class INamed : public virtual KIVBaseUnknown {
 public:
  virtual std::string Who() = 0;
};

KIV_INTERFACE(IHorn, "")
class IHorn : public virtual KIVBaseUnknown {
 public:
  // Has the same signature as INamed::Who, so a class that inherited both could not give them
  // different answers.
  virtual std::string Who() = 0;
};

KIV_INTERFACE(IMotor, "")
class IMotor : public virtual KIVBaseUnknown {
 public:
  virtual std::string Fuel() = 0;
};
KIV_INTERFACE(IDiesel, "", IMotor)
class IDiesel : public IMotor {};
KIV_INTERFACE(IElectric, "", IMotor)
class IElectric : public IMotor {};

KIV_INTERFACE(IOdometer, "")
class IOdometer : public virtual KIVBaseUnknown {
 public:
  virtual int Drive() = 0;
};

KIV_INTERFACE(ITrip, "")
class ITrip : public virtual KIVBaseUnknown {};

/// As a feature does, it has one class, any late type, and an interface of its own.
class Machine : public INamed {
  KIV_CLASS(Machine)

 public:
  using KIVBaseUnknown::SetLateType;
  // Null leaves the machine without a late type, so that its own class has to answer.
  explicit Machine(const char* lateType) { SetLateType(lateType); }
  ~Machine() override { TheScene().events.push_back("machine ends"); }
  std::string Who() override { return "machine"; }
  // Extensions are expected to report this state too: once the machine is removed, IsNull is true
  // through each of its interfaces.
  int IsNull() const override { return isRemoved; }
  // While this is true, the object outlives its last reference. Whoever sets isCached must clear
  // it before the final release, or the object is never deleted.
  bool SurvivesLastRelease() override { return isCached; }

  bool isRemoved = false;
  bool isCached = false;
};
KIV_DEFINE_CLASS(Machine, KIVBaseUnknown, KIVImplementation, "KIVNull")
KIV_TIE(INamed, Machine)

/// Derives from Machine, but has its interface at another distance from the start of the object.
class BigMachine final : public ITrip, public Machine {
 public:
  using Machine::Machine;
  // Reads a member, so a pointer to INamed that was adjusted for the layout of a plain Machine
  // would not find the text.
  std::string Who() override { return cargo; }
  std::string cargo = "big machine";
};

// The first name is the subtype. With the next line, a truck is a car and a car is a vehicle, so a
// truck can use extensions of all three.
KIV_LATE_TYPE("Truck", "Car")
KIV_LATE_TYPE("Car", "Vehicle")

class VehicleName : public INamed {
  KIV_CLASS(VehicleName)

 public:
  // Derived classes that have a KIV_CLASS of their own return their own name here, which tells the
  // tests which of them was chosen.
  std::string Who() override { return IsA(); }
};
KIV_DEFINE_CLASS(VehicleName, KIVBaseUnknown, KIVCodeExtension, "Vehicle", "Bus", "Tram")
KIV_TIE(INamed, VehicleName)

#define NAME_EXTENSION(Class, lateType)                            \
  class Class final : public VehicleName {                         \
    KIV_CLASS(Class)                                               \
  };                                                               \
  KIV_DEFINE_CLASS(Class, VehicleName, KIVCodeExtension, lateType) \
  KIV_TIE(INamed, Class)
NAME_EXTENSION(YellowBusName, "Bus")
NAME_EXTENSION(TruckNameB, "Truck")
NAME_EXTENSION(TruckNameA, "Truck")

class UntiedTramName final : public VehicleName {
  // Belongs to "Tram" and is more derived than VehicleName, but has no KIV_TIE. A tram must
  // therefore still be answered by VehicleName.
  KIV_CLASS(UntiedTramName)
};
KIV_DEFINE_CLASS(UntiedTramName, VehicleName, KIVCodeExtension, "Tram")

class Odometer : public IOdometer {
  KIV_CLASS(Odometer)

 public:
  ~Odometer() override {
    // Asks the component for its name while the extension ends. The answer shows whether the
    // component could still be queried: "machine" when it could, "nobody" when its own destructor
    // had already run.
    const INamed_var named(this);
    TheScene().events.push_back("odometer of " + (named ? named->Who() : "nobody") + " ends");
  }
  int Drive() override { return ++m_miles; }
  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    TheScene().events.push_back("odometer " + std::to_string(to));
    return IOdometer::ChangeComponentState(from, to, context);
  }

 private:
  // Kept per component, so the number that Drive returns tells whether two calls reached the same
  // extension.
  int m_miles = 0;
};
KIV_DEFINE_CLASS(Odometer, KIVBaseUnknown, KIVDataExtension, "Car", "Crane")
KIV_TIE(IOdometer, Odometer)

class TripOdometer final : public ITrip, public Odometer {
  // Tied to ITrip here and to IOdometer through its base. On a truck, one object has to serve both
  // interfaces.
  KIV_CLASS(TripOdometer)
};
KIV_DEFINE_CLASS(TripOdometer, Odometer, KIVDataExtension, "Truck")
KIV_TIE(ITrip, TripOdometer)

class Logbook final : public ITrip {
  KIV_CLASS(Logbook)

 public:
  ~Logbook() override { TheScene().events.push_back("logbook ends"); }
  // Brings an odometer into being in the middle of a change and then reports failure. This tests
  // that a list of extensions may grow while it is walked, and that one failure doesn't keep the
  // others from hearing.
  HRESULT ChangeComponentState(int, int, const void*) override {
    TheScene().events.push_back("logbook hears");
    IOdometer_var(this)->Drive();
    return E_FAIL;
  }
};
KIV_DEFINE_CLASS(Logbook, KIVBaseUnknown, KIVDataExtension, "Crane")
KIV_TIE(ITrip, Logbook)

class DieselBase : public IDiesel {
 public:
  std::string Fuel() override { return "oil"; }
};
class ElectricBase : public IElectric {
 public:
  std::string Fuel() override { return "current"; }
};

/// Inherits IMotor twice, and cannot inherit IHorn, whose operation clashes with that of INamed.
class Hybrid final : public DieselBase, public ElectricBase, public INamed {
  // Two IMotor parts mean two possible answers, "oil" and "current". A query for IMotor is
  // expected to give "current", while a handle of IDiesel leads to "oil".
  KIV_CLASS(Hybrid)

 public:
  std::string Who() override { return "hybrid"; }
};
// Stands between IHorn and the Hybrid, so that each Who keeps its own meaning. It holds a plain
// pointer and must not outlive the Hybrid.
class HybridHorn final : public IHorn {
 public:
  explicit HybridHorn(Hybrid* hybrid) : m_hybrid(hybrid) {}
  std::string Who() override { return "horn of the " + m_hybrid->Who(); }

 private:
  Hybrid* m_hybrid;
};
KIV_DEFINE_CLASS(Hybrid, ElectricBase, KIVCodeExtension, "Taxi")
KIV_TIE(IDiesel, Hybrid)
KIV_TIE(IElectric, Hybrid)
KIV_BOA(IMotor, Hybrid)
KIV_TIE_VIA(IHorn, Hybrid, HybridHorn)

class TractorMotor final : public DieselBase {
  KIV_CLASS(TractorMotor)
};
KIV_DEFINE_CLASS(TractorMotor, DieselBase, KIVCodeExtension, "Tractor")
KIV_TIE(IDiesel, TractorMotor)

class Bell : public IHorn {
  KIV_CLASS(Bell)

 public:
  std::string Who() override { return IsA(); }
};
KIV_DEFINE_CLASS(Bell, KIVBaseUnknown, KIVCodeExtension, "Car")
KIV_TIE(IHorn, Bell)

int IsHornAllowed(KIVBaseUnknown*) { return TheScene().isHornAllowed; }
class AirHorn final : public Bell {
  KIV_CLASS(AirHorn)
};
// The two types differ in what is left when the condition refuses: a truck falls back to the Bell
// of "Car", a ship has no horn at all.
KIV_DEFINE_CLASS(AirHorn, Bell, KIVCodeExtension, "Truck", "Ship")
KIV_TIE_IF(IHorn, AirHorn, IsHornAllowed)

class CraneFactory final : public KIVICreateInstance {
  KIV_CLASS(CraneFactory)

 public:
  // The cast matters: a void pointer keeps no type, so the address stored must be that of the
  // KIVBaseUnknown part, which may differ from that of the Machine.
  HRESULT CreateInstance(void** out) override {
    *out = static_cast<KIVBaseUnknown*>(new Machine("Crane"));
    return S_OK;
  }
};
KIV_DEFINE_CLASS(CraneFactory, KIVBaseUnknown, KIVCodeExtension, "Crane")
KIV_TIE(KIVICreateInstance, CraneFactory)

KIVBaseUnknown_var Make(const char* lateType) { return KIVNew<Machine>(lateType); }

TEST(Dictionary, TheNearestThenTheMostDerivedThenTheFirstByNameAnswers) {
  // A truck could be named by TruckNameB, TruckNameA or VehicleName. The first two are nearest,
  // and of these A wins by name although B is defined first. A crane has no naming extension, so
  // the machine itself answers.
  const struct {
    const char *why, *lateType, *who;
  } cases[] = {
      {"its own late type", "Vehicle", "VehicleName"},
      {"a super type", "Car", "VehicleName"},
      {"the nearest type, and there the first by name", "Truck", "TruckNameA"},
      {"the most derived class before the name", "Bus", "YellowBusName"},
      {"a class answers only what it is tied to", "Tram", "VehicleName"},
      {"the component's class comes last", "Crane", "machine"},
      {"no late type", nullptr, "machine"},
  };
  for (const auto& c : cases) EXPECT_EQ(INamed_var(Make(c.lateType))->Who(), c.who) << c.why;
}

TEST(Dictionary, ComponentsOfOneClassNameMayDifferInLayout) {
  const KIVBaseUnknown_var small = Make("Crane"), big = KIVNew<BigMachine>("Crane");
  // The second round would meet anything that was remembered in the first, such as the place of
  // INamed in the other layout.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(INamed_var(small)->Who(), "machine");
    EXPECT_EQ(INamed_var(big)->Who(), "big machine");
  }
  // A stand-in bears the name of the class, but is none of its objects.
  const auto standIn = KIVNew<KIVObject>("Machine");
  EXPECT_FALSE(standIn->Answers<INamed>());
  EXPECT_FALSE(INamed_var(standIn));
  // Queries that fail must not leave a reference behind.
  EXPECT_EQ(standIn->GetReferenceCount(), 1u);
}

TEST(Dictionary, LateTypesMayBeDeclaredAfterQueriesAndNeverFormARing) {
  const KIVBaseUnknown_var van = Make("Van");
  KIVMetaClass::DeclareLateType("Van", "Ship");
  // Asks before the type changes, so that a remembered "no" would show up in the query after it.
  EXPECT_FALSE(IOdometer_var(van));
  KIVMetaClass::DeclareLateType("Van", "Car");
  // Would close the ring Van, Car, Vehicle, Van. It must be refused, so a vehicle is no van
  // afterwards.
  KIVMetaClass::DeclareLateType("Vehicle", "Van");
  EXPECT_TRUE(IOdometer_var(van));
  EXPECT_TRUE(van->IsAKindOf("Vehicle"));
  EXPECT_FALSE(Make("Vehicle")->IsAKindOf("Van"));
}

TEST(Dictionary, DerivedAndClashingInterfacesEachReachTheirOwnOperations) {
  // The tractor's motor is tied to IDiesel alone. IMotor is found because IDiesel was declared as
  // derived from it.
  EXPECT_EQ(IMotor_var(Make("Tractor"))->Fuel(), "oil");

  const KIVBaseUnknown_var taxi = Make("Taxi");
  const IDiesel_var diesel(taxi);
  EXPECT_EQ(IMotor_var(taxi)->Fuel(), "current");
  EXPECT_EQ(IMotor_var(diesel)->Fuel(), "oil");  // An upcast, not a query.

  const IHorn_var horn(Make("Taxi"));
  EXPECT_EQ(horn->Who(), "horn of the hybrid");
  // GetImpl(1) gives the extension behind the interface, not the HybridHorn in between. GetImpl(0)
  // gives the component, which calls itself by its late type.
  EXPECT_STREQ(horn->GetImpl(1)->IsA(), "Hybrid");
  EXPECT_STREQ(horn->GetImpl(0)->IsA(), "Taxi");
}

TEST(Dictionary, ARefusedConditionPassesOnAtEachQuery) {
  const KIVBaseUnknown_var truck = Make("Truck"), ship = Make("Ship");
  EXPECT_EQ(IHorn_var(truck)->Who(), "AirHorn");
  EXPECT_TRUE(ship->Answers<IHorn>());
  // The condition is read at each query, so the change takes effect at once for components that
  // have already been asked.
  TheScene().isHornAllowed = false;
  EXPECT_EQ(IHorn_var(truck)->Who(), "Bell");
  EXPECT_FALSE(ship->Answers<IHorn>());
  EXPECT_FALSE(IHorn_var(ship));
  TheScene().isHornAllowed = true;
  EXPECT_EQ(IHorn_var(truck)->Who(), "AirHorn");
  EXPECT_TRUE(IHorn_var(ship));
  // Who asks one ship must ask them all; a truck has the bell in any case.
  EXPECT_FALSE(KIVMetaClass::Find("Ship")->AlwaysAnswers(KIVMetaClass::Of<IHorn>()));
  EXPECT_TRUE(KIVMetaClass::Find("Truck")->AlwaysAnswers(KIVMetaClass::Of<IHorn>()));
}

TEST(Dictionary, ARepeatedQueryFollowsANewLateTypeAndANewExtension) {
  // Gives each run of the test in one process a late type that has no extensions yet.
  static int runs = 0;  // Nothing takes a registration back.
  const std::string scooter = "Scooter" + std::to_string(++runs);
  const auto machine = KIVNew<Machine>("Bus");
  EXPECT_EQ(INamed_var(machine)->Who(), "YellowBusName");
  // The same object now has a type without extensions, so the answer of the bus must be forgotten
  // and the machine answers itself.
  machine->SetLateType(scooter.c_str());
  EXPECT_EQ(INamed_var(machine)->Who(), "machine");
  EXPECT_FALSE(IHorn_var(machine));

  // What KIV_DEFINE_CLASS does in a library that is loaded now.
  kiv_detail::Define<VehicleName, KIVBaseUnknown, KIVCodeExtension, true>({scooter.c_str()});
  kiv_detail::Define<Bell, KIVBaseUnknown, KIVCodeExtension, true>({scooter.c_str()});
  EXPECT_EQ(INamed_var(machine)->Who(), "VehicleName");
  EXPECT_TRUE(IHorn_var(machine));
}

TEST(Dictionary, QueriesThatShareTheirShortcutKeepTheirOwnAnswers) {
  std::vector<KIVBaseUnknown_var> machines;
  for (int i = 0; i < 3000; ++i) {  // With two interfaces each, more than there are places.
    const std::string model = "Model" + std::to_string(i);
    // Numbers 0, 3, 6 and so on become cars, the others ships. Neighbours thus expect different
    // answers, and one taken from the wrong place would be noticed.
    KIVMetaClass::DeclareLateType(model.c_str(), i % 3 ? "Ship" : "Car");
    machines.push_back(Make(model.c_str()));
  }
  for (int round = 1; round <= 2; ++round) {
    for (std::size_t i = 0; i < machines.size(); ++i) {
      const IOdometer_var odometer(machines[i]);
      // Each car counts its own miles, so it returns 1 in the first round and 2 in the second.
      // Ships have no odometer and give 0.
      ASSERT_EQ(odometer ? odometer->Drive() : 0, i % 3 ? 0 : round);
      ASSERT_EQ(INamed_var(machines[i])->Who(), i % 3 ? "machine" : "VehicleName");
    }
  }
}

/// Each `kSize` makes another class, in which the Machine lies at another place.
template <int kSize>
struct Ballast {
  virtual ~Ballast() = default;
  // The added 1 keeps the array from being empty for kSize 0. Each further step adds 8 bytes and
  // so moves the Machine behind it.
  char bytes[kSize * 8 + 1] = {};
};
template <int kSize>
struct Loaded final : Ballast<kSize>, Machine {
  using Machine::Machine;
};

TEST(KIVDownCast, AnswersAsDynamicCastForMoreClassesThanItRemembers) {
  std::vector<KIVBaseUnknown_var> objects = {nullptr, KIVNew<KIVObject>("Machine")};
  [&]<int... kSizes>(std::integer_sequence<int, kSizes...>) {
    (objects.push_back(KIVNew<Loaded<kSizes>>("Car")), ...);
  }
  (std::make_integer_sequence<int, 20>());
  for (int round = 0; round < 2; ++round) {
    for (KIVBaseUnknown* const object : objects) {
      // Asks twice in a row, while the outer loop asks again after all the other classes. A right
      // answer is thus needed both while it may still be remembered and after others may have
      // displaced it. Ballast<3> fits just the object at index 5.
      for (int again = 0; again < 2; ++again) {
        EXPECT_EQ(KIVDownCast<Machine>(object), dynamic_cast<Machine*>(object));
        EXPECT_EQ(KIVDownCast<Ballast<3>>(object), dynamic_cast<Ballast<3>*>(object));
      }
    }
  }
  EXPECT_EQ(KIVDownCast<Machine>(*objects[2]).Who(), "machine");
  // A reference can't be null, so this form throws where the pointer form returns null.
  EXPECT_THROW(KIVDownCast<Machine>(*objects[1]), std::bad_cast);
}

TEST(Dictionary, FindsInterfacesByNameAndIdentifier) {
  IID iid;
  ASSERT_EQ(KIVMetaClass::GetInterfaceId("INamed", iid), S_OK);
  // The bytes stand in the order of the text: "C6C3E55A" gives C6, C3, E5, 5A. Upper and lower
  // case digits count alike.
  EXPECT_EQ(iid, (IID{{0xC6, 0xC3, 0xE5, 0x5A, 0xE1, 0x51, 0x11, 0xD4, 0x9F, 0x02, 0x00, 0x50, 0x8B,
                       0x67, 0x54, 0x6F}}));
  const KIVBaseUnknown_var car = Make("Car");
  INamed_var named;
  ASSERT_EQ(car->QueryInterface(iid, named.OutVoid()), S_OK);
  EXPECT_EQ(named->Who(), "VehicleName");
  // The query by name returns a pointer that already carries a reference. Adopt takes it over
  // without adding another, or the count at the end would not be 1.
  EXPECT_EQ(IHorn_var::Adopt(static_cast<IHorn*>(named->QueryInterface("IHorn")))->Who(), "Bell");

  // Both identifiers ask for the component itself, even when the question is put to an extension.
  for (const IID& any : {IID_IUnknown, IID_KIVBaseUnknown}) {
    KIVBaseUnknown_var component;
    ASSERT_EQ(named->QueryInterface(any, component.OutVoid()), S_OK);
    EXPECT_EQ(component.Get(), car.Get());
  }
  // A late type and a class are no interfaces. The failed call must also overwrite `iid`: it held
  // the identifier of INamed before, and the car would answer that.
  for (const char* name : {"Nobody", "Car", "Bell"}) {
    EXPECT_EQ(KIVMetaClass::GetInterfaceId(name, iid), E_FAIL);
    EXPECT_EQ(car->QueryInterface(iid, named.OutVoid()), E_NOINTERFACE);
    EXPECT_EQ(car->QueryInterface(name), nullptr);
  }
  // `car` alone holds a reference now, since a failed query leaves `named` empty instead of
  // keeping its old object.
  EXPECT_EQ(car->GetReferenceCount(), 1u);
  EXPECT_THAT(KIVMetaClass::ListOfSupportedClass("IMotor"), ElementsAre("Taxi", "Tractor"));
  EXPECT_THAT(KIVMetaClass::ListOfSupportedClass("Nobody"), IsEmpty());
}

TEST(Component, IsOneIdentityThroughEveryInterface) {
  const auto truck = KIVNew<Machine>("Truck");
  const INamed_var named(truck), again(truck);
  const IOdometer_var odometer(named);
  // Handles compare the components behind them, so handles of different interfaces are equal when
  // they lead to one truck.
  EXPECT_TRUE(named == again && named == odometer && odometer == truck.Get());
  EXPECT_TRUE(named != Make("Truck") && named != NULL_var);
  EXPECT_EQ(KIVBaseUnknown_var(odometer).Get(), truck->GetImpl());
  EXPECT_EQ((std::unordered_set<INamed_var>{named, again}.size()), 1u);
  EXPECT_EQ(KIV_var<Machine>(named).Get(), truck.Get());
  EXPECT_EQ(KIV_var<Odometer>(truck)->GetImpl(1), odometer->GetImpl(1));
  // The machine is the component and no extension, so there is none to return.
  EXPECT_EQ(truck->GetImpl(1), nullptr);

  // An extension counts as its own class and bases, as the late type and its super types, and as
  // the class of the component. The component, in turn, does not count as the class of its
  // extension.
  for (const char* kind : {"TripOdometer", "Odometer", "Truck", "Vehicle", "Machine"}) {
    EXPECT_TRUE(odometer->IsAKindOf(kind)) << kind;
  }
  EXPECT_FALSE(odometer->IsAKindOf("Bus"));
  EXPECT_FALSE(truck->IsAKindOf("Odometer"));

  EXPECT_FALSE(named->IsNull());
  truck->isRemoved = true;
  EXPECT_TRUE(named->IsNull() && odometer->IsNull());
}

TEST(Component, HasItsDataOnceAndFromFirstUseOn) {
  const KIVBaseUnknown_var truck = Make("Truck");
  // Saying that an interface would be answered must not create the extension, as Existing shows
  // below.
  EXPECT_TRUE(truck->Answers("IOdometer"));
  EXPECT_TRUE(KIVMetaClass::Find("Truck")->Answers(KIVMetaClass::Of<IOdometer>()));
  EXPECT_TRUE(INamed_var::Existing(truck));
  EXPECT_FALSE(IOdometer_var::Existing(truck));
  // A change of state reaches only extensions that exist. It makes none and succeeds when there
  // are none.
  EXPECT_EQ(truck->ChangeComponentState(KIVComponentLive, KIVComponentRemoved, nullptr), S_OK);
  EXPECT_FALSE(truck->HasDataExtension());

  EXPECT_EQ(IOdometer_var(truck)->Drive(), 1);
  EXPECT_EQ(IOdometer_var::Existing(truck)->Drive(), 2);
  EXPECT_EQ(ITrip_var(truck)->GetImpl(1), IOdometer_var(truck)->GetImpl(1));
  EXPECT_TRUE(truck->HasDataExtension());
  EXPECT_EQ(truck->ChangeComponentState(KIVComponentRemoved, KIVComponentGone, nullptr), S_OK);
  // The first change came before the odometer was made, so only the second is on record.
  EXPECT_THAT(TheScene().events, ElementsAre("odometer 2"));
  EXPECT_EQ(IOdometer_var(Make("Truck"))->Drive(), 1);
}

TEST(Component, LivesThroughAnyInterfaceAndEndsAfterItsExtensions) {
  IOdometer_var odometer(Make("Crane"));
  // Goes to the component and back through temporary handles. The old extension handle must not be
  // released before the new one holds the object.
  odometer = IOdometer_var(odometer.GetComponent());
  EXPECT_THAT(TheScene().events, IsEmpty());
  odometer = nullptr;
  // The extension ends first, while the machine can still tell its name.
  EXPECT_THAT(TheScene().events, ElementsAre("odometer of machine ends", "machine ends"));

  TheScene().events.clear();
  IHorn_var horn(Make("Taxi"));
  EXPECT_THAT(TheScene().events, IsEmpty());
  horn = nullptr;
  EXPECT_THAT(TheScene().events, ElementsAre("machine ends"));
}

TEST(Component, TellsItsExtensionsOldestFirstAndEndsThemNewestFirst) {
  // This query makes the logbook, which is therefore older than the odometer.
  KIVBaseUnknown_var crane = ITrip_var(Make("Crane"));
  EXPECT_FALSE(IOdometer_var::Existing(crane));
  // The odometer is made during the first change, and does not hear of that one.
  EXPECT_EQ(crane->ChangeComponentState(KIVComponentLive, KIVComponentRemoved, nullptr), E_FAIL);
  EXPECT_EQ(crane->ChangeComponentState(KIVComponentRemoved, KIVComponentLive, nullptr), E_FAIL);
  // The logbook drove once in each of the two changes, so this is mile 3. The odometer heard the
  // second change despite the logbook's failure.
  EXPECT_EQ(IOdometer_var::Existing(crane)->Drive(), 3);
  crane = nullptr;
  EXPECT_THAT(TheScene().events,
              ElementsAre("logbook hears", "logbook hears", "odometer 0",
                          "odometer of machine ends", "logbook ends", "machine ends"));
}

TEST(Component, MayBeALocalVariableOrOutliveItsReferences) {
  {
    Machine local("Crane");
    IOdometer_var(&local)->Drive();
  }
  // The order is reversed for a local variable: the machine's destructor has already run when its
  // extensions end, so the odometer finds nobody to name.
  EXPECT_THAT(TheScene().events, ElementsAre("machine ends", "odometer of nobody ends"));

  Machine* const cached = new Machine("Car");
  cached->isCached = true;
  IOdometer_var(cached)->Drive();
  // Gives back the last reference, which would delete the machine if isCached weren't set.
  cached->Release();
  const IOdometer_var revived(cached);
  // Lets the handle delete the machine at the end of the test. Mile 2 shows that the odometer
  // survived the time without references.
  cached->isCached = false;
  EXPECT_EQ(revived->Drive(), 2);
}

TEST(Component, IsMadeByLateType) {
  // "Crane" has a factory above. "Bus" has none there, yet a component is made whose name comes
  // from the extension of that type.
  EXPECT_EQ(KIVInstantiate<INamed>("Crane")->Who(), "machine");
  EXPECT_EQ(KIVInstantiate<INamed>("Bus")->Who(), "YellowBusName");
  IMotor_var motor;
  // A known type that lacks the interface and an unknown type give different errors. Asking for an
  // unknown one must not enter its name either.
  EXPECT_EQ(KIVInstantiateComponent("Bus", IID_IMotor, motor.OutVoid()), E_NOINTERFACE);
  EXPECT_EQ(KIVInstantiateComponent("Nobody", IID_IMotor, motor.OutVoid()), E_FAIL);
  EXPECT_EQ(KIVMetaClass::Find("Nobody"), nullptr);
}

TEST(Handle, OwnsWhatACallWritesOrReturns) {
  const KIVBaseUnknown_var car = Make("Car");
  // Writes a pointer together with its reference, as a function with an output parameter does.
  const auto give = [&](IOdometer*& out) { out = IOdometer_var(car).Detach(); };
  {
    IOdometer_var written;
    give(written.Out());
    // The handle is full by now, so Out must first release what it holds. Otherwise the count
    // below would be 4.
    give(written.Out());
    const IOdometer_var copy = written, moved = std::move(written);
    EXPECT_TRUE(copy == car && moved == car);
    // One reference each for `car`, `copy` and `moved`. `written` gave its own away.
    EXPECT_EQ(car->GetReferenceCount(), 3u);
  }
  EXPECT_EQ(car->GetReferenceCount(), 1u);
}

TEST(Handle, TakesAnObjectThatImplementsAnInterfaceWithoutBeingRegistered) {
  DieselBase standIn;
  // No class registration leads from DieselBase to IMotor, so the handle has to rely on the C++
  // type.
  EXPECT_EQ(IMotor_var(&standIn)->Fuel(), "oil");
}

TEST(Handle, NeedsNoDefinitionOfItsInterfaceToBeKept) {
  KIVListValINeverDefined_var list{NULL_var, INeverDefined_var()};
  // An empty handle made from NULL_var and a default one count as duplicates, so one stays.
  list.RemoveDuplicates();
  EXPECT_EQ(list.Size(), 1);
  EXPECT_FALSE(INamed_var(list[1]));
}

TEST(Handle, ThrowsTheNullHandleErrorWhenEmpty) {
  try {
    // A car has no motor, so the handle is empty, and the arrow must throw before Fuel is called.
    IMotor_var(Make("Car"))->Fuel();
    FAIL();
  } catch (const KIVThrownError& thrown) {
    EXPECT_TRUE(KIVNullHandleError_var(thrown.Error()));
  }
}

}  // namespace
