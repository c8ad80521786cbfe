#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Operations of a document's provider registry that other folders of the module call.
KIV_INTERFACE(KIVEPrdProvidersCalls, "")
class KIVEPrdProvidersCalls : public virtual KIVBaseUnknown {
 public:
  /// Registers all providers of this document in `pointing`, which uses it.
  virtual void DeclareAllProvidersToPointingDocument(KIVDocument* pointing) = 0;
  /// Removes all providers of this document from `former`, which no longer uses it.
  virtual void WithdrawAllProvidersFrom(KIVDocument* former) = 0;

  /// Removes the providers of this document, here and in the documents that use it. Call it before
  /// the document is closed, while those are known.
  virtual void RemoveAllProviders() = 0;

  /// Registers a provider from a document that this one uses. When this document has a provider of
  /// the same class, that one is called.
  virtual void AddProviderFromBelow(const IID& iid, KIVBaseUnknown* provider) = 0;

  /// Removes the provider, unless another document that this one uses has it too.
  virtual void RemoveProviderFromBelow(const IID& iid, KIVBaseUnknown* provider) = 0;
};
