// What a user can be refused through the public interfaces, and what the user then reads. An
// argument that only a program can get wrong, as a work mode that does not exist, is not among it.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "platform/knowledge/KIVCke.h"
#include "product/KIVProductStructure.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/testing/ForbiddenCommand.h"
#include "product/testing/TestAssembly.h"

namespace {

/// A line with two pumps, each with a bolt; three documents.
class Refusals : public testing::Test {
 protected:
  // The pump is filled once and added twice, so Pump.1 and Pump.2 show one and the same part.
  // Several rows below rest on that, such as the one where a name is already taken.
  Refusals() {
    pump.Add(pump.Root(), bolt);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), pump);
  }

  /// The code for an operation that answers 1 when it is done.
  static HRESULT Done(int answer) { return answer == 1 ? S_OK : E_FAIL; }

  /// What the user reads after this call. Before it, another one has failed, and nobody has asked
  /// why.
  std::string ReasonOf(const std::function<HRESULT()>& call) const {
    KIVIAProduct_var valve;
    // Leaves a reason pending, "Line has no component Valve.1". A call that fails without setting
    // its own reason would then show this one, and the row would not match.
    EXPECT_EQ(KIVIAProducts_var(line.Root())->Item("Valve.1", valve.Out()), E_FAIL);
    const HRESULT code = call();
    EXPECT_TRUE(FAILED(code));
    // Asks with the code that the call returned. No error object yields an empty string, which the
    // rows for plain questions expect.
    const KIVError_var error = KIVError::KIVGetLastError(code);
    return error ? error->GetNLSMessage().ConvertToChar() : "";
  }

  // Members are destroyed in reverse order, so the folder goes last, after the documents and the
  // application.
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"};
};

