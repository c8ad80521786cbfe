#pragma once

// Small documents for the tests of this folder, built through the public interfaces.

#include <gmock/gmock.h>

#include <random>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/file/KIVDocumentDump.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/TemporaryFolder.h"

namespace file_test {

/// A feature whose attributes go by name. A refused write fails the test.
struct Feature : KIVISpecObject_var {
  Feature(const KIVISpecObject_var& feature = nullptr) : KIVISpecObject_var(feature) {}

  KIVISpecAttrAccess_var Values() const { return *this; }
  KIVISpecAttrKey* Key(const char* name) const { return Values()->GetAttrKey(name); }

  Feature At(const char* name, int position = 0) const;
  KIVUnicodeString Text(const char* name, int position = 0) const;
  int Integer(const char* name, int position = 0) const;
  std::vector<double> Reals(const char* name) const;

  /// These append when the attribute is a list.
  void Set(const char* name, const KIVISpecObject_var& feature) const;
  void SetText(const char* name, const KIVUnicodeString& text) const;
  void SetInteger(const char* name, int value) const;
  void SetReals(const char* name, const std::vector<double>& values) const;
};

/// A process document, because its root container starts out empty.
KIVDocument* NewDocument(const KIVUnicodeString& path);
KIVIContainer_var RootOf(KIVDocument* document);
/// The first stored feature of that name in the root container.
Feature Member(KIVDocument* document, const char* name);

/// A feature with an attribute of each kind: Real, Flag, Text, Count, Pointer, Link, Part, Path,
/// and the lists Reals, Texts, Counts, Pointers, Parts.
Feature NewThing(KIVDocument* document, const KIVUnicodeString& name);
/// A reference product with its bag.
Feature NewProduct(KIVDocument* document, const char* name);
Feature Place(const Feature& father, const Feature& reference, const char* name);
/// Uses all that a record can hold, with links into `other`.
void FillWithEverything(KIVDocument* document, KIVDocument* other);

/// These throw on failure.
KIVDocument* Open(const KIVUnicodeString& path);
void Save(KIVDocument* document);
void Close(KIVDocument* document);
/// The key of the error, or "" after a success. A document that opens is closed again.
std::string OpenError(const KIVUnicodeString& path);
std::string SaveError(KIVDocument* document);

inline std::string Everything(KIVDocument* document) {
  return KIVDumpDocument(document, KIVDumpDetail::Everything);
}

/// Runs SQL on a file, and leaves the sum in it as it was.
void RunSql(const KIVUnicodeString& path, const std::string& sql);

/// For a child process: makes access rights count also when the tests are run by the superuser.
void GiveUpPrivileges();

/// Repeats a round, each with a seed of its own that a failure prints: `rounds` times, or for as
/// long as the environment variable KIV_SOAK_SECONDS says.
void Repeat(int rounds, const std::function<void(std::mt19937&)>& round);

}  // namespace file_test
