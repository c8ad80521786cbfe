// Numbers the components of an assembly. A container of its document has one "NUMBERING" feature
// for each numbered reference, and one without a reference, which stores the last label that was
// given.

#include <unordered_set>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVInit.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/system/LifeCycleObject.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdTextFile.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdNumberingLabels.h"

namespace {

const KIVUnicodeString kContainer = "KIVProdNumberingCont";
const KIVUnicodeString kNumber = "_Number";
const KIVUnicodeString kProduct = "_RefProduct";

KIVOsmSUHandler NumberingType() { return {"NUMBERING", "", "Numbering.feat"}; }

KIVISpecObject_var ValueOf(const KIVISpecAttrAccess_var& numbering, const KIVUnicodeString& name) {
  return numbering ? numbering->GetSpecObject(numbering->GetAttrKey(name)) : nullptr;
}

/// The "NUMBERING" feature of a reference. It is found from the reference, so the cost does not
/// grow with the number of products.
KIVISpecObject_var NumberingOf(const KIVISpecAttrAccess_var& reference,
                               const KIVIContainer_var& container) {
  const KIVISpecAttrAccess_var type = container ? NumberingType().RetrieveSU() : nullptr;
  if (!reference || !type) return nullptr;
  for (const KIVISpecObject_var numbering :
       TakeList(reference->ListPointingObjects("KIVISpecObject", type->GetAttrKey(kProduct)))) {
    if (numbering->GetFeatContainer() == container) return numbering;
  }
  return nullptr;
}

/// Lists an assembly, then its parts, then does the same for each of its sub-assemblies.
void CollectProducts(const KIVIProduct_var& assembly,
                     const std::vector<KIVIProduct_var>& components,
                     std::vector<KIVIProduct_var>& all) {
  all.push_back(assembly);
  std::vector<std::pair<KIVIProduct_var, std::vector<KIVIProduct_var>>> below;
  for (const KIVIProduct_var& component : components) {
    std::vector<KIVIProduct_var> children = PrdListChildren(component);
    if (children.empty()) {
      all.push_back(component);
    } else {
      below.emplace_back(component, std::move(children));
    }
  }
  for (const auto& [component, children] : below) CollectProducts(component, children, all);
}

struct Structure {
  /// All references of the structure, each once. Those that the bill of materials leaves out come
  /// last.
  KIVListValKIVIProduct_var references;
  /// All these references, and those of inactive components.
  std::unordered_set<KIVIProduct_var> present;
  /// False when the reference of a component is lost.
  bool isComplete = true;
  /// The instance names of the active components without a reference, as a message shows them.
  KIVUnicodeString lost;
};

Structure StructureOf(const KIVIProduct_var& root) {
  std::vector<KIVIProduct_var> all;
  if (const auto components = PrdListChildren(root); !components.empty()) {
    CollectProducts(root, components, all);
  }

  KIVListValKIVIProduct_var references, leftOut;
  KIVUnicodeString lost;
  for (const KIVIProduct_var& occurrence : all) {
    const KIVIProduct_var reference = occurrence->GetReferenceProduct();
    unsigned char counts = 1;
    (void)KIVIPrdProperties_var(occurrence)->GetActivateBOM(counts);
    if (reference) {
      (counts ? references : leftOut).Append(reference);
    } else {
      lost = lost + (lost.IsEmpty() ? "" : ", ") + PrdInstanceNameOf(occurrence);
    }
  }
  references.Append(leftOut);
  references.RemoveDuplicates();
  bool isComplete = true;
  std::unordered_set<KIVIProduct_var> present{root};
  for (std::vector<KIVIProduct_var> waiting{root}; !waiting.empty();) {
    const auto components = PrdAllComponentsOf(waiting.back());
    waiting.pop_back();
    for (const KIVIProduct_var component : components) {
      const KIVIProduct_var reference = component->GetReferenceProduct();
      isComplete &= reference != nullptr;
      if (reference && present.insert(reference).second) waiting.push_back(reference);
    }
  }
  return {std::move(references), std::move(present), isComplete, std::move(lost)};
}

class Numberer {
 public:
  Numberer(const KIVIContainer_var& container, bool useIntegers)
      : m_container(container), m_useIntegers(useIntegers) {}

