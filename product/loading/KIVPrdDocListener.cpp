#include "product/loading/KIVPrdDocListener.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdRedraw.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"

KIV_DEFINE_CLASS(KIVPrdDocListener, KIVBaseUnknown, KIVImplementation)

namespace {

struct TheListener {
  KIVPrdDocListener_var listener;
};

/// The document of a representation's first shape; empty when it names none.
KIVIDocId_var FirstDocumentOf(const KIVIPrsRep_var& representation) {
  return PrdFirstOf(TakeList(representation ? representation->ListDocIds() : nullptr));
}

/// The product that has the representation, and its instances, as far as a view shows them.
std::vector<KIVIProduct_var> ShownOwners(const KIVISpecObject_var& representation) {
  const KIVISpecObject_var bag = representation ? representation->GetFather() : nullptr;
  return PrdListVisualizableInstances(bag ? bag->GetFather() : nullptr);
}

void SwitchPrdReps(const KIVListValKIVBaseUnknown_var& representations, const char* mode) {
  for (const KIVBaseUnknown_var& representation : representations) {
    if (const auto owners = ShownOwners(representation); !owners.empty()) {
      // reports failures itself
      (void)KIVPrdWorkModeServices::ChangeWorkMode(mode, owners.front());
    }
  }
}

void VisualizePrdReps(const KIVListValKIVBaseUnknown_var& representations) {
  for (const KIVBaseUnknown_var& representation : representations) {
    if (const KIVIPrdRepresentation_var shown = representation) (void)shown->Visualize();
    const std::vector<KIVIProduct_var> owners = ShownOwners(representation);
    for (const KIVProductExtCalls_var owner : owners) owner->ShowPutOffShapes(/*atOnce=*/0);
    if (!owners.empty()) PrdRedraw(owners.front());
  }
}

}  // namespace

KIVPrdDocListener* KIVPrdGetDocListener(unsigned char create) {
  KIVPrdDocListener_var& listener = KIVSessionState<TheListener>().listener;
  if (!listener && create) listener = KIVNew<KIVPrdDocListener>();
  return listener;
}

void KIVPrdDocListener::AddPrdRep(KIVBaseUnknown_var representation, PrdRepState state) {
  if (!representation) return;
  if (m_repStates.insert_or_assign(representation, state).second) m_reps.Append(representation);
}

void KIVPrdDocListener::RemPrdRep(KIVBaseUnknown_var representation) {
  if (m_repStates.erase(representation)) m_reps.RemoveValue(representation);
}

void KIVPrdDocListener::AddCBOnStartOpen() {
  if (m_startOpenCallback || m_holdsOpen) return;
  m_startOpenCallback = AddCallback(this, KIVSession::GetPtrSession(), KIVSession::START_OPEN,
                                    &KIVPrdDocListener::StartOpen);
}

void KIVPrdDocListener::RemoveCBOnStartOpen() {
  RemoveCallback(this, nullptr, std::exchange(m_startOpenCallback, 0));
  if (std::exchange(m_holdsOpen, false)) KIVEndOpen();
}

void KIVPrdDocListener::StartOpen(const char*, void*, KIVNotification*, void*, int) {
  KIVStartOpen();
  m_holdsOpen = true;
  RemoveCallback(this, nullptr, std::exchange(m_startOpenCallback, 0));
}

void KIVPrdDocListener::ForgetClosedReps() {
  std::erase_if(m_repStates, [](const auto& entry) { return entry.first->IsNull(); });
  if (m_repStates.size() == m_reps.size()) return;
  KIVListValKIVBaseUnknown_var present;
  for (const KIVBaseUnknown_var& representation : m_reps) {
    if (!representation->IsNull()) present.Append(representation);
  }
  m_reps = std::move(present);
}

void KIVPrdDocListener::FollowShapesOfReps(bool changesModes) {
  ForgetClosedReps();
  KIVListValKIVBaseUnknown_var toVisu, toDesign, toShow;
  for (const KIVBaseUnknown_var& representation : m_reps) {
    const KIVIDocId_var id = FirstDocumentOf(representation);
    if (!id) continue;
    const bool isLoaded = KIVDocumentServices::GetDocumentInSession(id.Get()) != nullptr;
    const PrdRepState state = m_repStates.at(representation);
    if (state == PrdRepToVisu && !isLoaded) toVisu.Append(representation);
    if (state == PrdRepToDesign && isLoaded) toDesign.Append(representation);
    if (state == PrdRepVisualize && isLoaded) toShow.Append(representation);
  }
  if (changesModes) {
    SwitchPrdReps(toVisu, "VisuMode");
    SwitchPrdReps(toDesign, "EditMode");
  }
  VisualizePrdReps(toShow);
}
