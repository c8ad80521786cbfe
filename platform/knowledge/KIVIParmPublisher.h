#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecObject)
KIV_DECLARE(KIVIVisitor)

/// An object that shows parameters, relations and other publishers as its children.
KIV_INTERFACE(KIVIParmPublisher, "")
class KIVIParmPublisher : public virtual KIVBaseUnknown {
 public:
  /// Takes the feature over, undoably. One that has a father is left alone.
  virtual void Append(const KIVISpecObject_var& child) = 0;
  /// Deletes a child, undoably; anything else is left alone.
  virtual void RemoveChild(const KIVISpecObject_var& child) = 0;
  /// Appends the children that answer the interface; an unknown name means "KIVISpecObject".
  virtual void GetDirectChildren(const char* interfaceName,
                                 KIVListValKIVISpecObject_var& children) = 0;
  /// The same at all levels, each publisher before its children. Only a product empties the list
  /// first.
  virtual void GetAllChildren(const char* interfaceName,
                              KIVListValKIVISpecObject_var& children) = 0;
  /// Whether an editor may offer to add children.
  virtual unsigned char AllowUserAppend() const = 0;
  /// Where new parameters for it are made.
  virtual KIVIContainer_var GetContainer() = 0;
  /// Nothing for a null visitor.
  virtual void VisitChildren(KIVIVisitor* visitor, int recursive) = 0;
};
