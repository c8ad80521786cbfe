// Another user has windows open on documents and on components, and tries things out in scenes.
// Each window must always look as a new one. See README.md.

#include <gtest/gtest.h>

#include "platform/frame/KIVApplicationFrame.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/testing/ForEachSeed.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

constexpr int kStepsOfASeed = 50;

class Designer {
 public:
  explicit Designer(unsigned seed)
      : m_shop(seed, /*withCache=*/seed % 2 == 0, /*withWindow=*/true, /*withRing=*/false) {
    m_shop.intrudersThrow = false;
  }

  void Work() {
    try {
      for (int step = 1; step <= kStepsOfASeed; ++step) {
        if (!IsWanted(step)) continue;
        m_shop.BeginStep(step);
        if (m_shop.OpenDocuments().empty()) m_shop.OpenAll();
        const unsigned lot = m_shop.Below(20);
        lot < 10 ? Edit() : lot < 17 ? Session() : SwitchScene();
        Check();
      }
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what() << "\nafter the steps" << m_shop.story;
    }
  }

 private:
  void Edit() {
    const Step& edit = AnyOf(Edits(), m_shop);
    try {
      m_shop.application.Do([&] { (void)edit.run(m_shop); });
    } catch (const KIVThrownError& refusal) {
      m_shop.Note(std::string("refused: ") + refusal.what());
    }
    (void)m_shop.SendIntruderAway();
  }

  void Session() {
    (void)AnyOf(SessionSteps(), m_shop).run(m_shop);
    (void)m_shop.SendIntruderAway();
  }

  void SwitchScene() {
    if (m_scene) {
      m_shop.Note("end the scene");
      m_scene = nullptr;
      return RefreshNodes();
    }
    m_shop.Note("open a scene on");
    const KIVIProduct_var root = m_shop.Any(
        m_shop.AllProducts(), [](const auto& each) { return !each->GetFatherProduct(); });
    Must(KIVTransientModelServices::OpenScene(root, m_scene));
    RefreshNodes();
  }

  /// They tell that in a scene each component has a place of its own.
  void RefreshNodes() {
    for (const KIVIRedrawEvent_var node : m_shop.AllProducts()) node->RefreshState();
  }

  /// Whoever asks for the reason of a refusal only after all windows were drawn still has it.
  void Check() {
    const auto reason = KIVNew<KIVInputError>("name taken", nullptr);
    (void)KIVError::KIVSetLastError(reason);
    RequireFreshTrees(m_shop);
    RequireFreshScenes(m_shop);
    Require(KIVError::KIVGetLastError(E_FAIL) == reason, "the reason of a refusal is lost");
  }

  KIVApplicationFrame m_frame;
  Workshop m_shop;
  KIVITransientModel_var m_scene;
};

TEST(Designer, HasWindowsThatLookAsNewOnes) {
  ForEachSeed(8, [](unsigned seed) { Designer(seed).Work(); });
}

}  // namespace
