/*
 * Checks which product and which position attribute the services choose when an occurrence is
 * moved, read or watched. The fixture puts one pump into a line twice, once rigid and once
 * flexible, and the tests ask about the bolt seen through each. Through the rigid pump the answer
 * is the bolt in the pump's own reference; through the flexible one it is that instance's bolt.
 */
#include "product/model/KIVPrdModelServices.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <memory>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/testing/TestAssembly.h"

namespace {

using Services = KIVPrdModelServices;

/// A line with two pumps, of which each shows the pump's bolt.
class PumpLine : public testing::Test {
 protected:
  // Ties the result code to the answer: S_OK must come with a product and E_FAIL without one. An
  // EXPECT_FALSE around a call therefore checks the code as well.
  static KIVIProduct_var Ask(HRESULT (*service)(KIVIProduct*, KIVIProduct*&),
                             const KIVIProduct_var& product) {
    KIVIProduct_var answer;
    const HRESULT result = service(product, answer.Out());
    EXPECT_EQ(result, answer ? S_OK : E_FAIL);
    return answer;
  }

  static KIVISpecAttribute_var Observed(const KIVIProduct_var& product) {
    KIVISpecAttribute_var position;
    Must(Services::GetObservablePositionAttr(product, position.Out()));
    return position;
  }

  // The attribute is held by a bag and not by the product itself, hence the further step to the
  // father.
  static KIVIProduct_var ObservedProduct(const KIVIProduct_var& product) {
    return Observed(product)->GetHolder()->GetFather();
  }

  const TestAssembly line{"Line"}, pump{"Pump"};
  const KIVIProduct_var bolt = Place(pump.Add(pump.Root(), "Bolt"), 1, 2, 3);
  const KIVIProduct_var rigid = line.Add(line.Root(), pump);
  const KIVIProduct_var flexible = line.Add(line.Root(), pump);
  const KIVIProduct_var rigidBolt = FindBelow(rigid, "Bolt.1");
  const KIVIProduct_var flexibleBolt = FindBelow(flexible, "Bolt.1");

  // Runs after the members are initialised, so flexibleBolt was found while its father was still
  // rigid; the tests go on using that same object.
  void SetUp() override { KIVIBlockMovable_var(flexible)->MakeSoftAssembly(nullptr); }
};

TEST_F(PumpLine, ThePositionLiesInTheMainBagOfCurrentProductsOnly) {
  KIVISpecAttrAccess_var bag;
  KIVISpecAttrKey_var key;
  Must(Services::GetPositionAccess(rigidBolt, bag, key));
  double position[12] = {};
  ASSERT_EQ(bag->GetDoubles(key, position, 12), 12);
  // Nine numbers of an identity rotation, then the place 1, 2, 3 that the fixture gave to the bolt
  // in the pump.
  EXPECT_THAT(position, testing::ElementsAre(1, 0, 0, 0, 1, 0, 0, 0, 1, 1, 2, 3));

  // A product keeps the version that it finds first, and a root has been asked already.
  const TestAssembly other("Other");
  const KIVIProduct_var old = other.Add(other.Root(), "Old")->GetReferenceProduct();
  Must(KIVISpecAttrAccess_var(old)->SetInteger(kPrdKeys.ASMPRODUCT_PrdVersion, 1));
  KIVISpecAttribute_var attribute;
  EXPECT_EQ(Services::GetPositionAttr(old, attribute.Out()), E_FAIL);
  EXPECT_EQ(Services::GetPositionAttr(nullptr, attribute.Out()), E_POINTER);
}

TEST_F(PumpLine, AMoveGoesToTheReferenceUnlessTheFatherIsFlexible) {
  EXPECT_EQ(Ask(Services::GetRightMovableProduct, rigidBolt), bolt);
  EXPECT_EQ(Ask(Services::GetRightMovableProduct, flexibleBolt), flexibleBolt);
  EXPECT_EQ(Ask(Services::GetRightMovableProduct, rigid), rigid);
  // The root of the line has no father in which it could be moved.
  EXPECT_FALSE(Ask(Services::GetRightMovableProduct, line.Root()));

  EXPECT_EQ(Ask(Services::GetMovableProduct, rigidBolt), bolt);
  EXPECT_FALSE(Ask(Services::GetMovableProduct, line.Root()));
}

TEST_F(PumpLine, AnAssemblyAboveSeesTheFlexibleInstanceThroughItsCopies) {
  const TestAssembly plant("Plant");
  plant.Add(plant.Root(), line);
  EXPECT_EQ(Ask(Services::GetMovableProduct, plant.Find("Line.1/Pump.1/Bolt.1")), bolt);
  // Seen from the plant, the path through Pump.2 ends at the bolt of the line's flexible instance,
  // not at the pump's.
  EXPECT_EQ(Ask(Services::GetMovableProduct, plant.Find("Line.1/Pump.2/Bolt.1")), flexibleBolt);
  EXPECT_EQ(Ask(Services::GetOverloadedMovableProduct, plant.Find("Line.1/Pump.2")), flexible);
  EXPECT_FALSE(Ask(Services::GetOverloadedMovableProduct, plant.Find("Line.1/Pump.1")));
  EXPECT_EQ(Ask(Services::GetOverloadedMovableProduct, pump.Root()), pump.Root());
}

TEST_F(PumpLine, AnObserverWatchesThePositionThatCountsUntilItIsRemoved) {
  EXPECT_EQ(ObservedProduct(bolt), bolt);
  EXPECT_EQ(ObservedProduct(rigidBolt), bolt);
  EXPECT_EQ(ObservedProduct(flexibleBolt), flexibleBolt);

  const KIVISpecObject_var observer(line.Root());
  const KIVISpecAttribute_var position = Observed(rigidBolt);
  const auto isWatched = [&] {
    const KIVISpecAttrAccess_var bag = position->GetHolder();
    // The list is null when nothing points to the attribute; the unique_ptr frees it otherwise.
    return std::unique_ptr<KIVListValKIVBaseUnknown_var>(
               bag->ListPointingObjects(nullptr, position->GetKey())) != nullptr;
  };
  Must(KIVSpecAddINAttribute(observer, position->GetHolder(), position->GetKey()));
  ASSERT_TRUE(isWatched());
  // The service gets the occurrence, while the link hangs on the position of the bolt in the pump,
  // so it has to find the same attribute that Observed returned.
  Must(Services::RemoveOldObservablePositionAttr(rigidBolt, observer));
  EXPECT_FALSE(isWatched());
}

}  // namespace
