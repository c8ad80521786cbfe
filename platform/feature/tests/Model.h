#pragma once

// A small assembly model of the tests' own, and short words for working with it.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/file/KIVDocumentDump.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/testing/TemporaryFolder.h"

#define ASSERT_OK(call) ASSERT_EQ(call, S_OK)
#define EXPECT_OK(call) EXPECT_EQ(call, S_OK)

using Names = std::vector<std::string>;

/// A feature of any catalog. Attributes are given by name.
class Node {
 public:
  Node() = default;
  Node(const KIVBaseUnknown* object) : m_object(object) {}
  template <class I>
  Node(const KIV_var<I>& object) : m_object(object) {}

  explicit operator bool() const { return m_object; }
  operator KIVISpecObject*() const { return m_object; }
  KIVISpecObject* operator->() const { return m_object.operator->(); }
  KIVISpecObject* Get() const { return m_object; }
  bool operator==(const Node& other) const { return m_object == other.m_object; }

  KIVISpecAttrAccess_var Values() const { return m_object; }
  KIVISpecAttrKey* Key(const char* name) const { return Values()->GetAttrKey(name); }
  std::string Name() const { return m_object->GetName().ConvertToChar(); }
  /// The names from its topmost father down: "Line/Pump.2/Bolt.1". "-" for none.
  std::string Path() const;
  unsigned Id() const { return KIVSpecObjServices::GetTag(m_object); }
  KIVDocument* Document() const;

  int Size(const char* name) const { return Values()->GetListSize(Key(name)); }
  Node At(const char* name, int position = 1) const;
  std::vector<Node> All(const char* name) const;
  Names NamesIn(const char* name) const;
  /// Sets the single value or appends.
  HRESULT Put(const char* name, KIVBaseUnknown* object, int position = 0) const;
  std::string Text(const char* name) const;
  HRESULT SetText(const char* name, const char* text) const;
  HRESULT IsLocal(const char* name) const { return KIVSpecIsLocalValue(m_object, Key(name)); }
  Names Pointing(const char* through = nullptr, const Node& declaredBy = {}) const;

  /// A new instance of `reference` in this feature's container, appended to the attribute.
  Node Add(const char* name, const Node& reference, const std::string& featureName) const;

 private:
  KIVISpecObject_var m_object;
};

void PrintTo(const Node& node, std::ostream* stream);

/// The start-up of that name in "Nodes.feat": Assembly, Place, Port, Joint, Note or Tag.
Node StartUp(const char* name);

/// A new document, to which no product module adds anything. A bare name has no folder.
KIVDocument* NewDocument(const KIVUnicodeString& name);
KIVDocument* OpenDocument(const KIVUnicodeString& path);
KIVIContainer_var ContainerOf(KIVDocument* document);
std::vector<Node> MembersOf(KIVDocument* document);
/// The first stored feature of that name.
Node Member(KIVDocument* document, const std::string& name);

/// A new reference: an "Assembly" that points at itself in "self", with a "Place" named "place".
Node NewAssembly(KIVDocument* document, const std::string& name);
/// The paths of what the iterator yields; deletes it.
Names PathsOf(KIVSpecIterator* iterator);

/// The first number of the feature's place; -1 when there is none.
double PlaceOf(const Node& assembly);
void SetPlace(const Node& assembly, double x);

/// Text of all that a caller sees of the feature and of what lies below it. Makes all the copies.
std::string ViewOf(const Node& node);

/// Line uses Pump twice, and Pump uses Bolt twice; each in a document of its own.
class PumpLine : public testing::Test {
 protected:
  void SetUp() override;
  /// Runs the work as one step.
  void Do(const std::function<void()>& work) { ASSERT_OK(application.Transaction(work)); }
  void SaveAll();
  KIVUnicodeString PathOf(const std::string& name) const;

  TemporaryFolder folder;
  KIVApplication application{"test"};
  KIVDocument *lineDocument = nullptr, *pumpDocument = nullptr, *boltDocument = nullptr;
  Node line, pump, bolt, pump1, pump2, bolt1, bolt2;
};
