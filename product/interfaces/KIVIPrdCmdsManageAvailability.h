#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Data management can forbid commands on a product. When no object answers this interface, every
/// command is allowed, and one shape of each product is drawn.
KIV_INTERFACE(KIVIPrdCmdsManageAvailability, "")
class KIVIPrdCmdsManageAvailability : public virtual KIVBaseUnknown {
 public:
  /// S_OK means yes to one of these:
  ///
  ///   "Remove"          may it be cut (KIVPrdPrivateServices::IsCutAvailable)?
  ///   "MultiRep"        are all shapes of this product shown at once, also simplified ones?
  ///   "MultiRep_Shape"  the same for a part
  ///
  /// So an object that forbids nothing answers S_FALSE to the last two, and to unknown names.
  virtual HRESULT IsCommandAvailable(const KIVUnicodeString& command) = 0;
  virtual HRESULT Reserved1() = 0;
  /// Asked before "Rename", "Position", "DescriptionInst" (the description of an instance),
  /// "ManageRep" (a shape is added) and "RepActivatation" (another shape is shown). A failure with
  /// an error pending forbids the command, and the user reads that error. Without one it forbids
  /// nothing.
  virtual HRESULT MustRaiseError(const KIVUnicodeString& command) = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  /// Whether a document may be inserted into another. A failure refuses it.
  virtual HRESULT IsDocumentInsertPossible(KIVDocument* receiving, KIVDocument* inserted) = 0;
};
