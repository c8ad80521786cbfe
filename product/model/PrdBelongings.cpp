#include "product/model/PrdBelongings.h"

#include <algorithm>
#include <vector>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVBaseUnknown_Associations.h"
#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/document/clipboard/KIVSpecCopyServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"

namespace {

/// The attributes that point at features which belong to this one. For an instance there are none,
/// since they belong to its reference, nor for a feature whose application is not there.
std::vector<KIVISpecAttrKey*> KeysOfBelongings(const KIVISpecObject_var& feature) {
  std::vector<KIVISpecAttrKey*> keys;
  const KIVISpecAttrAccess_var values(feature);
  if (!values) return keys;
  for (KIVISpecAttrKey* const key :
       {kPrdKeys.PRDREP_Shapes.Get(), kPrdKeys.CONNECTION_ShapeConnector.Get(),
        kPrdKeys.ASMPRODUCT_CtxRepos.Get(), kPrdKeys.PRDCTXREPO_Inputs.Get()}) {
    if (values->HasAttribute(key) && KIVSpecIsLocalValue(feature, key) == S_OK) keys.push_back(key);
  }
  return keys;
}

bool LiesBeside(const KIVISpecObject_var& target, const KIVISpecObject_var& feature) {
  return target && !target->GetFather() && !target->Answers<KIVIProduct>() &&
         target->GetFeatContainer() == feature->GetFeatContainer();
}

/// Lists all features that the reference owns, except its components.
void AppendTree(const KIVISpecObject_var& top, std::vector<KIVISpecObject_var>& tree) {
  const std::size_t first = tree.size();
  tree.push_back(top);
  for (std::size_t next = first; next < tree.size(); ++next) {
    for (const KIVISpecObject_var& owned : KIVSpecCopies::ListPresent(tree[next])) {
      if (!owned->Answers<KIVIProduct>()) tree.push_back(owned);
    }
  }
}

/// Whether another feature uses this one. A pointer at one of its elements, such as a face, does
/// not count: it becomes empty when the feature is removed. The clipboard and proxies do not count
/// either.
bool BelongsToOthers(const KIVISpecObject_var& feature) {
  const auto users = TakeList(KIVSpecObjServices::ListPointingObjects(feature, "KIVISpecObject"));
  return std::ranges::any_of(users, [](const KIVISpecObject_var& user) {
    return !user->GetImpl()->IsAKindOf("PROXY") && !KIVSpecIsClipSource(user->GetFeatContainer());
  });
}

}  // namespace

KIVListValKIVBaseUnknown_var PrdListBelongings(const KIVISpecObject_var& feature) {
  KIVListValKIVBaseUnknown_var belongings;
  const KIVISpecAttrAccess_var values(feature);
  for (KIVISpecAttrKey* const key : KeysOfBelongings(feature)) {
    for (int i = 1, size = values->GetListSize(key); i <= size; ++i) {
      const KIVISpecObject_var target = values->GetSpecObject(key, i, IN_SESSION);
      if (LiesBeside(target, feature)) belongings.Append(target);
    }
  }
  return belongings;
}

void PrdMapBelongings(const KIVISpecObject_var& source, const KIVISpecObject_var& copy,
                      KIVBaseUnknown_Associations& associations) {
  std::vector<std::pair<KIVISpecObject_var, KIVISpecObject_var>> open{{source, copy}};
  for (std::size_t next = 0; next < open.size(); ++next) {
    const auto [top, itsCopy] = open[next];
    int mapped = 0;
    associations.AddAssociation(top, itsCopy);
    KIVSpecMapComponents(top, itsCopy, associations, mapped);

    std::vector<KIVISpecObject_var> tree;
    AppendTree(top, tree);
    for (const KIVISpecObject_var& feature : tree) {
      const KIVISpecAttrAccess_var from(feature), to(associations.IsAssociatedTo(feature));
      for (KIVISpecAttrKey* const key :
           to ? KeysOfBelongings(feature) : std::vector<KIVISpecAttrKey*>()) {
        const int size = from->GetListSize(key);
        if (to->GetListSize(key) != size) continue;
        for (int i = 1; i <= size; ++i) {
          const KIVISpecObject_var target = from->GetSpecObject(key, i, IN_SESSION);
          const KIVISpecObject_var counterpart = to->GetSpecObject(key, i, IN_SESSION);
          if (LiesBeside(target, feature) && counterpart && counterpart != target) {
            open.emplace_back(target, counterpart);
          }
        }
      }
    }
  }
}

void PrdRemoveWithBelongings(const KIVIProduct_var& reference) {
  std::vector<KIVISpecObject_var> tree, belongings;
  AppendTree(reference, tree);
  for (std::size_t next = 0; next < tree.size(); ++next) {
    for (const KIVISpecObject_var belonging : PrdListBelongings(tree[next])) {
      belongings.push_back(belonging);
      AppendTree(belonging, tree);
    }
  }
  LifeCycleObject_var(reference)->remove(0);
  // A feature can belong to another one in the list, such as an input to its context. So the rounds
  // go on until nothing more can be removed.
  for (std::size_t before = 0; before != belongings.size();) {
    before = belongings.size();
    std::erase_if(belongings, [](const KIVISpecObject_var& belonging) {
      if (!belonging->IsNull() && !BelongsToOthers(belonging))
        LifeCycleObject_var(belonging)->remove(0);
      return belonging->IsNull();
    });
  }
}
