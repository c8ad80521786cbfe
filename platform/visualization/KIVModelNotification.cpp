/*
 * Makes the messages that tell of changes in objects, and copies them. An object passed in is
 * reduced to its component and held by a KIVPin, so the message can still name it when a
 * subscriber keeps a copy. Clone is virtual, and an override calls the copy constructor of its own
 * class, so a copy made through a base pointer keeps its class and its data. A subclass with data
 * needs its own override, or Clone falls back to the nearest base and drops what was added.
 */
#include "platform/visualization/KIVModelNotification.h"

KIV_DEFINE_CLASS(KIVModelNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVModelEntityNotification, KIVModelNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVCreate, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVModify, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVDelete, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVModifyShowAttribut, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVModifyVisProperties, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVResultNotification, KIVModelEntityNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVResultInvalidatedNotification, KIVResultNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVResultCompletedNotification, KIVResultNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVDeleteNotification, KIVModelEntityNotification, KIVImplementation)

KIVModelEntityNotification::KIVModelEntityNotification(KIVBaseUnknown* object)
    : m_object(object ? object->GetImpl() : nullptr) {}

// The father is reduced to its component just as the object is; null stays null.
KIVCreate::KIVCreate(KIVBaseUnknown* object, KIVBaseUnknown* father, int)
    : KIVModelEntityNotification(object), m_father(father ? father->GetImpl() : nullptr) {}

KIVModify::KIVModify(KIVBaseUnknown* object, const IID& what, int)
    : KIVModelEntityNotification(object), m_what(what) {}

// Path and values are taken whole, so the caller may change or destroy its own right after the
// call.
KIVModifyVisProperties::KIVModifyVisProperties(KIVBaseUnknown* object, const KIVPathElement& path,
                                               int geometryType, KIVVisPropertyType type,
                                               const KIVVisPropertiesValues& values)
    : KIVModelEntityNotification(object),
      m_path(path),
      m_geometryType(geometryType),
      m_type(type),
      m_values(values) {}

KIVModelNotification* KIVModelNotification::Clone() const {
  return new KIVModelNotification(*this);
}

// The copy pins the same component; the object itself is not duplicated.
KIVModelNotification* KIVModelEntityNotification::Clone() const {
  return new KIVModelEntityNotification(*this);
}

KIVModelNotification* KIVCreate::Clone() const { return new KIVCreate(*this); }

KIVModelNotification* KIVModify::Clone() const { return new KIVModify(*this); }

KIVModelNotification* KIVDelete::Clone() const { return new KIVDelete(*this); }

KIVModelNotification* KIVModifyShowAttribut::Clone() const {
  return new KIVModifyShowAttribut(*this);
}

KIVModelNotification* KIVModifyVisProperties::Clone() const {
  return new KIVModifyVisProperties(*this);
}

KIVModelNotification* KIVResultInvalidatedNotification::Clone() const {
  return new KIVResultInvalidatedNotification(*this);
}

KIVModelNotification* KIVResultCompletedNotification::Clone() const {
  return new KIVResultCompletedNotification(*this);
}

KIVModelNotification* KIVDeleteNotification::Clone() const {
  return new KIVDeleteNotification(*this);
}
