/*
 * Computes the bill of a product or of a selection and keeps it with the product for later
 * conversion and printing. ComputeBom has the contents of the assemblies worked out, lets
 * FrameWriter add a frame for each different one, and closes with the recapitulation and the end
 * row. The conversions and PrintBom then work on that stored KIVAsmBom, so ComputeBom must have
 * built one first; otherwise the conversions return BomNotComputed and PrintBom does nothing.
 */
#include <climits>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBillContents.h"
#include "product/bom/PrdBomSettings.h"
#include "product/bom/PrdBomValues.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPassingParts.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

// The values go unchanged to KIVAsmBom::AddOneLineInFrame as its `kind`, so they must stay the
// ones that it documents.
enum ComponentKind { kAllExcluded = -1, kPart = 0, kAssembly = 1 };

// An assembly of four components that are all excluded has no rows but does have components: it is
// kAllExcluded, and gets a row in its father's frame but no frame of its own.
ComponentKind KindOf(const PrdBillContent& content) {
  if (!content.rows.empty()) return kAssembly;
  return content.hasComponents ? kAllExcluded : kPart;
}

void TellOfMissingAssembly(const KIVIProduct_var& component) {
  // Only a missing assembly is reported, since its components are then absent from the bill. The
  // warning does not stop the bill, and the component keeps its row.
  if (PrdTypeOfAbsentDocument(component) != "KIVProduct") return;
  PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_933", {PrdInstanceNameOf(component)});
}

/// Writes the frame of an assembly, then the frames of its sub-assemblies. Assemblies with the same
/// content share one frame.
class FrameWriter {
 public:
  explicit FrameWriter(KIVAsmBom& bom) : m_bom(bom) {}

  void Write(const PrdBillContent& content, const KIVIProduct_var& assembly) {
    // Contents are told apart by their address. The second time one is reached nothing is written,
    // and the rows that name it link to the frame that exists.
    if (!m_framed.insert(&content).second) return;
    // Each level of sub-assemblies is one more level of recursion. When PrdBillTooDeep is thrown
    // here, it leaves all of them at once, and ComputeBom drops the bill.
    PrdBillTooDeep::Check();
    const Name& title = NameOf(content, assembly);
    m_bom.GenerateFrameHeader(title.inRows, title.frame);
    std::vector<KIVIProduct_var> components;
    for (const auto& [what, first, count] : content.rows) {
      components.push_back(PrdBillContents::Shown(assembly, first));
      TellOfMissingAssembly(components.back());
      const auto& [name, frame] = NameOf(*what, components.back());
      m_bom.AddOneLineInFrame(components.back(), KindOf(*what), count, name, frame);
    }
    // The sub-assemblies follow only after all rows of this frame. Writing them in the first loop
    // would put their frames between its rows.
    for (std::size_t row = 0; row < components.size(); ++row) {
      const PrdBillContent& below = *content.rows[row].what;
      if (KindOf(below) == kAssembly) Write(below, components[row]);
    }
  }

 private:
  struct Name {
    KIVUnicodeString inRows;  ///< The part number.
    KIVUnicodeString frame;   ///< What links lead to. No two assemblies have the same.
  };

  const Name& NameOf(const PrdBillContent& content, const KIVIProduct_var& product) {
    // The first product that is met with a content names it for all others, so rows and frame
    // agree. An empty part number marks an entry as not yet filled. The reference that is returned
    // stays valid while the map grows, as references to elements of an unordered_map do.
    Name& name = m_names[&content];
    if (!name.inRows.IsEmpty()) return name;
    name.inRows = PrdBillNameOf(product);
    // Only a product with components takes a distinct name. A part has no frame, so its part
    // number may occur again.
    name.frame = content.hasComponents ? m_distinct.Take(name.inRows, product) : name.inRows;
    return name;
  }

  KIVAsmBom& m_bom;
  std::unordered_set<const PrdBillContent*> m_framed;
  PrdDistinctNames m_distinct;
  std::unordered_map<const PrdBillContent*, Name> m_names;
};

KIVListValKIVBaseUnknown_var LeavesWithoutNumber(const KIVListValKIVBaseUnknown_var& selection) {
  KIVListValKIVBaseUnknown_var leaves;
  const KIVUnicodeString& number = PrdBomTexts::Get().number;
  // Locate gives 0 for a name that is not in the list. When neither table shows the number, the
  // walk through the whole structure is saved.
  const bool isShown = KIVAsmBom::GetProperties().Locate(number) != 0 ||
                       KIVAsmBom::GetPropertiesRecap().Locate(number) != 0;
  if (!isShown) return leaves;
  for (const KIVIProduct_var top : selection) {
    for (const KIVBaseUnknown_var& product :
         TakeList(top ? top->GetAllChildren("KIVIProduct") : nullptr)) {
      // For these products NumberOf gives a blank at once instead of searching all their
      // instances.
      if (!PrdNumberOf(product) && PrdListChildren(product).empty()) leaves.Append(product);
    }
  }
  return leaves;
}

