/*
 * Keeps the tree settings of the session in one object: GetKIVCafTreeSettingCtrl takes it from
 * KIVSessionState and queries it for the wanted interface, so that what one caller sets is what
 * the next one reads.
 */
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVICafTreeSettingAtt.h"

class KIVCafTreeSettingCtrl final : public KIVICafTreeSettingAtt {
  KIV_CLASS(KIVCafTreeSettingCtrl)

 public:
  HRESULT GetAutomaticExpand(unsigned char& on) override {
    on = m_automaticExpand;
    return S_OK;
  }

  HRESULT SetAutomaticExpand(unsigned char on) override {
    m_automaticExpand = on;
    return S_OK;
  }

 private:
  unsigned char m_automaticExpand = 0;
};

KIV_DEFINE_CLASS(KIVCafTreeSettingCtrl, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICafTreeSettingAtt, KIVCafTreeSettingCtrl)

HRESULT GetKIVCafTreeSettingCtrl(const IID& iid, void** controller) {
  return KIVSessionState<KIVCafTreeSettingCtrl>().QueryInterface(iid, controller);
}
