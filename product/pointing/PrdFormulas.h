#pragma once

#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVUnicodeString.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/model/PrdLasting.h"

KIV_DECLARE(KIVDocument)

/// The relations of assemblies above, and of other parts in these, that compute with parameters of
/// a part, or of parts inside its document below it. A relation points at the parameter itself. So
/// when another part takes the place of this one, the relation has to be pointed at the parameter
/// of the same name there.
class PrdFormulasOver {
 public:
  /// Finds the relations that compute with parameters of the part. Make the object while the part
  /// still has an instance: a part without a document of its own is deleted with the last instance.
  explicit PrdFormulasOver(const KIVIProduct_var& part);

  /// Call it when these components have taken the part's places. Changes only relations that see
  /// such a place, and do not see the former part any more: in the nearest open assembly around
  /// both the place and the relation. They are out of date then, and stay so while the new part has
  /// nothing of that name.
  ///
  /// A relation and the part that it reads can stand together in several assemblies. It goes by the
  /// one with which it was saved, so nothing that happens in another one changes it.
  void MoveTo(const KIVListValKIVIProduct_var& successors) const;

 private:
  struct Operand {
    PrdLasting<KIVISpecObject> relation;
    int index = 0;  ///< The position among the operands of the relation.
    /// From the part down to the component that has the parameter.
    std::vector<KIVUnicodeString> components;
    KIVUnicodeString name;  ///< Empty: a property of the product itself.
  };
  void Note(const KIVIProduct_var& holder, const std::vector<KIVUnicodeString>& components);
  void NoteUsers(const KIVISpecObject_var& operand, const KIVIProduct_var& holder,
                 const std::vector<KIVUnicodeString>& components);

  std::vector<Operand> m_operands;
};

/// Stores in the relations of the document which way leads to their operands, as far as open
/// documents show it. Call it before the document is saved: what has then come in the place of a
/// part while the document was closed is found by that way.
void PrdNoteOperandPlaces(const KIVDocument* document);
