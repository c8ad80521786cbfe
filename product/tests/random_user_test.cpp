// One seeded user does everything in random order; see README.md.

#include <gtest/gtest.h>

#include "platform/document/KIVILoadMode.h"
#include "platform/testing/ForEachSeed.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

constexpr int kStepsOfASeed = 60;

struct Tally {
  int tried = 0;
  int effective = 0;
};
using Tallies = std::map<std::string, Tally>;

class RandomUser {
 public:
  /// When a broken program throws depends on what has been drawn until then.
  RandomUser(unsigned seed, Tallies& tallies, bool intrudersThrow = true)
      : m_shop(seed), m_tallies(tallies) {
    m_shop.intrudersThrow = intrudersThrow;
  }

  /// With `looks`, checks everything after every step; else at the end alone, which tells what a
  /// look would have mended. Answers what he did, with how far each undo got, and what can be seen
  /// in the end.
  std::string Work(bool looks = true) {
    m_looks = looks;
    try {
      if (m_looks) Recognize();
      for (int step = 1; step <= kStepsOfASeed; ++step) {
        if (IsWanted(step)) Take(step);
      }
      if (!m_looks) Recognize();
      m_shop.BeginStep(kStepsOfASeed + 1);
      m_shop.Note("save and reopen");
      m_shop.SaveAll();
      m_shop.CloseAll();
      while (m_shop.BringFileBack()) {
      }
      m_shop.OpenAll();
      Check();
    } catch (const std::exception& error) {
      ADD_FAILURE() << m_doing << ": " << error.what() << "\nafter the steps" << m_shop.story;
    }
    return m_shop.story + "\n" + m_description;
  }

 private:
  void Take(int number) {
    m_shop.BeginStep(number);
    const std::span<const Step> steps = m_shop.Below(5) < 3 ? Edits() : SessionSteps();
    for (int attempt = 0; attempt < 3 && !Try(AnyOf(steps, m_shop)); ++attempt) {
      m_shop.Note("(not done);");
    }
  }

  bool Try(const Step& step) {
    m_doing = step.name;
    const std::string before = m_description;
    const bool isDone = step.kind == Step::kSession ? step.run(m_shop) : Edit(step);
    if (m_shop.intruder) {
      Tally& tally = m_tallies["(a program throws)"];
      ++tally.tried;
      tally.effective += m_shop.SendIntruderAway();
    }
    if (!m_looks) return isDone;

    Check();
    RequireDesignToStayOpen();
    if (step.kind == Step::kEdit) RequireSameTargets();
    m_pointers = ListPointers(m_shop);

    Tally& tally = m_tallies[step.name];
    ++tally.tried;
    tally.effective += isDone && (step.kind == Step::kSession || m_description != before);
    return isDone;
  }

  /// A command may refuse with an error, which takes it back.
  bool Edit(const Step& step) {
    bool isDone = false;
    try {
      m_shop.application.Do([&] {
        m_shop.SetVersion(++m_versions);
        isDone = step.run(m_shop);
      });
    } catch (const KIVThrownError& refusal) {
      m_shop.Note(std::string("refused: ") + refusal.what());
    } catch (const std::runtime_error& error) {
      if (!m_shop.intruder || !m_shop.intruder->HasThrown()) throw;
      m_shop.Note(std::string("taken back: ") + error.what());
      m_shop.TellViewsOfLooks();
    }
    return isDone;
  }

  void Check() {
    for (const Invariant& invariant : Invariants()) {
      m_doing = invariant.name;
      invariant.check(m_shop);
    }
    Recognize();
  }

  /// A version looks the same whenever it is met with the same documents open: after an undo, a
  /// redo, a failed command, a reopen, and when documents have left and come back.
  void Recognize() {
    m_doing = "versions";
    m_description = Describe(m_shop);
    const int version = m_shop.Version();
    const auto [known, isNew] =
        m_seen.try_emplace({version, m_shop.Missing() + m_shop.Modes()}, m_description);
    m_tallies["(a version is met again)"].tried += 1;
    m_tallies["(a version is met again)"].effective += !isNew;
    RequireEqual(known->second, m_description, "version " + std::to_string(version));
  }

  /// No document leaves design mode other than with the session.
  void RequireDesignToStayOpen() {
    m_doing = "work modes";
    std::unordered_set<KIVDocument_var> designed;
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      KIVUnicodeString mode;
      const KIVILoadMode_var stored{document};
      if (stored && SUCCEEDED(stored->GetLoadMode(mode)) && mode == "EditMode") {
        designed.insert(document);
      }
    }
    for (const KIVDocument_var& former : std::exchange(m_designed, designed)) {
      Require(former->IsNull() || designed.contains(former),
              former->displayName().ConvertToChar() + std::string(" has left design mode"));
    }
  }

  void RequireSameTargets() {
    m_doing = "targets";
    std::unordered_map<KIVBaseUnknown_var, Pointer> now;
    for (const Pointer& pointer : ListPointers(m_shop)) now.emplace(pointer.feature, pointer);
    for (const Pointer& former : m_pointers) {
      for (const auto& target : former.targets) {
        Require(std::ranges::count(now[former.feature].targets, target) > 0,
                former.name + " has lost " + PathOf(target.first));
      }
    }
  }

  Workshop m_shop;
  Tallies& m_tallies;
  bool m_looks = true;
  const char* m_doing = "";
  int m_versions = 0;
  std::string m_description;
  std::vector<Pointer> m_pointers;
  std::unordered_set<KIVDocument_var> m_designed;
  std::map<std::pair<int, std::string>, std::string> m_seen;
};

TEST(RandomUser, LosesNothingWhateverTheOrderOfTheSteps) {
  Tallies tallies;
  ForEachSeed(14, [&](unsigned seed) { RandomUser(seed, tallies).Work(); });
  if (HasFailure() || std::getenv("KIV_SEED")) return;  // a few seeds need not have every step

  for (const auto& [name, tally] : tallies) {
    std::printf("%-26s %6d of %6d\n", name.c_str(), tally.effective, tally.tried);
  }
  for (const std::span<const Step> steps : {Edits(), SessionSteps()}) {
    for (const Step& step : steps) {
      EXPECT_GT(tallies[step.name].effective, 0) << step.name << " never took effect";
    }
  }
}

/// A look at a path registers it with its target. Whoever keeps a path has to be there without one.
TEST(RandomUser, FindsTheSameWhetherOrNotHeHasLookedMeanwhile) {
  Tallies tallies;
  ForEachSeed(6, [&](unsigned seed) {
    const std::string watched = RandomUser(seed, tallies, /*intrudersThrow=*/false).Work();
    KIVResetSession();
    EXPECT_EQ(watched, RandomUser(seed, tallies, /*intrudersThrow=*/false).Work(/*looks=*/false));
  });
}

}  // namespace
