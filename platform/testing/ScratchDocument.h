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
    EXPECT_EQ(KIVDocumentServices::New("KIVShape", m_document, m_path), S_OK);
    KIVCreateApplicativeContainer(m_document, "ScratchCont", "KIVFeatCont", "Scratch");
    m_document->AddTransactionsOnNewContainers(Container());
  }

  KIVDocument* operator->() const { return m_document; }
  KIVDocument* Get() const { return m_document; }
  KIVIContainer_var Container() const { return KIVGetApplicativeContainer(m_document, "Scratch"); }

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
    EXPECT_EQ(KIVDocumentServices::Save(m_document), S_OK);
    EXPECT_EQ(KIVDocumentServices::Remove(m_document), S_OK);
    EXPECT_EQ(KIVDocumentServices::Open(m_path, m_document), S_OK);
  }

 private:
  const TemporaryFolder m_folder;
  const KIVUnicodeString m_path = m_folder.File("Scratch.KIVShape");
  KIVDocument* m_document = nullptr;
};
