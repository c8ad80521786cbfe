// Another user has two machines with a common pump, and takes back steps in any window, not only
// the latest of all. See README.md.

#include <gtest/gtest.h>

#include <map>
#include <regex>
#include <sstream>

#include "platform/document/file/KIVDocumentDump.h"
#include "platform/testing/ForEachSeed.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

constexpr int kStepsOfASeed = 50;

/// Without the former names, which a save writes for good, and without the numbers of what it
/// points at in other documents: a step may exchange these there, and so write nothing here.
std::string ContentOf(KIVDocument* document) {
  static const std::regex kNumbersElsewhere(R"((\.KIV\w+)(#\d+)+)");
  std::string text;
  std::istringstream lines(KIVDumpDocument(document));
  for (std::string line; std::getline(lines, line);) {
    if (line.find("_Renames") != line.npos) continue;
    const bool isLink = line.find(".KIV") != line.npos;
    text += (isLink ? std::regex_replace(line, kNumbersElsewhere, "$1") : line) + "\n";
  }
  return text;
}

class UserOfSeveralHistories {
 public:
  explicit UserOfSeveralHistories(unsigned seed) : m_shop(seed) {
    m_shop.intrudersThrow = false;
    if (m_shop.hasRing) return;
    m_shop.application.Do([&] { TestAssembly::Remove(m_shop.plant.Find("Line.1")); });
    m_shop.SaveAll();
    m_shop.plant.Document()->EmptyUndo();
  }

  void Work() {
    try {
      for (int step = 1; step <= kStepsOfASeed; ++step) {
        if (!IsWanted(step)) continue;
        m_shop.BeginStep(step);
        if (m_shop.OpenDocuments().empty()) m_shop.OpenAll();
        const unsigned lot = m_shop.Below(20);
        lot < 9 ? Edit() : lot < 17 ? Replay() : (void)AnyOf(SessionSteps(), m_shop).run(m_shop);
        Check();
      }
    } catch (const std::exception& error) {
      ADD_FAILURE() << error.what() << "\nafter the steps" << m_shop.story;
    }
  }

 private:
  /// What can be seen, unless other documents are open since.
  struct Sight {
    explicit Sight(const Workshop& shop)
        : session(shop.Missing() + shop.Modes()), description(Describe(shop)) {}
    void RequireAgain(const Workshop& shop, const std::string& after) const {
      const Sight now(shop);
      if (now.session == session) RequireEqual(description, now.description, after);
    }

    const std::string session, description;
  };

  void Edit() {
    const Step& edit = AnyOf(Edits(), m_shop);
    std::map<KIVDocument*, std::string> contents;
    for (const TestDocument& document : m_shop.OpenDocuments()) {
      contents[document.Document()] = ContentOf(document.Document());
    }
    const Sight before(m_shop);
    try {
      m_shop.application.Do([&] { (void)edit.run(m_shop); });
    } catch (const KIVThrownError& refusal) {
      m_shop.Note(std::string("refused: ") + refusal.what());
      return before.RequireAgain(m_shop, "a refusal");
    }
    (void)m_shop.SendIntruderAway();
    std::erase_if(contents, [](const auto& each) { return ContentOf(each.first) == each.second; });
    const Sight after(m_shop);
    if (contents.empty() || after.session != before.session || m_shop.Below(2)) return;
    for (const auto& [changed, content] : contents) {
      Require(Move(changed, &KIVDocument::Undo), "the step is not undone");
      before.RequireAgain(m_shop, "the undo of the step");
      Require(Move(changed, &KIVDocument::Redo), "the step is not redone");
      after.RequireAgain(m_shop, "the redo of the step");
    }
  }

  /// In any window, and half of the time there and back.
  void Replay() {
    const std::vector<TestDocument> open = m_shop.OpenDocuments();
    KIVDocument* const document = open[m_shop.Below(open.size())].Document();
    const bool isUndo = m_shop.Below(3);
    const Sight before(m_shop);
    if (!Move(document, isUndo ? &KIVDocument::Undo : &KIVDocument::Redo) || m_shop.Below(2))
      return;
    Check();
    Require(Move(document, isUndo ? &KIVDocument::Redo : &KIVDocument::Undo), "no way back");
    before.RequireAgain(m_shop, "there and back");
  }

  /// False when there was nothing to undo or redo.
  bool Move(KIVDocument* document, HRESULT (KIVDocument::*replay)()) {
    const HRESULT result = (document->*replay)();
    Must(result);
    m_shop.Note((replay == &KIVDocument::Undo ? "undo in " : "redo in ") +
                FileNameOf(document->StorageName()) + (result == S_OK ? ";" : " (none);"));
    m_shop.TellViewsOfLooks();
    return result == S_OK;
  }

  void Check() {
    for (const Invariant& invariant : Invariants()) invariant.check(m_shop);
  }

  Workshop m_shop;
};

TEST(SeveralHistories, LeaveNothingHalfDoneWhateverIsTakenBackFirst) {
  ForEachSeed(6, [](unsigned seed) { UserOfSeveralHistories(seed).Work(); });
}

}  // namespace
