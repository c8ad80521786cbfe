/*
 * Builds, dumps, saves and closes product documents for tests, and turns refused calls into
 * exceptions through Must. A TestDocument keeps only a document pointer; Root, Undo, Redo and Save
 * start from Document(), which looks a closed document up again by its name. Thus one object stays
 * usable across Reopen, which saves, closes the whole session and opens the file again. Changes to
 * the tree go through KIVIAProducts or KIVIMovable, and Do runs such work as one transaction.
 */
#include "product/testing/TestAssembly.h"

#include <cmath>
#include <sstream>
#include <stdexcept>
#include <unordered_set>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVSession.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVVariant.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/model/PrdRoots.h"

namespace {

// Takes over the list and deletes it on return, so the caller must not use it afterwards. A null
// list counts as an empty one.
std::vector<KIVIProduct_var> ToProducts(KIVListValKIVBaseUnknown_var* newList) {
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> list(newList);
  if (!list) return {};
  return std::vector<KIVIProduct_var>(list->begin(), list->end());
}

void DumpPosition(const KIVMathTransformation& position, std::ostream& out) {
  KIVMathVector shift;
  position.GetVector(shift);
  KIVMath3x3Matrix matrix;
  position.GetMatrix(matrix);
  // Keeps six decimals, so that tiny numerical errors don't change a dump. Adding 0.0 turns a
  // negative zero into a plain one: -0.0000001 rounds to -0, and would otherwise be printed as
  // "-0".
  const auto rounded = [](double value) { return std::round(value * 1e6) / 1e6 + 0.0; };
  // Shift and turn are tested apart, each in a transformation whose other half is the identity. A
  // product that is only turned thus gets no " at 0 0 0".
  if (!KIVMathTransformation({}, shift).IsIdentity()) {
    out << KIVFormatted(" at %g %g %g", rounded(shift.GetX()), rounded(shift.GetY()),
                        rounded(shift.GetZ()));
  }
  if (!KIVMathTransformation(matrix, {}).IsIdentity()) out << " turned";
}

void DumpTree(const KIVIProduct_var& product, int level, std::ostream& out) {
  const std::string name = NameOf(product);
  out << std::string(2 * level, ' ') << name;
  const bool isResolved = product->GetReferenceProduct() != nullptr;
  const std::string partNumber = product->GetPartNumber().ConvertToChar();
  // The dot matters: "Pump.1" says enough for the part number "Pump", but "Pump2" does not begin
  // with "Pump." and gets " (Pump)". The test for equality covers a reference, whose name is its
  // part number.
  if (isResolved && name != partNumber && !name.starts_with(partNumber + ".")) {
    out << " (" << partNumber << ')';
  }
  if (const KIVIMovable_var movable{product}) DumpPosition(movable->GetPosition(nullptr), out);
  if (const KIVIBlockMovable_var block{product}; block && block->IsSoft()) out << " flexible";
  const KIVIPrdGhost_var ghost(product);
  if (!ghost->IsActive()) out << " inactive";
  if (!isResolved) out << " unresolved";
  out << '\n';

  // Stays null if the call yields no list, and then no child lines follow.
  KIVListValKIVBaseUnknown_var* children = nullptr;
  (void)ghost->ListChildren(/*includeInactive=*/1, "KIVIProduct", children);
  for (const KIVIProduct_var& child : ToProducts(children)) DumpTree(child, level + 1, out);
}

/// Saves a document, then those at which it points. The save of an assembly gives the new documents
/// below it their files.
void SaveWithPointed(KIVDocument* document, const TemporaryFolder& folder,
                     std::unordered_set<KIVDocument*>& seen) {
  // The document is marked before the descent, so a circle ends and a document with several users
  // is handled once. One that may not be saved also ends the descent on this path.
  if (!seen.insert(document).second || !document->SaveOperationAllowed()) return;
  if (!document->IsSaved()) {
    std::string name = document->displayName().ConvertToChar();
    // A name that has the suffix already, such as "Pump.KIVProduct", stays as it is; a bare "Pump"
    // of the type KIVPart becomes "Pump.KIVPart".
    const std::string suffix = std::string(".") + document->IsA();
    if (!name.ends_with(suffix)) name += suffix;
    Must(KIVDocumentServices::SaveAs(document, folder.File(name)));
  } else if (document->GetDirty()) {
    Must(KIVDocumentServices::Save(document));
  }
  // Done for an unchanged document too, since one below it may have changed.
  for (KIVDocument* const pointed : document->IsPointingAt()) {
    SaveWithPointed(pointed, folder, seen);
  }
}

/// Throws for a failure, and for S_FALSE, which says that there was no step to undo or redo.
void MustReplay(HRESULT code) { Must(code == S_FALSE ? E_FAIL : code); }

}  // namespace

