// A plug-in that shares all its names with beta.cpp.

#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/KIVProductStructure.h"

#ifdef IN_NAMESPACE
namespace acme {
#endif

// The name is the same as in beta.cpp but the operations differ, so a handle that reached the
// other plug-in's object would call something else.
KIV_INTERFACE(IRules, "")
class IRules : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString Company() = 0;
  virtual int Count() = 0;
};

class Rules final : public IRules {
  KIV_CLASS(Rules)

 public:
  KIVUnicodeString Company() override { return "Acme"; }
  int Count() override { return 7; }
};
// Rules has no data members, so it can be a code extension; its namesake in beta.cpp is a data
// extension.
KIV_DEFINE_CLASS(Rules, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(IRules, Rules)

class Guard final : public KIVIPrdPartNumberProvider {
  KIV_CLASS(Guard)

 public:
  void CanChangePartNumber(KIVBaseUnknown*, unsigned char& can) override { can = 2; }
};
KIV_DEFINE_CLASS(Guard, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdPartNumberProvider, Guard)

class Lock final : public KIVIBuild {
  KIV_CLASS(Lock)

 public:
  int Build() override { return 0; }
};
KIV_DEFINE_CLASS(Lock, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIBuild, Lock)

extern "C" bool Works(KIVIProduct* product) {
  (void)KIVDefineCatalog("Acme.feat", "startup RESULT\n  Cost double");
  const IRules_var rules(product);
  const KIVIPrdPartNumberProvider_var guard(KIVBaseUnknown_var(KIVNew<Guard>()));
  // The start value 1 is not the answer: 2 comes from this file's Guard alone, as the one in
  // beta.cpp gives 1 when first asked. Without a guard it stays 1 and the check fails.
  unsigned char can = 1;
  if (guard) guard->CanChangePartNumber(product, can);
  return rules && rules->Company() == "Acme" && rules->Count() == 7 && can == 2;
}

#ifdef IN_NAMESPACE
}  // namespace acme
#endif
