#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVUnicodeString.h"
#include "product/connectors/PrdConnectorUsers.h"
#include "product/connectors/PrdConnectors.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/model/PrdLasting.h"

/// A component is replaced, or cut and pasted in its old place. Parts below it may have been
/// designed there, in the context of their neighbours. This class remembers these designs, and
/// gives them a context in the component that takes the place. Objects that pointed directly at
/// connectors of the former component get those of the new one. PrdContextsElsewhere is for a paste
/// in another place.
class PrdContextsAt {
 public:
  /// The references at and below some products that were designed in a context. Make one for all
  /// components of a command.
  class Designs {
   public:
    /// A design in a closed document finds its context again, as long as that stays in its place.
    /// For products that may move, use Load. It loads the designs whose files name an assembly
    /// above these products, and the assemblies in which such designs may lie.
    enum class Closed { Stay, Load };

    explicit Designs(const KIVListValKIVBaseUnknown_var& products, Closed closed = Closed::Stay);

    bool IsEmpty() const { return m_references.empty(); }
    /// The references whose context may be the component or lie below it.
    std::vector<KIVIProduct_var> ListAt(const KIVIProduct_var& component) const;

   private:
    void NoteWayTo(KIVIProduct_var context, int design);

    std::vector<KIVIProduct_var> m_references;
    /// The positions in m_references of the designs that have their context at or below a product,
    /// in ascending order. The key is a context, a father of one, or a product of which one of
    /// these is a copy.
    std::unordered_map<KIVISpecObject_var, std::vector<int>> m_designsAt;
  };

  /// Make it while the component exists. Remembers the designs that have their context at or below
  /// `component`, which is the one that its father's reference stores.
  PrdContextsAt(const KIVIProduct_var& component, const Designs& designs);

  /// Call it for a component that will be removed. Also remembers the objects that point at its
  /// connectors, and the designs that had their context here until another product took its place.
  void NoteUsers();

  bool IsEmpty() const { return m_contexts.empty() && m_users.empty(); }

  /// `successor` has taken the place of the component. Designs that had their context at or below
  /// the component get the product at the same place in the successor as their context. Returns
  /// false, and changes nothing, when the successor has another father: the inputs could not find
  /// their neighbours from there.
  bool MoveTo(const KIVIProduct_var& successor);

 protected:
  /// Where a product lies below the component.
  struct Place {
    /// The father of the component through which the product is seen. Empty when the product lies
    /// in the component's reference itself.
    PrdLasting<KIVIProduct> father;
    std::vector<KIVUnicodeString> names;  ///< From the component down.
    /// The product as the component's own document shows it, if there is one. It tells the names
    /// that are valid now.
    KIVIProduct_var inDocument;

    KIVIProduct_var Find(const KIVIProduct_var& successor) const;
    KIVIProduct_var Follow(KIVIProduct_var product) const;
  };
  /// An input that points directly at a connector below the component.
  struct Pointer {
    std::size_t input = 0;
    Place place;
    PrdConnectorTarget target;
  };
  struct Context {
    PrdLasting<KIVIProduct> designed;
    int index = 0;           ///< The position in the list of contexts of `designed`.
    bool isInstance = true;  ///< The context is an instance of `designed`, as it mostly is.
    bool isAwaited = false;  ///< Another product has the place of the context.
    Place place;
    KIVLastingLink link;  ///< To the context, by the identity that a successor takes over.
    std::vector<Pointer> pointers;
  };

  const KIVIProduct_var& Component() const { return m_component; }
  /// The root of the component's document; empty for a component with a local reference.
  const KIVIProduct_var& DocumentRoot() const { return m_document; }
  const std::vector<Context>& Contexts() const { return m_contexts; }

 private:
  /// Where the product lies below the component. Empty for a product that is neither the component
  /// nor below it.
  std::optional<Place> PlaceOf(const KIVIProduct_var& product) const;
  void NoteAwaiting(const KIVIProduct_var& product);

  KIVIProduct_var m_component;
  PrdLasting<KIVIProduct> m_father;
  KIVIProduct_var m_document;
  std::vector<Context> m_contexts;
  std::vector<std::pair<Place, PrdConnectorUsers>> m_users;
};

/// Whether the product lies in the root product of a document, or in a reference that has an
/// instance. False after the last instance of that reference was replaced.
bool PrdIsInUse(const KIVIProduct_var& product);

/// The direct component of this instance name; empty when there is none.
KIVIProduct_var PrdComponentNamed(const KIVIProduct_var& father, const KIVUnicodeString& name);

/// The inputs that have the product as their context.
std::vector<KIVPrdInputAdapter_var> PrdListInputsSeenFrom(const KIVIProduct_var& context);
