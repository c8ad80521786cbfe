#include <product/KIVProductStructure.h>
#include <cstdio>

int main() {
  KIVApplication application("line");  // without one, nothing is recorded for undo
  KIVDocument* line = nullptr;
  if (FAILED(KIVDocumentServices::New("KIVProduct", line, "Line.KIVProduct"))) return 1;

  const KIVIAProducts_var components = PrdGiveDocRootProduct(line);
  KIVIAProduct_var first, second;
  const HRESULT result = application.Transaction([&] {  // one step of undo
    if (SUCCEEDED(components->AddNewProduct("Valve", first.Out()))) {
      (void)components->AddComponent(first, second.Out());  // "Valve.2"
    }
  });
  if (FAILED(result) || FAILED(KIVDocumentServices::Save(line))) return 1;

  const KIVIAsmBom_var bom = components;
  if (bom->ComputeBom(nullptr) != BomComputed || bom->ConvertToTxt() != BomConverted) return 1;
  for (const KIVUnicodeString& row : bom->GetBom()) std::puts(row.ConvertToChar());
}
