#pragma once

#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSignature.h"

/// Declares types, functions and events in the type dictionary; see `LoadLibrary`.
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

  /// The type of that name, of any package; empty when it is unknown.
  static KIVICkeType_var GetType(const KIVUnicodeString& name);
  /// Never empty.
  static KIVICkeParmFactory_var GetVolatileFactory();
  /// Makes the object of the late type and calls its `KIVIAddTypeLibrary`; E_FAIL without one.
  static HRESULT LoadLibrary(const char* lateType);

  /// Empty without an evaluator. Checker and mode have no effect.
  static KIVICkeSignature_var CreateFunction(const KIVUnicodeString& name,
                                             const KIVUnicodeString& returnType,
                                             KIVCkeEvaluator evaluator, void* checker = nullptr,
                                             int mode = 1);
  static KIVICkeSignature_var CreateEvent(const KIVUnicodeString& name);
  /// The type may be empty; `mode` is a `KIVCkeArg::Mode`.
  static KIVCkeArg CreateArg(const KIVUnicodeString& name, const KIVICkeType_var& type, int mode);
};
