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

/// The main application, for as long as this object lives. Without one nothing is recorded for
/// undo, and no notification is delivered.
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
  /// These three answer null, or an empty handle, while the document is closed.
  KIVDocument* Document() const;
  KIVIProduct_var Root() const;
  KIVIContainer_var Container() const;

  /// The storage name: a full path once it is saved.
  KIVUnicodeString Path() const { return m_document->StorageName(); }

  /// FindBelow and Dump, from the root. Find throws when there is no such product.
  KIVIProduct_var Find(const std::string& path) const;
  std::string Dump() const;

  /// Undo and Redo take one step, and throw when there is none.
  void Undo() const;
  void Redo() const;

  /// Saves the document, and the changed documents at which it points. Those without a file get one
  /// in the folder.
  void Save(const TemporaryFolder& folder) const;

  /// Calls Save and CloseAllDocuments, then opens this document again. Earlier handles are null
  /// objects then.
  void Reopen(const TemporaryFolder& folder) const;

 protected:
  /// Makes a document that is named after its root: "Pump.KIVProduct".
  TestDocument(const char* type, const KIVUnicodeString& partNumber);
  explicit TestDocument(KIVDocument* document) : m_document(document) {}

 private:
  KIVDocument* m_document = nullptr;
};

/// A product document.
class TestAssembly : public TestDocument {
 public:
  explicit TestAssembly(const KIVUnicodeString& partNumber = "Assembly");

  /// Opens the document of this file.
  static TestAssembly Open(const KIVUnicodeString& path);

  /// These add a component to `father` and answer it. The first makes a new reference in the
  /// father's document. The second adds another instance of the reference of `product`, and the
  /// third an instance of the root of `document`.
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
  /// Makes a part without a shape.
  explicit TestPart(const KIVUnicodeString& partNumber = "Part");

  /// Adds a box, with the elements "Face.1" to "Face.6", to the root's default representation.
  KIVISpecObject_var AddBox(double x, double y, double z) const;
};
