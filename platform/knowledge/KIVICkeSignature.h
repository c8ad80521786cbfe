#pragma once

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIType.h"

/// Computes a function. The arguments are parameters; the evaluator writes the output arguments and
/// `result`.
using KIVCkeEvaluator = void (*)(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                                 KIVBaseUnknown* context);

/// An argument of a function or event; made by `KIVParmDictionary::CreateArg`.
struct KIVCkeArg {
  enum Mode { In = 1, Out = 2 };

  KIVUnicodeString name;
  KIVICkeType_var type;
  int mode = In;
};

/// A function or an event of the type dictionary.
KIV_INTERFACE(KIVICkeSignature, "")
class KIVICkeSignature : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString Name() = 0;
  /// The type of a function's result; empty for an event.
  virtual KIVICkeType_var ReturnType() = 0;
  virtual void AddArgument(const KIVCkeArg& argument) = 0;
  virtual KIVListVal<KIVCkeArg> ListArguments() = 0;
  /// Hints for a rule language. This library has none, so they have no effect.
  virtual void SetSetting1(int first, int second) = 0;
  virtual void SetSetting2(int value) = 0;
  /// Runs a function. E_FAIL for an event; E_INVALIDARG without a result parameter or with another
  /// number of arguments than were declared.
  virtual HRESULT Evaluate(const KIVListValKIVBaseUnknown_var& arguments,
                           const KIVICkeParm_var& result) = 0;
};
