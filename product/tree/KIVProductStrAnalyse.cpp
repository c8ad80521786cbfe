// Lists the objects outside a component that use it. They would be damaged if the component were
// removed or deactivated.

#include <unordered_set>
#include <vector>

#include "platform/document/KIVIAlias.h"
#include "platform/document/clipboard/KIVCCP_Actor.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExternalView.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVIStructureAnalyse.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVMetaClass.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/loading/KIVPrdLoadEventDispatcher.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

using Objects = KIVListValKIVBaseUnknown_var;

constexpr const char* kInput = "KIVIPrdContextInput";

Objects PointingAt(const KIVISpecAttrAccess_var& feature, const char* interfaceName) {
  return feature ? TakeList(feature->ListPointingObjects(interfaceName)) : Objects();
}

// Follows the input to its connector, then goes back from the input to the object that uses it,
// and activates the father of that user. Nothing happens if the target is no connector or if the
// connector's reference object has no KIVIAlias.
void ActivateUserOf(const KIVIPrdContextInput_var& input) {
  KIVBaseUnknown_var target;
  (void)input->GetObject(target.Out());
  const KIVIConnector_var connector(target);
  if (!connector || !KIVIAlias_var(connector->GiveReferenceObject())) return;
  const Objects users = PointingAt(input, "KIVICstChanged");
  if (users.IsEmpty()) return;
  // These lists count from 1, so this is the first user. Fathers of further users are not
  // activated here.
  if (const KIVIPrdGhost_var owner = KIVISpecObject_var(users[1])->GetFather()) {
    (void)owner->Activate();
  }
}

/// Activates the objects that use the contextual inputs of the reference.
void ActivateContextUsers(const KIVIProduct_var& reference) {
  // Contexts are numbered from 1 up to and including the count. The reference is tested in the
  // condition, so a null one ends the loop before it is used.
  for (int context = 1; reference && context <= reference->GetContextCount(); ++context) {
    Objects* objects = nullptr;
    (void)reference->GetObjectsFromContext(context, objects);
    for (const KIVIPrdContextInput_var input : TakeList(objects)) {
      if (input) ActivateUserOf(input);
    }
  }
}

/// Collects the objects that use a component in any of its occurrences, each object once.
class Dependents {
 public:
  // Objects already in the list count as listed, so they are not appended again: a list that holds
  // A, with users A and B found, ends as A, B. The list is borrowed and must outlive this object.
  Dependents(const char* interfaceName, Objects& list)
      : m_interfaceName(interfaceName), m_list(list), m_listed(list.begin(), list.end()) {
    (void)KIVMetaClass::GetInterfaceId(interfaceName, m_interface);
  }

  // Searches one occurrence and the products below it. The occurrence must be stored first because
  // IsInside compares with it, and the context users are activated before the searches start.
  void AddThoseOf(const KIVIProduct_var& occurrence) {
    m_occurrence = occurrence;
    // Only S_FALSE skips the activation; a failure code leads to it just as S_OK does.
    if (KIVPrdGhostServices::DoGetContextAfterActRun() != S_FALSE) {
      ActivateContextUsers(occurrence->GetReferenceProduct());
    }
    Objects products = TakeList(occurrence->GetAllChildren("KIVIProduct"));
    products.Append(KIVBaseUnknown_var(occurrence));
    for (const KIVBaseUnknown_var& product : products) {
      AddUsersOfConnectors(product);
      AddUsersOfVirtualConnectors(product);
      AddHoldersOfLinks(product);
      AddMeasures(product);
    }
  }

 private:
  // Users within the occurrence would go away together with it, so they are not reported. The test
  // concerns the current occurrence alone: a user inside another occurrence of the same component
  // counts as outside.
  bool IsInside(const KIVISpecObject_var& feature) const {
    return KIVPrdObjectServices::HeIsMyAncestor(feature, KIVISpecObject_var(m_occurrence));
  }

  void Add(const KIVBaseUnknown_var& object) {
    // The insertion succeeds only the first time an object is seen. The set answers that question,
    // while the list keeps the order in which objects were found.
    if (object && !object->IsNull() && m_listed.insert(object).second) m_list.Append(object);
  }

