// Random edits of four documents that use each other: whatever they are, undo and redo pass through
// the same states again, a failed command leaves no trace, and the files hold the last state.

#include <gmock/gmock.h>

#include <random>

#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdServicesUI.h"
#include "product/testing/TestAssembly.h"

namespace {

// Four documents with a seeded source of random edits. The same seed gives the same choices, so a
// failing run can be repeated from the seed in its trace.
class Workshop {
 public:
  explicit Workshop(unsigned seed) : m_random(seed) {
    for (const TestAssembly& each : documents) {
      Must(KIVPrdServicesUI::AddRootVisualizedProduct(each.Root()));
      KIVIProductInSession_var(each.Root())->ConnectAndVisualize(nullptr, 0, 0);
    }
  }

  /// The structures, and which documents are undone together.
  std::string State() const {
    std::string state;
    for (const TestAssembly& each : documents) {
      state += each.Dump();
      for (const TestAssembly& other : documents) {
        if (&other != &each && each.Document()->IsDocForUndo(other.Document())) {
          state += "linked to " + NameOf(other.Root()) + "\n";
        }
      }
    }
    return state;
  }

  void Edit() {
    const KIVIProduct_var product = AnyProduct();
    const bool isComponent = product->GetFatherProduct() != nullptr;
    // A root gets only the edits 0 to 2, which add something below it. The edits 3 to 8 need a
    // component that has a father.
    const unsigned edit = Below(isComponent ? 9 : 3);
    if (edit < 2) {
      const TestAssembly& other = documents[Below(std::size(documents))];
      const HRESULT check = KIVPrdDocServices::IsInsertPossible(product, other.Root(), 0);
      // A refused insertion is no failure of the test: the step then passes without a change in
      // these documents.
      if (ErrorKeyOf(check) == "no failure") TestAssembly::Add(product, other);
    } else if (edit == 2) {
      TestAssembly::Add(product, ("Local" + std::to_string(++m_locals)).c_str());
    } else if (edit == 3) {
      TestAssembly::Remove(product);
    } else if (edit == 4) {
      KIVIBlockMovable_var(product)->MakeSoftAssembly(nullptr);
    } else if (edit == 5) {
      KIVIBlockMovable_var(product)->MakeRigidAssembly(nullptr);
    } else if (edit == 6) {
      Must(KIVIPrdGhost_var(product)->Deactivate());
    } else {
      // Both 7 and 8 end here, with x from 0 to 8, so a move can also lead to the place where the
      // component already is.
      Must(KIVIMovable_var(product)->SetAbsPosition({{}, {double(Below(9)), 0, 0}}));
    }
  }

  const TestAssembly documents[4] = {TestAssembly("A"), TestAssembly("B"), TestAssembly("C"),
                                     TestAssembly("D")};

 private:
  unsigned Below(std::size_t count) { return m_random() % count; }

  KIVIProduct_var AnyProduct() {
    KIVIProduct_var product = documents[Below(std::size(documents))].Root();
    // Goes one level deeper with a chance of three in four, and stops at a product without
    // children, where Below would divide by zero.
    for (auto children = ChildrenOf(product); !children.empty() && Below(4) != 0;
         children = ChildrenOf(product)) {
      product = children[Below(children.size())];
    }
    return product;
  }

  std::mt19937 m_random;
  // Is not taken back by an undo or a failed command, so no two new components of a run ask for
  // the same name.
  int m_locals = 0;
};

/// A flexible instance that has lost its active components stays flexible for the session only.
std::string Stored(std::string state) {
  const std::string mark = " flexible";
  for (std::size_t at; (at = state.find(mark)) != std::string::npos;) state.erase(at, mark.size());
  return state;
}

TEST(AnyEdits, AreUndoneRedoneAndSavedInAllDocuments) {
  for (unsigned seed = 0; seed < 8; ++seed) {
    SCOPED_TRACE(seed);
    KIVResetSession();
    const TemporaryFolder folder;
    TestApplication application;
    Workshop workshop(seed);
    const TestAssembly diary("Diary");  // takes part in every step, so that it can undo them all
    const KIVIProduct_var clock = diary.Add(diary.Root(), "Clock");

    // The index is the number of the step: states[0] is from before the first edit, and the undo
    // of step 7 has to give states[6].
    std::vector<std::string> states{workshop.State()};
    for (int step = 1; step <= 30; ++step) {
      application.Do([&] {
        // The new place of the clock gives every command a change in the diary, even when the
        // random edit does nothing. So one undo there takes back exactly one step.
        Place(clock, step, 0, 0);
        workshop.Edit();
        if (step % 3 == 0) workshop.Edit();
      });
      states.push_back(workshop.State());
      if (step % 4 != 0) continue;
      const auto failing = [&] {
        workshop.Edit();
        workshop.Edit();
        KIVInputError("failed", "test").raise();
      };
      // Nothing is appended to `states` here. If the failed command left an undo record, the undo
      // loop below would also fall out of step.
      ASSERT_EQ(ErrorKeyOf(application.Transaction(failing)), "failed");
      ASSERT_EQ(workshop.State(), states.back()) << "failed command after step " << step;
    }
    for (std::size_t step = states.size() - 1; step > 0; --step) {
      diary.Undo();
      ASSERT_EQ(workshop.State(), states[step - 1]) << "undo of step " << step;
    }
    for (std::size_t step = 1; step < states.size(); ++step) {
      diary.Redo();
      ASSERT_EQ(workshop.State(), states[step]) << "redo of step " << step;
    }

    for (const TestAssembly& each : workshop.documents) each.Save(folder);
    CloseAllDocuments();
    for (const TestAssembly& each : workshop.documents) TestAssembly::Open(each.Path());
    // The flexible mark is taken out on both sides, since files do not keep it in every case.
    ASSERT_EQ(Stored(workshop.State()), Stored(states.back()));
  }
}

}  // namespace
