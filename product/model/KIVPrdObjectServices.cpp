#include "product/model/KIVPrdObjectServices.h"

#include <memory>
#include <unordered_set>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"

namespace {

template <class Step>
KIVISpecObject_var LastBeforeStartUp(KIVISpecObject_var feature, const Step& referenceOf) {
  KIVISpecObject_var before;
  if (!feature) return nullptr;
  while (KIVISpecObject_var reference = referenceOf(feature)) {
    before = std::exchange(feature, std::move(reference));
  }
  return SUCCEEDED(KIVSpecIsAStartUp(feature)) ? before : feature;
}

/// Looks for a feature, or an instance of it, below an ancestor.
class InstanceSearch {
 public:
  explicit InstanceSearch(KIVISpecObject* ancestor) : m_ancestor(ancestor) {}

  KIVISpecObject_var Find(const KIVISpecObject_var& feature) {
    if (!feature || !m_ancestor) return nullptr;
    const KIVISpecObject_var counterpart = KIVSpecCopies::GetCounterpart(m_ancestor, feature);
    if (counterpart && counterpart != m_ancestor) return counterpart;

    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(feature));
    for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
      if (KIVISpecObject_var found = Find(instance)) return found;
    }
    return FindThroughRoot(feature);
  }

 private:
  /// The instance can be a copy that was not made yet. Finds the instance of the feature's root
  /// first, and makes the copy below that.
  KIVISpecObject_var FindThroughRoot(const KIVISpecObject_var& feature) {
    const KIVISpecObject_var root = feature->GetRootFather();
    if (root == feature || !m_triedRoots.insert(root).second) return nullptr;
    const KIVISpecObject_var placed = Find(root);
    return placed ? KIVSpecCopies::GetCounterpart(placed, feature) : nullptr;
  }

  KIVISpecObject* m_ancestor;
  std::unordered_set<KIVISpecObject_var> m_triedRoots;
};

}  // namespace

KIVIProduct_var PrdProductAbove(KIVBaseUnknown* object) {
  return KIVISpecObject_var::Adopt(KIVPrdObjectServices::GetProductOfObject(object));
}

KIVISpecObject* KIVPrdObjectServices::GetProductOfObject(KIVBaseUnknown* object) {
  KIVISpecObject_var feature(object);
  while (feature) {
    feature = feature->GetFather();
    if (feature && feature->Answers<KIVIProduct>()) break;
  }
  return feature.Detach();
}

void KIVPrdObjectServices::GetReferenceObject(KIVBaseUnknown* object,
                                              KIVISpecObject_var& reference) {
  reference = LastBeforeStartUp(object, [](KIVISpecObject* each) { return each->GetReference(); });
}

void KIVPrdObjectServices::GetConcreteReferenceObject(KIVISpecObject_var feature,
                                                      KIVISpecObject_var& reference) {
  reference = LastBeforeStartUp(std::move(feature), KIVSpecObjServices::GetConcreteReference);
}

unsigned char KIVPrdObjectServices::IAmTheReference(KIVISpecObject* feature) {
  if (const KIVIProduct_var product{feature}) return SUCCEEDED(product->IsReference());
  KIVISpecObject_var reference;
  GetConcreteReferenceObject(feature, reference);
  return reference && reference == feature;
}

unsigned char KIVPrdObjectServices::HeIsMyAncestor(KIVISpecObject* me, KIVISpecObject* him) {
  if (!me || !him) return 0;
  const KIVBaseUnknown* father = KIVSpecStructure::FatherOf(me);
  while (father && !him->IsEqual(father)) father = KIVSpecStructure::FatherOf(father);
  return father != nullptr;
}

HRESULT KIVPrdObjectServices::RecursiveSearchInstance(KIVISpecObject* feature,
                                                      KIVISpecObject* ancestor,
                                                      KIVISpecObject*& instance) {
  instance = InstanceSearch(ancestor).Find(feature).Detach();
  return instance ? S_OK : E_FAIL;
}

KIVISpecObject_var KIVPrdObjectServices::FindInstanceObject(KIVISpecObject_var object,
                                                            KIVISpecObject_var context) {
  KIVISpecObject_var contextReference;
  GetConcreteReferenceObject(context, contextReference);
  if (!object || !contextReference) return nullptr;

  // An object seen through another instance is first traced back to where the reference holds it.
  for (KIVISpecObject_var each = object; each; each = each->GetReference()) {
    if (HeIsMyAncestor(each, contextReference)) return InstanceSearch(context).Find(each);
    if (IAmTheReference(each)) break;
  }
  return InstanceSearch(context).Find(object);
}

HRESULT KIVPrdObjectServices::ListPrdConnections(KIVBaseUnknown_var object,
                                                 KIVListValKIVBaseUnknown_var*& connections) {
  connections = nullptr;
  const KIVIPrdInverseLink_var inverseLinks(object);
  for (const KIVIPrdLink_var link :
       TakeList(inverseLinks ? inverseLinks->GetInverseLinks() : nullptr)) {
    const auto connection = KIVIPrdConnection_var::Adopt(link ? link->GetConnection() : nullptr);
    if (!connection) continue;
    PrdListAt(connections).Append(connection);
  }
  return connections ? S_OK : E_FAIL;
}
