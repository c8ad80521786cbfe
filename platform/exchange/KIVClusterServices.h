#pragma once

// Clusters are groups that another application adds to a reference product. Without that
// application there are none, so each function returns E_FAIL with an empty result, and sets no
// last error.

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVIParmProvider)

KIV_INTERFACE(KIVIOmiCluster, "")
class KIVIOmiCluster : public virtual KIVBaseUnknown {};

KIV_INTERFACE(KIVIOmiClusterPlug, "")
class KIVIOmiClusterPlug : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ListClusters(KIVListValKIVBaseUnknown_var& clusters) = 0;
};

class KIVOmbClusterPublicService {
 public:
  static HRESULT GetClusterPlug(KIVBaseUnknown* reference, KIVIOmiClusterPlug_var& plug);
};

class KIVOmuClusterUIService {
 public:
  static HRESULT GetClusterVisuObject(KIVIOmiCluster* cluster, KIVBaseUnknown_var& object);
  static HRESULT GetClusterNavigObject(KIVIOmiCluster* cluster, KIVBaseUnknown_var& object);
  static HRESULT GetClusterParmProvider(KIVIParmProvider*& provider);
};
