#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeParm.h"

class KIVCkeVolatileParm final : public KIVCkeParm {
  KIV_CLASS(KIVCkeVolatileParm)

 public:
  KIVCkeVolatileParm(KIVCkeType& type, const KIVUnicodeString& name) : type_(&type), name_(name) {}

  KIVUnicodeString Name() override { return name_; }
  Place GetPlace() override { return {}; }
  KIVISpecObject_var GetFather() override { return {}; }
  int GetValueStamp() override { return stamp_; }

 private:
  KIVCkeType& GetType() override { return *type_.Get(); }
  KIVCkeDatum Read() override { return datum_; }

  HRESULT Write(const KIVCkeDatum& datum) override {
    datum_ = datum;
    ++stamp_;
    return S_OK;
  }

  const KIVCkeType_var type_;
  const KIVUnicodeString name_;
  KIVCkeDatum datum_;
  int stamp_ = 0;
};

KIV_DEFINE_CLASS(KIVCkeVolatileParm, KIVCkeParm, KIVImplementation)
KIV_TIE(KIVICkeParm, KIVCkeVolatileParm)
KIV_TIE(KIVIParmEvents, KIVCkeVolatileParm)

KIVCkeParm_var KIVCkeNewVolatileParm(KIVCkeType& type, const KIVUnicodeString& name) {
  return KIVCkeParm_var::Adopt(new KIVCkeVolatileParm(type, name));
}
