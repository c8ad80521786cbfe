#pragma once

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVICkeSheet)
KIV_DECLARE(KIVISpecObject)

/// Makes parameters. A feature container stores them in itself, without a father until a publisher
/// takes them (`KIVIParmPublisher::Append`); `KIVParmDictionary::GetVolatileFactory` keeps them in
/// memory. What cannot be made is answered as an empty handle.
KIV_INTERFACE(KIVICkeParmFactory, "")
class KIVICkeParmFactory : public virtual KIVBaseUnknown {
 public:
  /// Called at the start-up of a container. The factories here need no preparation.
  virtual void Initialize() = 0;
  virtual KIVICkeParm_var CreateInteger(const KIVUnicodeString& name, int value) = 0;
  virtual KIVICkeParm_var CreateString(const KIVUnicodeString& name,
                                       const KIVUnicodeString& value) = 0;
  /// An unset parameter of any type.
  virtual KIVICkeParm_var Create(const KIVICkeType_var& type, const KIVUnicodeString& name) = 0;
  /// A parameter that holds an object, as functions take them.
  virtual KIVICkeParm_var CreateObject(const KIVUnicodeString& name,
                                       const KIVBaseUnknown_var& object) = 0;
  /// A sheet lives in memory only; its name and the flag have no effect.
  virtual KIVICkeSheet_var CreateSheet(const KIVUnicodeString& name, int flag) = 0;

  /// Sets are publishers that group parameters or relations. These three need a container.
  virtual KIVISpecObject_var CreateParameterSet(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateRelationSet(const KIVUnicodeString& name) = 0;
  /// A relation evaluates nothing. It records that it uses these bound or stored parameters: it
  /// goes out of date with them, and `ListPointingObjects` finds it through their attributes.
  virtual KIVISpecObject_var CreateRelation(const KIVUnicodeString& name,
                                            const KIVListValKIVICkeParm_var& operands) = 0;
};
