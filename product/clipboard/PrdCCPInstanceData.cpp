/*
 * Derives a pasted component's name from the dotted prefix of its source's name, and its position
 * from the place where a target should show it. Naming compares the prefixes of both names and
 * asks the name server of the father's reference for a new name only when they differ. It gives up
 * silently on missing input, whereas placing reports failure through its HRESULT.
 */
#include "product/clipboard/PrdCCPInstanceData.h"

#include "platform/math/KIVMathTransformation.h"
#include "platform/system/KIVAssert.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVINameServer.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/naming/PrdFormerNames.h"

KIVUnicodeString PrdNamePrefix(const KIVUnicodeString& name) {
  const std::size_t dot = name.View().rfind(u'.');
  return dot == std::u16string_view::npos ? "" : name.SubString(0, static_cast<int>(dot) + 1);
}

void PrdNameAfter(const KIVUnicodeString& sourceName, const KIVIProduct_var& pasted,
                  const KIVIProduct_var& father, bool allowsPlainName) {
  const KIVICollectionAlias_var names(father ? father->GetReferenceProduct() : nullptr);
  const KIVIPrdProperties_var properties(pasted);
  KIVINameServer_var server;
  if (sourceName.IsEmpty() || !properties || !names) return;
  if (FAILED(names->GetNameServer(server.Out()))) return;

  KIVUnicodeString prefix = PrdNamePrefix(sourceName), name;
  // Must be taken before prefix is changed below. "Bracket.7" leaves "7"; "Left bolt" has no dot,
  // so its prefix is empty and the tail is the whole name.
  const std::u16string_view tail = sourceName.View().substr(prefix.GetLengthInChar());
  (void)properties->GetInstanceName(name);
  const KIVUnicodeString present = PrdNamePrefix(name);
  if (prefix.IsEmpty()) {
    if (allowsPlainName && present.IsEmpty()) return;
    prefix = sourceName + ".";
  }
  if (present == prefix) return;

  // An empty tail counts as numbered too. "Bracket.7" asks for a name from "Bracket.", while
  // "Bracket.left" asks from "Bracket.left.", so the word after the dot is kept.
  const bool isNumbered = tail.find_first_not_of(u"0123456789") == std::u16string_view::npos;
  if (FAILED(server->CreateName(isNumbered ? prefix : sourceName + ".", name))) return;
  // The product has had a provisional name since it was added. No path can know that name, so it is
  // not kept among the former ones.
  PrdNoteNewName(names, PrdNamed::Component, pasted, "", PrdInstanceNameOf(pasted));
  KIVPrdPrivateServices::ReleaseError(properties->SetInstanceName(name));
}

HRESULT PrdPlaceAt(const KIVMathTransformation& position, const KIVIProduct_var& pasted,
                   const KIVIProduct_var& target) {
  KIVIProduct_var moved;
  HRESULT result = KIVPrdModelServices::GetRightMovableProduct(pasted, moved.Out());
  // A product of another document is left where it is, and the caller still gets the success code.
  if (FAILED(result) || PrdDocumentOf(moved) != PrdDocumentOf(pasted)) return result;

  const KIVIMovable_var vMouvableTarget(target), vMouvablePasted(pasted);
  KIV_ASSERT(!!vMouvableTarget);
  KIV_ASSERT(!!vMouvablePasted);
  KIVMathTransformation ofTarget, inverse;
  result = vMouvableTarget->GetAbsPosition(ofTarget);
  if (SUCCEEDED(result)) result = ofTarget.Inverse(inverse);
  // With plain shifts, a target at x = 100 and a wanted position of x = 130 give the component x =
  // 30.
  return FAILED(result) ? result : vMouvablePasted->SetAbsPosition(inverse * position);
}
