/*
 * Provides the document type "Test" and the helpers with which the document tests build, save,
 * open and inspect small documents. The constructor defines the feature catalog that Node() and
 * Key() read, so it must run before any helper that makes features or reads attributes. The exits
 * of a test document write to the record behind Observed(), where the tests read the calls and
 * place their hooks. A typical path is New, Use and SaveAs, then a reset of the session, then Open
 * and a look at the parts and errors. Positions in the platform's lists count from 1.
 */
#include "platform/document/tests/DocumentTest.h"

#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVInit.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"

namespace {

// Key() looks these names up at run time, so a name changed here must also change wherever a
// helper or test passes it.
constexpr const char* kCatalog = R"(
startup Node
  Text     text
  Parts    list owned
  Partner  pointing
  Outside  external
)";

// The third argument must be the name under which the constructor defines the catalog.
KIVOsmSUHandler Node() { return {"Node", "", "DocumentTests.feat"}; }

// Folder and ending are dropped: "copied/Pump.Test" gives "Pump". Documents of the same name in
// two folders therefore look alike in the lists of names.
std::string NameOf(const KIVDocument* document) {
  return std::filesystem::path(document->displayName().ConvertToChar()).stem();
}

}  // namespace

TestDocuments& Observed() { return KIVSessionState<TestDocuments>(); }

class TestDocument final : public KIVInit, public KIVIDocPersistencyExits {
  KIV_CLASS(TestDocument)

 public:
  void Init(unsigned char) override {
    const KIVDocument_var document(this);
    // Noted before the references are followed, so a user's "start" comes before the "start" of
    // each document that it brings in.
    Note("start", document);
    KIVIACreateRootContainer(document, "TestCont", "KIVIContainer", "KIVFeatCont");
    const KIVIContainer_var container = GetRootContainer("KIVIContainer");
    for (const KIVISpecObject_var member : container->ListMembersHere("KIVISpecObject")) {
      // A document loaded by this runs its own start-up, which does the same. Opening the line
      // thus brings the pump, and the pump brings the bolt.
      member->GetReference();
    }
    // The hook runs last, when the references have been followed. The check is needed because an
    // empty std::function throws when called.
    if (Observed().onStartUp) Observed().onStartUp(*document);
  }

  KIVBaseUnknown_var GetRootContainer(const char* interfaceName) override {
    return KIVDocument_var(this)->GetRootContainer(interfaceName);
  }

  HRESULT ExecuteBeforeLoad(KIVDocument* document) override { return Note("load", document); }
  HRESULT ExecuteAfterLoad(KIVDocument* document) override { return Note("loaded", document); }
  HRESULT ExecuteBeforeSave(KIVDocument* document) override {
    // The hook comes before the note: if it saves another document, that one's calls stand first
    // in the list.
    if (Observed().onSave) Observed().onSave(*document);
    return Note("save", document);
  }
  HRESULT ExecuteAfterSave(KIVDocument* document) override {
    if (Observed().onSaved) Observed().onSaved(*document);
    return Note("saved", document);
  }

 private:
  /// What each persistency exit returns: a failure, which must not stop an open or a save.
  struct Failure {
    operator HRESULT() const { return E_FAIL; }
  };
  static Failure Note(const std::string& call, const KIVDocument* document) {
    // An entry has the form "save Pump".
    Observed().calls.push_back(call + " " + NameOf(document));
    return {};
  }
};

KIV_LATE_TYPE("Test", "KIVDocument")
KIV_DEFINE_CLASS(TestDocument, KIVBaseUnknown, KIVCodeExtension, "Test")
KIV_TIE(KIVInit, TestDocument)
KIV_TIE(KIVIDocPersistencyExits, TestDocument)

DocumentTest::DocumentTest() {
  // Runs again for each test, since each has its own fixture. Any success code will do.
  EXPECT_TRUE(SUCCEEDED(KIVDefineCatalog("DocumentTests.feat", kCatalog)));
}

KIVDocument* DocumentTest::New(const std::string& name) {
  KIVDocument* document = nullptr;
  KIV_ASSERT(Services::New("Test", document, name + ".Test") == S_OK);
  // This first node is the one that RootOf gives back.
  Node().Instanciate(name, ContainerOf(document));
  return document;
}