  /// Numbers the components. When all of them would get new numbers, refuses while a component that
  /// has a number is not loaded.
  HRESULT Run(const Structure& structure, bool keepExisting) {
    KIVListValKIVISpecObject_var numberings = ListNumberings();
    const bool modeStays = !m_counter || (IsInIntegerMode(m_counter) != 0) == m_useIntegers;
    const bool keeps = keepExisting && modeStays;
    if (!keeps && !structure.lost.IsEmpty()) {
      return PrdRefuse("ProductERR_806", {structure.lost});
    }
    // While components are out of reach, nobody can tell which numbers are theirs.
    if (!keeps) {
      const auto& used = structure.references;
      DropUnused(numberings, std::unordered_set<KIVIProduct_var>(used.begin(), used.end()),
                 /*keepsLost=*/false);
      numberings.RemoveAll();
    } else if (structure.isComplete) {
      DropUnused(numberings, structure.present, /*keepsLost=*/true);
    }
    for (const KIVISpecObject_var& numbering : numberings) {
      if (const KIVICkeParm_var number = ValueOf(numbering, kNumber)) {
        m_kept.insert(number->AsString());
      }
    }
    if (!m_counter) {
      m_counter = AddNumber(CreateNumberingObject(nullptr), Highest(numberings));
    } else if (!keeps) {
      (void)m_counter->Valuate(Highest({}));
    }

    for (const KIVIProduct_var& reference : structure.references) {
      if (FAILED(reference->IsAssociatedToShape("Any"))) continue;
      const KIVISpecObject_var numbering = NumberingOf(reference, m_container);
      const KIVICkeParm_var number = ValueOf(numbering, kNumber);
      if (!number) {
        AddNumber(numbering ? numbering : CreateNumberingObject(reference), NextLabel());
      } else if (!keeps) {
        number->PrepareValuation();
        (void)number->Valuate(NextLabel());
      }
    }
    return S_OK;
  }

 private:
  /// Finds the feature that stores the last label that was given (m_counter). Answers the other
  /// "NUMBERING" features, which hold the labels of the references.
  KIVListValKIVISpecObject_var ListNumberings() {
    KIVListValKIVISpecObject_var numberings;
    for (const KIVISpecObject_var member : m_container->ListMembersHere("KIVISpecObject")) {
      if (member->GetType() != "NUMBERING") continue;
      const KIVISpecAttrAccess_var values(member);
      if (!m_counter && !values->HasValue(values->GetAttrKey(kProduct))) {
        m_counter = ValueOf(values, kNumber);
      } else {
        numberings.Append(member);
      }
    }
    return numberings;
  }

  /// Removes the numbers of references that have left the structure. With `keepsLost`, leaves those
  /// whose reference is in a missing file, which may come back.
  static void DropUnused(KIVListValKIVISpecObject_var& numberings,
                         const std::unordered_set<KIVIProduct_var>& used, bool keepsLost) {
    for (const KIVISpecObject_var& numbering : std::exchange(numberings, {})) {
      const KIVISpecAttrAccess_var values(numbering);
      const KIVISpecAttrKey_var product = values->GetAttrKey(kProduct);
      // To follow the pointer to a deleted product would tell the user of a lost object.
      const bool isDeleted = KIVSpecLeadsNowhere(values, product);
      // With the cache on, a part that has left is not loaded by itself, and would seem missing.
      const KIVBindFlavorScope loads(KIVPrdNewVisuMode() ? numbering.Get() : nullptr,
                                     LINK_PRIORITY);
      const KIVISpecObject_var reference = isDeleted ? nullptr : ValueOf(values, kProduct);
      const bool isLost = !isDeleted && !reference && values->HasValue(product);
      if (isLost ? keepsLost : used.contains(reference)) {
        numberings.Append(numbering);
      } else {
        LifeCycleObject_var(numbering)->remove(0);
      }
    }
  }

