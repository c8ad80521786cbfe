#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIAlias)

/// Undo record of an object's entry into a collection of names.
class KIVNameServerModification : public KIVSpecModification {
  KIV_CLASS(KIVNameServerModification)

 public:
  KIVNameServerModification(KIVICollectionAlias* collection, KIVIAlias* object);
  HRESULT GetModifiedObject(KIVIAlias*& object);
};
