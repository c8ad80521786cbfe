#pragma once

/// While one lives no link loads a document, whatever its flavor. Scopes nest, and may end in any
/// order. KIVDocumentServices::Open still opens the document that it is given.
class KIVNoLoadScope {
 public:
  KIVNoLoadScope();
  ~KIVNoLoadScope();
  KIVNoLoadScope(const KIVNoLoadScope&) = delete;
  KIVNoLoadScope& operator=(const KIVNoLoadScope&) = delete;

  static int IsActive();
};