  /// The number for which a label stands. When the text is no label of this mode, -1 for letters
  /// and 0 for integers.
  int IndexOf(const KIVUnicodeString& label) const {
    int number = 0;
    label.ConvertToNum(&number);
    return m_useIntegers ? number : ComputeIndexFromLabel(label);
  }

  KIVUnicodeString Highest(const KIVListValKIVISpecObject_var& numberings) const {
    KIVUnicodeString highest = m_useIntegers ? "0" : "";
    for (const KIVISpecObject_var& numbering : numberings) {
      const KIVICkeParm_var number = ValueOf(numbering, kNumber);
      if (number && IndexOf(number->AsString()) > IndexOf(highest)) highest = number->AsString();
    }
    return highest;
  }

  /// The label after the last one that was given. Leaves out those that the user has set himself.
  KIVUnicodeString NextLabel() {
    KIVUnicodeString label = m_counter->AsString();
    do {
      const int next = IndexOf(label) + 1;
      label = PrdDecimal(next);
      if (!m_useIntegers) ComputeLabelFromIndex(next, label);
    } while (m_kept.contains(label));
    (void)m_counter->Valuate(label);
    return label;
  }

  KIVISpecObject_var CreateNumberingObject(const KIVIProduct_var& reference) {
    const KIVISpecAttrAccess_var values =
        NumberingType().Instanciate("NumberingObject", m_container);
    if (reference) (void)values->SetSpecObject(values->GetAttrKey(kProduct), reference);
    return values;
  }

  KIVICkeParm_var AddNumber(const KIVISpecAttrAccess_var& numbering,
                            const KIVUnicodeString& label) {
    const KIVICkeParm_var number =
        KIVICkeParmFactory_var(m_container)->CreateString("lit_number", label);
    (void)numbering->SetSpecObject(numbering->GetAttrKey(kNumber), number);
    return number;
  }

  const KIVIContainer_var m_container;
  const bool m_useIntegers;
  KIVICkeParm_var m_counter;
  std::unordered_set<KIVUnicodeString> m_kept;  ///< The labels that stay.
};

KIVIContainer_var MakeNumberingContainer(KIVDocument* document) {
  if (KIVIContainer_var container = KIVGetApplicativeContainer(document, kContainer)) {
    return container;
  }
  KIVIContainer_var container =
      KIVCreateApplicativeContainer(document, "KIVProdCont", "KIVFeatCont", kContainer);
  if (const KIVInit_var init = container) init->Init(1);
  return container;
}

}  // namespace

class KIVAccessNumbering final : public KIVIAccessNumbering {
  KIV_CLASS(KIVAccessNumbering)

 public:
  HRESULT GetNumber(KIVICkeParm_var& number) override {
    const KIVIContainer_var container = KIVGetApplicativeContainer(PrdDocumentOf(this), kContainer);
    number = ValueOf(NumberingOf(KIVIProduct_var(this)->GetReferenceProduct(), container), kNumber);
    return number ? S_OK : E_FAIL;
  }
};

KIV_DEFINE_CLASS(KIVAccessNumbering, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIAccessNumbering, KIVAccessNumbering)

class KIVProductNumbering final : public KIVIProductNumbering {
  KIV_CLASS(KIVProductNumbering)

 public:
  HRESULT NumberProducts(int integerMode, int keepExisting) override {
    // Numbers belong to the root product of a document. A local reference, which has no father
    // either, has none.
    const KIVIProduct_var root(this);
    KIVDocument* const document = PrdDocumentOf(root);
    if (!document || !KIVPrdIsItARootProduct(root)) return PrdRefuseNaming(root, "ProductERR_847");
    PrdLoadStructureOf(root);
    const Structure structure = StructureOf(root);
    const KIVIContainer_var container = MakeNumberingContainer(document);
    if (!container) return E_FAIL;
    document->AddTransactionsOnNewContainers(container);
    return Numberer(container, integerMode).Run(structure, keepExisting);
  }
};

KIV_DEFINE_CLASS(KIVProductNumbering, KIVBaseUnknown, KIVCodeExtension, "ASMPRODUCT")
KIV_TIE(KIVIProductNumbering, KIVProductNumbering)
