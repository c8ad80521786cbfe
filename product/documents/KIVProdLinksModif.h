#pragma once

#include "platform/document/KIVDocumentLock.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Undo record for a product link between two documents that was added or removed. The pointed
/// document stays loaded while the record exists.
class KIVProdLinksModif : public KIVSpecModification {
  KIV_CLASS(KIVProdLinksModif)

 public:
  KIVProdLinksModif(KIVDocument* holding, KIVDocument* pointed, unsigned char added);

  void mRedo(int mode, KIVSetSpec& touched) override;

  /// Undoes the change. A link that was added stays when another component needs it by then.
  void mRefuse(KIVSetSpec& touched) override;

 private:
  const KIVDocument_var m_holding;
  const KIVDocument_var m_pointed;
  const KIVDocumentLock m_lock;
  const bool m_added;
};
