// Brings in a machine that another system describes: docs/importing.md explains it.

#include <cstdio>
#include <map>

#include "Box.h"

/// A part or an assembly, as the other system has it.
struct Foreign {
  struct Use {
    // A reference, since the importer tells parts apart by their address: all uses of a bolt have
    // to lead to the same object, and that must outlive the import.
    const Foreign& what;
    const char* name;
    double place[12];  ///< Where x, y and z point, then the origin, in millimetres.
  };
  const char *number, *name;
  std::vector<Use> components;
  const char* supplier = "";
  double height = 0;  ///< Of its shape; 0 for none.
  unsigned colour = 0;
};

// Walks down the description, with Fill and Place calling each other. For the press, "Upper" makes
// the head and fills it, where "Left" makes the bolt and "Right" adds an instance of it; "Lower"
// then only adds an instance of the finished head. One importer has to serve the whole machine, as
// it remembers what was made.
class Importer {
 public:
  void Fill(const KIVIProduct_var& reference, const Foreign& foreign) {
    Must(KIVIPrdProperties_var(reference)->SetNomenclature(foreign.name));
    // The name has to match the column that main asks of the bill.
    AddProperty(reference, "Supplier", foreign.supplier);
    if (foreign.height > 0) AddShape(reference, foreign);
    for (const Foreign::Use& use : foreign.components) Place(reference, use);
  }

 private:
  /// The first use makes the reference, and each further one an instance of it.
  void Place(const KIVIAProducts_var& father, const Foreign::Use& use) {
    // The lookup leaves an empty entry for something new, which is filled below. Fill adds further
    // entries while `reference` is in use; a std::map doesn't move its elements, so it stays
    // valid.
    KIVIAProduct_var component, &reference = m_references[&use.what];
    if (reference) {
      Must(father->AddComponent(reference, component.Out()));
    } else {
      Must(father->AddNewProduct(use.what.number, component.Out()));
      Must(component->GetReferenceProduct(reference.Out()));
      Fill(reference, use.what);
    }
    // Name and place belong to this one component. What Fill sets is on the reference, and so
    // common to all its instances.
    Must(component->SetName(use.name));
    Must(KIVIMovable_var(component)->SetPosition(KIVMathTransformation(use.place), nullptr));
  }

  static void AddProperty(const KIVIPrdProperties_var& reference, const char* name,
                          const char* value) {
    KIVIParmPublisher_var properties;
    Must(reference->GetUserProperties(properties.Out(), /*create=*/1));
    const KIVICkeParmFactory_var factory = KIVISpecObject_var(properties)->GetFeatContainer();
    properties->Append(factory->CreateString(name, value));
  }

  static void AddShape(const KIVIProduct_var& reference, const Foreign& foreign) {
    ShowBox(reference, foreign.height);
    KIVVisPropertiesValues look;
    look.SetValue(KIVVisColor, foreign.colour);
    Must(KIVIVisProperties_var(reference)->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
  }

  std::map<const Foreign*, KIVIAProduct_var> m_references;
};

int main() {
  const Foreign bolt{"M8/20", "Hex bolt", {}, "Acme", 20, 0xB8BEC6};
  const Foreign head{"Head",
                     "Press head",
                     {{bolt, "Left", {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0}},
                      {bolt, "Right", {1, 0, 0, 0, 1, 0, 0, 0, 1, 90, 0, 0}}}};
  // The upper head is raised by 500 mm. The lower one has y and z reversed, which is half a turn
  // about x.
  const Foreign press{"Press",
                      "Hand press",
                      {{head, "Upper", {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 500}},
                       {head, "Lower", {1, 0, 0, 0, -1, 0, 0, 0, -1, 0, 0, 0}}}};

  KIVApplication application("import");
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document, "Press.KIVProduct"));
  const KIVIProduct_var machine = PrdGiveDocRootProduct(document);
  Must(application.Transaction([&] { Importer().Fill(machine, press); }));

  KIVListValKIVBaseUnknown_var parts;  // Each gets a document of its own.
  Must(KIVIPrdReferenceDocStatus_var(machine)->ExternalizeAll(parts));
  Must(KIVDocumentServices::Save(document));

  const KIVListValKIVUnicodeString columns{"Quantity", "Part Number", "Nomenclature", "Supplier"};
  KIVAsmBom::SetProperties(columns);  // of the frames; set both
  KIVAsmBom::SetPropertiesRecap(columns);
  const KIVIAsmBom_var bill = machine;
  // The order matters: the bill is computed, then converted to text, and only then are its rows
  // read. If either step fails, the program ends with 1 and prints nothing.
  if (bill->ComputeBom(nullptr) != BomComputed || bill->ConvertToTxt() != BomConverted) return 1;
  for (const KIVUnicodeString& row : bill->GetBom()) std::puts(row.ConvertToChar());
}
