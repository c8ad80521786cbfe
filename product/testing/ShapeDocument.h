#pragma once

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/representation/KIVShapeServices.h"
#include "product/testing/TestAssembly.h"

/// Makes a document that holds one shape, a box, and saves it at `path`.
inline KIVDocument* NewShapeDocument(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVShape", document));
  const double size[] = {1, 1, 1};
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(KIVIContainer_var(document->GetRootContainer("KIVIContainer")),
                                 "Box", size, box));
  Must(KIVDocumentServices::SaveAs(document, path));
  return document;
}
