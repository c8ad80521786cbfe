#pragma once

#include <vector>

#include "platform/techno/KIVTechnoRootExt.h"

KIV_INTERFACE(KIVITechnoLinkableChild, "", KIVITechnoLinkable)
class KIVITechnoLinkableChild : public virtual KIVITechnoLinkable {};
KIV_INTERFACE(KIVITechnoLinkableNote, "", KIVITechnoLinkable)
class KIVITechnoLinkableNote : public virtual KIVITechnoLinkable {};
KIV_INTERFACE(KIVITechnoLinkableVirtualCtor, "", KIVITechnoLinkable)
class KIVITechnoLinkableVirtualCtor : public virtual KIVITechnoLinkable {};

KIV_DECLARE(Node)

/// An object that is three steps. "Child" and "Note" name the nodes of its two lists. "VirtualCtor"
/// takes its name as a path from the node, and "__" as the node itself.
class Node final : public virtual KIVBaseUnknown {
  KIV_CLASS(Node)

 public:
  explicit Node(std::u16string nodeName) : name(std::move(nodeName)) {}

  Node* AddChild(const KIVWChar* childName) {
    return children.emplace_back(KIVNew<Node>(childName));
  }
  Node* AddNote(const KIVWChar* noteName) { return notes.emplace_back(KIVNew<Node>(noteName)); }
  KIVITechnoLinkable_var Step(const IID& protocol = IID_KIVITechnoLinkableChild) const {
    return KIVTechnoRootExt::GetStep(this, protocol);
  }

  std::u16string name;
  std::vector<Node_var> children, notes;
};

/// Base of the steps of the tests.
template <class Interface>
class TestStep : public KIVTechnoRootExt, public Interface {
 public:
  explicit TestStep(const KIVWChar* protocol) : m_protocol(protocol) {}

  /// Gives no name, and yet S_OK, for an object that is no node; fails for the node "?".
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    const Node_var node(object);
    if (node && node->name == u"?") return E_NOTIMPL;
    if (node) *name = KIVNewWideText(node->name);
    return S_OK;
  }

 protected:
  static HRESULT Search(const std::vector<Node_var>& nodes, const KIVWChar* name, GUID iid,
                        IUnknown** object) {
    for (const Node_var& node : nodes) {
      if (node->name == name) return HandOut(node, iid, object);
    }
    return E_FAIL;
  }

 private:
  std::u16string_view Protocol() const override { return m_protocol; }

  const KIVWChar* m_protocol;
};
