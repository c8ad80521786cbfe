/*
 * Declares abstract classes whose methods are numbered slots. Each slot takes no argument and
 * returns an HRESULT, so the declarations fix how many virtual functions an interface adds and in
 * which order, but not what they do. The numbers restart at 0 in every class. A class that
 * implements one of these interfaces must override each of its slots before it can be
 * instantiated. The interfaces derive from KIVBaseUnknown and not from one another, so equal slots
 * do not make two of them interchangeable.
 */
#pragma once

// Interfaces that belong to data management. The module publishes their identifiers and handles,
// but neither answers nor calls them.

#include "platform/system/KIVBaseUnknown.h"

KIV_INTERFACE(KIVIPDMContextFactory, "")
class KIVIPDMContextFactory : public virtual KIVBaseUnknown {
 public:
  // A compiled caller reaches a slot by its place in the declaration order, not by its name.
  // Inserting, removing or swapping slots would send callers that were built with another order to
  // the wrong function.
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
};

KIV_INTERFACE(KIVIPDMContextResult, "")
class KIVIPDMContextResult : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
};

KIV_INTERFACE(KIVIPDMDataNavigateObject, "")
class KIVIPDMDataNavigateObject : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
};

// Has the same two slots as KIVIPDMDataNavigateObject. A class that derives from both and defines
// Reserved0 once overrides it in both, because name and signature match.
KIV_INTERFACE(KIVIPDMDataObject, "")
class KIVIPDMDataObject : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
};

KIV_INTERFACE(KIVIPDMDataObjectFactory, "")
class KIVIPDMDataObjectFactory : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
};

KIV_INTERFACE(KIVIPDMDescriptor, "")
class KIVIPDMDescriptor : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
};

KIV_INTERFACE(KIVIPDMDocumentIntegration, "")
class KIVIPDMDocumentIntegration : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
};

KIV_INTERFACE(KIVIPDMEnvironment, "")
class KIVIPDMEnvironment : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
};

KIV_INTERFACE(KIVIPDMExplose, "")
class KIVIPDMExplose : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
};

KIV_INTERFACE(KIVIPDMParameters, "")
class KIVIPDMParameters : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT Reserved5() = 0;
  virtual HRESULT Reserved6() = 0;
  virtual HRESULT Reserved7() = 0;
};

KIV_INTERFACE(KIVIPDMSession, "")
class KIVIPDMSession : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT Reserved5() = 0;
  virtual HRESULT Reserved6() = 0;
};

KIV_INTERFACE(KIVIPDMSynchronize, "")
class KIVIPDMSynchronize : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT Reserved5() = 0;
  virtual HRESULT Reserved6() = 0;
  virtual HRESULT Reserved7() = 0;
};

KIV_INTERFACE(KIVIPSLoqGlue, "")
class KIVIPSLoqGlue : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
};

// Reserved0 to Reserved27 make 28 pure virtual functions; leaving out a single one keeps an
// implementing class abstract.
KIV_INTERFACE(KIVIPSLoqObject, "")
class KIVIPSLoqObject : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT Reserved5() = 0;
  virtual HRESULT Reserved6() = 0;
  virtual HRESULT Reserved7() = 0;
  virtual HRESULT Reserved8() = 0;
  virtual HRESULT Reserved9() = 0;
  virtual HRESULT Reserved10() = 0;
  virtual HRESULT Reserved11() = 0;
  virtual HRESULT Reserved12() = 0;
  virtual HRESULT Reserved13() = 0;
  virtual HRESULT Reserved14() = 0;
  virtual HRESULT Reserved15() = 0;
  virtual HRESULT Reserved16() = 0;
  virtual HRESULT Reserved17() = 0;
  virtual HRESULT Reserved18() = 0;
  virtual HRESULT Reserved19() = 0;
  virtual HRESULT Reserved20() = 0;
  virtual HRESULT Reserved21() = 0;
  virtual HRESULT Reserved22() = 0;
  virtual HRESULT Reserved23() = 0;
  virtual HRESULT Reserved24() = 0;
  virtual HRESULT Reserved25() = 0;
  virtual HRESULT Reserved26() = 0;
  // The last slot, 27 places after Reserved0. A slot added below it would leave the order of the
  // earlier ones as it is, but classes that implement the interface would become abstract until
  // they define it.
  virtual HRESULT Reserved27() = 0;
};

KIV_INTERFACE(KIVIPSLoqObjectFactory, "")
class KIVIPSLoqObjectFactory : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
};
