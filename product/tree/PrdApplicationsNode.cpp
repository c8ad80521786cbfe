// The node "Applications": the compound container, which holds the containers that other
// applications have added to a document.

#include <algorithm>
#include <string_view>

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/frame/KIVICmdAvailabilityMng.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/visualization/KIVExtIModelEvents.h"
#include "platform/visualization/KIVExtIVisu.h"
#include "platform/visualization/KIVISelectShow.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVRep.h"
#include "product/interfaces/KIVIPrdNavigContainer.h"
#include "product/interfaces/KIVIPrdNavigateInterfaces.h"
#include "product/model/PrdLists.h"
#include "product/tree/PrdNodes.h"

namespace {

/// Containers with internal data of applications. The user never sees them.
constexpr std::string_view kNeverShown[] = {
    "BehaviorExtensions_Container",
    "FuncExtCont",
    "KIVSiMuStartUpCont",
    "KIVSiMuGenCont",
    "ContStoryBoard",
    "marker2DContainer",
    "CameraStartupContainer",
    "MarkerStartupContainer",
    "PDMLogCont",
};

std::string_view TypeOf(const KIVBaseUnknown* object) { return object->GetImpl()->IsA(); }

// The visitor returns whether to go on, so the walk ends at the first member that counts and the
// result stays true. A container without members of the interface gives false.
template <class Test>
bool HasMember(const KIVIContainer_var& container, const char* interfaceName, const Test& counts) {
  bool found = false;
  container->VisitMembers(interfaceName, [&](KIVBaseUnknown* member) {
    found = counts(member);
    return !found;
  });
  return found;
}

// A container that holds nothing but a List and a KIVCatalogManager is treated as empty; one
// member of another type is enough to change that.
bool IsContent(KIVBaseUnknown* member) {
  return TypeOf(member) != "List" && TypeOf(member) != "KIVCatalogManager";
}

// A member without the attribute is given type 0 and counts, as do types 1 and 2, while 3 and 4 do
// not. Members that are no KIVISpecObject are rejected before the attribute is read.
bool IsSimulationContent(KIVBaseUnknown* member) {
  if (!member->Answers<KIVISpecObject>()) return false;
  const KIVISpecAttrAccess_var attributes(member);
  KIVISpecAttrKey* const key = attributes ? attributes->GetAttrKey("all_type") : nullptr;
  const int type = key ? attributes->GetInteger(key) : 0;
  return type != 3 && type != 4;
}

// Decides whether a container deserves a line in the tree. It needs a text to display, a type that
// is not hidden, at least one member that counts, and children of its own.
bool HasSomethingToShow(const KIVIContainer_var& container) {
  const KIVINavigateObject_var node(container);
  const auto texts = TakeList(node ? node->GetIdentificators() : nullptr);
  // Entry 1 is the first text, and the empty test before it ensures that it exists. A container
  // without a node also leaves here, so the node can be used below without another test.
  if (texts.IsEmpty() || texts[1].IsEmpty()) return false;
  // With this variable set, neither the hidden types nor the children are examined: one member
  // that answers KIVIPrdNavigateObject is sufficient.
  if (KIVIsEnvSetOnce("GOW_TST")) {
    return HasMember(container, "KIVIPrdNavigateObject", [](KIVBaseUnknown*) { return true; });
  }
  const std::string_view type = TypeOf(container);
  // The children are requested last, so their list is built only for containers that have passed
  // the other tests.
  return std::ranges::count(kNeverShown, type) == 0 &&
         HasMember(container, "KIVINavigateObject",
                   type == "KIVSimListCont" ? IsSimulationContent : IsContent) &&
         !TakeList(node->GetChildren()).IsEmpty();
}

}  // namespace

// Shows the compound container as a group whose children are the member containers accepted by
// HasSomethingToShow. The remaining classes give the same container its name, commands, selection
// and 3D view.
class KIVECompoundContNavig final : public KIVINavigateObject, public KIVIPrdNavigContainer {
  KIV_CLASS(KIVECompoundContNavig)

