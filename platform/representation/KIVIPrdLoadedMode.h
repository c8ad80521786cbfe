#pragma once

#include "platform/representation/KIVILinkToVisu.h"

/// How a document in session is drawn in its present work mode.
KIV_INTERFACE(KIVIPrdLoadedMode, "{22F22C63-73CB-11D6-BE90-000347C7F85F}")
class KIVIPrdLoadedMode : public virtual KIVBaseUnknown {
 public:
  /// Gives `link`, which leads to what is drawn for one shape, with a reference for the caller. The
  /// shape's stored link is in the feature `source`: `linkKey` is the KIVISpecAttrKey of its
  /// attribute, `linkIndex` the position in that attribute, from 1. `notDesign` becomes 1 when
  /// something else than the design data is drawn.
  virtual HRESULT GetLinkToVisu(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& linkKey,
                                KIVILinkToVisu*& link, int linkIndex, unsigned char& notDesign) = 0;
};
