/*
 * Publishes the features in one list attribute as children and lets visitors walk them. Both child
 * queries run through VisitChildren with a Collector that keeps the matching features. In a
 * recursive visit a Descent stands between the walk and the visitor, and passes itself on to
 * nested publishers. A derived class chooses the attribute in CompAttrKey.
 */
#include "platform/knowledge/KIVCkeBasicAdapter.h"

#include <memory>
#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/system/KIVMetaClass.h"

namespace {

/// Collects the visited features that answer an interface.
class Collector final : public KIVVisitorAdapter {
 public:
  Collector(const char* interfaceName, KIVListValKIVISpecObject_var& found)
      : m_wanted(interfaceName ? KIVMetaClass::Find(interfaceName) : nullptr), m_found(found) {}

  // Returns S_OK for objects it leaves out as well, because a failure would end the walk.
  HRESULT Visit(const KIVBaseUnknown_var& object) override {
    const KIVISpecObject_var feature(object);
    if (feature && (!m_wanted || feature->Answers(m_wanted))) m_found.Append(feature);
    return S_OK;
  }

 private:
  const KIVMetaClass* const m_wanted;
  KIVListValKIVISpecObject_var& m_found;
};

/// Calls a visitor with a publisher's children and, where the visitor agrees, with their children.
/// Remembers the first failure.
class Descent final : public KIVVisitorAdapter {
 public:
  explicit Descent(KIVIVisitor& visitor) : m_visitor(visitor) {}

  // An object is visited before its children. One that is met twice is visited twice but entered
  // only once, so publishers that list each other do not cause endless recursion.
  HRESULT Visit(const KIVBaseUnknown_var& object) override {
    if (SUCCEEDED(m_status)) m_status = m_visitor.Visit(object);
    const KIVIParmPublisher_var publisher(object);
    if (SUCCEEDED(m_status) && publisher &&
        SUCCEEDED(m_visitor.VisitPublisherForRecursion(publisher)) &&
        m_entered.insert(object).second) {
      // Not recursive, because this object does the descending itself. A recursive call would wrap
      // it in another Descent with an empty m_entered.
      publisher->VisitChildren(this, 0);
    }
    // VisitChildren returns nothing, so a failure further down reaches the outer walk through
    // m_status and stops it too.
    return m_status;
  }

 private:
  KIVIVisitor& m_visitor;
  HRESULT m_status = S_OK;
  std::unordered_set<KIVBaseUnknown_var> m_entered;
};

}  // namespace

KIV_DEFINE_CLASS(KIVCkeBasicAdapter, KIVBaseUnknown, KIVCodeExtension)

void KIVCkeBasicAdapter::Append(const KIVISpecObject_var& child) {
  const KIVISpecAttrKey_var key = CompAttrKey();
  // A feature that already has a father stays where it is and is not moved to this list.
  if (!key || !child || child->GetFather()) return;
  // Fails when `child` is no feature of a document. Then nothing is appended.
  (void)KIVISpecAttrAccess_var(this)->AppendSpecObject(key, child);
}

void KIVCkeBasicAdapter::RemoveChild(const KIVISpecObject_var& child) {
  const KIVISpecAttrKey_var key = CompAttrKey();
  if (key && child) (void)KIVISpecAttrAccess_var(this)->RemoveSpecObject(key, child);
}

void KIVCkeBasicAdapter::GetDirectChildren(const char* interfaceName,
                                           KIVListValKIVISpecObject_var& children) {
  Collector collector(interfaceName, children);
  VisitChildren(&collector, 0);
}

void KIVCkeBasicAdapter::GetAllChildren(const char* interfaceName,
                                        KIVListValKIVISpecObject_var& children) {
  Collector collector(interfaceName, children);
  VisitChildren(&collector, 1);
}

unsigned char KIVCkeBasicAdapter::AllowUserAppend() const { return 1; }

KIVIContainer_var KIVCkeBasicAdapter::GetContainer() {
  const KIVISpecObject_var feature(this);
  return feature ? feature->GetFeatContainer() : nullptr;
}

void KIVCkeBasicAdapter::VisitChildren(KIVIVisitor* visitor, int recursive) {
  const KIVISpecAttrKey_var key = CompAttrKey();
  if (!visitor || !key) return;
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> children(
      KIVISpecAttrAccess_var(this)->ListValues(key));
  if (!children) return;

  // Made anew for each call, so what one walk has entered does not limit the next.
  Descent descent(*visitor);
  KIVIVisitor& receiver = recursive ? descent : *visitor;
  for (const KIVBaseUnknown_var& child : *children) {
    if (FAILED(receiver.Visit(child))) return;
  }
}

KIVISpecAttrKey_var KIVCkeBasicAdapter::CompAttrKey() { return {}; }

HRESULT KIVCkeBasicAdapter::Remove(const KIVUnicodeString&) { return E_NOTIMPL; }