 public:
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return PrdNewGroupText("Applications");
  }

  KIVListValKIVBaseUnknown_var* GetChildren() override {
    const KIVIContainer_var compound(this);
    if (!compound) return nullptr;
    KIVListValKIVBaseUnknown_var shown;
    for (const KIVBaseUnknown_var& container : compound->ListMembersHere("KIVIContainer")) {
      if (HasSomethingToShow(container)) shown.Append(container);
    }
    return NewListOrNull(std::move(shown));
  }

  HRESULT GetNavigInterfaceName(KIVString& name) override {
    name = "KIVINavigateObject";
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVECompoundContNavig, KIVBaseUnknown, KIVCodeExtension, "KIVCompoundCont")
KIV_TIE(KIVINavigateObject, KIVECompoundContNavig)
KIV_TIE(KIVIPrdNavigContainer, KIVECompoundContNavig)

class KIVECompContNavigModify final : public KIVNodeExtension {
  KIV_CLASS(KIVECompContNavigModify)

 public:
  // Both calls work on this node extension; the instance passed in is not used.
  void UpdateElem(KIVNavigInstance*) override {
    PrdClearActiveMark(this);
    PrdStopEndlessExpansion(*this);
  }
};

KIV_DEFINE_CLASS(KIVECompContNavigModify, KIVNodeExtension, KIVDataExtension,
                 "KIVCompoundCont_node")
KIV_TIE(KIVINavigModify, KIVECompContNavigModify)

class KIVCompoundCont_Alias final : public KIVIAlias {
  KIV_CLASS(KIVCompoundCont_Alias)

 public:
  // A new alias is ignored, so the name always matches the text shown in the tree.
  void SetAlias(const KIVUnicodeString&) override {}
  KIVUnicodeString GetAlias() override { return "Applications"; }
};

KIV_DEFINE_CLASS(KIVCompoundCont_Alias, KIVBaseUnknown, KIVCodeExtension, "KIVCompoundCont")
KIV_TIE(KIVIAlias, KIVCompoundCont_Alias)

class KIVECompoundContAvailability final : public KIVICmdAvailabilityMng {
  KIV_CLASS(KIVECompoundContAvailability)

 public:
  // The answer depends on the command name alone, compared exactly, and not on the object. A null
  // name gives 0.
  int IsAvailable(KIVBaseUnknown*, const char* commandName) override {
    return commandName && std::string_view(commandName) == "Paste";
  }
};

KIV_DEFINE_CLASS(KIVECompoundContAvailability, KIVBaseUnknown, KIVCodeExtension, "KIVCompoundCont")
KIV_TIE(KIVICmdAvailabilityMng, KIVECompoundContAvailability)

class KIVECompoundContEvents final : public KIVExtIModelEvents {
  // Adds nothing to its base class; it serves to attach the inherited event handling to the
  // compound container.
  KIV_CLASS(KIVECompoundContEvents)
};

KIV_DEFINE_CLASS(KIVECompoundContEvents, KIVExtIModelEvents, KIVDataExtension, "KIVCompoundCont")
KIV_TIE(KIVIModelEvents, KIVECompoundContEvents)

class KIVECompoundContSelectShow final : public KIVISelectShow {
  KIV_CLASS(KIVECompoundContSelectShow)

 public:
  KIVBaseUnknown* GetObject(const KIVPathElement* path) override {
    return path ? path->GetLeafElement() : nullptr;
  }

  // Shows the last element of the path. A null path yields a null object and E_FAIL, and the last
  // argument is left as the caller set it.
  HRESULT GetObjectToShow(const KIVPathElement* path, KIVBaseUnknown*& object, int&) override {
    object = GetObject(path);
    return object ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVECompoundContSelectShow, KIVBaseUnknown, KIVCodeExtension, "KIVCompoundCont")
KIV_TIE(KIVISelectShow, KIVECompoundContSelectShow)

/// A bag with the 3D views of the applications' containers.
class KIVECompoundContVisu final : public KIVExtIVisu {
  KIV_CLASS(KIVECompoundContVisu)

 public:
  KIVRep* BuildRep() override {
    const KIVIContainer_var compound(this);
    if (!compound) return nullptr;
    auto bag = KIVNew<KIV3DBagRep>();
    for (const KIVI3DGeoVisu_var member : compound->ListMembersHere("KIVI3DGeoVisu")) {
      // Members without a representation are skipped, so the bag may end up empty, but it is still
      // returned.
      if (KIVRep* const rep = member->GetRep()) bag->AddChild(rep);
    }
    // Hands the bag over to the caller; without Detach the smart pointer would release it on
    // return.
    return bag.Detach();
  }
};

KIV_DEFINE_CLASS(KIVECompoundContVisu, KIVExtIVisu, KIVDataExtension, "KIVCompoundCont")
KIV_TIE(KIVI3DGeoVisu, KIVECompoundContVisu)
