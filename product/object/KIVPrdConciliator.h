#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdConciliator)

/// Moves a component over to another reference while it keeps its identity, and brings what it
/// holds into line with that reference. Attributes are reconciled in
/// KIVPrdConciliatorAttributes.cpp, connectors in KIVPrdConciliatorConnectors.cpp.
class KIVPrdConciliator : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdConciliator)

 public:
  /// `oldReference` is null when it is not loaded.
  KIVPrdConciliator(KIVBaseUnknown* oldReference, KIVBaseUnknown* newReference,
                    KIVBaseUnknown* component);

  /// S_OK when the two references are related closely enough for what they hold to be matched.
  HRESULT CheckRelation();

  /// With `full` the features that the component holds are matched with those of the new reference;
  /// without, they are rebuilt.
  HRESULT Conciliate(unsigned char full);
};
