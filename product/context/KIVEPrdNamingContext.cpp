/*
 * Resolves two reserved names in stored links to representation objects of the product and leaves
 * every other name to the base class.
 */
#include "platform/document/KIVEOsmNamingContext.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdBags.h"

/// Lets a stored link name the main bag of a product, or its default representation.
class KIVEPrdNamingContext final : public KIVEOsmNamingContext {
  KIV_CLASS(KIVEPrdNamingContext)

 public:
  KIVBaseUnknown_var GetObject_B(const _SEQUENCE_octet& name, const KIVBindParameters& parameters,
                                 const char* interfaceName) override {
    const KIVUnicodeString text = SequenceToUnicode(name);
    if (text != "8QWZ" && text != "Default") {
      return KIVEOsmNamingContext::GetObject_B(name, parameters, interfaceName);
    }
    const KIVIProductRep_var bag = PrdMainBagOf(this);
    KIVBaseUnknown_var object = bag;
    // The other reserved name gives the bag itself. Without a default representation the result is
    // empty, not the bag.
    if (bag && text == "Default") {
      KIVIPrdRepresentation_var representation;
      object = SUCCEEDED(bag->GetDefaultRep(representation)) ? representation : nullptr;
    }
    // An object that lacks the requested interface counts as not found, so callers get either a
    // usable object or null.
    return object && object->Answers(interfaceName) ? object : nullptr;
  }
};

KIV_DEFINE_CLASS(KIVEPrdNamingContext, KIVEOsmNamingContext, KIVCodeExtension, "ASMPRODUCT")
KIV_BOA(KIVINamingContext, KIVEPrdNamingContext)