  /// Adds the latest extension of the feature that answers the interface.
  void AddExtensionOf(const KIVISpecObject_var& feature) {
    const Objects extensions = PrdListExtensions(feature, m_interface);
    if (!extensions.IsEmpty()) Add(extensions[extensions.Size()]);
  }

  // A connection with a shape connector is represented by that shape, and is left out if the shape
  // does not answer the interface. A connection without one is represented by its own extension.
  void AddConnectionsOf(const KIVIConnector_var& connector) {
    for (const KIVISpecAttrAccess_var connection : TakeList(connector->ListConnections())) {
      if (!connection || IsInside(connection)) continue;
      const KIVISpecObject_var shape =
          connection->GetSpecObject(kPrdKeys.CONNECTION_ShapeConnector);
      if (!shape) {
        AddExtensionOf(connection);
      } else if (shape->Answers(m_interface)) {
        Add(shape);
      }
    }
  }

  /// The inputs whose paths end at this product, since the next name does not exist there or is not
  /// loaded.
  static Objects WaitingInputs(const KIVBaseUnknown* product) {
    Objects inputs;
    for (const KIVBaseUnknown_var& waiting : PrdListWaiting(product)) {
      // The two tests are independent: a waiting object can be an input itself, and a waiting
      // publication brings in the inputs that reach it through other publications.
      KIVIPrdInverseLink_var users = KIVIPrdPublication_var(waiting);
      if (waiting->Answers(kInput)) inputs.Append(waiting);
      if (users) PrdGetRecursivePubInverseLinkObjects(users, kInput, &inputs);
    }
    return inputs;
  }

  // Gathers inputs from three sources first: those waiting at the product, those pointing at its
  // connectors, and those tied to the connectors by inverse links. The users of each input are
  // then asked for their own dependents. The same input may turn up twice, which does no harm
  // because Add drops repeated objects.
  void AddUsersOfConnectors(const KIVIConnectable_var& product) {
    if (!product) return;
    Objects inputs = WaitingInputs(product);
    for (const KIVIConnector_var connector : TakeList(product->ListConnectors(nullptr))) {
      if (!connector) continue;
      AddConnectionsOf(connector);
      inputs.Append(PointingAt(connector, kInput));
      inputs.Append(TakeList(PrdGiveInverseLinkObjects(connector, kInput)));
    }
    for (const KIVBaseUnknown_var& input : inputs) {
      for (const KIVIStructureAnalyse_var user : PointingAt(input, "KIVICstChanged")) {
        Objects* further = nullptr;
        // The user is asked through the interface that KIVProductStrAnalyse also implements, so
        // the search continues beyond the direct user in whatever way that object defines.
        if (user) user->ListDependents(m_interfaceName, further);
        for (const KIVBaseUnknown_var& dependent : TakeList(further)) Add(dependent);
      }
    }
  }

  void AddUsersOfVirtualConnectors(const KIVIPrdVConnectors_var& product) {
    Objects connectors;
    if (product) (void)product->ListConnectors(connectors, PrdVirtualConnectors);
    for (const KIVIConnector_var connector : connectors) {
      if (connector) AddConnectionsOf(connector);
    }
  }

  /// Adds the objects that hold links to the product. A connection that belongs to another
  /// connection does not count.
  void AddHoldersOfLinks(const KIVBaseUnknown* product) {
    for (auto pointing = PrdListPointing(product); !pointing.empty(); pointing.pop_back()) {
      const KIVIPrdLink_var link(pointing.back());
      const KIVISpecObject_var holder =
          KIVIPrdConnection_var::Adopt(link ? link->GetConnection() : nullptr);
      if (!holder || IsInside(holder)) continue;
      if (!KIVIPrdConnection_var(holder->GetFather())) AddExtensionOf(holder);
    }
  }

