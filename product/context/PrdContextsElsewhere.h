#pragma once

#include "product/context/KIVPrdCtxInput.h"
#include "product/context/PrdContextsAt.h"

/// A product on the way from a neighbour up to the top of its assembly.
struct PrdLevel {
  KIVIProduct_var product;
  /// The stored component that `product` shows; for the top of the assembly, the top itself.
  PrdLasting<KIVIProduct> component;
  KIVUnicodeString name;  ///< The instance name when the user copied.
};
/// A product and all its fathers.
using PrdWayUp = std::vector<PrdLevel>;

/// The product that an input uses, as it was when the component was copied.
struct PrdNeighbour {
  KIVPrdCtxInput_var input;
  KIVPrdCtxInput::Neighbour seen;
  PrdWayUp wayUp;
};

/// For each component that was copied or cut, the pasted product.
using PrdSuccessors = std::unordered_map<KIVIProduct_var, KIVIProduct_var>;

/// A part is designed in the context of its neighbours. The user cuts or copies it, and pastes it
/// in another place. This finds the neighbours as they are seen from there
/// (contexts_test.cpp).
class PrdContextsElsewhere : public PrdContextsAt {
 public:
  /// Remembers the designs that have their context at or below `component`, and the neighbours that
  /// they use. `shown` is the component as the user has selected it. For a cut, also calls
  /// NoteUsers.
  PrdContextsElsewhere(const KIVIProduct_var& component, const Designs& designs,
                       const KIVIProduct_var& shown, bool isCut);

  /// Call it when the paste has put `successor` into the father from which the component was cut.
  /// The successor and the products below it become the contexts of the designs again.
  void PutBack(const KIVIProduct_var& successor);

  /// Call it after everything that was copied together is pasted. `successor` becomes the context
  /// of its design, in the smallest assembly that shows both the successor and the neighbours. So
  /// the design keeps its neighbours when the original is deleted. A neighbour that was pasted too
  /// is replaced by the pasted one.
  void PasteElsewhere(const KIVIProduct_var& successor, const PrdSuccessors& successors) const;

 private:
  /// What is around one of Contexts().
  struct Surroundings {
    std::size_t context;
    PrdWayUp levels;                       ///< The father of the component there, and all above.
    std::vector<PrdNeighbour> neighbours;  ///< One for each input.
  };

  /// One for each input of the pasted design: what the input of the original uses now or, when that
  /// is deleted, what it used when it was copied.
  std::vector<PrdNeighbour> NeighboursFor(const KIVIProduct_var& designed,
                                          const Surroundings& former,
                                          const PrdSuccessors& successors) const;

  std::vector<Surroundings> m_surroundings;
  PrdWayUp m_shownLevels;  ///< The fathers of the component as the user has selected it.
  bool m_isCut;
  /// What KIVSpecCountReplays answered at the last PutBack. Until the next undo or redo, the pasted
  /// component counts as lying in its old father, even if that assembly is closed.
  std::optional<std::uint64_t> m_putBackAt;
};

/// A part was copied as a new reference, while the original stays. The copy still has contexts that
/// belong to the original: its instances, or assemblies around them. Makes the inputs that the copy
/// has there use the neighbours that were pasted with it.
void PrdFollowCopies(const KIVIProduct_var& copy, const PrdSuccessors& copyOf);
