/*
 * Keeps a table of values that stand in for the products' own during a session, and finds the
 * scene that governs a product. Setters reach the table through Touch, which makes the entry and
 * gives it a new stamp, while getters use Read, which adds nothing. Each scene enters itself in a
 * list of open scenes, which the document extension and the services search from the newest to the
 * oldest. When a scene ends, it leaves the list and then tells views and listeners, so that they
 * return to the products' own values.
 */
#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrsSceneRootEventDispatcher.h"
#include "platform/representation/KIVTransientModelServices.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVModelNotification.h"
#include "platform/visualization/KIVPathElement.h"

/// A scene (see KIVITransientModel). It also answers KIVITransientModelManager, through which
/// others ask for the scene of a product, and then gives itself.
class KIVScene final : public KIVITransientModel, public KIVITransientModelManager {
  KIV_CLASS(KIVScene)

 public:
  // The list holds plain pointers and keeps no scene alive, so the destructor has to take the
  // entry out again. The count of open scenes goes up and down with the list.
  explicit KIVScene(KIVBaseUnknown* root) : m_root(root) {
    Open().push_back(this);
    ++KIVTransientModelServices::m_openScenes;
  }

  ~KIVScene() override {
    // The scene must leave the list before the views are told, or a view that looks for a scene
    // while it draws would find this one and use its values again.
    std::erase(Open(), this);
    --KIVTransientModelServices::m_openScenes;
    KIVAttempt("The end of a scene", [this] {
      // A set, so that a father with two hidden children is drawn anew once and not twice.
      std::unordered_set<KIVBaseUnknown_var> drawnAnew;
      for (const auto& [product, values] : m_values) {
        if (values.isDrawnAnew) drawnAnew.insert(product);
        // A hidden product is missing from its father's view, so the father has to be drawn anew
        // to bring it back.
        if (!values.visible) drawnAnew.insert(KIVISpecObject_var(product)->GetFather());
        if (values.position) TellView(product, IID_KIVITransientModel);
      }
      for (const KIVBaseUnknown_var& product : drawnAnew) TellView(product, IID_KIVBaseUnknown);
      for (const auto& [product, values] : m_values) TellOfLook(product, values.look);
    });
  }

  /// The latest scene whose root passes the test, or null.
  template <class Test>
  static KIVScene* Find(const Test& test) {
    const auto found = std::find_if(Open().rbegin(), Open().rend(),
                                    [&](const KIVScene* scene) { return test(scene->m_root); });
    return found == Open().rend() ? nullptr : *found;
  }

  // Without a product, gives the latest stamp of the whole scene. After changes to A, B and A
  // again, A has 3, B has 2 and the scene 3; a product that was never changed has 0.
  int GetStamp(KIVBaseUnknown* product) const { return product ? Read(product).stamp : m_stamp; }

  HRESULT GetTransientModel(KIVITransientModel_var& scene) override {
    scene = this;
    return S_OK;
  }

  HRESULT AddActiveRep(KIVBaseUnknown* product, KIVIPrdRepresentation* representation) override {
    if (!representation) return E_INVALIDARG;
    return Change(product, [&](Values& values) {
      // The list starts empty and doesn't take over the product's own active representations. From
      // the first call on, the scene shows just what was added to it.
      if (!values.reps) values.reps.emplace();
      if (!values.reps->Locate(representation)) values.reps->Append(representation);
    });
  }

  HRESULT RemoveActiveRep(KIVBaseUnknown* product, KIVIPrdRepresentation* representation) override {
    return Change(product, [&](Values& values) {
      // A removal also creates the list. An empty list means that the scene shows nothing, and
      // ListActiveReps succeeds; a missing one means that the product's own representations hold,
      // and it fails.
      if (!values.reps) values.reps.emplace();
      values.reps->RemoveValue(representation);
    });
  }

  HRESULT RemoveAllActiveReps(KIVBaseUnknown* product) override {
    return Change(product, [](Values& values) { values.reps.emplace(); });
  }

  HRESULT ListActiveReps(KIVBaseUnknown* product, KIVListValKIVBaseUnknown_var& list) override {
    const auto& reps = Read(product).reps;
    if (!reps) return E_FAIL;
    list.Append(*reps);
    return S_OK;
  }

  HRESULT SetActivationState(KIVBaseUnknown* product, int on) override {
    // Reduces the input to the three known states: -5 becomes -1, 0 stays 0 and 7 becomes 1.
    return Change(product, [&](Values& values) { values.activation = on < 0 ? -1 : on != 0; });
  }

  HRESULT GetActivationState(KIVBaseUnknown* product, int& state) override {
    state = Read(product).activation;
    return product ? S_OK : E_INVALIDARG;
  }

