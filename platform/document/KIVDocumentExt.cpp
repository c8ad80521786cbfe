// The interfaces that every document answers, unless an application answers them for its type.

#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVILoadMode.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVInit.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVIProperty.h"
#include "platform/system/LifeCycleObject.h"

namespace {

using Content = KIVDocumentType::Content;

KIVUnicodeString RootPartNumber(const KIVDocument& document) {
  if (document.StorageName().IsEmpty()) return document.IsAKindOf("KIVPart") ? "Part1" : "Product1";
  // The stem drops only the last suffix: "/work/Gear.v2.KIVPart" gives "Gear.v2". A bare proposed
  // name works the same way.
  return KIVFromPath(KIVToPath(document.StorageName()).stem());
}

/// Makes the root product of a new document, with the least that it needs: a part number, and the
/// main bag, which holds its shapes and the position of each instance.
void MakeRootProduct(const KIVDocument& document, KIVIContainer* container) {
  const KIVUnicodeString partNumber = RootPartNumber(document);
  const KIVISpecObject_var root =
      KIVOsmSUHandler("ASMPRODUCT", "", "ProductModel.feat").Instanciate(partNumber, container);
  // The root product is its own reference product: _RefProduct is set to the root itself.
  const KIVISpecAttrAccess_var access(root);
  KIV_ASSERT(access && SUCCEEDED(access->SetSpecObject(access->GetAttrKey("_RefProduct"), root)) &&
             SUCCEEDED(access->SetString(access->GetAttrKey("_PartNumber"), partNumber)) &&
             SUCCEEDED(access->SetInteger(access->GetAttrKey("_PrdVersion"), 3)));

  const KIVISpecAttrAccess_var bag =
      KIVOsmSUHandler("PRDBAGREP", "", "ProductModel.feat").Instanciate("8QWZ", container);
  KIV_ASSERT(bag && SUCCEEDED(bag->SetInteger(bag->GetAttrKey("_Version"), 3)) &&
             SUCCEEDED(access->AppendSpecObject(access->GetAttrKey("_BagRepsList"), bag)));

  const KIVIProperty_var properties(root);
  // RootProductOf later finds the root by this property, so a root product without it would be
  // missing from the document's roots.
  properties->define_property("IsRoot", 1);
  if (document.IsAKindOf("KIVPart")) properties->define_property("FromKIVPart", 1);
}

// Condition for the tie of KIVIUnload below. A document of this kind does not answer the
// interface, and KIVDocumentServices::Unload then reports it as still in use.
int IsNoClipboard(KIVBaseUnknown* document) { return !document->IsAKindOf("KIVSpecClip"); }

bool IsRootProduct(const KIVBaseUnknown* member) {
  return KIVSpecStructure::HasProperty(member, "IsRoot");
}

KIVBaseUnknown* RootProductOf(KIVDocumentState& state) {
  // The cached pointer is used only while its object still has the property. Otherwise the cache
  // is emptied and the container searched again, so null means that there is no root product now.
  if (IsRootProduct(state.rootProduct)) return state.rootProduct;
  state.rootProduct = nullptr;
  if (const KIVContainer* const container = state.RootContainer()) {
    container->VisitMembers("KIVISpecObject", [&](KIVBaseUnknown* member) {
      if (IsRootProduct(member)) state.rootProduct = member;
      // The visit goes on while this is true, so it ends at the first root product.
      return !state.rootProduct;
    });
  }
  return state.rootProduct;
}

}  // namespace