// One table holds a call per row and a piece of the text it has to give. The rows share one line
// and run in order, so each refusal has to leave everything as it was; the dump at the end checks
// that.
TEST_F(Refusals, HaveEachItsOwnReason) {
  const KIVIProduct_var root = line.Root(), first = line.Find("Pump.1");
  const KIVIAProducts_var ofLine = root, ofPump = pump.Root(), ofBolt = bolt.Root();
  const KIVIAProduct_var asLine = root, asPump = pump.Root(), component = first;
  const KIVIPrdProperties_var lineProperties = root, boltProperties = bolt.Root(),
                              properties = first;
  const KIVIPrdObjectPublisher_var publisher = root;
  const KIVIProductInSession_var shown = first;
  const KIVIMovable_var movable = first;
  // Axis has to exist for the row that publishes the name a second time. Done turns the answer 1
  // into a success code that Must can check.
  Must(Done(publisher->Publish("Axis", nullptr)));
  const double zeros[KIVMathTransformation::kCoefficients] = {};
  // With all coefficients zero the transformation maps every point to the same place and has no
  // inverse, so it cannot serve as a position.
  const KIVMathTransformation flat(zeros);
  // No file of this name is made. The second path uses it as a folder, so saving there fails for
  // want of the folder and not of the file.
  const KIVUnicodeString absent = folder.File("Absent.KIVPart"),
                         nowhere = absent + "/Line.KIVProduct";
  KIVDocument* const document = line.Document();

  KIVIAProduct_var made;
  // None has to stay empty throughout: Externalize gets it for its result and must fail, and the
  // last row passes it to Load as a product that is not there.
  KIVIProduct_var none, context;
  KIVIParmPublisher_var own;
  KIVIPrdRepresentation_var representation;
  KIVListValKIVBaseUnknown_var pasted;
  KIVDocument* opened = nullptr;
  KivProductSource source;
  KIVUnicodeString view = "View";
  int index = 0;
  // Gives the bolt a design context in the pump. The row that designs it from Pump.1/Bolt.1 of the
  // line then comes from a different context and is refused.
  Must(bolt.Root()->AddContext(pump.Find("Bolt.1"), index));
  const KIVIProduct_var second = line.Find("Pump.2");
  const KIVIPrdObjectPublisher_var ofSecond = second;
  // The pump publishes Base on itself, so both of its components offer it. Without this, the rows
  // for inputs would fail earlier, for lack of a publication.
  Must(Done(KIVIPrdObjectPublisher_var(pump.Root())
                ->Publish("Base", pump.Root()->AddConnector(pump.Root(), nullptr))));
  // Fetched through Pump.2, so it is the object as that component shows it. Used with Pump.1, it
  // asks the pump to be designed after itself, since both show the same part.
  const auto base = KIVBaseUnknown_var::Adopt(ofSecond->GetPublishedObject("Base"));
  // The path leads from the designed component to Pump.2, which is fixed, so a row varies just the
  // designed product and the object. The result goes into a temporary that lasts until the call
  // returns.
  const auto createInput = [&](const KIVIProduct_var& designed, KIVBaseUnknown* object) {
    KIVListPtrIUnknown path{designed.GetComponent(), second.GetComponent()};
    return KIVIContextualLinkManager_var(designed->GetReferenceProduct())
        ->CreateInput(&path, object, KIVBaseUnknown_var().Out());
  };
  // Runs a call in the middle of a command, where undo and redo have to be refused. The code is
  // carried out through the captured result, because the lambda given to Do returns nothing.
  const auto inCommand = [&](auto call) {
    HRESULT result = S_OK;
    application.Do([&] {
      (void)ofLine->Item("Valve.1", made.Out());  // the begin of the command drops what was pending
      // Result starts as S_OK, so if this line were not reached, ReasonOf would report a missing
      // failure.
      result = call();
    });
    return result;
  };
  // Valuate itself has to succeed here; it is the name that is not kept. The E_FAIL handed back
  // makes ReasonOf ask for a reason, and the rows expect the older one about Valve.1, which shows
  // that the edit left none of its own.
  const auto edit = [](const KIVIProduct_var& product, KIVISpecAttrKey* name, const char* text) {
    Must(KIVCke::GetParm(product, name)->Valuate(text));
    return E_FAIL;  // of the next call, which gives no reason
  };

  // The texts are matched as substrings, so a fragment is enough and one constant can serve rows
  // whose full sentences differ.
  const char
      *const notThere = "is not there",
             *const isPart = "Bolt is a part", *const badName = "\"a!b\" is not allowed",
             *const ring = "contain itself", *const noFile = "Absent.KIVPart does not exist",
             *const ofReference = "Pump.1 shows", *const noFace = "Line has no publication F",
             *const noContext = "Line has no design context number 2",
             *const noComponent = "Line is no component", *const isFlat = "Pump.1 was not moved",
             *const older = "Line has no component Valve.1",
             *const nothing = "";  // a question whose answer is no
  // The order of the rows matters for the clipboard: the row that finds it empty has to stand
  // before the one that copies Pump.1.
  const struct {
    const char* reason;
    std::function<HRESULT()> call;
  } refusals[] = {
      // KIVIAProducts
      {"Line has no component Pump.7", [&] { return ofLine->Item("Pump.7", made.Out()); }},
      {"Line has no component Pump.7", [&] { return ofLine->Remove("Pump.7"); }},
      {notThere, [&] { return ofLine->AddComponent(nullptr, made.Out()); }},
      {isPart, [&] { return ofBolt->AddComponent(asPump, made.Out()); }},
      {ring, [&] { return ofPump->AddComponent(asLine, made.Out()); }},
      {isPart, [&] { return ofBolt->AddNewProduct("Nut", made.Out()); }},
      {badName, [&] { return ofLine->AddNewProduct("a!b", made.Out()); }},
      {"products named Bolt", [&] { return ofLine->AddNewComponent("Part", "Bolt", made.Out()); }},
      {"document type Prat", [&] { return ofLine->AddNewComponent("Prat", "", made.Out()); }},
      {notThere, [&] { return ofLine->ReplaceProduct(nullptr, asPump, 0, made.Out()); }},
      {notThere, [&] { return ofLine->ReplaceProduct(component, nullptr, 0, made.Out()); }},
      {ring, [&] { return ofLine->ReplaceProduct(component, asLine, 0, made.Out()); }},
      {noFile, [&] { return ofLine->ReplaceComponent(component, absent, 0, made.Out()); }},
      // KIVIAProduct, and names
      {noFile, [&] { return asLine->AddFile(absent); }},
      {"Line is called Pump.2", [&] { return component->SetName("Pump.2"); }},
      {badName, [&] { return component->SetName("a!b"); }},
      {"Line is called Pump.2", [&] { return first->SetPrdInstanceName("Pump.2"); }},
      {"Line is called Pump.2", [&] { return properties->CheckInstanceName("Pump.2"); }},
      {badName, [&] { return properties->SetInstanceName("a!b"); }},
      {"Pump was refused", [&] { return boltProperties->CheckPartNumber("Pump"); }},
      {"Pump was refused", [&] { return boltProperties->SetPartNumber("Pump"); }},
      {"\"\" is not allowed", [&] { return boltProperties->SetPartNumber(""); }},
      {badName, [&] { return KIVPrdServices::CheckForbiddenSymbols("a!b"); }},
      // KIVIPrdProperties
      {ofReference, [&] { return properties->SetPartNumber("P"); }},
      {ofReference, [&] { return properties->SetRevision("B"); }},
      {ofReference, [&] { return properties->SetSource(KivProductSourceMade); }},
      {ofReference, [&] { return properties->SetDefinition("B"); }},
      {ofReference, [&] { return properties->SetNomenclature("B"); }},
      {ofReference, [&] { return properties->SetDescriptionRef("B"); }},
      {ofReference, [&] { return properties->GetUserProperties(own.Out(), /*create=*/1); }},
      {nothing, [&] { return properties->GetUserProperties(own.Out(), /*create=*/0); }},
      {nothing, [&] { return lineProperties->GetSource(source); }},
      {noComponent, [&] { return lineProperties->SetActivateBOM(0); }},
      {"Pump.1 is not the root",
       [&] { return KIVIProductNumbering_var(first)->NumberProducts(/*integerMode=*/1, 0); }},
      // A name that is edited as a parameter: the edit is taken back
      {older, [&] { return edit(bolt.Root(), kPrdKeys.ASMPRODUCT_PartNumber, "Pump"); }},
      {older, [&] { return edit(first, kPrdKeys.ASMPRODUCT_InstanceName, "Pump.2"); }},
      // What is shown, and where
      {noComponent, [&] { return KIVIPrdGhost_var(root)->Deactivate(); }},
      {noComponent, [&] { return KIVIPrdGhost_var(root)->Activate(); }},
      {isFlat, [&] { return movable->SetPosition(flat, nullptr); }},
      {isFlat, [&] { return movable->SetAbsPosition(flat); }},
      {isPart, [&] { return bolt.Root()->SetDefaultRep(view); }},
      {"Line has no representation View", [&] { return root->SetDefaultRep(view); }},
      {"Pump has no representation View",
       [&] { return shown->SetActiveShapeRep(view, 1, 0, KIVRep3D, 1, 0); }},
      {nothing, [&] { return root->GetRepresentation(view, representation); }},
      // Contexts
      {notThere, [&] { return root->AddContext(nullptr, index); }},
      {noContext, [&] { return root->RemoveContext(2); }},
      {noContext, [&] { return root->AddObjectToContext(2, first); }},
      {noContext, [&] { return root->RemoveObjectFromContext(2, first); }},
      {nothing, [&] { return root->GetContext(2, context.Out()); }},
      {"Bolt is designed in another",
       [&] { return createInput(line.Find("Pump.1/Bolt.1"), base); }},
      {"Pump.2 does not publish", [&] { return createInput(first, root); }},
      {"Pump cannot be designed after", [&] { return createInput(first, base); }},
      // KIVIPrdReferenceDocStatus
      {"Pump has a document of its own",
       [&] { return KIVIPrdReferenceDocStatus_var(first)->Externalize(none); }},
      // KIVIPrdObjectPublisher
      {"\"a<b\" is not allowed", [&] { return Done(publisher->Publish("a<b", nullptr)); }},
      {"publication Axis already", [&] { return Done(publisher->Publish("Axis", nullptr)); }},
      {"Line cannot publish", [&] { return Done(publisher->Publish("Face", line.Container())); }},
      {noFace, [&] { return Done(publisher->SetPublishedObject("Face", root)); }},
      {noFace, [&] { return Done(publisher->PublishLowerPublication("Face", publisher, "Axis")); }},
      {noFace, [&] { return Done(publisher->RenamePublication("Face", "Side")); }},
      {noFace, [&] { return Done(publisher->UnsetPublication("Face")); }},
      {noFace, [&] { return Done(publisher->Unpublish("Face")); }},
      // KIVSpecClipboard
      {"Nothing that is selected can be copied", [&] { return KIVSpecClipboard::Copy({}); }},
      {"Nothing that is selected can be deleted", [&] { return KIVSpecClipboard::Delete({root}); }},
      {"clipboard holds nothing", [&] { return KIVSpecClipboard::Paste(root, "", pasted); }},
      {"the target is a part",
       [&] {
         // Must makes sure that the copy worked, so the refusal comes from the paste into a part
         // and not from an empty clipboard.
         Must(KIVSpecClipboard::Copy({first}));
         return KIVSpecClipboard::Paste(bolt.Root(), "KIVProdCont", pasted);
       }},
      // Documents
      {"document type Prat", [&] { return KIVDocumentServices::New("Prat", opened); }},
      {noFile, [&] { return KIVDocumentServices::Open(absent, opened); }},
      {"no file name", [&] { return KIVDocumentServices::SaveAs(document, ""); }},
      {"folder does not exist", [&] { return KIVDocumentServices::SaveCopy(document, nowhere); }},
      {"Pump.KIVProduct stays open", [&] { return KIVDocumentServices::Remove(pump.Document()); }},
      {"Pump.KIVProduct stays open", [&] { return pump.Document()->IsRemovable(); }},
      {"in Line.KIVProduct now", [&] { return inCommand([&] { return document->Undo(); }); }},
      {"in Line.KIVProduct now", [&] { return inCommand([&] { return document->Redo(); }); }},
      {notThere, [&] { return KIVPrdLoadServices::Load(none); }},
  };
  // Taken after the publications and the context were set up, so the comparison at the end
  // concerns the rows alone.
  const std::string before = line.Dump();
  for (const auto& refusal : refusals) {
    // The distance from the start of the array is the index of the row, counted from 0.
    SCOPED_TRACE(testing::Message() << "row " << &refusal - refusals);
    const std::string read = ReasonOf(refusal.call);
    EXPECT_THAT(read, testing::HasSubstr(refusal.reason));
    // Compares addresses, not text, so a row without a reason has to use the constant itself. The
    // check is needed because an empty substring is found in any text and the line above would
    // accept every answer.
    EXPECT_EQ(read.empty(), refusal.reason == nothing);
    // An empty name leaves two blanks, and one that was not given its place.
    EXPECT_THAT(read,
                testing::Not(testing::AnyOf(testing::HasSubstr("  "), testing::HasSubstr("/P1"),
                                            testing::HasSubstr("/P2"))));
  }
  // Catches a call that returned a failure and yet changed the line, such as a component added
  // before the refusal.
  EXPECT_EQ(line.Dump(), before);
}

