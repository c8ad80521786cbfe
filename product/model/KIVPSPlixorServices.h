#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIProductRep)

/// What products do differently in a session that is connected to a data-management host.
class KIVPSPlixorServices {
 public:
  /// Activates all representations of the product. Does nothing and answers false unless
  /// SetFlagForMultiRep has switched this on.
  static unsigned char ActivateMultiReps(KIVIProduct_var product);

  /// After a paste: activates on `target` the representations that are active on `source`.
  static HRESULT ActivateMultiRepsOnCCP(KIVIProduct_var source, KIVIProduct_var target);

  /// Whether a change of the product belongs in the data-management log.
  static unsigned char IsValidProdPDMLog(KIVIProduct_var product);

  /// When KIVPrdSettings::GetForceNoDefaultShapesOnOpen is on, makes the end of the open show the
  /// shapes of this bag all the same. Otherwise does nothing.
  static void ShapeActivationforYBT(KIVIProductRep_var bag);

  static void SetFlagForMultiRep(unsigned char on);
  static unsigned char GetFlagForMultiRep();

  /// Set while the instances of a product are being synchronised.
  static void SetSynchroStatusForPDM(unsigned char on);
  static unsigned char GetSynchroStatusForPDM();

  /// In mode 1, no link loads a document from the first listing of a product's children on, until
  /// the mode is left.
  static void SetYBTLoadMode(int mode);
  static int GetYBTLoadMode();
  /// Called when the children of a product are listed. When SetYBTLoadMode has set mode 1, no link
  /// loads a document from then on.
  static void ProhibitLoadInYBTMode();
};
