// Saving and opening one father with many placed instances.

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>

#include "bench/Must.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/system/KIVSessionState.h"

namespace {

namespace fs = std::filesystem;

/// The features of an assembly, in documents that no start-up of the product module works on: the
/// time is that of the file and the feature store alone.
class Assembly {
 public:
  // The 100 references go into a library document, which is saved here once. The father goes into
  // a second document, the line, and that is the one Save, Close and Open work on.
  explicit Assembly(int size) {
    fs::create_directory(m_folder);
    KIVDocument* const library = NewDocument("Library.KIVProcess");
    for (int i = 0; i < 100; ++i) m_references.push_back(NewProduct(library));
    Must(KIVDocumentServices::Save(library));
    m_document = NewDocument("Line.KIVProcess");
    m_father = NewProduct(m_document);
    for (int i = 0; i < size; ++i) Add();
  }

  // The handles are let go before the session is reset. Without these two lines the members would
  // be released after this body, when the documents they point into are already gone. The folder
  // goes last.
  ~Assembly() {
    m_father = nullptr;
    m_references.clear();
    KIVResetSession();
    fs::remove_all(m_folder);
  }

  // Raising m_size first makes it the number in the name and also the position of the new
  // component, since positions count from 1 and the component is appended at the end. Move relies
  // on that.
  void Add() {
    const KIVUnicodeString name = "Valve." + std::to_string(++m_size);
    const KIVISpecAttrAccess_var father(m_father);
    // The references are taken in turn: component 1 uses index 1, component 100 uses index 0,
    // component 101 index 1 again.
    const KIVISpecAttrAccess_var instance(m_references[m_size % m_references.size()]->Instanciate(
        name, m_father->GetFeatContainer()));
    Must(father->AppendSpecObject(father->GetAttrKey("_Component"), instance));
    Must(instance->SetString(instance->GetAttrKey("_InstanceName"), name));
    Move(m_size, m_size);
  }

  // The first nine numbers are the identity and the last three the shift, so component 7 is put at
  // x = 7 by Add.
  void Move(int position, double x) {
    const KIVISpecAttrAccess_var bag = At(At(m_father, "_Component", position), "_BagRepsList", 1);
    const double matrix[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, x, 0, 0};
    Must(bag->SetDoubleList(bag->GetAttrKey("_Position"), matrix, 12));
  }

  void Save() { Must(KIVDocumentServices::Save(m_document)); }
  void Close() { Must(KIVDocumentServices::Remove(m_document)); }
  // Writes the newly opened document into m_document, which is what the next Close and Save take.
  void Open() { Must(KIVDocumentServices::Open(Path().string(), m_document)); }
  fs::path Path() const { return m_folder / "Line.KIVProcess"; }

 private:
  static KIVISpecAttrAccess_var At(const KIVISpecAttrAccess_var& holder, const char* name,
                                   int position) {
    return holder->GetSpecObject(holder->GetAttrKey(name), position);
  }

  KIVDocument* NewDocument(const char* name) {
    KIVDocument* document = nullptr;
    Must(KIVDocumentServices::New("KIVProcess", document, (m_folder / name).string()));
    return document;
  }

  static KIVISpecObject_var NewProduct(KIVDocument* document) {
    const KIVIContainer_var container = document->GetRootContainer("KIVIContainer");
    const auto make = [&](const char* type, const char* name) {
      return KIVOsmSUHandler(type, "", "ProductModel.feat").Instanciate(name, container);
    };
    const KIVISpecAttrAccess_var product(make("ASMPRODUCT", "Product"));
    // The product is its own reference.
    Must(product->SetSpecObject(product->GetAttrKey("_RefProduct"), product));
    Must(product->AppendSpecObject(product->GetAttrKey("_BagRepsList"), make("PRDBAGREP", "8QWZ")));
    return product;
  }

  // The process id keeps runs at the same time apart. Within one process the name is the same for
  // every Assembly, so two must not live at once: the first to go would remove the folder of both.
  const fs::path m_folder = fs::temp_directory_path() / ("file_bench." + std::to_string(getpid()));
  std::vector<KIVISpecObject_var> m_references;
  KIVDocument* m_document = nullptr;
  KIVISpecObject_var m_father;
  int m_size = 0;
};

void FileFirstSave(benchmark::State& state) {
  Assembly assembly(state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    // Removing the file, untimed, makes every round write to a path where none exists. In the
    // first round there is nothing to remove, which is no error.
    fs::remove(assembly.Path());
    state.ResumeTiming();
    assembly.Save();
  }
  state.counters["bytes_each"] = double(fs::file_size(assembly.Path())) / state.range(0);
}

void FileOpen(benchmark::State& state) {
  Assembly assembly(state.range(0));
  // There must be a file before the first round, as each round closes the document and reads it
  // back.
  assembly.Save();
  for (auto _ : state) {
    state.PauseTiming();
    assembly.Close();
    state.ResumeTiming();
    assembly.Open();
  }
}

void FileSaveAfterAMove(benchmark::State& state) {
  Assembly assembly(state.range(0));
  assembly.Save();
  double x = 0;
  for (auto _ : state) {
    // With 10,000 components this moves number 5,000. It starts at x = 5,000 and goes to 1, 2, 3
    // and so on, so every save has a real change to write.
    assembly.Move(state.range(0) / 2, ++x);
    assembly.Save();
  }
}

void FileSaveAfterAnAppend(benchmark::State& state) {
  Assembly assembly(state.range(0));
  assembly.Save();
  for (auto _ : state) {
    // The assembly keeps growing, but 20 rounds take 10,000 components to no more than 10,020.
    assembly.Add();
    assembly.Save();
  }
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
  // Gives the sizes 10,000, 100,000 and 1,000,000. Real time includes the waiting for the disk,
  // which processor time would leave out.
  benchmark->RangeMultiplier(10)->Range(10'000, 1'000'000)->UseRealTime();
  benchmark->Unit(benchmark::kMillisecond);
}

BENCHMARK(FileFirstSave)->Apply(Sizes)->Iterations(3);
BENCHMARK(FileOpen)->Apply(Sizes)->Iterations(3);
BENCHMARK(FileSaveAfterAMove)->Apply(Sizes)->Iterations(20);
BENCHMARK(FileSaveAfterAnAppend)->Apply(Sizes)->Iterations(20);

}  // namespace
