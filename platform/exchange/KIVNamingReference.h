#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVNamingReference)

/// Names an object for other applications, by the names from the top of the assembly down to it.
class KIVNamingReference : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVNamingReference)

 public:
  explicit KIVNamingReference(const KIVUnicodeString& path) : m_path(path) {}
  KIVUnicodeString GetPath() const { return m_path; }

 private:
  KIVUnicodeString m_path;
};

/// The text of a KIVNamingReference: "A/B/C/".
class KIVNamingPrintable {
 public:
  explicit KIVNamingPrintable(const KIVUnicodeString& path) : m_path(path) {}
  /// Makes the reference, which the caller releases.
  KIVNamingReference* BuildReference() const { return new KIVNamingReference(m_path); }

 private:
  KIVUnicodeString m_path;
};