  HRESULT InitActivation(KIVBaseUnknown* product) override {
    const Values& values = Read(product);
    if (values.activation >= 0) return S_OK;
    // A missing list and an empty one both give 0; the product's own active representations are
    // not asked. A null product reads as unknown and is refused by Change.
    return SetActivationState(product, values.reps && !values.reps->IsEmpty());
  }

  HRESULT SetPosition(KIVBaseUnknown* product, const KIVMathTransformation& position) override {
    if (!product) return E_INVALIDARG;
    // Goes past Change and so leaves isDrawnAnew alone: a product that was only moved is told of
    // its position when the scene ends and isn't drawn anew.
    Touch(product).position = position;
    return S_OK;
  }

  HRESULT GetPosition(KIVBaseUnknown* product, KIVMathTransformation& position) override {
    const auto& own = Read(product).position;
    if (!own) return E_FAIL;
    position = *own;
    return S_OK;
  }

  HRESULT SetProductVisible(KIVBaseUnknown* product, int visible) override {
    return Change(product, [&](Values& values) { values.visible = visible != 0; });
  }

  HRESULT IsProductVisible(KIVBaseUnknown* product) override {
    return product && Read(product).visible ? S_OK : E_FAIL;
  }

  HRESULT SetPropertiesAtt(KIVBaseUnknown* product, const KIVVisPropertiesValues& given,
                           KIVVisPropertyType type, int geometryType, unsigned, int) override {
    // Works on a copy, so that a refused property neither makes an entry nor raises the stamp.
    KIVVisPropertiesValues look = Read(product).look;
    if (!look.Take(given, type, geometryType)) return E_INVALIDARG;
    return Change(product, [&](Values& values) { values.look = look; });
  }

  HRESULT GetPropertiesAtt(KIVBaseUnknown* product, KIVVisPropertiesValues& wanted,
                           KIVVisPropertyType type, int geometryType, unsigned, int) override {
    const KIVVisPropertiesValues& look = Read(product).look;
    // One missing property fails the whole request before `wanted` is touched.
    if (type == KIVVisAll) {
      for (const KIVVisPropertyType one : KIVVisTypesOf(geometryType)) {
        if (!look.Has(one)) return E_FAIL;
      }
    }
    return wanted.Take(look, type, geometryType) ? S_OK : E_FAIL;
  }

  HRESULT ForgetActiveReps(KIVBaseUnknown* product) override {
    // With nothing to forget, the stamp and the redraw flag stay as they are. A null product goes
    // on to Change, which refuses it.
    if (product && !Read(product).reps) return S_OK;
    return Change(product, [](Values& values) { values.reps.reset(); });
  }

  HRESULT DrawAnewAtEnd(KIVBaseUnknown* product) override {
    // The empty edit is enough, since Change itself sets the redraw flag and a new stamp.
    return Change(product, [](Values&) {});
  }

  int GetNumber() override { return m_number; }

 private:
  // What the scene sets for one product. The initial values mean "not set", and Read gives them
  // for products without an entry, so a new member needs a default with that meaning.
  struct Values {
    std::optional<KIVListValKIVBaseUnknown_var> reps;
    std::optional<KIVMathTransformation> position;
    KIVVisPropertiesValues look;
    int activation = -1;
    int stamp = 0;
    bool visible = true;
    bool isDrawnAnew = false;  ///< When the scene ends, since more than the position has changed.
  };

  static void TellView(const KIVISpecObject_var& product, const IID& what) {
    const auto view = KIVI3DGeoVisu_var::Existing(product);
    if (view && !product->IsNull()) view->ModifyRep(KIVModify(product, what));
  }

  /// Called when the scene ends. If it had given the product another look, tells the listeners that
  /// the product's own look holds again. Instances of the product had inherited the other look,
  /// also in windows on other assemblies.
  static void TellOfLook(const KIVIVisProperties_var& product, const KIVVisPropertiesValues& look) {
    if (look.IsEmpty() || product->IsNull()) return;
    for (const int group : {KIVVisGlobal, KIVVisLook}) {
      for (const KIVVisPropertyType type : KIVVisTypesOf(group)) {
        if (!look.Has(type)) continue;
        // Listeners receive the product's own value with the event, which goes out even when this
        // read fails.
        KIVVisPropertiesValues own;
        (void)product->GetPropertiesAtt(own, type, group);
        KIVIModelEvents_var(product)->Dispatch(
            KIVModifyVisProperties(product, KIVPathElement(product), group, type, own));
      }
    }
  }

