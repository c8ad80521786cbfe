/*
 * Keeps two separate lists on a product: the objects that point at it, and the objects that wait
 * there. Both adding methods call KIVSpecCopies::Note before they change a list, and both lists
 * are emptied together when the component goes. Lookups answer a position that starts at 1, with 0
 * for an object that is not found.
 */
#include "platform/feature/KIVSpecCopies.h"
#include "product/interfaces/KIVIPrdTempoInverseLink.h"
#include "product/pointing/PrdInverseLinks.h"
#include "product/pointing/PrdPointing.h"

/// The objects that point at a product, and the objects that wait there for a name or a component.
class KIVEPrdInverseLink final : public PrdInverseLinks, public KIVIPrdTempoInverseLink {
  KIV_CLASS(KIVEPrdInverseLink)

 public:
  void AddInverseLink(KIVBaseUnknown* pointing, int depth) override {
    if (!pointing) return;
    KIVSpecCopies::Note(KIVISpecObject_var(this));
    m_pointing.Append(pointing, depth);
  }

  int FindInverseLink(KIVBaseUnknown* pointing) override {
    if (!pointing) return 0;
    DropNullObjectsAtEnd();
    return m_pointing.Find(pointing);
  }

  HRESULT RemoveAllInverseLinks() override {
    m_pointing.Clear();
    m_waiting.Clear();
    return S_OK;
  }

  HRESULT AddTempoInverseLink(const KIVBaseUnknown_var& object) override {
    // A null object or one that already waits counts as success and changes nothing, so callers
    // may register repeatedly.
    if (!object || m_waiting.Find(object)) return S_OK;
    KIVSpecCopies::Note(KIVISpecObject_var(this));
    m_waiting.Append(object, 0);
    return S_OK;
  }

  HRESULT RemoveTempoInverseLink(const KIVBaseUnknown_var& object) override {
    m_waiting.Remove(object);
    // Answers S_OK even when the object was not waiting.
    return S_OK;
  }

  KIVListValKIVBaseUnknown_var* GetTempoInverseLinks() override {
    return m_waiting.NewListOfObjects();
  }

  int IsTempoInverseLink(const KIVBaseUnknown_var& object) override {
    return m_waiting.Find(object);
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    // The lists are emptied before the base class handles the change; the result is that of the
    // base class alone.
    if (to == KIVComponentGone) {
      (void)RemoveAllInverseLinks();
    } else {
      PrdFollowPathsAtReplayed(this);
    }
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  /// Drops objects that were removed or unloaded without unregistering.
  void DropNullObjectsAtEnd() {
    // Goes backwards and stops at the first live object. From A, null, B, null only the last entry
    // goes; the null object before B stays.
    while (m_pointing.Size() > 0) {
      const KIVBaseUnknown_var last = m_pointing.ObjectAt(m_pointing.Size());
      if (!last->IsNull()) return;
      m_pointing.Remove(last);
    }
  }

  PrdPointingList m_waiting;
};

KIV_DEFINE_CLASS(KIVEPrdInverseLink, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIPrdInverseLink, KIVEPrdInverseLink)
KIV_TIE(KIVIPrdTempoInverseLink, KIVEPrdInverseLink)
