/*
 * Uses an opened assembly as a user would: it reads all of it, shows and exports it, edits it,
 * then saves and opens it again. Most results are dropped, because the calls are made to see
 * whether they get through on damaged data. The work of Walk, Show and Edit goes through
 * RunCommand, which runs it in a transaction of the main application and tells an error for the
 * user from any other exception. A KIVApplication must therefore exist before they are called.
 */
#include <exception>

#include "fuzz/Sample.h"
#include "platform/document/file/KIVDocumentDump.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVIVirtualLinkUpdate.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/testing/TestAssembly.h"

namespace {

int failedCommands = 0;  // Outlasts the sessions.

void Follow(const KIVIConnector_var& connector) {
  // Callers pass on whatever they found, so an empty handle is normal here.
  if (!connector) return;
  connector->GiveReferenceObject();
  connector->GiveAssociatedConnectable();
}

void FollowPublications(const KIVIPrdObjectPublisher_var& publisher) {
  KIVListValKIVUnicodeString* names = nullptr;
  publisher->ListPublicationNames(names);
  for (const KIVUnicodeString& name : TakeList(names)) {
    Follow(KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject(name)));
  }
}

void FollowConnections(const KIVIPrdDiscipline_var& discipline) {
  KIVListValKIVBaseUnknown_var* connections = nullptr;
  if (discipline) (void)discipline->ListConnections(connections, nullptr);
  // The copy into a KIVIConnection_var asks each object for that interface; one without it gives
  // an empty handle and is skipped.
  for (const KIVIConnection_var connection : TakeList(connections)) {
    if (!connection) continue;
    for (const auto& connector : TakeList(connection->ListConnectors(nullptr))) Follow(connector);
  }
}

void FollowInputs(const KIVIProduct_var& product) {
  // The call takes a pointer to a list, so it gets one to the local list and the loop below reads
  // what was put there.
  KIVListValKIVBaseUnknown_var inputs, *list = &inputs;
  (void)product->GetObjectsFromContext(1, list);
  for (const KIVIPrdContextInput_var input : inputs) {
    KIVBaseUnknown_var target;
    if (input && SUCCEEDED(input->GetObject(target.Out()))) Follow(target);
  }
}

// This runs for links of every sort, so a link that has no object, product or virtual connector to
// give is expected. The results of both calls are ignored, and Follow accepts the empty connector.
void FollowLink(const KIVIPrdLink_var& link) {
  KIVILinkableObject_var object;
  KIVIProduct_var product;
  KIVIConnector_var connector;
  link->GetLinkType();
  (void)link->Resolve(object.Out(), product.Out(), 0);
  (void)KIVIVirtualLink_var(link)->GetVirtualConnector(connector.Out(), 1);
  Follow(connector);
  KIVIVirtualLinkUpdate_var(link)->IsVirtualLinkUpToDate();
}

// Visits a product first and then what lies below it. Walk starts with 4, so the root and four
// levels under it are seen. The limit also ends the walk when damaged data makes a product contain
// itself.
void WalkProduct(const KIVIProduct_var& product, int levels) {
  PrdInstanceNameOf(product);
  product->GetPartNumber();
  product->GetShapeRep(0);
  KIVMathTransformation position;
  (void)KIVIMovable_var(product)->GetAbsPosition(position);
  FollowPublications(product);
  FollowConnections(product->GetDiscipline("ASMGEOMETRY", false));
  FollowInputs(product);
  if (levels == 0) return;
  for (const auto& component : PrdAllComponentsOf(product)) WalkProduct(component, levels - 1);
}

}  // namespace

void RunCommand(const std::function<void()>& work) {
  // The transaction would keep an exception to itself.
  std::exception_ptr finding;
  (void)KIVApplication::MainApplication()->Transaction([&] {
    try {
      work();
    } catch (const std::exception& exception) {
      // Both kinds of exception are counted. A KIVThrownError is an error for the user and stops
      // at the transaction; another one, such as std::out_of_range, is kept in `finding` as well.
      ++failedCommands;
      if (!dynamic_cast<const KIVThrownError*>(&exception)) finding = std::current_exception();
      // Thrown on so that the transaction learns of the failure and does not keep a half-done
      // change.
      throw;
    }
  });
  // Rethrown here, outside the transaction, where nothing holds it back from the caller.
  if (finding) std::rethrow_exception(finding);
}

int FailedCommands() { return failedCommands; }

void Walk(const KIVIProduct_var& root) {
  // The products and the links are separate commands, so an error for the user in the first does
  // not keep the second from running.
  RunCommand([&] { WalkProduct(root, 4); });
  RunCommand([&] {
    const KIVIContainer_var container = KIVISpecObject_var(root)->GetFeatContainer();
    for (const auto& link : container->ListMembersHere("KIVIPrdLink")) FollowLink(link);
  });
}

void Show(const KIVIProduct_var& root) {
  RunCommand([&] {
    KIVNavigBox box;
    box.GetController()->SetDepth(4);
    box.AddRoot(root);
    box.Print();
  });
  RunCommand([&] {
    const KIVIAsmBom_var bill = root;
    bill->ComputeBom(nullptr);
    bill->ConvertToTxt();
    KIVIAsmListingReport_var(root)->ComputeListingReport(/*listAll=*/1, nullptr);
  });
  RunCommand([&] {
    KIVDocument* const document = PrdDocumentOf(root);
    KIVDumpDocument(document, KIVDumpDetail::Everything);
    (void)KIVDocumentServices::SaveAs(document, "export.txt", "txt");
    (void)KIVDocumentServices::SaveAs(document, "export.wrl", "wrl");
  });
}

void Edit(const KIVIProduct_var& root) {
  const KIVIAProducts_var father = root;
  // Declared outside the commands because the first one fills it and the later ones use it.
  KIVListValKIVBaseUnknown_var components;
  RunCommand([&] {
    components = PrdAllComponentsOf(root);
    (void)KIVPrdWorkModeServices::ChangeWorkMode("EditMode", root);
    KIVISpecObject_var(root)->Update();
  });
  // The list counts from 1, so the two components used below are at 1 and 2. A root with fewer is
  // left as it is.
  if (components.Size() < 2) return;
  const KIVIProduct_var first = components[1], second = components[2];
  RunCommand([&] {
    KIVIAProduct_var added;
    (void)father->AddComponent(KIVIAProduct_var(first), added.Out());
    (void)KIVIPrdProperties_var(second)->SetInstanceName("Renamed");
    (void)KIVIMovable_var(second)->SetPosition(KIVMathTransformation({}, {1, 2, 3}), nullptr);
    KIVIBlockMovable_var(first)->MakeRigid(nullptr);
    KIVIPrdObjectPublisher_var(root)->Unpublish("Top");
  });
  // The removal is a command of its own and so a step of its own. When both commands went through,
  // the two calls of Undo take back the removal and then the edits, and Redo brings back the
  // edits: the component is there again, named "Renamed".
  RunCommand([&] { (void)father->Remove(second); });
  KIVDocument* const document = PrdDocumentOf(root);
  (void)document->Undo();
  (void)document->Undo();
  (void)document->Redo();
}

void SaveAndReopen() {
  std::vector<KIVUnicodeString> saved;
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    if (document->GetDirty() && SUCCEEDED(KIVDocumentServices::Save(document))) {
      // Paths are kept and not documents, since the reset below ends the session that holds those.
      // A document whose save was refused is not in the list and is not opened again.
      saved.push_back(document->StorageName());
    }
  }
  KIVResetSession();
  for (const KIVUnicodeString& path : saved) TestAssembly::Open(path);
}
