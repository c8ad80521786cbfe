/*
 * Tests the records of who points at an object, first as a bare list and then through a product
 * and a KIVPrdVConnector. After that come the services that lead from an object to its counterpart
 * in another instance, to its product and to its reference. Positions count from 1. The records
 * differ in how they treat a repeated object: some keep every entry, others only the first.
 */
#include <gmock/gmock.h>

#include <memory>
#include <random>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVObject.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/pointing/PrdPointingList.h"
#include "product/testing/TestAssembly.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;
using testing::ElementsAre;

TEST(PrdPointingList, AgreesWithAPlainListUnderRandomEdits) {
  std::vector<KIVBaseUnknown_var> objects;
  for (int i = 0; i < 40; ++i) objects.push_back(KIVNew<KIVBaseUnknown>());
  std::vector<std::pair<KIVBaseUnknown_var, int>> plain;
  PrdPointingList list;
  std::mt19937 random(7);

  for (int round = 0; round < 2000; ++round) {
    const KIVBaseUnknown_var& object = objects[random() % objects.size()];
    // Phases of 200 rounds take turns: rounds 0 to 199 append with a chance of 6 in 8, rounds 200
    // to 399 with 1 in 8, so long and short lists are both covered.
    const bool isGrowing = round / 200 % 2 == 0;
    if (random() % 8 < (isGrowing ? 6u : 1u)) {
      list.Append(object, round);
      plain.emplace_back(object, round);
    } else {
      // Remove takes out every entry of the object and tells whether there was one.
      const auto erased = std::erase_if(plain, [&](auto& entry) { return entry.first == object; });
      ASSERT_EQ(list.Remove(object), erased > 0);
    }
    ASSERT_EQ(list.Size(), int(plain.size()));
    int last = 0;
    for (int position = 1; position <= list.Size(); ++position) {
      ASSERT_TRUE(list.ObjectAt(position) == plain[position - 1].first);
      ASSERT_EQ(list.NumberAt(position), plain[position - 1].second);
      if (plain[position - 1].first == object) last = position;
    }
    // Find gives the last position of the object, and 0 when it is absent: in a list a, b, a it is
    // 3 for a.
    ASSERT_EQ(list.Find(object), last);
  }
}

TEST(InverseLinks, AProductKeepsEveryEntryButEachWaitingObjectOnce) {
  const TestAssembly line("Line");
  const KIVIPrdInverseLink_var links(line.Root());
  const KIVIPrdTempoInverseLink_var waiting(line.Root());
  const auto a = KIVNew<KIVBaseUnknown>(), b = KIVNew<KIVBaseUnknown>();
  links->AddInverseLink(a, 1);
  links->AddInverseLink(b, 2);
  links->AddInverseLink(a, 3);
  links->AddInverseLink(nullptr, 4);
  EXPECT_EQ(links->FindInverseLink(a), 3);
  EXPECT_EQ(links->GetInverseLinkDepth(a), 3);
  // Both entries of a go, and the null was not stored, so only the 2 of b is left.
  links->RemoveInverseLink(a);
  EXPECT_THAT(*std::unique_ptr<KIVRawCollint>(links->GetInverseLinkDepths()), ElementsAre(2));

  for (const auto& each : {a, b, a}) Must(waiting->AddTempoInverseLink(each));
  EXPECT_EQ(std::unique_ptr<Objects>(waiting->GetTempoInverseLinks())->Size(), 2);
  EXPECT_EQ(waiting->IsTempoInverseLink(b), 2);

  // This empties the waiting list too, and both getters then return null instead of an empty list.
  Must(links->RemoveAllInverseLinks());
  EXPECT_EQ(links->GetInverseLinks(), nullptr);
  EXPECT_EQ(waiting->GetTempoInverseLinks(), nullptr);
}

TEST(InverseLinks, DatedOnesKeepTheFirstStampAndTellWhetherTheyAdded) {
  const KIVIDatedInverseLinks_var links(KIVNew<KIVObject>("KIVPrdVConnector"));
  const auto a = KIVNew<KIVBaseUnknown>(), b = KIVNew<KIVBaseUnknown>();
  EXPECT_EQ(links->AddInverseLink(a, 5), S_OK);
  EXPECT_EQ(links->AddInverseLink(b, 6), S_OK);
  // A repeated object is answered with S_FALSE and keeps its first stamp, 5.
  EXPECT_EQ(links->AddInverseLink(a, 7), S_FALSE);

  int stamp = -1;
  EXPECT_EQ(links->GetStamp(3, stamp), E_FAIL);
  Must(links->GetStamp(a, stamp));
  EXPECT_EQ(stamp, 5);
  Must(links->RemoveInverseLink(a));
  // A failed lookup by object sets the stamp to 0. With a gone, b has moved from position 2 to
  // position 1.
  EXPECT_EQ(links->GetStamp(a, stamp), E_FAIL);
  EXPECT_EQ(stamp, 0);
  Must(links->SetStamp(b, 9));
  Must(links->GetStamp(1, stamp));
  EXPECT_EQ(stamp, 9);
}

KIVISpecObject_var BagOf(const KIVIProduct_var& product) {
  const KIVISpecAttrAccess_var attributes(product);
  return attributes->GetSpecObject(attributes->GetAttrKey("_BagRepsList"), 1);
}

TEST(ObjectServices, LeadToTheProductTheReferenceAndCounterpartsThatNobodyHasAskedFor) {
  using Services = KIVPrdObjectServices;
  const TestAssembly line("Line"), pump("Pump"), bolt("Bolt"), other("Other");
  pump.Add(pump.Root(), bolt);
  const KIVIProduct_var first = line.Add(line.Root(), pump), second = line.Add(line.Root(), pump);
  const KIVISpecObject_var bag = BagOf(bolt.Root());

  // The search runs before the test itself touches the bag in Pump.2; the value to compare with is
  // fetched only afterwards.
  const KIVISpecObject_var found = Services::FindInstanceObject(bag, second);
  ASSERT_TRUE(found == BagOf(line.Find("Pump.2/Bolt.1")));
  EXPECT_TRUE(Services::FindInstanceObject(found, first) == BagOf(line.Find("Pump.1/Bolt.1")));
  EXPECT_FALSE(Services::FindInstanceObject(bag, other.Root()));

  // The caller owns the returned pointer, hence Adopt.
  const auto product = KIVISpecObject_var::Adopt(Services::GetProductOfObject(found));
  EXPECT_TRUE(product == line.Find("Pump.2/Bolt.1"));
  EXPECT_EQ(Services::GetProductOfObject(line.Root()), nullptr);
  EXPECT_TRUE(Services::HeIsMyAncestor(found, KIVISpecObject_var(second)));
  EXPECT_FALSE(Services::HeIsMyAncestor(found, found));

  KIVISpecObject_var reference;
  Services::GetReferenceObject(found, reference);
  EXPECT_TRUE(reference == bag);
  EXPECT_TRUE(Services::IAmTheReference(bag));
  EXPECT_FALSE(Services::IAmTheReference(found));
}

}  // namespace
