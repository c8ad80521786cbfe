// The instance names below a product. The name server is filled once. Afterwards every change is
// entered in it. Renames are recorded for undo, and a removed component gives up its name until an
// undo.

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/system/KIVDownCast.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/naming/KIVAliasModification.h"
#include "product/naming/KIVEPrdBaseProperties.h"
#include "product/naming/PrdNameServers.h"

HRESULT KIVEPrdBaseProperties::GetNameServer(KIVINameServer*& server, unsigned char& built) {
  built = !IsServerFilled();
  server = KIVINameServer_var(BuildNameServer()).Detach();
  return S_OK;
}

HRESULT KIVEPrdBaseProperties::GetNameServer(KIVINameServer*& server) {
  unsigned char built = 0;
  return GetNameServer(server, built);
}

HRESULT KIVEPrdBaseProperties::ModifyAlias(KIVIAlias* alias, const KIVUnicodeString& oldName,
                                           const KIVUnicodeString& newName,
                                           unsigned char undoable) {
  if (!alias) return E_FAIL;
  KIVBasicNameServer* const server = BuildNameServer();
  // If the name were removed and added again, another object that waits for it would get it.
  if (oldName == newName && PrdHolderOf(server, newName) == alias) return S_OK;
  (void)server->Remove(oldName, alias);
  const HRESULT result = server->AddObject(newName, alias);
  NoteComponent(alias);

  // The undo record gets both names even when the server has refused the new one. The server may
  // have been filled after the name was written, and a conflict has to be undone too.
  if (undoable) PrdRecordForUndo<KIVAliasModification>(this, server, oldName, newName, alias);
  return result;
}

HRESULT KIVEPrdBaseProperties::AddObject(KIVIAlias* alias) {
  if (!alias) return E_FAIL;
  const HRESULT result = BuildNameServer()->AddObject(alias->GetAlias(), alias);
  NoteComponent(alias);
  return result;
}

HRESULT KIVEPrdBaseProperties::RemoveObject(KIVIAlias* alias) {
  return BuildNameServer()->RemoveObject(alias);
}

HRESULT KIVEPrdBaseProperties::RemoveNameServer() {
  if (!m_rare) return S_OK;
  KIVListPtrKIVIAlias none;
  if (m_rare->server) (void)m_rare->server->InitWithList(none);
  m_rare->isServerFilled = false;
  return S_OK;
}

HRESULT KIVEPrdBaseProperties::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentRemoved) GiveUpName();
  if (to == KIVComponentLive) TakeNameBack();
  if (to == KIVComponentGone) {
    if (m_listedIn && from == KIVComponentLive) (void)m_listedIn->RemoveObject(this);
    (void)RemoveNameServer();
    m_listedIn = nullptr;
    if (m_rare) m_rare->server = nullptr;
  }
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

KIVEPrdBaseProperties::Rare& KIVEPrdBaseProperties::MakeRare() {
  if (!m_rare) m_rare = std::make_unique<Rare>();
  return *m_rare;
}

KIVBasicNameServer* KIVEPrdBaseProperties::Server() {
  KIVPin<KIVBasicNameServer>& server = MakeRare().server;
  if (!server) server = KIVNew<KIVBasicNameServer>().Get();
  return server;
}

KIVBasicNameServer* KIVEPrdBaseProperties::BuildNameServer() {
  if (IsServerFilled()) return m_rare->server;
  KIVListPtrKIVIAlias aliases;
  for (const KIVIAlias_var name : TakeList(KIVISpecAttrAccess_var(this)->ListValues(
           kPrdKeys.ASMPRODUCT_Component, "KIVIPrdProperties"))) {
    aliases.Append(name);  // the alias exists as long as the component
  }
  (void)Server()->InitWithList(aliases);  // conflicts are recorded, not refused
  for (KIVIAlias* const alias : aliases) NoteComponent(alias);
  // Only a reference is told of changes to its components. The server of an instance is filled
  // again each time.
  m_rare->isServerFilled = PrdIsReference(this);
  return m_rare->server;
}

void KIVEPrdBaseProperties::NoteComponent(KIVIAlias* component) {
  if (auto* const own = KIVDownCast<KIVEPrdBaseProperties>(component)) {
    own->m_listedIn = m_rare->server;
  }
}

void KIVEPrdBaseProperties::GiveUpName() {
  const KIVISpecObject_var feature(this);
  if (KIVSpecCopies::IsCopy(feature)) return;
  if (PrdIsReference(this)) {
    MakeRare().nameGivenUp = GetAlias();
    if (const auto partNumbers = PrdPartNumbersOf(feature)) (void)partNumbers->RemoveObject(this);
    return;
  }

  // While this component is removed, the father's name server can be filled without it. The
  // component remembers the server, so that an undo can enter it again.
  const KIV_var<KIVEPrdBaseProperties> father = KIVIAlias_var(feature->GetFather());
  if (father) m_listedIn = father->Server();
  const bool wasListed = m_listedIn && SUCCEEDED(m_listedIn->RemoveObject(this));
  if (wasListed || father) MakeRare().nameGivenUp = GetAlias();
}

void KIVEPrdBaseProperties::TakeNameBack() {
  if (!m_rare || m_rare->nameGivenUp.IsEmpty()) return;
  const KIVUnicodeString name = std::exchange(m_rare->nameGivenUp, "");
  if (m_listedIn) {
    // when another component has the name now, this one is recorded as a conflict
    (void)m_listedIn->AddObject(name, this);
  } else if (const auto partNumbers = PrdPartNumbersOf(this)) {
    (void)partNumbers->ModifyAlias(this, "", name, 0);  // a conflict is recorded here too
  }
}
