#include "product/tree/PrdIconCollector.h"

#include <memory>

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"

PrdIconCollector::PrdIconCollector(KIVBaseUnknown* object, const KIVIGraphNode_var& node,
                                   int* hasIcon)
    : KIVPrdProviderFunctorBase(IID_KIVIIconProvider),
      m_object(object),
      m_node(node),
      m_hasIcon(hasIcon) {}

HRESULT PrdIconCollector::operator()(KIVBaseUnknown* provider) {
  const KIVIIconProvider_var icons(provider);
  if (!icons) return S_OK;

  KIVUnicodeString icon;
  (void)icons->GetIcon(m_object, icon);
  if (!icon.IsEmpty()) {
    m_node->SetIcon(icon);
    *m_hasIcon = 1;
  }

  KIVListValKIVUnicodeString names;
  int** array = nullptr;
  (void)icons->GetMasks(m_object, names, array);
  const std::unique_ptr<int*[]> records(array);
  for (int i = 1; records && i <= names.Size(); ++i) {
    const std::unique_ptr<int[]> record(records[i - 1]);
    KIVUnicodeString name;
    if (record && KIVGraphNode::isPixmapNameValid(names[i], name)) {
      m_node->AddMask(name, record[0], record[1], record[2]);
    }
  }
  return S_OK;
}
