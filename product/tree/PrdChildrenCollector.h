#pragma once

#include "product/model/KIVPrdProviderFunctorBase.h"

/// Collects the children that navigate providers add to an object. Leaves out providers that the
/// user has hidden, and children that a tree cannot show. Loads no document.
class PrdChildrenCollector final : public KIVPrdProviderFunctorBase {
 public:
  enum Order { kAsRegistered, kReversed };

  explicit PrdChildrenCollector(KIVBaseUnknown* object);

  /// Calls one provider. S_FALSE when it is null; otherwise S_OK, whatever the provider answers.
  HRESULT operator()(KIVBaseUnknown* provider) override;

  /// Asks the providers of the object's document.
  void AskRegistry(Order order);

  /// The collected children as a new list; null when there are none.
  KIVListValKIVBaseUnknown_var* TakeChildren();

 private:
  KIVBaseUnknown* const m_object;
  KIVListValKIVBaseUnknown_var m_children;
};

/// For GetChildren of a KIVINavigateProvider: adds a child to the list. Appends the child's
/// component, which the receiver of the list releases, and makes the list when there is none.
/// Ignores a null child.
void PrdProvideChild(KIVBaseUnknown_var child, KIVListPtrKIVBaseUnknown** list);
