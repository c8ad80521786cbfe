// An application that extends the module from outside: docs/extending.md explains it.

#include <platform/feature/KIVIProviders.h>
#include <platform/feature/KIVISpecAttrAccess.h>
#include <platform/feature/KIVISpecAttribute.h>
#include <platform/tree/KIVINavigateObject.h>
#include <platform/tree/KIVINavigateProvider.h>
#include <product/KIVProductStructure.h>

#include <cstdio>

// Callers reach this interface through an ISupplied_var built from a product. The tie below leads
// such a handle to SuppliedProduct.
KIV_INTERFACE(ISupplied, "")
class ISupplied : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString Supplier() = 0;
  virtual HRESULT SetSupplier(const KIVUnicodeString& name) = 0;
};

/// Gives every product that interface, and keeps the name in an attribute.
class SuppliedProduct final : public ISupplied {
  KIV_CLASS(SuppliedProduct)

 public:
  KIVUnicodeString Supplier() override {
    // The attribute is first made by SetSupplier, so a product that was never given a supplier has
    // none and takes the fallback below.
    const KIVISpecAttribute_var attribute = KIVISpecObject_var(this)->GetAttribute("Supplier");
    return attribute ? KIVISpecAttrAccess_var(this)->GetString(attribute->GetKey()) : "";
  }

  HRESULT SetSupplier(const KIVUnicodeString& name) override {
    const auto attribute = KIVISpecObject_var(this)->AddAttribute("Supplier", tk_string, 0);
    return attribute ? KIVISpecAttrAccess_var(this)->SetString(attribute->GetKey(), name) : E_FAIL;
  }
};
// The extension belongs to the "ASMPRODUCT" type. It has no data member: the name lives in the
// product's attribute, which is how it comes back after the document is saved and reopened.
KIV_DEFINE_CLASS(SuppliedProduct, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(ISupplied, SuppliedProduct)

/// A node of the tree that shows a text.
class Label final : public KIVINavigateObject {
  KIV_CLASS(Label)

 public:
  explicit Label(const KIVUnicodeString& text) : m_text(text) {}
  KIVListValKIVUnicodeString* GetIdentificators() override {
    return new KIVListValKIVUnicodeString{m_text};
  }
  // Null makes the label a leaf.
  KIVListValKIVBaseUnknown_var* GetChildren() override { return nullptr; }

 private:
  KIVUnicodeString m_text;
};
KIV_DEFINE_CLASS(Label, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, Label)

/// Puts a label under each product that has a supplier.
class SupplierNodes final : public KIVINavigateProvider {
  KIV_CLASS(SupplierNodes)

 public:
  HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) override {
    const ISupplied_var product(object);
    // An object without the interface, or a product without a supplier, adds nothing. That is no
    // failure, so the list stays as it came.
    if (!product || product->Supplier().IsEmpty()) return S_OK;
    // The list may already hold nodes, so it is made when missing and otherwise appended to.
    if (!*list) *list = new KIVListPtrKIVBaseUnknown;
    (*list)->Append(new Label("From " + product->Supplier()));
    return S_OK;
  }
};
KIV_DEFINE_CLASS(SupplierNodes, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateProvider, SupplierNodes)

int main() {
  KIVApplication application("supplier");
  KIVDocument* valve = nullptr;
  if (FAILED(KIVDocumentServices::New("KIVProduct", valve, "Valve.KIVProduct"))) return 1;
  // Each name is written in its own transaction and so is its own step of undo. The Undo below
  // takes back "Nobody", and the tree shows "From Acme".
  for (const char* name : {"Acme", "Nobody"}) {
    // This starts as a failure, so a transaction that ends before SetSupplier has answered does
    // not count as written.
    HRESULT written = E_FAIL;
    const HRESULT result = application.Transaction(
        [&] { written = ISupplied_var(PrdGiveDocRootProduct(valve))->SetSupplier(name); });
    if (FAILED(result) || FAILED(written)) return 1;
  }
  // The order matters: undo first, so that "Acme" is what gets saved, then remove the document
  // from the session, so that the name shown comes from the file.
  if (FAILED(valve->Undo()) || FAILED(KIVDocumentServices::Save(valve)) ||
      FAILED(KIVDocumentServices::Remove(valve)) ||
      FAILED(KIVDocumentServices::Open("Valve.KIVProduct", valve))) {
    return 1;
  }

  (void)KIVIProviders_var(valve)->AddProvider(IID_KIVINavigateProvider, KIVNew<SupplierNodes>());
  KIVNavigBox tree;
  tree.GetController()->SetDepth(1);
  tree.AddRoot(PrdGiveDocRootProduct(valve));
  std::fputs(tree.Print().ConvertToChar(), stdout);
}
