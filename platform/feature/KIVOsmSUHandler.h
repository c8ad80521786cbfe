#pragma once

#include "platform/feature/KIVISpecObject.h"

/// Names a start-up of a catalog. Catalogs are text files ("ProductModel.feat") in the data folder,
/// read at first use and kept until the process ends; README.md tells their form.
class KIVOsmSUHandler {
 public:
  KIVOsmSUHandler(const KIVUnicodeString& startUp, const KIVUnicodeString& /*client*/,
                  const KIVUnicodeString& catalog)
      : m_startUp(startUp), m_catalog(catalog) {}

  /// The start-up itself, each time the same object; empty when it or its catalog is unknown.
  KIVISpecObject_var RetrieveSU() const;
  /// A new feature of that start-up; empty on failure.
  KIVISpecObject_var Instanciate(const KIVUnicodeString& name, KIVIContainer* container) const;

 private:
  KIVUnicodeString m_startUp;
  KIVUnicodeString m_catalog;
};

/// Makes a catalog known from its text rather than from a file, until the process ends. S_FALSE,
/// and nothing changes, when the name is known already. E_FAIL and a line of the log for a text
/// with a mistake.
HRESULT KIVDefineCatalog(const KIVUnicodeString& catalog, std::string_view text);
