// The steps that make no new version: history, files, and what is in session.

#include "platform/feature/KIVFeatureStore.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

bool Replay(Workshop& shop, HRESULT result) {
  Must(result);
  shop.TellViewsOfLooks();
  return result == S_OK;
}

bool Undo(Workshop& shop) { return Replay(shop, shop.diary.Document()->Undo()); }
bool Redo(Workshop& shop) { return Replay(shop, shop.diary.Document()->Redo()); }

bool UndoBesideAnIntruder(Workshop& shop) {
  shop.LetIntruderJoin();
  const HRESULT result = shop.diary.Document()->Undo();  // a failure tells of the program
  if (!shop.intruder->HasThrown()) Must(result);
  shop.TellViewsOfLooks();
  return result != S_FALSE;
}

bool UndoSeveral(Workshop& shop) {
  int count = 0;
  for (unsigned left = 2 + shop.Below(4); left > 0 && Undo(shop); --left) ++count;
  shop.Note(std::to_string(count));
  return count > 1;
}

/// Nobody looks in between, and a command that changes nothing does not end the redo.
bool UndoAndRedo(Workshop& shop) {
  if (!Undo(shop)) return false;
  const KIVIProduct_var component = shop.Any(shop.AllProducts(), [](const KIVIProduct_var& each) {
    return each->GetFatherProduct() && SUCCEEDED(each->GetFatherProduct()->IsReference());
  });
  if (component) {
    shop.application.Do([&] { Must(component->SetPrdInstanceName(NameOf(component).c_str())); });
  }
  Require(Redo(shop), "there is nothing to redo");
  return true;
}

bool FailInACommand(Workshop& shop) {
  bool hasEdited = false;
  const HRESULT result = shop.application.Transaction([&] {
    for (int count = 0; count < 3; ++count) hasEdited |= AnyOf(Edits(), shop).run(shop);
    KIVInputError("given up", "test").raise();
  });
  if (ErrorKeyOf(result) == "no error") Must(result);
  shop.TellViewsOfLooks();
  return hasEdited;
}

bool Save(Workshop& shop) {
  const bool isChanged = shop.diary.Document()->GetDirty();
  shop.SaveAll();
  return isChanged;
}

bool DiscardAndReopen(Workshop& shop) {
  shop.CloseAll();
  shop.OpenAll();
  return true;
}

/// Without force. Of what is saved nothing may stay open then.
void CloseOneByOne() {
  const KIVSession& session = *KIVSession::GetPtrSession();
  for (KIVDocument* const document : session.GetDocuments()) {
    (void)KIVDocumentServices::Remove(document);
  }
  // A document that was never saved stays open while the undo of another one can need it. That one
  // may have been closed after it was asked.
  for (KIVDocument* const document : session.GetDocuments()) {
    if (!document->IsSaved()) (void)KIVDocumentServices::Remove(document);
  }
  std::string left;
  for (const KIVDocument* const document : session.GetDocuments()) {
    left += document->displayName().ConvertToChar() + std::string(" ");
  }
  Require(left.empty(), left + "cannot be closed");
}

bool SaveAndReopen(Workshop& shop) {
  shop.SaveAll();
  const bool sawEachOther = shop.Missing().empty();
  for (auto* const window : shop.Windows()) window->reset();
  CloseOneByOne();
  shop.OpenAll();
  // Who only looks at them is not asked to save them, which would be in a colleague's way.
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    Require(!sawEachOther || !document->GetDirty(),
            document->displayName().ConvertToChar() + std::string(" is changed by its open"));
  }
  return true;
}

/// What others do with the files while nobody has them open. Components without their file stay.
bool LoseAFile(Workshop& shop) {
  const TestDocument& lost = shop.documents[1 + shop.Below(shop.documents.size() - 1)];
  shop.Note(FileNameOf(lost.Path()));
  if (shop.IsAway(lost.Path())) return false;
  shop.SaveAll();
  shop.CloseAll();
  shop.HideFile(lost);
  shop.OpenAll();
  return true;
}

bool FindAFile(Workshop& shop) { return shop.BringFileBack(); }

/// On a document or, in a program with a frame, on any component. The one before is closed.
bool OpenSecondWindow(Workshop& shop) {
  const auto canBeOpened = [](const KIVIProduct_var& product) {
    return !product->GetFatherProduct() || KIVApplicationFrame::GetFrame();
  };
  const KIVIProduct_var root = shop.hasWindow ? shop.Any(shop.AllProducts(), canBeOpened) : nullptr;
  shop.secondWindow.reset();
  if (root) shop.secondWindow = std::make_unique<Window>(root);
  return root != nullptr;
}

/// Loading and showing are no steps of undo: nobody could see what the undo of one does.
void DoWithoutAStep(Workshop& shop, const std::function<void()>& work) {
  const KIVSession& session = *KIVSession::GetPtrSession();
  const bool canTell = !shop.Below(4);
  // Also of pasted copies: what the work loads may belong to them, and so share their history.
  for (KIVDocument* const document : session.GetDocuments()) {
    if (canTell) document->EmptyUndo();
  }
  shop.application.Do(work);
  for (KIVDocument* const document : session.GetDocuments()) {
    Require(!canTell || !KIVFeatureStore::Of(document)->HasHistory(),
            document->displayName().ConvertToChar() + std::string(" has an empty step of undo"));
  }
}

