#pragma once

// Builders for tests. They go the way of a command, through KIVIAProducts, and throw when the
// module refuses: a test checks what it is about, not its own scaffolding.
//
//     TestApplication application;
//     TestAssembly line("Line"), pump("Pump");
//     pump.Add(pump.Root(), "Bolt");
//     application.Do([&] { Place(line.Add(line.Root(), pump), 10, 0, 0); });
//     line.Reopen(folder);
//     EXPECT_EQ(line.Dump(), "Line\n  Pump.1 at 10 0 0\n    Bolt.1\n");

#include <functional>
#include <source_location>
#include <string>
#include <vector>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/testing/TemporaryFolder.h"
#include "product/interfaces/KIVIProduct.h"

/// Throws for a failure code, with the place of the call and the pending error's message.
void Must(HRESULT code, std::source_location where = std::source_location::current());

/// Takes the error that is pending under a failure code, and answers its key ("ProductERR_35").
/// "no error" for a failure without one, "no failure" for a success.
std::string ErrorKeyOf(HRESULT code);

/// The instance name; of a reference, the part number.
std::string NameOf(const KIVIProduct_var& product);

/// The active components, and their names.
std::vector<KIVIProduct_var> ChildrenOf(const KIVIProduct_var& product);
std::vector<std::string> ChildNamesOf(const KIVIProduct_var& product);

/// The product that a path of instance names leads to ("Pump.1/Bolt.2"), active or not. Empty when
/// there is none.
KIVIProduct_var FindBelow(const KIVIProduct_var& top, const std::string& path);

/// Gives this very product a position of its own, shifted against its father. Answers the product.
KIVIProduct_var Place(const KIVIProduct_var& product, double x, double y, double z);

/// The expanded tree, one product a line, two blanks for each level. After its name a product tells
/// only what is not ordinary:
///
///     Line
///       Pump.1 at 10 0 0 flexible
///         Bolt.1 at 0 0 5 turned
///       Spare (Pump) inactive        the part number, where the name does not begin with it
///       Motor.1 unresolved           its reference is not loaded, or lost
std::string Dump(const KIVIProduct_var& product);

/// Closes every document of the session, without saving.
void CloseAllDocuments();

/// The main application for a scope. Without one nothing is recorded for undo, and no notification
/// is delivered.
class TestApplication : public KIVApplication {
 public:
  TestApplication() : KIVApplication("test") {}

  /// Runs the work as one transaction, which must succeed.
  void Do(const std::function<void()>& work,
          std::source_location where = std::source_location::current());
};

/// A document of the session with its root product. It stays open when this object ends. Once it
/// has been closed, the object stands for the document that is open under the same name, if any.
class TestDocument {
 public:
  /// Null, or empty, while it is closed.
  KIVDocument* Document() const;
  KIVIProduct_var Root() const;
  KIVIContainer_var Container() const;

  /// The storage name: a full path once it is saved.
  KIVUnicodeString Path() const { return m_document->StorageName(); }

  /// FindBelow and Dump, from the root. Find throws when there is no such product.
  KIVIProduct_var Find(const std::string& path) const;
  std::string Dump() const;

  /// One step, which must exist.
  void Undo() const;
  void Redo() const;

  /// Saves it and the changed documents that it points at. Those without a file go to the folder.
  void Save(const TemporaryFolder& folder) const;

  /// Save, CloseAllDocuments, and an open of this one. Handles from before are null objects then.
  void Reopen(const TemporaryFolder& folder) const;

 protected:
  /// A new one, named after its root: "Pump.KIVProduct".
  TestDocument(const char* type, const KIVUnicodeString& partNumber);
  explicit TestDocument(KIVDocument* document) : m_document(document) {}

 private:
  KIVDocument* m_document = nullptr;
};

/// A product document.
class TestAssembly : public TestDocument {
 public:
  explicit TestAssembly(const KIVUnicodeString& partNumber = "Assembly");

  /// Opens a file, as in another process.
  static TestAssembly Open(const KIVUnicodeString& path);

  /// Each adds a component and answers it as `father` shows it: one with a new reference in the
  /// father's document; another instance of a product's reference; the root of a document.
  static KIVIProduct_var Add(const KIVIProduct_var& father, const KIVUnicodeString& partNumber);
  static KIVIProduct_var Add(const KIVIProduct_var& father, const KIVIProduct_var& product);
  static KIVIProduct_var Add(const KIVIProduct_var& father, const TestDocument& document);

  /// Takes a component away from its father.
  static void Remove(const KIVIProduct_var& component);

 private:
  explicit TestAssembly(KIVDocument* document) : TestDocument(document) {}
};

/// A part document.
class TestPart : public TestDocument {
 public:
  /// Without a shape of its own.
  explicit TestPart(const KIVUnicodeString& partNumber = "Part");

  /// Adds a box, with the elements "Face.1" to "Face.6", to the root's default representation.
  KIVISpecObject_var AddBox(double x, double y, double z) const;
};
