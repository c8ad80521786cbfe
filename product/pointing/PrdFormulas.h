#pragma once

#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVUnicodeString.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/model/PrdLasting.h"

/// The relations of the assemblies above that compute with parameters of a part, or of parts inside
/// its document below it. A relation points at the parameter itself. So when another part comes in
/// the place of this one, it has to be led to the parameter of the same name there.
class PrdFormulasOver {
 public:
  /// Make it while the part's last component is still there: a local part goes with that.
  explicit PrdFormulasOver(const KIVIProduct_var& part);

  /// For a component that has come. Leaves alone what assemblies say that do not show it, or that
  /// still show the former part.
  void MoveTo(const KIVIProduct_var& successor) const;

 private:
  struct Operand {
    PrdLasting<KIVISpecObject> relation;
    int index = 0;                             ///< Among its operands.
    std::vector<KIVUnicodeString> components;  ///< From the part down to the one that has it.
    KIVUnicodeString name;
  };
  void Note(const KIVIProduct_var& holder, const std::vector<KIVUnicodeString>& components);

  std::vector<Operand> m_operands;
};
