/*
 * Records the own values of components as a list of functions, and replays them on the components
 * that have taken their places after an exchange. The constructor visits each component, its
 * instances and the structure below them, and stores for each value a top product, a path of
 * instance names and a function that sets the value again. Restore follows the names down from the
 * top and passes what it finds to that function. States are therefore taken before the exchange
 * and restored after it.
 */
#include "product/documents/PrdInstanceStates.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/context/PrdContextsAt.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdLocalGraphicProperties.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"

PrdInstanceStates::PrdInstanceStates(const std::vector<KIVIProduct_var>& components) {
  KIVListValKIVBaseUnknown_var all;
  for (const KIVIProduct_var& component : components) all.Append(KIVBaseUnknown_var(component));
  // Asked once for all components together, so that each PrdContextsAt below can share the list.
  const std::vector<KIVIProduct_var> designed = PrdContextsAt::ListDesigned(all);
  for (const KIVISpecObject_var component : components) {
    const Path path{PrdInstanceNameOf(component)};
    if (!KIVIPrdGhost_var(component)->IsActive()) {
      m_states.push_back({component->GetFather(), path, [](const KIVIPrdGhost_var& successor) {
                            (void)successor->Deactivate();
                          }});
    }
    // Filled here, while the old component still stands, and then moved into the stored function,
    // which needs it after the exchange.
    PrdContextsAt contexts(component, designed);
    contexts.NoteUsers();
    m_states.push_back({component->GetFather(), path,
                        [contexts = std::move(contexts)](const KIVIProduct_var& successor) {
                          contexts.MoveTo(successor);
                        }});
    // The component joins its own instances, so that values set directly on it are noted too. Each
    // entry has its own father as top, but all share the same path of one name.
    KIVListValKIVBaseUnknown_var shown = TakeAll(KIVSpecListAllInstances(component));
    shown.Append(KIVBaseUnknown_var(component));
    for (const KIVIProduct_var instance : shown) {
      NoteValuesOf(instance, instance->GetFatherProduct(), path);
    }
  }
}

void PrdInstanceStates::Restore() {
  for (const State& state : m_states) {
    KIVIProduct_var product = state.top;
    // With path {A, B}, this looks up A in the top and then B in A. A missing name gives an empty
    // handle, which ComponentNamed passes on through the rest of the path, and the state is
    // skipped.
    for (const KIVUnicodeString& name : state.path) product = ComponentNamed(product, name);
    if (product) state.giveTo(product);
  }
}

void PrdInstanceStates::NoteValuesOf(const KIVISpecObject_var& product, const KIVIProduct_var& top,
                                     Path path) {
  // Each group is recorded by itself, so a product with an own value in only one of them leaves
  // the other alone in its successor.
  for (const int group : {KIVVisGlobal, KIVVisLook}) {
    KIVVisPropertiesValues look;
    const KIVIPrdLocalGraphicProperties_var own(product);
    if (own->GetLocalPropertiesAtt(look, KIVVisAll, group, 0, 0) != S_OK) continue;
    m_states.push_back({top, path, [look, group](const KIVIVisProperties_var& successor) {
                          (void)successor->SetPropertiesAtt(look, KIVVisAll, group);
                          KIVIModelEvents_var(successor)->Dispatch(KIVModifyVisProperties(
                              successor->GetImpl(), KIVPathElement(), group, KIVVisAll, look));
                        }});
  }

  if (KIVSpecObjServices::MayHaveOwnValue(product, "_ActivateBOM")) {
    unsigned char isCounted = 1;
    (void)KIVIPrdProperties_var(product)->GetActivateBOM(isCounted);
    m_states.push_back({top, path, [isCounted](const KIVIPrdProperties_var& successor) {
                          (void)successor->SetActivateBOM(isCounted);
                        }});
  }

  const KIVISpecAttrAccess_var bag =
      GetBagRepFeature(product, KIVRep3D, 1, /*create=*/0, /*ownOnly=*/1);
  if (KIVPrdRealPrivateServices::IsActivationStatePersistent(bag)) {
    const auto shape = KIVPrdRealPrivateServices::GetShapeNamePersistActivation(bag);
    m_states.push_back({top, path, [shape](const KIVIProductInSession_var& successor) {
                          (void)successor->SetActiveShapeRep(shape, /*redraw=*/1,
                                                             /*allInstances=*/0, KIVRep3D, 1,
                                                             /*persist=*/1);
                        }});
  }

  // Makes room for a child's name, which the loop overwrites each time. With path {A} and children
  // B and C, the recursion receives copies {A, B} and then {A, C}.
  path.emplace_back();
  for (const KIVISpecObject_var& child :
       KIVSpecCopies::ListExisting(product, kPrdKeys.ASMPRODUCT_Component)) {
    path.back() = PrdInstanceNameOf(child);
    // A child without a local position adds no position state, but the recursion below still notes
    // its other values.
    if (KIVIBlockMovable_var(child)->IsLocal()) {
      const KIVMathTransformation position = KIVIMovable_var(child)->GetPosition(nullptr);
      m_states.push_back({top, path, [position](const KIVIProduct_var& successor) {
                            KIVIBlockMovable_var(successor)->MakeSoft(nullptr);
                            (void)KIVIMovable_var(successor)->SetPosition(position, nullptr);
                          }});
    }
    NoteValuesOf(child, top, path);
  }
}

KIVIProduct_var PrdInstanceStates::ComponentNamed(const KIVIProduct_var& father,
                                                  const KIVUnicodeString& name) {
  if (!father || father->IsNull()) return nullptr;
  // Lists the components of a father at the first question and keeps them for later states, so the
  // structure must not change during Restore. An unknown name gets an empty entry.
  auto& named = m_components[father];
  if (named.empty()) {
    for (const KIVIProduct_var child : PrdAllComponentsOf(father)) {
      named[PrdInstanceNameOf(child)] = child;
    }
  }
  return named[name];
}
