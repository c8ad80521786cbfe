#include "product/publications/KIVPrsPubImpacts.h"

#include <algorithm>
#include <unordered_set>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationImpacts.h"
#include "product/publications/PrdPublicationLinks.h"

KIV_DEFINE_CLASS(KIVPrsPubImpacts, KIVFrmDialog, KIVImplementation)

namespace {

constexpr const char* kCatalog = "KIVPrsPubImpacts";
constexpr unsigned kRenameStyle = 3585;
constexpr unsigned kImpactsStyle = 3073;

template <class List>
List* OrEmpty(List* list) {
  return list ? list : new List;
}

/// The elements of a list at the given rows, which count from 0.
template <class List>
List Pick(const List& list, const KIVRawCollint& rows) {
  List picked;
  for (const int row : rows) {
    if (row < list.Size()) picked.Append(list[row + 1]);
  }
  return picked;
}

/// The feature that stores the path by which an object points at a publication. For a copy this is
/// its reference, unless the object is a connection whose copy has ends of its own.
KIVISpecObject_var PathKeeperOf(KIVISpecObject_var object) {
  const auto hasOwnPath = [](const KIVBaseUnknown_var& family) {
    return KIVSpecIsLocalValue(family, kPrdKeys.CONNECTORSFAMILY_ToPublicNames) == S_OK;
  };
  while (KIVSpecCopies::IsCopy(object) &&
         std::ranges::none_of(TakeList(KIVISpecAttrAccess_var(object)->ListValues(
                                  kPrdKeys.CONNECTION_ToConnectorsFamily)),
                              hasOwnPath)) {
    object = object->GetReference();
  }
  return object;
}

/// Undo record: the object no longer uses the publication. An undo registers the object again,
/// since its path then leads to the publication again.
class LettingGo final : public KIVPrdSmallRecord {
 public:
  LettingGo(const KIVBaseUnknown_var& object, const KIVIPrdInverseLink_var& publication)
      : m_object(object),
        m_publication(publication),
        m_depth(publication ? publication->GetInverseLinkDepth(object) : 0) {}

  void Run() {
    if (const KIVIPublicationImpacts_var user = m_object) user->Reconnect();
    if (const KIVICstChanged_var user = m_object) user->OnConnectorRemoved(nullptr);
    Redo();
  }

  void Redo() override {
    if (m_publication) m_publication->RemoveInverseLink(m_object);
  }

  void Refuse() override {
    if (m_publication) m_publication->AddInverseLink(m_object, m_depth);
  }

 private:
  KIVBaseUnknown_var m_object;
  KIVIPrdInverseLink_var m_publication;
  int m_depth;
};

}  // namespace

KIVPrsPubImpacts::KIVPrsPubImpacts(KIVIProduct* product, KIVListValKIVBaseUnknown_var* impacted,
                                   const KIVUnicodeString& newName, const KIVUnicodeString& oldName,
                                   KIVListValKIVBaseUnknown_var* publications)
    : KIVFrmDialog(KIVApplicationFrame::GetMainWindow(), "Warning", kRenameStyle),
      m_product(product),
      m_impacted(OrEmpty(impacted)),
      m_publications(OrEmpty(publications)),
      m_newName(newName),
      m_oldName(oldName) {
  Show();
}

KIVPrsPubImpacts::KIVPrsPubImpacts(KIVIProduct* product, KIVListValKIVBaseUnknown_var* impacted,
                                   KIVRawCollint* deltas,
                                   KIVListValKIVBaseUnknown_var* publications)
    : KIVFrmDialog(KIVApplicationFrame::GetMainWindow(), "Warning", kImpactsStyle),
      m_product(product),
      m_impacted(OrEmpty(impacted)),
      m_publications(OrEmpty(publications)),
      m_deltas(OrEmpty(deltas)) {
  Show();
}

void KIVPrsPubImpacts::Show() {
  Build();
  FillMultiList();
  SetOKTitle(KIVMsgCatalog::BuildMessage(kCatalog, "BoutonOK.Title", nullptr, 0, GetOKTitle()));
  SetCancelTitle(
      KIVMsgCatalog::BuildMessage(kCatalog, "BoutonCalcel.Title", nullptr, 0, GetCancelTitle()));
  SetVisibility(KIVDlgShow);
}

