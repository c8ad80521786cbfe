/*
 * Makes signatures and gives access to types and type libraries. A library loaded here fills the
 * type dictionary through its `Add`. A signature made here takes its arguments one by one through
 * `AddArgument`, and these fix how many values `Evaluate` demands later.
 */
#include "platform/knowledge/KIVParmDictionary.h"

#include "platform/knowledge/KIVCkeType.h"
#include "platform/system/KIVObject.h"

// Serves functions and events alike: an event is a signature without evaluator and return type, so
// `Evaluate` answers E_FAIL for it.
class KIVCkeSignature final : public KIVICkeSignature {
  KIV_CLASS(KIVCkeSignature)

 public:
  KIVCkeSignature(const KIVUnicodeString& name, const KIVICkeType_var& returnType,
                  KIVCkeEvaluator evaluator)
      : m_name(name), m_returnType(returnType), m_evaluator(evaluator) {}

  KIVUnicodeString Name() override { return m_name; }
  KIVICkeType_var ReturnType() override { return m_returnType; }
  void AddArgument(const KIVCkeArg& argument) override { m_arguments.Append(argument); }
  KIVListVal<KIVCkeArg> ListArguments() override { return m_arguments; }
  void SetSetting1(int, int) override {}
  void SetSetting2(int) override {}

  HRESULT Evaluate(const KIVListValKIVBaseUnknown_var& arguments,
                   const KIVICkeParm_var& result) override {
    if (!m_evaluator) return E_FAIL;
    // Compares the number of arguments, not their types. With one declared argument, an empty list
    // gives E_INVALIDARG and the evaluator is not run.
    if (!result || arguments.Size() != m_arguments.Size()) return E_INVALIDARG;
    // Nothing comes back from the evaluator, so S_OK tells that it ran, not that it set a result.
    m_evaluator(arguments, result, nullptr);
    return S_OK;
  }

 private:
  const KIVUnicodeString m_name;
  const KIVICkeType_var m_returnType;
  const KIVCkeEvaluator m_evaluator;
  KIVListVal<KIVCkeArg> m_arguments;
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
  // The return type is looked up now, so it must be declared before the function; an unknown name
  // leaves it empty.
  return KIVNew<KIVCkeSignature>(name, GetType(returnType), evaluator);
}

KIVICkeSignature_var KIVParmDictionary::CreateEvent(const KIVUnicodeString& name) {
  return KIVNew<KIVCkeSignature>(name, nullptr, nullptr);
}

KIVCkeArg KIVParmDictionary::CreateArg(const KIVUnicodeString& name, const KIVICkeType_var& type,
                                       int mode) {
  return {name, type, mode};
}
