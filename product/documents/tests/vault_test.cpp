// A small connector to a vault, written as an application would write it: docs/data-management.md
// tells what it is asked. The vault keeps documents in a database, and may be away at any question.

#include <gtest/gtest.h>
#include <sqlite3.h>

#include <set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVIPointedSymbols.h"
#include "platform/document/KIVSession.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/system/KIVFiles.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/testing/TestAssembly.h"

namespace {

std::string FileNameOf(const KIVUnicodeString& path) { return KIVToPath(path).filename(); }

class Vault {
 public:
  Vault() {
    sqlite3_open(":memory:", &m_database);
    Run("CREATE TABLE document (name TEXT PRIMARY KEY, content BLOB)", "", "");
    current = this;
  }
  ~Vault() {
    current = nullptr;
    sqlite3_close(m_database);
  }
  Vault(const Vault&) = delete;
  Vault& operator=(const Vault&) = delete;

  void Lock(const std::string& name) {
    if (locked.contains(name)) return;
    Ask(lockThatFails);
    if (name == lockedByAnother) throw std::runtime_error("a colleague works on " + name);
    locked.insert(name);
  }

  /// Stores a file in the vault. A file that could not be stored is tried again at the next
  /// check-in.
  void CheckIn(const KIVUnicodeString& path) {
    waiting.insert(path);
    while (!waiting.empty()) {
      Ask(checkInThatFails);
      const KIVUnicodeString next = *waiting.begin();
      Run("INSERT OR REPLACE INTO document VALUES (?, ?)", FileNameOf(next),
          KIVReadFile(KIVToPath(next)).value());
      waiting.erase(next);
    }
  }

  std::string Fetch(const std::string& name) {
    return Run("SELECT content FROM document WHERE name = ?", name, "");
  }

  static inline Vault* current = nullptr;
  /// Which lock or check-in from now on finds the vault away: 1 is the next one, 0 none.
  int lockThatFails = 0, checkInThatFails = 0;
  std::string lockedByAnother;
  std::set<std::string> locked;
  std::set<KIVUnicodeString> waiting;

 private:
  static void Ask(int& failsAt) {
    if (failsAt > 0 && --failsAt == 0) throw std::runtime_error("the vault is away");
  }

  std::string Run(const char* sql, const std::string& name, const std::string& content) {
    sqlite3_stmt* statement = nullptr;
    EXPECT_EQ(sqlite3_prepare_v2(m_database, sql, -1, &statement, nullptr), SQLITE_OK);
    sqlite3_bind_text(statement, 1, name.data(), name.size(), SQLITE_STATIC);
    sqlite3_bind_blob(statement, 2, content.data(), content.size(), SQLITE_STATIC);
    std::string answer;
    if (sqlite3_step(statement) == SQLITE_ROW) {
      answer.assign(static_cast<const char*>(sqlite3_column_blob(statement, 0)),
                    sqlite3_column_bytes(statement, 0));
    }
    sqlite3_finalize(statement);
    return answer;
  }

  sqlite3* m_database = nullptr;
};

}  // namespace

/// Checks in each file that is written.
class VaultExits final : public KIVIDocPersistencyExits {
  KIV_CLASS(VaultExits)

