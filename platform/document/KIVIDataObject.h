#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// Writes a document in foreign formats. Answered by the application that owns the document type.
KIV_INTERFACE(KIVIDataObject, "")
class KIVIDataObject : public virtual KIVBaseUnknown {
 public:
  /// `stream` is a std::ostream. A format without a converter writes nothing.
  virtual void ExportData(const KIVUnicodeString& format, void* stream) = 0;
  virtual KIVListValKIVUnicodeString ListFormats() = 0;
  /// Whether the format is listed.
  virtual unsigned char QueryGetData(const KIVUnicodeString& format) = 0;
};
