#pragma once

// Assemblies for the benchmarks, built as an outside program would build them.

#include <benchmark/benchmark.h>

#include <filesystem>
#include <vector>

#include "bench/Must.h"
#include "product/KIVProductStructure.h"

/// One product document, in a session and a folder of its own.
class Machine {
 public:
  Machine();
  ~Machine();

  KIVDocument* Document() const { return m_document; }
  const std::filesystem::path& Folder() const { return m_folder; }
  KIVIProduct_var Root() const { return PrdGiveDocRootProduct(m_document); }
  /// One transaction, which must succeed.
  void Do(const std::function<void()>& work) { Must(m_application.Transaction(work)); }

  /// A new instance, with a position of its own.
  KIVIProduct_var Place(const KIVIAProducts_var& father, const KIVIAProduct_var& reference);
  /// The root of a new document of that type.
  KIVIProduct_var NewReference(const char* type, const std::string& partNumber);

  /// Places so many components under the root, taking the references in turn, in one transaction.
  void Fill(const std::vector<KIVIProduct_var>& references, int components);
  /// So many parts, each in a document of its own.
  std::vector<KIVIProduct_var> NewParts(int count);
  /// Ten product documents with the same hundred parts each.
  std::vector<KIVIProduct_var> NewSubAssemblies();

  /// Saves what the machine is made of, or the machine itself.
  void SaveReferences();
  void Save();
  /// Ends the session.
  void Close();
  void Open();

 private:
  KIVApplication m_application{"bench"};
  std::filesystem::path m_folder;
  std::vector<KIVDocument*> m_references;
  KIVDocument* m_document = nullptr;
  double m_offset = 0;
};

/// Runs `work` once for each iteration, on a machine that `prepare` has built without being timed.
void TimeOnFreshMachine(benchmark::State& state, const std::function<void(Machine&)>& prepare,
                        const std::function<void(Machine&)>& work);
