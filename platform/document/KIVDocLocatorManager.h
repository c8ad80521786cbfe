#pragma once

#include "platform/document/KIVIDocDescriptor.h"
#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVList.h"

/// Finds files the way links do.
class KIVDocLocatorManager {
 public:
  /// Borrowed, never null.
  static KIVDocLocatorManager* GetDocLocatorManager();

  /// Looks for the document in the session, at its path, beside `relativeTo` (may be null) and in
  /// the directories of the search order. Loads nothing. E_FAIL when it is nowhere.
  HRESULT Retrieve(KIVIDocId* id, KIVIDocId* relativeTo, KIVIDocDescriptor_var& descriptor);
};

/// The directories of the setting "DocumentSearchOrder".
KIVListValKIVUnicodeString KIVGetSearchOrderDirectories();
