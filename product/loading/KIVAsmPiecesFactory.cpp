/*
 * Makes the features of a product container from start-up prototypes and keeps one server for the
 * part numbers of its references. All work on names goes through BuildPartNumberServer, which
 * fills the server at first use and again after RemoveNameServer has cleared m_isServerFilled. A
 * new reference first settles its name with the server, is then instantiated, and is registered
 * under its part number last. The other features are made without the server. When the container
 * goes, the server is closed.
 */
#include "product/interfaces/KIVIAsmPiecesFactory.h"

#include <utility>

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVIOsmRemoveExits.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/loading/KIVPrdGhostCBManager.h"
#include "product/loading/KIVProdContImpl.h"
#include "product/loading/PrdLastLoggedPart.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdHandOver.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"
#include "product/naming/KIVAliasModification.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVNameServerModification.h"
#include "product/naming/PrdEditedNames.h"
#include "product/naming/PrdPartNumbers.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// A reference of this name is kept out of the part numbers of a loaded document.
constexpr char kNoPartNumber[] = "NUMBER_0";

/// Gives a new bag or representation the current version.
KIVISpecObject_var MarkCurrent(KIVISpecObject_var feature, KIVISpecAttrKey* versionKey) {
  // A null feature, which Create returns when there is no container, comes back as null, so the
  // result of Create can be passed in unchecked.
  if (const KIVISpecAttrAccess_var values = feature) {
    (void)values->SetInteger(versionKey, KIVPrdVersion3);
  }
  return feature;
}

}  // namespace

