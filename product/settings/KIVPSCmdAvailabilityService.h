#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Asks data management whether a command may run. Without data management, every command may.
class KIVPSCmdAvailabilityService {
 public:
  /// S_OK when the command is available on the product.
  static HRESULT CheckInstanceCmdAvailability(KIVIProduct_var product, KIVUnicodeString command);

  static HRESULT CheckIfRaiseErrorforInstance(KIVIProduct_var product, KIVUnicodeString command);

  /// Whether the session is connected to a data-management system: 1 yes, -1 no, 0 not known yet.
  static int IsPlixoredConnected();

  /// Whether several representations of the product may be active at once.
  static unsigned char IsValidProdForMultiRep(KIVIProduct_var product);

  static unsigned char IsValidPartForMultiRep(KIVIProduct_var product);
};
