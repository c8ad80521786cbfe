#pragma once

#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVPrdForward.h"

/// The publications of a product. They are stored in its reference. A change that is made on an
/// instance is passed on to the reference.
class KIVPrdPublisher final : public KIVIPrdObjectPublisher {
  KIV_CLASS(KIVPrdPublisher)

 public:
  // Changes (KIVPrdPublisher.cpp)
  int Publish(const KIVUnicodeString& name, KIVBaseUnknown* object) override;
  int Unpublish(const KIVUnicodeString& name) override;
  int PublishLowerPublication(const KIVUnicodeString& name, KIVIPrdObjectPublisher* lower,
                              const KIVUnicodeString& lowerName) override;
  int SetPublishedObject(const KIVUnicodeString& name, KIVBaseUnknown* object) override;
  int UnsetPublication(const KIVUnicodeString& name) override;

  // PrdRenamePublication.cpp
  int RenamePublication(const KIVUnicodeString& oldName, const KIVUnicodeString& newName) override;

  // Questions (KIVPrdPublisherQueries.cpp)
  KIVBaseUnknown* GetPublishedObject(const KIVUnicodeString& name) override;
  int GetPublicationTarget(const KIVUnicodeString& name, KIVBaseUnknown*& target,
                           KIVUnicodeString& lowerName) override;
  int IsLowerPublicationPublished(KIVIPrdObjectPublisher* lower, const KIVUnicodeString& lowerName,
                                  KIVListValKIVUnicodeString*& names) override;
  int IsObjectPublished(KIVBaseUnknown* connector, KIVListValKIVUnicodeString*& names) override;
  int GetUpperPublicationsOf(KIVIPrdObjectPublisher* other, const KIVUnicodeString& name,
                             KIVListValKIVBaseUnknown_var*& publishers,
                             KIVListValKIVUnicodeString*& names) override;
  int GetUpperPublications(KIVBaseUnknown* connector, KIVListValKIVBaseUnknown_var*& publishers,
                           KIVListValKIVUnicodeString*& names) override;
  int ListPublicationNames(KIVListValKIVUnicodeString*& names) override;
  void GetPublication(const KIVUnicodeString& name, KIVISpecObject*& publication,
                      int& indexHint) override;
  void AddPointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name, int depth) override;
  void RemovePointingObject(KIVBaseUnknown* object, const KIVUnicodeString& name) override;

 private:
  /// The reference of this product, loaded if need be, or the product itself when it is a
  /// reference. Empty when the file of the reference is missing.
  KIVIPrdObjectPublisher_var Reference();

  bool CanReach(const KIVIPrdPublication_var& lower);
};
