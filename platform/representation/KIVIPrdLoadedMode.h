#pragma once

#include "platform/representation/KIVILinkToVisu.h"

/// How a document in session is drawn in its present work mode.
KIV_INTERFACE(KIVIPrdLoadedMode, "{22F22C63-73CB-11D6-BE90-000347C7F85F}")
class KIVIPrdLoadedMode : public virtual KIVBaseUnknown {
 public:
  /// `source` is the feature that points into the document, `linkKey` the KIVISpecAttrKey of that
  /// attribute and `linkIndex` the position in it, from 1. `link` carries a reference. `notDesign`
  /// becomes 1 when something else than the design data is drawn.
  virtual HRESULT GetLinkToVisu(const KIVBaseUnknown_var& source, const KIVBaseUnknown_var& linkKey,
                                KIVILinkToVisu*& link, int linkIndex, unsigned char& notDesign) = 0;
};
