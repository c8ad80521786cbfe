#pragma once

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVSpecObjectExt.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/model/PrdRoots.h"

/// Base of the features whose creation is entered in the log of data management.
class PrdLoggedFeature : public KIVSpecObjectExt {
 public:
  KIVISpecObject_var Instanciate(const KIVUnicodeString& name, const KIVIContainer_var& container,
                                 int flag = 0) override {
    const KIVISpecObject_var made = KIVSpecObjectExt::Instanciate(name, container, flag);
    if (const KIVIPDMLog_var log{PrdDocumentOf(made)}) (void)log->LogCreation(made->GetImpl());
    return made;
  }
};