// Each row forbids one command and then makes a call that needs it. The reason must again win over
// the pending one that ReasonOf has left.
TEST_F(Refusals, ByDataManagementHaveItsReasonOrElseOneOfTheLibrary) {
  const KIVIProduct_var first = line.Find("Pump.1");
  const KIVIAProducts_var ofLine = line.Root();
  KIVIAProduct_var made;
  // The command is the name that gets forbidden, the reason a piece of what the user then reads.
  // Insert appears twice, because adding an existing product and a new one are separate calls.
  const struct {
    const char *command, *reason;
    std::function<HRESULT()> call;
  } refusals[] = {
      {"Rename", "forbidden", [&] { return KIVIAProduct_var(first)->SetName("Main"); }},
      {"DescriptionInst", "forbidden",
       [&] { return KIVIAProduct_var(first)->SetDescriptionInst("Main"); }},
      {"Position", "forbidden", [&] { return KIVIMovable_var(first)->SetAbsPosition({}); }},
      {"Insert", "This insertion is refused",
       [&] { return ofLine->AddComponent(KIVIAProduct_var(pump.Root()), made.Out()); }},
      {"Insert", "This insertion is refused",
       [&] { return ofLine->AddNewProduct("Nut", made.Out()); }},
  };
  for (const auto& refusal : refusals) {
    // Made anew for each row, so a call is tried with its own command forbidden, and declared
    // before the call so that it covers it.
    const ForbiddenCommand forbidden(refusal.command);
    EXPECT_THAT(ReasonOf(refusal.call), testing::HasSubstr(refusal.reason));
  }
}

