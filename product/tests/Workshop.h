#pragma once

// The documents that the random user works on, and the ways to look at them.

#include <memory>
#include <random>
#include <set>

#include "platform/visualization/KIV3DViewer.h"
#include "product/KIVProductStructure.h"
#include "product/testing/TestAssembly.h"
#include "product/tests/Intruder.h"

KIV_DECLARE(KIVAsmGraphAnd3DWindow)

using Products = std::vector<KIVIProduct_var>;

/// Active or not, at every level, without the product itself.
Products AllBelow(const KIVIProduct_var& product);

/// "Line/Pump.1/Bolt.2"
std::string PathOf(const KIVIProduct_var& product);
std::string FileNameOf(const KIVUnicodeString& path);

/// The choice is stored with the component, for the next open.
bool HasChosenItsShape(const KIVIProduct_var& product);

std::vector<KIVUnicodeString> PublicNamesOf(const KIVIProduct_var& product);
KIVISpecObject_var PublicationOf(const KIVIProduct_var& product, const KIVUnicodeString& name);
KIVListValKIVBaseUnknown_var ConnectionsOf(const KIVIProduct_var& product);
KIVListValKIVBaseUnknown_var MembersOf(const TestDocument& document, const char* interfaceName);

/// Whether an instance shows it because its reference holds the like.
bool IsCopy(const KIVISpecObject_var& feature);
/// The families of a connection answer as links too.
inline bool IsFamily(const KIVISpecObject_var& feature) {
  return KIVIConnection_var(feature->GetFather()) != nullptr;
}

/// What the command for graphic properties does after a change, and after its undo.
void TellViews(const KIVIProduct_var& product, KIVVisPropertyType type);
inline int GroupOf(KIVVisPropertyType type) {
  return type == KIVVisShow ? KIVVisGlobal : KIVVisLook;
}

/// On any product, with its tree expanded. It is kept up by notifications alone. In a program with
/// a frame it belongs to an editor, as that of a desktop program.
class Window {
 public:
  explicit Window(const KIVIProduct_var& root);
  ~Window();

  KIVUnicodeString Tree();
  /// Down to the shapes, with the children of each bag in the order of their text.
  std::string Scene() const;

  const KIVIProduct_var root;
  const KIVDocument_var document;

 private:
  KIVAsmGraphAnd3DWindow_var m_framed;
  KIV3DViewpoint m_viewpoint;
  KIVNavigBox m_tree;
};

/// Four assemblies that use each other and three parts. The seed also chooses the settings.
class Workshop {
 public:
  explicit Workshop(unsigned seed)
      : Workshop(seed, seed % 3 == 0, seed % 4 != 0, seed % 11 == 10) {}
  Workshop(unsigned seed, bool hasCache, bool hasWindow, bool hasRing);

  // What is there

  /// Those of `documents` that are in session.
  std::vector<TestDocument> OpenDocuments() const;
  /// Their roots with all below.
  Products AllProducts() const;
  /// The names of the documents that belong to the workshop or to a component, but are not open.
  std::string Missing() const;
  /// The work modes of all products, and the files that are away, of which nothing can be shown;
  /// empty without the cache.
  std::string Modes() const;

  /// The number of the edit whose result the documents hold. It stands in a document of its own
  /// that every edit writes in, so it goes back and forth with undo, redo, save and open.
  int Version() const;
  void SetVersion(int version);

  /// After an undo or redo, and when a command was taken back.
  void TellViewsOfLooks() const;

  // Another application that throws during the present step.

  void LetIntruderJoin();
  /// At the end of a step. Answers whether there was one, and has thrown.
  bool SendIntruderAway();

  // Choices. They depend on the seed, the step and the names, so that leaving out other steps
  // changes them little.

  void BeginStep(int step);
  unsigned Below(std::size_t count) { return m_random() % count; }
  /// One that fits, noted in `story`; empty when none does.
  KIVIProduct_var Any(const Products& products,
                      const std::function<bool(const KIVIProduct_var&)>& fits = nullptr);
  KIVUnicodeString NewName();
  void Note(const std::string& words);

  // The session

  void SaveAll();
  void CloseAll();
  void Open(const TestDocument& document);
  void OpenAll();
  /// On the plant, if this seed has windows and the plant is open.
  void OpenWindow();
  void RenewWindow() {
    window.reset();
    OpenWindow();
  }
  /// Those whose document is open. The component of one may have been removed, and may come back.
  std::vector<std::unique_ptr<Window>*> Windows();
  bool IsOnView(const KIVDocument* document);

  // Files that other people move away and back. Their documents are not in session then.

  void HideFile(const TestDocument& document);
  /// False when none is away.
  bool BringFileBack();
  bool IsAway(const KIVUnicodeString& path) const { return away.contains(FileNameOf(path)); }

  const unsigned seed;
  const bool hasCache;
  const bool hasWindow;
  /// Two of the assemblies contain each other.
  const bool hasRing;

  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly diary{"Diary"}, plant{"Plant"};
  std::vector<TestDocument> documents;
  /// The files of two shape documents, for any product to show.
  std::vector<KIVUnicodeString> shapes;
  std::unique_ptr<Window> window;
  /// On any open document, also on the plant.
  std::unique_ptr<Window> secondWindow;
  Intruder_var intruder;
  bool intrudersThrow = true;
  /// The files that are missing.
  std::set<std::string> away;
  /// Those whose views must be told after an undo or redo.
  std::vector<std::pair<KIVIProduct_var, KIVVisPropertyType>> painted;
  /// All that were ever in use.
  std::set<std::string> partNumbers;
  /// The steps so far, one a line.
  std::string story;

 private:
  void LetContainEachOther(const TestAssembly& first, const TestAssembly& second);

  /// Keeps the paths of `documents`: the session forgets that of one that was closed long ago, when
  /// nobody holds it.
  std::vector<KIVDocument_var> m_held;
  std::mt19937 m_random;
  int m_step = 0;
  int m_namesInStep = 0;
};
