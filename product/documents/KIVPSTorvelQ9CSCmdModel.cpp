/*
 * Lists the coordinate systems among the open parts, inserts them under a product, and creates new
 * ones from a template. ListNames fills the map that InsertUnder searches, and CreateAndInsert
 * adds to it, so a system must be listed or made before it can be inserted by name. Every
 * insertion ends in the private Insert, which tags the instance name; GetKind of the coordinate
 * system later reads the kind from that tag.
 */
#include <memory>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVVariant.h"
#include "product/documents/PrdNewDocuments.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVICSCmdModel.h"
#include "product/interfaces/KIVICSProduct.h"
#include "product/interfaces/KIVIPSCoordinateSystem.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdRoots.h"

namespace {

// Empty without a current editor. Insert then finds no components to add to, and fails.
KIVIProduct_var RootOfCurrentEditor() {
  const KIVFrmEditor* const editor = KIVFrmEditor::GetCurrentEditor();
  return editor ? PrdGiveDocRootProduct(editor->GetDocument()) : nullptr;
}

KIVBaseUnknown_var FirstInstanceOf(const KIVISpecObject_var& reference) {
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(reference));
  KIVBaseUnknown_var first;
  return instances && instances->Next(first) == S_OK ? first : nullptr;
}

/// S_OK when the root of a part is a coordinate system: it has a name already, or the name of its
/// first instance tells one. S_FALSE for any other part.
HRESULT RecognizeSystem(const KIVIPSCoordinateSystem_var& root) {
  if (!root) return E_FAIL;
  unsigned char hasName = false;
  // A name that is already set decides at once, and the instances are not looked at.
  if (const HRESULT result = root->IsNameSet(hasName); FAILED(result) || hasName) return result;

  const KIVIPSCoordinateSystem_var instance(FirstInstanceOf(root));
  KIVUnicodeString name;
  // DeriveName also stores the name on the root, where ListNames then reads it. It succeeds with
  // an empty name for an instance that is no system, hence the test for emptiness.
  return instance && SUCCEEDED(instance->DeriveName(name)) && !name.IsEmpty() ? S_OK : S_FALSE;
}

}  // namespace

/// The model of the command that lists, creates and inserts coordinate systems.
class KIVPSTorvelQ9CSCmdModel final : public KIVICSCmdModel {
  KIV_CLASS(KIVPSTorvelQ9CSCmdModel)

 public:
  HRESULT ListNames(KIVListValKIVUnicodeString& names) override {
    // Systems from earlier calls are forgotten, those made by CreateAndInsert included, unless
    // their part is found again below.
    m_systems.clear();
    names.RemoveAll();
    HRESULT result = S_OK;
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      if (!document->IsAKindOf("KIVPart")) continue;
      const KIVIPSCoordinateSystem_var root(PrdGiveDocRootProduct(document));
      KIVUnicodeString name;
      result = RecognizeSystem(root);
      if (result == S_OK) result = root->GetName(name);
      // S_FALSE is no failure, so other parts are passed over. A real error ends the listing, and
      // the names found so far stay.
      if (FAILED(result)) break;
      // The first system of a name wins: two open parts named "Axis" give one entry, which leads
      // to the first.
      if (result == S_OK && m_systems.emplace(name, root).second) names.Append(name);
    }
    return result;
  }

  HRESULT Insert(const KIVUnicodeString& suffix, int kind, const KIVUnicodeString& name) override {
    // The temporary root lives until the call returns, which keeps the raw father pointer valid.
    return InsertUnder(RootOfCurrentEditor(), suffix, kind, name);
  }

  HRESULT InsertUnder(KIVIProduct* father, const KIVUnicodeString& suffix, int kind,
                      const KIVUnicodeString& name) override {
    const auto system = m_systems.find(name);
    return system == m_systems.end() ? E_FAIL : Insert(father, suffix, kind, system->second);
  }

  HRESULT CreateAndInsert(KIVIProduct* father, const KIVUnicodeString& name,
                          const KIVUnicodeString& suffix, int kind) override {
    KIVDocument* document = nullptr;
    HRESULT result = KIVDocumentServices::NewFrom(m_template, document);
    if (!document) return result;
    PrdRecordNewDocument(document);
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    const KIVIPSCoordinateSystem_var system(root);
    result = system ? system->SetName(name) : E_FAIL;
    if (SUCCEEDED(result)) {
      // Part number and system name are set to the same text.
      root->SetPartNumber(name);
      result = Insert(father ? father : RootOfCurrentEditor().Get(), suffix, kind, root);
    }
    if (SUCCEEDED(result)) {
      // Unlike in ListNames, the new system replaces an older one of the same name.
      m_systems.insert_or_assign(name, KIVIAProduct_var(root));
    } else {
      // The new document is removed again, so that a failed call leaves no stray part behind. The
      // result of the removal is dropped, and the caller gets the original one.
      const KIVLastErrorScope reason;
      (void)KIVDocumentServices::Remove(document);
    }
    return result;
  }

  HRESULT SetTemplate(const KIVUnicodeString& name) override {
    // Only stored; a template that cannot be used shows up in CreateAndInsert.
    m_template = name;
    return S_OK;
  }

 private:
  static HRESULT Insert(KIVIProduct* father, const KIVUnicodeString& suffix, int kind,
                        const KIVIAProduct_var& system) {
    const KIVIAProducts_var components(father);
    // Checked before anything is added, so a wrong kind leaves nothing to undo.
    if (!components || (kind != PrdCSMaster && kind != PrdCSSlave)) return E_FAIL;
    KIVIAProduct_var added;
    HRESULT result = components->AddComponent(system, added.Out());
    if (FAILED(result)) return result;
    // The tag must come first in the name, since GetKind tests how the name starts.
    const KIVUnicodeString tag = kind == PrdCSMaster ? kPrdMasterTag : kPrdSlaveTag;
    result = KIVPrdPrivateServices::PrdGiveFirstInstance(added)->SetPrdInstanceName(tag + suffix);
    if (FAILED(result)) {  // Under another name it would be no coordinate system.
      const KIVLastErrorScope reason;
      (void)components->Remove(KIVVariant(added));
      return result;
    }
    // This updates the root of the current editor, whichever father was given. The insertion
    // stands even if the update fails.
    if (const KIVICSProduct_var root{RootOfCurrentEditor()}) (void)root->Update();
    return S_OK;
  }

  std::unordered_map<KIVUnicodeString, KIVIAProduct_var> m_systems;  ///< Listed or made, by name.
  KIVUnicodeString m_template;
};

KIV_DEFINE_CLASS(KIVPSTorvelQ9CSCmdModel, KIVBaseUnknown, KIVDataExtension, "CSCmd")
KIV_TIE(KIVICSCmdModel, KIVPSTorvelQ9CSCmdModel)
