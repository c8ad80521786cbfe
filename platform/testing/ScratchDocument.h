#pragma once

#include <gtest/gtest.h>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/testing/TemporaryFolder.h"

/// A document with one container, for tests of what features store.
class ScratchDocument {
 public:
  ScratchDocument() {
    EXPECT_EQ(KIVDocumentServices::New("KIVShape", document_, path_), S_OK);
    KIVCreateApplicativeContainer(document_, "ScratchCont", "KIVFeatCont", "Scratch");
    document_->AddTransactionsOnNewContainers(Container());
  }

  KIVDocument* operator->() const { return document_; }
  KIVDocument* Get() const { return document_; }
  KIVIContainer_var Container() const { return KIVGetApplicativeContainer(document_, "Scratch"); }

  /// A new feature of a start-up.
  KIVISpecObject_var Make(const char* startUp, const char* catalog, const char* name) const {
    return KIVOsmSUHandler(startUp, "", catalog).Instanciate(name, Container());
  }

  /// The first feature of that name, or empty.
  KIVISpecObject_var Find(const char* name) const {
    for (const KIVISpecObject_var feature : Container()->ListMembersHere("KIVISpecObject")) {
      if (feature->GetName() == name) return feature;
    }
    return {};
  }

  /// Saves the document, closes it and opens it again. Earlier handles of its features are then
  /// null objects.
  void Reopen() {
    EXPECT_EQ(KIVDocumentServices::Save(document_), S_OK);
    EXPECT_EQ(KIVDocumentServices::Remove(document_), S_OK);
    EXPECT_EQ(KIVDocumentServices::Open(path_, document_), S_OK);
  }

 private:
  const TemporaryFolder folder_;
  const KIVUnicodeString path_ = folder_.File("Scratch.KIVShape");
  KIVDocument* document_ = nullptr;
};