void Must(HRESULT code, std::source_location where) {
  // S_FALSE passes here as a success, which is why MustReplay replaces it beforehand.
  if (SUCCEEDED(code)) return;
  std::ostringstream text;
  text << where.file_name() << ':' << where.line() << ": refused with 0x" << std::hex
       << static_cast<unsigned>(code);
  if (const KIVError_var error = KIVError::KIVGetLastError(code)) {
    text << ": " << error->GetNLSMessage().ConvertToChar();
  }
  throw std::runtime_error(text.str());
}

std::string ErrorKeyOf(HRESULT code) {
  if (SUCCEEDED(code)) return "no failure";
  const KIVError_var error = KIVError::KIVGetLastError(code);
  return error ? error->GetMsgId() : "no error";
}

std::string NameOf(const KIVIProduct_var& product) {
  KIVUnicodeString name;
  Must(product->GetPrdInstanceName(name));
  return name.ConvertToChar();
}

std::vector<KIVIProduct_var> ChildrenOf(const KIVIProduct_var& product) {
  return ToProducts(product->GetChildren("KIVIProduct"));
}

std::vector<std::string> ChildNamesOf(const KIVIProduct_var& product) {
  std::vector<std::string> names;
  for (const KIVIProduct_var& child : ChildrenOf(product)) names.push_back(NameOf(child));
  return names;
}

KIVIProduct_var FindBelow(const KIVIProduct_var& top, const std::string& path) {
  KIVIProduct_var product = top;
  std::istringstream steps(path);
  // "Pump.1/Bolt.2" takes two steps, each among the components of the product found before. An
  // empty path takes none and gives `top` itself.
  for (std::string name; std::getline(steps, name, '/');) {
    KIVIAProduct_var component;
    if (FAILED(KIVIAProducts_var(product)->Item(name.c_str(), component.Out()))) return nullptr;
    product = component;
  }
  return product;
}

KIVIProduct_var Place(const KIVIProduct_var& product, double x, double y, double z) {
  // The position has a shift only; the empty matrix stands for no turn, as in DumpPosition.
  Must(KIVIMovable_var(product)->SetPosition(KIVMathTransformation({}, {x, y, z}), nullptr));
  return product;
}

std::string Dump(const KIVIProduct_var& product) {
  std::ostringstream out;
  DumpTree(product, 0, out);
  return out.str();
}

void CloseAllDocuments() {
  // Documents at which no other points are closed first, as a user would do it. Only documents that
  // point at each other in a circle need `force`.
  for (;;) {
    // Fetched anew in each pass, because the removal below changes the list. The loop ends since a
    // pass either closes a document or throws.
    const KIVListPtrKIVDocument documents = KIVSession::GetPtrSession()->GetDocuments();
    if (documents.IsEmpty()) return;
    const auto top = std::find_if(documents.begin(), documents.end(),
                                  [](KIVDocument* d) { return d->IsPointedBy().IsEmpty(); });
    // The search finds nothing when each document has another that points at it, as with two that
    // point at each other. Then one from the list has to go first.
    Must(KIVDocumentServices::Remove(top != documents.end() ? *top : documents[1], /*force=*/1));
  }
}

