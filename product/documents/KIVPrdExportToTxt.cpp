#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVTextWidth.h"
#include "product/documents/KIVPrdExportBase.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdPassingParts.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdTextFile.h"
#include "product/model/PrdWalks.h"

namespace {

void AppendTree(const KIVIProduct_var& father, int depth, KIVListValKIVUnicodeString& lines) {
  constexpr int kStep = 6;
  const KIVUnicodeString bar = PrdResized("", kStep * depth) + "  |";
  for (const KIVIProduct_var& child : PrdListChildren(father)) {
    const KIVIProductInSession_var product(child);
    if (!product) {
      lines.Append(bar + "- Part : " + KIVISpecObject_var(child)->GetName());
    } else if (KIVPrdPrivateServices::PrdGiveFirstInstance(child)) {
      const KIVUnicodeString names = child->GetPartNumber() + " (" + PrdInstanceNameOf(child) + ")";
      lines.Append({bar, bar + "- Product : " + KIVOnOneLine(names)});
      AppendTree(child, depth + 1, lines);
    }
  }
}

}  // namespace

/// Writes the structure of a product document as an indented text.
class KIVPrdExportToTxt final : public KIVPrdExportBase {
  KIV_CLASS(KIVPrdExportToTxt)

 public:
  using KIVPrdExportBase::ExportData;

  HRESULT ExportData(KIVDocument* document, KIVUnicodeString path) override {
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    if (!root) return E_FAIL;
    const PrdPassingParts parts({root});  // loads the parts, which store their part numbers
    const KIVUnicodeString header = "txt format Save for document " + document->StorageName();
    KIVListValKIVUnicodeString lines{header, PrdResized("", header.GetLengthInChar(), '-'), "", "",
                                     "RootProduct : " + root->GetPartNumber()};
    AppendTree(root, 0, lines);
    return PrdWriteLines(path, lines);
  }
};

KIV_DEFINE_CLASS(KIVPrdExportToTxt, KIVPrdExportBase, KIVCodeExtension, "KIVProduct_txt")
KIV_TIE(KIVIExportTypeManager, KIVPrdExportToTxt)