/// Makes the features of a product container and owns the server of its part numbers.
class KIVAsmPiecesFactory final : public KIVIOsmRemoveExits,
                                  public KIVIAsmPiecesFactory,
                                  public KIVICollectionAlias {
  KIV_CLASS(KIVAsmPiecesFactory)

 public:
  // KIVIAsmPiecesFactory

  KIVISpecObject_var ReservedPiece1() override { return nullptr; }
  KIVISpecObject_var ReservedPiece2() override { return nullptr; }
  KIVISpecObject_var ReservedPiece3() override { return nullptr; }

  KIVISpecObject_var CreateReferenceProduct(const KIVUnicodeString& partNumber,
                                            unsigned char uniqueName,
                                            KIVISpecObject* prototype) override {
    // The server is missing only when there is no container, and then nothing could be
    // instantiated either.
    const KIVHybridNameServer_var server = BuildPartNumberServer();
    if (!server) return nullptr;

    const bool unnamed = partNumber.IsEmpty();
    // An empty part number is replaced by the piece name for a product, which then serves as the
    // base for the server.
    const KIVUnicodeString wanted =
        unnamed ? KIVPrdCreatePieceName(KIVAsmProductPiece, 0) : partNumber;
    KIVUnicodeString name = wanted;
    // With "Bolt" already taken, uniqueName 0 keeps "Bolt" as it is, while uniqueName 1 lets the
    // server make another name from it. An unnamed product always asks the server. Since name
    // starts as wanted, a CreateName that fails without touching it leaves wanted in use.
    if (unnamed || (uniqueName && FAILED(server->IsFree(wanted)))) {
      (void)server->CreateName(wanted, name);
    }

    KIVISpecObject_var feature = ChoosePrototype(prototype)->Instanciate(name, this);
    if (!feature) return nullptr;
    MakeReference(feature, name);
    // A feature that does not answer KIVIProduct is still returned, but gets no bag of
    // representations and no watch on edited names.
    if (const KIVIProduct_var product = feature) {
      GetBagOfReps(product, KIVRep3D, 1, 1);
      PrdWatchEditedNames(product);
    }
    return feature;
  }

  KIVISpecObject_var CreateConnection(const KIVUnicodeString& name) override {
    return Create<CONNECTION>(name);
  }
  KIVISpecObject_var CreateConnector(const KIVUnicodeString& name) override {
    return Create<CONNECTOR>(name);
  }
  KIVISpecObject_var CreateConnectorsFamily(const KIVUnicodeString& name) override {
    return Create<CONNECTORSFAMILY>(name);
  }
  KIVISpecObject_var CreateDiscipline(const KIVUnicodeString& name) override {
    return Create<ASMDISCIPLINE>(name);
  }
  KIVISpecObject_var CreateGeometry(const KIVUnicodeString& name) override {
    return Create<ASMGEOMETRY>(name);
  }
  KIVISpecObject_var CreateBagRep(const KIVUnicodeString& name) override {
    return MarkCurrent(Create<PRDBAGREP>(name), kPrdKeys.PRDBAGREP_Version);
  }
  KIVISpecObject_var CreateRep(const KIVUnicodeString& name) override {
    return MarkCurrent(Create<PRDREP>(name), kPrdKeys.PRDREP_Version);
  }
  KIVISpecObject_var CreatePrdConnection(const KIVUnicodeString& name) override {
    return Create<PRDCONNECTION>(name);
  }
  KIVISpecObject_var CreatePrdLink(const KIVUnicodeString& name) override {
    return Create<PRDLINK>(name);
  }
  KIVISpecObject_var CreateCxLink(const KIVUnicodeString& name) override {
    return Create<PRDCXLINK>(name);
  }
  KIVISpecObject_var CreateCxLinks(const KIVUnicodeString& name) override {
    return Create<PRDCXLINKS>(name);
  }

  HRESULT CreateCtxInput(KIVISpecObject*& feature) override {
    // With this flag on, a context input is the same kind of feature that CreateInput makes.
    if (KIVPrdDevelFlags::ProtoRefRef()) return CreateInput(feature);
    return PrdHandOver(Create<PRDCTXINPUT>(""), feature);
  }
  HRESULT CreateCtxRepository(KIVISpecObject*& feature) override {
    return PrdHandOver(Create<PRDCTXREPO>(""), feature);
  }
  HRESULT CreateInput(KIVISpecObject*& feature) override {
    return PrdHandOver(Create<KIVAsmDef_H_INPUT>(""), feature);
  }

  // KIVICollectionAlias

  HRESULT GetNameServer(KIVINameServer*& server, unsigned char& built) override {
    // Must be read before BuildPartNumberServer, which sets the flag. The first call reports built
    // as 1 and the next one 0. After RemoveNameServer it is 1 again, although the server object is
    // the same, because its names were read anew.
    const bool existed = m_isServerFilled;
    // Detach leaves the caller with a reference to release.
    server = KIVINameServer_var(BuildPartNumberServer()).Detach();
    built = server && !existed;
    return server ? S_OK : E_FAIL;
  }

  HRESULT GetNameServer(KIVINameServer*& server) override {
    unsigned char built = 0;
    return GetNameServer(server, built);
  }

  HRESULT ModifyAlias(KIVIAlias* alias, const KIVUnicodeString& oldName,
                      const KIVUnicodeString& newName, unsigned char undoable) override {
    const KIVHybridNameServer_var server = BuildPartNumberServer();
    if (!server || !alias) return E_FAIL;
    (void)server->Remove(oldName, alias);
    (void)server->AddObject(newName, alias);
    // The record keeps both names and the server, so it is made only when the caller wants the
    // renaming to be undoable.
    if (undoable) PrdRecordForUndo<KIVAliasModification>(alias, server, oldName, newName, alias);
    KIVIAlias_var holder;
    // The results of Remove and AddObject are ignored, and this lookup decides instead. E_FAIL
    // here means that the new name leads to another alias or to none, not that nothing was
    // changed.
    return SUCCEEDED(server->GetItem(newName, holder.Out())) && holder == alias ? S_OK : E_FAIL;
  }

  HRESULT AddObject(KIVIAlias* alias) override {
    const KIVHybridNameServer_var server = BuildPartNumberServer();
    return server && alias ? server->AddObject(alias->GetAlias(), alias) : E_FAIL;
  }

  HRESULT RemoveObject(KIVIAlias* alias) override {
    const KIVHybridNameServer_var server = BuildPartNumberServer();
    // The name is read from the alias at this moment, so call this while the alias still has the
    // name it is registered under. For a renamed alias use ModifyAlias, which is given the old
    // name.
    return server && alias ? server->Remove(alias->GetAlias(), alias) : E_FAIL;
  }

  HRESULT AddSubset(KIVICollectionAlias* collection) override {
    const KIVHybridNameServer_var server = BuildPartNumberServer();
    return server && collection ? server->AddSubset(collection) : E_FAIL;
  }

  /// Makes the next use of the server read the names of this container again. The server itself
  /// stays, with the part numbers of other documents and the links to their servers.
  HRESULT RemoveNameServer() override {
    m_isServerFilled = false;
    return S_OK;
  }

  // The end of the container

  HRESULT RemoveExits() override {
    if (const KIVIContainer_var container = this) {
      for (const KIVBaseUnknown_var& member : container->ListMembersHere("KIVIProduct")) {
        // Members that nobody has used as a product yet are not watched.
        if (const auto product = KIVIProduct_var::Existing(member)) {
          KIVPrdGhostCBManager::RemoveGhostCB(product);
        }
      }
    }
    return S_OK;
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    // The flag is cleared and m_server emptied before Close runs, so a call that comes back here
    // meanwhile does not meet a server that is closing. The exchanged handle keeps the server
    // alive until Close returns.
    if (to == KIVComponentGone && m_server) {
      m_isServerFilled = false;
      std::exchange(m_server, nullptr)->Close();
    }
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  // The start-up name is a template argument, so each Create method differs only in the prototype
  // it picks. The result is null without a container.
  template <const KIVUnicodeString& startUp>
  KIVISpecObject_var Create(const KIVUnicodeString& name) {
    const KIVIContainer_var container(this);
    return container ? PrdStartUp<startUp>()->Instanciate(name, container) : nullptr;
  }

  // The caller's prototype comes first, then the part that was logged last, and the general
  // ASMPRODUCT start-up only when there is neither.
  static KIVISpecObject_var ChoosePrototype(KIVISpecObject* given) {
    if (given) return given;
    if (KIVISpecObject_var logged = KIVBaseUnknown_var::Adopt(PrdGetLastLoggedPart()))
      return logged;
    return PrdStartUp<ASMPRODUCT>();
  }

  /// Makes the feature a reference with this part number. A feature that was made from a prototype
  /// of older data may lack some of the attributes; writing those does nothing.
  void MakeReference(const KIVISpecObject_var& feature, const KIVUnicodeString& partNumber) {
    const KIVISpecAttrAccess_var values(feature);
    if (!values) return;
    // Existing is enough here: if no extension has been made yet, there is no flag to reset. The
    // feature then becomes a reference by pointing to itself in ASMPRODUCT_RefProduct.
    if (const auto product = KIVProductExtCalls_var::Existing(feature)) {
      product->ResetReferenceFlag();
    }
    (void)values->SetSpecObject(kPrdKeys.ASMPRODUCT_RefProduct, feature);
    (void)values->SetString(kPrdKeys.ASMPRODUCT_PartNumber, partNumber);
    // Comes after the part number is stored, because AddObject asks the alias for its name instead
    // of taking it as an argument.
    if (const KIVIAlias_var alias = feature) {
      (void)AddObject(alias);
      PrdRecordForUndo<KIVNameServerModification>(feature, this, alias);
    }
    (void)values->SetInteger(kPrdKeys.ASMPRODUCT_PrdVersion, KIVPrdVersion3);
  }

  /// The server, filled from the container at first use. Empty without a container.
  KIVHybridNameServer_var BuildPartNumberServer() {
    // There are three cases. A filled server is returned at once; one that RemoveNameServer marked
    // is refreshed in place; and if there is none, a new one is made and filled.
    if (m_isServerFilled) return m_server;
    const KIVIContainer_var container(this);
    if (!container) return nullptr;

    // The list for the server holds plain pointers. This second list holds references, which keep
    // the aliases alive until the server has read them, since each loop variable releases its own.
    KIVListVal<KIVIAlias_var> held;
    KIVListPtrKIVIAlias aliases;
    for (const KIVIProduct_var& reference : PrdListContainerReferences(container)) {
      const KIVIAlias_var alias(reference);
      if (!alias) continue;
      if (alias->GetAlias() == kNoPartNumber) {
        // On a refill the server may still know this alias from earlier, for instance through
        // AddObject, so leaving it out of the list is not relied on.
        if (m_server) (void)m_server->Remove(kNoPartNumber, alias);
        continue;
      }
      held.Append(alias);
      aliases.Append(alias);
    }
    // Set before the server reads the aliases. A call that comes back here during Refresh or
    // InitWithList then gets the present server and does not start to fill it again.
    m_isServerFilled = true;
    if (m_server) {
      m_server->Refresh(aliases);
      return m_server;
    }
    // The member is set before InitWithList for the same reason: with the flag already true, a
    // nested call returns m_server as it is.
    const KIVHybridNameServer_var server = m_server = KIVNew<KIVHybridNameServer>();
    (void)server->InitWithList(aliases);
    if (const KIVICollectionAlias_var session = KIVSession::GetPtrSession()) {
      // A failure to link the session's collection does not keep the server from being returned.
      KIVPrdPrivateServices::ReleaseError(server->AddSubset(session));
    }
    return server;
  }

  // Survives RemoveNameServer and is dropped only when the component is gone.
  KIVHybridNameServer_var m_server;
  // True only while m_server is set. False with a server present means that its names must be read
  // again before use.
  bool m_isServerFilled = false;
};

// A data extension, because the server and its flag must last from one call to the next.
KIV_DEFINE_CLASS(KIVAsmPiecesFactory, KIVBaseUnknown, KIVDataExtension, "KIVProdCont")
KIV_TIE(KIVIOsmRemoveExits, KIVAsmPiecesFactory)
KIV_TIE(KIVIAsmPiecesFactory, KIVAsmPiecesFactory)
KIV_TIE(KIVICollectionAlias, KIVAsmPiecesFactory)
