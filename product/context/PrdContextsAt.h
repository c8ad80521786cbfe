#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVUnicodeString.h"
#include "product/connectors/PrdConnectorUsers.h"
#include "product/connectors/PrdConnectors.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/interfaces/KIVPrdForward.h"

/// Something that was copied as new, and the copy, both as the user sees them.
struct PrdDesignCopy {
  KIVIProduct_var original, copy;
};

/// The component behind a product, and those above it, with the names that they have or had.
using PrdWayUp = std::vector<std::pair<KIVIProduct_var, KIVUnicodeString>>;

/// Whom an input uses, also when that has gone.
struct PrdNeighbour {
  KIVPrdCtxInput::Neighbour seen;
  PrdWayUp wayUp;
};

/// What came for a component that was copied as new, or cut: by the component, which may have gone.
using PrdSuccessors = std::unordered_map<KIVIProduct_var, KIVIProduct_var>;

/// The instances at and below a component in which their references were designed, wherever the
/// component is shown. They go with it, and the design would lose its neighbours. So would what is
/// designed or joined elsewhere and points directly at connectors there. For a component that comes
/// back, or that another one with the same structure replaces.
class PrdContextsAt {
 public:
  /// The references at and below some products that were designed in a context. Made once for all
  /// components of a command.
  class Designs {
   public:
    explicit Designs(const KIVListValKIVBaseUnknown_var& products);

    bool IsEmpty() const { return m_references.empty(); }
    /// Those with a context that may lie at or below the component.
    std::vector<KIVIProduct_var> ListAt(const KIVIProduct_var& component) const;

   private:
    void NoteWayTo(KIVIProduct_var context, int design);

    std::vector<KIVIProduct_var> m_references;
    /// By whatever a context is, lies below, or is a copy of: positions, in ascending order.
    std::unordered_map<KIVISpecObject_var, std::vector<int>> m_designsAt;
  };

  /// Make it while the component, as its father's reference holds it, is there.
  PrdContextsAt(const KIVIProduct_var& component, const Designs& designs);

  /// For a component that is to go: also notes who points at its connectors, and which designs wait
  /// for their place there since something else came to stand in it.
  void NoteUsers();
  /// For a component that may come to another place: also notes whom the inputs use.
  void NoteNeighbours();

  bool IsEmpty() const { return m_contexts.empty() && m_users.empty(); }

  /// What is now in the place of a context that has gone becomes the context. So it does where a
  /// reference was exchanged: that which a context lies in, or the designed one, for a copy of it.
  /// Nothing changes for a successor with another father, as from there the paths of the inputs
  /// would lead elsewhere.
  void MoveTo(const KIVIProduct_var& successor) const;
  /// For one that was cut and comes to any father, once all that was cut along is there. The inputs
  /// stay with their neighbours, or with what came for these. `formerFather`: the father that it
  /// was cut from, as the user saw it.
  void MoveTo(const KIVIProduct_var& successor, const KIVIProduct_var& formerFather,
              const PrdSuccessors& successors) const;

  /// The designs below a copy of the component that are copies too, and have neighbours around it.
  std::vector<PrdDesignCopy> ListBelow(const PrdDesignCopy& top) const;

 private:
  struct Place {
    KIVIProduct_var father;               ///< Shows the component; empty within its reference.
    std::vector<KIVUnicodeString> names;  ///< From the component down.

    KIVIProduct_var Find(const KIVIProduct_var& successor) const;
    KIVIProduct_var Follow(KIVIProduct_var product) const;
  };
  /// An input that points directly at a connector, which goes too.
  struct Pointer {
    std::size_t input = 0;
    Place place;
    PrdConnectorTarget target;
  };
  struct Context {
    KIVIProduct_var designed;
    int index = 0;           ///< Among the contexts of that reference.
    bool isInstance = true;  ///< Of that reference, as it mostly is.
    bool isAwaited = false;  ///< Something else stands there.
    Place place;
    _SEQUENCE_octet link;  ///< To the context, by the identity that a successor takes over.
    std::vector<Pointer> pointers;
    std::vector<PrdNeighbour> neighbours;  ///< One for each input.
  };

  /// None for a product that is neither at nor below the component.
  std::optional<Place> PlaceOf(KIVIProduct_var product) const;
  void NoteAwaiting(const KIVIProduct_var& product);

  KIVIProduct_var m_component, m_father;
  std::vector<Context> m_contexts;
  std::vector<std::pair<Place, PrdConnectorUsers>> m_users;
};

/// A copy as new was designed where its original stands. The copy itself becomes its context, in
/// the smallest assembly that shows it and the neighbours, so that it keeps these when the original
/// goes. Where a neighbour was copied along, it gets the copy of that one.
void PrdMoveContextsToCopies(const std::vector<PrdDesignCopy>& copies);
