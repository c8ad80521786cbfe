/*
 * Attaches three steps to Node, each as an extension with a protocol word of its own. Two look for
 * an exactly equal name in one of the node's lists, and the third reads the name as a further path
 * that starts at the same node. Finding and naming nodes is left to TestStep.
 */
#include "platform/techno/tests/Node.h"

KIV_DEFINE_CLASS(Node, KIVBaseUnknown, KIVImplementation)

class ChildStep final : public TestStep<KIVITechnoLinkableChild> {
  KIV_CLASS(ChildStep)

 public:
  ChildStep() : TestStep(u"Child") {}
  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    return Search(Node_var(this)->children, name, iid, object);
  }
};

KIV_DEFINE_CLASS(ChildStep, KIVTechnoRootExt, KIVCodeExtension, "Node")
KIV_TIE(KIVITechnoLinkableChild, ChildStep)

class NoteStep final : public TestStep<KIVITechnoLinkableNote> {
  KIV_CLASS(NoteStep)

 public:
  NoteStep() : TestStep(u"Note") {}
  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    return Search(Node_var(this)->notes, name, iid, object);
  }
};

KIV_DEFINE_CLASS(NoteStep, KIVTechnoRootExt, KIVDataExtension, "Node")
KIV_TIE(KIVITechnoLinkableNote, NoteStep)

class RestStep final : public TestStep<KIVITechnoLinkableVirtualCtor> {
  KIV_CLASS(RestStep)

 public:
  RestStep() : TestStep(u"VirtualCtor") {}
  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    // Has to come before GetObject, which reads its text as a path: "__" has no protocol in front
    // and would be refused.
    if (std::u16string_view(name) == u"__") return HandOut(this, iid, object);
    return GetObject(name, iid, object);
  }
};

KIV_DEFINE_CLASS(RestStep, KIVTechnoRootExt, KIVCodeExtension, "Node")
KIV_TIE(KIVITechnoLinkableVirtualCtor, RestStep)
