#pragma once

#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSignature.h"

/// A type library: declares types, functions and events in the type dictionary.
/// `KIVParmDictionary::LoadLibrary` calls it.
KIV_INTERFACE(KIVIAddTypeLibrary, "")
class KIVIAddTypeLibrary : public virtual KIVBaseUnknown {
 public:
  virtual void Add() = 0;
};

/// Entry to the knowledge library: volatile parameters, functions, events, type libraries.
class KIVParmDictionary {
 public:
  /// Names of the basic types: "String", "Boolean", "Integer", "Real".
  static const KIVUnicodeString StringType, BooleanType, IntegerType, RealType;

  /// The type of that name in any package; empty when there is none.
  static KIVICkeType_var GetType(const KIVUnicodeString& name);
  /// The factory that makes parameters in memory; never empty.
  static KIVICkeParmFactory_var GetVolatileFactory();
  /// Makes an object of the late type and calls its `KIVIAddTypeLibrary`; E_FAIL when it has none.
  static HRESULT LoadLibrary(const char* lateType);

  /// Makes a function; empty when `evaluator` is null. Checker and mode have no effect.
  static KIVICkeSignature_var CreateFunction(const KIVUnicodeString& name,
                                             const KIVUnicodeString& returnType,
                                             KIVCkeEvaluator evaluator, void* checker = nullptr,
                                             int mode = 1);
  static KIVICkeSignature_var CreateEvent(const KIVUnicodeString& name);
  /// Makes an argument of a function or event. The type may be empty; `mode` is a
  /// `KIVCkeArg::Mode`.
  static KIVCkeArg CreateArg(const KIVUnicodeString& name, const KIVICkeType_var& type, int mode);
};
