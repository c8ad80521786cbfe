#pragma once

/// While such a scope lives, following a link loads no document, whatever the flavor. Scopes nest,
/// and may end in any order. KIVDocumentServices::Open still opens the document that it is given.
class KIVNoLoadScope {
 public:
  KIVNoLoadScope();
  ~KIVNoLoadScope();
  KIVNoLoadScope(const KIVNoLoadScope&) = delete;
  KIVNoLoadScope& operator=(const KIVNoLoadScope&) = delete;

  static int IsActive();
};
