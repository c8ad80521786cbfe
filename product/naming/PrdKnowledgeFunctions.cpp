/*
 * Gives formulas two functions on products. Each evaluator takes its arguments by position, with
 * the product first, lets a helper do the work and writes the helper's bool into the result as 0
 * or 1. A missing or unsuitable argument therefore gives 0 and no error.
 */
#include "product/naming/PrdKnowledgeFunctions.h"

#include "platform/knowledge/KIVICkeParm.h"
#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/PrdPresence.h"

namespace {

using Arguments = KIVListValKIVBaseUnknown_var;

// Positions count from 1. With three arguments, position 4 gives an empty handle, which the
// callers test for.
KIVICkeParm_var ArgumentAt(const Arguments& arguments, int position) {
  return position <= arguments.Size() ? arguments[position] : nullptr;
}

KIVIProduct_var ProductOf(const Arguments& arguments) {
  const KIVICkeParm_var first = ArgumentAt(arguments, 1);
  return first ? first->AsObject() : nullptr;
}

bool GetLocation(const Arguments& arguments) {
  const KIVIMovable_var product = ProductOf(arguments);
  const KIVICkeParm_var x = ArgumentAt(arguments, 2), y = ArgumentAt(arguments, 3),
                        z = ArgumentAt(arguments, 4);
  KIVMathTransformation position;
  // Everything is checked before the first write, so a failure here leaves all three parameters
  // untouched.
  if (!product || !x || !y || !z || FAILED(product->GetAbsPosition(position))) return false;

  KIVMathVector origin;
  position.GetVector(origin);
  return SUCCEEDED(x->Valuate(origin.GetX())) && SUCCEEDED(y->Valuate(origin.GetY())) &&
         SUCCEEDED(z->Valuate(origin.GetZ()));
}

bool HasARepresentation(const Arguments& arguments) {
  const KIVIProductInSession_var product = ProductOf(arguments);
  const KIVICkeParm_var name = ArgumentAt(arguments, 2);
  if (!product || !name) return false;
  (void)PrdLoadedReferenceOf(product);
  // The reference is loaded just before, because the answer depends on the loaded product.
  return SUCCEEDED(product->IsAssociatedToShape(name->AsString()));
}

}  // namespace

void EvaluateGetLocation(const Arguments& arguments, KIVICkeParm* result, KIVBaseUnknown*) {
  (void)result->Valuate(int(GetLocation(arguments)));
}

void EvaluateHasARepresentation(const Arguments& arguments, KIVICkeParm* result, KIVBaseUnknown*) {
  (void)result->Valuate(int(HasARepresentation(arguments)));
}