 public:
  HRESULT ExecuteBeforeLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteAfterLoad(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteBeforeSave(KIVDocument*) override { return S_OK; }
  HRESULT ExecuteAfterSave(KIVDocument* document) override {
    // A document that still counts as changed was not saved, or was written as a copy under another
    // name.
    if (!document->GetDirty()) Vault::current->CheckIn(document->StorageName());
    return S_OK;
  }
};

static int IsVaultThere(KIVBaseUnknown*) { return Vault::current != nullptr; }

KIV_DEFINE_CLASS(VaultExits, KIVBaseUnknown, KIVCodeExtension, "KIVProduct", "KIVPart")
KIV_TIE_IF(KIVIDocPersistencyExits, VaultExits, IsVaultThere)

namespace {

/// Called at the end of each command. Locks the documents that the command has changed. When a lock
/// fails, it throws, and the command is taken back.
void LockChanged(KIVCommand*, int, void*) {
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    if (document->GetDirty()) Vault::current->Lock(FileNameOf(document->StorageName()));
  }
}

struct ConnectorToAVault : testing::Test {
  ConnectorToAVault() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), "Frame");
    line.Save(folder);
    screw.Save(folder);
    application.Subscribe(KIVTransactionEnd, nullptr, nullptr, LockChanged);
  }

  static void SaveAll() {
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      if (document->GetDirty()) Must(KIVDocumentServices::Save(document));
    }
  }

  /// Opens the assembly in an empty folder, and fetches each missing document from the vault.
  std::string DumpOfWhatWasCheckedIn() {
    CloseAllDocuments();
    const TemporaryFolder other;
    const TestAssembly fetched =
        TestAssembly::Open(other.Write("Line.KIVProduct", vault.Fetch("Line.KIVProduct")));
    for (std::vector<KIVDocument*> holders{fetched.Document()}; !holders.empty();) {
      KIVListValKIVBaseUnknown_var ids;
      Must(KIVIPointedSymbols_var(holders.back())->ListPointedDocuments(0, ids));
      holders.pop_back();
      for (const KIVIDocId_var id : ids) {
        if (KIVDocumentServices::GetDocumentInSession(id)) continue;
        const std::string name = FileNameOf(id->GetIdentifier());
        other.Write(name, vault.Fetch(name));
        KIVDocument* document = nullptr;
        Must(KIVDocumentServices::Open(id, document));
        holders.push_back(document);
      }
    }
    return fetched.Dump();
  }

  const TemporaryFolder folder;
  TestApplication application;
  Vault vault;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"}, screw{"Screw"};
  const std::function<void()> commands[6] = {
      [&] { pump.Add(pump.Root(), bolt); },
      [&] {
        KIVIAProduct_var successor;
        Must(KIVIAProducts_var(pump.Root())
                 ->ReplaceProduct(KIVIAProduct_var(pump.Find("Bolt.1")),
                                  KIVIAProduct_var(screw.Root()), 0, successor.Out()));
      },
      [&] { Must(KIVIAProduct_var(pump.Find("Bolt.2"))->SetName("Inlet")); },
      [&] {
        KIVIProduct_var root;
        Must(KIVIPrdReferenceDocStatus_var(line.Find("Frame.1"))->Externalize(root));
      },
      [&] {
        KIVListValKIVBaseUnknown_var pasted;
        Must(KIVSpecClipboard::Copy({line.Find("Pump.1")}));
        Must(KIVSpecClipboard::Paste(line.Root(), "KIVSpecBreakLink", pasted));
      },
      [&] { TestAssembly::Remove(line.Find("Pump.1")); }};
};

TEST_F(ConnectorToAVault, LosesACommandAtMostWhenItIsAway) {
  for (const auto& command : commands) {
    SCOPED_TRACE(&command - commands);
    for (int question = 1;; ++question) {
      vault.locked.clear();
      vault.lockThatFails = question;
      const std::string before = line.Dump();
      const HRESULT result = application.Transaction(command);
      if (std::exchange(vault.lockThatFails, 0) > 0) {  // the command needed fewer locks
        EXPECT_EQ(result, S_OK);
        EXPECT_GT(question, 1);
        break;
      }
      EXPECT_TRUE(FAILED(result));
      EXPECT_EQ(line.Dump(), before);
    }
    vault.checkInThatFails = 1;
    SaveAll();  // writes the files although the vault is away
    EXPECT_EQ(vault.checkInThatFails, 0);
  }
  Must(KIVDocumentServices::Save(line.Document()));
  EXPECT_TRUE(vault.waiting.empty());
  const std::string kept = line.Dump();
  EXPECT_EQ(DumpOfWhatWasCheckedIn(), kept);
}

TEST_F(ConnectorToAVault, TakesBackWhatAColleagueHasLocked) {
  vault.lockedByAnother = "Pump.KIVProduct";
  const std::string before = line.Dump();
  EXPECT_TRUE(FAILED(application.Transaction([&] {
    commands[0]();
    Place(line.Find("Frame.1"), 1, 2, 3);
  })));
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(application.Transaction([&] { Place(line.Find("Frame.1"), 1, 2, 3); }), S_OK);
}

}  // namespace
