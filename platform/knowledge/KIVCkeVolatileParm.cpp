/*
 * Implements a parameter whose type, name and value are plain members of the object, so it has
 * neither a father nor a place. The private overrides are reached through the base class
 * KIVCkeParm, which gets the value from Read and replaces it with Write.
 */
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeParm.h"

class KIVCkeVolatileParm final : public KIVCkeParm {
  KIV_CLASS(KIVCkeVolatileParm)

 public:
  KIVCkeVolatileParm(KIVCkeType& type, const KIVUnicodeString& name)
      : m_type(&type), m_name(name) {}

  KIVUnicodeString Name() override { return m_name; }
  Place GetPlace() override { return {}; }
  KIVISpecObject_var GetFather() override { return {}; }
  int GetValueStamp() override { return m_stamp; }

 private:
  KIVCkeType& GetType() override { return *m_type.Get(); }
  KIVCkeDatum Read() override { return m_datum; }

  HRESULT Write(const KIVCkeDatum& datum) override {
    m_datum = datum;
    // Grows with every write, even of an equal datum.
    ++m_stamp;
    return S_OK;
  }

  const KIVCkeType_var m_type;
  const KIVUnicodeString m_name;
  KIVCkeDatum m_datum;
  int m_stamp = 0;
};

KIV_DEFINE_CLASS(KIVCkeVolatileParm, KIVCkeParm, KIVImplementation)
KIV_TIE(KIVICkeParm, KIVCkeVolatileParm)
KIV_TIE(KIVIParmEvents, KIVCkeVolatileParm)

KIVCkeParm_var KIVCkeNewVolatileParm(KIVCkeType& type, const KIVUnicodeString& name) {
  return KIVCkeParm_var::Adopt(new KIVCkeVolatileParm(type, name));
}
