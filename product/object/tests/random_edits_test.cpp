// Edits in random order over documents that share each other. Whatever they are, undo, redo, a
// failed transaction and a reopen give exactly the structure that was, and the names stay exact.

#include <gtest/gtest.h>

#include <random>
#include <stdexcept>
#include <unordered_set>

#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/loading/KIVPrdServicesUI.h"
#include "product/naming/KIVBasicNameServer.h"
#include "product/naming/PrdNameServers.h"
#include "product/services/PrdLists.h"
#include "product/services/PrdRoots.h"
#include "product/testing/TestAssembly.h"

namespace {

/// Active or not, at every level.
KIVListValKIVBaseUnknown_var AllBelow(const KIVIPrdGhost_var& product) {
  KIVListValKIVBaseUnknown_var* below = nullptr;
  (void)product->ListAllChildren(/*includeInactive=*/1, "KIVIProduct", below);
  return TakeList(below);
}

std::string WithoutFlexibility(const std::string& dump) {
  KIVUnicodeString text = dump.c_str();
  text.ReplaceAll(" flexible", "");
  return text.ConvertToChar();
}

/// The parameter is the seed.
class RandomEdits : public testing::TestWithParam<int> {
 protected:
  RandomEdits() {
    for (const TestDocument& document : documents) plant.Add(plant.Root(), document);
    Show();
    states = {plant.Dump()};
  }

  int Below(std::size_t bound) { return static_cast<int>(random() % bound); }
  KIVUnicodeString NewName() { return ("N" + std::to_string(++names)).c_str(); }

  /// Somewhere below the plant's own components, which stay and keep every document linked.
  void Edit() {
    const auto all = AllBelow(plant.Root());
    const KIVIProduct_var product = all[1 + Below(all.Size())];
    const KIVIProduct_var reference = product->GetReferenceProduct();
    const bool staysForGood = product->GetFatherProduct() == plant.Root();
    const bool takesMore = all.Size() < 60 && !KIVPrdIsAProductFromKIVPart(reference);
    const KIVIPrdGhost_var ghost(product);
    const KIVIBlockMovable_var block(product);
    const int choice = Below(13);
    trace += " " + std::to_string(choice) + ":" + NameOf(product);

    if (choice < 3 && takesMore) {
      const TestDocument& other = documents[Below(documents.size())];
      const bool isCircle = other.Root() == reference || reference->FindInstance(other.Root());
      if (!isCircle) plant.Add(product, other);
    } else if (choice == 3 && takesMore) {
      plant.Add(product, NewName());
    } else if (choice < 6 && !staysForGood) {
      plant.Remove(product);
    } else if (choice == 6) {
      reference->SetPartNumber(NewName());
    } else if (choice == 7) {
      Must(KIVIPrdProperties_var(reference)->SetPartNumber(NewName()));
    } else if (choice == 8) {
      Place(product, ++names, 0, 0);
    } else if (choice == 9 && ghost->IsActiveInStructure()) {
      block->IsSoft() ? block->MakeRigidAssembly(nullptr) : block->MakeSoftAssembly(nullptr);
    } else if (choice == 10) {
      (void)(ghost->IsActive() ? ghost->Deactivate() : ghost->Activate());
    } else if (choice == 11) {
      Must(KIVIAProduct_var(product)->SetName(NewName()));
    } else if (choice == 12 && !staysForGood) {
      KIVIAProduct_var successor;
      const KIVIAProduct_var other = documents[Below(documents.size())].Root();
      (void)KIVIAProducts_var(product->GetFatherProduct())  // refused when it closes a circle
          ->ReplaceProduct(KIVIAProduct_var(product), other, 0, successor.Out());
    }
  }

  /// With every other seed the plant is connected to its views.
  void Show() const {
    if (GetParam() % 2) return;
    Must(KIVPrdServicesUI::AddRootVisualizedProduct(plant.Root()));
    KIVIProductInSession_var(plant.Root())->ConnectAndVisualize(nullptr, 1, 0);
  }

  void Step() {
    const int choice = Below(40);
    if (choice < 22) {
      application.Do([&] { Edit(); });
      // An edit without a visible effect may be a step or none: the count starts anew.
      if (plant.Dump() == states[now]) return Forget();
      states.resize(++now);
      states.push_back(plant.Dump());
    } else if (choice < 25) {
      trace += " failing";
      ASSERT_TRUE(FAILED(application.Transaction([&] {
        for (int i = 0; i < 3; ++i) Edit();
        throw std::runtime_error("given up");
      })));
      states.resize(now + 1);
    } else if (choice < 33 && now > 0) {
      trace += " undo";
      plant.Undo();
      --now;
    } else if (choice < 39 && now + 1 < states.size()) {
      trace += " redo";
      plant.Redo();
      ++now;
    } else if (choice == 39) {
      trace += " reopen";
      plant.Reopen(folder);
      Show();
      // Flexibility is stored in the positions of the components, and told by an active one.
      ASSERT_EQ(WithoutFlexibility(plant.Dump()), WithoutFlexibility(states[now]));
      states[now] = plant.Dump();
      Forget();
    }
  }

  void Forget() {
    states = {states[now]};
    now = 0;
  }

  /// A document knows the part numbers of its own references and of the roots below, and no others.
  void ExpectExactNames(const TestDocument& document) const {
    const KIVINameServer_var server = PrdPartNumberServerOf(document.Root());
    std::unordered_set<KIVIProduct_var> known{document.Root()};
    for (const KIVIProduct_var product : AllBelow(document.Root())) {
      const KIVIProduct_var reference = product->GetReferenceProduct();
      if (KIVPrdIsItARootProduct(reference) || PrdDocumentOf(reference) == document.Document()) {
        known.insert(reference);
      }
      ASSERT_EQ(FindBelow(product->GetFatherProduct(), NameOf(product)), product);
    }
    for (const KIVIProduct_var& reference : known) {
      ASSERT_EQ(PrdHolderOf(server, reference->GetPartNumber()), reference) << NameOf(reference);
    }
    ASSERT_EQ(KIVBasicNameServer_var(server)->Size(), static_cast<int>(known.size()))
        << document.Dump();
  }

  TemporaryFolder folder;
  TestApplication application;
  TestAssembly plant{"Plant"};
  std::vector<TestDocument> documents{TestAssembly("Line"), TestAssembly("Cell"),
                                      TestAssembly("Pump"), TestPart("Bolt")};
  std::mt19937 random{static_cast<unsigned>(GetParam())};
  int names = 0;
  /// The dump after each step that can be undone or redone, and which of them holds.
  std::vector<std::string> states;
  std::size_t now = 0;
  std::string trace;
};

TEST_P(RandomEdits, AreTakenBackAndForthExactly) {
  for (int step = 0; step < 200; ++step) {
    ASSERT_NO_FATAL_FAILURE(Step()) << trace;
    SCOPED_TRACE(trace);
    ASSERT_EQ(plant.Dump(), states[now]);
    ASSERT_NO_FATAL_FAILURE(ExpectExactNames(plant));
    for (const TestDocument& document : documents) {
      ASSERT_NO_FATAL_FAILURE(ExpectExactNames(document));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomEdits, testing::Range(1, 5));

}  // namespace
