#include <product/KIVProductStructure.h>

#include <cstdio>
#include <filesystem>

/// Throws for a failure, with the reason that the library has left.
void Must(HRESULT code) {
  if (SUCCEEDED(code)) return;
  if (const KIVError_var reason = KIVError::KIVGetLastError(code)) reason->raise();
  throw std::runtime_error("the library refused a step");
}

void AddValve(KIVApplication& application, const char* file) {
  KIVDocument* line = nullptr;
  Must(std::filesystem::exists(file) ? KIVDocumentServices::Open(file, line)
                                     : KIVDocumentServices::New("KIVProduct", line, file));
  const KIVIAProducts_var components = PrdGiveDocRootProduct(line);
  Must(application.Transaction([&] {  // one step of undo; an exception takes it back
    KIVIAProduct_var valve, another;
    if (FAILED(components->Item("Valve.1", valve.Out()))) {
      Must(components->AddNewProduct("Valve", valve.Out()));
    }
    Must(components->AddComponent(valve, another.Out()));  // "Valve.2", then "Valve.3"
  }));

  Must(KIVDocumentServices::SaveAll());  // an edit may change more than the document it began in

  const KIVIAsmBom_var bill = components;
  if (bill->ComputeBom(nullptr) != BomComputed || bill->ConvertToTxt() != BomConverted) {
    throw std::runtime_error("there is no bill");
  }
  for (const KIVUnicodeString& row : bill->GetBom()) std::puts(row.ConvertToChar());
}

int main() {
  try {
    KIVApplication application("line");  // without one, nothing is recorded for undo
    AddValve(application, "Line.KIVProduct");
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "line: %s\n", error.what());
    return 1;
  }
}
