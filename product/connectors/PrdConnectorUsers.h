#pragma once

#include <vector>

#include "platform/feature/KIVSpecCloning.h"
#include "product/connectors/PrdConnectors.h"
#include "product/model/PrdLasting.h"

/// The publications, connections, contextual inputs and pointers of applications that lead directly
/// to connectors of a product. They lose these connectors when the product is removed, and get new
/// ones on the product that takes its place. Users in closed documents find the new connectors when
/// they are opened.
class PrdConnectorUsers {
 public:
  explicit PrdConnectorUsers(const KIVIProduct_var& product);

  bool IsEmpty() const { return m_connectors.empty(); }

  /// Each user that has lost its connector, and has no other one yet, gets the corresponding
  /// connector of the successor.
  void MoveTo(const KIVIProduct_var& successor) const;

 private:
  struct Entry {
    PrdLasting<KIVISpecObject> family;
    int position = 0;
    /// The size of the family before the product is removed. The family is larger later if another
    /// connector was added instead of the lost one.
    int familySize = 0;
    bool hasProxy = false;
  };
  /// A pointer of an application in the document of the connector. Those in others find the
  /// connector that gets the identity of the lost one. Nothing is written there: an exchange would
  /// need the locks of these documents, and become a step of their undo.
  struct Pointer {
    PrdLasting<KIVISpecObject> holder;
    KIVUnicodeString attribute;
    int position = 0;
    int listSize = 0;  ///< Compared like familySize. 1 for an attribute that is no list.
  };
  struct Connector {
    PrdConnectorTarget target;
    KIVSpecIdentity identity;
    std::vector<PrdLasting<KIVIPrdPublication>> publications;
    std::vector<Entry> entries;
    std::vector<PrdLasting<KIVIPrdContextInput>> inputs;
    std::vector<Pointer> pointers;
  };
  static std::vector<Pointer> ListPointers(const KIVISpecObject_var& connector);
  std::vector<Connector> m_connectors;
};
