#pragma once

#include <unordered_set>
#include <utility>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

class KIVPrdInstanceNode;
class KIVPrdReferenceNode;

/// Brings the views in step with what one build of a KIVPrdGraph has changed.
class PrdGraphDisplay {
 public:
  /// Make it before the build: it notes which products below the root, which may be empty, are
  /// shown.
  explicit PrdGraphDisplay(const KIVIProduct_var& documentRoot);

  /// A merge announces the components that it has added, and those that it has kept unloaded.
  void NoteAdded(const KIVIProduct_var& father, const KIVIProduct_var& instance);
  void NoteReused(const KIVIProduct_var& instance);

  /// A merge has put another component in the place of one that was there.
  void NoteExchanged(const KIVIProduct_var& father) { m_exchanged.insert(father); }

  /// What the user has hidden stays so with another part in its place.
  void NoteSuccessor(const KIVIProduct_var& old, const KIVIProduct_var& instance) {
    if (m_hiddenBefore.contains(old)) m_hiddenBefore.insert(instance);
  }

  /// The components of this reference have changed.
  void NoteFilled(const KIVIProduct_var& father) { m_filled.push_back(father); }

  /// Has an undo or redo of the build shown as well.
  void RecordForUndo();

  /// The instance waits for the next PreProcess of any graph.
  static void NoteLoadedInstance(const KIVIProduct_var& instance);

  /// Has the cache files made that these instances lack, all in one go.
  static void PreProcess();

  /// Shows what was shown before and what the graph asks for, and hides the rest.
  HRESULT Visualize(KIVPrdReferenceNode& root, int mode);

 private:
  void Activate(const KIVIProduct_var& product) const;
  HRESULT RestoreActivation(const KIVIProduct_var& root);
  void ActivateAlong(int path, KIVPrdInstanceNode& from, const KIVIProduct_var& product,
                     bool announces);
  void AnnounceMerge();

  const KIVIProduct_var m_documentRoot;
  std::unordered_set<KIVIProduct_var> m_shownBefore, m_hiddenBefore;
  std::vector<std::pair<KIVIProduct_var, KIVIProduct_var>> m_added;
  std::vector<KIVIProduct_var> m_reused;
  std::vector<KIVIProduct_var> m_filled;
  std::unordered_set<KIVIProduct_var> m_exchanged;
};
