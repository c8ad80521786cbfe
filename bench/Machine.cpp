/*
 * Builds a product document in a temporary folder, fills it with components in transactions, and
 * saves, closes and opens it again. The steps depend on each other: references are created before
 * they are placed, SaveReferences and Save write the files, Close drops the document pointers, and
 * Open needs the file that Save left. TimeOnFreshMachine gives each iteration such a machine and
 * counts only the work.
 */
#include "bench/Machine.h"

#include <unistd.h>

#include <chrono>

#include "platform/system/KIVSessionState.h"

namespace fs = std::filesystem;

// The folder is named after the process, so machines of one process share it and must not be alive
// together.
Machine::Machine() : m_folder(fs::temp_directory_path() / ("machine-" + std::to_string(getpid()))) {
  fs::create_directory(m_folder);
  Must(KIVDocumentServices::New("KIVProduct", m_document, "Machine.KIVProduct"));
}

Machine::~Machine() {
  Close();
  fs::remove_all(m_folder);
}

KIVIProduct_var Machine::Place(const KIVIAProducts_var& father, const KIVIAProduct_var& reference) {
  KIVIAProduct_var component;
  Must(father->AddComponent(reference, component.Out()));
  Must(KIVIMovable_var(component)->SetPosition({{}, {++m_offset, 0, 0}}, nullptr));
  return component;
}

KIVIProduct_var Machine::NewReference(const char* type, const std::string& partNumber) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New(type, document, (partNumber + "." + type).c_str()));
  m_references.push_back(document);
  return PrdGiveDocRootProduct(document);
}

void Machine::Fill(const std::vector<KIVIProduct_var>& references, int components) {
  const KIVIAProducts_var root = Root();
  Do([&] {
    // Needs at least one reference. With 100 references and 250 components, the first 50 are used
    // three times and the others twice.
    for (int i = 0; i < components; ++i) Place(root, references[i % references.size()]);
  });
}

std::vector<KIVIProduct_var> Machine::NewParts(int count) {
  std::vector<KIVIProduct_var> parts;
  for (int i = 1; i <= count; ++i)
    parts.push_back(NewReference("KIVPart", "Part" + std::to_string(i)));
  return parts;
}

std::vector<KIVIProduct_var> Machine::NewSubAssemblies() {
  const std::vector<KIVIProduct_var> parts = NewParts(100);
  std::vector<KIVIProduct_var> units;
  for (int i = 1; i <= 10; ++i) {
    units.push_back(NewReference("KIVProduct", "Unit" + std::to_string(i)));
    Do([&] {
      for (const KIVIProduct_var& part : parts) Place(units.back(), part);
    });
  }
  return units;
}

void Machine::SaveReferences() {
  for (KIVDocument* const document : m_references) {
    const fs::path file = m_folder / document->displayName().ConvertToChar();
    Must(KIVDocumentServices::SaveAs(document, file.c_str()));
  }
}

void Machine::Save() {
  Must(KIVDocumentServices::SaveAs(m_document, (m_folder / "Machine.KIVProduct").c_str()));
}

void Machine::Close() {
  // This also empties what SaveReferences goes through, so that one must have run before.
  m_references.clear();
  m_document = nullptr;
  KIVResetSession();
}

void Machine::Open() {
  Must(KIVDocumentServices::Open((m_folder / "Machine.KIVProduct").c_str(), m_document));
}

void TimeOnFreshMachine(benchmark::State& state, const std::function<void(Machine&)>& prepare,
                        const std::function<void(Machine&)>& work) {
  using Clock = std::chrono::steady_clock;
  for (auto _ : state) {
    // Lives for one iteration. Its destructor runs after the time is taken and so does not count.
    Machine machine;
    prepare(machine);
    const Clock::time_point start = Clock::now();
    work(machine);
    state.SetIterationTime(std::chrono::duration<double>(Clock::now() - start).count());
  }
}