// Answers five interfaces for a document and holds no data of its own: everything is read from the
// document's state through Document(). That is why it can be a code extension.
class KIVDocumentExt final : public KIVInit,
                             public KIVIDocRoots,
                             public KIVIUnload,
                             public KIVIUuid,
                             public LifeCycleObject {
  KIV_CLASS(KIVDocumentExt)

 public:
  void Init(unsigned char) override {
    KIVDocument& document = Document();
    const KIVDocumentType& type = document.State().type;
    // Types without a root container have nothing to set up. The other types get the container,
    // and only those with product content also get a root product, which needs the container to
    // exist.
    if (!type.rootContainer) return;
    const KIVIContainer_var made =
        KIVIACreateRootContainer(&document, type.rootContainer, "KIVIContainer", "KIVFeatCont");
    if (!made || type.content != Content::Product) return;
    MakeRootProduct(document, made);
    // The container's Init ran when it was made. It runs again now that there is a root product.
    if (const KIVInit_var start = made) start->Init(1);
  }

  KIVBaseUnknown_var GetRootContainer(const char* interfaceName) override {
    return Document().GetRootContainer(interfaceName);
  }

  // The result is a new list that the caller has to delete, or null when there are no roots. A
  // drawable root comes first. A product document adds its one root product, other types add the
  // members that have no father.
  KIVListValKIVBaseUnknown_var* GiveDocRoots() override {
    KIVDocumentState& state = Document().State();
    KIVListValKIVBaseUnknown_var roots;
    if (state.drawableRoot) roots.Append(state.drawableRoot);
    if (state.type.content == Content::Product) {
      if (KIVBaseUnknown* const product = RootProductOf(state)) roots.Append(product);
    } else if (const KIVContainer* const container = state.RootContainer()) {
      container->VisitMembers("KIVISpecObject", [&](KIVBaseUnknown* member) {
        if (!KIVISpecObject_var(member)->GetFather()) roots.Append(member);
        // Goes on to the end, unlike the search for the root product, since a document can have
        // several members without a father.
        return true;
      });
    }
    return roots.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(roots));
  }

  // Nothing to store: the roots are worked out from the state at each request.
  void FeedDocRoots(KIVBaseUnknown*) override {}

  KIVBaseUnknown_var GiveFirstDocRoot() override {
    KIVDocumentState& state = Document().State();
    // The shortcut below would skip a drawable root, which comes first in GiveDocRoots. So it is
    // taken only for a product document without one, where it saves building a list.
    if (state.drawableRoot || state.type.content != Content::Product) {
      return KIVIDocRoots::GiveFirstDocRoot();
    }
    return RootProductOf(state);
  }

  HRESULT Unload() override {
    KIVDocument& document = Document();
    // A repeated unload is a success, which also covers a document that was closed along with an
    // earlier one of the same list.
    if (document.IsNull()) return S_OK;
    // Only locks refuse here. Open documents that point at this one do not, in contrast to
    // RemoveBase without force.
    if (!document.State().locks.empty()) return E_FAIL;
    KIVDocumentTable::Get().CloseByForce(document);
    return S_OK;
  }

  HRESULT GetUuid(KIVUuid& out) override {
    out = Document().State().uuid;
    // A nil identifier is still written to `out`, so callers must look at the result and not at
    // the value.
    return out.IsNil() ? E_FAIL : S_OK;
  }

  // A nonzero mode is the `force` of RemoveBase.
  void remove(int mode) override { Document().RemoveBase(mode); }

 private:
  KIVDocument& Document() const { return KIVDownCast<KIVDocument>(*GetImpl()); }
};

KIV_DEFINE_CLASS(KIVDocumentExt, KIVBaseUnknown, KIVCodeExtension, "KIVDocument")
KIV_TIE(KIVInit, KIVDocumentExt)
KIV_TIE(KIVIDocRoots, KIVDocumentExt)
KIV_TIE(KIVIUuid, KIVDocumentExt)
KIV_TIE(LifeCycleObject, KIVDocumentExt)
KIV_TIE_IF(KIVIUnload, KIVDocumentExt, IsNoClipboard)

HRESULT KIVUnloadAfterReading(KIVDocument* document) {
  // The close may drop the last other handle, and the flag below lives in the document's state.
  // Declared first, this handle is released last, after the flag has been put back.
  const KIVDocument_var held(document);
  const KIVScopedValue isOnlyRead(document->State().isOnlyRead, true);
  // The document must answer KIVIUnload, so a clipboard document must not be passed. A locked
  // document stays open and gives E_FAIL.
  return KIVIUnload_var(document)->Unload();
}

// Keeps the load mode per document, which is why it is a data extension. It is there for parts and
// shapes only, so callers must expect other documents not to answer KIVILoadMode.
class KIVDocumentLoadMode final : public KIVILoadMode {
  KIV_CLASS(KIVDocumentLoadMode)

 public:
  HRESULT GetLoadMode(KIVUnicodeString& mode) override {
    if (IsNull()) return E_FAIL;
    mode = m_mode;
    return S_OK;
  }

  HRESULT SetLoadMode(const KIVUnicodeString& mode, int) override {
    if (IsNull()) return E_FAIL;
    // Any string is accepted as it is, and the integer argument has no influence.
    m_mode = mode;
    // Set at each successful call, even when the mode stays the same, and not taken back here.
    KIVDownCast<KIVDocument>(*GetImpl()).State().tellsOfEdit = true;
    return S_OK;
  }

 private:
  KIVUnicodeString m_mode = "EditMode";
};

KIV_DEFINE_CLASS(KIVDocumentLoadMode, KIVBaseUnknown, KIVDataExtension, "KIVPart", "KIVShape")
KIV_TIE(KIVILoadMode, KIVDocumentLoadMode)

bool KIVIsArriving(const KIVDocument& document) { return document.State().isOpening; }

namespace {

// Kept once per session through KIVSessionState, so a new session starts with the mode off.
struct BRepMode {
  int isActive = 0;
};

}  // namespace

int KIVBRepModeActive() { return KIVSessionState<BRepMode>().isActive; }

// The value is stored unchanged, so KIVBRepModeActive gives back exactly what was set; callers
// should test it for nonzero.
void KIVSetBRepModeActive(int active) { KIVSessionState<BRepMode>().isActive = active; }
