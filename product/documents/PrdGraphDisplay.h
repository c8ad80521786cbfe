#pragma once

#include <unordered_set>
#include <utility>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

class KIVPrdInstanceNode;
class KIVPrdReferenceNode;

/// Updates the views after a KIVPrdGraph has been built.
class PrdGraphDisplay {
 public:
  /// Notes which products below the root are shown now. So make it before the graph builds
  /// anything. The root may be empty.
  explicit PrdGraphDisplay(const KIVIProduct_var& documentRoot);

  /// For the mode KIVPrdGraph::kMerge. Call NoteAdded for a component that the graph has added, and
  /// NoteReused for an existing one that it keeps and whose document stays closed.
  void NoteAdded(const KIVIProduct_var& father, const KIVIProduct_var& instance);
  void NoteReused(const KIVIProduct_var& instance);

  /// Call it when the graph has replaced an existing component of this father.
  void NoteExchanged(const KIVIProduct_var& father) { m_exchanged.insert(father); }

  /// Call it for a replaced component. When the user had hidden the old one, the new one is hidden
  /// too.
  void NoteSuccessor(const KIVIProduct_var& old, const KIVIProduct_var& instance) {
    if (m_hiddenBefore.contains(old)) m_hiddenBefore.insert(instance);
  }

  /// Call it when the components of this reference have changed.
  void NoteFilled(const KIVIProduct_var& father) { m_filled.push_back(father); }

  /// Makes an undo record, which updates the views after an undo or redo of what the graph has
  /// built.
  void RecordForUndo();

  /// Adds the instance to a list for PreProcess. All graphs share this list.
  static void NoteLoadedInstance(const KIVIProduct_var& instance);

  /// Makes the missing visualization files of the instances that NoteLoadedInstance has listed.
  static void PreProcess();

  /// Shows the products that were shown before and those that the graph wants shown. Hides all
  /// others.
  HRESULT Visualize(KIVPrdReferenceNode& root, int mode);

  /// The part of Visualize that draws what a merge has added or replaced, in all views.
  void AnnounceMerge();

 private:
  void Activate(const KIVIProduct_var& product) const;
  HRESULT RestoreActivation(const KIVIProduct_var& root);
  void ActivateAlong(int path, KIVPrdInstanceNode& from, const KIVIProduct_var& product,
                     bool announces);

  const KIVIProduct_var m_documentRoot;
  std::unordered_set<KIVIProduct_var> m_shownBefore, m_hiddenBefore;
  std::vector<std::pair<KIVIProduct_var, KIVIProduct_var>> m_added;
  std::vector<KIVIProduct_var> m_reused;
  std::vector<KIVIProduct_var> m_filled;
  std::unordered_set<KIVIProduct_var> m_exchanged;
};
