// Follows the language of its user, as programs with windows do, and is built with hidden symbols.
// Writes the bill of a rail of 12.5 mm.

#include <product/KIVProductStructure.h>

#include <clocale>
#include <stdexcept>

void Must(bool isDone) {
  if (!isDone) throw std::runtime_error("the library refused a step");
}

int main() {
  Must(std::setlocale(LC_ALL, ""));
  KIVApplication application("window");
  KIVDocument* frame = nullptr;
  Must(SUCCEEDED(KIVDocumentServices::New("KIVProduct", frame, "Frame.KIVProduct")));
  const KIVIAProducts_var components = PrdGiveDocRootProduct(frame);
  Must(SUCCEEDED(application.Transaction([&] {
    KIVIAProduct_var component, rail;
    Must(SUCCEEDED(components->AddNewProduct("Rail", component.Out())));
    Must(SUCCEEDED(component->GetReferenceProduct(rail.Out())));
    KIVIParmPublisher_var own;
    Must(SUCCEEDED(KIVIPrdProperties_var(rail)->GetUserProperties(own.Out(), 1)));
    const KIVICkeParm_var length = KIVICkeParmFactory_var(own->GetContainer())
                                       ->Create(KIVParmDictionary::GetType("Length"), "Length");
    Must(SUCCEEDED(length->Valuate("12.5mm")));
    own->Append(KIVISpecObject_var(length));
    Must(length->RelativeName(own) == "Length");  // the library takes the handle that Out filled
  })));

  KIVAsmBom::SetProperties({"Part Number", "Length"});
  const KIVIAsmBom_var bill = components;
  Must(bill->ComputeBom(nullptr) == BomComputed && bill->ConvertToXls() == BomConverted);
  bill->PrintBom("bill.xlsx");
}
