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

/// What one product was like when it was copied, beyond its features. The product may be removed or
/// unloaded by the time that this is applied.
class KIVPrdCCPRecord {
 public:
  /// `isNewReference`: for a paste as new references, which keeps no names.
  HRESULT ProvideRecordData(const KIVIProduct_var& source, bool isNewReference);

  /// Those of the component behind the product. A paste gives them to what comes.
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
  /// The component, if it is still there. What comes back in its place is found like that.
  KIVIProduct_var OriginalBeside(const KIVIProduct_var& pasted) const {
    const KIVIProduct_var original = m_component.Present();
    return original != pasted ? original : nullptr;
  }

  /// See PrdContextsAt.
  void MoveContextsTo(const KIVIProduct_var& shown, const PrdSuccessors& successors) const {
    if (m_contexts) m_contexts->MoveTo(shown, successors);
  }

  /// The component behind a product that is cut, before it goes and once its clone lies in the
  /// clipboard.
  void KeepPlace(const KIVIProduct_var& source, const KIVISpecObject_var& component,
                 const KIVISpecObject_var& clone);
  /// For a pasted component that is about to be listed below the target's reference. Null unless it
  /// comes back to the place that it was cut from.
  std::unique_ptr<const KIVSpecSuccession> PlaceFor(const KIVISpecObject_var& pasted,
                                                    const KIVIProduct_var& target) const;
  /// It was cut from the father that the target shows.
  bool ComesBackBelow(const KIVIProduct_var& target) const {
    return m_place && m_father.Present() == target->GetReferenceProduct();
  }
  /// It was cut from this very target, as some assembly above shows that. So nothing changes in
  /// the design, whatever the assembly says about the component.
  bool ComesBackTo(const KIVIProduct_var& target) const { return m_shownIn.Present() == target; }

  const KIVMathTransformation& Position() const { return m_position; }

  /// All but the position. E_FAIL when the target does not show the pasted product.
  HRESULT Apply(const KIVIProduct_var& source, const KIVIProduct_var& pasted,
                const KIVIProduct_var& target) const;

 private:
  /// It may be renamed before the paste, or have a rename undone.
  struct Shape {
    void FindAt(const KIVIProduct_var& product);
    /// What the bag of a pasted product calls it.
    KIVUnicodeString NameIn(const KIVIProductRep_var& bag) const;

    KIVUnicodeString name;             ///< At the copy; empty for none.
    KIVIPrdRepresentation_var ofPart;  ///< Tells its present name, also when the product is gone.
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
  /// Whether somebody wants m_activeShape for this session, or a scene has it.
  bool m_isForSession = false;
  std::vector<Shape> m_otherShapes;  ///< Those that it showed beside m_activeShape.
  bool m_isHiddenByChoice = false;   ///< Activated, but with none of them.
  /// Empty when it is the part number with a number, or is not to be kept.
  KIVUnicodeString m_instanceName;
  std::shared_ptr<PrdContextsAt> m_contexts;  ///< Few records have any.
  std::shared_ptr<const PrdFormulasOver> m_formulas;
  PrdLasting<KIVIProduct> m_component;
  PrdLasting<KIVIProduct> m_father;  ///< Of what was cut.
  PrdLasting<KIVIProduct>
      m_shownIn;  ///< The father of what was selected, when that was a copy of it.
  std::shared_ptr<const KIVSpecSuccession> m_place;
};