void GenerateAssemblyRecap(KIVAsmBom& bom, const std::vector<PrdBillContent::Part>& parts) {
  KIVListValKIVISpecObject_var firsts, references;
  KIVRawCollint counts;
  for (const auto& [reference, first, count] : parts) {
    firsts.Append(first);
    references.Append(reference);
    // The counts of the bill are ints, so a larger one is capped: 3,000,000,000 becomes
    // 2,147,483,647.
    counts.Append(static_cast<int>(std::min<long long>(count, INT_MAX)));
  }
  bom.GenerateInstanceList(firsts);
  bom.GenerateRecapitulation(references, counts);
}

}  // namespace

/// Stores the last bill of a product, until the product is deleted.
class KIVAsmBomExt final : public KIVIAsmBom {
  KIV_CLASS(KIVAsmBomExt)

 public:
  int ConvertToTxt() override {
    if (!m_bom) return BomNotComputed;
    m_bom->InitTxt();
    m_bom->ConvertFromGenericToTxt();
    return BomConverted;
  }

  int ConvertToHtml() override {
    if (!m_bom) return BomNotComputed;
    m_bom->InitHtml();
    m_bom->ConvertFromGenericToHtml();
    return BomConverted;
  }

  // This only sets the form. The sheet itself is made by the next PrintBom.
  int ConvertToXls() override {
    if (!m_bom) return BomNotComputed;
    m_bom->InitXls();
    return BomConverted;
  }

  int ComputeBom(KIVListValKIVBaseUnknown_var* selection) override try {
    // Without a selection, or with an empty one, the bill is that of this product.
    const KIVListValKIVBaseUnknown_var products =
        selection && !selection->IsEmpty() ? *selection : KIVListValKIVBaseUnknown_var{GetImpl()};
    const PrdPassingParts parts(products);
    KIVListValKIVBaseUnknown_var withoutNumber = LeavesWithoutNumber(products);

    const KIVIProduct_var first(products[1]);
    // This comes before m_bom is replaced, so an earlier bill survives a selection that does not
    // begin with a product.
    if (!first) return BomNotAProduct;
    m_bom = std::make_unique<KIVAsmBom>(products.Size() == 1 ? first->GetPartNumber()
                                                             : PrdBomMessage("MultiSelection", ""));
    m_bom->SetNoNumber(withoutNumber);
    m_bom->InitMotif();

    // FrameWriter keeps addresses of these contents, so they must live as long as it does. One
    // writer serves all products of the selection, which therefore share frames too.
    PrdBillContents contents;
    FrameWriter frames(*m_bom);
    for (const KIVIProduct_var product : products) {
      if (!product) return BomNotAProduct;
      frames.Write(contents.Of(product), product);
    }
    GenerateAssemblyRecap(*m_bom, contents.PartsOf(products));
    m_bom->EndBom();
    // Makes the dialog lines right away, so GetBom and GetBomLine have a result before any
    // conversion is asked for.
    m_bom->ConvertFromGenericToMotif();
    return BomComputed;
  } catch (const PrdBillTooDeep&) {
    // The rows written so far are an incomplete bill. Without the reset they could still be
    // converted and printed.
    m_bom.reset();
    (void)PrdRefuse("ProductERR_907", {PrdDocumentOf(this)->StorageName()});
    return BomNotComputed;
  }

  KIVListValKIVUnicodeString GetBom() override {
    return m_bom ? m_bom->GetBom() : KIVListValKIVUnicodeString();
  }

  KIVListValKIVAsmBomLine GetBomLine() override {
    return m_bom ? m_bom->GetBomLine() : KIVListValKIVAsmBomLine();
  }

  void PrintBom(const KIVUnicodeString& path) override {
    if (m_bom) (void)m_bom->PrintBom(path, GetImpl());  // KIVAsmBom::GetBomError tells
  }

  HRESULT ChangeComponentState(int from, int to, const void* context) override {
    if (to == KIVComponentGone) m_bom.reset();  // the rows hold products, with this one
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  // Null until ComputeBom builds a bill, and again after one that was too deep or when the product
  // is gone. Each method tests it before use.
  std::unique_ptr<KIVAsmBom> m_bom;
};

KIV_DEFINE_CLASS(KIVAsmBomExt, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIAsmBom, KIVAsmBomExt)