  /// Adds the measures of the product. Their interfaces belong to an application that may not be
  /// installed.
  void AddMeasures(const KIVBaseUnknown_var& product) {
    for (const char* const kind : {"KIVISiMeasure", "KIVISiMeasureInertia"}) {
      if (!KIVMetaClass::Find(kind)) continue;
      const Objects measures = PointingAt(product, kind);
      // Runs from the last measure to the first, so that order appears in the result. An object
      // found under both kinds is added once.
      for (int i = measures.Size(); i >= 1; --i) Add(measures[i]);
    }
  }

  // The same interface is kept in two forms: the name is passed on to other objects'
  // ListDependents, and the identifier is used to test objects here. The text is not copied, so it
  // must stay valid during the search.
  const char* const m_interfaceName;
  IID m_interface{};
  Objects& m_list;
  std::unordered_set<KIVBaseUnknown_var> m_listed;
  // Replaced for each occurrence, while the set and the list carry on. A user of two occurrences
  // is therefore listed once.
  KIVIProduct_var m_occurrence;
};

}  // namespace

// Answers which objects depend on a product. It collects all occurrences of the component, lets
// one Dependents object search them in turn, and finally drops the objects that fail the
// protection check.
class KIVProductStrAnalyse final : public KIVIStructureAnalyse {
  KIV_CLASS(KIVProductStrAnalyse)

 public:
  void Reserved0() override {}
  void Reserved1() override {}

  // The list is both input and output. If it arrives with A, the search finds B, and only A passes
  // VerifyProtection, it ends with A alone. A null list is replaced by a new one, which the caller
  // then owns.
  void ListDependents(const char* interfaceName, Objects*& list) override {
    // A nonzero subscription means that loads are already watched, so repeated calls do not add
    // further callbacks.
    if (!m_subscription && KIVPrdSettings::IsCacheOn() > 0) WatchLoads();
    Objects found = list ? *list : Objects();
    if (const KIVISpecObject_var component = KIVPrdPrivateServices::PrdGiveFirstInstance(this)) {
      std::vector<KIVIProduct_var> occurrences;
      // The walk is completed before any search begins, because AddThoseOf can activate objects
      // while it works.
      PrdForEachInstance(component, [&](const auto& each) { occurrences.emplace_back(each); });
      Dependents dependents(interfaceName, found);
      for (const KIVIProduct_var& occurrence : occurrences) dependents.AddThoseOf(occurrence);
    }

    if (!list) list = new Objects;
    // The entries in hand are copies, so clearing the caller's list loses nothing that the loop
    // below needs.
    list->RemoveAll();
    for (const KIVBaseUnknown_var& object : found) {
      if (KIVCCP_Actor::VerifyProtection(object)) list->Append(object);
    }
  }

  void ListDependents2(const char* interfaceName, Objects*& list) override {
    ListDependents(interfaceName, list);
  }

 private:
  /// Objects that depend on a part are unknown while the cache draws it. They are searched again
  /// after the part is loaded.
  void WatchLoads() {
    KIV_var<KIVPrdLoadEventDispatcher> loads;
    (void)KIVPrdLoadEventDispatcher::GetLoadEventDispatcher(&loads.Out());
    // The callback captures nothing and takes the sent pointer as a KIVIProduct, so it suits only
    // events that send one.
    const auto onLoaded = [](const char*, void* sent, KIVNotification*, void*, int) {
      KIVIProduct_var product(static_cast<KIVIProduct*>(sent));
      if (product) KIVPrdGhostServices::CheckContextAfterLoad(product);
    };
    m_subscription =
        AddCallback(this, loads, KIVPrdLoadEventDispatcher::END_CHGWORKMODE(), onLoaded);
  }

  int m_subscription = 0;
};

KIV_DEFINE_CLASS(KIVProductStrAnalyse, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIStructureAnalyse, KIVProductStrAnalyse)

/// A product shows no feature to the outside.
class KIVProductExternalView final : public KIVIExternalView {
  KIV_CLASS(KIVProductExternalView)

 public:
  void Reserved() override {}
  KIVListValKIVISpecObject_var ListViewedFeatures() override { return {}; }
  int HasExternalView() override { return 0; }
};

KIV_DEFINE_CLASS(KIVProductExternalView, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIExternalView, KIVProductExternalView)
