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
  /// Makes the feature a child of this publisher; undoable. Does nothing when the feature has a
  /// father.
  virtual void Append(const KIVISpecObject_var& child) = 0;
  /// Deletes a child; undoable. Does nothing for an object that is no child.
  virtual void RemoveChild(const KIVISpecObject_var& child) = 0;
  /// Appends the children that answer the interface; an unknown name means "KIVISpecObject".
  virtual void GetDirectChildren(const char* interfaceName,
                                 KIVListValKIVISpecObject_var& children) = 0;
  /// Appends the children at all levels that answer the interface, each publisher before its
  /// children. A product empties the list first; others don't.
  virtual void GetAllChildren(const char* interfaceName,
                              KIVListValKIVISpecObject_var& children) = 0;
  /// Whether an editor may offer to add children.
  virtual unsigned char AllowUserAppend() const = 0;
  /// The container in which new parameters of this publisher are made.
  virtual KIVIContainer_var GetContainer() = 0;
  /// Calls `visitor` with each child and, with `recursive`, with the children of publishers among
  /// them. Does nothing for a null visitor.
  virtual void VisitChildren(KIVIVisitor* visitor, int recursive) = 0;
};
