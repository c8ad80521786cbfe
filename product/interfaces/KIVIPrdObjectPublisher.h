#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVISpecObject;

/// The publications of a product: stable names under which others point at its geometry, its
/// parameters, or publications of its components.
///
/// A public name is not empty or "..", holds none of "!", ":", "<" and ">", and does not end with a
/// blank.
/// Changes are undoable. Operations that answer an int answer 1 when done and 0 when not, unless
/// told otherwise. When a publication could not be made, pointed or renamed,
/// KIVError::KIVGetLastError(E_FAIL) tells the reason.
KIV_INTERFACE(KIVIPrdObjectPublisher, "{4E69D249-A6FC-11D2-9433-0008C7194B40}")
class KIVIPrdObjectPublisher : public virtual KIVBaseUnknown {
 public:
  /// Makes a publication. It takes a connector, a face or a parameter of this product or below it
  /// (a face there as the path by which it was picked), a publication of a component, or null for a
  /// name without a target. 0 when the name is bad or taken. Also 0 for an object that cannot be
  /// published: the publication then exists without a target.
  ///
  /// KIVIPrdAppFactory::ListInverseLinks lists the objects that point at a publication.
  virtual int Publish(const KIVUnicodeString& name, KIVBaseUnknown* object) = 0;

  virtual int Unpublish(const KIVUnicodeString& name) = 0;

  /// The published object, with a reference; null when there is none. Follows lower publications.
  virtual KIVBaseUnknown* GetPublishedObject(const KIVUnicodeString& name) = 0;

  /// The direct target of a publication. Returns 0 for none, 1 for an object, and 2 for a
  /// publication below: then the product that has it, and its `lowerName`.
  virtual int GetPublicationTarget(const KIVUnicodeString& name, KIVBaseUnknown*& target,
                                   KIVUnicodeString& lowerName) = 0;

  /// Points an existing publication at a publication of a component.
  virtual int PublishLowerPublication(const KIVUnicodeString& name, KIVIPrdObjectPublisher* lower,
                                      const KIVUnicodeString& lowerName) = 0;

  /// Points an existing publication at an object.
  virtual int SetPublishedObject(const KIVUnicodeString& name, KIVBaseUnknown* object) = 0;

  /// Keeps the name and drops the target.
  virtual int UnsetPublication(const KIVUnicodeString& name) = 0;

  /// These two append the names under which this product publishes the given object.
  virtual int IsLowerPublicationPublished(KIVIPrdObjectPublisher* lower,
                                          const KIVUnicodeString& lowerName,
                                          KIVListValKIVUnicodeString*& names) = 0;
  virtual int IsObjectPublished(KIVBaseUnknown* connector, KIVListValKIVUnicodeString*& names) = 0;

  /// An assembly can publish a publication of its component again, under a name of its own. These
  /// two follow such publications up from the given object, and list the uppermost ones: the
  /// products that publish, and the public names, as two parallel lists. When some of these
  /// products lie nearer to this product than others, only the nearest are listed.
  virtual int GetUpperPublicationsOf(KIVIPrdObjectPublisher* other, const KIVUnicodeString& name,
                                     KIVListValKIVBaseUnknown_var*& publishers,
                                     KIVListValKIVUnicodeString*& names) = 0;
  virtual int GetUpperPublications(KIVBaseUnknown* connector,
                                   KIVListValKIVBaseUnknown_var*& publishers,
                                   KIVListValKIVUnicodeString*& names) = 0;

  /// Appends the names and answers their number.
  virtual int ListPublicationNames(KIVListValKIVUnicodeString*& names) = 0;

  /// The publication feature, with a reference. Start with a null pointer, which stays null when
  /// there is none. `indexHint` is tried first (0: no hint) and receives the position.
  virtual void GetPublication(const KIVUnicodeString& name, KIVISpecObject*& publication,
                              int& indexHint) = 0;

  /// Adds `object` to the objects that point at the publication. While the product does not publish
  /// this name, adds it to those that wait for the name (KIVIPrdTempoInverseLink).
  virtual void AddPointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name,
                                 int depth) = 0;
  virtual void RemovePointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name) = 0;

  /// Renames a publication, also in the stored paths that end at it.
  virtual int RenamePublication(const KIVUnicodeString& oldName,
                                const KIVUnicodeString& newName) = 0;
};
