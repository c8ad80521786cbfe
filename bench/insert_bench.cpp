// A decoder builds a structure in one pass: the time must grow like the size. One more file is
// inserted into an assembly of few and of many files: the times must be alike.

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "product/documents/KIVPrdGraph.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIPrdGraphDecode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/model/PrdRoots.h"

namespace {

// Measures two ways of filling an assembly. The first describes a root, a hundred references and
// many instances in a graph, and has the graph build them in a new document with a decoder that
// does no work of its own. The second writes part files to a temporary folder, inserts as many
// untimed as the size asks, and then times ten more. Both reset the session at the end, after the
// handles and helpers of the inner block are gone.
constexpr int kReferences = 100;
constexpr int kTimedFiles = 10;

// Any code but S_OK throws, and so does a success code such as S_FALSE.
void Must(HRESULT code) {
  if (code != S_OK) throw std::runtime_error("refused");
}

KIVDocument* NewDocument(const char* type, const std::string& name) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New(type, document, name + "." + type));
  return document;
}

/// Leaves all to the graph.
class BenchDecoder : public KIVIPrdGraphDecode {
  KIV_CLASS(BenchDecoder)

 public:
  HRESULT ProductFound(KIVIProduct*, KIVPrdReferenceNode*, unsigned char) override { return S_OK; }
  HRESULT InstanceFound(KIVIProduct*, KIVPrdInstanceNode*) override { return S_OK; }
  // Answers success but leaves the object as it came, while the calls below that would have to
  // supply an identifier, a reference or a link answer E_FAIL.
  HRESULT GetFactoryObject(KIVIContainer*, KIVBaseUnknown*&) override { return S_OK; }
  HRESULT GetIdentifier(KIVIProduct*, KIVString&) override { return E_FAIL; }
  HRESULT LoadReference(KIVPrdReferenceNode*, KIVIContainer*, KIVIProduct*&) override {
    return E_FAIL;
  }
  HRESULT GetReferenceLink(KIVPrdReferenceNode*, _SEQUENCE_octet&) override { return E_FAIL; }
};
// BuildFromGraph gives the same string to its KIVPrdGraph, whose Init hands out the decoder.
KIV_DEFINE_CLASS(BenchDecoder, KIVBaseUnknown, KIVCodeExtension, "BenchGraph")
KIV_TIE(KIVIPrdGraphDecode, BenchDecoder)

void Describe(KIVPrdGraph& graph, long instances) {
  KIVPrdReferenceNode* root = nullptr;
  Must(graph.CreateRootNode("Line", root));
  // Sized at once, because the loop has each node written straight into its place.
  std::vector<KIVPrdReferenceNode*> references(kReferences);
  for (int i = 0; i < kReferences; ++i) {
    Must(graph.CreateReferenceNode("R" + std::to_string(i), 1, references[i], 1, ""));
  }
  // All instances lie directly under the root and share the references in turn: with 10,000
  // instances each reference is used 100 times. The running number keeps the names apart.
  for (long i = 0; i < instances; ++i) {
    KIVPrdInstanceNode* node = nullptr;
    Must(graph.CreateInstanceNode(std::to_string(i), references[i % kReferences], root, node));
  }
}

void BuildFromGraph(benchmark::State& state) {
  for (auto _ : state) {
    {
      const KIVIContainer_var container =
          NewDocument("KIVProduct", "Line")->GetRootContainer("KIVIContainer");
      KIVPrdGraph graph("BenchGraph");
      Describe(graph, state.range(0));
      KIVIPrdGraphDecode_var decoder;
      Must(graph.Init(container, KIVPrdGraph::kBuildAndRefresh, decoder.Out()));
      Must(graph.Open(container, KIVPrdGraph::kBuildAndRefresh, decoder));
      // The clock stops inside the block, so that the release of the decoder, the graph and the
      // container at its end is not timed. They must be gone before the session is reset.
      state.PauseTiming();
    }
    KIVResetSession();
    state.ResumeTiming();
  }
}
BENCHMARK(BuildFromGraph)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

void InsertFile(KIVDocument* assembly, const KIVUnicodeString& path) {
  const KIVIProduct_var father = PrdGiveDocRootProduct(assembly);
  const KIVIContainer_var container = assembly->GetRootContainer("KIVIContainer");
  const KIVIProductFileSelection_var extractor = KIVNew<KIVObject>("KIVPrdProductFileExtractor");
  auto* paths = new KIVListValKIVUnicodeString{path};
  auto* extensions = new KIVListValKIVUnicodeString{"KIVPart"};
  Must(extractor->KeepRecognizedFiles(paths, extensions));
  // The products found are collected in the local list through this pointer. One path was given,
  // and its product is read at index 1, where these lists start.
  KIVListValKIVBaseUnknown_var roots, *output = &roots;
  Must(extractor->ExtractProducts(container, father, output));
  KIVIAProduct_var component;
  Must(KIVIAProducts_var(father)->AddComponent(KIVIAProduct_var(roots[1]), component.Out()));
}

void InsertOneMoreFile(benchmark::State& state) {
  const auto folder =
      std::filesystem::temp_directory_path() / ("kiv-insert-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  std::vector<KIVUnicodeString> files;
  // Size 10 makes the files P0 to P19: P0 to P9 fill the assembly and P10 to P19 are timed.
  for (long i = 0; i < state.range(0) + kTimedFiles; ++i) {
    const std::string name = "P" + std::to_string(i);
    files.push_back(KIVFromPath(folder / (name + ".KIVPart")));
    KIVDocument* const part = NewDocument("KIVPart", name);
    Must(KIVDocumentServices::SaveAs(part, files.back()));
    // The part leaves the session once it is saved, so that an insertion starts from the file and
    // not from a document still open.
    Must(KIVDocumentServices::Remove(part));
  }
  {
    KIVApplication application("bench");
    KIVDocument* const line = NewDocument("KIVProduct", "Line");
    auto next = files.begin();
    // Every call uses up one file, in a transaction of its own. The iterator is not checked
    // against the end.
    const auto insert = [&] { Must(application.Transaction([&] { InsertFile(line, *next++); })); };
    for (long i = 0; i < state.range(0); ++i) insert();
    for (auto _ : state) insert();
  }
  KIVResetSession();
  std::filesystem::remove_all(folder);
}
// The number of iterations must stay kTimedFiles. The files are counted out for just that many
// timed insertions, and one more would read past the end of the list.
BENCHMARK(InsertOneMoreFile)
    ->Arg(10)
    ->Arg(1'000)
    ->Iterations(kTimedFiles)
    ->Unit(benchmark::kMicrosecond);

}  // namespace
