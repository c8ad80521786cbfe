/*
 * Gives one attribute of a feature as an object of its own. AttributeNamed lets HolderOf find the
 * feature and key, and the object keeps both but copies no value, so GetStamp looks the slot up
 * anew at each call.
 */
#include "platform/feature/store/Attribute.h"

#include "platform/feature/store/Values.h"

using namespace kiv_feature;

class KIVSpecAttribute final : public KIVISpecAttribute {
  KIV_CLASS(KIVSpecAttribute)

 public:
  KIVSpecAttribute(Feature& holder, const Key& key) : m_holder(&holder), m_key(key) {}

  int IsNull() const override { return m_holder->IsNull(); }
  KIVISpecObject_var GetHolder() override { return m_holder; }
  KIVISpecAttrKey* GetKey() override { return m_key.Interface(); }
  int GetStamp() override {
    // An object can outlast its feature's life, so that is asked first; a missing slot gives 0
    // too.
    const Slot* const slot = m_holder->IsAlive() ? m_holder->FindSlot(m_key) : nullptr;
    return slot ? slot->stamp : 0;
  }

 private:
  const Held m_holder;
  const Key& m_key;
};

KIV_DEFINE_CLASS(KIVSpecAttribute, KIVBaseUnknown, KIVImplementation, "KIVNull")
KIV_TIE(KIVISpecAttribute, KIVSpecAttribute)

KIVISpecAttribute_var kiv_feature::AttributeNamed(Feature& feature, const KIVUnicodeString& name) {
  const auto [holder, key] = HolderOf(feature, name);
  if (!holder) return nullptr;
  return KIVISpecAttribute_var::Adopt(new KIVSpecAttribute(*holder, *key));
}