  // The open scenes. They live as long as somebody holds them, also beyond the session, so this
  // list is no KIVSessionState.
  static std::vector<KIVScene*>& Open() {
    // Never deleted, so that a scene destroyed while static objects are torn down still finds the
    // list.
    static auto* const scenes = new std::vector<KIVScene*>;
    return *scenes;
  }

  const Values& Read(KIVBaseUnknown* product) const {
    // Shared by all products without an entry. A reference to it keeps showing the defaults even
    // after Touch has made an entry for the product.
    static const Values none;
    const auto found = m_values.find(product);
    return found == m_values.end() ? none : found->second;
  }

  template <class Edit>
  HRESULT Change(KIVBaseUnknown* product, const Edit& edit) {
    if (!product) return E_INVALIDARG;
    Values& values = Touch(product);
    values.isDrawnAnew = true;
    edit(values);
    return S_OK;
  }

  Values& Touch(KIVBaseUnknown* product) {
    KIVSpecCopies::Note(KIVISpecObject_var(product));
    Values& values = m_values[product];
    values.stamp = ++m_stamp;
    return values;
  }

  const KIVBaseUnknown_var m_root;
  std::unordered_map<KIVBaseUnknown_var, Values> m_values;
  int m_stamp = 0;
  static inline int m_latestNumber = 0;
  const int m_number = ++m_latestNumber;
};

KIV_DEFINE_CLASS(KIVScene, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVITransientModel, KIVScene)
KIV_TIE(KIVITransientModelManager, KIVScene)

namespace {

// Gives the latest scene whose root lies in the document. A root that is not linkable never
// matches.
KIVScene* SceneInDocument(const KIVBaseUnknown* document) {
  return KIVScene::Find([&](const KIVILinkableObject_var& root) {
    return root && document->IsEqual(root->GetDocument());
  });
}

int HasScene(KIVBaseUnknown* document) { return SceneInDocument(document) != nullptr; }

struct SceneEvents {
  const KIVPrsSceneRootEventDispatcher_var dispatcher = KIVNew<KIVPrsSceneRootEventDispatcher>();
};

}  // namespace

class KIVEDocumentScene final : public KIVITransientModelManager {
  KIV_CLASS(KIVEDocumentScene)

 public:
  HRESULT GetTransientModel(KIVITransientModel_var& scene) override {
    // Searched anew on each call, since a caller may still hold this interface after the scene has
    // ended.
    scene = SceneInDocument(this);
    return scene ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVEDocumentScene, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE_IF(KIVITransientModelManager, KIVEDocumentScene, HasScene)

int KIVTransientModelServices::m_openScenes = 0;

HRESULT KIVTransientModelServices::FindManager(KIVBaseUnknown* product,
                                               KIVITransientModelManager_var& manager) {
  manager = nullptr;
  // The nearest father with a scene wins, and age counts only between scenes on the same root.
  // With scenes on assembly A and on its father R, a part in A gets the scene of A, even if that
  // of R is newer.
  for (KIVISpecObject_var above(product); above && !manager; above = above->GetFather()) {
    manager = KIVScene::Find([&](const KIVBaseUnknown_var& root) { return root == above; });
  }
  return manager ? S_OK : E_FAIL;
}

int KIVTransientModelServices::GetSceneProductUpdateStamp(KIVBaseUnknown* product,
                                                          KIVITransientModel* scene) {
  const KIVScene* const own = dynamic_cast<KIVScene*>(scene);
  return own ? own->GetStamp(product) : 0;
}

// The scene stays open as long as somebody holds it; releasing the last handle ends it. On failure
// `scene` is emptied, which gives up a scene it held before.
HRESULT KIVTransientModelServices::OpenScene(KIVBaseUnknown* root, KIVITransientModel_var& scene) {
  const bool isFeature = root && root->Answers<KIVISpecObject>() && !root->IsNull();
  scene = isFeature ? KIVNew<KIVScene>(root) : nullptr;
  return isFeature ? S_OK : E_INVALIDARG;
}

KIV_DEFINE_CLASS(KIVPrsSceneRootEventDispatcher, KIVBaseUnknown, KIVImplementation)

const char* const KIVPrsSceneRootEventDispatcher::BEFORE_SAVE_IN_SCENE = "BEFORE_SAVE_IN_SCENE";
const char* const KIVPrsSceneRootEventDispatcher::AFTER_SAVE_IN_SCENE = "AFTER_SAVE_IN_SCENE";

HRESULT KIVPrsSceneRootEventDispatcher::GetSceneRootEventDispatcher(
    KIVPrsSceneRootEventDispatcher*& dispatcher) {
  dispatcher = KIVSessionState<SceneEvents>().dispatcher;
  // Without this, the caller's release would use up the reference that the session itself holds.
  dispatcher->AddRef();
  return S_OK;
}
