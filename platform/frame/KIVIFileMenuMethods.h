#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVDocument;

/// The commands of the file menu; the session answers it. They return what KIVDocumentServices
/// does, and leave the same errors. `document` is borrowed, and null after a failure.
KIV_INTERFACE(KIVIFileMenuMethods, "")
class KIVIFileMenuMethods : public virtual KIVBaseUnknown {
 public:
  /// `flag` has no effect.
  virtual HRESULT New(const KIVUnicodeString& type, KIVDocument*& document, int flag) = 0;
  /// `options` has no effect.
  virtual HRESULT Open(const KIVUnicodeString& path, KIVDocument*& document, int readOnly,
                       void* options) = 0;
};
