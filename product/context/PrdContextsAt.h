#pragma once

#include <optional>
#include <vector>

#include "platform/system/KIVUnicodeString.h"
#include "product/connectors/PrdConnectorUsers.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVPrdForward.h"

/// The instances at and below a component in which their references were designed, wherever the
/// component is shown. They go with it, and the design would lose its neighbours. So would what is
/// designed or joined elsewhere and points directly at connectors there. For a component that comes
/// back, or that another one with the same structure replaces.
class PrdContextsAt {
 public:
  /// The references at and below the products that were designed in a context.
  static std::vector<KIVIProduct_var> ListDesigned(const KIVListValKIVBaseUnknown_var& products);

  /// Make it while the component, as its father's reference holds it, is there. `designed` may list
  /// others too: it is made once for all components of a command.
  PrdContextsAt(const KIVIProduct_var& component, const std::vector<KIVIProduct_var>& designed);

  /// For a component that is to go: also notes who points at its connectors.
  void NoteUsers();

  bool IsEmpty() const { return m_contexts.empty() && m_users.empty(); }

  /// What is now in the place of a context that has gone becomes the context. So it does where a
  /// reference was exchanged: that which a context lies in, or the designed one, for a copy of it.
  /// Nothing changes for a successor with another father, as from there the paths of the inputs
  /// would lead elsewhere.
  void MoveTo(const KIVIProduct_var& successor) const;

 private:
  struct Place {
    KIVIProduct_var father;               ///< Shows the component; empty within its reference.
    std::vector<KIVUnicodeString> names;  ///< From the component down.

    KIVIProduct_var Find(const KIVIProduct_var& successor) const;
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
    Place place;
    std::vector<Pointer> pointers;
  };

  /// None for a product that is neither at nor below the component.
  std::optional<Place> PlaceOf(KIVIProduct_var product) const;

  KIVIProduct_var m_component, m_father;
  std::vector<Context> m_contexts;
  std::vector<std::pair<Place, PrdConnectorUsers>> m_users;
};
