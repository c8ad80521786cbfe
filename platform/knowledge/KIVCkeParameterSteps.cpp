// The steps "Parameters" and "KWSets" of techno paths. They name a parameter by its RelativeName.

#include <deque>
#include <memory>
#include <unordered_set>

#include "platform/document/KIVIDocRoots.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/knowledge/KIVCkeMarkers.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVIVisitor.h"
#include "platform/techno/KIVTechnoRootExt.h"

namespace {

/// Finds a parameter below an object by its relative name. Searches level by level, so that the
/// object's own parameters are found before its components are looked at.
class ParameterSearch final : public KIVVisitorAdapter {
 public:
  ParameterSearch(const KIVBaseUnknown* object, const KIVUnicodeString& name)
      : m_top(object), m_name(name) {
    if (m_top) {
      m_waiting.push_back(m_top);
    } else if (const KIVIDocRoots_var document(object); document) {
      const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(document->GiveDocRoots());
      for (int i = 1; roots && i <= roots->Size(); ++i) Enqueue((*roots)[i]);
    }
  }

  KIVICkeParm_var Run() {
    for (; !m_found && !m_waiting.empty(); m_waiting.pop_front()) {
      m_waiting.front()->VisitChildren(this, 0);
    }
    return m_found ? m_found : m_sameProperty;
  }

  HRESULT Visit(const KIVBaseUnknown_var& child) override {
    if (m_found) return S_FALSE;
    const KIVICkeParm_var parameter(child);
    if (!parameter) {
      Enqueue(child);
      return S_OK;
    }
    const KIVUnicodeString name = parameter->RelativeName(m_top);
    if (name == m_name) m_found = parameter;
    if (!m_sameProperty && IsSameProperty(name)) m_sameProperty = parameter;
    return S_OK;
  }

 private:
  /// All instances of a reference show the same parameters. So the reference is searched in their
  /// place, and only once.
  void Enqueue(KIVIParmPublisher_var publisher) {
    if (const KIVISpecObject_var feature(publisher); feature) {
      const KIVISpecObject_var reference = feature->GetStartUp();
      if (reference && FAILED(KIVSpecIsAStartUp(reference))) publisher = reference;
    }
    if (publisher && m_seen.insert(publisher).second) m_waiting.push_back(publisher);
  }

  /// Whether the name is that of the wanted user property, but in the set of another product. The
  /// name of such a set begins with the part number of its product (KIVPropertySetEnding).
  bool IsSameProperty(const KIVUnicodeString& name) const {
    const auto [way, property] = AroundProduct(name.View());
    return !property.empty() && AroundProduct(m_name.View()) == std::pair(way, property);
  }

  static std::pair<std::u16string_view, std::u16string_view> AroundProduct(
      std::u16string_view name) {
    const std::size_t end = name.rfind(KIVPropertySetEnding);
    if (end == name.npos) return {};
    return {name.substr(0, name.rfind(u'\\', end) + 1), name.substr(end)};
  }

  const KIVIParmPublisher_var m_top;
  const KIVUnicodeString m_name;
  std::deque<KIVIParmPublisher_var> m_waiting;
  std::unordered_set<KIVIParmPublisher_var> m_seen;
  KIVICkeParm_var m_found, m_sameProperty;
};

}  // namespace

class KIVCkeParameterStep : public KIVTechnoRootExt {
  KIV_CLASS(KIVCkeParameterStep)

 public:
  /// Gives the relative name of a parameter. Fails when that name would lead to another parameter,
  /// or to none.
  HRESULT GetName(IUnknown* object, KIVWChar** name) override {
    if (!name) return E_POINTER;
    const KIVICkeParm_var parameter(object);
    if (!parameter) return E_FAIL;
    const KIVUnicodeString text = parameter->RelativeName(GetImpl());
    if (text.SearchSubString("!") >= 0 || ParameterSearch(this, text).Run() != parameter) {
      return E_FAIL;
    }
    *name = KIVNewWideText(text.View());
    return S_OK;
  }

  HRESULT GetNamedObject(const KIVWChar* name, GUID iid, IUnknown** object) override {
    return HandOut(ParameterSearch(this, name).Run(), iid, object);
  }
};

KIV_DEFINE_CLASS(KIVCkeParameterStep, KIVTechnoRootExt, KIVCodeExtension)

class KIVCkeParametersStep final : public KIVCkeParameterStep, public KIVITechnoLinkableParameters {
  KIV_CLASS(KIVCkeParametersStep)

  std::u16string_view Protocol() const override { return u"Parameters"; }
};

KIV_DEFINE_CLASS(KIVCkeParametersStep, KIVCkeParameterStep, KIVCodeExtension, "ASMPRODUCT", "SHAPE",
                 "KIVShape")
KIV_TIE(KIVITechnoLinkableParameters, KIVCkeParametersStep)

class KIVCkeKWSetsStep final : public KIVCkeParameterStep, public KIVITechnoLinkableKWSets {
  KIV_CLASS(KIVCkeKWSetsStep)

  std::u16string_view Protocol() const override { return u"KWSets"; }
};

KIV_DEFINE_CLASS(KIVCkeKWSetsStep, KIVCkeParameterStep, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVITechnoLinkableKWSets, KIVCkeKWSetsStep)
