// The interfaces of this library that the session, documents and products answer.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVIEditor.h"
#include "platform/frame/KIVIFileMenuMethods.h"
#include "platform/frame/KIVIUIActivate.h"

// Extends the session with the commands New and Open, and passes both on to KIVDocumentServices.
// The parameters without a name are ignored.
class KIVEFileMenu final : public KIVIFileMenuMethods {
  KIV_CLASS(KIVEFileMenu)

 public:
  HRESULT New(const KIVUnicodeString& type, KIVDocument*& document, int) override {
    return KIVDocumentServices::New(type.ConvertToChar(), document);
  }

  HRESULT Open(const KIVUnicodeString& path, KIVDocument*& document, int readOnly, void*) override {
    return KIVDocumentServices::Open(path, document, "", readOnly);
  }
};

KIV_DEFINE_CLASS(KIVEFileMenu, KIVBaseUnknown, KIVCodeExtension, "KIVSession")
KIV_TIE(KIVIFileMenuMethods, KIVEFileMenu)

class KIVEDocumentEditor final : public KIVIEditor {
  KIV_CLASS(KIVEDocumentEditor)

 public:
  // Gives the document's first open editor, and makes one only when there is none, so repeated
  // calls return the same editor until it is closed.
  KIVFrmEditor* GetEditor() override {
    const KIVDocument_var document(this);
    // A document that is closed or unloaded gets no editor.
    if (document->IsNull()) return nullptr;
    if (KIVFrmEditor* const editor = KIVAfrGetEditorFromDocument(document)) return editor;
    // The constructor enters the editor in KIVFrameState::editors, and that reference keeps the
    // returned pointer valid until Close. The new editor has no window yet.
    return KIVNew<KIVFrmObjectEditor>(document);  // the session keeps it
  }
};

KIV_DEFINE_CLASS(KIVEDocumentEditor, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVIEditor, KIVEDocumentEditor)

class KIVEEditableInPlace final : public KIVIUIActivate {
  // There is no code to add: the class only makes KIVIUIActivate available on an ASMPRODUCT.
  KIV_CLASS(KIVEEditableInPlace)
};

KIV_DEFINE_CLASS(KIVEEditableInPlace, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIUIActivate, KIVEEditableInPlace)