void DocumentTest::SaveAs(KIVDocument* document, const std::string& name) const {
  KIV_ASSERT(Services::SaveAs(document, PathOf(name)) == S_OK);
}

KIVDocument* DocumentTest::Open(const std::string& name) const {
  KIVDocument* document = nullptr;
  KIV_ASSERT(Services::Open(PathOf(name), document) == S_OK);
  return document;
}

// The pump gets its bolt before the line uses the pump, so the line makes its instance from a pump
// that is complete.
void DocumentTest::SaveLinePumpBolt(const std::string& subfolder) const {
  KIVDocument *line = New("Line"), *pump = New("Pump"), *bolt = New("Bolt");
  SetText(RootOf(bolt), "M8");
  Use(pump, bolt);
  Use(line, pump);
  // One save must write all three files: the tests go on with Pump.Test and Bolt.Test beside
  // Line.Test.
  SaveAs(line, subfolder + "Line");
  KIVResetSession();
}

KIVIContainer_var DocumentTest::ContainerOf(KIVDocument* document) {
  return document->GetRootContainer("KIVIContainer");
}

KIVISpecObject_var DocumentTest::RootOf(KIVDocument* document) {
  // The caller owns the returned list, so it is held here until the first root has been taken from
  // it.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(
      KIVIDocRoots_var(document)->GiveDocRoots());
  return roots ? (*roots)[1] : nullptr;
}

KIVISpecObject_var DocumentTest::AddNode(KIVISpecObject* father, const char* name) {
  const KIVISpecObject_var node = Node().Instanciate(name, father->GetFeatContainer());
  KIV_ASSERT(KIVISpecAttrAccess_var(father)->AppendSpecObject(Key("Parts"), node) == S_OK);
  return node;
}

// The instance lives in the container of `user` and refers to the root of `used`. It is appended
// last, so the n-th use of a fresh document is PartOf(root, n).
KIVISpecObject_var DocumentTest::Use(KIVDocument* user, KIVDocument* used) {
  const KIVISpecAttrAccess_var father(RootOf(user));
  const KIVISpecObject_var instance = RootOf(used)->Instanciate("use", ContainerOf(user));
  KIV_ASSERT(father->AppendSpecObject(Key("Parts"), instance) == S_OK);
  return instance;
}

KIVISpecObject_var DocumentTest::PartOf(KIVISpecObject* father, int position) {
  return KIVISpecAttrAccess_var(father)->GetSpecObject(Key("Parts"), position);
}

KIVISpecAttrKey* DocumentTest::Key(const char* name) {
  // The key comes from the start-up of "Node" and serves for nodes and for instances of nodes.
  return KIVISpecAttrAccess_var(Node().RetrieveSU())->GetAttrKey(name);
}

void DocumentTest::SetText(KIVISpecObject* node, const char* text) {
  KIV_ASSERT(KIVISpecAttrAccess_var(node)->SetString(Key("Text"), text) == S_OK);
}

std::string DocumentTest::TextOf(KIVISpecObject* node) {
  return KIVISpecAttrAccess_var(node)->GetString(Key("Text")).ConvertToChar();
}

Names DocumentTest::NamesOf(const KIVListPtrKIVDocument& documents) {
  Names names;
  for (const KIVDocument* const document : documents) names.push_back(NameOf(document));
  return names;
}

Names DocumentTest::InSession() { return NamesOf(KIVSession::GetPtrSession()->GetDocuments()); }

Names DocumentTest::TakeErrors() {
  const KIVISaveLoadError_var errors(KIVSession::GetPtrSession());
  Names keys;
  for (int i = 1; i <= errors->GetCount(); ++i) keys.push_back(errors->GetError(i)->GetMsgId());
  // Emptying the list lets the next call show just what has been reported since this one.
  errors->Clear();
  return keys;
}

// Gives "success" for a success code, else the key of the last error, or "no error" if a failure
// left none behind.
std::string DocumentTest::LastError(HRESULT result) {
  if (SUCCEEDED(result)) return "success";
  const KIVError_var error = KIVError::KIVGetLastError(result);
  return error ? error->GetMsgId() : "no error";
}
