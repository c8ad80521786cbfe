#pragma once

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVPin.h"
#include "platform/visualization/KIVPathElement.h"
#include "platform/visualization/KIVVisPropertiesValues.h"

/// Base of the notifications about changes of objects, which go through KIVIModelEvents.
class KIVModelNotification : public KIVNotification {
  KIV_CLASS(KIVModelNotification)

 public:
  /// A new copy of the same class, for a subscriber that keeps the notification after it was
  /// delivered.
  virtual KIVModelNotification* Clone() const;
};

/// A notification about one object, on which it holds a reference.
class KIVModelEntityNotification : public KIVModelNotification {
  KIV_CLASS(KIVModelEntityNotification)

 public:
  explicit KIVModelEntityNotification(KIVBaseUnknown* object = nullptr);
  KIVModelNotification* Clone() const override;
  /// The component concerned, borrowed; may be null.
  KIVBaseUnknown* GetObject() const { return m_object; }

 private:
  KIVPin<KIVBaseUnknown> m_object;
};

/// An object appeared under a father.
class KIVCreate : public KIVModelEntityNotification {
  KIV_CLASS(KIVCreate)

 public:
  /// `mode` has no effect.
  KIVCreate(KIVBaseUnknown* object, KIVBaseUnknown* father, int mode = 0);
  KIVModelNotification* Clone() const override;
  KIVBaseUnknown* GetFather() const { return m_father; }

 private:
  KIVPin<KIVBaseUnknown> m_father;
};

/// An object changed.
class KIVModify : public KIVModelEntityNotification {
  KIV_CLASS(KIVModify)

 public:
  /// With IID_KIVBaseUnknown as `what` the object is drawn anew; any other identifier leaves its
  /// graphic representation alone. `flag` has no effect.
  KIVModify(KIVBaseUnknown* object, const IID& what, int flag = 1);
  KIVModelNotification* Clone() const override;
  const IID& GetWhat() const { return m_what; }

 private:
  IID m_what;
};

/// An object is no longer shown.
class KIVDelete : public KIVModelEntityNotification {
  KIV_CLASS(KIVDelete)

 public:
  explicit KIVDelete(KIVBaseUnknown* object) : KIVModelEntityNotification(object) {}
  KIVModelNotification* Clone() const override;
};

/// An object was hidden or shown again.
class KIVModifyShowAttribut : public KIVModelEntityNotification {
  KIV_CLASS(KIVModifyShowAttribut)

 public:
  /// The last two arguments have no effect.
  KIVModifyShowAttribut(KIVBaseUnknown* object, KIVShowAttribut show, unsigned = 1, unsigned = 0)
      : KIVModelEntityNotification(object), m_show(show) {}
  KIVModelNotification* Clone() const override;
  KIVShowAttribut GetShowAttribut() const { return m_show; }

 private:
  KIVShowAttribut m_show;
};

/// Graphic properties of an object changed.
class KIVModifyVisProperties : public KIVModelEntityNotification {
  KIV_CLASS(KIVModifyVisProperties)

 public:
  /// The path, which may be empty, and the values are copied.
  KIVModifyVisProperties(KIVBaseUnknown* object, const KIVPathElement& path, int geometryType,
                         KIVVisPropertyType type, const KIVVisPropertiesValues& values);
  KIVModelNotification* Clone() const override;
  const KIVPathElement& GetPath() const { return m_path; }
  int GetGeometryType() const { return m_geometryType; }
  KIVVisPropertyType GetPropertyType() const { return m_type; }
  const KIVVisPropertiesValues& GetValues() const { return m_values; }

 private:
  KIVPathElement m_path;
  int m_geometryType;
  KIVVisPropertyType m_type;
  KIVVisPropertiesValues m_values;
};

/// Base of the notifications about the result of a geometry feature.
class KIVResultNotification : public KIVModelEntityNotification {
  KIV_CLASS(KIVResultNotification)

 protected:
  explicit KIVResultNotification(KIVBaseUnknown* object) : KIVModelEntityNotification(object) {}
};

/// The result of a geometry feature is out of date.
class KIVResultInvalidatedNotification : public KIVResultNotification {
  KIV_CLASS(KIVResultInvalidatedNotification)

 public:
  explicit KIVResultInvalidatedNotification(KIVBaseUnknown* object)
      : KIVResultNotification(object) {}
  KIVModelNotification* Clone() const override;
};

/// The result of a geometry feature was built anew.
class KIVResultCompletedNotification : public KIVResultNotification {
  KIV_CLASS(KIVResultCompletedNotification)

 public:
  explicit KIVResultCompletedNotification(KIVBaseUnknown* object) : KIVResultNotification(object) {}
  KIVModelNotification* Clone() const override;
};

/// A geometry feature is being removed. (KIVDelete only tells that an object is no longer shown.)
class KIVDeleteNotification : public KIVModelEntityNotification {
  KIV_CLASS(KIVDeleteNotification)

 public:
  explicit KIVDeleteNotification(KIVBaseUnknown* object) : KIVModelEntityNotification(object) {}
  KIVModelNotification* Clone() const override;
};
