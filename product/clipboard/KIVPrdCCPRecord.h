#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/feature/KIVSpecCloning.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/context/PrdContextsAt.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLasting.h"
#include "product/pointing/PrdFormulas.h"

/// The state of one product when it was copied, apart from its features. It can be applied after
/// the product is deleted or its document closed.
class KIVPrdCCPRecord {
 public:
  /// `isNewReference`: for a paste as new references, which keeps no names.
  HRESULT ProvideRecordData(const KIVIProduct_var& source, bool isNewReference);

  /// Keeps the design contexts at and below a component. A paste gives them to the pasted product.
  void KeepContexts(const KIVIProduct_var& component, PrdContextsAt contexts) {
    m_component = PrdLasting(component);
    if (contexts.IsEmpty()) return;
    m_contexts = std::make_shared<PrdContextsAt>(std::move(contexts));
  }
  /// Those over the part of a component that is cut.
  void KeepFormulas(std::shared_ptr<const PrdFormulasOver> formulas) {
    m_formulas = std::move(formulas);
  }
  void MoveFormulasTo(const KIVIProduct_var& pasted) const {
    if (m_formulas) m_formulas->MoveTo(pasted);
  }
  /// Empty for a copy while nothing in the clipboard has contexts.
  const KIVIProduct_var& Component() const { return m_component.Former(); }
  /// The copied component, if it still exists. Empty when it was cut and the pasted product has
  /// taken its place.
  KIVIProduct_var OriginalBeside(const KIVIProduct_var& pasted) const {
    const KIVIProduct_var original = m_component.Present();
    return original != pasted ? original : nullptr;
  }

  /// See PrdContextsAt.
  void MoveContextsTo(const KIVIProduct_var& shown, const PrdSuccessors& successors) const {
    if (m_contexts) m_contexts->MoveTo(shown, successors);
  }

  /// The user cuts a component. Call this while the component still exists, and after its clone was
  /// put into the clipboard.
  void KeepPlace(const KIVIProduct_var& source, const KIVISpecObject_var& component,
                 const KIVISpecObject_var& clone);
  /// Call it before a pasted component is added to the target's reference. Null unless the
  /// component was cut from there, and gets its former place back.
  std::unique_ptr<const KIVSpecSuccession> PlaceFor(const KIVISpecObject_var& pasted,
                                                    const KIVIProduct_var& target) const;
  /// Whether the product was cut from the reference of this target.
  bool ComesBackBelow(const KIVIProduct_var& target) const {
    return m_place && m_father.Present() == target->GetReferenceProduct();
  }
  /// Whether the product was cut from this very target, as the assembly shows it. Then nothing
  /// changes in the design of the target, whatever place or colour the assembly gives the
  /// component.
  bool ComesBackTo(const KIVIProduct_var& target) const { return m_shownIn.Present() == target; }

  const KIVMathTransformation& Position() const { return m_position; }

  /// All but the position. E_FAIL when the target does not show the pasted product.
  HRESULT Apply(const KIVIProduct_var& source, const KIVIProduct_var& pasted,
                const KIVIProduct_var& target) const;

 private:
  /// It may be renamed before the paste, or have a rename undone.
  struct Shape {
    void FindAt(const KIVIProduct_var& product);
    /// The present name of this shape in the bag of a pasted product.
    KIVUnicodeString NameIn(const KIVIProductRep_var& bag) const;

    KIVUnicodeString name;             ///< At the copy; empty for none.
    KIVIPrdRepresentation_var ofPart;  ///< The representation itself. It tells its present name.
  };

  /// The features bring the positions of the components along; the connections must follow them.
  void SoftProdCCP(const KIVIProduct_var& shown, const KIVIProduct_var& target) const;
  void ActivateShape(const KIVIProduct_var& source, const KIVIProduct_var& shown) const;

  KIVMathTransformation m_position;
  bool m_isActive = true;
  bool m_isShapeActive = true;
  Shape m_activeShape;
  /// What the source has stored for the next open.
  std::optional<Shape> m_chosenShape;
  /// Whether m_activeShape was chosen for this session only, or by a scene.
  bool m_isForSession = false;
  std::vector<Shape> m_otherShapes;  ///< Further shapes that were active besides m_activeShape.
  bool m_isHiddenByChoice = false;   ///< Activated, but with none of them.
  /// Empty when it is the part number with a number, or is not to be kept.
  KIVUnicodeString m_instanceName;
  std::shared_ptr<PrdContextsAt> m_contexts;  ///< Few records have any.
  std::shared_ptr<const PrdFormulasOver> m_formulas;
  PrdLasting<KIVIProduct> m_component;
  PrdLasting<KIVIProduct> m_father;  ///< Of what was cut.
  PrdLasting<KIVIProduct>
      m_shownIn;  ///< The father of the selected product, when that product was a copy.
  std::shared_ptr<const KIVSpecSuccession> m_place;
};
