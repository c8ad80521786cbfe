#include "platform/knowledge/KIVParmDictionary.h"

#include "platform/knowledge/KIVCkeType.h"
#include "platform/system/KIVObject.h"

class KIVCkeSignature final : public KIVICkeSignature {
  KIV_CLASS(KIVCkeSignature)

 public:
  KIVCkeSignature(const KIVUnicodeString& name, const KIVICkeType_var& returnType,
                  KIVCkeEvaluator evaluator)
      : name_(name), returnType_(returnType), evaluator_(evaluator) {}

  KIVUnicodeString Name() override { return name_; }
  KIVICkeType_var ReturnType() override { return returnType_; }
  void AddArgument(const KIVCkeArg& argument) override { arguments_.Append(argument); }
  KIVListVal<KIVCkeArg> ListArguments() override { return arguments_; }
  void SetSetting1(int, int) override {}
  void SetSetting2(int) override {}

  HRESULT Evaluate(const KIVListValKIVBaseUnknown_var& arguments,
                   const KIVICkeParm_var& result) override {
    if (!evaluator_) return E_FAIL;
    if (!result || arguments.Size() != arguments_.Size()) return E_INVALIDARG;
    evaluator_(arguments, result, nullptr);
    return S_OK;
  }

 private:
  const KIVUnicodeString name_;
  const KIVICkeType_var returnType_;
  const KIVCkeEvaluator evaluator_;
  KIVListVal<KIVCkeArg> arguments_;
};

KIV_DEFINE_CLASS(KIVCkeSignature, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVICkeSignature, KIVCkeSignature)

const KIVUnicodeString KIVParmDictionary::StringType = "String";
const KIVUnicodeString KIVParmDictionary::BooleanType = "Boolean";
const KIVUnicodeString KIVParmDictionary::IntegerType = "Integer";
const KIVUnicodeString KIVParmDictionary::RealType = "Real";

KIVICkeType_var KIVParmDictionary::GetType(const KIVUnicodeString& name) {
  return KIVCkeType::Find(name);
}

HRESULT KIVParmDictionary::LoadLibrary(const char* lateType) {
  const auto library = KIVInstantiate<KIVIAddTypeLibrary>(lateType);
  if (!library) return E_FAIL;
  library->Add();
  return S_OK;
}

KIVICkeSignature_var KIVParmDictionary::CreateFunction(const KIVUnicodeString& name,
                                                       const KIVUnicodeString& returnType,
                                                       KIVCkeEvaluator evaluator, void*, int) {
  if (!evaluator) return {};
  return KIVNew<KIVCkeSignature>(name, GetType(returnType), evaluator);
}

KIVICkeSignature_var KIVParmDictionary::CreateEvent(const KIVUnicodeString& name) {
  return KIVNew<KIVCkeSignature>(name, nullptr, nullptr);
}

KIVCkeArg KIVParmDictionary::CreateArg(const KIVUnicodeString& name, const KIVICkeType_var& type,
                                       int mode) {
  return {name, type, mode};
}