// Opens a line whose pump cannot be loaded. Calls on that component have to say so, instead of
// claiming that a bolt, a representation or a publication is missing.
TEST_F(Refusals, NameAComponentWhoseFileIsMissingAndNotWhatItMayLack) {
  line.Save(folder);
  // Taken before the documents close and kept on purpose: the last check uses it as a component
  // whose document is gone.
  const KIVIProduct_var gone = line.Find("Pump.1");
  CloseAllDocuments();
  // Just the file of the pump goes. The line can still be opened and keeps Pump.1, but finds no
  // part for it.
  std::filesystem::remove(folder.Path() / "Pump.KIVProduct");
  (void)TestAssembly::Open(folder.File("Line.KIVProduct"));
  // Looked up again after opening, so this is the component of the new document, as opposed to the
  // one kept from the closed document.
  const KIVIProduct_var lost = line.Find("Pump.1");
  const KIVIPrdObjectPublisher_var publisher = lost;
  KIVIAProduct_var made;
  KIVIProduct_var root;
  // Each call needs something from the part: its components, shapes, publications or document.
  // Without the part they fail alike, and one common reason is expected.
  const std::function<HRESULT()> calls[] = {
      [&] { return KIVIAProducts_var(lost)->Item("Bolt.1", made.Out()); },
      [&] { return KIVIAProduct_var(lost)->ActivateDefaultShape(); },
      [&] { return lost->SetDefaultRep("View"); },
      [&] { return Done(publisher->Publish("Axis", nullptr)); },
      [&] { return Done(publisher->Unpublish("Axis")); },
      [&] { return KIVIPrdReferenceDocStatus_var(lost)->Externalize(root); },
  };
  // The line is open again, so ReasonOf can still make its own failing question first; its answer
  // about Valve.1 must not come through here.
  for (const auto& call : calls) {
    EXPECT_THAT(ReasonOf(call), testing::HasSubstr("not loaded: Pump.1")) << &call - calls;
  }
  // The other case of a lost component: its file need not be missing, but the document it belonged
  // to was closed, and the text has to tell the two apart.
  EXPECT_THAT(ReasonOf([&] { return KIVIPrdProperties_var(gone)->SetRevision("B"); }),
              testing::HasSubstr("its document was closed"));
}

}  // namespace
