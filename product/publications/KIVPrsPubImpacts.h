#pragma once

#include <memory>

#include "platform/frame/KIVFrmDialog.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVNotification)
KIV_DECLARE(KIVPrsPubImpacts)
class KIVCommand;

/// The dialog that asks the user which objects keep using a publication that has changed. The
/// objects that the user does not select no longer use it. Make the dialog with `new`: it shows
/// itself, takes the lists over and deletes itself after the answer. `publications` and `deltas`
/// run parallel to `impacted`.
class KIVPrsPubImpacts : public KIVFrmDialog {
  KIV_CLASS(KIVPrsPubImpacts)

 public:
  /// For a publication that was renamed.
  KIVPrsPubImpacts(KIVIProduct* product, KIVListValKIVBaseUnknown_var* impacted,
                   const KIVUnicodeString& newName, const KIVUnicodeString& oldName,
                   KIVListValKIVBaseUnknown_var* publications);

  /// For a publication that was published again or replaced.
  KIVPrsPubImpacts(KIVIProduct* product, KIVListValKIVBaseUnknown_var* impacted,
                   KIVRawCollint* deltas, KIVListValKIVBaseUnknown_var* publications);

  void Build();
  void FillMultiListTitles();
  void FillMultiList();
  void OnKIVPrsPubImpactsDiaOKNotification(KIVCommand*, KIVNotification*, void*);
  void OnKIVPrsPubImpactsDiaCANCELNotification(KIVCommand*, KIVNotification*, void*);

 private:
  void Show();
  void ReconnectOnly(const KIVRawCollint& selected);
  void Reconnect(const KIVRawCollint& rows, const KIVUnicodeString& newName,
                 const KIVUnicodeString& oldName);
  void Release(const KIVRawCollint& rows);

  KIVIProduct_var m_product;
  std::unique_ptr<KIVListValKIVBaseUnknown_var> m_impacted, m_publications;
  std::unique_ptr<KIVRawCollint> m_deltas;  // null after a rename
  KIVUnicodeString m_newName, m_oldName;
  KIVDlgMultiList* m_list = nullptr;
};
