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
#include "product/model/PrdLasting.h"

/// A product, with the component behind it; for the top, which has none, with itself.
struct PrdLevel {
  KIVIProduct_var product;
  PrdLasting<KIVIProduct> component;
  KIVUnicodeString name;  ///< That it has or had.
};
/// A product and those above it.
using PrdWayUp = std::vector<PrdLevel>;

/// Whom an input uses, also when that has gone.
struct PrdNeighbour {
  KIVPrdCtxInput_var input;
  KIVPrdCtxInput::Neighbour seen;
  PrdWayUp wayUp;
};

/// What came for a component that was copied or cut: by the component, which may have gone.
using PrdSuccessors = std::unordered_map<KIVIProduct_var, KIVIProduct_var>;

/// The instances at and below a component in which their references were designed, wherever the
/// component is shown. They go with it, and the design would lose its neighbours. So would what is
/// designed or joined elsewhere and points directly at connectors there. For a component that comes
/// back, comes to another place or is copied, or that another one with the same structure replaces.
class PrdContextsAt {
 public:
  /// The references at and below some products that were designed in a context. Made once for all
  /// components of a command.
  class Designs {
   public:
    /// Closed designs find what stands in the place of their context, but not one that has moved.
    /// For products that may move, Load loads those whose files name an assembly above, and the
    /// assemblies in which they may lie.
    enum class Closed { Stay, Load };

    explicit Designs(const KIVListValKIVBaseUnknown_var& products, Closed closed = Closed::Stay);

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
  /// For a component that may come to another place: also notes whom the inputs use. `shown`: as
  /// the user sees it.
  void NoteNeighbours(const KIVIProduct_var& shown);

  bool IsEmpty() const { return m_contexts.empty() && m_users.empty(); }

  /// What is now in the place of a context that has gone becomes the context. So it does where a
  /// reference was exchanged: that which a context lies in, or the designed one, for a copy of it.
  /// Nothing changes for a successor with another father, as from there the paths of the inputs
  /// would lead elsewhere.
  void MoveTo(const KIVIProduct_var& successor);
  /// For what was cut or copied as new and comes to any father, once all that came along is there.
  /// It is its own context there, in the smallest assembly that shows it and the neighbours. So it
  /// keeps these when the original goes. Where one came along, it gets that.
  void MoveTo(const KIVIProduct_var& successor, const PrdSuccessors& successors) const;

 private:
  struct Place {
    PrdLasting<KIVIProduct> father;       ///< Shows the component; empty within its reference.
    std::vector<KIVUnicodeString> names;  ///< From the component down.
    KIVIProduct_var inDocument;  ///< Tells the present names, where the component has a document.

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
    PrdLasting<KIVIProduct> designed;
    int index = 0;           ///< Among the contexts of that reference.
    bool isInstance = true;  ///< Of that reference, as it mostly is.
    bool isAwaited = false;  ///< Something else stands there.
    Place place;
    KIVLastingLink link;  ///< To the context, by the identity that a successor takes over.
    std::vector<Pointer> pointers;
    PrdWayUp levels;                       ///< The place's father, and all above.
    std::vector<PrdNeighbour> neighbours;  ///< One for each input.
  };

  /// One for each input of the successor's design: whom that of the original uses now, or used when
  /// it was copied.
  std::vector<PrdNeighbour> NeighboursFor(const KIVIProduct_var& designed, const Context& former,
                                          const PrdSuccessors& successors) const;
  /// None for a product that is neither at nor below the component.
  std::optional<Place> PlaceOf(const KIVIProduct_var& product) const;
  void NoteAwaiting(const KIVIProduct_var& product);

  KIVIProduct_var m_component;
  PrdLasting<KIVIProduct> m_father;
  PrdWayUp m_shownLevels;      ///< Above what the user saw.
  KIVIProduct_var m_document;  ///< The root of that of the component; empty for a local one.
  bool m_isToGo = false;       ///< Its contexts go with it.
  /// What KIVSpecCountReplays said when something came back to its father. Until an undo, that is
  /// taken to stand there, should the assembly be closed.
  std::optional<std::uint64_t> m_returnedAt;
  std::vector<Context> m_contexts;
  std::vector<std::pair<Place, PrdConnectorUsers>> m_users;
};

/// The inputs that have the product as their context.
std::vector<KIVPrdInputAdapter_var> PrdListInputsSeenFrom(const KIVIProduct_var& context);

/// A copy as new keeps the context of its original where that is another instance, or an assembly
/// around it. There its inputs get the copies of the neighbours that were copied along.
void PrdFollowCopies(const KIVIProduct_var& copy, const PrdSuccessors& copyOf);
