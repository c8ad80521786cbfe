// What a product shows: the list of its active representations, the 3D view and the tree agree.

#include <gtest/gtest.h>

#include <optional>
#include <random>
#include <set>
#include <unordered_map>

#include "platform/document/KIVILinkableObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/testing/ForEachSeed.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/tree/KIVNavigController.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVRep.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/ShownRoot.h"

namespace {

/// Random choices of what two pumps in a line show, and of what there is to show.
class Choices {
 public:
  // Everything random comes from the seed, so a failing run can be repeated. Both pumps are
  // instances of one reference, which is why a shape added to it is on offer to both. Without a
  // view, m_window stays empty and the tree gets no root.
  Choices(unsigned seed, bool isOnView, bool hasScenes) : m_hasScenes(hasScenes), m_random(seed) {
    for (const char* name : {"Fine", "Coarse", "Hull"}) Add(name);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
    // The clock's document takes part in the line's undo. Do writes a growing number there, so
    // undoing a command also brings back the number from before it, and Compare can tell which
    // version it is looking at.
    line.Document()->AddDocForUndo(clock.Document());
    if (isOnView) {
      m_window.emplace(line.Root());
      m_tree.GetController()->SetDepth(-1);
      m_tree.AddRoot(line.Root());
      m_tree.Update();
    }
    // Set in both cases, so that a run does not depend on what the previous seed left behind.
    KIVPrdSettings::ForceNoDefaultShapesOnOpen(hasScenes && seed % 3 == 0);
    for (const char* path : kPumps) (void)KIVIPrdActivation_var(line.Find(path))->ShapeActivated();
  }

  // The product is looked up anew at each step, since a removal, a replacement or an undo may have
  // changed the instance behind the path. Without scenes the draw is 0 to 12, so cases 13 and 14
  // cannot come up; 10, 11 and 12 fall to the default, which makes undo or redo three draws out of
  // 13.
  void Step() {
    const KIVIProduct_var product = line.Find(kPumps[Below(2)]);
    const char* const name = kNames[Below(5)];
    const KIVIPrd3DVisuRepresentations_var links(product);
    switch (Below(m_hasScenes ? 15 : 13)) {
      case 0:
      case 1:
        return Show(product, name);
      case 2:
        return Show(product, "");
      case 3:
        return Do("link " + std::string(name),
                  [&] { (void)links->ActivateRepLink(name, Below(2)); });
      case 4:
        return Do("no links", [&] { (void)links->DeactivateAllLinks(); });
      case 5:
        return Do("remove " + std::string(name),
                  [&] { (void)product->RemoveShapeRep(name, KIVRep3D, 1); });
      case 6:
        return Do("add " + std::string(name), [&] { Add(name); });
      case 7:
        return Do("by default " + std::string(name), [&] { (void)product->SetDefaultRep(name); });
      case 8:
        history += "draw anew; ";
        // This goes past Do and so makes no new version: Compare expects the very description the
        // current version had before.
        KIVIModelEvents_var(product)->Dispatch(KIVModify(product, IID_KIVBaseUnknown));
        return Compare();
      case 9:
        history += "away and back; ";
        // The command runs without a new number from Do, and the undo right after it has to
        // restore what the current version showed.
        application.Do([&] { Below(2) ? TestAssembly::Remove(product) : Replace(product); });
        (void)line.Document()->Undo();
        Compare();
        return Do("nothing", [] {});  // empties the redo stack, which would remove the product
      case 13:
        return OpenOrEndScene();
      case 14:
        history += "load; ";
        // Loading may change what is shown while the number in the clock stays the same, so the
        // descriptions kept so far no longer hold and are collected afresh.
        m_versions.clear();
        KIVProductExtCalls_var(product)->ShowPutOffShapes(/*atOnce=*/Below(2));
        return Compare();
      default:
        return UndoOrRedo();
    }
  }

  // The steps taken so far, for the failure message, and the last disagreement found. An empty
  // fault means that all has agreed.
  std::string history, fault;

 private:
  static constexpr const char* kPumps[] = {"Pump.1", "Pump.2"};
  // The constructor adds just the first three, so commands may also name a shape that has not been
  // added. Their results are ignored, as the test asks for agreement and not for success.
  static constexpr const char* kNames[] = {"Fine", "Coarse", "Hull", "Default", "Extra"};

  unsigned Below(unsigned count) { return m_random() % count; }

  /// Replaces a pump by a new instance of the same reference.
  void Replace(const KIVIAProduct_var& product) {
    KIVIAProduct_var successor;
    Must(KIVIAProducts_var(line.Root())
             ->ReplaceProduct(product, KIVIAProduct_var(pump.Root()), /*allInstances=*/0,
                              successor.Out()));
  }

  void Show(const KIVIProductInSession_var& product, const char* name) {
    // Both values are drawn before the command starts, inAll first. Changing the number or order
    // of draws changes the run that a seed stands for.
    const bool inAll = Below(2), isStored = Below(2);
    Do("show '" + std::string(name) + (inAll ? "' in all" : "'"),
       [&] { (void)product->SetActiveShapeRep(name, /*redraw=*/1, inAll, KIVRep3D, 1, isStored); });
  }

  void Add(const KIVUnicodeString& name) {
    const double size[] = {1, 2, 3};
    KIVISpecObject_var box;
    Must(KIVShapeServices::MakeBox(pump.Container(), name, size, box));
    KIVILinkableObject_var shape(box);
    (void)KIVIProductRep_var(pump.Root())->AddShape(shape, "", "", name, 0);
  }

