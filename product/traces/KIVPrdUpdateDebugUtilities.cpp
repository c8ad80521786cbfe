/*
 * Writes two reports about product updates to a file that the caller has opened and must close.
 * The first gives the update status of a product and then of each different reference found among
 * its children. The second lists the features that the product's update depends on, in the order
 * of the precedence graph, and ends with the product. Without a product or a file, neither writes
 * anything.
 */
#include <algorithm>
#include <unordered_set>

#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdNamePath.h"
#include "product/traces/KIVPrdTraceServices.h"
#include "product/traces/PrdDebug.h"
#include "product/update/KIVPrdUpdatePrecedenceGraph.h"
#include "product/update/KIVPrdUpdatePrereqsServices.h"

namespace {

KIVUnicodeString PrintFullName(const KIVIProduct_var& product) {
  return PrdNamePath(product, "/", KIVPrdTraceServices::ProdAsInstanceName);
}

KIVUnicodeString PrintSpecPath(const KIVISpecObject_var& feature) {
  return PrdNamePath(feature, "/", KIVPrdTraceServices::SpecAsName);
}

// Needs a product that is not null, which both call sites check. In the printed numbers, -1 means
// that the product has no KIVAsmPartUpdtCalls, as opposed to a real 0 or 1.
void DumpPrdObjUpdateStatus(const KIVIProduct_var& product, FILE* file) {
  std::fprintf(file, "%s\n", PrintFullName(product).ConvertToChar());
  std::fprintf(file, " IsUpToDate=%d\n", KIVISpecObject_var(product)->IsUpToDate());
  const auto inputs = KIVAsmPartUpdtCalls_var::Existing(product);
  std::fprintf(file, " NeedAddINAnalyse=%d\n", inputs ? !inputs->IsComplete() : -1);

  if (SUCCEEDED(product->IsReference())) {
    const int count = inputs ? inputs->Shapes().Size() : 0;
    std::fprintf(file, " Reference: NbOfObservedReps=%d", count);
    for (int i = 1; i <= count; ++i) {
      // The path is a temporary that lives until fprintf returns, so its characters may be passed
      // directly but not kept.
      std::fprintf(file, " - Rep%d= %s", i, PrintSpecPath(inputs->Shapes()[i]).ConvertToChar());
    }
  } else {
    bool follows = false;
    if (inputs) inputs->GetFollowingItsRef(follows);
    std::fprintf(file, " Instance: IsFollowingItsRef=%d - Ref=%s", inputs ? follows : -1,
                 PrintFullName(inputs ? inputs->Reference() : nullptr).ConvertToChar());
  }
  std::fputs("\n\n", file);
}

void DumpGraphEntry(int number, const KIVISpecObject_var& feature, FILE* file) {
  KIVListValKIVBaseUnknown_var ancestors;
  KIVPrdUpdatePrereqsServices::GetPrdUpdateAncestry(feature, ancestors);
  std::fprintf(file, "%d -  %s  ---> %d update ancestries\n", number,
               PrintSpecPath(feature).ConvertToChar(), ancestors.Size());
}

}  // namespace

void KIVPrdUpdateDebugUtilities::DumpPrdStructUpdateStatus(const KIVIProduct_var& product,
                                                           FILE* file, bool recursive) {
  if (!product || !file) return;
  std::fputs("========== Start DUMP structure update status ==========\n", file);
  DumpPrdObjUpdateStatus(product, file);

  KIVListValKIVBaseUnknown_var* children = nullptr;
  if (const KIVIPrdGhost_var father = product) {
    (void)(recursive ? father->ListAllChildren(0, "KIVIProduct", children)
                     : father->ListChildren(0, "KIVIProduct", children));
  }
  // Starts with the product, which has been written already. Children that share a reference add
  // it only once: three instances of one part give a single entry.
  std::unordered_set<KIVIProduct_var> dumped{product};
  for (const KIVISpecObject_var child : TakeList(children)) {
    const KIVIProduct_var reference = child->GetStartUp();
    if (reference && dumped.insert(reference).second) DumpPrdObjUpdateStatus(reference, file);
  }
  std::fputs("=========== End DUMP structure update status ===========\n", file);
}

void KIVPrdUpdateDebugUtilities::DumpPrdUpdatePrecedenceGraph(const KIVIProduct_var& product,
                                                              FILE* file) {
  if (!product || !file) return;
  std::fputs("====== Start DUMP Product Update precedence graph ======\n", file);
  KIVListValKIVBaseUnknown_var ordered;
  KIVPrdUpdatePrecedenceGraph(KIVPrdUpdatePrereqsServices::GetPrdUpdateAncestry, product)
      .SortByLevel(ordered);
  // Stops before the last position, which belongs to the product. With three ordered objects, 1
  // and 2 are printed here, each followed by a bar, and the product becomes 3.
  for (int i = 1; i < ordered.Size(); ++i) {
    DumpGraphEntry(i, ordered[i], file);
    std::fputs("         |\n", file);
  }
  // An empty order still numbers the product 1 instead of 0.
  DumpGraphEntry(std::max(1, ordered.Size()), product, file);
  std::fputs("======= End DUMP Product Update precedence graph =======\n", file);
}
