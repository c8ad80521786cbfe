/*
 * Copies the icon and the masks that icon providers have for one object to its graph node.
 * Successive calls share the node and the flag, so a later non-empty icon is set after an earlier
 * one.
 */
#include "product/tree/PrdIconCollector.h"

#include <memory>

#include "platform/system/KIVList.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVProvidersServices.h"

PrdIconCollector::PrdIconCollector(KIVBaseUnknown* object, const KIVIGraphNode_var& node,
                                   int* hasIcon)
    : KIVPrdProviderFunctorBase(IID_KIVIIconProvider),
      m_object(object),
      m_node(node),
      m_hasIcon(hasIcon) {}

HRESULT PrdIconCollector::operator()(KIVBaseUnknown* provider) {
  if (const KIVIIconProvider_var icons = provider) {
    PrdAskProvider([&] {
      AddIcon(*icons);
      AddMasks(*icons);
    });
  }
  return S_OK;
}

void PrdIconCollector::AddIcon(KIVIIconProvider& icons) {
  KIVUnicodeString icon;
  (void)icons.GetIcon(m_object, icon);
  // An empty name keeps the icon and the flag that an earlier provider has set.
  if (icon.IsEmpty()) return;
  m_node->SetIcon(icon);
  *m_hasIcon = 1;
}

void PrdIconCollector::AddMasks(KIVIIconProvider& icons) {
  KIVListValKIVUnicodeString names;
  int** array = nullptr;
  (void)icons.GetMasks(m_object, names, array);
  const std::unique_ptr<int*[]> records(array);
  // Names count from 1 and records from 0: names[2] belongs to records[1].
  for (int i = 1; records && i <= names.Size(); ++i) {
    const std::unique_ptr<int[]> record(records[i - 1]);
    KIVUnicodeString name;
    // The record already has an owner here, so a rejected name frees it too.
    if (record && KIVGraphNode::isPixmapNameValid(names[i], name)) {
      m_node->AddMask(name, record[0], record[1], record[2]);
    }
  }
}