  // Runs a command as a new version. The number is set inside the same application.Do as the
  // command, so that one undo takes back both. m_count itself is not undone: after versions 1, 2,
  // 3 and two undos, the next command makes version 4, so a number never stands for two different
  // states.
  void Do(const std::string& what, const std::function<void()>& command) {
    history += what + "; ";
    application.Do([&] {
      command();
      Must(KIVIPrdProperties_var(clock.Root())->SetNomenclature(std::to_string(++m_count).c_str()));
    });
    Compare();
  }

  // May be called with nothing left to undo or redo; the result is ignored and Compare then meets
  // the same version again.
  void UndoOrRedo() {
    const bool isUndo = Below(2);
    history += isUndo ? "undo; " : "redo; ";
    (void)(isUndo ? line.Document()->Undo() : line.Document()->Redo());
    Compare();
  }

  void OpenOrEndScene() {
    history += m_scene ? "end the scene; " : "open a scene; ";
    if (m_scene) {
      // Letting go of the pointer is what ends the scene. Neither opening nor ending goes through
      // Do, so the number in the clock stays, and after the end the plain version must look as it
      // did before the scene.
      m_scene = nullptr;
    } else {
      Must(KIVTransientModelServices::OpenScene(line.Root(), m_scene));
    }
    Compare();
  }

  /// All agree on what is shown. A version looks the same whenever it is met in the same scene, or
  /// without one.
  void Compare() {
    KIVUnicodeString version;
    Must(KIVIPrdProperties_var(clock.Root())->GetNomenclature(version));
    // In version 7 the key is "7" without a scene and "7 in 2" in scene 2, so the two may look
    // different.
    if (m_scene) version += (" in " + std::to_string(m_scene->GetNumber())).c_str();
    const std::string now = Describe();
    // The first visit to a version stores its description, and later visits get that stored one
    // back to compare with.
    const std::string& then = m_versions.try_emplace(version, now).first->second;
    if (then != now) fault = "was\n" + then + "is\n" + now;
    for (const char* path : kPumps) {
      // Without a window nothing is drawn, so the list is compared with itself and cannot fail.
      const std::string listed = Listed(path), drawn = m_window ? Drawn(path) : listed;
      if (listed != drawn) fault = path + (" lists " + listed) + ", draws " + drawn;
    }
  }

  /// All names in one text, in alphabetical order.
  static std::string Join(std::set<std::string> names) {
    // The set also drops duplicates, so order and repetition do not count in a comparison. Fine
    // and Coarse give "Coarse Fine ", and no names give an empty text.
    std::string text;
    for (const std::string& name : names) text += name + " ";
    return text;
  }

  std::string Listed(const char* path) const {
    KIVListValKIVUnicodeString active;
    (void)KIVIPrd3DVisuRepresentations_var(line.Find(path))->ListActiveRepLinksNames(active);
    std::set<std::string> names;
    for (const KIVUnicodeString& name : active) names.insert(name.ConvertToChar());
    return Join(names);
  }

  std::string Drawn(const char* path) const {
    std::set<std::string> names;
    // Reads the names from the model objects behind the children of the 3D representation,
    // independently of the list of links that Listed asks.
    const KIV3DBagRep_var bag(KIVI3DGeoVisu_var(line.Find(path))->GiveRep());
    bag->ForEachChild([&](const KIVRep& child) {
      names.insert(KIVIPrdRepresentation_var(child.GetModelObject())->GetName().ConvertToChar());
    });
    return Join(names);
  }

  std::string Describe() {
    std::string text;
    for (const char* path : kPumps) {
      // Within a scene the activation is left out of the description, so it is not compared there.
      const int activated = KIVIPrdActivation_var(line.Find(path))->GetShapeActivated();
      text += Listed(path) + (activated > 0 && !m_scene ? "activated\n" : "\n");
    }
    if (m_window) text += m_tree.Print().ToUtf8();
    return text;
  }

  // Members are destroyed in reverse order: an open scene, the tree and the window go before the
  // assemblies they refer to, and the application goes after them.
  TestApplication application;
  TestAssembly line{"Line"}, pump{"Pump"}, clock{"Clock"};
  std::optional<ShownRoot> m_window;
  KIVNavigBox m_tree;
  const bool m_hasScenes;
  KIVITransientModel_var m_scene;
  std::mt19937 m_random;
  int m_count = 0;
  std::unordered_map<KIVUnicodeString, std::string> m_versions;
};

void Play(unsigned seed, bool isOnView, bool hasScenes) {
  // Seeds 0 and 1 of each four pass no value and 2 and 3 pass "GKR". With the view chosen by seed
  // % 2 in the first test, four seeds in a row meet all four combinations. The variable is set
  // before the products are built and outlives them.
  const ScopedEnv several("PRD_ACTIVATION_MODE", seed % 4 < 2 ? nullptr : "GKR");
  Choices user(seed, isOnView, hasScenes);
  // Stops at the first fault, so the history ends with the step that caused it.
  for (int i = 0; i < 40 && user.fault.empty(); ++i) user.Step();
  EXPECT_EQ(user.fault, "") << user.history;
}

TEST(ShownShapes, AgreeAfterEachUndoAndRedo) {
  ForEachSeed(40, [](unsigned seed) { Play(seed, /*isOnView=*/seed % 2, /*hasScenes=*/false); });
}

TEST(ShownShapes, AreDrawnAsListedWhileScenesComeAndGo) {
  // Each run has a view, because without one Compare has no drawing to hold against the list.
  ForEachSeed(40, [](unsigned seed) { Play(seed, /*isOnView=*/true, /*hasScenes=*/true); });
}

}  // namespace
