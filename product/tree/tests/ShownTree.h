/*
 * Shared tools for the tests of the tree. They turn nodes into plain text that a test can compare:
 * the text of one object, the texts of its children, a printed tree, or the icon and masks of one
 * node. PumpLine supplies a small assembly to which the tests apply them.
 */
#pragma once

#include <gmock/gmock.h>

#include "platform/feature/KIVIProviders.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/tree/KIVINavigateObject.h"
#include "product/KIVProductStructure.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/testing/TestAssembly.h"

inline std::string TextOf(const KIVINavigateObject_var& object) {
  // Lists count from 1, so this is the first text.
  return TakeList(object->GetIdentificators())[1].ConvertToChar();
}

inline std::vector<std::string> TextsBelow(const KIVINavigateObject_var& object) {
  std::vector<std::string> texts;
  for (const auto& child : TakeList(object->GetChildren())) texts.push_back(TextOf(child));
  return texts;
}

/// The printed tree of the object, expanded to this depth.
inline std::string TreeOf(const KIVBaseUnknown_var& object, int depth) {
  KIVNavigBox box;
  box.GetController()->SetDepth(depth);
  box.AddRoot(object);
  return box.Print().ConvertToChar();
}

/// The names of the icon and masks on the object's node.
inline std::string LookOf(const KIVBaseUnknown_var& object) {
  const std::string line = TreeOf(object, 0);
  // Searches from the end, since a label can have brackets too: "+ Bolt.1 [Bolt.KIVPart] [Icon]"
  // gives "Icon". For a line without brackets `start` is 0, and the whole line comes back.
  const std::size_t start = line.rfind('[') + 1;
  return line.substr(start, line.rfind(']') - start);
}

template <class Value>
void Store(const char* repository, const char* key, Value value) {
  // The setting is passed by address, so the type of `value` must be the one stored under the key.
  KIVSettingRepository::GetRepository(repository)->StoreSetting(key, &value);
}

inline void Register(const TestDocument& document, const IID& iid, KIVBaseUnknown* provider) {
  Must(KIVIProviders_var(document.Document())->AddProvider(iid, provider));
}

inline KIVISpecObject_var PublicationOf(const KIVIPrdObjectPublisher_var& product,
                                        const char* name) {
  KIVISpecObject_var publication;
  int hint = 0;
  product->GetPublication(name, publication.Out(), hint);
  return publication;
}

/// Line > Pump.1 > Bolt.1, each with a document; the bolt has a shape.
struct PumpLine {
  PumpLine() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
  }

  /// Saves the assembly "Line" and opens it again without the file of `document`.
  void Lose(const TestDocument& document) const {
    line.Save(folder);
    // Taken before the documents close, since the path is asked of an open one.
    const KIVUnicodeString lost = document.Path();
    CloseAllDocuments();
    // A failed ASSERT leaves this function but not the test that called it.
    ASSERT_EQ(std::remove(lost.ConvertToChar()), 0);
    TestAssembly::Open(line.Path());
  }

  void Publish(const char* name, const char* face) const {
    const KIVIConnector_var connector =
        bolt.Root()->AddConnector(KIVShapeServices::FindElement(box, face), nullptr);
    ASSERT_EQ(KIVIPrdObjectPublisher_var(bolt.Root())->Publish(name, connector), 1);
  }

  // Members are made in this order and destroyed in reverse, so the application outlives the
  // documents, and `bolt` exists before its box is added.
  TestApplication application;
  const TemporaryFolder folder;
  const TestPart bolt{"Bolt"};
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  const TestAssembly pump{"Pump"}, line{"Line"};
};