void TestApplication::Do(const std::function<void()>& work, std::source_location where) {
  // Transaction catches the exceptions of `work`, but the test needs them.
  std::exception_ptr thrown;
  const HRESULT result = Transaction([&] {
    try {
      work();
    } catch (...) {
      // Kept for the test and thrown on, so that Transaction still sees the work fail.
      thrown = std::current_exception();
      throw;
    }
  });
  // Comes before the check of `result`, which would otherwise hide the work's own exception behind
  // a general failure code.
  if (thrown) std::rethrow_exception(thrown);
  Must(result, where);
}

TestDocument::TestDocument(const char* type, const KIVUnicodeString& partNumber) {
  Must(KIVDocumentServices::New(type, m_document, partNumber + "." + type));
}

KIVDocument* TestDocument::Document() const {
  // A closed document is a null object that still gives its storage name. The session is searched
  // for that name, so after Reopen the new document is found.
  return m_document->IsNull() ? KIVDocumentServices::GetDocumentInSession(Path()) : m_document;
}

KIVIProduct_var TestDocument::Root() const { return PrdGiveDocRootProduct(Document()); }

KIVIContainer_var TestDocument::Container() const {
  const KIVISpecObject_var root(Root());
  return root ? root->GetFeatContainer() : nullptr;
}

KIVIProduct_var TestDocument::Find(const std::string& path) const {
  KIVIProduct_var product = FindBelow(Root(), path);
  // The message carries the whole tree, to set the wrong path against the names that exist.
  if (!product) throw std::runtime_error("no product " + path + " in\n" + Dump());
  return product;
}

// Without the leading colons the member would hide the free function, and the call would not
// compile.
std::string TestDocument::Dump() const { return ::Dump(Root()); }

void TestDocument::Undo() const { MustReplay(Document()->Undo()); }

void TestDocument::Redo() const { MustReplay(Document()->Redo()); }

void TestDocument::Save(const TemporaryFolder& folder) const {
  std::unordered_set<KIVDocument*> seen;
  SaveWithPointed(Document(), folder, seen);
}

void TestDocument::Reopen(const TemporaryFolder& folder) const {
  // Has to come first: closing discards changes, and a new document gets its file only here.
  Save(folder);
  CloseAllDocuments();
  // The returned object is dropped, but the document stays open and Document() finds it by name.
  // This serves a part as well, since the path decides what is opened.
  TestAssembly::Open(Path());
}

TestAssembly::TestAssembly(const KIVUnicodeString& partNumber)
    : TestDocument("KIVProduct", partNumber) {}

TestAssembly TestAssembly::Open(const KIVUnicodeString& path) {
  KIVDocument* document = nullptr;
  Must(KIVDocumentServices::Open(path, document));
  return TestAssembly(document);
}

KIVIProduct_var TestAssembly::Add(const KIVIProduct_var& father,
                                  const KIVUnicodeString& partNumber) {
  KIVIAProduct_var component;
  Must(KIVIAProducts_var(father)->AddNewProduct(partNumber, component.Out()));
  return component;
}

KIVIProduct_var TestAssembly::Add(const KIVIProduct_var& father, const KIVIProduct_var& product) {
  KIVIAProduct_var component;
  Must(KIVIAProducts_var(father)->AddComponent(KIVIAProduct_var(product), component.Out()));
  return component;
}

KIVIProduct_var TestAssembly::Add(const KIVIProduct_var& father, const TestDocument& document) {
  return Add(father, document.Root());
}

void TestAssembly::Remove(const KIVIProduct_var& component) {
  // The father is asked to remove it, so the component must have one; a root product can't be
  // given here.
  Must(KIVIAProducts_var(component->GetFatherProduct())->Remove(component));
}

TestPart::TestPart(const KIVUnicodeString& partNumber) : TestDocument("KIVPart", partNumber) {}

KIVISpecObject_var TestPart::AddBox(double x, double y, double z) const {
  const double size[] = {x, y, z};
  KIVISpecObject_var box;
  Must(KIVShapeServices::MakeBox(Container(), "Box", size, box));
  const KIVIProductRep_var bag(Root());
  KIVILinkableObject_var shape(box);
  // MakeBox only creates the feature in the container; this step makes it a shape of the root's
  // representation.
  Must(bag->AddShape(shape, "", "", bag->GetDefaultName(), /*force=*/1));
  return box;
}
