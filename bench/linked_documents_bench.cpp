// Many documents: one assembly whose components each lie in a file of their own.

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <memory>
#include <string>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/system/KIVSessionState.h"

namespace {

/// Part documents, so that the figures are those of the document library and no start-up's.
KIVDocument* NewPart(const std::string& name) {
  KIVDocument* document = nullptr;
  KIV_ASSERT(KIVDocumentServices::New("KIVPart", document, name + ".KIVPart") == S_OK);
  return document;
}

KIVISpecObject_var RootOf(KIVDocument* document) {
  // The list belongs to the caller and is deleted on return. The handle to its first entry, at
  // index 1, is copied out before that.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(
      KIVIDocRoots_var(document)->GiveDocRoots());
  return (*roots)[1];
}

void SaveAssembly(const KIVUnicodeString& path, int parts) {
  KIVDocument* const assembly = NewPart("Assembly");
  const KIVISpecObject_var root = RootOf(assembly);
  const KIVISpecAttrAccess_var access(root);
  for (int i = 0; i < parts; ++i) {
    const std::string name = "Part" + std::to_string(i);
    // The instance is made from the root of the part's own document but placed in the container of
    // the assembly, so its link to the reference leads from one document to another.
    const KIVISpecObject_var instance =
        RootOf(NewPart(name))->Instanciate(name, root->GetFeatContainer());
    KIV_ASSERT(access->AppendSpecObject(access->GetAttrKey("_Component"), instance) == S_OK);
  }
  KIV_ASSERT(KIVDocumentServices::SaveAs(assembly, path) == S_OK);
}

void FollowAllLinks(KIVDocument* assembly) {
  KIVIContainer_var(assembly->GetRootContainer("KIVIContainer"))
      ->VisitMembers("KIVISpecObject", [](KIVBaseUnknown* member) {
        // The answer is dropped, as asking for the reference is what follows the link. Run then
        // checks that the assembly points at as many documents as there are parts.
        KIVISpecObject_var(member)->GetReference();
        return true;
      });
}

/// As an assembly does that is being opened: its parts are read on further threads.
void FollowAllLinksInOneOpen(KIVDocument* assembly) {
  // Declared before the open starts, so it is destroyed after KIVEndOpen and covers all the links
  // followed between.
  const KIVReadAheadScope readAhead;
  KIVStartOpen();
  FollowAllLinks(assembly);
  KIVEndOpen();
}

// The way of following the links is a template argument, so both benchmarks share the same set-up,
// checks and clean-up and differ in that one call.
template <auto follow>
void Run(benchmark::State& state) {
  const int parts = static_cast<int>(state.range(0));
  const auto folder =
      std::filesystem::temp_directory_path() / ("kiv-linked-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  const KIVUnicodeString path = (folder / "Assembly.KIVPart").c_str();
  SaveAssembly(path, parts);
  // Drops the documents left from building, so that the first round does not find the parts
  // already open.
  KIVResetSession();

  for (auto _ : state) {
    KIVDocument* assembly = nullptr;
    KIV_ASSERT(KIVDocumentServices::Open(path, assembly) == S_OK);
    follow(assembly);
    KIV_ASSERT(assembly->IsPointingAt().Size() == parts);
    KIV_ASSERT(KIVDocumentServices::Remove(assembly) == S_OK);
  }
  // The rate is counted in parts: 3 rounds over 500 parts are 1,500 items.
  state.SetItemsProcessed(state.iterations() * parts);
  KIVResetSession();
  std::filesystem::remove_all(folder);
}

void Each(benchmark::internal::Benchmark* benchmark) {
  benchmark->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);
}
BENCHMARK(Run<FollowAllLinks>)->Name("OpenAndCloseLinkedDocuments")->Apply(Each);
BENCHMARK(Run<FollowAllLinksInOneOpen>)->Name("OpenAndCloseLinkedDocuments/InOneOpen")->Apply(Each);

}  // namespace
