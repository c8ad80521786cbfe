// A visualization file, drawn as the shape of a component.

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "product/testing/TestAssembly.h"

namespace {

constexpr char kFile[] = "./Fence.cgr";

std::vector<std::string> Seeds() {
  Must(KIVVisualizationFile::Write(*TestAssembly::Open("Bolt.KIVPart").Document(), kFile));
  const std::string bytes = BytesOf(kFile);
  return {bytes, "KIVcgr2\n" + bytes.substr(16)};  // the earlier version, where no sums stop it
}

bool Read(std::string_view bytes) {
  PutFile(kFile, bytes);
  if (!KIVVisualizationFile::Read(kFile)) return false;
  const TestAssembly yard("Yard");
  yard.Add(yard.Root(), "Fence")->AddShapeRepresentation("cgr", kFile, "");
  Must(KIVDocumentServices::SaveAs(yard.Document(), "Yard.wrl", "wrl"));
  return true;
}

const FuzzEntry entry("visualization", {Seeds, Read});

}  // namespace
