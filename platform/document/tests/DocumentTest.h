#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/testing/TemporaryFolder.h"

using Names = std::vector<std::string>;
using Services = KIVDocumentServices;

/// Documents of the type "Test" note the calls of their life in `calls`, and their start-up loads
/// the references of all their features, as that of an assembly does.
struct TestDocuments {
  Names calls;
  std::function<void(KIVDocument&)> onStartUp, onSave, onSaved;
};
TestDocuments& Observed();

/// The features are "Node"s, with the attributes Text, Parts (owned), Partner and Outside.
class DocumentTest : public testing::Test {
 protected:
  DocumentTest();

  /// A new document with one root node; both are called `name`.
  static KIVDocument* New(const std::string& name);
  KIVUnicodeString PathOf(const std::string& name) const { return folder.File(name + ".Test"); }
  /// Saves "<name>.Test" in the folder.
  void SaveAs(KIVDocument* document, const std::string& name) const;
  KIVDocument* Open(const std::string& name) const;
  /// Leaves the files of a line that uses a pump that uses a bolt, and an empty session.
  void SaveLinePumpBolt(const std::string& subfolder = "") const;

  static KIVIContainer_var ContainerOf(KIVDocument* document);
  static KIVISpecObject_var RootOf(KIVDocument* document);
  static KIVISpecObject_var AddNode(KIVISpecObject* father, const char* name);
  /// A new instance of the root of `used` below the root of `user`.
  static KIVISpecObject_var Use(KIVDocument* user, KIVDocument* used);
  static KIVISpecObject_var PartOf(KIVISpecObject* father, int position = 1);
  static KIVISpecAttrKey* Key(const char* name);
  static void SetText(KIVISpecObject* node, const char* text);
  static std::string TextOf(KIVISpecObject* node);

  static Names NamesOf(const KIVListPtrKIVDocument& documents);
  static Names InSession();
  /// The keys of the session's save and load errors; empties that list.
  static Names TakeErrors();
  static std::string LastError(HRESULT result);

  TemporaryFolder folder;
};