// Widgets appear in the order of their making.
void KIVPrsPubImpacts::Build() {
  auto* const frame = new KIVDlgFrame(this, "Frame");
  new KIVDlgLabel(frame, "Texte1");
  m_list = new KIVDlgMultiList(frame, "MultiList");
  new KIVDlgLabel(frame, "Texte2");
  FillMultiListTitles();
  WatchNotification(this, GetOkNotification(),
                    &KIVPrsPubImpacts::OnKIVPrsPubImpactsDiaOKNotification);
  WatchNotification(this, GetCancelNotification(),
                    &KIVPrsPubImpacts::OnKIVPrsPubImpactsDiaCANCELNotification);
}

void KIVPrsPubImpacts::FillMultiListTitles() {
  KIVListValKIVUnicodeString titles{"Type", "Name", "Source"};
  GetResourceValueFromKey("Title1", titles[1]);
  GetResourceValueFromKey("Title2", titles[2]);
  GetResourceValueFromKey("Title3", titles[3]);
  m_list->SetColumnTitles(titles);
}

void KIVPrsPubImpacts::FillMultiList() {
  KIVListValKIVUnicodeString* columns[3] = {};
  PrdGetObjectInformations(m_impacted.get(), columns[0], columns[1], columns[2]);
  for (int column = 0; column < 3; ++column) {
    const std::unique_ptr<KIVListValKIVUnicodeString> texts(OrEmpty(columns[column]));
    for (const KIVUnicodeString& text : *texts) m_list->SetColumnItem(column, text);
  }
  m_list->SelectAll();
}

void KIVPrsPubImpacts::OnKIVPrsPubImpactsDiaOKNotification(KIVCommand*, KIVNotification*, void*) {
  KIVRawCollint rows;
  m_list->GetSelection(rows);
  ReconnectOnly(rows);
  RequestDelayedDestruction();
}

void KIVPrsPubImpacts::OnKIVPrsPubImpactsDiaCANCELNotification(KIVCommand*, KIVNotification*,
                                                               void*) {
  ReconnectOnly({});
  RequestDelayedDestruction();
}

void KIVPrsPubImpacts::ReconnectOnly(const KIVRawCollint& selected) {
  // An object and its copies share one path. The path follows the rename when the user selects the
  // row of any of them.
  const auto keeperAt = [&](int row) { return PathKeeperOf((*m_impacted)[row + 1]); };
  std::unordered_set<KIVISpecObject_var> followers;
  for (const int row : selected) followers.insert(keeperAt(row));
  KIVRawCollint rows, others;
  for (int row = 0; row < m_impacted->Size(); ++row) {
    (followers.contains(keeperAt(row)) ? rows : others).Append(row);
  }
  Reconnect(rows, m_newName, m_oldName);
  if (others.IsEmpty()) return;
  // The user does not want the objects in `others` to follow the rename. Their paths have the
  // former name, by which the publication would still be found. So they are released, and wait for
  // another publication of that name.
  if (!m_deltas) Reconnect(others, m_oldName, m_newName);
  Release(others);
  // Release also unregisters the copies of each object. Here the copies register again that have a
  // path of their own and keep using the publication.
  for (const int row : rows) PrdFollowPath((*m_impacted)[row + 1]);
}

void KIVPrsPubImpacts::Reconnect(const KIVRawCollint& rows, const KIVUnicodeString& newName,
                                 const KIVUnicodeString& oldName) {
  KIVListValKIVBaseUnknown_var objects = Pick(*m_impacted, rows);
  KIVListValKIVBaseUnknown_var publications = Pick(*m_publications, rows);
  if (m_deltas) {
    KIVRawCollint deltas = Pick(*m_deltas, rows);
    ReconnectElementsAfterImpacts(m_product, &objects, &deltas, &publications);
  } else {
    ReconnectElementsAfterNameChange(m_product, &objects, newName, oldName, &publications);
  }
}

void KIVPrsPubImpacts::Release(const KIVRawCollint& rows) {
  // Make the records of all objects before any of them runs. Each record reads the depth at which
  // its object is registered, and running a record also unregisters the copies of its object.
  std::vector<KIV_var<LettingGo>> releases;
  for (const int row : rows) {
    const KIVBaseUnknown_var holder =
        row < m_publications->Size() ? (*m_publications)[row + 1] : nullptr;
    releases.push_back(KIVNew<LettingGo>((*m_impacted)[row + 1], holder));
  }
  const KIVISpecObject_var changed = m_product ? m_product->GetReferenceProduct() : nullptr;
  KIVSpecTransaction* const transaction = changed ? KIVSpecGetCurrentTransaction(changed) : nullptr;
  for (const KIV_var<LettingGo>& release : releases) {
    release->Run();
    if (transaction) (void)transaction->Register(release);
  }
}
