#pragma once

#include <vector>

#include "platform/feature/KIVSpecCloning.h"
#include "product/connectors/PrdConnectors.h"
#include "product/model/PrdLasting.h"

/// The publications, connections and contextual inputs that point directly at connectors of a
/// product, and lose them with it. For another product that takes its place. Those in other
/// documents, open or closed, find the new connectors in the place of the old ones.
class PrdConnectorUsers {
 public:
  explicit PrdConnectorUsers(const KIVIProduct_var& product);

  bool IsEmpty() const { return m_connectors.empty(); }

  /// Each of them that has lost its connector since gets one on the successor, at the same place.
  void MoveTo(const KIVIProduct_var& successor) const;

 private:
  struct Entry {
    PrdLasting<KIVISpecObject> family;
    int position = 0;
    int familySize = 0;  ///< It grows when something else is joined instead.
    bool hasProxy = false;
  };
  struct Connector {
    PrdConnectorTarget target;
    KIVSpecIdentity identity;
    std::vector<PrdLasting<KIVIPrdPublication>> publications;
    std::vector<Entry> entries;
    std::vector<PrdLasting<KIVIPrdContextInput>> inputs;
  };
  std::vector<Connector> m_connectors;
};
