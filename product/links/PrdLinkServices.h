#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVILinkableObject;
KIV_DECLARE(KIVIContainer)

/// Finds what a link should point at.
class KIVPrsLinkServices {
 public:
  /// The publication of `pointed`, or a virtual connector on it, as `pointing` sees it. S_FALSE and
  /// an empty handle when there is neither.
  static HRESULT ReturnPublicationOrConnector(KIVBaseUnknown* pointing, KIVILinkableObject* pointed,
                                              KIVBaseUnknown_var& result);
};

/// Looks after the links of a connection.
class KIVPrsConnectServices {
 public:
  /// Puts the links that have lost their target out of date.
  void InvalidateTimeStampsOfDisconnectedPrdLinks(KIVIPrdConnection* connection);
};

/// Whether the link reaches its target.
bool IsLinkConnected(KIVIPrdLink_var link);

/// Clears all stamps that the link has stored. So it is out of date with every product on its path.
void InvalidateModifierStamps(KIVIPrdLink_var link);

/// Calls PrdFollowPath for each product link of a container, which registers it with its target.
void PrdInitPrdLinksLM(KIVIContainer_var& container);
