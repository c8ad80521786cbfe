#include <climits>
#include <unordered_set>

#include "product/bom/KIVAsmBom.h"
#include "product/bom/PrdBomSettings.h"
#include "product/bom/PrdBomValues.h"
#include "product/bom/PrdPartCounter.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/model/PrdErrors.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

enum ComponentKind { kAllExcluded = -1, kPart = 0, kAssembly = 1 };

/// One whose flag cannot be read is listed, though the recapitulation does not count it.
bool IsListed(const KIVIProduct_var& component) { return PrdBomFlagOf(component).value_or(true); }

ComponentKind KindOf(const KIVIProduct_var& component) {
  const std::vector<KIVIProduct_var> below = PrdListChildren(component);
  if (below.empty()) return kPart;
  return std::any_of(below.begin(), below.end(), IsListed) ? kAssembly : kAllExcluded;
}

/// The instances of one reference in a frame; the first stands for all.
struct Entry {
  KIVIProduct_var first, reference;
  int quantity = 0;
  ComponentKind kind = kPart;
};

std::vector<Entry> EntriesOf(const KIVIProduct_var& assembly) {
  std::vector<Entry> entries;
  std::unordered_map<KIVIProduct_var, std::size_t> placeOf;
  for (const KIVIProduct_var& component : PrdListChildren(assembly)) {
    if (!IsListed(component)) continue;
    const KIVIProduct_var reference = component->GetReferenceProduct();
    const std::size_t place =
        reference ? placeOf.try_emplace(reference, entries.size()).first->second : entries.size();
    if (place == entries.size()) entries.push_back({component, reference, 0, KindOf(component)});
    ++entries[place].quantity;
  }
  return entries;
}

/// Writes the frame of an assembly, then those of its sub-assemblies: one for each reference.
class FrameWriter {
 public:
  explicit FrameWriter(KIVAsmBom& bom) : m_bom(bom) {}

  void Write(const KIVIProduct_var& assembly) {
    const KIVIProduct_var reference = assembly->GetReferenceProduct();
    if (reference && !m_framed.insert(reference).second) return;
    PrdLoadStructureOf(assembly);

    m_bom.GenerateFrameHeader(assembly->GetPartNumber());
    const std::vector<Entry> entries = EntriesOf(assembly);
    for (const Entry& entry : entries) {
      if (entry.reference &&
          AreModelDocumentsRetrievable(entry.reference, PrdDocumentOf(entry.reference))) {
        m_bom.AddOneLineInFrame(entry.first, entry.kind, entry.quantity);
      }
    }
    for (const Entry& entry : entries) {
      if (entry.kind != kAssembly) continue;
      entry.reference ? Write(entry.first) : ReportLeftOut(entry.first);
    }
  }

 private:
  static void ReportLeftOut(const KIVIProduct_var& assembly) {
    const KIVUnicodeString name = PrdInstanceNameOf(assembly);
    PrdReportError(nullptr, KIVErrorTypeWarning, "ProductERR_933", {name});
  }

  KIVAsmBom& m_bom;
  std::unordered_set<KIVIProduct_var> m_framed;
};

KIVListValKIVBaseUnknown_var LeavesWithoutNumber(const KIVListValKIVBaseUnknown_var& selection) {
  KIVListValKIVBaseUnknown_var leaves;
  if (!KIVAsmBom::GetProperties().Locate(PrdBomTexts::Get().number)) return leaves;
  for (const KIVIProduct_var top : selection) {
    PrdLoadStructureOf(top);
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> all(top ? top->GetAllChildren("KIVIProduct")
                                                                : nullptr);
    if (!all) continue;
    for (const KIVBaseUnknown_var& product : *all) {
      PrdLoadStructureOf(product);
      if (!PrdNumberOf(product) && PrdListChildren(product).empty()) leaves.Append(product);
    }
  }
  return leaves;
}

void GenerateAssemblyRecap(KIVAsmBom& bom, const KIVListValKIVBaseUnknown_var& selection) {
  PrdPartCounter counter;
  for (const KIVBaseUnknown_var& product : selection) counter.Add(product);

  KIVListValKIVISpecObject_var firsts, references;
  KIVRawCollint counts;
  for (const PrdPartCounter::Part& part : counter.Parts()) {
    firsts.Append(part.first);
    references.Append(part.reference);
    counts.Append(static_cast<int>(std::min<long long>(part.count, INT_MAX)));
  }
  bom.GenerateInstanceList(firsts);
  bom.GenerateRecapitulation(references, counts);
}

}  // namespace

/// Keeps the bill that was computed last on its product.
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

  int ConvertToXls() override {
    if (!m_bom) return BomNotComputed;
    m_bom->InitXls();
    return BomConverted;
  }

  int ComputeBom(KIVListValKIVBaseUnknown_var* selection) override {
    const KIVListValKIVBaseUnknown_var products =
        selection && !selection->IsEmpty() ? *selection : KIVListValKIVBaseUnknown_var{GetImpl()};
    KIVListValKIVBaseUnknown_var withoutNumber = LeavesWithoutNumber(products);

    const KIVIProduct_var first(products[1]);
    if (!first) return BomNotAProduct;
    PrdLoadStructureOf(first);
    m_bom = std::make_unique<KIVAsmBom>(products.Size() == 1 ? first->GetPartNumber()
                                                             : PrdBomMessage("MultiSelection", ""));
    m_bom->SetNoNumber(withoutNumber);
    m_bom->InitMotif();

    FrameWriter frames(*m_bom);
    for (const KIVIProduct_var product : products) {
      if (!product) return BomNotAProduct;
      PrdLoadStructureOf(product);
      frames.Write(product);
    }
    GenerateAssemblyRecap(*m_bom, products);
    m_bom->EndBom();
    m_bom->ConvertFromGenericToMotif();
    return BomComputed;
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
    if (to == KIVComponentGone) m_bom.reset();  // its rows hold products, this one among them
    return KIVBaseUnknown::ChangeComponentState(from, to, context);
  }

 private:
  std::unique_ptr<KIVAsmBom> m_bom;
};

KIV_DEFINE_CLASS(KIVAsmBomExt, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT")
KIV_TIE(KIVIAsmBom, KIVAsmBomExt)
