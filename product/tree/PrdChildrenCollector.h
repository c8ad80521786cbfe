#pragma once

#include "product/model/KIVPrdProviderFunctorBase.h"

/// Gathers the children that navigate providers give an object, leaving out the providers that the
/// user has hidden and the children that a tree cannot show. No document is loaded meanwhile.
class PrdChildrenCollector final : public KIVPrdProviderFunctorBase {
 public:
  enum Order { kAsRegistered, kReversed };

  explicit PrdChildrenCollector(KIVBaseUnknown* object);

  /// S_FALSE for a null provider, else S_OK whatever the provider answers.
  HRESULT operator()(KIVBaseUnknown* provider) override;

  /// Asks the providers of the object's document.
  void AskRegistry(Order order);

  /// What was gathered, as a new list; null when it is nothing.
  KIVListValKIVBaseUnknown_var* TakeChildren();

 private:
  KIVBaseUnknown* const m_object;
  KIVListValKIVBaseUnknown_var m_children;
};

/// For providers: appends the child's component with a reference, and makes the list when there is
/// none. Ignores a null child.
void PrdProvideChild(KIVBaseUnknown_var child, KIVListPtrKIVBaseUnknown** list);
