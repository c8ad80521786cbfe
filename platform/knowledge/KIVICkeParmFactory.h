#pragma once

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVICkeSheet)
KIV_DECLARE(KIVISpecObject)

/// Makes parameters. The factory of a feature container stores them in that container, without a
/// father until a publisher takes them over (`KIVIParmPublisher::Append`). That of
/// `KIVParmDictionary::GetVolatileFactory` keeps them in memory. When something can't be made, the
/// result is an empty handle.
KIV_INTERFACE(KIVICkeParmFactory, "")
class KIVICkeParmFactory : public virtual KIVBaseUnknown {
 public:
  /// Called at the start-up of a container. The factories of this library need no preparation.
  virtual void Initialize() = 0;
  virtual KIVICkeParm_var CreateInteger(const KIVUnicodeString& name, int value) = 0;
  virtual KIVICkeParm_var CreateString(const KIVUnicodeString& name,
                                       const KIVUnicodeString& value) = 0;
  /// Makes a parameter of any type, without a value.
  virtual KIVICkeParm_var Create(const KIVICkeType_var& type, const KIVUnicodeString& name) = 0;
  /// Makes a parameter that holds an object; functions take objects in this form.
  virtual KIVICkeParm_var CreateObject(const KIVUnicodeString& name,
                                       const KIVBaseUnknown_var& object) = 0;
  /// Makes a sheet, in memory only. The name and the flag have no effect.
  virtual KIVICkeSheet_var CreateSheet(const KIVUnicodeString& name, int flag) = 0;

  /// Make sets: publishers that group parameters or relations. Like CreateRelation, they need the
  /// factory of a container.
  virtual KIVISpecObject_var CreateParameterSet(const KIVUnicodeString& name) = 0;
  virtual KIVISpecObject_var CreateRelationSet(const KIVUnicodeString& name) = 0;
  /// Makes a relation, which evaluates nothing. It records that it uses these bound or stored
  /// parameters: it goes out of date when one of them changes, and `ListPointingObjects` of a
  /// parameter's feature finds it.
  virtual KIVISpecObject_var CreateRelation(const KIVUnicodeString& name,
                                            const KIVListValKIVICkeParm_var& operands) = 0;
};
