/*
 * Extends ASMPRODUCT features with KIVIDescendants, so that parameters and relations can be edited
 * and listed through a product. The methods that work on single children read and write one
 * attribute list of the product, ASMPRODUCT_AttrForLiterals, with positions that count from 1. The
 * two listings begin with that same list and then add what they collect from components and
 * connectors, or from the active shape. The extension has no data of its own: Values reaches the
 * attributes of the product, and FeaturesOf turns the lists that come back into feature handles
 * and deletes them.
 */
#include "platform/feature/KIVIDescendants.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/system/KIVError.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdStartUpNames.h"

namespace {

using Features = KIVListValKIVISpecObject_var;
using Listing = void (KIVIDescendants::*)(const char*, Features&);

/// The features in the list, which may be null and is deleted.
Features FeaturesOf(KIVListValKIVBaseUnknown_var* list) {
  Features features;
  // TakeList takes over the list, so a caller must not use or delete the pointer afterwards.
  for (const KIVBaseUnknown_var& object : TakeList(list)) features.Append(object);
  return features;
}

/// For each geometric connection, appends its first connector and what `listing` gives for that
/// connector.
void AppendConnectors(const KIVIProduct_var& reference, Listing listing, const char* interfaceName,
                      Features& found) {
  // Connections are kept in the geometry discipline of the reference, so a product without that
  // discipline has no connectors to add.
  const KIVISpecAttrAccess_var geometry = reference->GetDiscipline(ASMGEOMETRY, 0);
  if (!geometry) return;
  for (const KIVISpecAttrAccess_var connection :
       FeaturesOf(geometry->ListValues(kPrdKeys.ASMDISCIPLINE_hasConnections, "KIVISpecObject"))) {
    const KIVISpecObject_var connector =
        connection->GetSpecObject(kPrdKeys.CONNECTION_ShapeConnector, 1);
    // A connection whose connector is not set is left out, and the loop goes on with the next.
    if (!connector) continue;
    // The connector itself has to answer the interface to be listed, but its descendants are asked
    // in either case. `listing` is a pointer to a member, which lets this function serve both the
    // direct and the deep listing.
    if (connector->Answers(interfaceName)) found.Append(connector);
    if (const KIVIDescendants_var below{connector}) (below.Get()->*listing)(interfaceName, found);
  }
}

}  // namespace

/// The parameters and relations of a product. Positions, insertion and removal concern only those
/// that the product owns. The two listings also contain those of its components, its connectors and
/// its shown shape.
class KIVProdDescendants final : public KIVIDescendants {
  KIV_CLASS(KIVProdDescendants)

 public:
  // The three reserved methods raise an error instead of silently doing nothing.
  void Reserved0() override { Refuse(); }
  void Reserved1() override { Refuse(); }
  void Reserved2() override { Refuse(); }

  void RemoveChild(const KIVISpecObject_var& child) override {
    // An empty handle is ignored, and the result is dropped because the interface returns nothing.
    if (child) (void)Values()->RemoveSpecObject(kPrdKeys.ASMPRODUCT_AttrForLiterals, child);
  }

  int GetChildPosition(const KIVISpecObject_var& child) override {
    // For an empty handle the answer is 0, which is not a valid position.
    return child ? Values()->GetPosition(kPrdKeys.ASMPRODUCT_AttrForLiterals, child) : 0;
  }

  void InsertChild(const KIVISpecObject_var& child, int position) override {
    if (!child) return;
    // A position outside the present children means the end. With 3 children, position 2 inserts
    // before the present second one, while 0 and 4 both append.
    KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_AttrForLiterals;
    (void)(position >= 1 && position <= GetChildrenCount()
               ? Values()->InsertSpecObject(key, child, position)
               : Values()->AppendSpecObject(key, child));
  }

  KIVISpecObject_var GetChildAtPosition(int position) override {
    return Values()->GetSpecObject(kPrdKeys.ASMPRODUCT_AttrForLiterals, position);
  }

  int GetChildrenCount() override {
    return Values()->GetListSize(kPrdKeys.ASMPRODUCT_AttrForLiterals);
  }

  void GetDirectChildren(const char* interfaceName, Features& children) override {
    const KIVIProduct_var product(this);
    const KIVIProduct_var reference = product->GetReferenceProduct();
    // Without its reference, a product lists nothing, not even its own parameters.
    if (!reference) return;
    children.Append(Literals(interfaceName));
    children.Append(FeaturesOf(product->GetChildren(interfaceName)));
    AppendConnectors(reference, &KIVIDescendants::GetDirectChildren, interfaceName, children);
    // Works on the whole list, so it also removes duplicates among the entries that the caller
    // passed in.
    children.RemoveDuplicates();
  }

  void GetAllChildren(const char* interfaceName, Features& children) override {
    const KIVIProductInSession_var product(this);
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (!reference) return;
    children.Append(Literals(interfaceName));
    // Literals that have descendants of their own are asked for them too, after all literals have
    // been tested for the interface.
    for (const KIVIDescendants_var literal : Literals("KIVIDescendants")) {
      literal->GetAllChildren(interfaceName, children);
    }

    // A list for this publisher alone, since a publisher may empty the list that it gets.
    Features below;
    // A product with an active shape that publishes parameters ends here, with neither its
    // components nor its connectors walked. The entries already in `children` are safe from the
    // publisher because it fills `below`.
    if (const KIVIParmPublisher_var shape = product->GetActiveShapeRep()) {
      shape->GetAllChildren(interfaceName, below);
      return children.Append(below);
    }
    // Goes down the structure by recursion, since a component that is a product comes back to this
    // method.
    for (const KIVIDescendants_var component :
         FeaturesOf(product->GetChildren("KIVIDescendants"))) {
      component->GetAllChildren(interfaceName, below);
    }
    // Several components can give the same feature, for instance two instances of one reference.
    // Duplicates are removed before the features join the caller's list.
    below.RemoveDuplicates();
    children.Append(below);
    AppendConnectors(reference, &KIVIDescendants::GetAllChildren, interfaceName, children);
  }

 private:
  static void Refuse() { KIVInputError("ProductERR_940", "KIVProductError").raise(); }

  // The conversion from `this` asks the extended product for its attribute interface.
  KIVISpecAttrAccess_var Values() { return this; }

  Features Literals(const char* interfaceName) {
    // The interface name filters the list, so a caller gets just the parameters that answer it.
    return FeaturesOf(Values()->ListValues(kPrdKeys.ASMPRODUCT_AttrForLiterals, interfaceName));
  }
};

KIV_DEFINE_CLASS(KIVProdDescendants, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIDescendants, KIVProdDescendants)
