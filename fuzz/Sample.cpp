/*
 * Designs four documents that refer to each other, saves them, and keeps a copy in the folder
 * "sound". Before each run RestoreSample puts that copy back over the working files, so one design
 * serves many runs and its identifiers stay the same. The design itself is one transaction, in
 * which components and publications must exist before the links and contexts that use them.
 * OpenSample then gives readers the root of one of the files.
 */
#include "fuzz/Sample.h"

#include "fuzz/Reader.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIContextualLinkManager.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/testing/TestAssembly.h"

namespace fs = std::filesystem;

namespace {

// A refused publication throws, so a sample that lacks one of its names is not saved.
void Publish(const KIVIPrdObjectPublisher_var& product, const char* name,
             const KIVBaseUnknown_var& object) {
  if (!product->Publish(name, object)) throw std::runtime_error(name + std::string(" is refused"));
}

// "Mass" goes to the user properties of the product, "Size" to the given owner: the box for the
// bolt, the root itself for the line. "Size" is published as well, so it can be reached by name
// from outside.
void GiveProperties(const TestDocument& document, const KIVIParmPublisher_var& ownerOfSize) {
  const KIVIPrdProperties_var properties = document.Root();
  Must(properties->SetRevision("B"));
  Must(properties->SetSource(KivProductSourceMade));
  KIVIParmPublisher_var own;
  Must(properties->GetUserProperties(own.Out(), /*create=*/1));
  const KIVICkeParm_var mass =
      KIVICkeParmFactory_var(document.Container())->CreateInteger("Mass", 2);
  own->Append(mass);
  const KIVICkeParm_var size =
      KIVICkeParmFactory_var(document.Container())->CreateInteger("Size", 3);
  ownerOfSize->Append(size);
  Publish(document.Root(), "Size", size);
  KIVVisPropertiesValues look;
  look.SetValue(KIVVisColor, 0x2F5D9E);
  Must(KIVIVisProperties_var(document.Root())->SetPropertiesAtt(look, KIVVisColor, KIVVisLook));
}

void Link(const TestAssembly& line, const KIVILinkableObject_var& face) {
  const KIVIProduct_var bolt = line.Find("Pump.2/Bolt.1");
  // Each call makes a new link, so the four ways to set one below each get an object of their own.
  const auto newLink = [&] {
    return KIVIAsmPiecesFactory_var(line.Container())->CreatePrdLink("Link");
  };
  KIVUnicodeString representation, seat = "Seat";
  Must(bolt->GetDefaultRepName(representation));
  Must(KIVIPrdLink_var(newLink())->SetGeometryValue(bolt, representation, face));
  Must(KIVIPrdLink_var(newLink())->SetProductValue(bolt));
  Must(KIVIPrdLink_var(newLink())->SetValue(KIVIPrdObjectPublisher_var(bolt), seat));
  Must(KIVIVirtualLink_var(newLink())->SetVirtualConnector(face, KIVIConnectable_var(bolt), 0,
                                                           nullptr, nullptr, nullptr));

  const KIVIPrdDiscipline_var geometry = line.Root()->GetDiscipline("ASMGEOMETRY", true);
  const KIVIConnection_var joint = geometry->CreateConnection("Joint", nullptr, nullptr);
  // The joint ties the bolts of both pumps, so both pumps have to be placed before this runs.
  joint->AddConnector(bolt->AddConnector(face, nullptr), "First");
  joint->AddConnector(line.Find("Pump.1/Bolt.1")->AddConnector(face, nullptr), "Second");
  // Edit in SampleUse.cpp unpublishes this name.
  Publish(line.Root(), "Top", bolt->AddConnector(face, nullptr));
}

void DesignInContext(const TestPart& bracket, const KIVIProduct_var& context,
                     const KIVIProduct_var& neighbour) {
  const auto flange = KIVBaseUnknown_var::Adopt(
      KIVIPrdObjectPublisher_var(neighbour)->GetPublishedObject("Flange"));
  // The path leads from the component being designed to its neighbour: Bracket.1, then Pump.1.
  KIVListPtrIUnknown path{context.GetComponent(), neighbour.GetComponent()};
  KIVBaseUnknown_var input;
  Must(KIVIContextualLinkManager_var(bracket.Root())->CreateInput(&path, flange, input.Out()));
}

void DesignSample() {
  TestApplication application;
  const TestAssembly line("Line"), pump("Pump");
  const TestPart bolt("Bolt"), bracket("Bracket");
  // The order must match kSampleFiles, since the loop pairs document and file name by index.
  const TestDocument documents[] = {line, pump, bolt, bracket};
  // The documents are saved once while still empty, so each has its file name before another one
  // refers to it.
  for (std::size_t i = 0; i < kSampleFiles.size(); ++i) {
    Must(KIVDocumentServices::SaveAs(documents[i].Document(), kSampleFiles[i]));
  }
  application.Do([&] {
    const KIVISpecObject_var box = bolt.AddBox(1, 2, 3);
    const KIVILinkableObject_var face = KIVShapeServices::FindElement(box, "Face.2");
    Publish(bolt.Root(), "Seat", bolt.Root()->AddConnector(face, nullptr));
    GiveProperties(bolt, box);
    GiveProperties(line, line.Root());
    const KIVIPrdObjectPublisher_var placedBolt = pump.Add(pump.Root(), bolt);
    // "Flange" is entered without an object first; the next line then ties it to the "Seat" of the
    // placed bolt. "Seat" has to be published by the bolt before that.
    Publish(pump.Root(), "Flange", nullptr);
    KIVIPrdObjectPublisher_var(pump.Root())->PublishLowerPublication("Flange", placedBolt, "Seat");

    // This adds Pump.1 and makes it flexible before its bolt is moved by 5. The second pump is
    // added afterwards and is moved as a whole.
    KIVIBlockMovable_var(line.Add(line.Root(), pump))->MakeSoft(nullptr);
    Place(line.Find("Pump.1/Bolt.1"), 0, 0, 5);
    Place(line.Add(line.Root(), pump), 10, 0, 0);
    // Pump.1 is already there, so it does not matter which of the two arguments is evaluated
    // first.
    DesignInContext(bracket, line.Add(line.Root(), bracket), line.Find("Pump.1"));
    // The frame is added by name and not from a document, which is why kSampleFiles has no file
    // for it.
    const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
    Must(KIVIPrdGhost_var(line.Add(frame, "Strut"))->Deactivate());
    Link(line, face);
  });
  // The first save wrote empty documents; this one writes the design.
  for (const TestDocument& document : documents) {
    Must(KIVDocumentServices::Save(document.Document()));
  }
}

}  // namespace

void RestoreSample() {
  const fs::path sound = "sound";
  if (!fs::exists(sound)) {
    DesignSample();
    // The session ends before the copy is made, so the documents are no longer open while their
    // files are read.
    KIVResetSession();
    for (const char* file : kSampleFiles) PutFile(sound / file, BytesOf(file));
  }
  for (const std::string file : kSampleFiles) {
    // A journal left by the last input, such as "Line.KIVProduct-journal", would otherwise lie
    // beside a restored file that it does not belong to. Removing one that is not there is no
    // error.
    fs::remove(file + "-journal");
    PutFile(file, BytesOf(sound / file));
  }
}

KIVIProduct_var OpenSample(const char* file) {
  KIVDocument* document = nullptr;
  const HRESULT result = KIVDocumentServices::Open(file, document);
  // There are three outcomes: a root for success, an empty handle for a file refused with a clear
  // error, and an exception for E_UNEXPECTED.
  if (result == E_UNEXPECTED) Must(result);  // Neither a document nor a clear error.
  return SUCCEEDED(result) ? PrdGiveDocRootProduct(document) : nullptr;
}
