#pragma once

// The random user's workshop, for sequences that are written by hand.

#include <filesystem>

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/tests/Workshop.h"

/// Seeds, for the settings that they choose.
enum Setting { kWindow = 1, kCacheAndWindow = 3, kPlain = 4, kCache = 12 };

/// Plant > Line.1, Pump.1, Cell.1; Line > Pump.1, Bracket.1; Pump > Bolt.1, Nut.1.
struct Shop : Workshop {
  using Workshop::Workshop;

  void Do(const std::function<void()>& work) { application.Do(work); }

  void Switch(const KIVIPrdWorkMode_var& product, const char* mode) {
    Do([&] { Must(product->ChangeWorkMode(mode)); });
  }

  HRESULT Paste(const KIVIProduct_var& source, const KIVIProduct_var& target, const char* format) {
    Must(KIVSpecClipboard::Copy({source}));
    KIVListValKIVBaseUnknown_var pasted;
    return KIVSpecClipboard::Paste(target, format, pasted);
  }

  void Unload(KIVIProduct_var component) {
    SaveAll();
    plant.Document()->EmptyUndo();
    Do([&] { Must(KIVPrdLoadServices::Unload(component, nullptr)); });
  }

  /// Opens a copy of the document, which has the same history.
  TestAssembly MakeVersion(const TestDocument& document, const std::string& partNumber) {
    SaveAll();
    const std::filesystem::path original = document.Path().ConvertToChar();
    const KIVUnicodeString file = folder.File(partNumber + original.extension().string());
    Must(KIVDocumentServices::SaveCopy(document.Document(), file));
    TestAssembly version = TestAssembly::Open(file);
    version.Root()->SetPartNumber(partNumber.c_str());
    return version;
  }

  void Reopen() {
    SaveAll();
    CloseAll();
    OpenAll();
  }

  KIVILinkableObject_var FaceOfBolt() const {
    const KIVISpecObject_var box = KIVShapeServices::ListShapes(bolt.Document())[1];
    return KIVShapeServices::FindElement(box, "Face.2");
  }

  /// On that face, as this occurrence of the bolt has it.
  KIVIConnector_var ConnectorOn(const KIVIProduct_var& occurrence) const {
    KIVIConnector_var connector;
    Must(KIVIPrdVConnectors_var(occurrence)->RetrieveConnector(connector.Out(), FaceOfBolt(), 4));
    return connector;
  }

  void Connect(const TestDocument& holder, const KIVIConnector_var& connector) const {
    const KIVIPrdDiscipline_var discipline = holder.Root()->GetDiscipline("ASMGEOMETRY", true);
    const KIVISpecObject_var constraint = KIVOsmSUHandler("ASMCONSTRAINT", "", "ProductModel.feat")
                                              .Instanciate("Contact", holder.Container());
    discipline->CreateConnection("Joint", constraint, nullptr)->AddConnector(connector, "First");
  }

  const TestDocument line = documents[1], cell = documents[2], pump = documents[3],
                     bolt = documents[4];
};
