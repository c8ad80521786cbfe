#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// What the module's own subsystems ask of a document's provider registry.
KIV_INTERFACE(KIVEPrdProvidersCalls, "")
class KIVEPrdProvidersCalls : public virtual KIVBaseUnknown {
 public:
  /// Registers all its providers in a document that uses this one.
  virtual void DeclareAllProvidersToPointingDocument(KIVDocument* pointing) = 0;
  /// Takes them back from a document that uses this one no more.
  virtual void WithdrawAllProvidersFrom(KIVDocument* former) = 0;

  /// Before the document closes, while it is known who uses it.
  virtual void RemoveAllProviders() = 0;

  /// Registers a provider of a document that this one uses. Its own of that class wins.
  virtual void AddProviderFromBelow(const IID& iid, KIVBaseUnknown* provider) = 0;

  /// Forgets it, unless another document that this one uses has it too.
  virtual void RemoveProviderFromBelow(const IID& iid, KIVBaseUnknown* provider) = 0;
};
