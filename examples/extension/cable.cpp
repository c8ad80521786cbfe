// Wires between the pins of connectors: docs/extending.md explains it.

#include <platform/feature/KIVOsmSUHandler.h>

#include <cstdio>

#include "Box.h"

/// The wires of an assembly, apart from its joints.
KIVIPrdDiscipline_var WiringOf(const KIVIProduct_var& assembly) {
  // Connect and PrintWires both come through here, so they work on the same wiring. The first call
  // on an assembly adds it, even when that call only wants to print.
  KIVIPrdDiscipline_var wiring = assembly->GetDiscipline("ASMELECTRICAL", 0);
  if (!wiring) {
    const KIVOsmSUHandler kind("ASMELECTRICAL", "", "ProductModel.feat");
    Must(assembly->AddDiscipline("Wiring", kind.RetrieveSU(), wiring));
  }
  return wiring;
}

/// Adds a plug whose upper face is its pin "1".
KIVIProduct_var AddPlug(const KIVIProduct_var& assembly, const char* partNumber) {
  const KIVIProduct_var plug = AddBox(assembly, partNumber, 5), part = plug->GetReferenceProduct();
  KIVIPrdObjectPublisher_var(part)->Publish("1",
                                            part->AddConnector(FaceOf(plug, "Face.6"), nullptr));
  return plug;
}

// Makes one wire with as many ends as there are plugs. Each plug has to publish a "1", as AddPlug
// sees to.
void Connect(const KIVIProduct_var& assembly, const char* name,
             std::initializer_list<KIVIProduct_var> plugs) {
  const KIVIPrdConnection_var wire =
      WiringOf(assembly)->CreatePrdConnection(name, nullptr, /*productConnection=*/1);
  KIVIPrdLinks_var ends;
  Must(wire->GetLinksManager(ends.Out(), /*create=*/1));
  for (const KIVIProduct_var& plug : plugs) {
    KIVIPrdLink_var end;
    KIVUnicodeString pin = "1";
    // Each round asks for another link under the same "Pins", so a battery and a lamp give the
    // wire two ends.
    Must(ends->SetPrdLink("Pins", end.Out(), /*isList=*/1));
    Must(end->SetValue(KIVIPrdObjectPublisher_var(plug), pin));
  }
}

// Writes a line for each wire: its name, then "instance:pin" for each end. The instance names are
// read from the components here, so a lamp that was renamed after it was wired appears as "Rear
// lamp:1".
void PrintWires(const KIVIProduct_var& assembly) {
  KIVListValKIVBaseUnknown_var* list = nullptr;
  Must(WiringOf(assembly)->ListConnections(list, "KIVIPrdConnection"));
  for (const KIVISpecObject_var wire : TakeList(list)) {
    std::printf("%s", wire->GetDisplayName().ConvertToChar());
    KIVListValKIVBaseUnknown_var* ends = nullptr;
    Must(KIVIPrdConnection_var(wire)->GetLinksValue(ends));
    for (const KIVIPrdLink_var end : TakeList(ends)) {
      KIVIPrdObjectPublisher_var plug;
      KIVUnicodeString pin, name;
      Must(end->GetPublisher(plug.Out(), pin));
      Must(KIVIProduct_var(plug)->GetPrdInstanceName(name));
      std::printf(" %s:%s", name.ConvertToChar(), pin.ConvertToChar());
    }
    std::puts("");
  }
}

int main() {
  KIVApplication application("cable");
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::New("KIVProduct", document, "Board.KIVProduct"));
  const KIVIProduct_var board = PrdGiveDocRootProduct(document);
  Must(application.Transaction([&] {
    Connect(board, "Supply", {AddPlug(board, "Battery"), AddPlug(board, "Lamp")});
  }));
  Must(application.Transaction(
      [&] { Must(KIVIAProduct_var(Find(board, "Lamp.1"))->SetName("Rear lamp")); }));
  // StartAgainWith closes all documents, so `document` and `board` are of no use after it, and the
  // root is taken from the file that it opens.
  PrintWires(PrdGiveDocRootProduct(StartAgainWith("Board.KIVProduct")));
}
