#pragma once

#include <deque>
#include <unordered_map>
#include <vector>

#include "platform/command/KIVCommand.h"
#include "platform/tree/KIVNavigNode.h"

/// The nodes of one KIVNavigBox, and the passes that draw the marked ones. Private to this library.
///
/// Drawing calls out to objects and node classes, which may mark further nodes. Those join the
/// pass under way, except for what it has drawn of a node already: so every pass ends.
class KIVNavigTree final : public KIVCommand {
  KIV_CLASS(KIVNavigTree)

 public:
  KIVNavigTree();
  ~KIVNavigTree() override;

  /// The trees of the process.
  static const std::vector<KIVNavigTree*>& All();

  void AddRoot(KIVBaseUnknown* object);
  void RemoveAllRoots();
  /// Without those whose object is removed; an undo may bring it back.
  std::vector<KIVNavigNode_var> GetRootNodes() const;
  bool Shows(const KIVBaseUnknown* object) const { return nodesOf_.contains(object); }
  bool HasNodes() const { return !nodesOf_.empty(); }
  bool HasMarks() const { return !marked_.empty(); }
  KIVNavigContainer& GetContainer() { return container_; }
  KIVNavigContainer& ContainerOf(const KIVNavigNode& node);

  void Mark(const KIVBaseUnknown* object, unsigned marks);
  void Update();
  /// The children appear with the next Update.
  void Expand(KIVNavigNode& node);
  void Collapse(KIVNavigNode& node);

 private:
  struct Root {
    KIVBaseUnknown_var object;
    int subscription;
  };

  void OnModelEvent(const char*, void*, KIVNotification* notification, void*, int);
  void Mark(KIVNavigNode& node, unsigned marks);
  void Draw(KIVNavigNode& node);
  void ListChildren(KIVNavigNode& node);
  KIVNavigNode_var MakeNode(KIVNavigNode* father, KIVBaseUnknown* object);
  void Rebind(KIVNavigNode& node, KIVBaseUnknown* object);
  void Unindex(const KIVNavigNode& node);
  void Drop(std::vector<KIVNavigNode_var> nodes);

  KIVNavigContainer container_;
  std::vector<Root> roots_;
  std::size_t rootsShown_ = 0;
  std::vector<KIVNavigNode_var> rootNodes_;
  std::unordered_multimap<const KIVBaseUnknown*, KIVNavigNode*> nodesOf_;
  /// Objects that got no second node (KIVNavigController::SetNoDuplicate), each with the latest
  /// father below which they would have had one.
  std::unordered_map<const KIVBaseUnknown*, KIVNavigNode_var> refused_;
  std::deque<KIVNavigNode_var> marked_;
  unsigned pass_ = 0;
  bool drawing_ = false;
};
