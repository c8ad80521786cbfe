#pragma once

#include "platform/document/KIVDocumentLock.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Undo record of a product link between two documents that was added or removed. Keeps the pointed
/// document loaded as long as it lives.
class KIVProdLinksModif : public KIVSpecModification {
  KIV_CLASS(KIVProdLinksModif)

 public:
  KIVProdLinksModif(KIVDocument* holding, KIVDocument* pointed, unsigned char added);

  void mRedo(int mode, KIVSetSpec& touched) override;

  /// An added link stays when another component still needs it.
  void mRefuse(KIVSetSpec& touched) override;

 private:
  void RemoveLink();

  const KIVDocument_var m_holding;
  const KIVDocument_var m_pointed;
  const KIVDocumentLock m_lock;
  const bool m_added;
};
