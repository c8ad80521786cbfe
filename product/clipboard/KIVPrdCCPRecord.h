#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/feature/KIVSpecCloning.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/context/PrdContextsElsewhere.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLasting.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdFormulas.h"

/// The state of one product when it was copied, apart from its features. It can be applied after
/// the product is deleted or its document closed.
class KIVPrdCCPRecord {
 public:
  /// Fills the record from the copied product. With `isNewReference`, the record is for a paste as
  /// new references, which keeps no names.
  HRESULT ProvideRecordData(const KIVIProduct_var& source, bool isNewReference);

  /// Keeps the design contexts at and below a component. A paste gives them to the pasted product.
  void KeepContexts(const KIVIProduct_var& component, PrdContextsElsewhere contexts) {
    m_component = PrdLasting(component);
    if (contexts.IsEmpty()) return;
    m_contexts = std::make_shared<PrdContextsElsewhere>(std::move(contexts));
  }
  /// Keeps the formulas that use the part of a component. Call it when the component is cut, and
  /// its part stays: when the paste makes a new part, the formulas will use that.
  void KeepFormulas(std::shared_ptr<const PrdFormulasOver> formulas) {
    m_formulas = std::move(formulas);
  }
  /// Null when none are kept. Components of the same part share them.
  const PrdFormulasOver* Formulas() const { return m_formulas.get(); }
  /// The copied component. Only kept for a cut, or when something in the clipboard was designed in
  /// a context; otherwise empty.
  const KIVIProduct_var& Component() const { return m_component.Former(); }
  /// The copied component, if it still exists. Empty when it was cut and the pasted product has
  /// taken its place.
  KIVIProduct_var OriginalBeside(const KIVIProduct_var& pasted) const {
    const KIVIProduct_var original = m_component.Present();
    return original != pasted ? original : nullptr;
  }

  /// Moves the kept design contexts to the pasted product, as PrdContextsElsewhere describes.
  void MoveContextsTo(const KIVIProduct_var& shown, const PrdSuccessors& successors) const {
    if (m_contexts) m_contexts->PasteElsewhere(shown, successors);
  }

  /// Remembers the place from which a component is cut. Call it while the component still exists,
  /// and after its clone was put into the clipboard.
  void KeepPlace(const KIVIProduct_var& source, const KIVISpecObject_var& component,
                 const KIVISpecObject_var& clone);
  /// Call it before a pasted component is added to the target's reference. When the component was
  /// cut from that reference, returns the object that gives it its former place back; otherwise
  /// null.
  std::unique_ptr<const KIVSpecSuccession> PlaceFor(const KIVISpecObject_var& pasted,
                                                    const KIVIProduct_var& target) const;
  /// Whether the product was cut from the reference of this target.
  bool ComesBackBelow(const KIVIProduct_var& target) const {
    return m_place && m_father.Present() == target->GetReferenceProduct();
  }
  /// Whether the product was cut from the document in which the components of the target lie.
  bool StaysInDocument(const KIVIProduct_var& target) const {
    const KIVIProduct_var father = m_father.Present();
    return father && PrdDocumentOf(father) == PrdDocumentOf(target->GetReferenceProduct());
  }
  /// Whether the product was cut from this very target, as an assembly above shows it. A paste then
  /// gives the component in the target's reference its own place and colour back, and not those
  /// that the assembly shows.
  bool ComesBackTo(const KIVIProduct_var& target) const { return m_shownIn.Present() == target; }

  const KIVMathTransformation& Position() const { return m_position; }

  /// Gives the pasted product all that the record holds, such as its name, activation and shape,
  /// but not the position. E_FAIL when the target does not show the pasted product.
  HRESULT Apply(const KIVIProduct_var& source, const KIVIProduct_var& pasted,
                const KIVIProduct_var& target) const;

 private:
  /// A representation of the copied product. It can be renamed before the paste, or a rename can be
  /// undone.
  struct Shape {
    void FindAt(const KIVIProduct_var& product);
    /// The present name of this shape in the bag of a pasted product.
    KIVUnicodeString NameIn(const KIVIProductRep_var& bag) const;

    KIVUnicodeString name;             ///< At the copy; empty for none.
    KIVIPrdRepresentation_var ofPart;  ///< The representation itself. It tells its present name.
  };

  /// Makes the connections of a rigid product join the same connectors as those of its reference.
  /// With "PS_CCP_FlexibleInRootCtx" set, a flexible product from another document becomes rigid.
  void SoftProdCCP(const KIVIProduct_var& shown, const KIVIProduct_var& target) const;
  void ActivateShape(const KIVIProduct_var& source, const KIVIProduct_var& shown) const;

  KIVMathTransformation m_position;
  bool m_isActive = true;
  bool m_isShapeActive = true;
  Shape m_activeShape;
  /// The representation that the source has stored for the next open.
  std::optional<Shape> m_chosenShape;
  /// Whether m_activeShape was chosen for this session only, or by a scene.
  bool m_isForSession = false;
  std::vector<Shape> m_otherShapes;  ///< Further shapes that were active besides m_activeShape.
  bool m_isHiddenByChoice = false;   ///< Active, but the user has hidden all representations.
  /// The instance name for the pasted product. Empty when it is just the part number with a number
  /// behind it, or must not be kept.
  KIVUnicodeString m_instanceName;
  std::shared_ptr<PrdContextsElsewhere> m_contexts;  ///< Few records have any.
  std::shared_ptr<const PrdFormulasOver> m_formulas;
  PrdLasting<KIVIProduct> m_component;
  PrdLasting<KIVIProduct> m_father;  ///< The father from which the component was cut.
  PrdLasting<KIVIProduct>
      m_shownIn;  ///< The father of the selected product, when that product was a copy.
  std::shared_ptr<const KIVSpecSuccession> m_place;
};