/// Whether the work has changed which documents are open.
bool ChangesSession(Workshop& shop, const std::function<void()>& work) {
  const std::string before = shop.Missing();
  DoWithoutAStep(shop, work);
  return shop.Missing() != before;
}

const TestDocument& AnyDocument(Workshop& shop) {
  const TestDocument& document = shop.documents[shop.Below(shop.documents.size())];
  shop.Note(std::filesystem::path(document.Path().ConvertToChar()).stem());
  return document;
}

// Whatever takes a document out of the session saves first: its changes would be lost.

bool Close(Workshop& shop) {
  KIVDocument* const document = AnyDocument(shop).Document();
  if (!document) return false;
  shop.SaveAll();
  for (auto* const window : shop.Windows()) {
    if ((*window)->document == document) window->reset();
  }
  return SUCCEEDED(KIVDocumentServices::Remove(document));
}

bool Open(Workshop& shop) {
  const std::size_t first = shop.Below(shop.documents.size());
  for (std::size_t next = 0; next < shop.documents.size(); ++next) {
    const TestDocument& document = shop.documents[(first + next) % shop.documents.size()];
    if (document.Document() || shop.IsAway(document.Path())) continue;
    shop.Note(std::filesystem::path(document.Path().ConvertToChar()).stem());
    shop.application.Do([&] { shop.Open(document); });
    shop.OpenWindow();
    return true;
  }
  return false;
}

bool Unload(Workshop& shop) {
  KIVIProduct_var component = shop.Any(shop.AllProducts(), [&](const KIVIProduct_var& each) {
    const KIVIProduct_var reference = each->GetReferenceProduct();
    return reference && reference != each && KIVPrdIsItARootProduct(reference) &&
           reference != shop.plant.Root() && !shop.IsOnView(PrdDocumentOf(reference));
  });
  if (!component) return false;
  shop.SaveAll();
  const bool isBySession = shop.Below(2);
  if (isBySession) shop.Note("by the session");
  // A step of the history that has linked the document holds it: the unload is refused then.
  if (shop.Below(2)) shop.diary.Document()->EmptyUndo();
  return ChangesSession(shop, [&] {
    (void)(isBySession
               ? KIVDocumentServices::Unload({PrdDocumentOf(component->GetReferenceProduct())})
               : KIVPrdLoadServices::Unload(component, nullptr));
  });
}

bool UnloadShape(Workshop& shop) {
  const KIVUnicodeString file = shop.shapes[shop.Below(shop.shapes.size())];
  shop.Note(FileNameOf(file));
  // A look may have opened it. Without one the step has to do, and save, the same.
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(file, document));
  shop.SaveAll();
  return ChangesSession(shop, [&] { (void)KIVDocumentServices::Unload({document}); });
}

bool Load(Workshop& shop) {
  KIVIProduct_var component = shop.Any(shop.AllProducts(), [&](const KIVIProduct_var& each) {
    return !each->GetReferenceProduct() && !shop.IsAway(KIVPrdReferencePath(each));
  });
  return component && ChangesSession(shop, [&] {
           const HRESULT result = KIVPrdLoadServices::Load(component);
           if (shop.away.empty()) Must(result);  // else something below may be missing
         });
}

bool SwitchMode(Workshop& shop, const char* mode) {
  const KIVIPrdWorkMode_var product = shop.hasCache ? shop.Any(shop.AllProducts()) : nullptr;
  if (!product) return false;
  shop.SaveAll();
  const std::string before = shop.Modes();
  DoWithoutAStep(shop, [&] { (void)product->ChangeWorkMode(mode); });
  return shop.Modes() != before;
}

/// With the cache, it reads parts that are not loaded.
bool AskForABill(Workshop& shop) {
  const KIVIAsmBom_var product = shop.Any(shop.AllProducts());
  if (!product) return false;
  DoWithoutAStep(shop, [&] { (void)product->ComputeBom(nullptr); });
  return true;
}

constexpr Step kSessionSteps[] = {
    {"undo", 18, Step::kSession, Undo},
    {"undo several", 4, Step::kSession, UndoSeveral},
    {"undo beside one", 6, Step::kSession, UndoBesideAnIntruder},
    {"undo and redo", 8, Step::kSession, UndoAndRedo},
    {"redo", 26, Step::kSession, Redo},
    {"fail after", 5, Step::kSession, FailInACommand},
    {"save", 3, Step::kSession, Save},
    {"save and reopen", 4, Step::kSession, SaveAndReopen},
    {"discard and reopen", 1, Step::kSession, DiscardAndReopen},
    {"lose a file", 2, Step::kSession, LoseAFile},
    {"find a file again", 6, Step::kSession, FindAFile},
    {"open another window", 6, Step::kSession, OpenSecondWindow},
    {"close", 4, Step::kSession, Close},
    {"open", 6, Step::kSession, Open},
    {"unload", 4, Step::kSession, Unload},
    {"unload a shape", 4, Step::kSession, UnloadShape},
    {"load", 6, Step::kSession, Load},
    {"bill", 6, Step::kSession, AskForABill},
    {"visualization mode", 12, Step::kSession,
     [](Workshop& shop) { return SwitchMode(shop, "VisuMode"); }},
    {"product mode", 12, Step::kSession,
     [](Workshop& shop) { return SwitchMode(shop, "ProdMode"); }},
    {"design mode", 8, Step::kSession, [](Workshop& shop) { return SwitchMode(shop, "EditMode"); }},
};

}  // namespace

std::span<const Step> SessionSteps() { return kSessionSteps; }
