// A plug-in that shares all its names with acme.cpp, but neither operations nor data.

#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/KIVProductStructure.h"

#ifdef IN_NAMESPACE
namespace beta {
#endif

KIV_INTERFACE(IRules, "")
class IRules : public virtual KIVBaseUnknown {
 public:
  virtual int CountPages(int more) = 0;
};

class Rules final : public IRules {
  KIV_CLASS(Rules)

 public:
  // Counts in the last of the 200 elements, so an object made with the size of acme's Rules, which
  // has no data, would not reach this far.
  int CountPages(int more) override { return m_pages[199] += more; }

 private:
  int m_pages[200] = {};
};
KIV_DEFINE_CLASS(Rules, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(IRules, Rules)

class Guard final : public KIVIPrdPartNumberProvider {
  KIV_CLASS(Guard)

 public:
  // Counts up from 0 in the last element, so a new Guard answers 1 where acme's answers 2.
  void CanChangePartNumber(KIVBaseUnknown*, unsigned char& can) override { can = ++m_asked[99]; }

 private:
  unsigned char m_asked[100] = {};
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
  (void)KIVDefineCatalog("Beta.feat", "startup RESULT\n  Thickness double");
  const IRules_var rules(product);
  const KIVIPrdPartNumberProvider_var guard(KIVBaseUnknown_var(KIVNew<Guard>()));
  unsigned char can = 0;
  if (guard) guard->CanChangePartNumber(product, can);
  // The operands run from left to right, and the order matters: 0 + 3 gives 3, then 3 + 2 gives 5.
  // The second result also shows that the data was kept between the calls.
  return rules && rules->CountPages(3) == 3 && rules->CountPages(2) == 5 && can == 1;
}

#ifdef IN_NAMESPACE
}  // namespace beta
#endif
