#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Notes the state of a document that is about to be duplicated, and restores it at the end of the
/// scope.
class KIVPrdDocumentStateSaver {
 public:
  explicit KIVPrdDocumentStateSaver(KIVDocument* document);
  virtual ~KIVPrdDocumentStateSaver();

  /// Removes from a document the containers that the noted environment keeps in it. Always 0.
  int ReleaseEnvironmentContainers(KIVDocument* document);
};
